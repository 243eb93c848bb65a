#pragma once
#include "StoredRecords.h"

// Times are seconds since 1970-01-01 00:00. Years have two digits: 70-99, then 00-69. Day of week 1
// is Sunday.
namespace firmware {

constexpr uint8_t ToBcd(unsigned value) {
    return uint8_t(value / 10 % 10 << 4 | value % 10);
}
constexpr uint8_t FromBcd(uint8_t bcd) {
    return uint8_t((bcd >> 4) * 10 + (bcd & 15));
}

struct BcdTime { // as logs and protocols carry it
    uint8_t second, minute, hour, dayOfWeek, day, month, year;
};

struct DateTime {
    uint8_t hour, minute, second, day, dayOfWeek, month, year;
    BcdTime bcd;
    uint32_t seconds;
};

// Which part of a DateTime sets the clock, and whether it is local time.
enum class ClockForm : uint8_t {
    LocalBcd,
    LocalSeconds,
    LocalPlain,
    SystemBcd,
    SystemSeconds,
    SystemPlain
};

uint32_t BcdDateToDays(uint8_t day, uint8_t month, uint8_t year);
BcdTime DaysToBcdDate(uint32_t days); // at midnight
uint32_t BcdTimeToSeconds(const BcdTime& time);
DateTime SecondsToDateTime(uint32_t seconds);
BcdTime SecondsToBcdTime(uint32_t seconds);
int YearIndexOf(uint32_t seconds); // 0 for 2000 and before
// 02:00 standard time of that Sunday; 0: no such
uint32_t DstTransitionTime(int month, int yearIndex, int week);

struct ClockState {
    uint32_t localSeconds, reportedLocalSeconds;
    DateTime localDateTime;
    BcdTime clockBcd;
    uint8_t clockUpdated, hourChangePending, lastSecondSeen, lastHourSeen;
    uint8_t tenthCounter, secondCounter;
    // hold for one tick; counted from power-up, not from the clock
    uint8_t secondTick, minuteTick, flashPhase;
};

class FirmwareClock {
public:
    FirmwareClock(ClockState& state, uint32_t& systemSeconds, const ClockSettings& settings)
        : state(state), systemSeconds(systemSeconds), settings(settings) {}

    uint32_t GetSystemSeconds() const { return systemSeconds; }
    void SetSystemSeconds(uint32_t seconds) { systemSeconds = seconds; }
    DateTime GetSystemDateTime() const { return SecondsToDateTime(systemSeconds); }

    void UpdateTickFlags();
    void UpdateLocalTime();
    bool UpdateClock(); // true: another second than at the last update
    void SetClockFromDateTime(ClockForm form, DateTime time);

private:
    uint32_t DaylightSaving(uint32_t standardTime) const; // seconds to add
    int32_t ZoneOffset() const;

    ClockState& state;
    uint32_t& systemSeconds;
    const ClockSettings& settings;
};

} // namespace firmware
