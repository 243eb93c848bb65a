// make_samples FOLDER   writes the sample networks and the lane templates that come with the suite.
#include "FileNames.h"
#include "IniFile.h"
#include "NetworkBuilder.h"
#include "PonApproachIds.h"
#include "PonNetworkSUnit.h"
#include <algorithm>
#include <cmath>
#include <iostream>
#include <map>
#include <set>

namespace {

struct StreetPlan {
    const char* name;
    int speed;              // mph
    int lanes;              // through lanes in each direction
    bool leftBays;          // left turns have a lane of their own, with a bay
    bool oneWay;            // from the first node to the last
    int left, right;        // percent of its drivers who turn off at a crossing
    int fromStart, toStart; // vehicles per hour that enter at either end
    std::vector<int> nodes;
};

struct SignalPlan {
    int node, offset;
    std::vector<NetworkBuilder::Split> splits;
};

// Streets, then the lanes and volumes that follow from them. Volumes balance: what leaves one
// crossing reaches the next.
class SampleTown {
public:
    SampleTown(TCNetwork& network, std::vector<StreetPlan> plans)
        : net(network), builder(network), streets(std::move(plans)) {
        for (const StreetPlan& street : streets) {
            builder.Street(street.name, street.speed, street.nodes);
            for (std::size_t i = 1; i < street.nodes.size(); ++i) {
                const std::pair forward{street.nodes[i - 1], street.nodes[i]},
                    backward{forward.second, forward.first};
                links[forward] = links[backward] = &street;
                if (street.oneWay) closed.insert(backward);
            }
            links.try_emplace({0, street.nodes.front()}, &street);
            inflow[{street.nodes[0], street.nodes[1]}] = street.fromStart;
            inflow[{street.nodes.back(), street.nodes[street.nodes.size() - 2]}] = street.toStart;
        }
        builder.Connect();
        LayLanes();
        AssignVolumes();
    }

    // People on foot, for each crosswalk and hour, and on bicycles, for each leg; a little more on
    // each further leg.
    void AddWalkersAndRiders(int node, int pedestrians, int bicycles) {
        for (const auto& leg : net.NetNode(node)->mApproachs) {
            if (!leg) continue;
            const auto walkers = static_cast<int16_t>(pedestrians + 2 * leg->mApproachId);
            const auto riders = static_cast<int16_t>(bicycles + leg->mApproachId);
            leg->mPedVolumeCrossingLeg = walkers;
            leg->mCrosswalkLeftCornerLeavingPedFlow = static_cast<uint16_t>(walkers / 2);
            leg->mCrosswalkRightCornerLeavingPedFlow = static_cast<uint16_t>(walkers - walkers / 2);
            leg->mCrosswalkRightCornerSidewalkPedFlow = static_cast<uint16_t>(walkers / 3);
            leg->mBicycleFlowRate =
                static_cast<uint16_t>(leg->ApproachLanesNumber() > 0 ? riders : 0);
            for (const int movement : {LN_LEFT_TURN, LN_RIGHT_TURN}) {
                if (!IsServed(*leg, movement)) continue;
                TCLaneGroup& turn = *leg->GetLaneGroup(movement);
                turn.mLaneGroupConflictPeds =
                    static_cast<int16_t>(pedestrians + 2 * turn.mDestinationApproachId);
                if (movement == LN_RIGHT_TURN) turn.mLGConflictingBicycles = riders;
            }
        }
    }

    void SetTiming(SIM_ControlTypeEnum control, const std::vector<SignalPlan>& signals) {
        for (SignalPlan signal : signals) {
            std::erase_if(signal.splits, [&](const auto& split) {
                return !IsPhaseUsed(*net.NetNode(signal.node), split.phase);
            });
            builder.Timing(signal.node, control, signal.offset, signal.splits);
            KeepReferenceInUse(*net.NetNode(signal.node)->Plan());
            for (const auto& split : signal.splits)
                SetMinimum(*net.NetNode(signal.node), split.phase);
        }
        for (TCNode* node : net.Nodes())
            node->ExchangeApproachesByAzimuth(); // measures the links, curves included
        for (TCNode* node : net.Nodes()) node->RecalcStage1(0);
        net.FindExts();
    }

private:
    template <typename Call> void ForEachLeg(Call call) {
        for (const TCNode* node : net.Nodes())
            for (int slot = 1; slot <= 9; ++slot)
                if (TCApproach* leg = node->GetApproach(slot))
                    call(*leg, *links.at({leg->mAppSourceNodeId, leg->mAppDestinNodeId}));
    }
    bool IsOpen(int from, int to) const { return !closed.contains({from, to}); }

