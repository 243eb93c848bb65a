#pragma once
#include "Intersection.h"

namespace ostrel {

struct HourPoint {
    Time time = 0;
    // for the pedestrian warrant the second is pedestrians
    int32_t majorVolume = 0, minorVolume = 0;
    bool operator==(const HourPoint&) const = default;
};
using HourPoints = std::vector<HourPoint>;

// Hours start whenever a count does, so they overlap. They are counted from the earliest on, and
// one that starts within the last counted is passed over.
class HourCounter {
public:
    bool IsFree(Time start) const { return count == 0 || start >= last + kHour; }
    bool Count(Time start) {
        if (!IsFree(start)) return false;
        last = start;
        ++count;
        return true;
    }
    static int32_t Of(Times starts); // in any order

    int32_t count = 0;

private:
    Time last = 0;
};

// One test of a warrant. It is told an intersection, is evaluated on demand and holds its results
// until the next evaluation.
class WarrantCriterion : public DomainObject {
public:
    // a small community or a fast major street: the 70 % thresholds apply
    virtual bool IsReducedVolumeCase() const;
    virtual bool HasEnoughHours(int32_t hours) const { return hours >= hoursRequired; }
    virtual int32_t GetHoursRequired() const { return hoursRequired; }
    virtual int32_t GetHoursMet() const { return hoursMet; }
    virtual bool Evaluate() = 0; // needs an intersection; answers `met`
    virtual void SetIntersection(const Intersection* evaluated) { intersection = evaluated; }
    // The two streets' volumes under the left-turn option.
    virtual double GetLeftTurnMajorVolume(Time start) const {
        return intersection->GetLeastLeftMajorVolumeInHour(start);
    }
    virtual double GetLeftTurnMinorVolume(Time start) const {
        return intersection->GetMaxMajorLeftVolumeInHour(start);
    }

    // With or without the left-turn option, as useLeftTurnVolumes says.
    double MajorVolume(Time start) const;
    double MinorVolume(Time start) const;

    bool useLeftTurnVolumes = false;
    StringProperty errorText; // of a flag that was found unset
    std::string statusText;
    // must live while the criterion is asked anything but its stored results
    const Intersection* intersection = nullptr;
    int32_t hoursRequired, hoursMet = 0;
    bool met = false;

protected:
    explicit WarrantCriterion(int32_t hours = 4)
        : DomainObject("WarrantCriterion"), hoursRequired(hours) {}

    bool IsSmallOrFasterThan(double mph) const;
    bool ReadFlag(const BoolProperty& flag, bool whenUnset);
};

// California counts the left turns its own way.
template <typename Federal> class California : public Federal {
public:
    double GetLeftTurnMajorVolume(Time start) const override {
        return this->intersection->GetMajorVolumeLessLeftInHour(start);
    }
    double GetLeftTurnMinorVolume(Time start) const override {
        return this->intersection->GetMinorVolumePlusLeftInHour(start);
    }
};

} // namespace ostrel
