#include "LaneVolumeBalance.h"
#include "SignalizedEngine.h"
#include <cmath>

void LaneVolumeBalance::Solve(float& shareL, float& shareR) {
    if (s.IntLaneGroupVolumeUseN[m.T] == "Yes") return SolveFromUserVolumes(shareL, shareR);
    if (!EveryMovementHasLanes()) return;
    WeighEquivalents();

    const float vL = s.IntVolumeN[m.L], vT = s.IntVolumeN[m.T], vR = s.IntVolumeN[m.R];
    const bool sharesL = lanes.sharedLeft > 0, sharesR = lanes.sharedRight > 0;
    const float count[Kinds] = {float(lanes.left), float(sharesL), float(lanes.through),
                                float(sharesR), float(lanes.right)};
    float flow[Kinds] = {0, sharesL ? startFlow : 0, 0, sharesR ? startFlow : 0, 0}; // veh/h/ln
    float leftsShared = 0, rightsShared = 0; // veh/h, in the shared lanes
    const auto perLane = [&](Kind kind, float volume) {
        return count[kind] >= 1 ? std::max(0.0f, volume / count[kind]) : 0;
    };
    bool takesPart[Kinds] = {sharesL, true, true, true, sharesR};

    for (int pass = 1; pass <= 20; ++pass) {
        const float before[] = {flow[SharedLeft], leftsShared, rightsShared, flow[SharedRight]};
        flow[Left] = perLane(Left, vL - leftsShared);
        flow[Right] = perLane(Right, vR - rightsShared);
        flow[Through] = perLane(Through, vT - (flow[SharedLeft] - leftsShared) -
                                             (flow[SharedRight] - rightsShared));
        shareL = Ratio(leftsShared, flow[SharedLeft]);
        shareR = Ratio(rightsShared, flow[SharedRight]);
        SetLaneSatFlows(shareL, shareR);

        if (pass > 2) {
            // A shared lane that only turns use is a turn lane; the turn's own lanes then have no
            // part in the balance.
            takesPart[Left] = shareL > 0 && shareL < 1 && takesPart[SharedLeft];
            takesPart[SharedLeft] = shareL < 1;
            takesPart[Right] = shareR > 0 && shareR < 1 && takesPart[SharedRight];
            takesPart[SharedRight] = shareR < 1;
        }
        float volume = 0, capacity = 0;
        for (int kind = 0; kind < Kinds; ++kind)
            if (takesPart[kind])
                volume += count[kind] * flow[kind], capacity += count[kind] * satFlow[kind];
        if (capacity > 0)
            for (const Kind kind : {Left, SharedLeft, SharedRight, Right})
                if (takesPart[kind]) flow[kind] = volume * satFlow[kind] / capacity;

        const auto turnsLeftOver = [&](Kind own, float turns) {
            return count[own] * flow[own] < turns ? turns - count[own] * flow[own] : 0;
        };
        if (sharesL) leftsShared = turnsLeftOver(Left, vL);
        if (sharesR) rightsShared = turnsLeftOver(Right, vR);
        flow[SharedLeft] =
            sharesL ? std::min(std::max(leftsShared, flow[SharedLeft]), vT + leftsShared) : 0;
        flow[SharedRight] =
            sharesR ? std::min(std::max(rightsShared, flow[SharedRight]), vT + rightsShared) : 0;

        const float after[] = {flow[SharedLeft], leftsShared, rightsShared, flow[SharedRight]};
        float change = 0;
        for (int i = 0; i < 4; ++i) change += (after[i] - before[i]) * (after[i] - before[i]);
        if (std::sqrt(change) < 0.001f) return;
    }
}

void LaneVolumeBalance::SolveFromUserVolumes(float& shareL, float& shareR) const {
    const auto share = [&](int turn, int ownLanes, float sharedLane) {
        const float own =
            s.IntLaneGroupVolumeN[turn][2] / (float(ownLanes) + 0.0001f) * float(ownLanes);
        return std::min(1.0f, Ratio(std::max(0.0f, s.IntVolumeN[turn] - own), sharedLane));
    };
    shareL = share(m.L, lanes.left, s.IntLaneGroupVolumeN[m.T][1]);
    shareR = share(m.R, lanes.right, s.IntLaneGroupVolumeN[m.T][3]);
}

