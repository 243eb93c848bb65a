#include "PonInpFlowUnit.h"
#include "PonApproachIds.h"
#include "PonNodeSUnit.h"
#include "PonProbabilityUnit.h"
#include "Wrapping.h"
#include <algorithm>
#include <cmath>
#include <optional>

namespace {

constexpr int kWhole = 10000, kTooSmall = 100; // shares

} // namespace

TSLaneGroup* TInpFlow::GetLGInp(int n) const {
    const TCNode* node = net->NetNode(mNodeIds[n]);
    return node ? SLaneGroup(*node, Dirs[n], LGs[n]) : nullptr;
}

// ---- the search upstream ----

// One link of the search: the share of the arrivals that comes along it, and the time from its
// downstream end.
struct TInpFlow::Trace {
    int filter;
    TCApproach* approach;
    int movement; // 0 for the whole approach
    int share, time;
    bool singleMovement; // the movement alone, not all that its lane group carries
};

void TInpFlow::FindInputs(TCNetwork& a_net, int cycFilter, TCApproach& app, int lg) {
    net = &a_net;
    nUsed = 0;
    CollectInputs({cycFilter, &app, lg, kWhole, 0, false}, 0);
}

void TInpFlow::AddInput(const TCLaneGroup& group, int movement, int time, int share) {
    if (share <= kTooSmall || nUsed > kMaxInputs) return AddUntracedShare(share);
    mNodeIds[nUsed] = group.mLaneGroupNodeId;
    Dirs[nUsed] = group.mLaneGroupApproachId;
    LGs[nUsed] = group.mLaneGroupDirection;
    movements[nUsed] = static_cast<DirectionEnum>(movement);
    perc10000[nUsed] = share;
    tDelay[nUsed] = time;
    ++nUsed;
}

namespace {

// How much of a lane group's volume comes from each leg upstream, where the user has weighted the
// link.
class WeightedOrigins {
public:
    WeightedOrigins(const TCApproach& a_approach, int a_movement, bool single)
        : approach(a_approach), group(*a_approach.GetLaneGroup(a_movement)),
          singleMovement(single) {}

    int Volume() const { return singleMovement ? group.mPHFAdjustedVol : group.mLGTotalVolume; }
    int From(int leg) const {
        if (singleMovement) return group.fromVol[leg];
        int volume = 0;
        for (int m = 1; m <= 6; ++m)
            if (const TCLaneGroup* part = approach.GetLaneGroup(m);
                part && group.mAssignedSharedVolumes[m] > 0)
                volume += MulDiv(part->fromVol[leg], group.mAssignedSharedVolumes[m],
                                 part->mPHFAdjustedVol);
        return volume;
    }

private:
    const TCApproach& approach;
    const TCLaneGroup& group;
    const bool singleMovement;
};

struct LinkVolumes {
    // midBlock begins along the link, entering comes from the intersection before it
    int all, midBlock, entering;
};

LinkVolumes VolumesOnLink(const TCApproach& approach, int movement,
                          const std::optional<WeightedOrigins>& weighted) {
    if (weighted) {
        int fromAll = 0; // more than the volume where the counts contradict the weights
        for (int leg = 1; leg <= 9; ++leg) fromAll += weighted->From(leg);
        const int all = std::max({weighted->Volume(), fromAll, 1}),
                  midBlock = weighted->From(kPedApproach);
        return {all, midBlock, std::max(all - midBlock, 1)};
    }
    const int all = movement == 0 ? approach.LinkVol() : approach.ApproachExitVolume(true);
    const int entering = approach.ApproachEntryVolume(true);
    return {all, std::max(all - entering, MulDiv(all, approach.PercMidBlock, 100)), entering};
}

// Whether platoons of this plan can be followed into signals that are coordinated as the filter
// says.
bool PassesFilter(const TCTimePlan& plan, int filter) {
    if (filter < 0) return plan.mTimePlanNodesIds[1] == -filter;
    return filter == 0 ||
           (!plan.TimePlanControlTypeIsActuated() && CyclesCompatible(plan.mTimePlanCycle, filter));
}

} // namespace

