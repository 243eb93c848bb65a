#include "PonTimingFileUnit.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeUnit.h"
#include <set>

namespace {

constexpr std::string_view kPhaseCharacters = "0123456789ABCDEFGHIJKLMNOPQRSTUVW"; // by phase

char PhaseCharacter(int phase) {
    return kPhaseCharacters[static_cast<size_t>(phase)];
}

const TCPhase* PhaseOf(const TCTimePlan& plan, int phase) {
    return phase >= 1 && phase <= kMaxPhaseId ? plan.GetCPhaseObject(phase) : nullptr;
}

// As "26" or "1C", and as people write them: "PHASE 2", "2 AND 6". Letters that name no phase of
// the plan are words.
std::vector<int> ReferencePhases(std::string_view text, const TCTimePlan& plan) {
    constexpr int kFirstLetter = 10;
    std::vector<int> phases;
    for (const char c : text)
        if (const size_t phase = kPhaseCharacters.find(c); phase != std::string_view::npos)
            phases.push_back(static_cast<int>(phase));
    const auto isLetter = [](int phase) { return phase >= kFirstLetter; };
    if (std::ranges::any_of(phases,
                            [&](int phase) { return isLetter(phase) && !PhaseOf(plan, phase); }))
        std::erase_if(phases, isLetter);
    return phases;
}

// Both measure to the end of green, in the 170 style before the flashing don't walk. The clearance
// tells them apart, though the plan's own may have changed since: yellow and all-red by little.
eRefPos EndOfGreen(int clearance, const IndexedArray<int32_t, 1, 4>& phases,
                   const TCTimePlan& plan) {
    constexpr int kMostChange = 30;
    for (const int id : phases) {
        const TCPhase* phase = PhaseOf(plan, id);
        if (!phase) continue;
        const int yellow = TCTimePlan::ClearanceFrom(refYellow, *phase),
                  withDontWalk = TCTimePlan::ClearanceFrom(ref170, *phase);
        if (yellow != withDontWalk)
            return clearance > yellow + std::min((withDontWalk - yellow) / 2, kMostChange)
                       ? ref170
                       : refYellow;
    }
    return plan.RefPos == ref170 ? ref170 : refYellow;
}

// Then only the file can say which of them the offset was measured at: with other clearances it may
// be another.
bool ReferencesEndApart(const TCTimePlan& plan) {
    std::set<int> ends;
    for (const int id : plan.mRingsRefPhaseIds)
        if (const TCPhase* phase = PhaseOf(plan, id))
            ends.insert(phase->GetExtendedSplitFinishTime());
    return ends.size() > 1 && plan.GetReferenceClearance() > 0;
}

std::string_view SignOf(eRefPos reference) {
    if (reference == refGreen) return "";
    return reference == refFirstGreen ? "+" : "-";
}

} // namespace

TTimingFile::TTimingFile(TCNetwork& network, OptRunState state)
    : TSmartTextFile(network, ttTiming), run(std::move(state)) {
    mWriteTiming = run.WriteTiming;
}

std::string TTimingFile::PlanNameTrouble(const std::filesystem::path& file,
                                         const std::string& plan) {
    const auto column = static_cast<std::size_t>(MasterFields[faPlanID].length);
    if (plan.size() <= column || SameText(file.extension().string(), ".csv")) return "";
    return "Only a .csv file holds a timing plan name of more than 10 characters, try again.";
}

bool TTimingFile::VInScope(int node) const {
    return net.NetNode(node) && net.NetNode(node)->IsSignal();
}

TCTimePlan* TTimingFile::PlanUnder(int node) const {
    TCTimePlan* plan = VInScope(node) ? net.NetNode(node)->Plan() : nullptr;
    return plan && plan->mTimePlanNodesIds[1] == node ? plan : nullptr;
}

// ---- writing ----

void TTimingFile::VAddFields(int node) {
    if (!groupBy.Has(grpByInt)) Use(faIntID);
    if (!groupBy.Has(grpByPlan)) Use(faPlanID);
    for (int id = 1; id <= net.mMaxNodeId; ++id) {
        const TCTimePlan* plan = IsInHeading(id, node) ? PlanUnder(id) : nullptr;
        if (!plan) continue;
        for (int phase = 1; phase <= kMaxPhaseId; ++phase)
            if (plan->GetCPhaseObject(phase)) Use(SplitFieldOfPhase(phase));
        if (ReferencesEndApart(*plan)) Use(faRefPhase);
    }
}

