#include "FirmwareClock.h"
#include "PlatformHooks.h"
#include <algorithm>
#include <chrono>

namespace firmware {
namespace {

namespace calendar = std::chrono;

constexpr uint32_t kHour = 3600, kDay = 86400;
constexpr uint8_t kAutomaticDaylightSaving = 3;
constexpr int kLastWeek = 4;

calendar::year_month_day DateOf(uint32_t seconds) {
    return calendar::sys_days(calendar::days(seconds / kDay));
}

bool InUnitedStatesSummer(uint32_t time) {
    const int year = int(DateOf(time).year()) - 2000;
    if (year < 6) return false;
    if (year == 6)
        return time >= DstTransitionTime(4, year, 0) &&
               time < DstTransitionTime(10, year, kLastWeek);
    return time >= DstTransitionTime(3, year, 1) && time < DstTransitionTime(11, year, 0);
}

} // namespace

uint32_t BcdDateToDays(uint8_t day, uint8_t month, uint8_t year) {
    const int twoDigits = FromBcd(year), monthNumber = std::clamp<int>(FromBcd(month), 1, 12);
    const int dayNumber = std::clamp<int>(FromBcd(day), 1, monthNumber == 2 ? 29 : 99);
    const calendar::sys_days first =
        calendar::year(twoDigits + (twoDigits >= 70 ? 1900 : 2000)) / monthNumber / 1;
    return uint32_t(first.time_since_epoch().count() + dayNumber - 1);
}

uint32_t BcdTimeToSeconds(const BcdTime& time) {
    return FromBcd(time.second) + 60 * FromBcd(time.minute) + kHour * FromBcd(time.hour) +
           kDay * BcdDateToDays(time.day, time.month, time.year);
}

BcdTime DaysToBcdDate(uint32_t days) {
    const calendar::year_month_day date = calendar::sys_days(calendar::days(days));
    return {.dayOfWeek = uint8_t((days + 4) % 7 + 1),
            .day = ToBcd(unsigned(date.day())),
            .month = ToBcd(unsigned(date.month())),
            .year = ToBcd(int(date.year()) % 100)};
}

BcdTime SecondsToBcdTime(uint32_t seconds) {
    BcdTime time = DaysToBcdDate(seconds / kDay);
    time.hour = ToBcd(seconds % kDay / kHour);
    time.minute = ToBcd(seconds / 60 % 60);
    time.second = ToBcd(seconds % 60);
    return time;
}

DateTime SecondsToDateTime(uint32_t seconds) {
    const BcdTime bcd = SecondsToBcdTime(seconds);
    return {.hour = FromBcd(bcd.hour),
            .minute = FromBcd(bcd.minute),
            .second = FromBcd(bcd.second),
            .day = FromBcd(bcd.day),
            .dayOfWeek = bcd.dayOfWeek,
            .month = FromBcd(bcd.month),
            .year = FromBcd(bcd.year),
            .bcd = bcd,
            .seconds = seconds};
}

int YearIndexOf(uint32_t seconds) {
    return std::max(int(DateOf(seconds).year()) - 2000, 0);
}

uint32_t DstTransitionTime(int month, int yearIndex, int week) {
    if (month < 1 || month > 12 || week > kLastWeek) return 0;
    const calendar::year_month inMonth = calendar::year(2000 + yearIndex) / month;
    const calendar::sys_days sunday =
        week == kLastWeek ? calendar::sys_days(inMonth / calendar::Sunday[calendar::last])
                          : calendar::sys_days(inMonth / calendar::Sunday[week + 1]);
    return uint32_t(sunday.time_since_epoch().count()) * kDay + 2 * kHour;
}

void FirmwareClock::UpdateTickFlags() {
    state.flashPhase = state.tenthCounter >= 5 ? kOn : 0;
    state.secondTick = state.tenthCounter == 0 ? kOn : 0;
    state.tenthCounter = state.secondTick ? 9 : state.tenthCounter - 1;
    state.minuteTick = state.secondTick && state.secondCounter == 0 ? kOn : 0;
    if (state.secondTick) state.secondCounter = state.minuteTick ? 59 : state.secondCounter - 1;
}

int32_t FirmwareClock::ZoneOffset() const {
    return settings.gmtOffsetHours * int32_t(kHour) * (settings.gmtOffsetWest == 1 ? -1 : 1);
}

uint32_t FirmwareClock::DaylightSaving(uint32_t standardTime) const {
    if (settings.globalDaylightSaving != kAutomaticDaylightSaving) return 0;
    if (!settings.dstSpringMonth || !settings.dstFallMonth)
        return InUnitedStatesSummer(standardTime) ? kHour : 0;
    const int year = YearIndexOf(standardTime);
    const uint32_t start = DstTransitionTime(settings.dstSpringMonth, year, settings.dstSpringWeek);
    const uint32_t end = DstTransitionTime(settings.dstFallMonth, year, settings.dstFallWeek);
    return start != 0 && standardTime >= start && standardTime < end ? kHour : 0;
}

void FirmwareClock::UpdateLocalTime() {
    const uint32_t standardTime = systemSeconds + ZoneOffset();
    state.localSeconds = standardTime + DaylightSaving(standardTime);
    state.localDateTime = SecondsToDateTime(state.localSeconds);
}

bool FirmwareClock::UpdateClock() {
    if (std::exchange(state.hourChangePending, 0)) RtcWrite();
    UpdateLocalTime();
    state.clockBcd = state.localDateTime.bcd;
    state.reportedLocalSeconds = state.localSeconds;
    state.clockUpdated = kOn;
    if (std::exchange(state.lastHourSeen, state.clockBcd.hour) != state.clockBcd.hour)
        state.hourChangePending = kOn;
    return std::exchange(state.lastSecondSeen, state.clockBcd.second) != state.clockBcd.second;
}

void FirmwareClock::SetClockFromDateTime(ClockForm form, DateTime time) {
    using enum ClockForm;
    if (form > SystemPlain) return;
    if (form == LocalPlain || form == SystemPlain)
        time.bcd = {ToBcd(time.second), ToBcd(time.minute), ToBcd(time.hour), time.dayOfWeek,
                    ToBcd(time.day),    ToBcd(time.month),  ToBcd(time.year)};
    if (form != LocalSeconds && form != SystemSeconds) time.seconds = BcdTimeToSeconds(time.bcd);
    const uint32_t seconds = time.seconds;
    systemSeconds = form <= LocalPlain ? seconds - DaylightSaving(seconds) - ZoneOffset() : seconds;
}

} // namespace firmware
