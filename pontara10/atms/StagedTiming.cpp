#include "StagedTiming.h"
#include "NumberTexts.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"

namespace {

using Staging = TATMSStaging;
constexpr double kLongestTime = 999; // seconds

// The times of a phase, in the order in which they are set.
struct StagedTime {
    ePhItem item;
    const char* caption;
    int decimals;
    double (*of)(const Staging&, int phase);
};
template <auto field> double Of(const Staging& staging, int phase) {
    return (staging.*field)[phase];
}
constexpr StagedTime kTimes[] = {
    {itMinGreen, "Minimum Initial", 0, Of<&Staging::Phase_Times_And_Options_Min_Grn>},
    {ityellowTime, "Yellow Time", 1, Of<&Staging::Phase_Times_And_Options_Yel_Clr>},
    {itAllRedTime, "All-Red Time", 1, Of<&Staging::Phase_Times_And_Options_Red_Clr>},
    {itMaxExt10, "Vehicle Extension", 1, Of<&Staging::Phase_Times_And_Options_Gap_Ext>},
    {itMinExt10, "Minimum Gap", 1, Of<&Staging::Phase_Times_And_Options_Gap_Reduce_Min_Gap>},
    {itTimeBeforeReduce, "Time Before Reduce", 0,
     Of<&Staging::Phase_Times_And_Options_Gap_Reduce_Time_B4>},
    {itTimeToReduce, "Time To Reduce", 0, Of<&Staging::Phase_Times_And_Options_Gap_Reduce_Time_To>},
    {itWalkTime, "Walk time", 0, Of<&Staging::Phase_Times_And_Options_Walk>},
    {itDontWalkTime, "Flash Don't Walk", 0, Of<&Staging::Phase_Times_And_Options_Ped_Clr>}};

std::vector<int> PlacedPhases(const Staging& staging) {
    std::vector<int> placed;
    for (const auto& barrier : staging.PontaraRingAndBarrier)
        for (const auto& ring : barrier)
            std::ranges::copy_if(ring, std::back_inserter(placed),
                                 [](int phase) { return phase != 0; });
    std::ranges::sort(placed);
    return placed;
}

// ---- checks ----

std::string WhatIsMissing(const Staging& staging) {
    struct Needed {
        const char* label;
        double (*of)(const Staging&, int phase);
        double missing = 0;
    };
    constexpr Needed kNeeded[] = {
        {"Min Green", Of<&Staging::Phase_Times_And_Options_Min_Grn>},
        {"Max 1", Of<&Staging::Phase_Times_And_Options_Max_Grn>},
        {"Yellow Clearance", Of<&Staging::Phase_Times_And_Options_Yel_Clr>},
        {"Red Clearance", Of<&Staging::Phase_Times_And_Options_Red_Clr>, kNotStaged},
        {"Gap Extension", Of<&Staging::Phase_Times_And_Options_Gap_Ext>}};
    const std::vector<int> enabled = staging.EnabledPhases();
    if (enabled.empty()) return "The selected file is incomplete. No enabled phases.";
    std::string missing;
    for (const Needed& time : kNeeded)
        if (std::ranges::any_of(enabled,
                                [&](int phase) { return time.of(staging, phase) == time.missing; }))
            missing += (missing.empty() ? " Missing " : " ,") + std::string(time.label);
    if (!missing.empty()) missing += ".";
    if (!std::ranges::includes(PlacedPhases(staging), enabled))
        missing += " Missing enabled phases from Ring and Barrier structure.";
    return missing.empty() ? "" : "The selected file is incomplete." + missing;
}

std::string WhatIsImpossible(const Staging& staging) {
    const std::vector<int> placed = PlacedPhases(staging);
    if (!placed.empty() && (placed.front() < 1 || placed.back() > kMaxPhaseId ||
                            std::ranges::adjacent_find(placed) != placed.end()))
        return "The Ring and Barrier structure names a phase that does not exist, or one phase "
               "twice.";
    const int reference = staging.Pattern_Tran_CoorPhs_Off_Ref;
    if (staging.IsCoordinated() && reference != Staging::orFirstGreen &&
        reference != Staging::orYellow)
        return "Unknown Reference To from controller database: " + IntToAnsiStr(reference);

    const auto within = [](double value, double most = kLongestTime) {
        return value >= 0 && value <= most;
    };
    bool possible = within(staging.Patterns_Cycle) && within(staging.Patterns_Offset) &&
                    within(staging.Patterns_Number, UINT8_MAX) &&
                    within(staging.Patterns_Split, UINT8_MAX);
    double allSplits = 0;
    for (const int phase : staging.EnabledPhases()) {
        for (const StagedTime& time : kTimes) possible &= within(time.of(staging, phase));
        possible &= within(staging.StagedGreen(phase)) && within(staging.StagedSplit(phase));
        possible &= !staging.IsCoordinated() || staging.StagedSplit(phase) > 0;
        allSplits += staging.StagedGreen(phase);
    }
    return possible && allSplits <= 2 * kLongestTime
               ? ""
               : "The selected file holds a time or a number that no controller can have.";
}

void ComparePhases(const Staging& staging, const TCTimePlan& plan, IntegrationResults& results) {
    std::string onlyHere, onlyThere;
    for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
        const bool here = plan.GetCPhaseObject(phase),
                   there = staging.Phase_Times_And_Options_Enable_P[phase] == 1;
        if (here != there) (here ? onlyHere : onlyThere) += " " + IntToAnsiStr(phase);
    }
    if (onlyHere.empty() && onlyThere.empty()) return;
    results.push_back({"The assigned phase numbers for the selected intersection must match the "
                       "enabled phases in the Tellura timing plan."});
    if (!onlyHere.empty())
        results.push_back({"Pontara phases not in Controller: " + onlyHere.substr(1), irmDetail});
    if (!onlyThere.empty())
        results.push_back({"Controller phases not in Pontara: " + onlyThere.substr(1), irmDetail});
}

