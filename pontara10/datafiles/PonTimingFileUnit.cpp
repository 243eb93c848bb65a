#include "PonTimingFileUnit.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeUnit.h"

namespace {

constexpr std::string_view kPhaseCharacters = "0123456789ABCDEFGHIJKLMNOPQRSTUVW"; // by phase

char PhaseCharacter(int phase) {
    return kPhaseCharacters[static_cast<size_t>(phase)];
}

const TCPhase* PhaseOf(const TCTimePlan& plan, int phase) {
    return phase >= 1 && phase <= kMaxPhaseId ? plan.GetCPhaseObject(phase) : nullptr;
}

IndexedArray<int32_t, 1, 4> ReferencePhases(std::string_view text) {
    IndexedArray<int32_t, 1, 4> phases{};
    int count = 0;
    for (const char c : text)
        if (const size_t phase = kPhaseCharacters.find(c); phase != std::string_view::npos)
            phases[++count] = static_cast<int32_t>(phase); // a fifth is a RangeError
    return phases;
}

// Three reference points share the sign "-": the clearance tells them apart.
eRefPos ReferencePoint(std::string_view text, const TimePlanInput& input, const TCTimePlan& plan) {
    if (text.find('+') != std::string_view::npos) return refFirstGreen;
    if (text.find('-') == std::string_view::npos) return refGreen;
    if (input.clearance == 0) return refRed;
    int longest = 0, withDontWalk = 0;
    for (const int id : input.refPhases)
        if (const TCPhase* phase = PhaseOf(plan, id);
            phase && phase->PhaseYelPlusRedTime() > longest) {
            longest = phase->PhaseYelPlusRedTime();
            withDontWalk = longest + phase->mFlashDontWalkTime;
        }
    if (input.clearance == longest) return refYellow;
    return input.clearance == withDontWalk ? ref170 : refGreen;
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
        for (int phase = 1; plan && phase <= kMaxPhaseId; ++phase)
            if (plan->GetCPhaseObject(phase)) Use(SplitFieldOfPhase(phase));
    }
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

    const TCPhase* reference = PhaseOf(plan, plan.GetOffsetRefPhase());
    if (!reference || (plan.RefPos != refYellow && plan.RefPos != ref170)) return;
    const bool withDontWalk = plan.RefPos == ref170 && reference->mIsPedestrianPhase &&
                              reference->mPhaseRecall != MIN_RECALL;
    SetFieldInt10FA(faClr, reference->PhaseYelPlusRedTime() +
                               (withDontWalk ? reference->mFlashDontWalkTime : 0));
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

// ---- reading ----

int TTimingFile::GetTenths(SIM_FieldEnum field) const {
    constexpr int kLongest = 3600;
    return std::clamp(GetFieldDecFA(field, 1), 0, kLongest);
}

void TTimingFile::VProcessReadRecord(int node, const std::string& /*planId*/) {
    TCTimePlan* plan = PlanUnder(node);
    if (!plan || plan->mTimePlanIsLocked) return;
    TimePlanInput input;
    input.cycle = GetTenths(faCL);
    input.offset = GetTenths(faOff);
    input.clearance = GetTenths(faClr);
    for (int id = 1; id <= kMaxPhaseId; ++id) {
        const SIM_FieldEnum split = SplitFieldOfPhase(id);
        const TCPhase* phase = plan->GetCPhaseObject(id);
        // An empty cell leaves the split. The simulation's plan does so by itself, and tells its
        // user.
        input.splits[id] = phase && GetFieldFA(split).empty() && !net.IsQuillon()
                               ? phase->maxSplit
                               : GetTenths(split);
        input.leads[id] = GetFieldFA(faLd).find(PhaseCharacter(id)) != std::string::npos;
    }
    input.refPhases = ReferencePhases(GetFieldFA(faREF));
    input.refTo = ReferencePoint(GetFieldFA(faREF), input, *plan);
    plan->SetTimePlan(input);
    ++recsDone;
}

void TTimingFile::VScanAddHeaders() {
    if (scanSink && !planIDCur.empty()) scanSink->AddComment(planIDCur);
}

void TTimingFile::VScanAddRecord() {
    if (scanSink && !GetFieldFA(faPlanID).empty()) scanSink->AddComment(GetFieldFA(faPlanID));
}