bool LaneVolumeBalance::EveryMovementHasLanes() const {
    const auto stranded = [&](int movement, bool served) {
        return movement > 0 && s.IntVolumeN[movement] > 0 && !served;
    };
    return !stranded(m.L, lanes.left || lanes.sharedLeft) &&
           !stranded(m.T, lanes.through || lanes.sharedLeft || lanes.sharedRight) &&
           !stranded(m.R, lanes.right || lanes.sharedRight) &&
           (lanes.left || lanes.sharedLeft || lanes.through || lanes.sharedRight || lanes.right);
}

// Drivers choose lanes by what they see. In dense flow they cannot merge, and all equivalents count
// as 1.
void LaneVolumeBalance::WeighEquivalents() {
    const float volume = s.IntVolumeN[m.T] + s.IntVolumeN[m.L] + s.IntVolumeN[m.R];
    const int shared = int(lanes.sharedLeft > 0) + int(lanes.sharedRight > 0);
    startFlow = Ratio(volume, float(shared) + float(lanes.through));
    const float merge = s.CriticalMergeGap > 0 ? 3600 / s.CriticalMergeGap : 972.97296f;
    const float x = 2 * startFlow / merge - 1;
    const float weight = merge <= startFlow ? 0 : 1 - x * x;
    const auto weighed = [&](float equivalent) { return (equivalent - 1) * weight + 1; };

    const float pedBike = s.IntPedBikeSatFlowAdjN[m.R];
    equivalentL = weighed(s.LeftTurnEquivalency);
    equivalentR = weighed(s.RightTurnEquivalency / (pedBike > 0 ? pedBike : 1));
    equivalents.permitted = weighed(equivalents.permitted);
    blockedTime = std::max(0.0f, green.permitted - green.unblocked - green.beforeBlock);
    if (equivalents.blocked > 0) {
        equivalents.blocked = weighed(equivalents.blocked);
        return;
    }
    const float all = float(shared) + float(lanes.left) + float(lanes.through) + float(lanes.right);
    if (all == 2 && lanes.sharedLeft > 0) green.unblocked += weight * blockedTime;
    equivalents.blocked = 1;
    blockedTime = 0;
}

void LaneVolumeBalance::SetLaneSatFlows(float shareL, float shareR) {
    const float sL = s.IntSatFlowN[m.L], sT = s.IntSatFlowN[m.T], sR = s.IntSatFlowN[m.R];
    const float(&parkBus)[19] = s.IntParkBusSatFlowAdjN;
    const float(&laneUse)[19] = s.IntLaneUseFactorN;
    const float whole = green.protectedLefts + green.permitted;
    const bool sharesL = lanes.sharedLeft > 0, sharesR = lanes.sharedRight > 0;
    // Through lanes beside a shared permitted left turn lose flow to vehicles that change lanes.
    const float beside = sharesL ? Ratio(0.91f * green.permitted + green.protectedLefts, whole) : 1;

    satFlow[Left] = satFlow[SharedLeft] = satFlow[Through] = satFlow[SharedRight] = satFlow[Right] =
        0;
    if (lanes.left > 0)
        satFlow[Left] =
            Ratio((green.protectedLefts / equivalentL + green.unblocked / equivalents.permitted) *
                      sL * parkBus[m.L],
                  whole) *
            laneUse[m.L];
    if (sharesL && sT > 0 && whole > 0) {
        const double p = shareL;
        const double sneaking =
            p > 0 && p < 0.999 ? (1 - std::pow(p, double(sneakers))) * p / (1 - p) : p * sneakers;
        const double served =
            green.protectedLefts / ((equivalentL - 1) * p + 1) + green.beforeBlock +
            blockedTime / ((equivalents.blocked - 1) * p + 1) +
            green.unblocked / ((equivalents.permitted - 1) * p + 1) + sneaking * 3600 / sT;
        satFlow[SharedLeft] = float(served * sT * (lanes.left == 0 ? parkBus[m.L] : 1) / whole);
    }
    if (lanes.through > 0) satFlow[Through] = sT * parkBus[m.T] * beside * laneUse[m.T];
    if (sharesR)
        satFlow[SharedRight] =
            sT * (lanes.right == 0 ? parkBus[m.R] : 1) * beside / ((equivalentR - 1) * shareR + 1);
    if (lanes.right > 0) satFlow[Right] = sR * parkBus[m.R] / equivalentR * laneUse[m.R];
}