void TInpFlow::CollectInputs(const Trace& trace, int depth) {
    constexpr int kMostLinks = 10; // as far as a street is followed to its next signal
    if (depth >= kMostLinks || nUsed > kMaxInputs || trace.share <= kTooSmall)
        return AddUntracedShare(trace.share);
    const TCApproach& approach = *trace.approach;
    const TCNode& node = approach.Node();
    int share = trace.share;
    if (nUsed == 0) {
        perc10000[0] = 0;
        nUsed = 1;
        share = kWhole;
    }

    int entry = 0;
    const TCNode* upstream =
        net->NetNode(node.FindNextIntersection(approach.mApproachId, entry, true));
    if (!upstream) return AddUntracedShare(share);
    int distance = 0;
    const int time = trace.time + node.GetTimeDistEx(approach.mApproachId, distance, true);
    if (!upstream->IsIntersection()) return AddUntracedShare(share);

    // What begins along the link arrives at any time.
    std::optional<WeightedOrigins> weighted;
    if (trace.movement != 0 && approach.bLinkWeights && approach.GetLaneGroup(trace.movement))
        weighted.emplace(approach, trace.movement, trace.singleMovement);
    const auto [volume, midBlock, entering] = VolumesOnLink(approach, trace.movement, weighted);
    if (midBlock > 0) {
        const int untraced = MulDiv(share, midBlock, volume);
        AddUntracedShare(untraced);
        share -= untraced;
    }
    if (share <= 0 || (volume == 0 && node.IsIntersection())) return AddUntracedShare(share);
    if (const TCTimePlan* plan = upstream->Plan(); plan && !PassesFilter(*plan, trace.filter))
        return AddUntracedShare(share);

    int found = 0;
    ForEachLaneGroup(*upstream, [&](TSLaneGroup& source) {
        if (source.LaneGroupApproach().mAppSourceNodeId <= 0 ||
            source.mDestinationApproachId != entry || source.mPHFAdjustedVol == 0)
            return;
        const int leg = source.mLaneGroupApproachId, movement = source.mLaneGroupDirection;
        const int part =
            MulDiv(share, weighted ? weighted->From(leg) : source.mPHFAdjustedVol, entering);
        found += part;
        if (upstream->IsUnsig()) {
            if (source.LaneGroupApproach().mApproachUnsigType != UNSIGNAL_FREE)
                AddUntracedShare(part);
            else
                CollectInputs(
                    {trace.filter, &source.LaneGroupApproach(), movement, part, time, true},
                    depth + 1);
        } else if (source.mAssignedSharedVolumes[movement] == source.mPHFAdjustedVol) {
            AddInput(source, movement, time, part);
        } else {
            ForEachLaneGroup(source.SLaneGroupSApproach(), [&](const TSLaneGroup& carrier) {
                if (const int carried = carrier.mAssignedSharedVolumes[movement]; carried > 0)
                    AddInput(carrier, movement, time,
                             MulDiv(carried, part, source.mPHFAdjustedVol));
            });
        }
    });
    // weights may leave a movement without origins
    if (weighted && found < share) AddUntracedShare(share - found);
}

// ---- arrivals ----

int ScenarioVolume(int volume, int s, int cycle10) {
    return s == SIM_50_TH_PERCENTILE ? volume : PercentileVolume(volume, PercentileOf(s), cycle10);
}

namespace {

void AddEvenly(TFlowPattern& arrivals, int rate) {
    arrivals.AddFlowToTimeSegment(0, arrivals.mFlowCycle, rate);
}

// Rates that add up to volume x share on average, out of a profile with the given average.
void Scale(TFlowPattern& profile, int volume, int share, int average) {
    profile.LongMulDivFlowPattern(MulChk(volume, share), MulChk(average, kWhole));
}

} // namespace

void TInpFlow::GetArrivalFlow(int vol, int s, int cyc10, TFlowPattern& arrv, bool doubleAllowed,
                              bool adjVol, int pass) const {
    if (adjVol) vol = ScenarioVolume(vol, s, cyc10);
    if (doubleAllowed && IsDouble(cyc10, s, pass)) cyc10 *= 2;
    arrv.ClearFlowPattern(cyc10);
    if (perc10000[0] > 0) AddEvenly(arrv, MulDiv(vol, perc10000[0], kWhole));
    for (int i = 1; i < nUsed; ++i) {
        const TSLaneGroup* source = GetLGInp(i);
        TFlowPattern platoons;
        if (source) platoons = source->depFlows[s][pass];
        platoons.OffsetFlowPattern(tDelay[i]);
        if (2 * platoons.mFlowCycle == arrv.mFlowCycle) platoons.DoubleCyc();
        const int average = platoons.mFlowCycle == 0 ? 0 : platoons.FindAvarageFlowRate();
        if (platoons.mFlowCycle == arrv.mFlowCycle && average > 0) {
            Scale(platoons, vol, perc10000[i], average);
            arrv.AddFlowPattern(platoons);
        } else {
            AddEvenly(arrv, MulDiv(vol, perc10000[i], kWhole));
        }
    }
}

