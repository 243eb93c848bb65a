#include "TwoWayTables.h"
#include "HcmRounding.h"
#include "NumberTexts.h"
#include "PonNodeUnit.h"
#include <ranges>

using enum Input;

namespace {

using Approach = HCM6thApproachInformationT;
using Movement = HCM6thMovementInformationT;

// U-turns without a lane of their own wait among the left turns.
double SharedCapacity(const Movement& uTurn, const Movement& left) {
    const double cU = uTurn._movementCapacity, cL = left._movementCapacity;
    if (cU <= 0 || cL <= 0 || uTurn._flowRate + left._flowRate <= 0) return cL;
    return roundHalfUp((uTurn._flowRate + left._flowRate) /
                       (uTurn._flowRate / cU + left._flowRate / cL));
}

class LaneList {
public:
    explicit LaneList(bool& notes) : notes(notes) {}

    void AddMajor(const Approach& major, const RecordBool* exists) { // U-turn, left, through, right
        const bool sharedUTurn = exists[0] && major.movementU.numberOfLanes < 1;
        for (const Movement* movement :
             {&major.movementU, &major.movementLeft, &major.movementThru, &major.movementRight}) {
            if (!*exists++ || (sharedUTurn && movement == &major.movementU)) continue;
            const bool shared = sharedUTurn && movement == &major.movementLeft;
            const double capacity =
                shared ? SharedCapacity(major.movementU, *movement) : movement->_movementCapacity;
            Add(std::string(movement->recordName.view()),
                TwoWayResults::PrefixSymbols_Capacity(notes,
                                                      movement->isAllConflictingVolumeInPlatoon,
                                                      movement->_flowRate, capacity),
                {movement->volumeToCapacityRatio, movement->delay_Movement, movement->LOS_Movement,
                 movement->QueueLength_Movement});
        }
    }

    void AddMinor(const Approach& minor) {
        for (int lane = 0;
             lane < std::min<int>(minor.numberOfLanes, std::size(minor.levelOfService_lane));
             ++lane)
            Add(std::string(minor.recordName.view()) + "Ln" + IntToAnsiStr(lane + 1),
                TwoWayResults::PrefixSymbols_Capacity(notes, false, 0,
                                                      minor.actualCapacity_Lane[lane]),
                {minor.volumeToCapacityRatio[lane], minor.delayMinorApproach_Lane[lane],
                 minor.levelOfService_lane[lane], minor.queueLength_Lane[lane]});
    }

    std::vector<TwscLane> lanes;

private:
    struct Results {
        double ratio, delay;
        char level;
        double queue;
    };

    void Add(std::string name, std::string capacity, const Results& results) {
        const double queue = std::nearbyint(results.queue * 10) / 10;
        lanes.push_back({std::move(name), std::move(capacity),
                         TwoWayResults::PrefixSymbols_VCRatio(notes, results.ratio),
                         TwoWayResults::PrefixSymbols_Delay(notes, results.delay),
                         TwoWayResults::PrefixSymbols_LOS(notes, Figure(results.level).text),
                         TwoWayResults::PrefixSymbols_QueueLength(notes, queue)});
    }

    bool& notes;
};

} // namespace

TwscMovement TwscMovementOf(const HCM6th_TWSC_IN& record, const TCApproach& approach,
                            int movement) {
    const HCM6thIntersectionInformationT& roles = record.IntersectionInformation;
    const Approach* slot = TwoWayResults::GetCorrespondingApproach(approach.mApproachId, record);
    if (!slot) return {};
    const bool hardTurn = movement == LN_LEFT_TURN_2 || movement == LN_RIGHT_TURN_2;
    return {slot,
            hardTurn ? nullptr : &TwoWayResults::MovementSlotOfLaneGroup(*slot, approach, movement),
            slot == &roles.majorApproach1 || slot == &roles.majorApproach2,
            slot == &roles.majorApproach1 || slot == &roles.minorApproach1 ? '1' : '2'};
}

int PercentBlocked(const Movement& movement) {
    return Scaled(roundHalfUp(100 * movement.proportionTimeBlockedByPlatoon), 0);
}

std::vector<TwscLane> TwscLaneColumns(const HCM6th_TWSC_IN& record, bool& notes) {
    constexpr int kMajorMovements = 4;
    const HCM6thIntersectionInformationT& roles = record.IntersectionInformation;
    LaneList list(notes);
    for (const Approach& listed :
         roles.approachesAtIntersection | std::views::take(roles.numberOfApproaches)) {
        if (listed.recordName == roles.majorApproach1.recordName)
            list.AddMajor(roles.majorApproach1, roles.doesMovementExist);
        else if (listed.recordName == roles.majorApproach2.recordName)
            list.AddMajor(roles.majorApproach2, roles.doesMovementExist + kMajorMovements);
        else if (listed.recordName == roles.minorApproach1.recordName)
            list.AddMinor(roles.minorApproach1);
        else if (listed.recordName == roles.minorApproach2.recordName)
            list.AddMinor(roles.minorApproach2);
    }
    return std::move(list.lanes);
}

