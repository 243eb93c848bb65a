#include "StreetEntries.h"
#include "PonApproachUnit.h"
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

// Older files hold what was entered for a street at its end alone, also behind a driveway. It looks
// like an entry for this last part, but fits the map better for the whole.
bool IsForWholeStreet(SIM_Overridable entered, SIM_Overridable drawnBefore,
                      SIM_Overridable drawnPart) {
    if (!IsOverridden(entered) || IsOverridden(drawnBefore) || IsOverridden(drawnPart))
        return false;
    const int64_t part = OverridableValue(drawnPart), whole = part + OverridableValue(drawnBefore);
    return int64_t{2} * OverridableValue(entered) > part + whole;
}

// Makes the second of two parts the whole street. Its length on the map is that of the way back.
void AddUp(SIM_Overridable first, SIM_Overridable& second, SIM_Overridable wayBack) {
    if (!IsOverridden(first) && !IsOverridden(second)) return;
    if (!IsForWholeStreet(second, first, wayBack))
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
        AddUp(a.toMiddle.*entry, b.toEnd.*entry, b.toMiddle.*entry);
        AddUp(b.toMiddle.*entry, a.toEnd.*entry, a.toMiddle.*entry);
    }
}
