#include "NetworkBuilder.h"
#include "PonApproachIds.h"
#include "PonGrapHelpUnit.h"
#include <algorithm>
#include <stdexcept>

TCNode& NetworkBuilder::Node(eObjType type, int id, int x, int y) {
    TCNode& node = net.Build(type, id);
    node.mCNodePoint = {x, y, 0};
    return node;
}

TCUnsig& NetworkBuilder::Roundabout(int id, int x, int y, int lanes, int insideRadius,
                                    int outsideRadius) {
    TCUnsig& node = Stop(id, x, y);
    node.mCircleOutsideRadius = outsideRadius;
    node.mCircleInsideRadius = insideRadius;
    node.mCircleLanesNumber = lanes;
    node.SetNodeData(CIRCLE_CONTROLLER_TYPE, itControlType);
    return node;
}

void NetworkBuilder::Street(const std::string& name, int speed, const std::vector<int>& nodes) {
    for (std::size_t i = 1; i < nodes.size(); ++i)
        for (const auto& [at, from] :
             {std::pair{nodes[i - 1], nodes[i]}, std::pair{nodes[i], nodes[i - 1]}}) {
            TCNode& node = *net.NetNode(at);
            node.AddApproachFromNode(from, 0, false);
            TCApproach& leg = *node.GetApproach(node.FindApproachIdFromNode(from));
            leg.mApproachName = name;
            leg.mApproachSpeed = speed;
        }
}

void NetworkBuilder::Crossroads(int node, int reach, const Ends& ends) {
    const PointInfo middle = net.NetNode(node)->mCNodePoint;
    External(ends.south, middle.x, middle.y - reach);
    External(ends.north, middle.x, middle.y + reach);
    External(ends.west, middle.x - reach, middle.y);
    External(ends.east, middle.x + reach, middle.y);
    Street("Main Street", 30, {ends.south, node, ends.north});
    Street("Oak Street", 30, {ends.west, node, ends.east});
    Connect();
}

void NetworkBuilder::Connect() {
    for (int pass = 0; pass < 2; ++pass) // the second one knows all slots
        for (TCNode* node : net.Nodes()) node->ExchangeApproachesByAzimuth();
    for (TCNode* node : net.Nodes())
        if (node->IsUnsig() && node->GetControlType() == CIRCLE_CONTROLLER_TYPE)
            for (const auto& leg : node->mApproachs)
                if (leg) leg->mApproachUnsigType = UNSIGNAL_YIELD;
}

int NetworkBuilder::Slot(const std::string& name) {
    return static_cast<int>(std::ranges::find(kApproachNames, name) - kApproachNames.begin());
}

TCApproach& NetworkBuilder::Approach(int node, const std::string& name) {
    TCApproach* leg = net.GetApprch(node, Slot(name));
    if (!leg) throw std::invalid_argument("node " + std::to_string(node) + " has no leg " + name);
    return *leg;
}

void NetworkBuilder::Leg(int node, const std::string& name, Movement left, Movement through,
                         Movement right) {
    TCApproach& leg = Approach(node, name);
    for (const auto& [direction, movement] :
         {std::pair{LN_LEFT_TURN, left}, {LN_THRU, through}, {LN_RIGHT_TURN, right}}) {
        TCLaneGroup* group = leg.GetLaneGroup(direction);
        if (!group) continue;
        group->mLaneGroupLanesNumber = static_cast<int16_t>(movement.lanes);
        group->mLaneGroupVolume = static_cast<int16_t>(movement.volume);
        group->mIsSharedBySettings = movement.shared;
        group->mPHFAdjustedVol =
            static_cast<int16_t>(group->GetVolSpec({VOL_ADJ_GROWTH, VOL_ADJ_PHF}));
    }
}

void NetworkBuilder::Bays(int node, const std::string& name, int leftLength, int rightLength) {
    TCApproach& leg = Approach(node, name);
    leg.mStorageLength[0] = static_cast<int16_t>(leftLength);
    leg.mStorageLength[1] = static_cast<int16_t>(rightLength);
}

void NetworkBuilder::Control(int node, const std::string& name, SIM_UnsigAproachType control) {
    Approach(node, name).mApproachUnsigType = control;
}

void NetworkBuilder::Timing(int signal, SIM_ControlTypeEnum control, int offset,
                            const std::vector<Split>& splits, const std::vector<int>& lagging) {
    auto& node = static_cast<TCSignal&>(*net.NetNode(signal));
    TCTimePlan& plan = *node.Plan();
    plan.mTimePlanControlType = control;
    RingPhases rings{};
    for (const auto& [phase, seconds] : splits) {
        plan.CreateNewPhase(phase);
        plan.GetCPhaseObject(phase)->maxSplit = static_cast<int16_t>(seconds * 10);
        rings[phase].exists = true;
        rings[phase].split = seconds * 10;
    }
    for (const int phase : lagging) plan.SwapPhasePosition(phase);
    plan.mTimePlanCycle = static_cast<int16_t>(LayOutRings(plan.mTimePlaneBarRingPosPhases, rings));
    for (const auto& [phase, seconds] : splits) {
        TCPhase& timed = *plan.GetCPhaseObject(phase);
        timed.mPhaseOffset = static_cast<int16_t>(rings[phase].start);
        timed.mExtendedSplit = rings[phase].length;
    }
    // The reference phase begins at the offset, and everybody else moves with it.
    const int shift = offset * 10 - plan.GetTimePlanOffset();
    for (const auto& [phase, seconds] : splits) {
        TCPhase& timed = *plan.GetCPhaseObject(phase);
        timed.mPhaseOffset =
            static_cast<int16_t>(ModCycle(timed.mPhaseOffset + shift, plan.mTimePlanCycle));
    }

    // A movement takes its phase of the template where that one runs; a left turn without one of
    // its own waits for a gap.
    for (int slot = 1; slot <= 9; ++slot) {
        TCApproach* leg = node.GetApproach(slot);
        if (!leg) continue;
        const int through =
            node.GetMovementPhaseId(plan.mTimePlanMainStreetOrientation, slot, SIM_THRU_MOVEMENT);
        const int left =
            node.GetMovementPhaseId(plan.mTimePlanMainStreetOrientation, slot, SIM_LEFT_MOVEMENT);
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
            TCLaneGroup* group = leg->GetLaneGroup(movement);
            if (!group || !leg->IsPhaseable(movement)) continue;
            SIM_PhaseIdsBlock prot{}, perm{};
            (movement == LN_THRU ? prot : perm)[0] = through;
            if (movement < LN_THRU && plan.GetCPhaseObject(left)) prot[0] = left;
            group->SetPhases(prot, perm, false);
            group->SetExtendPhases();
        }
    }
}

void NetworkBuilder::ShareController(const std::vector<int>& nodes) {
    const std::shared_ptr<TCTimePlan> plan = net.NetNode(nodes.front())->GetTimePlan();
    for (const int id : nodes) {
        auto& signal = static_cast<TCSignal&>(*net.NetNode(id));
        if (signal.Plan() == plan.get()) continue;
        signal.Plan()->RemoveRef(id);
        plan->AddRef(id);
        signal.SetTimePlan(plan);
    }
}
