#include "RibbonCommands.h"
#include "Arithmetic.h"
#include "CompanionCommands.h"
#include "HelpPages.h"
#include "LabelRows.h"
#include "MapCommands.h"
#include "NetworkCommands.h"
#include "OptimisationCommands.h"
#include "PonDataAccFrm.h"
#include "PonMainFrm.h"
#include "ReportCommands.h"
#include "SheetCommands.h"
#include "TrafficImpactCommands.h"

namespace {

using Main = TfrmPontaraMain;
using Work = std::function<void(Main&)>;
constexpr Traits Check = Trait::Check, Tool = Trait::Tool, SaveFirst = Trait::SaveFirst;

const Work OpensItsMenu;

// Opens the sheet; in front already, it changes between the side panel and the whole panel.
Work Sheet(eChildWindow kind) {
    return [kind](Main& main) { main.DoShowPropForm(kind); };
}
Work Analysis(HCMRequest request) {
    return [request](Main& main) { main.ShowHCMSheet(request); };
}
Work OnMap(void (IMapWindow::*command)()) {
    return [command](Main& main) {
        if (IMapWindow* map = main.Map()) (map->*command)();
    };
}
Work ViewPort(int number) {
    return [number](Main& main) { main.BringViewportToFront(number); };
}
Work StoredTemplate(int number) {
    return [number](Main& main) { main.MergeStoredTemplate(number); };
}
Work DataFiles(TDataAcc::Page page) {
    return [page](Main& main) { OpenDataFiles(main, page); };
}
Work Reports(const char* chosen) {
    return [chosen](Main& main) { ChooseReports(main, chosen); };
}

// The button whose menu holds such results; it shows the one that is on, and a click ends it.
CommandInfo ResultsButton(const char* name, const char* caption, const char* picture,
                          const char* hint) {
    const auto run = [name](Main& main) { main.SplitButtonClick(main.Item(name)); };
    return {name, caption, picture, "", hint, run, When::Always, Check};
}
CommandInfo NoResults(const char* name, const char* hint) {
    const auto run = [name](Main& main) { main.SplitButtonClick(main.Item(name)); };
    return {name, "None", "none", "", hint, run};
}

const CommandInfo kCommands[] = {
    // Mapping
    {"dxbMapView", "Map View", "map-view", "F2", "Show the network map",
     [](Main& main) { main.DoOpenPropertyForm(cwMap, -1, 0, true, fvSidePanel); }, When::Always,
     Check},
    {"dxbSelectBackground", "Select Background", "background", "",
     "Choose aerial pictures, drawings and map tiles to lie under the network", SelectBackground,
     When::Always, SaveFirst},
    {"dxbAddLink", "Add Link (A)", "add-link", "A",
     "Draw a street: click its start, then its end. Where it crosses another they make an "
     "intersection, or a bridge with Ctrl at the second click; Shift keeps it straight",
     OnMap(&IMapWindow::AddLinkClick), When::Map, Tool},
    {"dxbMoveNode", "&Move Node (M)", "move-node", "M", "Pick up a node and set it down elsewhere",
     OnMap(&IMapWindow::MoveNodeClick), When::Map, Tool},
    {"dxbDeleteNodeOrLink", "Delete", "delete", "Del",
     "Delete the selected nodes or the selected link", DeleteSelected, When::Deletable},
    {"dxbTransformMap", "Transform Map", "transform-map", "",
     "Shift, turn or scale the whole network about a point", TransformMap, When::Map, Tool},
    // Zoom
    {"dxbHand", "Drag Map", "drag-map", "", "Move the map with the mouse",
     OnMap(&IMapWindow::HandToolClick), When::Map, Tool},
    {"dxbZoomIn", "Zoom In", "zoom-in", "PgDown", "Show less of the map, larger",
     OnMap(&IMapWindow::ZoomInBtnClick), When::Map},
    {"dxbZoomOut", "Zoom Out", "zoom-out", "PgUp", "Show more of the map, smaller",
     OnMap(&IMapWindow::ZoomOutBtnClick), When::Map},
    {"dxbZoomAll", "Zoom All", "zoom-all", "Home", "Show the whole network",
     OnMap(&IMapWindow::ZoomAllClick), When::Map},
    {"dxbZoomWin", "Zoom Window", "zoom-window", "W",
     "Draw a frame around what the map should show", OnMap(&IMapWindow::ZoomWinClick), When::Map,
     Tool},
    {"dxbZoomScale", "Zoom Scale", "zoom-scale", "Shift+S", "Set the scale as a length per inch",
     OnMap(&IMapWindow::ZoomScaleClick), When::Map},
    // View options
    {"dxbViewport", "View Ports", "view-ports", "",
     "Draw a frame on the map to open it in a window of its own",
     OnMap(&IMapWindow::sbViewportClick), When::MapInFront},
    {"miViewport1", "View Port 1", "view-port-1", "", "Bring this view to the front", ViewPort(1)},
    {"miViewport2", "View Port 2", "view-port-2", "", "Bring this view to the front", ViewPort(2)},
    {"miViewport3", "View Port 3", "view-port-3", "", "Bring this view to the front", ViewPort(3)},
    {"miViewport4", "View Port 4", "view-port-4", "", "Bring this view to the front", ViewPort(4)},
    {"miViewportAll", "All View Ports", "view-ports", "", "Bring all views to the front",
     &Main::BringViewportsToFront},
    {"dxbIntSel", "Select Int.", "select-intersection", "F8",
     "Go to an intersection or an arterial by its name or number", SelectIntersection, When::Always,
     SaveFirst},
    // Lanes and volumes
    {"dxbLane", "Lane Settings", "lane-settings", "F3",
     "Lanes, widths, speeds and storage of each movement", Sheet(cwLane), When::AnyNode, Check},
    {"dxbTemplates", "Templates", "templates", "",
     "Lay a stored lane arrangement over the selected intersections", OpensItsMenu},
    {"miTemplate1", "Template 1", "template-1", "",
     "Merge this template into the selected intersections", StoredTemplate(1), When::Always,
     SaveFirst},
    {"miTemplate2", "Template 2", "template-2", "",
     "Merge this template into the selected intersections", StoredTemplate(2), When::Always,
     SaveFirst},
    {"miTemplate3", "Template 3", "template-3", "",
     "Merge this template into the selected intersections", StoredTemplate(3), When::Always,
     SaveFirst},
    {"miTemplate4", "Template 4", "template-4", "",
     "Merge this template into the selected intersections", StoredTemplate(4), When::Always,
     SaveFirst},
    {"miTemplate5", "Template 5", "template-5", "",
     "Merge this template into the selected intersections", StoredTemplate(5), When::Always,
     SaveFirst},
    {"miTemplate6", "Template 6", "template-6", "",
     "Merge this template into the selected intersections", StoredTemplate(6), When::Always,
     SaveFirst},
    {"dxbMergeTemplate", "Merge Template", "merge-template", "",
     "Merge lanes, volumes or timings of a template file into the selected intersections",
     &Main::AskForTemplate, When::Always, SaveFirst},
    {"dxbVolume", "Volume Settings", "volume-settings", "F4",
     "Traffic volumes, growth, peak hour factors and heavy vehicles",
     [](Main& main) {
         if (main.DoGetCurrentI() > 0) main.DoShowPropForm(cwVolume);
     },
     When::Working, Check},
    {"dxbTIA", "TIA", "traffic-impact", "",
     "Traffic impact analysis: developments and the trips they add",
     [](Main& main) { main.TrafficImpact()->dxbTIAcClick(); }, When::Named, SaveFirst},
    // Signal timing
    {"dxbTiming", "Timing Settings", "timing-settings", "F5",
     "Turn types, phases, splits and the cycle", Sheet(cwTiming), When::WorkingSignal, Check},
    {"dxbSigning", "Signing Settings", "signing-settings", "F5",
     "Signs and control of an unsignalized intersection", Sheet(cwTiming),
     When::WorkingUnsignalized, Check},
    {"dxbPhaseTemplate", "Template", "phase-template", "", "Number the phases by a template",
     OpensItsMenu},
    {"miEastWest", "Intersection to East-West", "phases-east-west", "",
     "Set the phase numbers for an east-west main street",
     [](Main& main) { NumberPhases(main, 1); }, When::Signal, SaveFirst},
    {"miNorthSouth", "Intersection to North-South", "phases-north-south", "",
     "Set the phase numbers for a north-south main street",
     [](Main& main) { NumberPhases(main, 0); }, When::Signal, SaveFirst},
    {"miEditPhaseTemplates", "Edit Template Phases...", "edit-phases", "",
     "Change the phase numbers of the two templates", EditPhaseTemplates, When::Always, SaveFirst},
    {"dxbRingBarrier", "Ring && Barrier", "ring-barrier", "",
     "Arrange the phases in rings and between barriers", EditRingsAndBarriers, When::Signal,
     SaveFirst},
    {"dxbCluster", "Cluster Editor", "cluster-editor", "",
     "Run several intersections from one controller", EditClusters, When::Signal, SaveFirst},
    {"dxbPhase", "Phasing Settings", "phasing-settings", "F6",
     "Minimum greens, clearances, recalls and pedestrian times", Sheet(cwPhase),
     When::WorkingSignal, Check},
    {"dxbTimeSpace", "TSD", "time-space", "F7", "Time-space diagram of the street",
     [](Main& main) { main.DoOpenPropertyForm(cwTimeSpace, -1, 0, true, fvFullScreen); },
     When::WorkingOrArterial, Check},
    // Detection
    {"dxbDetector", "Detection Settings", "detection-settings", "F11",
     "Detectors of each lane: place, size and function", Sheet(cwDetector), When::WorkingSignal,
     Check},
    {"dxbDetectorTemplate", "Detector Template", "detector-template", "",
     "Detector layouts to use again", EditDetectorTemplates, When::Always, SaveFirst},
    // Highway Capacity Manual
    {"dxbHCM6thEdition", "HCM 6th Edition", "hcm-6th", "",
     "Analyze the intersection by the Highway Capacity Manual, 6th Edition",
     Analysis(HCMRequest::HCM6th), When::WorkingHcm, Check},
    ResultsButton("dxbHCM6thIntersectionResults", "Int. Results", "intersection-results",
                  "Write the intersection results of the HCM 6th Edition on the map"),
    ResultsButton("dxbHCM6thMovementResults", "Mvmt Results", "movement-results",
                  "Write the movement results of the HCM 6th Edition on the map"),
    {"dxbHCM6thReset", "Reset Warnings", "reset-warnings", "",
     "Ask the questions of the HCM analyses again", AskHCMQuestionsAgain},
    {"dxbHCM2010Edition", "HCM 2010", "hcm-2010", "",
     "Analyze the intersection by the Highway Capacity Manual 2010", Analysis(HCMRequest::HCM2010),
     When::WorkingHcm, Check},
    ResultsButton("dxbHCM2010IntersectionResults", "Int. Results", "intersection-results",
                  "Write the intersection results of the HCM 2010 on the map"),
    ResultsButton("dxbHCM2010MovementResults", "Mvmt Results", "movement-results",
                  "Write the movement results of the HCM 2010 on the map"),
    {"dxbHCM2010Reset", "Reset Warnings", "reset-warnings", "",
     "Ask the questions of the HCM analyses again", AskHCMQuestionsAgain},
    // Simulation
    {"dxbSimulate", "Simulation Settings", "simulation-settings", "F10",
     "How the simulation drives each movement", Sheet(cwSimulate), When::AnyNode, Check},
    {"actionLoadQuillon", "Quillon", "simulation", "Ctrl+G",
     "Open the network in the traffic simulation", OpenSimulation},
    // Results on the map: nodes and links
    ResultsButton("dxbLink", "Link", "link-results", "What the map writes at each link"),
    NoResults("dxbLinkNone", "Write nothing at the links"),
    ResultsButton("dxbNode", "Node", "node-results", "What the map writes at each intersection"),
    NoResults("dxbNodeNone", "Write nothing at the intersections"),
    // Results on the map: lanes and movements
    ResultsButton("dxbLaneMovement", "Ln/Mvt", "lane-results",
                  "What the map writes at each movement"),
    NoResults("dxbLaneMovementNone", "Write nothing at the movements"),
    // Options
    {"dxbNetworkSettings", "Network Settings", "network-settings", "",
     "Defaults and limits of this network", EditNetworkSettings, When::Always, SaveFirst},
    {"dxbMapSettings", "Map Settings", "map-settings", "", "Colors, sizes and texts of the map",
     OnMap(&IMapWindow::MapSetting), When::Map, SaveFirst},
    {"dxbScenario", "Scenario Properties", "scenario", "",
     "Date, time and description of what this file holds", DescribeScenario, When::Always,
     SaveFirst},
    {"dxbTimeTracker", "Time Tracker", "time-tracker", "",
     "Keep a journal of the time spent on each file", &Main::SwitchTimeTracker, When::Always,
     Check},
    {"dxbMetric", "Metric", "metric", "",
     "Meters and kilometers per hour instead of feet and miles per hour", ConvertUnits,
     When::Always, Check + SaveFirst},
    {"dxbErrorCheck", "Error Check", "error-check", "", "Search the network for coding errors",
     CheckForErrors, When::Always, SaveFirst},
    // Transfer
    {"dxbOstrel", "Ostrel", "warrants", "Ctrl+W", "Hand the volumes to the signal warrant program",
     OpenWarrants},
    {"dxbATMS", "ATMS", "central-system", "", "Import/Export from Tellura", OpensItsMenu},
    {"actionATMSImport", "Import", "import", "", "Take timings over from the central system",
     [](Main& main) { main.Exchange().Open(TimingExchange::Import, "Ribbon Bar"); }},
    {"actionATMSExport", "Export", "export", "", "Send timings to the central system",
     [](Main& main) { main.Exchange().Open(TimingExchange::Export, "Ribbon Bar"); }, When::Always,
     SaveFirst},
    {"actionATMSManage", "Manage Exchange Folders", "exchange-folders", "",
     "Choose the folders for the exchange",
     [](Main& main) { main.Exchange().ManageFolders("Ribbon Bar"); }},
    {"miOpenCombined", "Open Combined", "open-combined", "", "Open a combined data file (CSV)",
     [](Main& main) { main.OpenNetworkDialog(true); }},
    {"dxbSaveCombined", "Save Combined", "save-combined", "",
     "Save everything in one data file (CSV)", [](Main& main) { main.SaveAs(true); }},
    {"dxbReadWrite", "Read/Write", "read-write", "",
     "Exchange volumes, timings and layout with data files", OpensItsMenu},
    {"miKTDFReadVolumes", "KTDF Read Volumes", "read-volumes", "Ctrl+D",
     "Read traffic counts into the network", DataFiles(TDataAcc::ReadVolume), When::Always,
     SaveFirst},
    {"miKTDFWriteVolumes", "KTDF Write Volumes", "write-volumes", "",
     "Write the volumes to a data file", DataFiles(TDataAcc::WriteVolume), When::Always, SaveFirst},
    {"miKTDFTiming", "KTDF Timing", "exchange-timing", "", "Read or write timing plans",
     DataFiles(TDataAcc::Timing), When::Always, SaveFirst},
    {"miKTDFPhasing", "KTDF Phasing", "exchange-phasing", "", "Read or write phasing data",
     DataFiles(TDataAcc::Phasing), When::Always, SaveFirst},
    {"miKTDFLane", "KTDF Lane", "exchange-lanes", "", "Read or write lane data",
     DataFiles(TDataAcc::Lane), When::Always, SaveFirst},
    {"miKTDFLayout", "KTDF Layout", "exchange-layout", "",
     "Read or write the places of nodes and links", DataFiles(TDataAcc::Layout), When::Always,
     SaveFirst},
    {"dxbAppendFiles", "Append", "append", "", "Append results to data files", AppendResults,
     When::Always, SaveFirst},
    {"dxbMergeFile", "Merge File", "merge-file", "", "Merge another network file into this one",
     &Main::MergeNetwork},
    {"dxbSavePart", "Save Part", "save-part", "",
     "Save the selected intersections as a network of their own", &Main::SavePart},
    {"SavetoHCS1", "Save to HCS", "export", "",
     "Write the selected intersections as data files of HCS", &Main::SavetoHCS1Click},
    // Optimize
    {"dxbOptSplits", "Splits", "optimize-splits", "Ctrl+T",
     "Optimize the splits of the selected intersection", OptimizeSplits, When::Intersection,
     SaveFirst},
    {"dxbOptCycle", "Cycle Length", "optimize-cycle", "",
     "Set the selected intersection to its natural cycle length", OptimizeCycleLength,
     When::Intersection, SaveFirst},
    {"dxbOptOffset", "Offset", "optimize-offset", "Ctrl+I",
     "Optimize the offset of the selected intersection", OptimizeOffset, When::Intersection,
     SaveFirst},
    {"dxbPartition", "Partition Network", "partition-network", "",
     "Divide the network into zones that are coordinated apart", PartitionNetwork, When::Always,
     SaveFirst},
    {"dxbNetCycle", "Cycle Length", "network-cycle", "",
     "Find the best cycle length for the network or a zone", OptimizeNetworkCycle, When::Always,
     SaveFirst},
    {"dxbNetOffsets", "Offsets", "network-offsets", "",
     "Optimize the offsets of the network or a zone", OptimizeNetworkOffsets, When::Always,
     SaveFirst},
    // Reports
    {"dxbReportIntersection", "Intersection", "report-intersection", "",
     "Report lanes, volumes and timings", Reports("Intersection"), When::Always, SaveFirst},
    {"dxbReportHCM2000", "HCM 2000", "report-hcm-2000", "",
     "Report by the Highway Capacity Manual 2000", Reports("HCM 2000"), When::Always, SaveFirst},
    {"dxbReportHCM2010", "HCM 2010", "report-hcm-2010", "",
     "Report by the Highway Capacity Manual 2010", Reports("HCM 2010 Signalized"), When::Always,
     SaveFirst},
    {"dxbReportHCM6th", "HCM 6th", "report-hcm-6th", "",
     "Report by the Highway Capacity Manual, 6th Edition", Reports("HCM 6th Signalized"),
     When::Always, SaveFirst},
    {"dxbReportTIA", "TIA", "report-traffic-impact", "", "Report the traffic impact analysis",
     Reports("Traffic Impact Analysis"), When::Always, SaveFirst},
    // Help
    {"dxbHelp", "Help", "help", "", "Open the help page", [](Main&) { OpenHelpPage(); }},
    {"dxbHelpUserGuide", "User Guide", "user-guide", "F1", "Open the user guide",
     &Main::ShowUserGuide},
    {"dxbJITVideos", "JIT Videos", "videos", "", "Short training videos",
     [](Main&) { OpenTrainingVideos(); }},
    // Files and editing
    {"miNew", "New", "new", "", "Start an empty network", &Main::NewNetwork},
    {"miOpen", "Open", "open", "Ctrl+O", "Open a network file",
     [](Main& main) { main.OpenNetworkDialog(false); }},
    {"dxbSave", "Save", "save", "Ctrl+S", "Save the network", &Main::Save},
    {"dxbSaveAs", "Save As", "save-as", "Ctrl+A",
     "Save the network under another name or in another format",
     [](Main& main) { main.SaveAs(false); }},
    {"dxbCreateReport", "Create Report", "create-report", "Ctrl+R", "Choose and print reports",
     Reports(""), When::Always, SaveFirst},
    {"dxbPrintWindow", "Print Window", "print-window", "Ctrl+P", "Print what the window shows",
     PrintWindow, When::Printable, SaveFirst},
    {"dxbUndo", "Undo", "undo", "Ctrl+Z", "Take back the last change", UndoStep, When::CanUndo,
     SaveFirst},
    {"dxbRedo", "Redo", "redo", "Ctrl+Y", "Repeat what was taken back", RedoStep, When::CanRedo,
     SaveFirst},
    {"miExit", "Close", "close", "", "Close the program", &Main::close, When::Always, SaveFirst},
    // Time tracker
    {"dxbRecordTimeTracker", "Record Time Tracker", "record", "", "Start a journal for this file",
     &Main::RecordTimeTracker},
    {"dxbResumeTimeTracker", "Resume Time Tracker", "resume", "", "Let the clock run on",
     &Main::ResumeTimeTracker, When::Always, Check},
    {"dxbPauseTimeTracker", "Pause Time Tracker", "pause", "", "Stop the clock for a while",
     &Main::PauseTimeTracker, When::Always, Check},
};

// What the map can write, one label and one diagram at a time.
template <typename Figure>
CommandInfo ShowOnMap(const LabelRow<Figure>& row, void (Main::*show)(RibbonItem*)) {
    const auto run = [&row, show](Main& main) { (main.*show)(main.Item(row.command)); };
    return {row.command, row.caption, row.picture, row.key, row.hint, run, When::Always, Check};
}

std::vector<CommandInfo> AllCommands() {
    std::vector<CommandInfo> all(std::begin(kCommands), std::end(kCommands));
    for (const auto& row : LabelRows())
        all.emplace_back(ShowOnMap(row, &Main::InfoBtnClick)).label = row.figure;
    for (const auto& row : DiagramRows())
        all.emplace_back(ShowOnMap(row, &Main::DiagramChange)).diagram = row.figure;
    return all;
}

} // namespace

std::span<const CommandInfo> Commands() {
    static const std::vector<CommandInfo> all = AllCommands();
    return all;
}

const CommandInfo& CommandNamed(std::string_view name) {
    for (const CommandInfo& command : Commands())
        if (command.name == name) return command;
    ThrowRangeError("name of a command");
}