ResultRows<TwscLane> TwscLaneRows() {
    return {
        {{"Capacity (vph)", "Capacity (veh/h)"}, &TwscLane::capacity},
        {{"HCM Lane V/C Ratio"}, &TwscLane::ratio},
        {{"HCM Control Delay (s)"}, &TwscLane::delay},
        {{"HCM Lane LOS", "", "HCM Lane Level of Service (LOS)"}, &TwscLane::level},
        {{"HCM 95th Percentile Queue (veh)", "HCM 95th %tile Q(veh)"}, &TwscLane::queue},
    };
}

// ---- pedestrians ----

std::vector<TCApproach*> FreeApproaches(const TCNode& node) {
    std::vector<TCApproach*> free;
    for (const auto& approach : node.mApproachs)
        if (approach && approach->mApproachUnsigType == UNSIGNAL_FREE)
            free.push_back(approach.get());
    return free;
}

std::string WalkersDelay(double seconds, int decimals) {
    return (seconds > TwoWayResults::kLongDelay ? "$ " : "") + HalvesAway(seconds, decimals);
}

ResultRows<TwscCrosswalk> TwscCrosswalkRows(Medium medium, bool metric) {
    using Walk = const TwscCrosswalk&;
    const auto result = [](RowFormat format, float TWSCPedCrossing::*field) {
        return ResultRow<TwscCrosswalk>{
            std::move(format), [field](Walk c) { return HalvesAway(c.Crossing().*field, 2); }};
    };
    // clang-format off
    ResultRows<TwscCrosswalk> rows = {
        {{"Crosswalk Length", metric ? "Length (m)" : "Length (ft)", "", metric ? 1 : 0, Number, 0, 1000},
         [](Walk c) { return c.Inputs().GetCrossWalkLength(c.crosswalk); },
         [](Walk c, int length) { c.Inputs().SetCrossWalkLength(c.crosswalk, length); }},
        {{"Through Lanes Crossed", "Lanes Crossed"}, [](Walk c) { return c.Inputs().GetThroughLanesCrossed(c.crosswalk); }},
        {{"Vehicular Volume Crossed", "Veh Vol Crossed"}, [](Walk c) { return c.Inputs().GetVehicularVolumeCrossed(c.crosswalk); }},
        {{"Pedestrian Volume", "Ped Vol Crossed", "", 0, Number, 0, 1000},
         [](Walk c) { return c.Inputs().GetPedestrianVolume(c.crosswalk); },
         [](Walk c, int volume) { c.Inputs().SetPedestrianVolume(c.crosswalk, volume); }},
        {{"Yield Rate (%)", "Yield Rate(%)", "", 0, Number, 0, 100},
         [](Walk c) { return c.Inputs().GetYieldRate(c.crosswalk); },
         [](Walk c, int percent) { c.Inputs().SetYieldRate(c.crosswalk, percent); }},
        {{"Pedestrian Platooning", "Ped Platooning", "", 0, Choice, 0, 0, {"No", "Yes"}},
         [](Walk c) { return c.Inputs().GetPedestrianPlatooning(c.crosswalk); },
         [](Walk c, int yes) { c.Inputs().SetPedestrianPlatooning(c.crosswalk, yes != 0); }},
        {{}, [](Walk) { return ""; }},
        result({"Critical Headway", "Critical Headway (s)"}, &TWSCPedCrossing::CritialHeadway),
        result({"Prob Blocked Lane", "Prob of Blocked Lane"}, &TWSCPedCrossing::ProbBlockedLane),
        result({"Delay For Adq Gap", "Delay for adq Gap"}, &TWSCPedCrossing::DelayForAdqGap),
        {{"Average Ped Delay", "Avg Ped Delay (s)"}, [](Walk c) { return WalkersDelay(c.Crossing().AvgPedDelay, 2); }}};
    // clang-format on
    rows.insert(rows.end() - (medium == Medium::Sheet
                                  ? 1
                                  : 3), // before the average delay, or before the blocked lane
                result({"Prob Delayed Crossing", "Prob of Delayed X-ing"},
                       &TWSCPedCrossing::ProbDelayedCrossing));
    return rows;
}
