#include "PonGrapHelpUnit.h"
#include "ActivityLog.h"
#include "Arithmetic.h"
#include "CodePageText.h"
#include "RegionalFormats.h"
#include <algorithm>
#include <charconv>
#include <cstring>
#include <numbers>

namespace {

constexpr double kPi = std::numbers::pi;
constexpr int kMinutesPerDay = 1440;

bool overrideMark = false;

std::function<void()>& Beep() {
    static std::function<void()> beep;
    return beep;
}

constexpr double kPowersOfTen[] = {1e-3, 1e-2, 1e-1, 1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9};
double PowerOfTen(int n) {
    return kPowersOfTen[std::clamp(n, -3, 9) + 3];
}

int32_t Saturated(int64_t v) {
    return static_cast<int32_t>(std::clamp<int64_t>(v, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()));
}

// Radians beyond this are the result of a fault; wrapping them step by step would take forever.
bool IsSaneAngle(double& angle, const char* category) {
    if (std::abs(angle) <= 1000 * kPi) return true;
    AddToActivityLog(category, "Angle exceeds pi*1000");
    angle = 0;
    return false;
}

// Removes the designator where its first letter stands, so that "5p" is understood as well as "5 pm".
bool RemoveDesignator(std::string& text, const std::string& designator) {
    const auto at = text.find(UpperCase(designator).front());
    if (at == std::string::npos) return false;
    text.erase(at, designator.size());
    return true;
}

} // namespace

bool SetOverriddenValue(SIM_Overridable& v, int32_t value) {
    if (OverridableValue(v) == value) return false;
    v = MakeOverridden(value);
    return true;
}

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
    if (static_cast<int>(digits.size()) <= decimals) digits.insert(0, decimals + 1 - digits.size(), '0');
    if (decimals > 0) digits.insert(digits.size() - decimals, ".");
    return v < 0 ? "-" + digits : digits;
}

double LeadingNumber(std::string_view text) {
    while (!text.empty() && static_cast<unsigned char>(text.front()) <= ' ') text.remove_prefix(1);
    if (text.size() > 1 && text.front() == '+' && text[1] != '-') text.remove_prefix(1);
    const std::size_t digit = text.starts_with('-') ? 1 : 0;
    if (digit >= text.size() || !(text[digit] == '.' || (text[digit] >= '0' && text[digit] <= '9'))) return 0;
    double value = 0;
    const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (problem == std::errc::result_out_of_range) return digit ? -1e300 : 1e300;
    return problem == std::errc() ? value : 0;
}

int32_t StrToFixed(std::string_view text, int decimals, int32_t min, bool beep, int32_t max) {
    const double scale = PowerOfTen(decimals);
    const double limit = 1e9 / scale;
    const int32_t value = Round(std::clamp(LeadingNumber(text), -limit, limit) * scale);
    const int32_t limited = value > max ? max : value < min ? min : value;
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
    const auto [end, problem] = std::to_chars(text, text + sizeof text, x, std::chars_format::fixed, std::clamp(decimals, 0, 60));
    return problem == std::errc() ? std::string(text, end) : std::string();
}

std::string FloatToStrErr(int decimals, double x) {
    return x == 9999 ? "Err" : FloatToStrFixed(decimals, x);
}

std::string PadOrCutStr(std::string_view text, int n) {
    std::string out(text);
    out.resize(std::max(n, 0), ' ');
    return out;
}

std::string RepeatChar(char c, int n) {
    return std::string(std::max(n, 0), c);
}

void NextToken(std::string& text, std::string& token, std::string_view delimiters) {
    text.erase(0, text.find_first_not_of(delimiters));
    const auto end = text.find_first_of(delimiters);
    token = text.substr(0, end);
    text.erase(0, text.find_first_not_of(delimiters, end));
}

bool StreetNameMatches(std::string_view name, std::string_view pattern) {
    if (pattern.empty()) return false;
    if (pattern.front() == '#') return UpperCase(name).find(UpperCase(pattern)) != std::string::npos;
    return SameText(name, pattern);
}

void Assert(bool condition, const std::string& message) {
    if (!condition) AddToActivityLog("Assert", message);
}