    static bool IsPhaseUsed(const TCNode& node, int phase) {
        const int orientation = node.Plan()->mTimePlanMainStreetOrientation;
        for (const auto& leg : node.mApproachs) {
            if (!leg || leg->ApproachLanesNumber() == 0) continue;
            for (const int movement : {SIM_LEFT_MOVEMENT, SIM_THRU_MOVEMENT})
                if (node.GetMovementPhaseId(orientation, leg->mApproachId, movement) == phase)
                    return true;
        }
        return false;
    }

    // A one-way street has only one of the two main phases.
    static void KeepReferenceInUse(TCTimePlan& plan) {
        for (int16_t& phase : plan.mRingsRefPhaseIds)
            if (phase != 0 && !plan.GetCPhaseObject(phase)) phase = 0;
    }

    // Through phases serve the crosswalks beside them, where anybody walks.
    static void SetMinimum(const TCNode& node, int number) {
        TCPhase& phase = *node.Plan()->GetCPhaseObject(number);
        const auto walked = [](const auto& leg) { return leg && leg->mPedVolumeCrossingLeg > 0; };
        phase.mIsPedestrianPhase = number % 2 == 0 && std::ranges::any_of(node.mApproachs, walked);
        phase.nNumPeds = phase.mIsPedestrianPhase ? 20 : 0;
        phase.minSplit = 0;
        phase.SetMins();
    }

    void LayLanes() {
        ForEachLeg([&](TCApproach& leg, const StreetPlan& street) {
            if (!leg.Node().IsIntersection() || !IsOpen(leg.mAppSourceNodeId, leg.mAppDestinNodeId))
                return;
            const auto open = [&](int movement) {
                TCLaneGroup* group = leg.GetLaneGroup(movement);
                return group && IsOpen(group->mLaneGroupNodeId, group->mDestinationNodeId)
                           ? group
                           : nullptr;
            };
            TCLaneGroup *left = open(LN_LEFT_TURN), *through = open(LN_THRU),
                        *right = open(LN_RIGHT_TURN);
            // its entries have no bays
            const bool circle = leg.Node().GetControlType() == CIRCLE_CONTROLLER_TYPE;
            const bool ownLeft = left && ((street.leftBays && !circle) || !through);
            if (through) through->mLaneGroupLanesNumber = static_cast<int16_t>(street.lanes);
            const auto lay = [](TCLaneGroup* group, bool ownLane) {
                if (!group) return;
                group->mLaneGroupLanesNumber = ownLane;
                group->mIsSharedBySettings = !ownLane;
            };
            lay(left, ownLeft);
            lay(right, !through && !left);
            if (ownLeft && through) leg.mStorageLength[0] = 200;
        });
    }

    // Drivers keep to their street except for those who turn off; nobody enters a one-way street
    // from its end.
    void AssignVolumes() {
        constexpr int kRounds = 60; // more than the longest way through the town has crossings
        for (int round = 0; round < kRounds; ++round) {
            std::map<std::pair<int, int>, double> outflow;
            ForEachLeg([&](TCApproach& leg, const StreetPlan& street) {
                const double arriving = inflow[{leg.mAppSourceNodeId, leg.mAppDestinNodeId}];
                if (leg.Node().IsBend()) {
                    const int next = leg.Node().GetAdjacentNodeId(
                        leg.Node().FindClassicThruApproachId(leg.mApproachId));
                    outflow[{leg.mAppDestinNodeId, next}] += arriving;
                    return;
                }
                const std::map<int, int> shares = {{LN_LEFT_TURN, street.left},
                                                   {LN_THRU, 100 - street.left - street.right},
                                                   {LN_RIGHT_TURN, street.right}};
                int total = 0;
                for (const auto& [movement, share] : shares)
                    if (IsServed(leg, movement)) total += share;
                for (const auto& [movement, share] : shares) {
                    if (!IsServed(leg, movement)) continue;
                    TCLaneGroup& group = *leg.GetLaneGroup(movement);
                    const double volume = arriving * share / total;
                    group.mLaneGroupVolume = static_cast<int16_t>(std::lround(volume));
                    outflow[{group.mLaneGroupNodeId, group.mDestinationNodeId}] += volume;
                }
            });
            for (const auto& [link, volume] : outflow) inflow[link] = volume;
        }
    }
    static bool IsServed(const TCApproach& leg, int movement) {
        const TCLaneGroup* group = leg.GetLaneGroup(movement);
        return group && (group->mLaneGroupLanesNumber > 0 || group->mIsSharedBySettings);
    }

