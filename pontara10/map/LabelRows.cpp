#include "LabelRows.h"

namespace {

template <typename... Settings> LabelCell In(eChildWindow sheet, Settings... settings) {
    return {sheet, {settings...}};
}
const LabelCell OpensNothing;

const LabelRow<eGridInfo> kLabels[] = {
    {giNone, "dxbNoInfo", "No Info", "none", "", "", In(cwNodeEdit, "Node #")},
    // Intersections
    {giNodeNumber, "dxbNodeNumbers", "Show Node Numbers", "node-numbers", "#", "Node Numbers",
     In(cwNodeEdit, "Node #")},
    {giZones, "dxbZones", "Show Intersection Zones", "zones", "Z", "Zone Assignments",
     In(cwNodeEdit, "Zone")},
    {giLocks, "dxbLocks", "Show Locked Timings", "locked-timings", "", "Locked Timings",
     In(cwNodeEdit, "Lock Timings")},
    {giCycles, "dxbCyclesGI", "Show Cycle Lengths", "cycle-length", "C", "Cycle Lengths",
     In(cwNodeEdit, "Cycle Length", "Control Type")},
    {giNatCycles, "dxbNCyclesGI", "Show Natural Cycle Lengths", "natural-cycle", "N",
     "Natural Cycle Lengths", In(cwNodeEdit, "Natural Cycle", "Control Type")},
    {giAverageDelay, "dxbDelaysGI", "Show Intersection Delays", "delay", "Shift+D",
     "Average Delays", In(cwNodeEdit, "Intersection Delay", "Max v/c Ratio")},
    {giLOS, "dxbLOSInfo", "Show Levels of Service", "level-of-service", "O", "Levels of Service",
     In(cwNodeEdit, "Intersection LOS", "Max v/c Ratio")},
    {giICU, "dxbShowICU", "Show Intersection Capacity Utilization", "capacity-utilization", "I",
     "Intersection Capacity Utilization", In(cwNodeEdit, "ICU")},
    {giScore, "dxbScoreBtn", "Show Scores", "none", "", "",
     In(cwNodeEdit, "Intersection Delay", "Max v/c Ratio")},
    // Intersections, by the Highway Capacity Manual
    {giHCM2010IntDelay, "dxbHCM2010IntDelay", "Delay", "delay", "", "",
     In(cwNodeEdit, "Intersection Delay", "Max v/c Ratio"), "HCM 2010 delay of each intersection"},
    {giHCM2010LOSNode, "dxbHCM2010LOSNode", "LOS", "level-of-service", "", "",
     In(cwNodeEdit, "Intersection LOS", "Max v/c Ratio"),
     "HCM 2010 level of service of each intersection"},
    {giHCM6thIntDelay, "dxbHCM6thIntDelay", "Delay", "delay", "", "",
     In(cwNodeEdit, "Intersection Delay", "Max v/c Ratio"),
     "HCM 6th Edition delay of each intersection"},
    {giHCM6thLOSNode, "dxbHCM6thLOSNode", "LOS", "level-of-service", "", "",
     In(cwNodeEdit, "Intersection LOS", "Max v/c Ratio"),
     "HCM 6th Edition level of service of each intersection"},
    // Links
    {giLinkLength, "dxbLinkLength", "Show Link Length", "link-length", "", "",
     In(cwLane, "Link Distance")},
    {giLinkSpeed, "dxbLinkSpeed", "Show Link Speed", "link-speed", "", "",
     In(cwLane, "Link Speed")},
    {giVolBal, "dxbVolBalance", "Volume Balancing", "volume-balance", "",
     "Volume Balance Between Intersections", In(cwVolume, "Traffic Volume")},
    {giCFCurrent, "dxbCF", "Show Coordinatability Factors", "coordinatability", "",
     "Current Coordinatability Factors"},
    {giCFNatural, "dxbNCF", "Show Natural Coordinatability Factors", "natural-coordinatability", "",
     "Natural Coordinatability Factors"},
};

const LabelRow<eTextType> kDiagrams[] = {
    {ttNone, "dxbNoText", "No Text", "none"},
    // Links: length, speed and travel time are written below one another, and each has its setting
    {ttSpeed, "dxbLinkDistance", "Show Link Distance, Speed, Travel time on Map", "link-travel",
     "T", "Distance, Speed, and Travel Time",
     In(cwLane, "Link Distance", "Link Speed", "Travel Time")},
    // Movements
    {ttLanes, "dxbMovementArrows", "Show Lane Arrows on Map", "lane-arrows", "L", "Lane Diagrams",
     In(cwLane, "Lanes and Sharing")},
    {ttVolumes, "dxbVolDiagBtn", "Show Volumes on Map", "volumes", "V", "Volumes",
     In(cwVolume, "Traffic Volume")},
    {ttFlow, "dxbAdjFlow", "Show Adjusted Flow", "adjusted-flow", "", "",
     In(cwVolume, "Adjusted Flow")},
    {ttPhase, "dxbPhaseBtn", "Show Phase Numbers", "phase-numbers", "P", "Phases",
     In(cwTiming, "Protected Phases", "Permitted Phases", "Sign Control")},
    {ttGreen, "dxbSOG", "Show Start of Greens", "start-of-green", "G", "Start of Green Time",
     In(cwTiming, "Total Split")},
    {ttYellow, "dxbSOY", "Show Start of Yellow Times", "start-of-yellow", "Y",
     "Start of Yellow Time", In(cwTiming, "Total Split")},
    {ttSplit, "dxbShowSplits", "Maximum Green Times", "maximum-green", "S", "Maximum Green Times",
     In(cwTiming, "Total Split")},
    {ttVC, "dxbShowVC", "Show %-ile V/C Ratios", "volume-to-capacity", "X",
     "Volume to Capacity Ratios", In(cwTiming, "Volume to Capacity Ratio", "Future Volume")},
    {ttDelay, "dxbDelayLG", "Show %-ile Mvt Delays", "movement-delay", "D", "Movement Delay",
     In(cwTiming, "Total Delay", "Control Delay")},
    {ttLOS, "dxbTextLOS", "Show %-ile Mvt LOS", "movement-los", "", "Level of Service",
     In(cwTiming, "Level of Service")},
    // Movements, by the Highway Capacity Manual
    {ttHCM2010VC, "dxbHCM2010VC", "V/C Ratio", "volume-to-capacity", "", "", OpensNothing,
     "HCM 2010 volume to capacity ratio of each movement"},
    {ttHCM2010Delay, "dxbHCM2010DelayApp", "Delay", "movement-delay", "", "", OpensNothing,
     "HCM 2010 delay of each movement"},
    {ttHCM2010LOS, "dxbHCM2010LosApp", "LOS", "movement-los", "", "", OpensNothing,
     "HCM 2010 level of service of each movement"},
    {ttHCM6thVC, "dxbHCM6thVC", "V/C Ratio", "volume-to-capacity", "", "", OpensNothing,
     "HCM 6th Edition volume to capacity ratio of each movement"},
    {ttHCM6thDelay, "dxbHCM6thDelayApp", "Delay", "movement-delay", "", "", OpensNothing,
     "HCM 6th Edition delay of each movement"},
    {ttHCM6thLOS, "dxbHCM6thLosApp", "LOS", "movement-los", "", "", OpensNothing,
     "HCM 6th Edition level of service of each movement"},
};

// The first row stands for "nothing".
template <typename Rows> const auto& Find(const Rows& rows, int figure) {
    for (const auto& row : rows)
        if (row.figure == figure) return row;
    return rows[0];
}

} // namespace

std::span<const LabelRow<eGridInfo>> LabelRows() {
    return kLabels;
}

std::span<const LabelRow<eTextType>> DiagramRows() {
    return kDiagrams;
}

const LabelRow<eGridInfo>& LabelRowOf(int figure) {
    return Find(kLabels, figure);
}

const LabelRow<eTextType>& DiagramRowOf(int figure) {
    return Find(kDiagrams, figure);
}
