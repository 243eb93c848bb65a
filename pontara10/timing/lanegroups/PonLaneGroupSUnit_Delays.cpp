// Lane groups: volume to capacity, delays, stops, and the measures of effectiveness made of them.
#include "PonApproachIds.h"
#include "PonCalcNetworkUnit.h"
#include "PonNodeSUnit.h"
#include "PonProbabilityUnit.h"
#include <algorithm>
#include <cmath>

// ---- volume to capacity ----

namespace {

double Ratio(int volume, double capacity) {
    return capacity > 0 ? volume / capacity : -1;
}

} // namespace

void TSLaneGroup::CalcVCRatio(DelayInfo& di) const {
    TGreenFlowPattern green;
    MakeGreenArray(green);
    di.cyc10 = green.mFlowCycle;
    di.gr10 = green.TotalTimeFlowRateOverBase(GetSatFlowRateRTOR());
    di.cap = green.FindAvarageFlowRate();
    di.x = Ratio(mLGTotalVolume, di.cap);
}

void TSLaneGroup::CalcVCRatioAct(DelayInfo& di) const {
    double greenRatios = 0, capacities = 0, cycles = 0;
    for (int s = 1; s <= kScenarios; ++s) {
        TGreenFlowPattern green;
        MakeGreenArrayAct(green, s, MIN_RECALL);
        if (green.mFlowCycle <= 0) continue;
        greenRatios += static_cast<double>(green.TotalTimeFlowRateOverBase(GetSatFlowRateRTOR())) /
                       green.mFlowCycle;
        capacities += green.FindAvarageFlowRate();
        cycles += green.mFlowCycle;
    }
    di.cyc10 = Round(cycles / kScenarios);
    di.gr10 = Round(di.cyc10 * greenRatios / kScenarios);
    di.cap = Round(capacities / kScenarios);
    di.x = Ratio(mLGTotalVolume, di.cap);
}

int TSLaneGroup::GetGrCap() const {
    int64_t volume = 0, cycles = 0;
    for (int s = 1; s <= kScenarios; ++s) {
        TGreenFlowPattern green;
        MakeGreenArrayAct(green, s, MAX_RECALL);
        volume += green.FindFlowPatternTotalVolume();
        cycles += green.mFlowCycle;
    }
    return cycles > 0 ? Round(static_cast<double>(volume) / static_cast<double>(cycles))
                      : Narrow<int32_t>(volume);
}

// ---- one cycle of a scenario ----

namespace {

// Vehicles that stand over the detectors of a phase that ended by itself cannot have been cut off
// by its yellow.
void RemoveDetectedArrivals(const TSLaneGroup& group, int s, TFlowPattern& arrivals) {
    for (const int id : group.mExtendPhaseIdsBlock.ids) {
        const TSPhase* phase =
            id > 0 && id <= kMaxPhaseId ? group.SPlan()->GetPhaseObject(id) : nullptr;
        if (!phase || phase->actinfo[s].tcTermCode >= tcMax) continue;
        const int crossing = group.CrossTravelTIme(),
                  greenEnd = phase->actinfo[s].mActInfoPhaseOffset +
                             phase->actinfo[s].nActualSplit10 - phase->PhaseYelPlusRedTime();
        arrivals.SetTimeSegmentFlowRate(greenEnd - phase->mVehicleExtension10 +
                                            group.MaxTravelTIme() - crossing,
                                        crossing + phase->mVehicleExtension10, 0);
    }
}

} // namespace