    TCNetwork& net;
    NetworkBuilder builder;
    std::vector<StreetPlan> streets;
    std::map<std::pair<int, int>, const StreetPlan*> links; // by the nodes from and to
    std::map<std::pair<int, int>, double> inflow;           // vehicles per hour on a link
    std::set<std::pair<int, int>> closed;
};

void Describe(TCNetwork& net, const char* title) {
    net.FileDesc = title;
    net.altern = "Existing PM peak";
    net.analyst = "Traffic Engineering";
    net.dataDate = net.dataDateDisp = 45063; // Wednesday 17 May 2023
    net.dataTime = net.dataTimeDisp = 17 * 60;
    net.FTimeTrackerDisabled = 1; // opening one asks for no name
}

void LookAt(TCNetwork& net, int left, int top, int feetPer4Pixels) {
    net.mNetworkScreenPoint = {left, top};
    net.mFeetPer4Points = static_cast<int16_t>(feetPer4Pixels);
}

// Harbor Boulevard: five coordinated signals, three stop-controlled side streets and a roundabout
// at the lake. North of it, School Street has an all-way stop and an actuated signal that runs
// free.
void MakeArterial(TCNetwork& net) {
    net.mDefaultMainStreetOrientation = 1; // east-west
    Describe(net, "Harbor Boulevard between Station Road and Lakeview Drive");
    NetworkBuilder town(net);
    for (const auto& [id, x, y] :
         {std::tuple{1, 0, 0}, {3, 1320, 40}, {4, 2350, 0}, {6, 3700, -150}, {8, 5150, -560}})
        town.Signal(id, x, y);
    for (const auto& [id, x, y] : {std::tuple{2, 650, 30}, {5, 3000, -50}, {10, 5800, -720}})
        town.Stop(id, x, y);
    town.Stop(11, 1355, 720);
    town.Signal(12, 2356, 720);
    town.Bend(7, 4450, -330);
    town.Roundabout(9, 6700, -1000, 2, 55, 90).inColor = 0x9CC8A8;
    for (const auto& [id, x, y] : {std::tuple{101, -1400, -120},
                                   {102, 8000, -1350},
                                   {111, 60, 1100},
                                   {112, -40, -1200},
                                   {121, 640, 520},
                                   {131, 1385, 1400},
                                   {132, 1290, -1000},
                                   {141, 2362, 1400},
                                   {142, 2330, -1250},
                                   {151, 2980, -650},
                                   {161, 3760, 900},
                                   {162, 3650, -1100},
                                   {181, 5400, 450},
                                   {182, 4930, -1500},
                                   {191, 7000, -100},
                                   {192, 6420, -1900},
                                   {201, 5980, -80},
                                   {211, 850, 720},
                                   {212, 3050, 720}})
        town.External(id, x, y);

    SampleTown sample(
        net, {
                 {"Harbor Boulevard",
                  35,
                  2,
                  true,
                  false,
                  6,
                  6,
                  1050,
                  1180,
                  {101, 1, 2, 3, 4, 5, 6, 7, 8, 10, 9, 102}},
                 {"Station Road", 35, 1, true, false, 30, 25, 420, 360, {112, 1, 111}},
                 {"Pine Street", 25, 1, false, false, 40, 60, 0, 70, {2, 121}},
                 {"College Avenue", 30, 1, true, false, 22, 24, 310, 300, {132, 3, 11, 131}},
                 {"Center Street", 30, 1, true, false, 20, 22, 420, 400, {142, 4, 12, 141}},
                 {"Birch Lane", 25, 1, false, false, 45, 55, 85, 0, {151, 5}},
                 {"Hospital Drive", 30, 1, true, false, 35, 35, 260, 210, {162, 6, 161}},
                 {"Fairground Road", 35, 1, true, false, 24, 28, 340, 390, {182, 8, 181}},
                 {"Marina Way", 25, 1, false, false, 40, 60, 0, 55, {10, 201}},
                 {"Lakeview Drive", 30, 1, false, false, 25, 25, 280, 330, {192, 9, 191}},
                 {"School Street", 25, 1, false, false, 18, 22, 170, 210, {211, 11, 12, 212}},
             });
    for (const int node : {2, 5, 10})
        for (const auto& leg : net.NetNode(node)->mApproachs)
            if (leg && leg->mApproachName == "Harbor Boulevard")
                leg->mApproachUnsigType = UNSIGNAL_FREE;
    TCApproach& curve = *net.GetApprch(6, 6);
    curve.SetCurvePoint({3980, -195, 0}, false);
    curve.SetCurvePoint({4180, -240, 0}, true);
    for (const int node : {1, 3, 4, 6, 8, 11, 12})
        sample.AddWalkersAndRiders(node, node == 12 ? 60 : 12, 6);
    for (const int node : {2, 5, 9, 10}) sample.AddWalkersAndRiders(node, 4, 2);
    LookAt(net, -330, 900, 9);
    sample.SetTiming(ACTUATED_CONTROLLER_TYPE, {{12, 0, {{2, 28}, {4, 37}, {6, 28}, {8, 37}}}});
    // Eastbound traffic at 35 mph finds green after green.
    sample.SetTiming(
        ACT_COORDINATED_CONTROLLER_TYPE,
        {
            {1, 0, {{1, 14}, {2, 46}, {3, 14}, {4, 26}, {5, 14}, {6, 46}, {7, 14}, {8, 26}}},
            {3, 26, {{1, 14}, {2, 48}, {3, 13}, {4, 25}, {5, 14}, {6, 48}, {7, 13}, {8, 25}}},
            {4, 46, {{1, 15}, {2, 43}, {3, 14}, {4, 28}, {5, 15}, {6, 43}, {7, 14}, {8, 28}}},
            {6, 73, {{1, 13}, {2, 63}, {4, 24}, {5, 13}, {6, 63}, {8, 24}}},
            {8, 3, {{1, 14}, {2, 48}, {3, 13}, {4, 25}, {5, 14}, {6, 48}, {7, 13}, {8, 25}}},
        });
}

// Twelve fixed-time signals, 400 feet apart; Second and Third Street are a one-way pair, as are Ash
// and Beech.
void MakeDowntown(TCNetwork& net) {
    Describe(net, "Downtown");
    net.mDefaultMainStreetOrientation = 1;
    constexpr int kBlock = 400, kColumns = 4, kRows = 3;
    NetworkBuilder town(net);
    for (int row = 0; row < kRows; ++row) {
        for (int column = 0; column < kColumns; ++column)
            town.Signal(1 + row * kColumns + column, column * kBlock, row * kBlock);
        town.External(101 + row, -700, row * kBlock);
        town.External(111 + row, kColumns * kBlock + 300, row * kBlock);
    }
    for (int column = 0; column < kColumns; ++column) {
        town.External(121 + column, column * kBlock, -700);
        town.External(131 + column, column * kBlock, kRows * kBlock + 300);
    }
    SampleTown sample(
        net, {
                 {"Main Street", 25, 2, false, false, 8, 10, 540, 590, {101, 1, 2, 3, 4, 111}},
                 {"Second Street", 25, 2, false, true, 10, 12, 720, 0, {102, 5, 6, 7, 8, 112}},
                 {"Third Street", 25, 2, false, true, 12, 10, 690, 0, {113, 12, 11, 10, 9, 103}},
                 {"Ash Avenue", 25, 2, false, true, 12, 14, 480, 0, {121, 1, 5, 9, 131}},
                 {"Beech Avenue", 25, 2, false, true, 14, 12, 510, 0, {132, 10, 6, 2, 122}},
                 {"Cherry Avenue", 25, 1, false, false, 12, 14, 260, 240, {123, 3, 7, 11, 133}},
                 {"Dogwood Avenue", 25, 1, false, false, 15, 12, 290, 310, {124, 4, 8, 12, 134}},
             });
    for (int node = 1; node <= kRows * kColumns; ++node)
        sample.AddWalkersAndRiders(node, 70 + 5 * node, 15);
    LookAt(net, -600, 950, 7);
    std::vector<SignalPlan> signals;
    for (int row = 0; row < kRows; ++row)
        for (int column = 0; column < kColumns;
             ++column) { // eleven seconds from one crossing to the next
            const int ahead = row == 2 ? kColumns - 1 - column : column;
            signals.push_back(
                {1 + row * kColumns + column, 11 * ahead, {{2, 40}, {4, 30}, {6, 40}, {8, 30}}});
        }
    sample.SetTiming(PRETIMED_CONTROLLER_TYPE, signals);
}

struct Sample {
    const char* name;
    void (*make)(TCNetwork&);
    int nameHeight, diagramHeight; // tenths of a foot
};
constexpr Sample kSamples[] = {{"Harbor Boulevard.pon", MakeArterial, 320, 280},
                               {"Downtown.pon", MakeDowntown, 220, 210}};

// One signal with the same lanes on its four legs. Its neighbours have numbers that no network
// comes to, since a template's nodes meet those of the same number.
struct LanePlan {
    const char* description;
    NetworkBuilder::Movement left, through, right;
    int leftBay, rightBay; // feet
};
constexpr LanePlan kTemplates[] = {
    {"One lane for all movements", {0, 40, true}, {1, 250}, {0, 40, true}, 0, 0},
    {"One through lane, left-turn lane", {1, 60}, {1, 350}, {0, 50, true}, 150, 0},
    {"One through lane, left-turn and right-turn lane", {1, 80}, {1, 400}, {1, 80}, 150, 100},
    {"Two through lanes, left-turn lane", {1, 100}, {2, 700}, {0, 80, true}, 200, 0},
    {"Two through lanes, left-turn and right-turn lane", {1, 120}, {2, 800}, {1, 120}, 200, 150},
    {"Three through lanes, two left-turn lanes, right-turn lane",
     {2, 250},
     {3, 1200},
     {1, 180},
     250,
     150},
};

void MakeTemplate(TCNetwork& net, const LanePlan& plan) {
    constexpr int kSignal = 9990, kNorth = 9991, kSouth = 9992, kEast = 9993, kWest = 9994;
    net.mDefaultMainStreetOrientation = 1;
    net.FileDesc = plan.description;
    NetworkBuilder town(net);
    town.Signal(kSignal, 0, 0);
    town.External(kNorth, 0, 1000);
    town.External(kSouth, 0, -1000);
    town.External(kEast, 1000, 0);
    town.External(kWest, -1000, 0);
    town.Street("", 35, {kWest, kSignal, kEast});
    town.Street("", 35, {kSouth, kSignal, kNorth});
    town.Connect();
    for (const char* leg : {"EB", "WB", "NB", "SB"}) {
        town.Leg(kSignal, leg, plan.left, plan.through, plan.right);
        town.Bays(kSignal, leg, plan.leftBay, plan.rightBay);
    }
    if (plan.left.shared)
        town.Timing(kSignal, ACTUATED_CONTROLLER_TYPE, 0, {{2, 40}, {4, 30}, {6, 40}, {8, 30}});
    else
        town.Timing(kSignal, ACTUATED_CONTROLLER_TYPE, 0,
                    {{1, 15}, {2, 40}, {3, 15}, {4, 30}, {5, 15}, {6, 40}, {7, 15}, {8, 30}});
    net.FindExts();
}

// With the figures that the editor works out. Otherwise its first save would look like new volumes
// to a running simulation.
bool SaveAsEdited(const std::filesystem::path& file) {
    IEditorHost host;
    TSNetwork edited(host);
    return edited.OpenFile(file, true) == TSNetwork::OpenResult::Opened && edited.SaveFile(file) &&
           std::filesystem::remove(BackupFileName(file));
}

} // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::cerr << "make_samples FOLDER\n";
        return 2;
    }
    const std::filesystem::path folder = argv[1];
    bool saved = true;
    for (const Sample& sample : kSamples) {
        TCNetwork net;
        sample.make(net);
        saved = net.SaveFile(folder / sample.name) && SaveAsEdited(folder / sample.name) && saved;
        const std::filesystem::path side = TCNetwork::SideSettingsPath(folder / sample.name);
        std::filesystem::copy_file(folder / "../defaults.sim", side,
                                   std::filesystem::copy_options::overwrite_existing);
        IniFile look(side); // that of a new network, with texts that fit between its intersections
        look.EraseSection("ReportQL50");
        look.WriteInteger("QLMap60", "Size6", sample.nameHeight);
        look.WriteInteger("QLMap60", "Size14", sample.diagramHeight);
    }
    for (std::size_t i = 0; i < std::size(kTemplates); ++i) {
        TCNetwork net;
        MakeTemplate(net, kTemplates[i]);
        const std::filesystem::path file = folder / ("template" + std::to_string(i + 1) + ".tf");
        saved = net.SaveFile(file) && saved;
        std::filesystem::remove(TCNetwork::SideSettingsPath(file));
    }
    return saved ? 0 : 1;
}
