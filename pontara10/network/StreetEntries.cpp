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

void AddUpEntries(TCApproach& first, TCApproach& second) {
    for (TCApproach* part : {&first, &second}) CalculateWhatIsNotEntered(*part);
    for (const auto entry : kOfWholeStreets)
        if (IsOverridden(first.*entry) || IsOverridden(second.*entry))
            second.*entry = MakeOverridden(
                AddChk(OverridableValue(first.*entry), OverridableValue(second.*entry)));
}
