#include "RibbonCommands.h"
#include "Arithmetic.h"
#include <cstring>

namespace {

constexpr auto Check = CommandKind::Check;
constexpr auto SaveFirst = PendingEdit::SaveFirst;
constexpr auto Large = RibbonButton::Large;
constexpr auto Small = RibbonButton::Small;
constexpr auto Whole = RibbonItem::WholeButton;
constexpr auto Split = RibbonItem::Split;

constexpr CommandInfo kCommands[] = {
    // Mapping
    {"dxbMapView", "Map View", "map-view", "F2", "Show the network map", Check},
    {"dxbSelectBackground", "Select Background", "background", "",
     "Choose aerial pictures, drawings and map tiles to lie under the network", SaveFirst},
    {"dxbAddLink", "Add Link (A)", "add-link", "A", "Draw a street: click its start, then its end", Check, When::Map},
    {"dxbMoveNode", "&Move Node (M)", "move-node", "M", "Pick up a node and set it down elsewhere", Check, When::Map},
    {"dxbDeleteNodeOrLink", "Delete", "delete", "Del", "Delete the selected nodes or the selected link", When::Deletable},
    {"dxbTransformMap", "Transform Map", "transform-map", "", "Shift, turn or scale the whole network about a point", Check, When::Map},
    // Zoom
    {"dxbHand", "Drag Map", "drag-map", "", "Move the map with the mouse", Check, When::Map},
    {"dxbZoomIn", "Zoom In", "zoom-in", "PgDown", "Show less of the map, larger", When::Map},
    {"dxbZoomOut", "Zoom Out", "zoom-out", "PgUp", "Show more of the map, smaller", When::Map},
    {"dxbZoomAll", "Zoom All", "zoom-all", "Home", "Show the whole network", When::Map},
    {"dxbZoomWin", "Zoom Window", "zoom-window", "W", "Draw a frame around what the map should show", Check, When::Map},
    {"dxbZoomScale", "Zoom Scale", "zoom-scale", "Shift+S", "Set the scale as a length per inch", When::Map},
    // View options
    {"dxbViewport", "View Ports", "view-ports", "", "Draw a frame on the map to open it in a window of its own", When::MapInFront},
    {"miViewport1", "View Port 1", "view-port-1", "", "Bring this view to the front"},
    {"miViewport2", "View Port 2", "view-port-2", "", "Bring this view to the front"},
    {"miViewport3", "View Port 3", "view-port-3", "", "Bring this view to the front"},
    {"miViewport4", "View Port 4", "view-port-4", "", "Bring this view to the front"},
    {"miViewportAll", "All View Ports", "view-ports", "", "Bring all views to the front"},
    {"dxbIntSel", "Select Int.", "select-intersection", "F8", "Go to an intersection or an arterial by its name or number", SaveFirst},
    // Lanes and volumes
    {"dxbLane", "Lane Settings", "lane-settings", "F3", "Lanes, widths, speeds and storage of each movement", Check, When::AnyNode},
    {"dxbTemplates", "Templates", "templates", "", "Lay a stored lane arrangement over the selected intersections"},
    {"miTemplate1", "Template 1", "template", "", "Merge this template into the selected intersections", When::Intersections},
    {"miTemplate2", "Template 2", "template", "", "Merge this template into the selected intersections", When::Intersections},
    {"miTemplate3", "Template 3", "template", "", "Merge this template into the selected intersections", When::Intersections},
    {"miTemplate4", "Template 4", "template", "", "Merge this template into the selected intersections", When::Intersections},
    {"miTemplate5", "Template 5", "template", "", "Merge this template into the selected intersections", When::Intersections},
    {"miTemplate6", "Template 6", "template", "", "Merge this template into the selected intersections", When::Intersections},
    {"dxbMergeTemplate", "Merge Template", "merge-template", "",
     "Merge lanes, volumes or timings of a template file into the selected intersections", When::Intersections},
    {"dxbVolume", "Volume Settings", "volume-settings", "F4", "Traffic volumes, growth, peak hour factors and heavy vehicles",
     Check, When::Working},
    {"dxbTIA", "TIA", "traffic-impact", "", "Traffic impact analysis: developments and the trips they add"},
    // Signal timing
    {"dxbTiming", "Timing Settings", "timing-settings", "F5", "Turn types, phases, splits and the cycle", Check, When::WorkingSignal},
    {"dxbSigning", "Signing Settings", "signing-settings", "F5", "Signs and control of an unsignalized intersection", Check, When::WorkingUnsignalized},
    {"dxbPhaseTemplate", "Template", "phase-template", "", "Number the phases by a template"},
    {"miEastWest", "Intersection to East-West", "phases-east-west", "", "Set the phase numbers for an east-west main street", When::Signal, SaveFirst},
    {"miNorthSouth", "Intersection to North-South", "phases-north-south", "",
     "Set the phase numbers for a north-south main street", When::Signal, SaveFirst},
    {"miEditPhaseTemplates", "Edit Template Phases...", "edit-phases", "", "Change the phase numbers of the two templates", SaveFirst},
    {"dxbRingBarrier", "Ring && Barrier", "ring-barrier", "", "Arrange the phases in rings and between barriers", When::Signal, SaveFirst},
    {"dxbCluster", "Cluster Editor", "cluster-editor", "", "Run several intersections from one controller", When::Signal, SaveFirst},
    {"dxbPhase", "Phasing Settings", "phasing-settings", "F6", "Minimum greens, clearances, recalls and pedestrian times", Check, When::WorkingSignal},
    {"dxbTimeSpace", "TSD", "time-space", "F7", "Time-space diagram of the street", Check, When::WorkingOrArterial},
    // Detection
    {"dxbDetector", "Detection Settings", "detection-settings", "F11", "Detectors of each lane: place, size and function", Check, When::WorkingSignal},
    {"dxbDetectorTemplate", "Detector Template", "detector-template", "", "Detector layouts to use again", SaveFirst},
    // Highway Capacity Manual
    {"dxbHCM6thEdition", "HCM 6th Edition", "hcm-6th", "", "Analyze the intersection by the Highway Capacity Manual, 6th Edition",
     Check, When::WorkingHcm},
    {"dxbHCM6thIntersectionResults", "Int. Results", "intersection-results", "",
     "Write the intersection results of the HCM 6th Edition on the map", Check},
    {"dxbHCM6thIntDelay", "Delay", "delay", "", "HCM 6th Edition delay of each intersection", Check},
    {"dxbHCM6thLOSNode", "LOS", "level-of-service", "", "HCM 6th Edition level of service of each intersection", Check},
    {"dxbHCM6thMovementResults", "Mvmt Results", "movement-results", "",
     "Write the movement results of the HCM 6th Edition on the map", Check},
    {"dxbHCM6thVC", "V/C Ratio", "volume-to-capacity", "", "HCM 6th Edition volume to capacity ratio of each movement", Check},
    {"dxbHCM6thDelayApp", "Delay", "movement-delay", "", "HCM 6th Edition delay of each movement", Check},
    {"dxbHCM6thLosApp", "LOS", "movement-los", "", "HCM 6th Edition level of service of each movement", Check},
    {"dxbHCM6thReset", "Reset Warnings", "reset-warnings", "", "Ask the questions of the HCM analyses again"},
    {"dxbHCM2010Edition", "HCM 2010", "hcm-2010", "", "Analyze the intersection by the Highway Capacity Manual 2010", Check, When::WorkingHcm},
    {"dxbHCM2010IntersectionResults", "Int. Results", "intersection-results", "",
     "Write the intersection results of the HCM 2010 on the map", Check},
    {"dxbHCM2010IntDelay", "Delay", "delay", "", "HCM 2010 delay of each intersection", Check},
    {"dxbHCM2010LOSNode", "LOS", "level-of-service", "", "HCM 2010 level of service of each intersection", Check},
    {"dxbHCM2010MovementResults", "Mvmt Results", "movement-results", "", "Write the movement results of the HCM 2010 on the map",
     Check},
    {"dxbHCM2010VC", "V/C Ratio", "volume-to-capacity", "", "HCM 2010 volume to capacity ratio of each movement", Check},
    {"dxbHCM2010DelayApp", "Delay", "movement-delay", "", "HCM 2010 delay of each movement", Check},
    {"dxbHCM2010LosApp", "LOS", "movement-los", "", "HCM 2010 level of service of each movement", Check},
    {"dxbHCM2010Reset", "Reset Warnings", "reset-warnings", "", "Ask the questions of the HCM analyses again"},
    // Simulation
    {"dxbSimulate", "Simulation Settings", "simulation-settings", "F10", "How the simulation drives each movement", Check, When::AnyNode},
    {"actionLoadQuillon", "Quillon", "simulation", "Ctrl+G", "Open the network in the traffic simulation"},
    // Results on the map: nodes and links
    {"dxbLink", "Link", "link-results", "", "What the map writes at each link", Check},
    {"dxbLinkSpeed", "Show Link Speed", "link-speed", "", "", Check},
    {"dxbCF", "Show Coordinatability Factors", "coordinatability", "", "", Check},
    {"dxbNCF", "Show Natural Coordinatability Factors", "natural-coordinatability", "", "", Check},
    {"dxbLinkLength", "Show Link Length", "link-length", "", "", Check},
    {"dxbLinkDistance", "Show Link Distance, Speed, Travel time on Map", "link-travel", "T", "", Check},
    {"dxbLinkNone", "None", "none", "", "Write nothing at the links"},
    {"dxbNode", "Node", "node-results", "", "What the map writes at each intersection", Check},
    {"dxbLocks", "Show Locked Timings", "locked-timings", "", "", Check},
    {"dxbNodeNumbers", "Show Node Numbers", "node-numbers", "#", "", Check},
    {"dxbZones", "Show Intersection Zones", "zones", "Z", "", Check},
    {"dxbCyclesGI", "Show Cycle Lengths", "cycle-length", "C", "", Check},
    {"dxbNCyclesGI", "Show Natural Cycle Lengths", "natural-cycle", "N", "", Check},
    {"dxbVolBalance", "Volume Balancing", "volume-balance", "", "", Check},
    {"dxbDelaysGI", "Show Intersection Delays", "delay", "Shift+D", "", Check},
    {"dxbLOSInfo", "Show Levels of Service", "level-of-service", "O", "", Check},
    {"dxbShowICU", "Show Intersection Capacity Utilization", "capacity-utilization", "I", "", Check},
    {"dxbNodeNone", "None", "none", "", "Write nothing at the intersections"},
    // Results on the map: lanes and movements
    {"dxbLaneMovement", "Ln/Mvt", "lane-results", "", "What the map writes at each movement", Check},
    {"dxbMovementArrows", "Show Lane Arrows on Map", "lane-arrows", "L", "", Check},
    {"dxbVolDiagBtn", "Show Volumes on Map", "volumes", "V", "", Check},
    {"dxbAdjFlow", "Show Adjusted Flow", "adjusted-flow", "", "", Check},
    {"dxbSOG", "Show Start of Greens", "start-of-green", "G", "", Check},
    {"dxbSOY", "Show Start of Yellow Times", "start-of-yellow", "Y", "", Check},
    {"dxbShowSplits", "Maximum Green Times", "maximum-green", "S", "", Check},
    {"dxbShowVC", "Show %-ile V/C Ratios", "volume-to-capacity", "X", "", Check},
    {"dxbDelayLG", "Show %-ile Mvt Delays", "movement-delay", "D", "", Check},
    {"dxbTextLOS", "Show %-ile Mvt LOS", "movement-los", "", "", Check},
    {"dxbPhaseBtn", "Show Phase Numbers", "phase-numbers", "P", "", Check},
    {"dxbLaneMovementNone", "None", "none", "", "Write nothing at the movements"},
    // Without a place of their own: what the keys and the stored network speak of
    {"dxbNoInfo", "No Info", "none", "", "", Check},
    {"dxbNoText", "No Text", "none", "", "", Check},
    {"dxbScoreBtn", "Show Scores", "none", "", "", Check},
    {"dxbLinkName", "Link Name", "none", "", ""},
    // Options
    {"dxbNetworkSettings", "Network Settings", "network-settings", "", "Defaults and limits of this network", SaveFirst},
    {"dxbMapSettings", "Map Settings", "map-settings", "", "Colors, sizes and texts of the map", When::Map, SaveFirst},
    {"dxbScenario", "Scenario Properties", "scenario", "", "Date, time and description of what this file holds", SaveFirst},
    {"dxbTimeTracker", "Time Tracker", "time-tracker", "", "Keep a journal of the time spent on each file", Check},
    {"dxbMetric", "Metric", "metric", "", "Meters and kilometers per hour instead of feet and miles per hour", Check, SaveFirst},
    {"dxbErrorCheck", "Error Check", "error-check", "", "Search the network for coding errors", SaveFirst},
    // Transfer
    {"dxbOstrel", "Ostrel", "warrants", "Ctrl+W", "Hand the volumes to the signal warrant program"},
    {"dxbATMS", "ATMS", "central-system", "", "Import/Export from Tellura"},
    {"actionATMSImport", "Import", "import", "", "Take timings over from the central system"},
    {"actionATMSExport", "Export", "export", "", "Send timings to the central system"},
    {"actionATMSManage", "Manage Exchange Folders", "exchange-folders", "", "Choose the folders for the exchange"},
    {"miOpenCombined", "Open Combined", "open-combined", "", "Open a combined data file (CSV)"},
    {"dxbSaveCombined", "Save Combined", "save-combined", "", "Save everything in one data file (CSV)"},
    {"dxbReadWrite", "Read/Write", "read-write", "", "Exchange volumes, timings and layout with data files"},
    {"miKTDFReadVolumes", "KTDF Read Volumes", "read-volumes", "Ctrl+D", "Read traffic counts into the network", SaveFirst},
    {"miKTDFWriteVolumes", "KTDF Write Volumes", "write-volumes", "", "Write the volumes to a data file", SaveFirst},
    {"miKTDFTiming", "KTDF Timing", "exchange-timing", "", "Read or write timing plans", SaveFirst},
    {"miKTDFPhasing", "KTDF Phasing", "exchange-phasing", "", "Read or write phasing data", SaveFirst},
    {"miKTDFLane", "KTDF Lane", "exchange-lanes", "", "Read or write lane data", SaveFirst},
    {"miKTDFLayout", "KTDF Layout", "exchange-layout", "", "Read or write the places of nodes and links", SaveFirst},
    {"dxbAppendFiles", "Append", "append", "", "Append results to data files"},
    {"dxbMergeFile", "Merge File", "merge-file", "", "Merge another network file into this one"},
    {"dxbSavePart", "Save Part", "save-part", "", "Save the selected intersections as a network of their own"},
    // Optimize
    {"dxbOptSplits", "Splits", "optimize-splits", "Ctrl+T", "Optimize the splits of the selected intersection", When::Intersection, SaveFirst},
    {"dxbOptCycle", "Cycle Length", "optimize-cycle", "", "Set the selected intersection to its natural cycle length", When::Intersection, SaveFirst},
    {"dxbOptOffset", "Offset", "optimize-offset", "Ctrl+I", "Optimize the offset of the selected intersection", When::Intersection, SaveFirst},
    {"dxbPartition", "Partition Network", "partition-network", "", "Divide the network into zones that are coordinated apart", SaveFirst},
    {"dxbNetCycle", "Cycle Length", "network-cycle", "", "Find the best cycle length for the network or a zone", SaveFirst},
    {"dxbNetOffsets", "Offsets", "network-offsets", "", "Optimize the offsets of the network or a zone", SaveFirst},
    // Reports
    {"dxbReportIntersection", "Intersection", "report-intersection", "", "Report lanes, volumes and timings", SaveFirst},
    {"dxbReportHCM2000", "HCM 2000", "report-hcm-2000", "", "Report by the Highway Capacity Manual 2000", SaveFirst},
    {"dxbReportHCM2010", "HCM 2010", "report-hcm-2010", "", "Report by the Highway Capacity Manual 2010", SaveFirst},
    {"dxbReportHCM6th", "HCM 6th", "report-hcm-6th", "", "Report by the Highway Capacity Manual, 6th Edition", SaveFirst},
    {"dxbReportTIA", "TIA", "report-traffic-impact", "", "Report the traffic impact analysis", SaveFirst},
    // Help
    {"dxbHelp", "Help", "help", "", "Open the help page"},
    {"dxbHelpUserGuide", "User Guide", "user-guide", "F1", "Open the user guide"},
    {"dxbJITVideos", "JIT Videos", "videos", "", "Short training videos"},
    // Files and editing
    {"miNew", "New", "new", "", "Start an empty network"},
    {"miOpen", "Open", "open", "Ctrl+O", "Open a network file"},
    {"dxbSave", "Save", "save", "Ctrl+S", "Save the network"},
    {"dxbSaveAs", "Save As", "save-as", "Ctrl+A", "Save the network under another name or in another format"},
    {"dxbCreateReport", "Create Report", "create-report", "Ctrl+R", "Choose and print reports", SaveFirst},
    {"dxbPrintWindow", "Print Window", "print-window", "Ctrl+P", "Print what the window shows", When::Printable, SaveFirst},
    {"dxbUndo", "Undo", "undo", "Ctrl+Z", "Take back the last change", When::CanUndo, SaveFirst},
    {"dxbRedo", "Redo", "redo", "Ctrl+Y", "Repeat what was taken back", When::CanRedo, SaveFirst},
    {"miExit", "Close", "close", "", "Close the program", SaveFirst},
    // Time tracker
    {"dxbRecordTimeTracker", "Record Time Tracker", "record", "", "Start a journal for this file"},
    {"dxbResumeTimeTracker", "Resume Time Tracker", "resume", "", "Let the clock run on", Check},
    {"dxbPauseTimeTracker", "Pause Time Tracker", "pause", "", "Stop the clock for a while", Check},
};

const MenuInfo kMenus[] = {
    {"dxbViewport", Split, {"miViewport1", "miViewport2", "miViewport3", "miViewport4", "miViewportAll"}},
    {"dxbTemplates", Whole, {"miTemplate1", "miTemplate2", "miTemplate3", "miTemplate4", "miTemplate5", "miTemplate6"}},
    {"dxbPhaseTemplate", Whole, {"miEastWest", "miNorthSouth", "miEditPhaseTemplates"}},
    {"dxbHCM6thIntersectionResults", Split, {"dxbHCM6thIntDelay", "dxbHCM6thLOSNode"}},
    {"dxbHCM6thMovementResults", Split, {"dxbHCM6thVC", "dxbHCM6thDelayApp", "dxbHCM6thLosApp"}},
    {"dxbHCM2010IntersectionResults", Split, {"dxbHCM2010IntDelay", "dxbHCM2010LOSNode"}},
    {"dxbHCM2010MovementResults", Split, {"dxbHCM2010VC", "dxbHCM2010DelayApp", "dxbHCM2010LosApp"}},
    {"dxbLink", Split, {"dxbLinkSpeed", "dxbCF", "dxbNCF", "dxbLinkLength", "dxbLinkDistance", "dxbLinkNone"}},
    {"dxbNode",
     Split,
     {"dxbLocks", "dxbNodeNumbers", "dxbZones", "dxbCyclesGI", "dxbNCyclesGI", "dxbVolBalance", "dxbDelaysGI", "dxbLOSInfo",
      "dxbShowICU", "dxbNodeNone"}},
    {"dxbLaneMovement",
     Split,
     {"dxbMovementArrows", "dxbVolDiagBtn", "dxbAdjFlow", "dxbSOG", "dxbSOY", "dxbShowSplits", "dxbShowVC", "dxbDelayLG",
      "dxbTextLOS", "dxbPhaseBtn", "dxbLaneMovementNone"}},
    {"dxbATMS", Whole, {"actionATMSImport", "actionATMSExport", "actionATMSManage"}},
    {"dxbReadWrite",
     Whole,
     {"miKTDFReadVolumes", "miKTDFWriteVolumes", "miKTDFTiming", "miKTDFPhasing", "miKTDFLane", "miKTDFLayout"}},
};

const GroupInfo kGroups[] = {
    {"Home",
     "Mapping",
     "dxbMapSettings",
     {{"dxbMapView", Large},
      {"dxbSelectBackground", Large},
      {"dxbAddLink", Small},
      {"dxbMoveNode", Small},
      {"dxbDeleteNodeOrLink", Small},
      {"dxbTransformMap", Large}}},
    {"Home",
     "Zoom",
     nullptr,
     {{"dxbHand", Small},
      {"dxbZoomIn", Small},
      {"dxbZoomOut", Small},
      {"dxbZoomAll", Small},
      {"dxbZoomWin", Small},
      {"dxbZoomScale", Small}}},
    {"Home", "View Options", nullptr, {{"dxbViewport", Large}, {"dxbIntSel", Large}}},
    {"Home",
     "Lanes & Volumes",
     nullptr,
     {{"dxbLane", Large}, {"dxbTemplates", Small}, {"dxbMergeTemplate", Small}, {"dxbVolume", Large}, {"dxbTIA", Large}}},
    {"Home",
     "Signal Timing",
     nullptr,
     {{"dxbTiming", Large},
      {"dxbSigning", Large},
      {"dxbPhaseTemplate", Small},
      {"dxbRingBarrier", Small},
      {"dxbCluster", Small},
      {"dxbPhase", Large},
      {"dxbTimeSpace", Large}}},
    {"Home", "Detection", nullptr, {{"dxbDetector", Large}, {"dxbDetectorTemplate", Large}}},
    {"Home",
     "HCM 6th Edition",
     nullptr,
     {{"dxbHCM6thEdition", Large},
      {"dxbHCM6thIntersectionResults", Small},
      {"dxbHCM6thMovementResults", Small},
      {"dxbHCM6thReset", Small}}},
    {"Home",
     "HCM 2010",
     nullptr,
     {{"dxbHCM2010Edition", Large},
      {"dxbHCM2010IntersectionResults", Small},
      {"dxbHCM2010MovementResults", Small},
      {"dxbHCM2010Reset", Small}}},
    {"Home", "Simulation", nullptr, {{"dxbSimulate", Large}, {"actionLoadQuillon", Large}}},
    {"Home", "Display Results", nullptr, {{"dxbLink", Small}, {"dxbNode", Small}, {"dxbLaneMovement", Small}}},
    {"Options",
     "Options",
     nullptr,
     {{"dxbNetworkSettings", Large},
      {"dxbMapSettings", Large},
      {"dxbScenario", Large},
      {"dxbTimeTracker", Large},
      {"dxbMetric", Large},
      {"dxbErrorCheck", Large}}},
    {"Transfer", "Software", nullptr, {{"actionLoadQuillon", Large}, {"dxbOstrel", Large}, {"dxbATMS", Large}}},
    {"Transfer",
     "KTDF",
     nullptr,
     {{"miOpenCombined", Large}, {"dxbSaveCombined", Large}, {"dxbReadWrite", Large}, {"dxbAppendFiles", Large}}},
    {"Transfer", "File", nullptr, {{"dxbMergeFile", Large}, {"dxbSavePart", Large}}},
    {"Optimize", "Intersection", nullptr, {{"dxbOptSplits", Large}, {"dxbOptCycle", Large}, {"dxbOptOffset", Large}}},
    {"Optimize", "Network", nullptr, {{"dxbPartition", Large}, {"dxbNetCycle", Large}, {"dxbNetOffsets", Large}}},
    {"Reports",
     "Reports",
     nullptr,
     {{"dxbReportIntersection", Large},
      {"dxbReportHCM2000", Large},
      {"dxbReportHCM2010", Large},
      {"dxbReportHCM6th", Large},
      {"dxbReportTIA", Large}}},
    {"Help", "Help", nullptr, {{"dxbHelp", Large}, {"dxbHelpUserGuide", Large}, {"dxbJITVideos", Large}}},
};

constexpr QuickItem kQuickItems[] = {
    {"miOpen", true},          {"dxbSave", true},       {"dxbSaveAs", true},
    {"dxbCreateReport", true}, {"dxbUndo", true},       {"dxbRedo", true},
    {"dxbMapView", false},     {"dxbAddLink", false},   {"dxbDeleteNodeOrLink", false},
    {"dxbMoveNode", false},    {"dxbLane", false},      {"dxbVolume", false},
    {"dxbPhase", false},       {"dxbDetector", false},  {"dxbSimulate", false},
    {"dxbIntSel", false},      {"dxbTimeSpace", false}, {"actionLoadQuillon", false},
    {"dxbPrintWindow", false},
};

} // namespace

std::span<const CommandInfo> Commands() {
    return kCommands;
}
const CommandInfo& CommandNamed(std::string_view name) {
    for (const CommandInfo& command : kCommands)
        if (command.name == name) return command;
    ThrowRangeError("name of a command");
}
std::span<const MenuInfo> CommandMenus() {
    return kMenus;
}
std::span<const GroupInfo> RibbonGroups() {
    return kGroups;
}
std::span<const QuickItem> QuickItems() {
    return kQuickItems;
}

bool IsRoutedKey(const char* key) {
    return std::strncmp(key, "Ctrl+", 5) != 0 && std::strcmp(key, "F1") != 0;
}
