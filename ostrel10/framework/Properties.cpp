#include "Properties.h"
#include "TextFields.h"
#include "UndoManager.h"
#include <cmath>
#include <cstdio>
#include <ctime>

namespace ostrel {

void PropertyBase::Announce() {
    changed.Fire();
    if (owner) owner->FireChanged();
}

void PropertyBase::RecordChange(std::shared_ptr<PropertyBase> saved, ChangeKind change) {
    GetUndoManager().Record(*this, std::move(saved), change);
}

void IntProperty::FromString(std::string_view text) {
    value = ToInteger(text);
}

void BoolProperty::FromString(std::string_view text) {
    value = ToInteger(text);
}

void DoubleProperty::FromString(std::string_view text) {
    value = ToReal(text);
}

std::string DoubleProperty::ToString() const {
    return Decimals(value, 2);
}

DateTimeProperty::DateTimeProperty() : DateTimeProperty(std::time(nullptr)) {}

void DateTimeProperty::FromString(std::string_view text) {
    value = text.empty() ? std::time(nullptr) : ToInteger(text);
}

std::string DateTimeProperty::Format(const char* pattern) const {
    const std::time_t time = value;
    std::tm local{};
    char text[256];
    return localtime_r(&time, &local)
               ? std::string(text, std::strftime(text, sizeof text, pattern, &local))
               : "";
}

std::string DateTimeProperty::ToDisplayString(int style) const {
    constexpr const char* kPatterns[] = {"%m/%d/%Y", "%H:%M:%S", "%m/%d/%Y %H:%M:%S"};
    return style >= 0 && style < std::ssize(kPatterns) ? Format(kPatterns[style]) : "";
}

std::string DateTimeProperty::ToRelativeString() const {
    constexpr int64_t kDay = 86400;
    struct Unit {
        const char* name;
        int64_t seconds, countedIn; // what lies below `countedIn` is dropped before rounding
    };
    constexpr Unit kUnits[] = {{"year", 365 * kDay, kDay}, {"month", 31 * kDay, kDay},
                               {"week", 7 * kDay, kDay},   {"day", kDay, kDay},
                               {"hour", 3600, 3600},       {"minute", 60, 60}};
    const int64_t elapsed = std::time(nullptr) - value;
    for (const Unit& unit : kUnits) {
        if (elapsed < unit.seconds || elapsed >= 36500 * kDay) continue;
        const double amount = static_cast<double>(elapsed - elapsed % unit.countedIn) /
                              static_cast<double>(unit.seconds);
        const int rounded = Truncated(std::floor(amount + 0.5));
        return std::to_string(rounded) + ' ' + unit.name + (rounded > 1 ? "s" : "") + " ago";
    }
    return "just now";
}

int DateTimeProperty::To24Hour(int hour, std::string_view suffix) {
    if (suffix.starts_with('a') || suffix.starts_with('A')) return hour == 12 ? 0 : hour;
    return hour >= 1 && hour <= 11 ? hour + 12 : hour;
}

void DateTimeProperty::FromDisplayString(std::string_view text) {
    std::tm local{};
    char suffix[3] = "";
    const int read = std::sscanf(std::string(text).c_str(), "%2d/%2d/%4d %2d:%2d:%2d %2s",
                                 &local.tm_mon, &local.tm_mday, &local.tm_year, &local.tm_hour,
                                 &local.tm_min, &local.tm_sec, suffix);
    const bool isDate = read >= 3 && local.tm_year >= 1970 && local.tm_mon >= 1 &&
                        local.tm_mon <= 12 && local.tm_mday >= 1;
    if (!isDate || local.tm_mday > 31)
        throw std::invalid_argument("Encountered an improper argument.");
    if (suffix[0]) local.tm_hour = To24Hour(local.tm_hour, suffix);
    local.tm_year -= 1900;
    local.tm_mon -= 1;
    local.tm_isdst = -1;
    value = std::mktime(&local);
}

} // namespace ostrel