void TInpFlow::GetArrivalSats(int vol, int s, int cyc10, TFlowPattern& arrv, int /*pass*/) const {
    if (cyc10 == 0) {
        TGreenFlowPattern first; // has a cycle of its own
        if (const TSLaneGroup* source = nUsed > 1 ? GetLGInp(1) : nullptr)
            source->MakeGreenArrayAct(first, s, MAX_RECALL);
        cyc10 = first.mFlowCycle;
    }
    vol = ScenarioVolume(vol, s, cyc10);
    arrv.ClearFlowPattern(cyc10);
    if (perc10000[0] > 0) AddEvenly(arrv, kDensestArrivals * MulDiv(vol, perc10000[0], kWhole));
    bool doubled = false;
    for (int i = 1; i < nUsed; ++i) {
        const TSLaneGroup* source = GetLGInp(i);
        if (!source) continue;
        TGreenFlowPattern greens;
        source->MakeGreenArrayAct(greens, s, NO_RECALL);
        if (const int average = greens.FindAvarageFlowRate(),
            most = kDensestArrivals * source->mLGTotalVolume;
            average > most)
            greens.MulDivFlowPattern(most, average);
        greens.OffsetFlowPattern(tDelay[i]);
        if (2 * greens.mFlowCycle == arrv.mFlowCycle) {
            greens.DoubleCyc();
        } else if (greens.mFlowCycle == 2 * arrv.mFlowCycle && !doubled) {
            arrv.DoubleCyc();
            doubled = true;
        }
        const int sourceVolume = PercentileVolume(source->mLGTotalVolume, PercentileOf(s), cyc10);
        if (greens.mFlowCycle == arrv.mFlowCycle) {
            Scale(greens, vol, perc10000[i], sourceVolume == 0 ? 1 : sourceVolume);
            arrv.AddFlowPattern(greens);
        } else {
            AddEvenly(arrv, kDensestArrivals * MulDiv(vol, perc10000[i], kWhole));
        }
    }
}

// ---- questions ----

void TInpFlow::FilterInputs(TCNetwork& a_net, int upCycle10, bool upActuated, int s) {
    int kept = 0;
    for (int i = 1; i < nUsed; ++i) {
        const TCNode* node = a_net.NetNode(mNodeIds[i]);
        const auto* plan = node ? static_cast<const TSTimePlan*>(node->Plan()) : nullptr;
        if (!plan || plan->TimePlanControlTypeIsActuated() != upActuated ||
            !CyclesCompatible(plan->actCycles[s], upCycle10)) {
            AddUntracedShare(perc10000[i]);
            continue;
        }
        ++kept;
        LGs[kept] = LGs[i];
        movements[kept] = movements[i];
        mNodeIds[kept] = mNodeIds[i];
        Dirs[kept] = Dirs[i];
        tDelay[kept] = tDelay[i];
        perc10000[kept] = perc10000[i];
    }
    nUsed = 1 + kept;
}

TCNode* TInpFlow::FindMax(TCNetwork& a_net, bool& upActuated) const {
    int largest = 0, share = 0;
    for (int i = 1; i < nUsed; ++i)
        if (perc10000[i] > share) {
            largest = i;
            share = perc10000[i];
        }
    TCNode* node = largest > 0 ? a_net.NetNode(mNodeIds[largest]) : nullptr;
    if (node && node->Plan()) upActuated = node->Plan()->TimePlanControlTypeIsActuated();
    return node;
}

double TInpFlow::FindHCMI() const {
    double saturation = 0;
    for (int i = 1; i < nUsed; ++i) {
        const TSLaneGroup* source = GetLGInp(i);
        if (!source || source->mLGTotalVolume <= 0) continue;
        if (const int capacity = source->GetGrCap(); capacity > 0)
            saturation +=
                static_cast<double>(perc10000[i]) / kWhole * source->mLGTotalVolume / capacity;
    }
    return saturation >= 1 ? 0.09 : 1 - 0.91 * std::pow(saturation, 2.68);
}

bool TInpFlow::IsDouble(int cyc10, int s, int pass) const {
    for (int i = 1; i < nUsed; ++i)
        if (const TSLaneGroup* source = GetLGInp(i);
            source && source->depFlows[s][pass].mFlowCycle == 2 * cyc10)
            return true;
    return false;
}

int TInpFlow::GetArriveVer(int s, int pass, bool& changed) const {
    int version = 0;
    changed = false;
    for (int i = 1; i < nUsed; ++i)
        if (const TSLaneGroup* source = GetLGInp(i)) {
            version += source->depFlowsVer[s][pass];
            changed = changed || source->bDepartsChanged[s][pass];
        }
    return version;
}