// A table without these leaves them to the network. Empty cells in a new column would tell 0.
bool TTimingFile::VTakesRecords(const TTextFile& old) const {
    return old.FindField("CL") > 0 && old.FindField("OFF") > 0;
}

void TTimingFile::VAddRecord(int node, int /*record*/) {
    const TCTimePlan* plan = PlanUnder(node);
    if (!plan) return;
    SetFieldFA(faPlanID, filter.planID);
    SetFieldIntFA(faIntID, node);
    if (plan->TimePlanControlTypeIsActuated())
        SetFieldIntFA(faCL, 0);
    else
        SetCycleAndReference(*plan);
    std::string leads;
    for (int id = 1; id <= kMaxPhaseId; ++id) {
        const TCPhase* phase = plan->GetCPhaseObject(id);
        if (!phase) continue;
        SetFieldInt10FA(SplitFieldOfPhase(id), phase->maxSplit);
        if (plan->SwappedPositionPhaseId(id) > 0 && !plan->GetLagging(id))
            leads += PhaseCharacter(id);
    }
    SetFieldFA(faLd, leads);
    if (mWriteTiming) SetRunFields(*plan);
    WriteLine();
    ++recsDone;
}

void TTimingFile::SetCycleAndReference(const TCTimePlan& plan) {
    SetFieldInt10FA(faCL, plan.mTimePlanCycle);
    SetFieldInt10FA(faOff, plan.GetTimePlanOffset());
    std::string phases;
    for (const int id : plan.mRingsRefPhaseIds)
        if (PhaseOf(plan, id)) phases += PhaseCharacter(id);
    if (phases.empty()) return SetFieldFA(faREF, "0");
    SetFieldFA(faREF, phases.append(SignOf(plan.RefPos)));
    if (const int clearance = plan.GetReferenceClearance(); clearance > 0)
        SetFieldInt10FA(faClr, clearance);
    if (ReferencesEndApart(plan)) SetFieldIntFA(faRefPhase, plan.GetOffsetRefPhase());
}

void TTimingFile::SetRunFields(const TCTimePlan& plan) {
    constexpr int kReferencePhases = 2, kEachPhase = 3;
    SetFieldFA(faNote, run.InOpt ? "From Opt" : "From Pontara");
    SetFieldFA(faRunDate, run.RunDate);
    SetFieldFA(faRunTime, run.RunTime);
    std::string weights = run.PhaseChoice == kReferencePhases ? TenthsToStr(run.Weight) : "";
    for (int id = 1; run.PhaseChoice == kEachPhase && id <= kMaxPhaseId; ++id)
        if (const TCPhase* phase = plan.GetCPhaseObject(id))
            weights += (weights.empty() ? "" : "; ") + TenthsToStr(phase->mPhaseWeightDelay);
    SetFieldFA(faWeight, weights);
}

int TTimingFile::CountReplacedIn(const std::filesystem::path& file) {
    replaced.clear();
    if (!OpenRenewed(file)) return 0; // a new one, or none that can be written
    while (!ScanData()) {}
    return static_cast<int>(replaced.size());
}

// What a read has fitted to the plan is no other timing. A record that tells all splits tells the
// cycle with them.
bool TTimingFile::HasOtherTiming(const TCTimePlan& plan) {
    constexpr int kLeastGreen = 10;
    bool tellsAllSplits = true;
    for (int id = 1; id <= kMaxPhaseId; ++id) {
        const SIM_FieldEnum field = SplitFieldOfPhase(id);
        const TCPhase* phase = plan.GetCPhaseObject(id);
        tellsAllSplits = tellsAllSplits && !(phase && GetFieldFA(field).empty());
        const int split = GetTenths(field);
        if (split == 0) continue;
        if (!phase ||
            phase->maxSplit != std::max(split, phase->PhaseYelPlusRedTime() + kLeastGreen))
            return true;
    }
    const TimePlanInput input = ReadTiming(plan);
    const bool isActuated = plan.TimePlanControlTypeIsActuated();
    if (isActuated || input.cycle == 0) return isActuated != (input.cycle == 0);
    const int offset = plan.OffsetForEnd(input.endingPhase, input.EndOfReference());
    return (!tellsAllSplits && input.cycle != plan.mTimePlanCycle) ||
           ModCycle(offset, plan.mTimePlanCycle) != plan.GetTimePlanOffset();
}

