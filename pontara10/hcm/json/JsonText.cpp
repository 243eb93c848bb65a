#include "JsonText.h"
#include "CodePageText.h"
#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

bool IsAscii(std::string_view text) {
    return std::ranges::all_of(text, [](unsigned char c) { return c < 0x80; });
}

bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}

void AppendUtf8(std::string& text, unsigned code) {
    const auto add = [&](unsigned byte) { text += static_cast<char>(byte); };
    if (code < 0x80) return add(code);
    if (code < 0x800) {
        add(0xC0 | code >> 6);
    } else {
        add(0xE0 | code >> 12);
        add(0x80 | (code >> 6 & 0x3F));
    }
    add(0x80 | (code & 0x3F));
}

// Each step answers whether its piece was whole.
class JsonParser {
public:
    explicit JsonParser(std::string_view json) : text(json) {}

    JsonDocument Parse() {
        JsonDocument document;
        document.object.kind = JsonValue::Kind::Object;
        if (text.starts_with("\xEF\xBB\xBF")) at = 3;
        document.complete =
            Take('{') && ReadMembers(document.object, 0) && SkipBlanks() == text.size();
        return document;
    }

private:
    static constexpr int kDeepest = 200; // what the stack is sure to hold

    std::size_t SkipBlanks() {
        while (at < text.size() &&
               (text[at] == ' ' || text[at] == '\r' || text[at] == '\n' || text[at] == '\t'))
            ++at;
        return at;
    }
    bool TakeHere(char c) {
        const bool found = at < text.size() && text[at] == c;
        at += found;
        return found;
    }
    bool Take(char c) {
        SkipBlanks();
        return TakeHere(c);
    }
    bool TakeDigits() {
        const std::size_t first = at;
        while (at < text.size() && IsDigit(text[at])) ++at;
        return at > first;
    }
    bool TakeWord(std::string_view word) {
        const bool found = text.substr(at).starts_with(word);
        if (found) at += word.size();
        return found;
    }

    bool ReadMembers(JsonValue& object, int depth) {
        do {
            if (Take('}')) return true;
            std::string key;
            JsonValue value;
            if (!Take('"') || !ReadString(key) || !Take(':') || !ReadValue(value, depth))
                return false;
            // perhaps cut within its digits
            if (value.kind == JsonValue::Kind::Literal && at == text.size()) return false;
            object.keys.push_back(std::move(key));
            object.items.push_back(std::move(value));
        } while (Take(','));
        return Take('}');
    }

    bool ReadElements(JsonValue& array, int depth) {
        if (Take(']')) return true;
        array.items.reserve(4);
        do {
            if (!ReadValue(array.items.emplace_back(), depth)) return false;
        } while (Take(','));
        return Take(']');
    }

    bool ReadValue(JsonValue& value, int depth) {
        using enum JsonValue::Kind;
        if (depth > kDeepest) return false;
        const std::size_t first = SkipBlanks();
        if (TakeHere('[')) {
            value.kind = Array;
            return ReadElements(value, depth + 1);
        }
        if (TakeHere('{')) {
            value.kind = Object;
            return ReadMembers(value, depth + 1);
        }
        if (TakeHere('"')) {
            value.kind = String;
            return ReadString(value.text);
        }
        value.kind = Literal;
        if (TakeWord("null")) {
            value.kind = Null;
            return true;
        }
        if (!TakeWord("true") && !TakeWord("false") && !TakeNumber()) return false;
        value.text = text.substr(first, at - first);
        return true;
    }

    bool TakeNumber() {
        TakeHere('-');
        if (!TakeDigits() || (TakeHere('.') && !TakeDigits())) return false;
        if (!TakeHere('e') && !TakeHere('E')) return true;
        if (!TakeHere('-')) TakeHere('+');
        return TakeDigits();
    }

    bool ReadString(std::string& content) {
        while (at < text.size()) {
            const char c = text[at++];
            if (c == '"') {
                if (!IsAscii(content)) content = FromDisplay(content);
                return true;
            }
            if (c != '\\')
                content += c;
            else if (!ReadEscape(content))
                return false;
        }
        return false;
    }

    bool ReadEscape(std::string& content) {
        constexpr std::string_view kLetters = "\"\\/bfnrt", kMeanings = "\"\\/\b\f\n\r\t";
        if (at == text.size()) return false;
        const char letter = text[at++];
        if (const std::size_t known = kLetters.find(letter); known != std::string_view::npos) {
            content += kMeanings[known];
            return true;
        }
        if (letter != 'u' || at + 4 > text.size()) return false;
        unsigned code = 0;
        const char* digits = text.data() + at;
        if (std::from_chars(digits, digits + 4, code, 16).ptr != digits + 4) return false;
        at += 4;
        // A pair of surrogates is one character, and none of the code page.
        if (code < 0xD800 || code > 0xDFFF)
            AppendUtf8(content, code);
        else if (code < 0xDC00)
            content += '?';
        return true;
    }

    std::string_view text;
    std::size_t at = 0;
};

template <typename Number> std::optional<Number> WholeText(std::string_view text) {
    Number value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(value)
                                                                    : std::nullopt;
}

} // namespace

const JsonValue* JsonValue::Find(std::string_view key) const {
    const auto found = std::ranges::find(keys, key);
    return found == keys.end() ? nullptr : &items[static_cast<std::size_t>(found - keys.begin())];
}

JsonDocument ParseJsonObject(std::string_view text) {
    return JsonParser(text).Parse();
}

std::optional<int64_t> JsonInteger(std::string_view text) {
    return WholeText<int64_t>(text);
}

std::optional<double> JsonNumber(std::string_view text) {
    if (text == "0.0") return 0; // most values of a document
    const std::optional<double> value = WholeText<double>(text);
    return value && std::isfinite(*value) ? value : std::nullopt;
}

void AppendJsonString(std::string& json, std::string_view text) {
    constexpr std::string_view kSpecial = "\"\\\b\f\n\r\t", kLetters = "\"\\bfnrt",
                               kHex = "0123456789abcdef";
    json += '"';
    for (const char c : IsAscii(text) ? std::string(text) : ToDisplay(text)) {
        const auto code = static_cast<unsigned char>(c);
        if (const std::size_t special = kSpecial.find(c); special != std::string_view::npos)
            json += {'\\', kLetters[special]};
        else if (code < 0x20)
            json += {'\\', 'u', '0', '0', kHex[code >> 4], kHex[code & 15]};
        else
            json += c;
    }
    json += '"';
}

void AppendJsonInteger(std::string& json, int64_t value) {
    char digits[24];
    json.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
}

void AppendJsonDecimal(std::string& json, double value) {
    if (value == 0 || !std::isfinite(value)) {
        json += "0.0";
    } else if (std::abs(value) >= 1e16) {
        char digits[320];
        json.append(
            digits,
            std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, 1).ptr);
    } else {
        const int64_t hundredths = std::llround(std::abs(value) * 100.0L);
        if (value < 0 && hundredths > 0) json += '-';
        AppendJsonInteger(json, hundredths / 100);
        json += {'.', static_cast<char>('0' + hundredths / 10 % 10)};
        if (hundredths % 10 != 0) json += static_cast<char>('0' + hundredths % 10);
    }
}
