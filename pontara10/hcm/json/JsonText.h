#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// JSON texts are UTF-8. The texts inside a JsonValue, and those given to be written, are in the
// files' code page.

struct JsonValue {
    // a literal is a number, true or false
    enum class Kind : uint8_t { Null, Literal, String, Array, Object };
    Kind kind = Kind::Null;
    // a string without its escapes, a literal as it was written; empty for the others
    std::string text;
    std::vector<JsonValue> items;  // an array's elements, an object's values
    std::vector<std::string> keys; // of an object's values

    bool IsNull() const { return kind == Kind::Null; }
    bool IsArray() const { return kind == Kind::Array; }
    // the first member of exactly this name; null for none
    const JsonValue* Find(std::string_view key) const;

    // Every value that is no array, in the order of the text, however the arrays are nested.
    template <typename Visit> void ForEachElement(Visit&& visit) const {
        if (!IsArray()) return visit(*this);
        for (const JsonValue& item : items) item.ForEachElement(visit);
    }
};

struct JsonDocument {
    JsonValue object;      // of a faulty text, the members that were whole before the fault
    bool complete = false; // the text was one object and nothing else
};
// Never throws. A comma may follow an object's last member.
JsonDocument ParseJsonObject(std::string_view text);

// Empty unless the whole text is such a number.
std::optional<int64_t> JsonInteger(std::string_view text);
std::optional<double> JsonNumber(std::string_view text);

void AppendJsonString(std::string& json, std::string_view text);
void AppendJsonInteger(std::string& json, int64_t value);
// One or two decimals, halves away from zero: 2.0, 0.13. JSON has no word for what is not finite:
// that becomes 0.0.
void AppendJsonDecimal(std::string& json, double value);

// The elements of an array of these lengths, outermost first, by their index in memory. Every "["
// and "]" has a line break on its inner side.
template <typename AppendElement>
void AppendJsonArray(std::string& json, const int* lengths, int dimensions,
                     std::string_view betweenRows, AppendElement&& appendElement,
                     int outerIndex = 0) {
    json += "[\r\n";
    for (int i = 0; i < *lengths; ++i) {
        if (dimensions == 1) {
            if (i > 0) json += ',';
            appendElement(outerIndex * *lengths + i);
        } else {
            if (i > 0) json += betweenRows;
            AppendJsonArray(json, lengths + 1, dimensions - 1, betweenRows, appendElement,
                            outerIndex * *lengths + i);
        }
    }
    json += "\r\n]";
}