void TSLaneGroup::GetMOEInfo(int s, sGetDelayopts opts, TMOEInfo& mi) {
    mi.mMOEWaiting = mi.cutOff = 0;
    const TSTimePlan& plan = *SPlan();
    const bool even = s == SIM_0_TH_PERCENTILE;
    if (even) opts = {};

    TGreenFlowPattern green;
    TFlowPattern arrivals;
    if (even) {
        mi.cyc10 = plan.mTimePlanCycle;
        MakeGreenArrayAct(green, kAveraged, NO_RECALL);
    } else if (opts.Has(gdNotCalced)) {
        MakeGreenArray(green);
        mi.cyc10 = green.mFlowCycle;
    } else {
        MakeGreenArrayAct(green, s, opts.Has(gdUseMax) ? MAX_RECALL : MIN_RECALL);
        mi.cyc10 = plan.TimePlanControlTypeIsActuated() ? green.mFlowCycle : plan.actCycles[s];
        if (inpFlow.IsDouble(mi.cyc10, s, kFlowPasses)) {
            mi.cyc10 *= 2;
            green.DoubleCyc();
        }
    }
    if (even || opts.Has(gdDisconnect)) {
        arrivals.SetUniform(mi.cyc10,
                            even ? mLGTotalVolume
                                 : PercentileVolume(mLGTotalVolume, PercentileOf(s), mi.cyc10));
    } else {
        inpFlow.GetArrivalFlow(mLGTotalVolume, s, mi.cyc10, arrivals, false, true, kFlowPasses);
    }

    const int arriving = arrivals.FindAvarageFlowRate(), capacity = green.FindAvarageFlowRate();
    if (arriving > capacity) arrivals.MulDivFlowPattern(capacity, arriving);
    TQueueInfo queue;
    RouteThrough(arrivals, green, nullptr, opts.Has(gdDoStops), false,
                 mi.mMOEAverageDelayPerDecaSec, mi.mMOEStops, mi.mMOEWaiting, queue);
    mi.mMOEAverageFlowRate = std::min(arriving, capacity);
    if (even) return;

    if (opts.Has(gdDoStops)) {
        if (plan.mTimePlanControlType != PRETIMED_CONTROLLER_TYPE && !opts.Has(gdNotCalced))
            RemoveDetectedArrivals(*this, s, arrivals);
        mi.cutOff = green.FindYellowCutoff(GetLaneGroupNet().coBefore10,
                                           GetLaneGroupNet().coDuration10, arrivals);
    }
    if (arriving > capacity && opts.Has(gdAddOver)) {
        constexpr int kUnservedDelay = 60;
        mi.mMOEAverageFlowRate = arriving;
        mi.mMOEAverageDelayPerDecaSec += (arriving - capacity) * kUnservedDelay;
        mi.mMOEStops += MulDiv(arriving - capacity, mi.cyc10, 10); // one for each, as in a cycle
    }
    if (capacity == 0) mi.mMOEWaiting = mi.mMOEAverageDelayPerDecaSec = mi.mMOEAverageFlowRate = 0;
}

// ---- incremental delay ----

namespace {

// Queues that random arrivals leave over a period of T minutes, seconds a vehicle. `spread` grows
// with the randomness.
double RandomDelay(double minutes, double x, double capacity, double spread) {
    return 0.25 * 60 * minutes *
           ((x - 1) + std::sqrt((x - 1) * (x - 1) + DivChk(spread * x, minutes * capacity / 60)));
}

// The factor for actuated control, by degree of saturation 0.5 to 1.0 and unit extension 2.0 to 5.0
// s.
constexpr double kActuatedFactors[6][7] = {
    {0.04, 0.08, 0.11, 0.13, 0.15, 0.19, 0.23}, {0.13, 0.16, 0.19, 0.20, 0.22, 0.25, 0.28},
    {0.22, 0.25, 0.27, 0.28, 0.29, 0.31, 0.34}, {0.32, 0.33, 0.34, 0.35, 0.36, 0.38, 0.39},
    {0.41, 0.42, 0.42, 0.43, 0.43, 0.44, 0.45}, {0.50, 0.50, 0.50, 0.50, 0.50, 0.50, 0.50},
};

double ActuatedFactor(double x, int extension10) {
    const int extension = std::max(extension10, 20), column = std::clamp(extension / 5, 4, 9),
              beyond = extension - 5 * column;
    const auto factor = [&](int row) {
        const double* k = kActuatedFactors[row] + (column - 4);
        return ((5 - beyond) * k[0] + beyond * k[1]) / 5;
    };
    const int percent = static_cast<int>(std::clamp(100 * x, 50.0, 100.0)), row = percent / 10 - 5,
              rest = percent % 10;
    return std::min(
        row == 5 ? factor(5) : ((10 - rest) * factor(row) + rest * factor(row + 1)) / 10, 0.5);
}

} // namespace

