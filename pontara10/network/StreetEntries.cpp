#include "StreetEntries.h"
#include "PonNodeUnit.h"
#include "Wrapping.h"
#include <algorithm>

namespace {

constexpr SIM_Overridable ApproachBlock::*kOfWholeStreets[] = {
    &ApproachBlock::mInputApproachLinkDistance, &ApproachBlock::FTravelTime};

// Within a step to undo that joins several streets, nothing has been calculated since the last one.
void CalculateWhatIsNotEntered(TCApproach& part) {
    if (!IsOverridden(part.mInputApproachLinkDistance))
        part.mInputApproachLinkDistance = OverridableRaw(part.FindLinkDistanceBetweenNodes());
    if (!IsOverridden(part.FTravelTime)) part.FTravelTime = OverridableRaw(part.CalcTravelTime());
}

// In files from before nodes divided an entry, all of it stands at the ends of the street, and
// nothing in its middle. Where somebody entered only the one part, it looks the same: that is told
// by the map, on which an entry for the whole street is nearer to its length than to half of it.
bool IsForWholeStreet(SIM_Overridable ApproachBlock::*entry, const StreetPart& a,
                      const StreetPart& b) {
    const SIM_Overridable drawnA = a.toMiddle.*entry, drawnB = b.toMiddle.*entry;
    if (a.toMiddle.Node().mDividesEntries || IsOverridden(drawnA) || IsOverridden(drawnB))
        return false;
    const int whole = OverridableValue(drawnA) + OverridableValue(drawnB);
    const auto isNearerToHalf = [whole](SIM_Overridable entered) {
        return IsOverridden(entered) && OverridableValue(entered) <= whole * 3L / 4;
    };
    return !isNearerToHalf(a.toEnd.*entry) && !isNearerToHalf(b.toEnd.*entry);
}

void AddUp(SIM_Overridable first, SIM_Overridable& second) {
    if (IsOverridden(first) || IsOverridden(second))
        second = MakeOverridden(AddChk(OverridableValue(first), OverridableValue(second)));
}

} // namespace

void DivideEntries(std::span<TCApproach* const> parts) {
    TCApproach& last = *parts.back();
    int whole = 0;
    for (const TCApproach* part : parts)
        whole = AddChk(whole, part->FindLinkDistanceBetweenNodes());
    if (whole <= 0) return;
    for (const auto entry : kOfWholeStreets) {
        if (!IsOverridden(last.*entry)) continue;
        const int entered = OverridableValue(last.*entry);
        int rest = entered;
        for (TCApproach* part : parts.first(parts.size() - 1)) {
            const int share = MulDiv(entered, part->FindLinkDistanceBetweenNodes(), whole);
            if (!IsOverridden(part->*entry)) part->*entry = MakeOverridden(share);
            rest -= share;
        }
        last.*entry = MakeOverridden(std::max(rest, 0));
    }
}

void JoinEntries(const StreetPart& a, const StreetPart& b) {
    for (TCApproach* leg : {&a.toMiddle, &a.toEnd, &b.toMiddle, &b.toEnd})
        CalculateWhatIsNotEntered(*leg);
    for (const auto entry : kOfWholeStreets) {
        if (IsForWholeStreet(entry, a, b)) continue;
        AddUp(a.toMiddle.*entry, b.toEnd.*entry);
        AddUp(b.toMiddle.*entry, a.toEnd.*entry);
    }
}
