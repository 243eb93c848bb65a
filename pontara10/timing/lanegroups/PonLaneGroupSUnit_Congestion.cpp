// Lane groups on short links: green that starves for lack of arrivals, and queues that block the
// signal upstream.
#include "NumberTexts.h"
#include "PonApproachIds.h"
#include "PonErrorCheck.h"
#include "PonLaneGroupSUnit.h"
#include "PonNodeSUnit.h"
#include "PonTimePlansUnit.h"
#include <algorithm>

namespace {

// what a caller wants to see
enum { kStarvationProfile = 0, kSpillbackProfile = 1, kStorageProfile = 2, kNoProfile = -1 };
constexpr int kDisplayPass = kFlowPasses + 1;

// Scenarios 3 and 5 stand for all.
int Summary(const ByScenario<int32_t>& reductions) {
    return (2 * reductions[SIM_50_TH_PERCENTILE] + reductions[SIM_90_TH_PERCENTILE]) / 3;
}

// Vehicle-seconds an hour that a movement loses when its capacity shrinks.
int AddedDelay(const TSLaneGroup& group, int capacity, int lost, int green, int greenLeft,
               int cycle) {
    const int volume = group.mLGTotalVolume;
    return Round(volume * (group.QuickDelay2(volume, capacity - lost, greenLeft, cycle) -
                           group.QuickDelay2(volume, capacity, green, cycle)));
}

} // namespace

// ---- analysis of one scenario ----

// The vehicles that the link holds leave first. After them nobody can leave faster than he arrives.
int TSLaneGroup::CalcStarvation(const TGreenFlowPattern& green, int s, int pass,
                                TFlowPattern* blk) {
    if (green.mFlowIntervalsNumber <= 1) return 0;
    const int onRed = GetSatFlowRateRTOR();
    TGreenFlowPattern discharge = green;
    const int greenTime = discharge.TotalTimeFlowRateOverBase(onRed);
    baseCap = green.FindAvarageFlowRate();
    discharge.RemoveBeginings(std::max<int>(mLaneGroupLanesNumber, 1) * congStoreSuck, onRed);
    const int storedTime = greenTime - discharge.TotalTimeFlowRateOverBase(onRed);
    const int afterStored = discharge.FindAvarageFlowRate();

    TFlowPattern arrivals;
    GetArrivalSats(discharge.mFlowCycle, s, std::min(pass, kFlowPasses), arrivals);
    const bool doubled = arrivals.mFlowCycle == 2 * discharge.mFlowCycle;
    if (blk) {
        blk->CopyFlowPattern(discharge);
        blk->RemoveBase(onRed);
        if (doubled) blk->DoubleCyc();
        blk->BlockIfLessThanSource(arrivals, Round(0.8 * arrivals.MaxFlowRate()));
    }
    if (doubled) discharge.DoubleCyc();
    discharge.LimitFlow(arrivals);
    reducedCapStarve[s] = afterStored - discharge.FindAvarageFlowRate();
    if (reducedCapStarve[s] <= 0) return 0;
    const int greenLeft = storedTime + discharge.TotalTimeFlowRateOverBase(onRed);
    return AddedDelay(*this, baseCap, reducedCapStarve[s], greenTime, greenLeft, green.mFlowCycle);
}

