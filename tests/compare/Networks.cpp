// compare_networks draw FOLDER COUNT         random towns, a file each
// compare_networks write FOLDER NETWORK...   all that the suite says about each network, as text: a
//                                            line begins with what says it
#include "DataExchange.h"
#include "Editor.h"
#include "Folders.h"
#include "NetworkFiles.h"
#include "PonErrorCheckUnit.h"
#include "PonMainDM.h"
#include "PonNodeSUnit.h"
#include "PonTIAIntegrationDM.h"
#include "Progress.h"
#include "RandomJunctions.h"
#include "RandomTown.h"
#include "SimulationRig.h"
#include "TIATrips.h"
#include "TimingCluster.h"
#include <cstring>
#include <fstream>
#include <QApplication>
#include <sstream>

namespace {

using Random = std::mt19937;

int Number(Random& random, int least, int most) {
    return std::uniform_int_distribution(least, most)(random);
}

// ---- the towns ----

void ChooseControls(TSNetwork& net, Random& random) {
    constexpr SIM_ControlTypeEnum kControls[] = {
        PRETIMED_CONTROLLER_TYPE, PRETIMED_CONTROLLER_TYPE, ACT_COORDINATED_CONTROLLER_TYPE,
        SEMI_CONTROLLER_TYPE,     ACTUATED_CONTROLLER_TYPE, UNSIGNALLED_CONTROLLER_TYPE,
        CIRCLE_CONTROLLER_TYPE};
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        if (const TCNode* node = net.NetNode(id); node && node->IsIntersection())
            net.ChangeNodeControlType(id,
                                      kControls[Number(random, 0, int(std::size(kControls)) - 1)]);
}

void ShareController(TSNetwork& net) { // of the first two signals
    TIntegerValuesList signals;
    for (int id = 1; id <= net.mMaxNodeId && signals.Len() < 2; ++id)
        if (AsSignal(net.NetNode(id))) signals.AddIntegerValueToList(id);
    if (signals.Len() == 2) SetTimingCluster(*AsSignal(net.NetNode(signals[0]))->SPlan(), signals);
}

// A development whose trips come from all streets but one, and leave by that one.
class Developer : public IEditorHost {
public:
    explicit Developer(const std::filesystem::path& file) {
        net.OpenFile(file);
        study.ReadStudy(std::nullopt);
        study.dmTIA.PossMove = DoBuildMovementTable(net);
        study.dmTIA.dmTIADevelopment.DoDevelopmentInsert({});
        const int id = study.dmTIA.dmTIADevelopment.FCurrentDevelopment.ID;
        DevelopmentTrips trips(study.dmTIA, net, id);
        auto kind = SiteKind::Driveway;
        for (int end = 1; end <= net.mMaxNodeId; ++end)
            if (const TCNode* node = net.NetNode(end);
                node && node->objectType() == OT_NODE && !node->IsIntersection())
                trips.AddSitePoint(std::exchange(kind, SiteKind::Origin), end);
        study.dmTIA.InsManualTG(id, TripGeneration::Of(230, 170, 40));
        IProgress silent;
        trips.DoCalcRoutes(silent);
        trips.DoCalcDistribution();
        CalcMovementVolumes(study.dmTIA, net);
        study.SaveTIAFile(net);
        net.WriteTIAVolumeStructure(true);
        net.SaveFile(file);
    }
    ITrafficImpact* TrafficImpact() override { return &study; }

private:
    TdmMain database;
    TrafficImpactStudy study{database.conSqlite};
    TSNetwork net{*this};
};

// As somebody draws who tries everything: rarely fit to be driven through.
void DrawTown(const std::filesystem::path& file, unsigned seed) {
    Random random(seed);
    {
        Editor editor;
        editor.DrawTown(random);
        ChooseControls(editor.net, random);
        if (seed % 2) ShareController(editor.net);
        editor.net.SaveFile(file);
    }
    if (seed % 3 == 0) const Developer study(file);
}

void DrawJunctions(const std::filesystem::path& file, unsigned seed) {
    Random random(seed);
    Editor editor;
    RandomJunctions junctions(editor.net, random);
    ChooseControls(editor.net, random);
    junctions.Equip();
    editor.net.SaveFile(file);
}

// As they stand in the world: the simulation drives through these alone.
void BuildStreets(const std::filesystem::path& file, unsigned seed) {
    quillon::SimulationRig rig;
    rig.Build([seed](NetworkBuilder& builder, TCNetwork& made) {
        const quillon::RandomTown town(builder, made, seed);
    });
    std::filesystem::copy_file(rig.File(".pon"), file);
    if (seed % 8 == 0) const Developer study(file);
}

void MakeTowns(const std::filesystem::path& folder, unsigned count) {
    for (unsigned seed = 1; seed <= count; ++seed) {
        std::string name = std::to_string(seed);
        name.insert(0, 3 - name.size(), '0');
        DrawTown(folder / ("town" + name + ".pon"), seed);
        DrawJunctions(folder / ("junctions" + name + ".pon"), seed);
        if (seed % 4 == 0) BuildStreets(folder / ("streets" + name + ".pon"), seed);
    }
}

// ---- what is said about them ----

class Findings : public TErrorCheckBase {
public:
    explicit Findings(std::ostream& text) : out(text) {}
    void AddFinding(const std::string& type, int, int node, const std::string& text) override {
        out << "error check\t" << type << '\t' << node << '\t' << text << '\n';
    }

private:
    std::ostream& out;
};

void Write(std::ostream& out, const std::string& what, const std::string& text) {
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        if (line.ends_with('\r')) line.pop_back();
        if (!line.empty()) out << what << '\t' << line << '\n';
    }
}

