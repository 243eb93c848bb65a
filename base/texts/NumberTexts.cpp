#include "NumberTexts.h"
#include "Arithmetic.h"
#include <algorithm>
#include <charconv>

namespace {

bool overrideMark = false;

std::function<void()>& Beep() {
    static std::function<void()> beep;
    return beep;
}

constexpr double kPowersOfTen[] = {1e-3, 1e-2, 1e-1, 1,   1e1, 1e2, 1e3,
                                   1e4,  1e5,  1e6,  1e7, 1e8, 1e9};
double PowerOfTen(int n) {
    return kPowersOfTen[std::clamp(n, -3, 9) + 3];
}

int32_t Saturated(int64_t v) {
    return static_cast<int32_t>(std::clamp<int64_t>(v, std::numeric_limits<int32_t>::min(),
                                                    std::numeric_limits<int32_t>::max()));
}

} // namespace

void ResetOverrideMark() {
    overrideMark = false;
}
bool OverrideMarkUsed() {
    return overrideMark;
}

std::string OverridableFixedToStr(SIM_Overridable v, int decimals) {
    std::string text = FixedToStr(OverridableValue(v), decimals);
    if (!IsOverridden(v)) return text;
    overrideMark = true;
    return "*" + text;
}

bool ReadOverriddenStr(std::string_view text, int decimals, int32_t& value) {
    const auto mark = text.find('*');
    if (mark == std::string_view::npos) return false;
    value = StrToFixed(std::string(text.substr(0, mark)).append(text.substr(mark + 1)), decimals);
    return true;
}

std::string FixedToStr(int32_t v, int decimals) {
    std::string digits = std::to_string(v < 0 ? -int64_t{v} : int64_t{v});
    if (static_cast<int>(digits.size()) <= decimals)
        digits.insert(0, decimals + 1 - digits.size(), '0');
    if (decimals > 0) digits.insert(digits.size() - decimals, ".");
    return v < 0 ? "-" + digits : digits;
}

double LeadingNumber(std::string_view text) {
    while (!text.empty() && static_cast<unsigned char>(text.front()) <= ' ') text.remove_prefix(1);
    if (text.size() > 1 && text.front() == '+' && text[1] != '-') text.remove_prefix(1);
    const std::size_t digit = text.starts_with('-') ? 1 : 0;
    if (digit >= text.size() || !(text[digit] == '.' || (text[digit] >= '0' && text[digit] <= '9')))
        return 0;
    double value = 0;
    const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (problem == std::errc::result_out_of_range) return digit ? -1e300 : 1e300;
    return problem == std::errc() ? value : 0;
}

int32_t StrToFixed(std::string_view text, int decimals, int32_t min, bool beep, int32_t max) {
    const double scale = PowerOfTen(decimals);
    const double limit = 1e9 / scale;
    const int32_t value = Round(std::clamp(LeadingNumber(text), -limit, limit) * scale);
    const int32_t limited = value > max ? max : std::max(value, min);
    if (beep && limited != value && Beep()) Beep()();
    return limited;
}

void SetBeep(std::function<void()> beep) {
    Beep() = std::move(beep);
}

std::string TenthsToStr(int32_t v) {
    return v % 10 == 0 ? std::to_string(v / 10) : FixedToStr(v, 1);
}

std::string IntToAnsiStr(int32_t v) {
    return std::to_string(v);
}

std::string IntToStrZeroPad(int32_t v, int width) {
    std::string text = std::to_string(v);
    if (static_cast<int>(text.size()) < width) text.insert(0, width - text.size(), '0');
    return text;
}

std::string IntToStrThousands(int32_t v) {
    std::string text = std::to_string(v);
    const int first = v < 0 ? 1 : 0;
    for (int at = static_cast<int>(text.size()) - 3; at > first; at -= 3) text.insert(at, ",");
    return text;
}

int32_t StrToIntLoose(std::string_view text) {
    int64_t value = 0;
    bool negative = false, digits = false;
    for (const char c : text) {
        if (c == ' ' && digits) break;
        if (c == ' ' || c == ',') continue;
        if (c == '-') {
            negative = true;
        } else if (c >= '0' && c <= '9') {
            digits = true;
            value = std::min<int64_t>(value * 10 + (c - '0'), int64_t{1} << 40);
        } else {
            break;
        }
    }
    return Saturated(negative ? -value : value);
}

double StrToFloatLoose(std::string_view text) {
    double value = 0;
    bool negative = false, point = false;
    int decimals = 0;
    for (const char c : text) {
        if (c == ' ' || c == ',') continue;
        if (c == '-') {
            negative = true;
        } else if (c == '.') {
            point = true;
            decimals = 0;
        } else if (c >= '0' && c <= '9') {
            value = value * 10 + (c - '0');
            if (point && ++decimals == 9) break;
        } else {
            break;
        }
    }
    return (negative ? -value : value) / PowerOfTen(decimals);
}

std::string FloatToStrFixed(int decimals, double x) {
    char text[400];
    const auto [end, problem] = std::to_chars(text, text + sizeof text, x, std::chars_format::fixed,
                                              std::clamp(decimals, 0, 60));
    return problem == std::errc() ? std::string(text, end) : std::string();
}

std::string FloatToStrErr(int decimals, double x) {
    return x == 9999 ? "Err" : FloatToStrFixed(decimals, x);
}

void NextToken(std::string& text, std::string& token, std::string_view delimiters) {
    text.erase(0, text.find_first_not_of(delimiters));
    const auto end = text.find_first_of(delimiters);
    token = text.substr(0, end);
    text.erase(0, text.find_first_not_of(delimiters, end));
}
