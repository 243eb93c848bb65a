// The signals of a node: who runs them, what they show, and the phases with which pedestrians walk.
#include "PonSignalUnit.h"
#include "PonVirtualControllerUnit.h"

void TSignalized::UpdateNode() {
    UpdateReferences();
    ChooseController(); // which says how pedestrians walk
    TIntersection::UpdateNode();
    for (const auto& link : mNodeLinks)
        if (link) link->SetLinkDetectors();
    SetControllerOverlaps();
}

// ---- the controller ----

TSignalController* TSignalized::OwnController() const {
    return mTCNode->Plan()->NodeIds().front() == mNodeId ? mSignalController.get() : nullptr;
}

// The plan's first node makes the controller, the others share it.
void TSignalized::ChooseController() {
    const TCTimePlan& plan = *mTCNode->Plan();
    const int first = plan.NodeIds().front();
    if (first != mNodeId) {
        const TNode* node = mTerrain.DrawnNode(first);
        if (node && node->kind == DrawnKind::Signalised)
            mSignalController = static_cast<const TSignalized*>(node)->mSignalController;
        return;
    }
    if (mTerrain.hooks) mSignalController = mTerrain.hooks->MakeController(*mTCNode);
    if (mSignalController) return;
    if (plan.mTimePlanControlType == PRETIMED_CONTROLLER_TYPE)
        mSignalController = std::make_shared<TPretimedController>(*mTCNode);
    else if (plan.mTimePlanControlType == NTCIP_CONTROLLER_TYPE)
        mSignalController = std::make_shared<TVirtualController>(*mTCNode);
    else
        mSignalController = std::make_shared<TActuatedController>(*mTCNode);
}

void TSignalized::SetControllerOverlaps() {
    if (!mSignalController) return;
    for (const auto& approach : mTCNode->mApproachs) {
        if (!approach) continue;
        for (const auto& group : approach->lngrps) {
            if (!group || !approach->IsPhaseable(group->mLaneGroupDirection)) continue;
            for (const SIM_PhaseIdsBlock* block : {&group->ProtPhases(), &group->PermPhases()})
                for (int i = 0; i < 4; ++i)
                    for (int j = i + 1; j < 4; ++j)
                        if ((*block)[i] > 0 && (*block)[j] > 0)
                            mSignalController->SetOverlap((*block)[i], (*block)[j]);
        }
    }
}

void TSignalized::InitVirtualControllerSignalHeads() {
    VirtualControllerHeads* controller = VirtualHeads();
    if (!controller) return;
    ForEachArm([&](int approach, SIM_SignalsBoxesArm& arm) {
        for (const auto& head : arm.mSignalsBoxes) {
            if (!head) continue;
            const SIM_SignalBoxDirections& serves = head->GetSignalsBoxDirections();
            controller->mVirtualControllerData.AddSignalsHead({mNodeId, head->SignalsBoxType(),
                                                               approach, serves[0], serves[1],
                                                               serves[2], head->mToDrawBox});
        }
    });
    const int node = controller->mVirtualControllerNodeId;
    const TCNetwork& net = mTerrain.GetNet();
    if (const auto former = mTerrain.formerHeadData.find(node);
        former != mTerrain.formerHeadData.end())
        controller->mVirtualControllerData.TakeOver(former->second);
    else if (!controller->ReadVirtualController(net.NetworkFileName) && mTerrain.errorCheck &&
             std::filesystem::exists(
                 SIM_VirtualControllerData::HeadFile(net.NetworkFileName, node)))
        net.Host().Log("Load", "The signal heads of node " + std::to_string(node) +
                                   " could not be read completely.");
}

// ---- indications ----

void TSignalized::SetNodeTime(int32_t time) {
    if (TSignalController* controller = OwnController()) controller->SetControllerTime(time);
    mNodeTrafficSignals = {};
    mNodeSignalsDuration = {};
    UpdateNodeTrafficSignals(false);
}

void TSignalized::UpdateNodeTrafficSignals(bool advance) {
    // the first head that serves a movement speaks for it
    IndexedArray<SIM_DirectionEnumSet, 1, 9> seen{};
    ForEachArm([&](int approach, const SIM_SignalsBoxesArm& arm) {
        for (const auto& head : arm.mSignalsBoxes) {
            if (!head) continue;
            for (const DirectionEnum movement : head->GetSignalsBoxDirections()) {
                if (movement == LN_NONE || seen[approach].Has(movement)) continue;
                seen[approach] += movement;
                SIM_TrafficSignalEnum& shown = mNodeTrafficSignals[approach][movement];
                int32_t& duration = mNodeSignalsDuration[approach][movement];
                const SIM_TrafficSignalEnum former =
                    std::exchange(shown, head->GetTrafficSignal(movement));
                duration = advance && shown == former ? duration + 1 : 0;
            }
        }
    });
}

