#pragma once
#include "DomainObject.h"
#include <optional>

// What was counted on an approach in one interval of a day.
namespace ostrel {

using Time = int64_t; // seconds after midnight, 0 to kDay; the hour at t is [t, t + kHour)
using Times = std::vector<Time>;
constexpr Time kQuarterHour = 900, kHour = 3600, kDay = 86400;

constexpr int32_t kLargestCount = 99999;
// What was counted in one interval, or the minutes of a delay; none for any other text.
std::optional<double> ReadCount(std::string_view text);

std::string FormatTimeOfDay(Time time); // "07:15:00"; by arithmetic, so that no time zone shifts it

enum CountType : int32_t {
    kVehicleCount = 1,
    kOtherCount = 2,
    kHourWithoutTime = 3 // a network's hour that names no time of day; it stands at midnight
};

// Vehicles of one movement, pedestrians, bicycles or trains.
class UnitVolume : public DomainObject {
public:
    UnitVolume();
    UnitVolume(Time begin, Time end, int32_t counted, int32_t ofMovement = 0);

    // Of an interval that straddles an edge of the window its share counts, truncated.
    double GetVolumeInWindow(Time from, Time to) const {
        const Time begin = beginTime.value;
        if (begin >= to) return 0;
        const Time end = endTime.value;
        if (end <= from || from >= to || begin >= end) return 0;
        if (begin >= from && end <= to) return volume.value;
        return static_cast<double>(volume.value * (std::min(end, to) - std::max(begin, from)) /
                                   (end - begin));
    }
    // goes on at the day's start after midnight
    double GetVolumeInTimeOfDayWindow(Time from, Time to) const;

    IntProperty unitVolumeID, type, movement;
    DateTimeProperty beginTime{0}, endTime{0};
    IntProperty volume;
};

class Delay : public DomainObject {
public:
    Delay();
    Delay(Time begin, Time end, double minutes);

    IntProperty delayID;
    DateTimeProperty beginTime{0}, endTime{0};
    DoubleProperty delayTime; // minutes per vehicle
};

class Gap : public DomainObject {
public:
    Gap();
    Gap(Time begin, Time end, int32_t counted);

    IntProperty gapID;
    DateTimeProperty beginTime{0}, endTime{0};
    IntProperty lo, hi, count;
};

} // namespace ostrel