double TSLaneGroup::del2(double x, double cap) const {
    if (cap == 0) return x == 0 ? 0 : -2;
    double k = 0.5;
    const TSTimePlan& plan = *SPlan();
    if (plan.mTimePlanControlType != PRETIMED_CONTROLLER_TYPE) {
        for (int slot = 0; slot < kMaxLGPhases && mLGPhaseIds[slot] != 0; ++slot)
            if (const TSPhase* phase = plan.GetPhaseObject(mLGPhaseIds[slot]);
                phase && plan.GetRecall(mLGPhaseIds[slot]) < MAX_RECALL) {
                k = ActuatedFactor(x, phase->mVehicleExtension10);
                break;
            }
    }
    return RandomDelay(GetLaneGroupNet().mAnalysisPeriodMins, x, cap, 8 * k * inpFlow.FindHCMI());
}

double TSLaneGroup::QuickDelay2(int vol, int cap, int /*g10*/, int /*cyc10*/) const {
    if (vol == 0) return 0;
    const double minutes = GetLaneGroupNet().mAnalysisPeriodMins, longest = 45 * minutes;
    if (cap <= 0) return longest;
    const double x = std::min(static_cast<double>(vol) / cap, 1.1);
    return std::min(RandomDelay(minutes, x, cap, 1.2), longest);
}

void TSLaneGroup::GetDelay2(double& capTot, double& dp2Tot, double& stop2, bool bNotCalced) const {
    capTot = dp2Tot = stop2 = 0;
    if (GetSatFlowRateProt() == 0) return;
    double cycles = 0;
    for (int s = 1; s <= kScenarios; ++s) {
        TGreenFlowPattern green;
        if (bNotCalced)
            MakeGreenArray(green);
        else
            MakeGreenArrayAct(green, s, MIN_RECALL);
        capTot += green.FindAvarageFlowRate();
        cycles += green.mFlowCycle;
    }
    if (mLGTotalVolume == 0 || capTot == 0) return;
    capTot /= kScenarios;
    const double filtering = bNotCalced ? 1 : inpFlow.FindHCMI();
    dp2Tot = RandomDelay(GetLaneGroupNet().mAnalysisPeriodMins, mLGTotalVolume / capTot, capTot,
                         4 * filtering);
    stop2 = DivChk(mLGTotalVolume * dp2Tot, Round(cycles / kScenarios)) * 0.45;
}

void TSLaneGroup::CalcLGDelays(DelayInfo& di) {
    if (!Calculate([&] { FindDelays(di); }))
        di.x = di.delay1 = di.delay2 = di.delayControl = di.delayBlock = di.mTotalDelay = -1;
}

void TSLaneGroup::FindDelays(DelayInfo& di) {
    di.delay1 = di.delay2 = di.delayControl = di.delayBlock = di.mTotalDelay = 0;
    if (mLGTotalVolume <= 0) return;
    CalcVCRatioAct(di);
    if (di.x < 0) {
        di.delay1 = di.delay2 = di.delayControl = di.delayBlock = di.mTotalDelay = -1;
        return;
    }
    if (SPlan()->mTimePlanCycle <= 0 || di.cap <= 0) return;
    TMOEInfo even;
    GetMOEInfo(SIM_0_TH_PERCENTILE, gdUseAvgGreen, even);
    if (even.mMOEAverageFlowRate != 0)
        di.delay1 = static_cast<double>(even.mMOEAverageDelayPerDecaSec) / even.mMOEAverageFlowRate;
    const double volume = GetLGVolSpec(VOL_ADJ_GROWTH);
    if (volume <= 0) return;
    di.delayControl = mLaneGroupDelay / volume;
    di.delayBlock = blockDelay / volume;
    di.mTotalDelay = (mLaneGroupDelay + blockDelay) / volume;
}

// ---- measures of effectiveness ----

