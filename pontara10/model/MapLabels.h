#pragma once
#include <cstdint>

// What the map writes, one of each at a time. The numbers are in files: new ones go to the end.

// What the map writes beside nodes and links.
enum eGridInfo : uint8_t {
    giNone,
    giNodeNumber,
    giCycles,
    giNatCycles,
    giAverageDelay,
    giLOS,
    giCFCurrent,
    giCFNatural,
    giZones,
    giScore,
    giLocks,
    giICU,
    giVolBal,
    giLinkLength,
    giLinkSpeed,
    giAdjFlow,
    giControlDelay,
    giHCM2010IntDelay,
    giQueueDelay95,
    giHCM2010LOSNode,
    giHCM6thLOSNode,
    giHCM6thIntDelay,
};

// The diagram beside each approach of the map.
enum eTextType : uint8_t {
    ttNone,
    ttVolumes,
    ttSplit,
    ttGreen,
    ttYellow,
    ttVC,
    ttDelay,
    ttPhase,
    ttSpeed,
    ttLanes,
    ttLOS,
    ttFlow,
    ttHCM2010Delay,
    ttHCM2010LOS,
    ttHCM2010VC,
    ttHCM6thDelay,
    ttHCM6thLOS,
    ttHCM6thVC,
};
