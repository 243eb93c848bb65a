#pragma once
#include "EnumSet.h"

namespace quillon {

// The numbers are in history files.
enum eVehFlags : uint8_t {
    VF_LEFT_SIG,
    VF_RIGHT_SIG,
    VF_WAIT_SNEAK, // a permitted left turn waits inside the node for the end of the green
    VF_APPROVED_0, // the island's way that it is on
    VF_APPROVED_1,
    VF_APPROVED_2,
    VF_APPROVED_3,
    VF_COND_APPROVED_0, // was approved, and somebody now crosses its path: goes on, ready to stop
    VF_COND_APPROVED_1,
    VF_COND_APPROVED_2,
    VF_COND_APPROVED_3,
    VF_LN_QUEUE,
    VF_MERGE_LEFT,
    VF_MERGE_RIGHT,
    VF_LC_MAND,  // the change that it wants is mandatory
    VF_LC_ANTIC, // ... is for the sake of its route
    VF_LANE_CALCED,
    VF_BREAK,
    VF_WAITS_FOR_STREET = 19, // the street beyond the node is full
    VF_21,
    VF_22,
    VF_23,
    VF_24,
    VF_25,
};

constexpr int kApprovalSteps = 3; // nodes ahead that can approve a vehicle

// What a vehicle shows and wants, and what the nodes at the ends of its route's steps 0 to 3 allow.
struct sVehFlags : EnumSet<eVehFlags> {
    using EnumSet::EnumSet;
    constexpr sVehFlags(EnumSet flags) : EnumSet(flags) {}

    constexpr bool IsApproved(int step) const { return HasStep(VF_APPROVED_0, step); }
    constexpr bool IsCondApproved(int step) const { return HasStep(VF_COND_APPROVED_0, step); }
    constexpr void Approve(int step) {
        *this += At(VF_APPROVED_0, step);
        *this -= At(VF_COND_APPROVED_0, step);
    }
    constexpr void CondApprove(int step) {
        *this -= From(VF_APPROVED_0, step) + From(VF_COND_APPROVED_0, step);
        *this += At(VF_COND_APPROVED_0, step);
    }
    constexpr void UnCondApprove(int step) { *this -= At(VF_COND_APPROVED_0, step); }
    // that step or a later one
    constexpr bool IsApprovedFrom(int step) const { return HasAny(From(VF_APPROVED_0, step)); }
    constexpr void UnApproveFrom(int step) { *this -= From(VF_APPROVED_0, step); }

    // Of the lane change that it wants: -1 left, 1 right, 0 none
    constexpr int WishedSide() const { return Has(VF_MERGE_LEFT) ? -1 : Has(VF_MERGE_RIGHT); }

private:
    static constexpr eVehFlags At(eVehFlags ofStep0, int step) {
        return static_cast<eVehFlags>(ofStep0 + step);
    }
    static constexpr EnumSet From(eVehFlags ofStep0, int step) {
        return FromBits((0xFu << step & 0xFu) << ofStep0);
    }
    constexpr bool HasStep(eVehFlags ofStep0, int step) const {
        return step <= kApprovalSteps && Has(At(ofStep0, step));
    }
};

} // namespace quillon