std::string MinutesToTimeStr(int32_t minutes) {
    const int32_t time = ModCycle(minutes, kMinutesPerDay);
    return std::to_string(ModCycleNonZero(time / 60, 12)) + Regional().timeSeparator + IntToStrZeroPad(time % 60, 2) +
           (time < kMinutesPerDay / 2 ? " am" : " pm");
}

std::string MinutesToHHMMStr(int32_t minutes) {
    return IntToStrZeroPad(minutes + minutes / 60 * 40, 4);
}

int32_t HHMMStrToMinutes(std::string_view text) {
    const int32_t v = StrToIntLoose(text);
    return v - v / 100 * 40;
}

int32_t StrToMinutes(std::string_view text) {
    if (text.empty()) return -1;
    std::string time = UpperCase(text);
    bool am = RemoveDesignator(time, Regional().amText), pm = RemoveDesignator(time, Regional().pmText);
    if (!am && !pm) { // MinutesToTimeStr writes these in every region
        am = RemoveDesignator(time, "am");
        pm = RemoveDesignator(time, "pm");
    }

    const auto separator = time.find(UpperCase(Regional().timeSeparator));
    const int32_t number = StrToIntLoose(time);
    int64_t hours = number / 100, minutes = number % 100;
    if (separator != std::string::npos) {
        hours = StrToIntLoose(std::string_view(time).substr(0, separator));
        minutes = StrToIntLoose(std::string_view(time).substr(separator + Regional().timeSeparator.size()));
    }
    if (hours == 12 && (am || pm)) hours = 0;
    if (pm && hours < 12) hours += 12; // "13:05 pm" is five past one in the afternoon
    return ModCycle(static_cast<int32_t>((hours * 60 + minutes) % kMinutesPerDay), kMinutesPerDay);
}

std::string PhaseListToStr(std::span<const int32_t> values, std::string_view separator) {
    std::string text;
    for (std::size_t i = 0; i < values.size(); ++i) {
        const int32_t phase = values[i];
        if (phase < 1 && phase != -1) continue;
        if (i > 0) text += separator;
        text += phase == -1 ? "Free" : std::to_string(phase);
        if (phase == -1) break;
    }
    return text;
}

void StrToPhaseList(std::string_view text, std::span<int32_t> values) {
    std::fill(values.begin(), values.end(), 0);
    std::string rest(text), token;
    for (std::size_t filled = 0; !rest.empty() && filled < values.size();) {
        NextToken(rest, token, " +,");
        const bool free = token.starts_with('F') || token.starts_with('f');
        const int32_t phase = free ? -1 : StrToIntLoose(token);
        if (free || (phase >= 1 && phase <= 32)) values[filled++] = phase;
    }
}

double DegToRad(double degrees) {
    return degrees * kPi / 180;
}

void Mod(double& angle) {
    if (!IsSaneAngle(angle, "Mod")) return;
    while (angle < 0) angle += 2 * kPi;
    while (angle >= 2 * kPi) angle -= 2 * kPi;
}

void ModPM(double& angle) {
    if (!IsSaneAngle(angle, "ModPM")) return;
    while (angle <= -kPi) angle += 2 * kPi;
    while (angle > kPi) angle -= 2 * kPi;
}

char DelayToLOS(double seconds) {
    if (seconds < 0 || seconds > 80) return 'F';
    return seconds <= 10 ? 'A' : seconds <= 20 ? 'B' : seconds <= 35 ? 'C' : seconds <= 55 ? 'D' : 'E';
}

bool BlockDiffers(const void* start, const void* end, const void* buffer) {
    return std::memcmp(start, buffer, static_cast<const char*>(end) - static_cast<const char*>(start)) != 0;
}

int32_t BlockCheckSum(const void* start, const void* end) {
    const auto* first = static_cast<const uint8_t*>(start);
    const auto count = static_cast<const uint8_t*>(end) - first;
    uint32_t sum = 2;
    int shift = static_cast<int>((count + 14) % 15); // of the first byte; the last one is not shifted
    for (const uint8_t* at = first; at != end; ++at) {
        sum += uint32_t{*at} << shift;
        shift = shift == 0 ? 14 : shift - 1;
    }
    return static_cast<int32_t>(sum);
}
