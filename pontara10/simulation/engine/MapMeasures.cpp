#include "MapMeasures.h"
#include <algorithm>
#include <cmath>

namespace quillon {

namespace {

// Beyond the last limit there is one more level.
// clang-format off
constexpr MapMeasure kMeasures[] = {
    {"(none)", "", "", {}, {}},
    {"Delay / Vehicle", "Delays / Vehicle", "Delay per Vehicle", {"seconds", "seconds"},
     {{{{{"<= 10", 10}, {"10 to 20", 20}, {"20 to 35", 35}, {"35 to 55", 55}, {"55 to 80", 80}, {"> 80"}}}}}},
    {"Stopped Delay / Vehicle", "Stopped Delay / Vehicle", "Stopped Delay per Vehicle", {"seconds", "seconds"},
     {{{{{"<= 8", 8}, {"8 to 15", 15}, {"15 to 27", 27}, {"27 to 42", 42}, {"42 to 62", 62}, {"> 62"}}}}}},
    {"Stops / Vehicle", "Stops / Vehicle", "Stops per Vehicle", {"# Stops / Veh", "# Stops / Veh"}, // limits: tenths
     {{{{{"< 0.1", 0}, {"0.1 to 0.2", 1}, {"0.2 to 0.3", 2}, {"0.3 to 0.5", 4}, {"0.5 to 0.7", 6}, {"0.7 to 1.0", 9}, {">= 1.0"}}}}}},
    {"Average Speed", "Speed", "Average Speed", {"mph", "kph"},
     {{{{{">= 40", 40}, {"30 to 40", 30}, {"20 to 30", 20}, {"15 to 20", 15}, {"10 to 15", 10}, {"5 to 10", 5}, {"< 5"}}},
       {{{">= 60", 60}, {"45 to 60", 45}, {"30 to 45", 30}, {"20 to 30", 20}, {"10 to 20", 10}, {"5 to 10", 5}, {"< 5"}}}}}},
    {"Fuel Efficiency", "Fuel Efficiency", "Fuel Efficiency", {"mpg", "km/l"},
     {{{{{">= 30", 30}, {"25 to 30", 25}, {"20 to 25", 20}, {"15 to 20", 15}, {"10 to 15", 10}, {"5 to 10", 5}, {"< 5"}}},
       {{{">= 15", 15}, {"10 to 15", 10}, {"8 to 10", 8}, {"6 to 8", 6}, {"4 to 6", 4}, {"2 to 4", 2}, {"< 2"}}}}}},
    {"% of Time Blocked", "Blocking Queues", "Blocking Time", {"% of time blocked", "% of time blocked"},
     {{{{{"< 1%", 0}, {"1 to 5%", 4}, {"5 to 10%", 9}, {"10 to 20%", 19}, {"20 to 30%", 29}, {"30 to 50%", 49}, {"> 50%"}}}}}},
    {"Vehicles Denied Entry", "External Backlog", "Vehicles Denied Entry", {"Vehicles", "Vehicles"},
     {{{{{"0", 0}, {"1 to 10", 10}, {"11 to 20", 20}, {"21 to 50", 50}, {"51 to 100", 100}, {"101 to 200", 200}, {"> 200"}}}}}},
    {"Queues", "Queue Lengths", "", {"Queue Type", "Queue Type"},
     {{{{{}, {"Average"}, {}, {"95th Percentile"}, {}, {"Max Observed"}}}}}}};
// clang-format on

// Without the last one, which has no limit
std::span<const MeasureLevel> Limits(const MeasureScale& scale) {
    const auto used = std::ranges::count_if(scale, [](const auto& level) { return level.text; });
    return std::span(scale).first(static_cast<std::size_t>(used - 1));
}

} // namespace

std::span<const MapMeasure> MapMeasures() {
    return kMeasures;
}

int RisingLevel(const MeasureScale& scale, double value) {
    const double whole = std::trunc(value);
    return 1 + static_cast<int>(std::ranges::count_if(Limits(scale), [=](const auto& level) {
               return !(whole >= 0 && whole <= level.limit);
           }));
}

int FallingLevel(const MeasureScale& scale, double value, double unbelievable) {
    if (!(value < unbelievable)) return kMeasureLevels;
    return 1 + static_cast<int>(std::ranges::count_if(
                   Limits(scale), [=](const auto& level) { return value < level.limit; }));
}

} // namespace quillon
