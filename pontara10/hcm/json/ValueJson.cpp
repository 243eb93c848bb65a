#include "ValueJson.h"
#include <cmath>
#include <cstring>
#include <limits>
#include <numeric>
#include <utility>

namespace {

std::vector<int> Lengths(std::string_view dimensions) {
    std::vector<int> lengths;
    while (!dimensions.empty()) {
        const std::string_view part = dimensions.substr(0, dimensions.find(','));
        const std::optional<int64_t> length = JsonInteger(part);
        if (!length || *length < 0 || !std::in_range<int>(*length))
            throw JsonConversionError("'" + std::string(part) + "' is not a valid dimension");
        lengths.push_back(static_cast<int>(*length));
        dimensions.remove_prefix(std::min(part.size() + 1, dimensions.size()));
    }
    return lengths;
}

// Numbers may lie unaligned in a packed record.
template <typename Number> Number Load(const void* address, int index) {
    Number value;
    std::memcpy(&value,
                static_cast<const char*>(address) + sizeof value * static_cast<std::size_t>(index),
                sizeof value);
    return value;
}

template <typename Number> void Store(void* address, int index, const JsonValue& from) {
    Number value{};
    if constexpr (std::is_integral_v<Number>) {
        const std::optional<int64_t> read = from.IsNull() ? 0 : JsonInteger(from.text);
        if (!read || !std::in_range<Number>(*read))
            throw JsonConversionError("'" + from.text + "' is not a valid integer value");
        value = static_cast<Number>(*read);
    } else {
        const std::optional<double> read = from.IsNull() ? 0 : JsonNumber(from.text);
        if (!read || std::abs(*read) > std::numeric_limits<Number>::max())
            throw JsonConversionError("'" + from.text + "' is not a valid floating point value");
        value = static_cast<Number>(*read);
    }
    std::memcpy(static_cast<char*>(address) + sizeof value * static_cast<std::size_t>(index),
                &value, sizeof value);
}

void ValueToText(std::string& json, const void* address, int index, JsonTypeCode type) {
    switch (type) {
    case jtInt32: return AppendJsonInteger(json, Load<int32_t>(address, index));
    case jtInt16: return AppendJsonInteger(json, Load<int16_t>(address, index));
    case jtString: return AppendJsonString(json, static_cast<const std::string*>(address)[index]);
    case jtDouble: return AppendJsonDecimal(json, Load<double>(address, index));
    case jtSingle: return AppendJsonDecimal(json, Load<float>(address, index));
    }
}

void TextToValue(void* address, int index, const JsonValue& from, JsonTypeCode type) {
    switch (type) {
    case jtInt32: return Store<int32_t>(address, index, from);
    case jtInt16: return Store<int16_t>(address, index, from);
    case jtString: static_cast<std::string*>(address)[index] = from.text; return;
    case jtDouble: return Store<double>(address, index, from);
    case jtSingle: return Store<float>(address, index, from);
    }
}

} // namespace

std::string ValueToJSON(const void* address, std::string_view dimensions, JsonTypeCode type) {
    std::string json;
    const auto element = [&](int index) { ValueToText(json, address, index, type); };
    if (const std::vector<int> lengths = Lengths(dimensions); lengths.empty())
        element(0);
    else
        AppendJsonArray(json, lengths.data(), static_cast<int>(lengths.size()), ",", element);
    return json;
}

void JSONToValue(void* address, std::string_view key, std::string_view dimensions,
                 const JsonValue& object, JsonTypeCode type) {
    const JsonValue* member = object.Find(key);
    if (!member || member->IsNull()) return;
    const std::vector<int> lengths = Lengths(dimensions);
    if (lengths.empty()) return TextToValue(address, 0, *member, type);
    if (!member->IsArray()) return;
    const int count = std::accumulate(lengths.begin(), lengths.end(), 1, std::multiplies<>());
    int index = 0;
    member->ForEachElement([&](const JsonValue& element) {
        if (index < count) TextToValue(address, index++, element, type);
    });
}
