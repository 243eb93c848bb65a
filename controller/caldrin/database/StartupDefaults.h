#pragma once
#include "ControllerSettings.h"
#include "database/ControllerDatabase.h"

// The standard eight-phase intersection, table by table.
namespace caldrin {

PhaseRecord DefaultPhase(int phase); // all numbers from 1
SequenceRecord DefaultSequence(int sequence);
ChannelRecord DefaultChannel(int channel);
SplitRecord DefaultSplit();
constexpr OverlapRecord kDefaultOverlap{
    .overlapType = 2, .overlapTrailYellow = 35, .overlapTrailRed = 15};
constexpr PatternRecord kDefaultPattern{.patternSequenceNumber = 1};
constexpr uint16_t kDefaultPermissives[16] = {0x3040, 0x3050, 0xC080, 0xC0A0, 0x0010, 0x0050,
                                              0x0020, 0x00A0, 0,      0,      0,      0,
                                              0x0040, 0x0080, 0,      0};

// All of them and the unit's settings, over what the database holds. No change is noted.
void ApplyStartupDefaults(ControllerDatabase& db, const BuiltInCommunities& communities);

} // namespace caldrin