namespace {

// The five scenarios taken together.
struct HourTotals {
    HourTotals(TSLaneGroup& group, sGetDelayopts options) {
        constexpr int kShortestCycle = 300;
        for (int s = 1; s <= kScenarios; ++s) {
            TMOEInfo info;
            group.GetMOEInfo(s, options, info);
            flow += info.mMOEAverageFlowRate;
            delay += info.mMOEAverageDelayPerDecaSec;
            stops += MulDiv(info.mMOEStops, 2, std::max(info.cyc10, kShortestCycle));
            cutOff += info.cutOff;
        }
        delay = flow > 0 ? delay / flow : 0;
        // The scenarios of light traffic have more of it than the hour.
        if (const int hourly = kScenarios * group.mLGTotalVolume; flow > hourly)
            stops = MulDiv(stops, hourly, flow);
        double random = 0;
        group.GetDelay2(capacity, random, randomStops, options.Has(gdNotCalced));
        if (group.mLGTotalVolume > capacity && group.mLGTotalVolume > 0)
            delay *= capacity / group.mLGTotalVolume;
        delay += random;
    }

    // vehicles an hour; the flow and the cut-off ones five times
    int flow = 0, stops = 0, cutOff = 0;
    double delay = 0; // seconds a vehicle
    double capacity = 0, randomStops = 0;

    // Of an hour's volume. Behind a signal that hardly lets anybody pass it has no end; those of a
    // node must add up.
    int DelayOf(int volume) const { return Round(std::min(volume * delay, 1e8)); }
};

} // namespace

void TSLaneGroup::CalcMOEs() {
    const int volume = GetLGVolSpec(VOL_ADJ_GROWTH);
    vehsCutoff = stops = 0;
    if (volume == 0) {
        mLaneGroupDelay = blockDelay = 0;
        return;
    }
    if (Calculate([&] { FindMeasures(volume); })) return;
    mLaneGroupDelay = -volume;
    blockDelay = stops = vehsCutoff = 0;
}

void TSLaneGroup::FindMeasures(int volume) {
    const HourTotals totals(*this, {gdDoStops, gdAddOver});
    blockingDelay();
    DelayInfo served;
    if (totals.flow == 0) CalcVCRatioAct(served);
    // -1 for every vehicle says that there is none to tell
    mLaneGroupDelay = served.x < 0 ? -volume : totals.DelayOf(volume);
    constexpr int kMostStops = 32000;
    if (mLGTotalVolume > 0)
        stops = Narrow<int16_t>(std::min(
            MulDiv(totals.stops + Round(totals.randomStops), volume, mLGTotalVolume), kMostStops));

    // Only fast traffic has a dilemma at the yellow.
    const int fast = GetLaneGroupNet().mIsMetric ? 55 : 35;
    const bool slowTurn = mLaneGroupDirection != LN_THRU && mTurnSpeed < fast;
    if (totals.cutOff > 0 && LaneGroupApproach().mApproachSpeed >= fast && !slowTurn)
        vehsCutoff = Narrow<int16_t>(MulDiv(totals.cutOff, volume, totals.flow));
}

namespace {

void UnsignalisedMeasures(const TSLaneGroup& group, TMOEReportInfo& info) {
    constexpr double kNoCapacity = 9999, kAtRoundabout = 5;
    const double volume = info.unVolume;
    const auto& node = static_cast<const TCUnsig&>(group.GetNode());
    if (node.mUnsigNodeType == CIRCLE_CONTROLLER_TYPE) {
        info.delayPerc = std::max(kAtRoundabout, group.UNS_Delay) * volume;
        info.mMOEStops = info.unVolume;
        info.unservedVehs = group.unservedShare * volume;
        return;
    }
    const TSApproach& approach = group.SLaneGroupSApproach();
    info.lacksDelay = !node.KnowsDelays();
    double stops = 0; // on a free street, where nobody stops twice
    for (int m = 1; m <= 6; ++m) {
        const TSLaneGroup* movement = approach.GetLG(m);
        const int assigned = group.mAssignedSharedVolumes[m];
        if (!movement || assigned <= 0) continue;
        stops += assigned * std::min(movement->UNS_Delay / 5, 1.0);
        info.unservedVehs += assigned * movement->unservedShare;
        if (movement->UNS_Delay >= kNoCapacity)
            info.lacksDelay = true;
        else
            info.delayPerc += assigned * movement->UNS_Delay;
    }
    if (group.mLGTotalVolume > 0) {
        for (double* sum : {&info.delayPerc, &info.unservedVehs, &stops})
            *sum *= volume / group.mLGTotalVolume;
    }
    switch (approach.mApproachUnsigType) {
    case UNSIGNAL_FREE:
        info.mMOEStops = Round(stops);
        info.lacksStops = !node.KnowsDelays();
        break;
    case UNSIGNAL_STOP: info.mMOEStops = info.unVolume; break;
    case UNSIGNAL_YIELD: info.mMOEStops = info.unVolume / 2; break;
    }
    info.lacksUnserved = info.lacksDelay;
}

} // namespace