bool HasSameOverlaps(const Staging& staging, const TCNode& node) {
    std::set<std::multiset<int>> here, there;
    for (const std::vector<int>& phases : OverlapsOf(node))
        here.emplace(phases.begin(), phases.end());
    for (const TIntegerPhaseMaxArray& row : staging.Overlap_Programming_Inc) {
        std::multiset<int> phases(row.begin(), row.end());
        phases.erase(0);
        if (!phases.empty()) there.insert(phases);
    }
    return here == there;
}

// ---- the import ----

void SetRings(const Staging& staging, TSTimePlan& plan) {
    if (std::memcmp(&plan.mTimePlaneBarRingPosPhases, &staging.PontaraRingAndBarrier,
                    sizeof(BarRingPosPhases)) == 0)
        return;
    plan.mTimePlaneBarRingPosPhases = staging.PontaraRingAndBarrier;
    plan.SequencePlan = TCTimePlan::ClassifyPhaseSequence(staging.PontaraRingAndBarrier).ToBits();
    plan.UpdRingBarrs();
    plan.setDynPhases();
}

void SetPhaseSettings(const Staging& staging, TSTimePlan& plan) {
    for (const int number : staging.EnabledPhases()) {
        TSPhase& phase = *plan.GetPhaseObject(number);
        for (const StagedTime& time : kTimes)
            phase.SetPhaseData(Round(time.of(staging, number) * 10), time.item, true);
        phase.SetPhaseData(phase.mWalkTime + phase.mFlashDontWalkTime > 0, itPedPhase, true);
        phase.SetPhaseData(staging.StagedRecall(number), itRecall, true);
        phase.SetPhaseData(staging.Phase_Times_And_Options_Dual_Entry[number] != 0, itDualEntry,
                           true);
        if (staging.IsCoordinated())
            phase.SetPhaseData(10 * staging.StagedSplit(number), itmaxSplit, false);
        else
            phase.SetPhaseData(phase.PhaseYelPlusRedTime() + 10 * staging.StagedGreen(number),
                               itmaxSplit, true);
    }
    // One of them may have changed the kind of control, and with it the recalls of the main street.
    for (const int number : staging.EnabledPhases())
        plan.GetPhaseObject(number)->SetPhaseData(staging.StagedRecall(number), itRecall);
}

void SetReference(const Staging& staging, TSTimePlan& plan) {
    std::vector<int> phases = staging.EnabledPhases();
    std::erase_if(phases, [&](int phase) { return !staging.IsStagedReference(phase); });
    plan.SetRefPhases(phases);
    plan.RefPos =
        staging.Pattern_Tran_CoorPhs_Off_Ref == Staging::orYellow ? refYellow : refFirstGreen;
}

eCoordinationMode CoordinationModeOf(const Staging& staging) {
    switch (staging.Coordination_Modes_Plus_ForceOffMode) {
    case Staging::foNone: return cmNone;
    case Staging::foCustom: return cmCustom;
    case Staging::foFloat: return cmFloat;
    default: return cmFixed;
    }
}

} // namespace

bool HasErrors(const IntegrationResults& results) {
    return std::ranges::count(results, irmError, &TIntegrationResult::MessageType) > 0;
}

IntegrationResults CheckStagedTiming(const Staging& staging, const TCNetwork& net, int nodeId) {
    IntegrationResults results;
    for (const std::string& fault : {WhatIsMissing(staging), WhatIsImpossible(staging)})
        if (!fault.empty()) results.push_back({fault});
    const TCNode* node = net.NetNode(nodeId);
    if (!node || !node->IsSignal()) {
        results.push_back(
            {node ? kSignalsOnly
                  : "Node ID requested to be imported is not present in the Pontara file."});
        return results;
    }
    ComparePhases(staging, *node->Plan(), results);
    if (!HasSameOverlaps(staging, *node))
        results.push_back({"The overlaps in Pontara do not match the controller.", irmWarning});
    return results;
}

