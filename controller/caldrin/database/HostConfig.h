#pragma once
#include "ControllerSettings.h"
#include "database/ControllerDatabase.h"

namespace caldrin {

// An intersection as a host describes it by the data codes from 300 up. It takes effect at each
// start-up from then on.
struct HostConfig {
    template <class Table> struct Staged {
        Table table;
        bool written; // else the default table stays
    };

    uint8_t hostConfigPending;
    Staged<ChannelRecord[kChannels]> channels;
    Staged<OverlapRecord[kOverlaps]> overlaps;
    Staged<PhaseRecord[kPhases]> phases;
    Staged<PhasePrivateRecord[kPhases]> phasePrivate;
    Staged<SequenceRecord> sequence;
    Staged<SplitRecord> split;
    Staged<PatternRecord> pattern;
};

// False: no such code. An index out of range writes nothing, but the start-up defaults are due all
// the same.
bool StageHostCode(HostConfig& config, int code, int index, int entry, uint32_t value);

// The start-up defaults, then the staged tables. False: nothing was staged and the database stays
// as it is.
bool ApplyHostConfiguration(const HostConfig& config, ControllerDatabase& db,
                            const BuiltInCommunities& communities);

} // namespace caldrin