// ---- reading ----

int TTimingFile::GetTenths(SIM_FieldEnum field) const {
    constexpr int kLongest = 3600;
    return std::clamp(GetFieldDecFA(field, 1), 0, kLongest);
}

// What the record doesn't tell stays as the plan has it.
TimePlanInput TTimingFile::ReadTiming(const TCTimePlan& plan) {
    const bool tellsLeads = !GetFieldFA(faLd).empty();
    TimePlanInput input{.offset = plan.GetTimePlanOffset(),
                        .refTo = plan.RefPos,
                        .clearance = plan.GetReferenceClearance()};
    for (int ring = 1; ring <= 4; ++ring) input.refPhases[ring] = plan.mRingsRefPhaseIds[ring];
    if (HasField(faCL))
        input.cycle = GetTenths(faCL);
    else if (!plan.TimePlanControlTypeIsActuated())
        input.cycle = plan.mTimePlanCycle;
    if (HasField(faOff)) input.offset = GetTenths(faOff);
    for (int id = 1; id <= kMaxPhaseId; ++id) {
        const SIM_FieldEnum split = SplitFieldOfPhase(id);
        const TCPhase* phase = plan.GetCPhaseObject(id);
        // An empty cell leaves the split, too. The simulation's plan does so by itself, and tells
        // its user.
        const bool tellsSplit = net.IsQuillon() ? HasField(split) : !GetFieldFA(split).empty();
        input.splits[id] = phase && !tellsSplit ? phase->maxSplit : GetTenths(split);
        input.leads[id] = tellsLeads
                              ? GetFieldFA(faLd).find(PhaseCharacter(id)) != std::string::npos
                              : !plan.GetLagging(id);
    }
    TakeValue([&] { ReadReference(input, plan); });
    return input;
}

void TTimingFile::VProcessReadRecord(int node, const std::string& /*planId*/) {
    TCTimePlan* plan = PlanUnder(node);
    if (!plan || plan->mTimePlanIsLocked) return;
    const TimePlanInput input = ReadTiming(*plan);
    plan->SetTimePlan(input);
    if (plan->RefPos == ref170 && input.endingPhase == 0 && ReferencesEndApart(*plan) &&
        input.clearance != plan->GetReferenceClearance())
        LogData("Check the offset of Int #" + std::to_string(node) +
                ": the clearances of its reference phases have changed since this plan was "
                "written, and the file doesn't say which of them it counts to.");
    ++recsDone;
}

void TTimingFile::ReadReference(TimePlanInput& input, const TCTimePlan& plan) const {
    const std::string& text = GetFieldFA(faREF);
    IndexedArray<int32_t, 1, 4> phases{};
    int count = 0;
    for (const int phase : ReferencePhases(text, plan)) phases[++count] = phase; // a fifth throws
    if (count == 0) return;
    input.refPhases = phases;
    if (phases[1] == 0) return; // "0": none

    // a spreadsheet makes a number of "26-", which is "-26"
    const char sign = text.front() == '-' ? '-' : text[text.find_last_not_of(' ')];
    const int clearance = HasField(faClr) ? GetTenths(faClr) : plan.GetReferenceClearance();
    input.clearance = sign == '-' ? clearance : 0;
    if (sign == '-') {
        input.refTo = clearance == 0 ? refRed : EndOfGreen(clearance, input.refPhases, plan);
        const int ending = GetFieldIntFA(faRefPhase);
        input.endingPhase = std::ranges::count(phases, ending) > 0 ? ending : 0;
    } else {
        input.refTo = sign == '+' ? refFirstGreen : refGreen;
    }
}

void TTimingFile::VScanAddHeaders() {
    if (scanSink && !planIDCur.empty()) scanSink->AddComment(planIDCur);
}

void TTimingFile::VScanAddRecord() {
    const int node = VRecordNode(*this);
    if (VTableIsInScope(*this) && IsSelected(node) && VIsRenewed(*this) &&
        HasOtherTiming(*net.NetNode(node)->Plan()))
        replaced.insert(node);
    if (scanSink && !GetFieldFA(faPlanID).empty()) scanSink->AddComment(GetFieldFA(faPlanID));
}
