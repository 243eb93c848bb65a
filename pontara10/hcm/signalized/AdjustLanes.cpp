#include "AdjustLanes.h"
#include <algorithm>

namespace {

constexpr double adjustmentFactor = 0.9, preferenceFactor = 0.67;

// A left turn takes 1.4 times as long as a through vehicle, a right turn 1.5 times.
constexpr double equivalentThruInLeftLane = 5.0 / 7, equivalentRightInLeftLane = 14.0 / 15;
constexpr double equivalentLeftInRightLane = 15.0 / 14, equivalentThruInRightLane = 2.0 / 3;

// What turning vehicles weigh against the others in the shared lane when it is decided whose lane
// it is.
double Claim(double turns) {
    return adjustmentFactor * preferenceFactor * turns;
}

double AtLeast0(double volume) {
    return std::max(volume, 0.0);
}

} // namespace

std::optional<SharedLaneCase> SelectAdjustmentCase(const ApproachSlots& slots, int k,
                                                   const ByTurn<int>& lanes) {
    using enum SharedLaneCase;
    const TCLaneGroup *left = slots.ColumnLeftLaneGroups[k], *thru = slots.ColumnThruLaneGroups[k],
                      *right = slots.ColumnRightLaneGroups[k];
    const bool leftLanes = lanes.left > 0, rightLanes = lanes.right > 0;
    if (IsCurrentMovementSharedWithNeighbor(thru, left) &&
        IsCurrentMovementSharedWithNeighbor(thru, right)) {
        if (leftLanes && rightLanes) {
            if (lanes.thru == 1) return Case1;
            if (lanes.thru >= 2) return Case4;
        } else if (lanes.thru == 1) {
            if (rightLanes) return Case2;
            if (leftLanes) return Case3;
        }
    }
    if (lanes.thru >= 1 && leftLanes && left->mIsSharedBySettings) return Case5;
    if (lanes.thru >= 1 && rightLanes && right->mIsSharedBySettings) return Case6;
    if (thru || !left || !right) return {};
    if (lanes.left >= 2) return rightLanes ? Case7 : Case8;
    if (rightLanes) return Case9;
    return leftLanes ? std::optional(Case10) : std::nullopt;
}

AdjustLanesAndVolume::AdjustLanesAndVolume(SharedLaneCase a_geometry,
                                           const SharedApproach& approach)
    : geometry(a_geometry), VL(approach.volumes.left), VT(approach.volumes.thru),
      VR(approach.volumes.right), NL(approach.lanes.left), NT(approach.lanes.thru),
      NR(approach.lanes.right), thruSharesLeft(approach.thruSharesLeft),
      thruSharesRight(approach.thruSharesRight) {}

// ---- who uses the shared lane ----

ByTurn<double> AdjustLanesAndVolume::SharedLaneVolumes() const {
    using enum SharedLaneCase;
    const auto meanLane = [this] { return (VL + VT + VR) / (NL + NT + NR); };
    switch (geometry) {
    case Case1: return GetSharedLaneLeftsAndRights();
    case Case2: return {VL, VT, AtLeast0(VR / NR - meanLane())};
    case Case3: return {AtLeast0(VL / NL - meanLane()), VT, VR};
    case Case4:
        return {VT / NT >= VL / NL ? 0 : VL / (2 * NL + 1), 0,
                VT / NT >= VR / NR ? 0 : VR / (2 * NR + 1)};
    case Case5: return SharedWithLeftLanes();
    case Case6: return SharedWithRightLanes();
    case Case7: return {AtLeast0(VL - meanLane() * (NL - 1)), 0, AtLeast0(VR - NR * meanLane())};
    case Case8: return {AtLeast0(meanLane() - VR), 0, VR};
    case Case9: return {VL, 0, AtLeast0(meanLane() - VL)};
    case Case10: break;
    }
    return {VL, 0, VR};
}

ByTurn<double> AdjustLanesAndVolume::GetSharedLaneLeftsAndRights() const {
    if (NL < 1 || NT < 1 || NR < 1) return {0, VT, 0};
    const double thruLane = VT / NT, leftLane = VL / NL, rightLane = VR / NR;
    if (thruLane > leftLane)
        return {0, VT, thruLane > rightLane ? 0 : AtLeast0((VR + VT) / (NR + NT) - VT)};
    if (thruLane > rightLane) return {AtLeast0((VL + VT) / (NL + NT) - thruLane), VT, 0};
    if (leftLane < rightLane) {
        const double lefts = (VL - NL * VT) / (2 * NL + 1);
        return {lefts, VT, (VR - NR * (VT + lefts)) / (NR + 1)};
    }
    const double rights = (VR - NR * VT) / (2 * NR + 1);
    return {(VL - NL * (VT + rights)) / (NL + 1), VT, rights};
}

ByTurn<double> AdjustLanesAndVolume::SharedWithLeftLanes() const {
    ByTurn<double> shared;
    if (!thruSharesRight) {
        shared.left = VL / NL - (VL + VT) / (NL + NT);
        shared.thru = NT == 1 ? VT : VT / NT - shared.left;
    } else if (NT == 1) {
        shared = {VL / NL - (VL + VT + VR) / (NL + NT + NR), VT, VR};
    } else {
        shared.left = VL / NL - (VL + VT + VR) / (NL + NT);
        shared.thru = VR / NT + VT - shared.left;
    }
    return {AtLeast0(shared.left), AtLeast0(shared.thru), AtLeast0(shared.right)};
}

