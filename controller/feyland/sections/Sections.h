#pragma once
#include "host/FmsInstance.h"
#include <ranges>

// What each section is to run, and whether its intersections follow. Sections and intersections are
// passed from 0.
namespace feyland {

constexpr uint32_t kSecondsOfDay = 86400;
constexpr int kNoSection = -1;

inline int SectionOf(const Station& s, unsigned intersection) {
    const int number = intersection < kIntersections
                           ? s.db.intersectionSetup[intersection].intersectionSection
                           : 0;
    return number >= 1 && number <= kSections ? number - 1 : kNoSection;
}
inline auto MembersOf(const Station& s, int section) {
    return std::views::iota(0, kIntersections) |
           std::views::filter([&s, section](int at) { return SectionOf(s, at) == section; });
}

// Start-up
void FMSstartupReset(Station& s);
void FMSruntimeReset(Station& s);
void ResetSectionStatus(Station& s);

// Time keeping. Periodic work goes by the station's clock, not by its steps; a second that the
// clock jumps over is made up for.
void FMSclockSeconds(Station& s);
bool FMSdueFlags(Station& s); // true: a new second has begun
bool ClassIsDue(const Station& s, unsigned frequencyClass);
bool FMSminuteDue(const Station& s);
unsigned PeriodOfClass(unsigned frequencyClass); // seconds; 0: it is only ever triggered
bool SecondOfDayReached(const Station& s, uint32_t secondOfDay); // with this new second

// The time base
uint8_t FMStimebaseAction(Station& s); // 0: none is in force
void FMStimebaseApply(Station& s, int section, uint8_t action);
bool FMStimebaseEventChanged(Station& s); // true once for each change

// Once a second: manual override, else central override, else time base and algorithm.
void FMSsectionsUpdate(Station& s, uint8_t action);
void FMSstatusSnapshot(Station& s);

int CycleLengthOf(const Station& s, int section, int pattern); // seconds; 0: no such pattern

// Has the next dispatch send the slot, if it goes to the whole section or to each of its
// intersections.
void FMStriggerCommand(Station& s, int section, CommandSlotNumber slot);

// Supervision, once a minute. The checks answer true when too few intersections follow.
bool FMScheckPattern(Station& s, int section, uint8_t pattern);
bool FMScheckSpecFunct(Station& s, int section, uint8_t specFunct);
void FMSclearUnassigned(Station& s);
void FMSofflineCheck(Station& s);
void ResetIntersectionStatus(IntersectionStatus& status, CommStatus commStatus);

} // namespace feyland