// The offset comes last: it is measured from a point that rings, reference phases and splits all
// move.
void ApplyStagedTiming(const Staging& staging, TSNetwork& net, int nodeId, int controllerId) {
    TSSignal& signal = *AsSignal(net.NetNode(nodeId));
    TSTimePlan& plan = *signal.SPlan();
    NetTrans step(net);
    plan.saveForUndo();
    signal.mControllerPatternNumber = static_cast<uint8_t>(staging.Patterns_Number);
    signal.mControllerSplitNumber = static_cast<uint8_t>(staging.Patterns_Split);
    signal.mATMSControllerID = static_cast<uint16_t>(controllerId);
    SetRings(staging, plan);
    if (staging.IsCoordinated()) SetReference(staging, plan);
    net.ChangeNodeControlType(nodeId, staging.IsCoordinated() ? ACT_COORDINATED_CONTROLLER_TYPE
                                                              : ACTUATED_CONTROLLER_TYPE);
    SetPhaseSettings(staging, plan);
    if (staging.IsCoordinated()) {
        plan.SetCoordinationMode(CoordinationModeOf(staging));
        plan.setDynPhases();
        plan.SetCYcle();
        plan.SetTimePlanData(10 * staging.Patterns_Offset, itOffset);
    }
    plan.AddToTimePlanChanges({dirTiming, dirMapView});
    step.end();
}

// ---- the preview ----

PreviewTable RingAndBarrierTable(const Staging& staging) {
    PreviewTable rows = {{""}, {"Ring A"}, {"Ring B"}, {"Ring C"}, {"Ring D"}};
    for (int barrier = 1; barrier <= 4; ++barrier)
        for (int position = 1; position <= 4; ++position) {
            rows[0].push_back("Barr " + IntToAnsiStr(barrier));
            for (int ring = 1; ring <= 4; ++ring) {
                const int phase = staging.PontaraRingAndBarrier[barrier][ring][position];
                rows[ring].push_back(phase == 0 ? "" : IntToAnsiStr(phase));
            }
        }
    return rows;
}

PreviewTable PhaseTable(const Staging& staging) {
    const std::vector<int> phases = staging.EnabledPhases();
    PreviewTable rows;
    const auto add = [&](const char* caption, auto cell) {
        rows.push_back({caption});
        for (const int phase : phases) rows.back().push_back(cell(phase));
    };
    const auto isReference = [&](int phase) {
        return !staging.IsCoordinated() && staging.IsStagedReference(phase);
    };
    const auto split = [&](int phase) { // as the import will set it
        const double clearance = staging.Phase_Times_And_Options_Yel_Clr[phase] +
                                 staging.Phase_Times_And_Options_Red_Clr[phase];
        return IntToAnsiStr(staging.IsCoordinated()
                                ? staging.StagedSplit(phase)
                                : static_cast<int>(staging.StagedGreen(phase) + clearance + 0.5));
    };
    add("Timings", [](int phase) { return "\xF8" + IntToAnsiStr(phase); });
    for (const StagedTime& time : kTimes) {
        if (time.item == ityellowTime) add("Max Split", split);
        if (time.item == itWalkTime)
            add("Recall Mode",
                [&](int phase) { return TCPhase::RecallName(staging.StagedRecall(phase)); });
        add(time.caption,
            [&](int phase) { return FloatToStrFixed(time.decimals, time.of(staging, phase)); });
    }
    add("Dual entry", [&](int phase) {
        return staging.Phase_Times_And_Options_Dual_Entry[phase] == 1 ? kFlagSet : kFlagClear;
    });
    if (std::ranges::any_of(phases, isReference))
        add("Reference Phase",
            [&](int phase) { return isReference(phase) ? kFlagSet : kFlagClear; });
    return rows;
}

static std::string ForceOffModeName(int mode) {
    switch (mode) {
    case Staging::foFloat: return "Float";
    case Staging::foFixed: return "Fixed";
    default: return "Other";
    }
}

std::vector<std::string> NodeInfoLines(const Staging& staging) {
    if (!staging.IsCoordinated()) return {"Control Type: Actuated-Uncoordinated"};
    return {"Control Type: Actuated-Coordinated",
            "Pattern: " + IntToAnsiStr(staging.Patterns_Number),
            "Cycle Length: " + IntToAnsiStr(staging.Patterns_Cycle),
            "Force-Off Mode: " + ForceOffModeName(staging.Coordination_Modes_Plus_ForceOffMode)};
}