// The same in the mirror
ByTurn<double> AdjustLanesAndVolume::SharedWithRightLanes() const {
    const SharedApproach mirrored{{VR, VT, VL}, {NR, NT, NL}, thruSharesRight, thruSharesLeft};
    const auto [rights, thru, lefts] =
        AdjustLanesAndVolume(SharedLaneCase::Case5, mirrored).SharedWithLeftLanes();
    return {lefts, thru, rights};
}

// ---- whose lane it becomes ----

AdjustLanesAndVolume::Estimate AdjustLanesAndVolume::BetweenTurnLanes(ByTurn<double> shared) const {
    const double UL = shared.left, UR = shared.right;
    const bool leftsPrevail = Claim(UL) > VT;
    if ((leftsPrevail ? UL : VT) < Claim(UR))
        return {{VL - UL, 0, UL * equivalentLeftInRightLane + VT * equivalentThruInRightLane + VR},
                {NL, 0, NR + 1}};
    if (leftsPrevail)
        return {{VT * equivalentThruInLeftLane + VL + UR * equivalentRightInLeftLane, 0, VR - UR},
                {NL + 1, 0, NR}};
    return {{VL - UL, UL * equivalentLeftInThruLane + VT + UR * equivalentRightInThruLane, VR - UR},
            {NL, NT, NR}};
}

AdjustLanesAndVolume::Estimate AdjustLanesAndVolume::OuterThruLanes(ByTurn<double> shared) const {
    const double UL = shared.left, UR = shared.right;
    const int inner = NT - 2;
    const double balance = inner > 0 ? inner * (VT + UL + UR) / (inner * inner + 2) : 0;
    const double thruOnLeft = inner > 0 ? balance / inner - UL : AtLeast0((VT + UR - UL) / 2);
    const double thruOnRight = inner > 0 ? balance / inner - UR : AtLeast0(VT - thruOnLeft);

    Estimate result{{VL - UL, inner * balance, VR - UR}, {NL, NT, NR}};
    if (Claim(UL) > thruOnLeft) {
        ++result.lanes.left;
        --result.lanes.thru;
        result.volumes.left = thruOnLeft * equivalentThruInLeftLane + VL;
    } else {
        result.volumes.thru += thruOnLeft + UL * equivalentLeftInThruLane;
    }
    if (Claim(UR) > thruOnRight) {
        ++result.lanes.right;
        --result.lanes.thru;
        result.volumes.right = thruOnRight * equivalentThruInRightLane + VR;
    } else {
        result.volumes.thru += thruOnRight + UR * equivalentRightInThruLane;
    }
    return result;
}

// A turn without a lane of its own needs a through lane to stand in, even an empty one.
AdjustLanesAndVolume::Estimate AdjustLanesAndVolume::BesideLeftLanes(ByTurn<double> shared) const {
    const auto [UL, UT, UR] = shared;
    if (UT + UR >= Claim(UL))
        return {{VL - UL, UL * equivalentLeftInThruLane + VT, VR}, {NL, NT, NR}};
    return {{UT * equivalentThruInLeftLane + VL + UR * equivalentRightInLeftLane, VT - UT, VR - UR},
            {NL + 1, NT == 1 && NR == 0 ? 1 : NT - 1, NR}};
}

AdjustLanesAndVolume::Estimate AdjustLanesAndVolume::BesideRightLanes(ByTurn<double> shared) const {
    const auto [UL, UT, UR] = shared;
    if (UT + UL >= Claim(UR))
        return {{VL, UR * equivalentRightInThruLane + VT, VR - UR}, {NL, NT, NR}};
    return {
        {VL - UL, VT - UT, UT * equivalentThruInRightLane + VR + UL * equivalentLeftInRightLane},
        {NL, NT == 1 && NL == 0 ? 1 : NT - 1, NR + 1}};
}

AdjustLanesAndVolume::Estimate AdjustLanesAndVolume::Estimated() const {
    using enum SharedLaneCase;
    const ByTurn<double> shared = SharedLaneVolumes();
    const double UL = shared.left, UR = shared.right;
    const ByTurn<double> asLeftLane{VL + UR * equivalentRightInLeftLane, 0, VR - UR};
    const ByTurn<double> asRightLane{VL - UL, 0, UL * equivalentLeftInRightLane + VR};
    switch (geometry) {
    case Case1: return BetweenTurnLanes(shared);
    case Case4: return OuterThruLanes(shared);
    case Case3:
    case Case5: return BesideLeftLanes(shared);
    case Case2:
    case Case6: return BesideRightLanes(shared);
    case Case7:
        return Claim(UR) > UL ? Estimate{asRightLane, {NL - 1, 0, NR + 1}}
                              : Estimate{asLeftLane, {NL, 0, NR}};
    case Case8:
        return VR < Claim(UL) ? Estimate{asLeftLane, {NL, 0, 1}}
                              : Estimate{asRightLane, {NL - 1, 0, 1}};
    case Case9:
        return VL < Claim(UR) ? Estimate{asRightLane, {1, 0, NR + 1}}
                              : Estimate{asLeftLane, {1, 0, NR}};
    case Case10: break;
    }
    return {{VL, 1, VR}, {0, 1, 0}};
}

AdjustedApproach AdjustLanesAndVolume::execute() const {
    const auto [volumes, lanes] = Estimated();
    return {{Round(AtLeast0(volumes.left)), Round(AtLeast0(volumes.thru)),
             Round(AtLeast0(volumes.right))},
            lanes};
}