// Runs the queue back over the link and takes from the movements upstream what they cannot enter.
int TSLaneGroup::CalcSpillback(const TGreenFlowPattern& green, int s, int pass, TFlowPattern* blk) {
    TFlowPattern blocked;
    TQueueInfo queue;
    queue.numberOfVehiclesInQueue1 = Round(mLaneGroupLanesNumber * congStoreSuck * 3600);
    queue.numberOfVehiclesInQueue2 = std::numeric_limits<int32_t>::max();
    queue.blockTime = &blocked;

    // Signals that are not coordinated with this one are no inputs of it: for the display they are
    // searched all the same.
    const bool coordinated = inpFlow.numFlows() >= 2;
    TInpFlow searched(GetLaneGroupNet());
    if (!coordinated) {
        if (pass < kDisplayPass) return 0;
        searched.FindInputs(GetLaneGroupNet(), 0, LaneGroupApproach(), mLaneGroupDirection);
    }
    const TInpFlow& inputs = coordinated ? inpFlow : searched;
    const int count = std::min(inputs.numFlows() - 1, 6);
    if (count < 1) return 0;
    nUpBlockData = count;
    for (int j = 1; j <= count; ++j) {
        UpBlockRecord& record = UpBlockData[j];
        record.mNodeId = inputs.mNodeIds[j];
        record.mApproachId = inputs.Dirs[j];
        record.mDirection = inputs.LGs[j];
        record.mCapacityLoss[s] = record.mGreenLoss[s] = 0;
    }

    if (coordinated) {
        GetArrivals(green.mFlowCycle, s, pass, mLaneGroupArrivalFlows);
        CalcCongBlock(s, pass - 1, mLaneGroupArrivalFlows, green, inputs, queue, 0);
        if (blk) {
            blk->CopyFlowPattern(blocked);
            blk->RemoveBase(TFlowPattern::kTwoThirds - 1);
        }
    } else {
        SweepOffsets(green, s, pass, inputs, queue, blk);
    }

    int delay = 0;
    for (int j = 1; j <= count; ++j) {
        const UpBlockRecord& record = UpBlockData[j];
        const TSLaneGroup* source = inputs.GetLGInp(j);
        if (record.mCapacityLoss[s] <= 0 || !source) continue;
        delay = AddChk(delay,
                       AddedDelay(*source, record.mCapacity, record.mCapacityLoss[s], record.mGreen,
                                  record.mGreen - record.mGreenLoss[s], record.mCycle));
    }
    return delay;
}

// Without coordination any offset is as likely as another: the losses are averaged over all of
// them.
void TSLaneGroup::SweepOffsets(TGreenFlowPattern green, int s, int pass, const TInpFlow& inputs,
                               TQueueInfo& queue, TFlowPattern* blk) {
    constexpr int kStep = 50, kSometimesBlocked = 10;
    const TSLaneGroup* source = inputs.GetLGInp(1);
    const TSTimePlan* plan = source ? source->SPlan() : nullptr;
    if (!plan) return;
    const int cycle = plan->mTimePlanControlType == PRETIMED_CONTROLLER_TYPE ? plan->mTimePlanCycle
                                                                             : plan->actCycles[s];
    TFlowPattern arrivals;
    inputs.GetArrivalFlow(mLGTotalVolume, s, cycle, arrivals, false, true, pass - 1);
    green.OffsetFlowPattern(-green.FindEndPulse());
    const int steps = std::max(cycle / kStep, 1);
    for (int k = 0; k < steps; ++k)
        CalcCongBlock(s, pass - 1, arrivals, green, inputs, queue, kStep * k);
    for (int j = 1; j <= nUpBlockData; ++j) {
        if (blk && UpBlockData[j].mCapacityLoss[s] > 0)
            blk->AddFlowToTimeSegment(0, blk->mFlowCycle, kSometimesBlocked);
        UpBlockData[j].mCapacityLoss[s] /= steps;
        UpBlockData[j].mGreenLoss[s] /= steps;
    }
}

void TSLaneGroup::ForgetCongestion(int s) {
    nUpBlockData = 0;
    reducedCapStarve[s] = reducedCapStore[s] = 0;
}

int TSLaneGroup::calcCongestion(const TGreenFlowPattern& green, int s, int pass, int typ,
                                TFlowPattern* blk) {
    ForgetCongestion(s);
    if (mLGTotalVolume == 0) return 0;
    int delay = 0;
    if (CheckCong.Has(CongSuck))
        delay = CalcStarvation(green, s, pass, typ == kStarvationProfile ? blk : nullptr);
    if (CheckCong.Has(CongBlock))
        delay =
            AddChk(delay, CalcSpillback(green, s, pass, typ == kSpillbackProfile ? blk : nullptr));
    return delay;
}

void TSLaneGroup::calcCongestionWrap() {
    for (const int s : {SIM_50_TH_PERCENTILE, SIM_90_TH_PERCENTILE}) {
        TGreenFlowPattern green;
        MakeGreenArrayAct(green, s, MIN_RECALL);
        calcCongestion(green, s, kDisplayPass, kNoProfile, nullptr);
    }
}

// ---- what it means for the group ----