void TSLaneGroup::UpdateMoeReportInfo(TMOEReportInfo& info, bool bDisconnect, bool bCalced) {
    info.ClearMOEReportInfo();
    info.unVolume = GetLGVolSpec(VOL_ADJ_GROWTH);
    if (info.unVolume != 0 && !Calculate([&] { FindReportMeasures(info, bDisconnect, bCalced); }))
        info.lacksDelay = true;
}

void TSLaneGroup::FindReportMeasures(TMOEReportInfo& info, bool bDisconnect, bool bCalced) {
    const int volume = info.unVolume;
    double capacity = 0;
    if (!Signal()) {
        UnsignalisedMeasures(*this, info);
    } else if (bDisconnect) {
        const HourTotals totals(*this,
                                sGetDelayopts{gdDoStops, gdDisconnect, gdAddOver} +
                                    (bCalced ? sGetDelayopts() : sGetDelayopts(gdNotCalced)));
        capacity = totals.capacity;
        info.delayPerc = totals.DelayOf(volume);
        info.Blockdelays = blockDelay;
        if (mLGTotalVolume > 0)
            info.mMOEStops = Round(volume * (totals.stops + totals.randomStops) / mLGTotalVolume);
        info.yellowCutoff = totals.flow > 0 ? MulDiv(totals.cutOff, volume, totals.flow) : 0;
    } else {
        info.lacksDelay = mLaneGroupDelay < 0;
        info.delayPerc = std::max(mLaneGroupDelay, 0);
        info.Blockdelays = blockDelay;
        info.mMOEStops = stops;
        info.yellowCutoff = vehsCutoff;
    }

    const TCNetwork& net = GetLaneGroupNet();
    int distance = 0;
    const int time = GetNode().GetTimeDistEx(mLaneGroupApproachId, distance, true);
    const double delay = info.Blockdelays + info.delayPerc;
    info.travelTime = static_cast<double>(volume) * time / 10 + delay;
    info.fuel =
        CalcFuelUsed(info.mMOEStops, volume, GetNode().GetSpeedEx(mLaneGroupApproachId, true),
                     net.mIsMetric, distance, delay / 3600);
    info.dist = static_cast<double>(volume) * distance;
    info.CO = info.fuel * (net.mIsMetric ? net.mEmissionsMetricCO : net.mEmissionsImperialCO);
    info.NOX = info.fuel * (net.mIsMetric ? net.mEmissionsMetricNOX : net.mEmissionsImperialNOX);
    info.VOC = info.fuel * (net.mIsMetric ? net.mEmissionsMetricVOC : net.mEmissionsImperialVOC);
    if (Signal() && mLGTotalVolume > 0)
        info.unservedVehs = std::max(
            0.0, volume * (mLGTotalVolume - (bCalced ? GetGrCap() : capacity)) / mLGTotalVolume);
}

// ---- names ----

std::string TSLaneGroup::GetMovementString(DirectionEnum aDirection) const {
    return MovementName(mLaneGroupApproachId, aDirection);
}

std::string TSLaneGroup::GetDirectionString() const {
    return TCalcNetwork::BuildLaneMovementStr(*this);
}