std::string AsNumbers(const std::string& bytes) { // sixteen a line
    std::ostringstream text;
    for (std::size_t at = 0; at < bytes.size(); ++at)
        text << std::hex << int{static_cast<unsigned char>(bytes[at])}
             << (at % 16 < 15 ? ' ' : '\n');
    return text.str();
}

void WriteSaved(std::ostream& out, TSNetwork& net, const std::filesystem::path& folder) {
    for (const SaveType& type : SaveTypes()) {
        const std::filesystem::path file = folder / (std::string("saved.") + type.extension);
        net.SaveFileEx(file, false, type.format);
        std::ifstream stream(file, std::ios::binary);
        const std::string bytes(std::istreambuf_iterator<char>(stream), {});
        const bool isText = bytes.find('\0') == std::string::npos;
        Write(out, std::string("saved as ") + type.description, isText ? bytes : AsNumbers(bytes));
    }
}

// The counts are those of the network, the plan that begins with the recording has other offsets.
void ReadCountsAndPlansFromFiles(quillon::SimulationRig& run) {
    constexpr int kDay = 45000, kSeven = 7 * 60;
    Editor editor;
    editor.Open(run.File(".pon"));
    editor.net.dataDate = kDay;
    editor.net.dataTime = kSeven;
    DataExchange(editor.net, 0, "%any%").WriteVolumes(run.File(".csv"));
    quillon::SimDataSettings& data = run.scheduler;
    data.bVolData = true;
    data.dataFile = run.File(".csv").string();
    data.dataDate = kDay;

    const std::filesystem::path plans = run.folder / "plans.csv";
    for (const char* plan : {"SEEDING", "RECORDED"}) {
        editor.net.dataTiming = plan;
        DataExchange(editor.net, 0, "%any%").WriteTimings(plans);
        for (int id = 1; id <= editor.net.mMaxNodeId; ++id)
            if (TSSignal* signal = AsSignal(editor.net.NetNode(id)))
                signal->SPlan()->IncreaseTimePlanOffset(130 + 70 * (id % 7), false);
    }
    data.bTimeData = true;
    data.dataTimeFile = plans.string();
    run.scheduler.mScheduledIntervals[0].PlanID = "SEEDING";
    run.scheduler.mScheduledIntervals[1].PlanID = "RECORDED";
}

void WriteSimulated(std::ostream& out, const std::filesystem::path& network, bool fromFiles) {
    constexpr int kSeeding = 120, kRecorded = 600;
    quillon::SimulationRig run;
    run.OpenCopyOf(network);
    run.Schedule(kSeeding, kRecorded);
    if (fromFiles) ReadCountsAndPlansFromFiles(run);
    run.Record();
    for (const quillon::TLink* link : run.scheduler.Links())
        for (int turn = 0; const auto& movement : link->mDirectionsStatInfo) {
            ++turn;
            if (!movement) continue;
            const quillon::TIntvlStatInfo& counted = movement->GetInterval(-1);
            out << "simulation" << (fromFiles ? " with counts and plans from files" : "")
                << "\tmovement " << turn << "\tvehicles " << counted.mExitedVehsNumber << "\tdelay "
                << counted.mIntvlMaxSpeedDelay << "\tstops " << counted.stops << '\n';
        }
}

// ---- what edits come to ----