void TSLaneGroup::GetCapCycGr(int& cap, int& cyc, double& gr) const {
    double capacities = 0, cycles = 0, ratios = 0;
    for (int s = 1; s <= kScenarios; ++s) {
        TGreenFlowPattern green;
        MakeGreenArrayAct(green, s, MAX_RECALL);
        if (green.mFlowCycle <= 0) continue;
        capacities += green.FindAvarageFlowRate();
        cycles += green.mFlowCycle;
        ratios += static_cast<double>(green.TotalTimeFlowRateOverBase(GetSatFlowRateRTOR())) /
                  green.mFlowCycle;
    }
    cap = Round(capacities / kScenarios);
    cyc = Round(cycles / kScenarios);
    gr = cyc * ratios / kScenarios;
    constexpr double kFifthOfVehicle = TFlowPattern::kVehicle / 5; // in every cycle
    cap = cap == 0 || cyc <= 0 ? std::max(cap, 1) : std::max(cap, Round(kFifthOfVehicle / cyc));
}

int TSLaneGroup::BlockingReducedCap(TSLaneGroup*& lngrp) const {
    const TCNode& node = GetNode();
    int best = 0;
    for (int leg = 1; leg <= 9; ++leg) {
        int entry = 0;
        const TCNode* downstream =
            node.GetNodeNet().NetNode(node.FindNextIntersection(leg, entry, false));
        const TSApproach* approach = downstream ? SApproach(*downstream, entry) : nullptr;
        if (!approach) continue;
        ForEachLaneGroup(*approach, [&](TSLaneGroup& blocking) {
            if (!blocking.CheckCong.Has(CongBlock)) return;
            for (int j = 1; j <= blocking.nUpBlockData; ++j) {
                const UpBlockRecord& record = blocking.UpBlockData[j];
                if (record.mNodeId != mLaneGroupNodeId ||
                    record.mApproachId != mLaneGroupApproachId ||
                    record.mDirection != mLaneGroupDirection)
                    continue;
                const int score = 2 * record.mCapacityLoss[SIM_50_TH_PERCENTILE] +
                                  record.mCapacityLoss[SIM_90_TH_PERCENTILE];
                if (score <= best) continue;
                best = score;
                lngrp = &blocking;
            }
        });
    }
    return best / 3;
}

namespace {

struct Capacity {
    explicit Capacity(const TSLaneGroup& group) { group.GetCapCycGr(vehicles, cycle, green); }
    int vehicles, cycle;
    double green;
};

// What a reduction of the capacity does to the group.
struct ReductionEffect {
    ReductionEffect(const TSLaneGroup& group, const Capacity& full, int reduction) {
        const int volume = group.mLGTotalVolume, left = full.vehicles - reduction;
        ratioBefore = static_cast<double>(volume) / full.vehicles;
        ratio = static_cast<double>(volume) / std::max(left, 1);
        delay =
            group.QuickDelay2(volume, left, Round(left * full.green / full.vehicles), full.cycle) -
            group.QuickDelay2(volume, full.vehicles, Round(full.green), full.cycle);
    }
    bool Matters() const { return ratio > 0.9 && delay > 3 && ratio - ratioBefore > 0.02; }

    double ratioBefore, ratio;
    double delay; // seconds a vehicle more
};

} // namespace

void TSLaneGroup::BlockingInfo(TBlockingInfo& bi) const {
    bi.blockingDelay = 0;
    bi.bBlocking.fill(false);
    if (!Signal() || mLGTotalVolume == 0) return;
    TSLaneGroup* blocking = nullptr;
    bi.reducedCapStarve = Summary(reducedCapStarve);
    bi.reducedCapStore = Summary(reducedCapStore);
    bi.reducedCapSpill = BlockingReducedCap(blocking);
    bi.reducedCap = std::max({bi.reducedCapStarve, bi.reducedCapStore, bi.reducedCapSpill});
    const Capacity full(*this);
    bi.cap = full.vehicles;
    const ReductionEffect largest(*this, full, bi.reducedCap);
    if (bi.reducedCap > 0) bi.blockingDelay = largest.delay;
    bi.reducedVC = largest.ratio;
    bi.bBlocking[1] = ReductionEffect(*this, full, bi.reducedCapStarve).Matters();
    bi.bBlocking[2] = ReductionEffect(*this, full, bi.reducedCapStore).Matters();
    bi.bBlocking[3] = ReductionEffect(*this, full, bi.reducedCapSpill).Matters();
}

void TSLaneGroup::blockingDelay() {
    blockDelay = 0;
    if (mLGTotalVolume == 0) return;
    TBlockingInfo info;
    BlockingInfo(info);
    blockDelay = Round(GetLGVolSpec(VOL_ADJ_GROWTH) * info.blockingDelay);
}

