#include "StreetEntries.h"
#include "PonApproachUnit.h"
#include <algorithm>

namespace {

using Entry = SIM_Overridable ApproachBlock::*;
constexpr Entry kOfWholeStreets[] = {&ApproachBlock::mInputApproachLinkDistance,
                                     &ApproachBlock::FTravelTime};

// Within a step to undo that joins several streets, nothing has been calculated since the last one.
void CalculateWhatIsNotEntered(TCApproach& part) {
    if (!IsOverridden(part.mInputApproachLinkDistance))
        part.mInputApproachLinkDistance = OverridableRaw(part.FindLinkDistanceBetweenNodes());
    if (!IsOverridden(part.FTravelTime)) part.FTravelTime = OverridableRaw(part.CalcTravelTime());
}

// Older files hold what was entered for a street at its end alone, also behind a driveway. It looks
// like an entry for this last part, but fits the map better for the whole.
bool IsForWholeStreet(Entry entry, const TCApproach& first, const TCApproach& last,
                      const TCApproach& wayBack) {
    if (!IsOverridden(last.*entry) || IsOverridden(first.*entry) || IsOverridden(wayBack.*entry))
        return false;
    double entered = OverridableValue(last.*entry);
    if (entry == &ApproachBlock::FTravelTime) // as far as one drives in this time
        entered *= last.SpeedInTenthsPerSecond() / 100.0;
    const double part = last.FindLinkDistanceBetweenNodes(),
                 whole = part + first.FindLinkDistanceBetweenNodes();
    return entered * entered > part * whole; // half is as far off as double
}

void AddTo(SIM_Overridable& entered, SIM_Overridable more) {
    entered = MakeOverridden(AddChk(OverridableValue(entered), OverridableValue(more)));
}

// Makes the last of two parts the whole street. The way back tells whether somebody has entered
// something for this part alone.
void AddUp(Entry entry, const TCApproach& first, TCApproach& last, const TCApproach& wayBack) {
    if (!IsOverridden(first.*entry) && !IsOverridden(last.*entry)) return;
    if (!IsForWholeStreet(entry, first, last, wayBack)) AddTo(last.*entry, first.*entry);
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
        AddUp(entry, a.toMiddle, b.toEnd, b.toMiddle);
        AddUp(entry, b.toMiddle, a.toEnd, a.toMiddle);
    }
}

void KeepEntriesOfBoth(const TCApproach& outer, TCApproach& inner) {
    for (const auto entry : kOfWholeStreets)
        if (IsOverridden(outer.*entry) && IsOverridden(inner.*entry))
            AddTo(inner.*entry, outer.*entry);
}