void ChooseTurnTypes(TSNetwork& net) {
    constexpr const char *kLeft[] = {"Perm", "pm+pt", "Prot", "Split"},
                         *kRight[] = {"pm+ov", "Perm", "pt+ov"};
    int turns = 0;
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        if (TSSignal* signal = AsSignal(net.NetNode(id)))
            for (int leg = 1; leg <= 9; ++leg)
                for (const int turn : {LN_LEFT_TURN, LN_RIGHT_TURN})
                    if (signal->GetLG(leg, turn))
                        signal->SetLaneGroupTurnType(leg, turn,
                                                     turn == LN_LEFT_TURN ? kLeft[turns++ % 4]
                                                                          : kRight[turns % 3]);
}

void TurnMainStreets(TSNetwork& net) {
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        if (TSSignal* signal = AsSignal(net.NetNode(id)))
            signal->SwitchMainStreetOrientation(1 - signal->Plan()->mTimePlanMainStreetOrientation);
}

void DeleteStreet(TSNetwork& net) { // the first one that ends
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        for (int leg = 1; leg <= 9; ++leg)
            if (const TCNode* node = net.NetNode(id),
                *next = node ? net.NetNode(node->GetAdjacentNodeId(leg)) : nullptr;
                next && node->IsIntersection() && next->objectType() == OT_NODE &&
                !next->IsIntersection())
                return net.DeleteLink(id, leg);
}

void ReadPlansAgain(TSNetwork& net) { // with other clearances than they were written with
    const TemporaryFolder folder;
    DataExchange files(net, 0, "%any%");
    const auto forEachSignal = [&net](auto edit) {
        for (int id = 1; id <= net.mMaxNodeId; ++id)
            if (TSSignal* signal = AsSignal(net.NetNode(id))) edit(*signal->SPlan(), id);
    };
    forEachSignal([](TSTimePlan& plan, int id) { plan.SetTimePlanData(id % 5, itRefPos); });
    net.dataTiming = "AM";
    files.WritePhasings(folder / "PHASING.CSV");
    files.WriteTimings(folder / "TIMING.CSV");
    forEachSignal([](TSTimePlan& plan, int) {
        for (int phase = 1; phase <= 8; ++phase)
            if (TSPhase* one = plan.GetPhaseObject(phase)) one->SetPhaseData(52, ityellowTime);
    });
    files.ReadTimings(folder / "TIMING.CSV");
    files.ReadPhasings(folder / "PHASING.CSV");
}

// Others may have to follow, so all is asked before and after.
void WriteEdited(std::ostream& out, const std::filesystem::path& network) {
    constexpr TReportSet kTimings{rptInt1, rptPhase, rptHCM6thSignalizedSummary};
    const struct {
        const char* name;
        void (*edit)(TSNetwork&);
    } edits[] = {{"after turn types are chosen", ChooseTurnTypes},
                 {"after main streets are turned", TurnMainStreets},
                 {"after a street is deleted", DeleteStreet},
                 {"after plans are read from files", ReadPlansAgain}};
    for (const auto& [name, edit] : edits) {
        Editor editor;
        editor.Open(network);
        editor.Report(kTimings, 0);
        edit(editor.net);
        Write(out, name, editor.Report(kTimings, 0));
    }
}

void WriteNetwork(const std::filesystem::path& folder, const std::filesystem::path& network) {
    std::ofstream out(folder / (network.stem().string() + ".txt"));
    {
        Editor editor;
        editor.Open(network);
        TemporaryFolder saved;
        WriteSaved(out, editor.net, saved.path);
        Findings findings(out);
        TPontaraErrorCheck(findings).CheckPontaraForErrors(editor.net, 0, "%any%");
        int node = 1;
        while (node < editor.net.mMaxNodeId && !AsSignal(editor.net.NetNode(node))) ++node;
        Write(out, "figure", editor.Figures(node));
    }
    WriteEdited(out, network);
    if (!network.stem().string().starts_with("town"))
        for (const bool fromFiles : {false, true}) WriteSimulated(out, network, fromFiles);
}

} // namespace

int main(int count, char** arguments) {
    if (count < 4) return 2;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(count, arguments);
    SetProgramFolder(std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../../bin");
    if (std::strcmp(arguments[1], "draw") == 0)
        MakeTowns(arguments[2], static_cast<unsigned>(std::atoi(arguments[3])));
    else
        for (int i = 3; i < count; ++i) WriteNetwork(arguments[2], arguments[i]);
}
