// Lane groups: their place in the network, which movements they carry, what meters them.
#include "PonLaneGroupSUnit.h"
#include "PonCalcNetworkUnit.h"
#include "PonNodeSUnit.h"
#include "PonProbabilityUnit.h"
#include <algorithm>
#include <utility>

// ---- creation and copies ----

void TSLaneGroup::CreateB(TBaseClass* ownerApproach, int movement, TCNetwork& net) {
    TCLaneGroup::CreateB(ownerApproach, movement, net);
    inpFlow = TInpFlow(net);
}

void TSLaneGroup::CreateFromFile(RecordReader& reader, int size) {
    TCLaneGroup::CreateFromFile(reader, size);
    inpFlow = TInpFlow(reader.net);
}

void TSLaneGroup::clear() {
    depFlowsVer = ArrFlowsVer = {};
    TCLaneGroup::clear();
}

void TSLaneGroup::Assign(TCApproach& owner, const TCLaneGroup& source) {
    TCLaneGroup::Assign(owner, source);
    const auto* group = dynamic_cast<const TSLaneGroup*>(&source);
    if (!group || group == this) return;
    static_cast<LaneGroupFlows&>(*this) = *group;
    depFlows = group->depFlows;
    mLaneGroupArrivalFlows = group->mLaneGroupArrivalFlows;
    inpFlow = group->inpFlow;
    // a copy may stand in another network, and outlive the first one
    inpFlow.net = &GetLaneGroupNet();
}

void TSLaneGroup::ReportFailure(const std::exception& error) {
    if (std::exchange(failureReported, true)) return;
    ReportNotCalculated("Node #" + std::to_string(mLaneGroupNodeId) + " " +
                            GetMovementString(mLaneGroupDirection),
                        error);
}

// ---- place ----

TSApproach& TSLaneGroup::SLaneGroupSApproach() const {
    return static_cast<TSApproach&>(LaneGroupApproach());
}

TSSignal* TSLaneGroup::Signal() const {
    return AsSignal(&GetNode());
}

TSTimePlan* TSLaneGroup::SPlan() const {
    return static_cast<TSTimePlan*>(GetNode().Plan());
}

TSLaneGroup* TSLaneGroup::OpposingGroup() const {
    const TCNode& node = GetNode();
    const TSApproach* opposing = SApproach(node, SLaneGroupSApproach().OncomingFlowAppId());
    return opposing ? SLaneGroup(node, opposing->mApproachId,
                                 opposing->FindDirectionToApproach(mLaneGroupApproachId))
                    : nullptr;
}

bool TSLaneGroup::RunsWith(const TCLaneGroup& other) const {
    const auto phaseOf = [](const TCLaneGroup& group) {
        return group.ProtPhases()[0] != 0 ? group.ProtPhases()[0] : group.PermPhases()[0];
    };
    const TCTimePlan& plan = *GetNode().Plan();
    const int own = phaseOf(*this), others = phaseOf(other);
    if (own <= 0 || others <= 0) return false;
    return own == others || (plan.mTimePlanBarriers[own] == plan.mTimePlanBarriers[others] &&
                             plan.mTimePlanRings[own] != plan.mTimePlanRings[others]);
}

// ---- movements ----

double TSLaneGroup::AssignedLeftVolumeProportion(TSLaneGroup*& assign_left_lg) const {
    const TSApproach& approach = SLaneGroupSApproach();
    const int opposing = approach.OncomingFlowAppId();
    const int through = opposing > 0 ? approach.FindDirectionToApproach(opposing) : LN_THRU;
    double left = 0;
    for (int movement = LN_U_TURN; movement < through; ++movement)
        if (const int volume = mAssignedSharedVolumes[movement]; volume != 0) {
            left += volume;
            assign_left_lg = approach.GetLG(movement);
        }
    const int total = TotalAssignedLGVolume();
    return total > 0 ? left / total : 0;
}

