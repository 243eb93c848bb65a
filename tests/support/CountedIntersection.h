#pragma once
#include "Study.h"

namespace ostrel {

// An east-west major street and a north-south minor one, a through lane on each approach, nothing
// counted yet.
inline std::shared_ptr<Intersection> MakeCrossroads(int32_t id = 1,
                                                    std::string name = "Oak & Elm") {
    auto site = std::make_shared<Intersection>();
    site->id.value = id;
    site->nameProperty.value = std::move(name);
    site->CreateDefaultApproaches();
    for (const int32_t bit : {kEastbound, kWestbound, kNorthbound, kSouthbound}) {
        Approach& approach = *site->FindApproach(bit);
        const bool major = bit >= kEastbound;
        approach.nameProperty.Set(major ? "Oak" : "Elm");
        approach.include.Set(1);
        approach.major.Set(major);
        approach.thruLanes.Set(1);
    }
    return site;
}

// One record for each whole hour.
inline void CountHours(CollectionOf<UnitVolume>& list, int firstHour, int hours, int32_t perHour,
                       int32_t movement = kThrough) {
    for (int hour = firstHour; hour < firstHour + hours; ++hour)
        list.Add(std::make_shared<UnitVolume>(hour * kHour, (hour + 1) * kHour, perHour, movement),
                 true);
}

inline void CountQuarters(CollectionOf<UnitVolume>& list, Time begin,
                          const std::vector<int32_t>& volumes, int32_t movement = kThrough) {
    for (const int32_t volume : volumes) {
        list.Add(std::make_shared<UnitVolume>(begin, begin + kQuarterHour, volume, movement), true);
        begin += kQuarterHour;
    }
}

} // namespace ostrel