DirectionEnum TSLaneGroup::StoreBlockedBy() const {
    const auto firstWithLanes = [this](int step) {
        for (int movement = mLaneGroupDirection + step;
             movement >= LN_U_TURN && movement <= LN_RIGHT_TURN_2; movement += step)
            if (const TSLaneGroup* other = SLaneGroupSApproach().GetLG(movement);
                other && other->mLaneGroupLanesNumber > 0)
                return static_cast<DirectionEnum>(movement);
        return LN_NONE;
    };
    DirectionEnum blocking = LN_NONE;
    if (CheckCong.HasAny({CongStoreLeft, CongStoreByRight})) blocking = firstWithLanes(+1);
    if (CheckCong.HasAny({CongStoreRight, CongStoreByLeft}))
        if (const DirectionEnum below = firstWithLanes(-1); below != LN_NONE) blocking = below;
    return blocking;
}

// ---- for the diagrams ----

void TSLaneGroup::GetBlockingTime(int typ, int s, TFlowPattern& blk) {
    enum { kStarvation = 1, kStorage, kSpillback };
    blk.ClearFlowPattern(100);
    if (typ < kStarvation || typ > kSpillback) return;
    TBlockingInfo info;
    BlockingInfo(info);
    if (!info.bBlocking[typ]) return;
    const auto show = [&](TSLaneGroup& group, int profile) {
        const LaneGroupTrial trial(group);
        TGreenFlowPattern green;
        group.MakeGreenArrayAct(green, s, MIN_RECALL);
        group.calcCongestion(green, s, kDisplayPass, profile, &blk);
    };
    if (typ == kStarvation) {
        if (CheckCong.Has(CongSuck)) show(*this, kStarvationProfile);
    } else if (typ == kStorage) {
        if (CheckCong.HasAny({CongStoreLeft, CongStoreRight, CongStoreByLeft, CongStoreByRight}))
            show(*this, kStorageProfile);
    } else {
        TSLaneGroup* blocking = nullptr;
        BlockingReducedCap(blocking);
        if (!blocking) return;
        show(*blocking, kSpillbackProfile);
        int distance = 0;
        blk.OffsetFlowPattern(
            -blocking->GetNode().GetTimeDistEx(blocking->mLaneGroupApproachId, distance, false));
    }
}

// ---- findings ----

void TSLaneGroup::blockingErrors(TErrorCheckBase& el) {
    if (mLaneGroupLanesNumber <= 0 || mLGTotalVolume == 0) return;
    TBlockingInfo info;
    BlockingInfo(info);
    const Capacity full(*this);
    const auto logLane = [&](const char* type, int id, const std::string& text) {
        el.AddLogLG(type, id, mLaneGroupDirection, mLaneGroupApproachId, mLaneGroupNodeId, text);
    };
    const auto logEffect = [&](int reduction) {
        const ReductionEffect effect(*this, full, reduction);
        logLane("Info", 0,
                "  Capacity is reduced from " + std::to_string(full.vehicles) + " vph to " +
                    std::to_string(full.vehicles - reduction) +
                    " vph.  v/c ratio is increased from " + FloatToStrErr(2, effect.ratioBefore) +
                    " to " + FloatToStrErr(2, effect.ratio) + ".");
        logLane("Info", 0, "  Delay is increased by " + FloatToStrErr(0, effect.delay) + " s/veh.");
    };

    if (info.reducedCapStarve > 0 && info.bBlocking[1]) {
        if (inpFlow.numFlows() <= 1)
            logLane("Error", 173, "Lack of Coordination upstream is causing starvation.");
        else
            logLane("Error", 172, "Poor Coordination upstream is causing starvation.");
        logEffect(info.reducedCapStarve);
    }
    if (info.reducedCapStore > 0 && info.bBlocking[2]) {
        const auto name = [this](int movement) {
            return MovementName(mLaneGroupApproachId, movement);
        };
        el.AddLogI("Warning", 174, mLaneGroupNodeId,
                   "Storage blocking, " + name(mLaneGroupDirection) + " is blocked by " +
                       name(StoreBlockedBy()) + ".");
        logEffect(info.reducedCapStore);
    }
    if (info.reducedCapSpill > 0 && info.bBlocking[3]) {
        TSLaneGroup* downstream = nullptr;
        BlockingReducedCap(downstream);
        if (downstream && downstream->inpFlow.numFlows() <= 1)
            logLane("Warning", 171, "Lack of Coordination downstream is causing spillback.");
        else
            logLane("Warning", 170, "Poor Coordination downstream is causing spillback.");
        logEffect(info.reducedCapSpill);
    }
}