// ---- pedestrians ----

bool TSignalized::LinkPedestrianWalkSignal(int approach) const {
    if (const VirtualControllerHeads* outside = VirtualHeads();
        outside && !outside->GoesByPhases()) {
        uint8_t shown = 0;
        // green, as on a head
        return outside->GetCrosswalkChannelValue(approach, shown) && (shown & 4) != 0;
    }
    const TLink* link = GetLink(approach);
    return link && mSignalController &&
           mSignalController->ControllerPedestrianWalkSignal(link->mLinkPedestrianPhase);
}

void TSignalized::SetLinkPedestrians() {
    TIntersection::SetLinkPedestrians();
    const bool outside = VirtualHeads() && !VirtualHeads()->GoesByPhases();
    for (int d = 1; d <= 9; ++d)
        if (TLink* link = GetLink(d))
            link->mLinkPedestrianPhase = outside ? 0 : FindLinkPedestrianPhase(d);
    for (int id = 1; id <= kMaxPhaseId; ++id) {
        const TCPhase* phase = mTCNode->Plan()->GetCPhaseObject(id);
        if (!phase || !phase->mIsPedestrianPhase || phase->nNumPeds <= 0) continue;
        const auto walksWith = [id](const auto& link) {
            return link && link->mLinkPedestrianPhase == id;
        };
        const auto links = std::ranges::count_if(mNodeLinks, walksWith);
        for (const auto& link : mNodeLinks)
            if (walksWith(link))
                link->InreaseLinkPedestrianNumber(
                    Round(double(phase->nNumPeds) / static_cast<double>(links)));
    }
}

// They walk beside the traffic of the leg on their left, if need be with any phase that keeps the
// leg itself still.
int TSignalized::FindLinkPedestrianPhase(int approach) const {
    const TCTimePlan& plan = *mTCNode->Plan();
    const int beside = FindNeighborLinkId(approach, SIM_LEFT);
    const TCApproach* traffic =
        beside != approach && GetLink(beside) ? GetLink(beside)->mLinkApproach : nullptr;

    enum Source { Through, AllMovements, AllPhases };
    static constexpr struct {
        Source source;
        bool pedestrianOnly, turnsYield;
    } kPasses[] = {{Through, true, false},  {AllMovements, true, false}, {AllPhases, true, false},
                   {Through, true, true},   {AllMovements, false, true}, {AllPhases, true, true},
                   {AllPhases, false, true}};

    for (const auto& pass : kPasses) {
        std::vector<int> phases;
        if (pass.source == AllPhases)
            for (int id = 1; id <= kMaxPhaseId; ++id) phases.push_back(id);
        for (int movement = LN_LEFT_TURN_2;
             pass.source != AllPhases && traffic && movement <= LN_RIGHT_TURN_2; ++movement) {
            const TCLaneGroup* group = traffic->GetLaneGroup(movement);
            if ((pass.source == Through && movement != LN_THRU) || !group ||
                group->mDestinationApproachId == approach || !traffic->IsPhaseable(movement))
                continue;
            for (const SIM_PhaseIdsBlock* block : {&group->ProtPhases(), &group->PermPhases()})
                for (int i = 0; i < 4 && (*block)[i] != 0; ++i)
                    if ((*block)[i] > 0) phases.push_back((*block)[i]);
        }
        for (const int id : phases) {
            const TCPhase* phase = plan.GetCPhaseObject(id);
            if (phase && (phase->mIsPedestrianPhase || !pass.pedestrianOnly) &&
                !plan.PedPhaseConflict(id, mNodeId, pass.turnsYield, approach))
                return id;
        }
    }
    return 0;
}

// ---- places ----

void TSignalized::AddElevation() {
    TIntersection::AddElevation();
    bool changed = false;
    mTerrain.mElevationsList.AddIntegerValueToSortedList(mNodeElevation + 250 * mTerrain.adjust,
                                                         changed); // the arms
}

bool TSignalized::PtOnSomething(const PointInfo& point, int& objType, int& id) const {
    if (LineBetween(mNodePoint, point).length > mTerrain.GetNet().mInrtersectionRadius * 10)
        return false;
    objType = OT_NODE;
    id = mNodeId;
    return true;
}
