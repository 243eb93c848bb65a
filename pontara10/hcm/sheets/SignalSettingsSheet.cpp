#include "SignalSettingsSheet.h"
#include "CommonRows.h"
#include "HcmNodeRows.h"
#include "HcmSignalAnalysis.h"
#include "PonNodeSUnit.h"
#include "SignalMovement.h"
#include "SignalMovementRows.h"
#include "SignalNodeSheet.h"
#include "TimingRules.h"

namespace {

// In a work zone all lanes are open until the user says otherwise.
void OpenLanesFollow(TCNode& node) {
    ForEachLaneGroup(node, [](TCLaneGroup& group) {
        SIM_Overridable& open = group.mHCM6thNumberOfLanesOpenDuringWorkZone;
        if (group.LaneGroupApproach().mHCM6thWorkZonePresentOnIntersectionApproach &&
            !IsOverridden(open))
            open = OverridableRaw(group.mLaneGroupLanesNumber);
    });
}

} // namespace

void UpdateShowCaptions(IMainWindow& main, TSSignal& signal, const SignalValues& results) {
    const PlanWarnings warnings = WarningsOf(signal);
    main.DoShowcapMin(AnyVolumeAboveCapacity(results), warnings.minimum, warnings.conflict);
}

std::string AnalyseForSheet(const std::string& refusalInFront,
                            const std::function<std::string(bool asksUser)>& analyse) {
    const auto refusal = [&analyse](bool asksUser) -> std::string {
        try {
            return analyse(asksUser);
        } catch (const std::exception& failure) { return failure.what(); }
    };
    if (!refusalInFront.empty() && refusal(false) == refusalInFront) return refusalInFront;
    return refusal(true);
}

template <class E>
SignalSettingsSheet<E>::SignalSettingsSheet(IMainWindow& main)
    : HcmSheet<E, SignalGridSheet>(main, ClassIn<E>("Form"), TitleIn<E>("SETTINGS"),
                                   new SignalNodeSheet<E>(main)) {
    this->AddModeTabs(SignalModes(E::is6th), SignalModes(E::is6th).front().kind);
}

template <class E> std::string SignalSettingsSheet<E>::Analyse(TCNode& node) {
    if (E::is6th) OpenLanesFollow(node);
    TSSignal& signal = *AsSignal(&node);
    refusalInFront = AnalyseForSheet(refusalInFront, [&signal](bool asksUser) {
        std::string refusal;
        HcmSignalAnalysis<E>::PerformComputation(&signal, asksUser, refusal);
        return refusal;
    });
    if (!refusalInFront.empty())
        SignalResults<E>::Install(signal, nullptr); // nothing former is shown
    return refusalInFront;
}

template <class E> SheetRows SignalSettingsSheet<E>::Rows() const {
    return Joined(
        {{rows::Lanes(), rows::TrafficVolume(), rows::FutureVolume()}, SignalMovementRows<E>()});
}

template <class E> void SignalSettingsSheet<E>::Filled() {
    SignalGridSheet::Filled();
    if (!this->mRefusal.empty()) return;
    TSSignal& signal = *AsSignal(this->Node());
    UpdateShowCaptions(this->Main, signal, SignalResults<E>::Of(signal));
}

template <class E> bool SignalSettingsSheet<E>::AllowsEdit(int row) {
    constexpr int kVolumeRow = 2;
    if (!IsLocked(*this->Node())) return true;
    AddToActivityLog(E::shortName, kTimingsLocked);
    return row <= kVolumeRow;
}

template class SignalSettingsSheet<Hcm2010>;
template class SignalSettingsSheet<Hcm6th>;