namespace {

// Only opposed movements are told apart: turns that nobody opposes are neither.
bool IsServed(const TSLaneGroup& group, SIM_ProtPermPhaseType kind) {
    const TSLaneGroup* opposing = group.OpposingGroup();
    if (!opposing || opposing->mLGPhaseIds[0] == 0) return false;
    for (int i = 0; i < kMaxLGPhases && group.mLGPhaseIds[i] != 0; ++i)
        if (group.mLGPhaseProtPerm[i] == kind) return true;
    return false;
}

} // namespace

bool TSLaneGroup::IsPermMovement() const {
    return Signal() && IsServed(*this, SIM_PERMITTED);
}

bool TSLaneGroup::IsProtMovement() const {
    return IsServed(*this, SIM_PROTECTED);
}

// ---- volumes ----

void TSLaneGroup::SetWeightFactor(int fact, int d) {
    int16_t& factor = wtFact[d];
    if (fact == factor) return;
    const auto stored = Narrow<int16_t>(fact);
    NetTrans trans(GetLaneGroupNet());
    GetNode().SaveForUndo();
    factor = stored;
    if (fact != 100) LaneGroupApproach().bLinkWeights = true;
    GetNode().AddToNodeCurrentChanges(dirVol);
    SLaneGroupSApproach().CalcODVolFlows(true);
    trans.end();
}

// The volume of a busy cycle, less what the signals upstream cannot let through.
int TSLaneGroup::meteredVolume(int perc, int phfx, int cyc10, bool& bMeter) const {
    constexpr int kWhole = 10000;
    const int volume = mLGTotalVolume;
    if (volume <= 0) return 0;
    const int busy = MulDiv(PercentileVolume(volume, perc, cyc10), phfx, 100);
    int sum = MulDiv(busy, inpFlow.perc10000[0], kWhole);
    for (int i = 1; i < inpFlow.numFlows(); ++i) {
        const TSLaneGroup* source = inpFlow.GetLGInp(i);
        const int capacity = source && source->mLGTotalVolume > 0 ? source->GetGrCap() : 0;
        if (capacity <= 0) continue;
        const int share = inpFlow.perc10000[i];
        const int demand = MulDiv(source->mLGTotalVolume, busy, volume);
        if (capacity < demand) {
            sum += MulDiv(busy, MulChk(capacity, share), MulChk(demand, kWhole));
            bMeter = true;
        } else {
            sum += MulDiv(busy, share, kWhole);
        }
    }
    return sum;
}

// A link that is shorter than the queue of a cycle starves this signal and blocks the one upstream.
void TSLaneGroup::IsConstrained() {
    CheckCong = {};
    Calculate([this] { FindConstraint(); });
}

void TSLaneGroup::FindConstraint() {
    if (mLGTotalVolume == 0 || mLaneGroupLanesNumber <= 0 || IsFree()) return;
    int entry = 0;
    const int upstream = GetNode().FindNextIntersection(mLaneGroupApproachId, entry, false);
    if (upstream <= 0) return;

    const int vehicle = std::max<int>(GetLaneGroupNet().mVehLength, 1);
    const int perLane = mLaneGroupLanesNumber * TFlowPattern::kVehicle;
    TGreenFlowPattern green;
    MakeGreenArray(green);
    const int discharged = green.FindFlowPatternTotalVolume() / perLane;
    const int64_t busy = PercentileVolume(mLGTotalVolume, 90, green.mFlowCycle);
    const int arriving = static_cast<int>(green.mFlowCycle * busy / perLane);
    const int queue = (std::min(discharged, arriving) + 2) * vehicle;

    int distance = 0;
    congTravelTime = GetNode().GetTimeDistEx(mLaneGroupApproachId, distance, false);
    distance = LaneGroupApproach().DistanceAdjusted80(distance);
    if (distance < queue) CheckCong = {CongSuck, CongBlock};
    congStoreSuck = std::max(distance / vehicle, 1);
}
