#include "ATMSStaging.h"
#include "PonNodeSUnit.h"
#include "ValueJson.h"
#include "Wrapping.h"

namespace {

struct JsonField {
    const char* key;
    std::size_t offset;
    const char* dimensions;
    JsonTypeCode type = jtInt32;
};
#define STAGED(name) #name, offsetof(TATMSStaging, name)
constexpr JsonField kFields[] = {
    {STAGED(Coordination_Modes_Plus_ForceOffMode), ""},
    {STAGED(Pattern_Tran_CoorPhs_Off_Ref), ""},
    {STAGED(Phase_Times_And_Options_Enable_P), "32"},
    {STAGED(Phase_Times_And_Options_Min_Recall), "32"},
    {STAGED(Phase_Times_And_Options_Max_Recall), "32"},
    {STAGED(Phase_Times_And_Options_Ped_Recall), "32"},
    {STAGED(Phase_Times_And_Options_Dual_Entry), "32"},
    {STAGED(Phase_Times_And_Options_Min_Grn), "32"},
    {STAGED(Phase_Times_And_Options_Max_Grn), "32"},
    {STAGED(Phase_Times_And_Options_Yel_Clr), "32", jtDouble},
    {STAGED(Phase_Times_And_Options_Red_Clr), "32", jtDouble},
    {STAGED(Phase_Times_And_Options_Gap_Ext), "32", jtDouble},
    {STAGED(Phase_Times_And_Options_Gap_Reduce_Min_Gap), "32", jtDouble},
    {STAGED(Phase_Times_And_Options_Gap_Reduce_Time_B4), "32"},
    {STAGED(Phase_Times_And_Options_Gap_Reduce_Time_To), "32"},
    {STAGED(Phase_Times_And_Options_Walk), "32"},
    {STAGED(Phase_Times_And_Options_Ped_Clr), "32"},
    {STAGED(Overlap_Programming_Inc), "32,32"},
    {STAGED(Patterns_Number), ""},
    {STAGED(Patterns_Cycle), ""},
    {STAGED(Patterns_Offset), ""},
    {STAGED(Patterns_Split), ""},
    {STAGED(Patterns_Seqnc), ""},
    {STAGED(Splits_Expanded_Coord_Phase), "32,32"},
    {STAGED(Splits_Expanded_Mode), "32,32"},
    {STAGED(Splits_Expanded_Time), "32,32"},
    {STAGED(PontaraRingAndBarrier), "4,4,4", jtInt16}};
#undef STAGED

int Seconds(double tenths) {
    return Round(tenths / 10);
}

// The ends of all phases are shifted alike and rounded: so the rings still meet at their barriers,
// and fill the cycle.
int SplitInSeconds(const TCTimePlan& plan, const TCPhase& phase, double shift) {
    const int start =
        ModCycle(phase.mPhaseOffset - plan.GetFirstPhaseOffset(), plan.mTimePlanCycle);
    return Seconds(start + phase.mExtendedSplit + shift) - Seconds(start + shift);
}

// Leaves the fewest phases too short for their walkers or their minimum green.
void TakeSplits(TATMSStaging& to, const TCTimePlan& plan) {
    int fewest = kMaxPhaseId + 1;
    for (const double shift : {0., .5, -.5, 1.5, -1.5, 2.5, -2.5, 3.5, -3.5, 4.5, -4.5}) {
        if (Seconds(plan.mTimePlanCycle + shift) != to.Patterns_Cycle) continue;
        TIntegerPhaseMaxArray splits{};
        int tooShort = 0;
        for (const int n : to.EnabledPhases()) {
            const TCPhase& phase = *plan.GetCPhaseObject(n);
            const int green = std::max(to.Phase_Times_And_Options_Min_Grn[n],
                                       to.Phase_Times_And_Options_Walk[n] +
                                           to.Phase_Times_And_Options_Ped_Clr[n]);
            splits[n] = SplitInSeconds(plan, phase, shift);
            tooShort += 10 * (splits[n] - green) < phase.PhaseYelPlusRedTime();
        }
        if (tooShort < fewest) to.Splits_Expanded_Time[to.Patterns_Split] = splits;
        fewest = std::min(fewest, tooShort);
    }
}

void TakePhase(TATMSStaging& to, const TCTimePlan& plan, const TCPhase& phase) {
    const int n = phase.mPhaseId, recall = plan.GetRecall(n);
    to.Phase_Times_And_Options_Enable_P[n] = 1;
    to.Phase_Times_And_Options_Min_Grn[n] = Seconds(phase.mPhaseMinGreen);
    to.Phase_Times_And_Options_Yel_Clr[n] = phase.mPhaseYellowTime / 10.0;
    to.Phase_Times_And_Options_Red_Clr[n] = phase.mPhaseAllRedtime / 10.0;
    to.Phase_Times_And_Options_Gap_Ext[n] = phase.mVehicleExtension10 / 10.0;
    to.Phase_Times_And_Options_Gap_Reduce_Min_Gap[n] = phase.mMinimumGap10 / 10.0;
    to.Phase_Times_And_Options_Gap_Reduce_Time_B4[n] = Seconds(phase.mTimeBeforeReduce);
    to.Phase_Times_And_Options_Gap_Reduce_Time_To[n] = Seconds(phase.mTimeToReduce);
    to.Phase_Times_And_Options_Walk[n] = phase.mIsPedestrianPhase ? Seconds(phase.mWalkTime) : 0;
    to.Phase_Times_And_Options_Ped_Clr[n] =
        phase.mIsPedestrianPhase ? (phase.mFlashDontWalkTime + 9) / 10 : 0; // never too short
    to.Phase_Times_And_Options_Dual_Entry[n] = phase.mPhaseDualEntry != 0;
    to.Phase_Times_And_Options_Min_Recall[n] = recall == MIN_RECALL || recall == COORD_MIN_RECALL;
    to.Phase_Times_And_Options_Ped_Recall[n] = recall == PED_RECALL;
    to.Phase_Times_And_Options_Max_Recall[n] = recall == MAX_RECALL || recall == COORD_RECALL;
}

std::string TakeCoordination(TATMSStaging& to, const TCTimePlan& plan) {
    const eCoordinationMode mode = plan.GetCoordinationMode();
    if (mode != cmFixed && mode != cmFloat) return "The coordination mode must be Fixed or Float.";
    if (plan.RefPos != refFirstGreen && plan.RefPos != refYellow)
        return R"(Supported "Reference To" settings are "TS2 First Green" and "Begin of Yellow".)";
    if (to.Patterns_Split >= kMaxPhaseId) return "The controller's split number must be below 32.";
    to.Coordination_Modes_Plus_ForceOffMode =
        mode == cmFixed ? TATMSStaging::foFixed : TATMSStaging::foFloat;
    to.Pattern_Tran_CoorPhs_Off_Ref =
        plan.RefPos == refYellow ? TATMSStaging::orYellow : TATMSStaging::orFirstGreen;
    to.Patterns_Number = std::max(to.Patterns_Number, 1);
    to.Patterns_Seqnc = 1;
    to.Patterns_Cycle = Seconds(plan.mTimePlanCycle);
    to.Patterns_Offset = ModCycle(Seconds(plan.GetTimePlanOffset()), to.Patterns_Cycle);
    return "";
}

} // namespace

std::string TATMSStaging::ToJSON() const {
    std::string json;
    for (const auto& [key, offset, dimensions, type] : kFields)
        if (offset != offsetof(TATMSStaging, Splits_Expanded_Mode))
            json +=
                (json.empty() ? "{\"" : ",\r\n\"") + std::string(key) + "\": " +
                ValueToJSON(reinterpret_cast<const std::byte*>(this) + offset, dimensions, type);
    return json + "\r\n}";
}

bool TATMSStaging::FromJSON(std::string_view JsonString, std::string& errorMessage) {
    errorMessage.clear();
    Phase_Times_And_Options_Red_Clr.fill(kNotStaged);
    try {
        const JsonDocument document = ParseJsonObject(JsonString);
        if (!document.complete) throw JsonConversionError("The data are not whole.");
        for (const auto& [key, offset, dimensions, type] : kFields) {
            const JsonValue* value = document.object.Find(key);
            if (!value || (!value->IsNull() && value->IsArray() != (*dimensions != 0)))
                throw JsonConversionError(std::string(key) + " is missing or of the wrong kind.");
            JSONToValue(reinterpret_cast<std::byte*>(this) + offset, key, dimensions,
                        document.object, type);
        }
    } catch (const JsonConversionError& e) {
        errorMessage = "Error importing Tellura timing. " + e.Message;
    }
    return errorMessage.empty();
}

std::vector<std::vector<int>> OverlapsOf(const TCNode& node) {
    std::vector<std::vector<int>> overlaps;
    ForEachLaneGroup(node, [&](const TCLaneGroup& group) {
        for (const SIM_PhaseIdsBlock block : {group.PermPhases(), group.ProtPhases()}) {
            std::vector<int> phases;
            std::ranges::copy_if(block.ids, std::back_inserter(phases),
                                 [](int phase) { return phase > 0; });
            if (phases.size() >= 2 && std::ranges::count(overlaps, phases) == 0)
                overlaps.push_back(phases);
        }
    });
    return overlaps;
}

std::string TATMSStaging::PopulateFromPontara(const TCNetwork& aNet, int IntersectionNumber) {
    const TCNode* node = aNet.NetNode(IntersectionNumber);
    if (!node || !node->IsSignal()) return kSignalsOnly;
    const TCTimePlan& plan = *node->Plan();
    PontaraRingAndBarrier = plan.mTimePlaneBarRingPosPhases;
    const std::vector<std::vector<int>> overlaps = OverlapsOf(*node);
    if (overlaps.size() > Overlap_Programming_Inc.size())
        return "A controller has 32 overlaps at most.";
    for (std::size_t row = 0; row < overlaps.size(); ++row)
        std::ranges::copy(overlaps[row], Overlap_Programming_Inc[row].begin());

    Patterns_Number = node->mControllerPatternNumber;
    Patterns_Split = std::max<int>(node->mControllerSplitNumber, 1);
    const bool coordinated = plan.mTimePlanControlType == PRETIMED_CONTROLLER_TYPE ||
                             plan.mTimePlanControlType == ACT_COORDINATED_CONTROLLER_TYPE;
    if (const std::string refusal = coordinated ? TakeCoordination(*this, plan) : "";
        !refusal.empty())
        return refusal;
    for (int n = 1; n <= kMaxPhaseId; ++n) {
        const TCPhase* phase = plan.GetCPhaseObject(n);
        if (!phase) continue;
        TakePhase(*this, plan, *phase);
        if (coordinated)
            Splits_Expanded_Coord_Phase[Patterns_Split][n] = plan.IsRefPhase(n);
        else
            Phase_Times_And_Options_Max_Grn[n] = Seconds(phase->GetGreen());
    }
    if (coordinated) TakeSplits(*this, plan);
    return "";
}

std::vector<int> TATMSStaging::EnabledPhases() const {
    std::vector<int> phases;
    for (int n = 1; n <= kMaxPhaseId; ++n)
        if (Phase_Times_And_Options_Enable_P[n] == 1) phases.push_back(n);
    return phases;
}

int TATMSStaging::StagedGreen(int phase) const {
    return Patterns_Number != 0 && StagedSplit(phase) != 0 ? StagedSplit(phase)
                                                           : Phase_Times_And_Options_Max_Grn[phase];
}

SIM_RecallTypeEnum TATMSStaging::StagedRecall(int phase) const {
    enum SplitMode { ByFlags = 2, Minimum, Maximum, Pedestrian, MaximumAndPedestrian };
    const int mode =
        Patterns_Number != 0 && Patterns_Split != 0 ? Splits_Expanded_Mode[0][phase] : ByFlags;
    if (mode == Minimum || (mode == ByFlags && Phase_Times_And_Options_Min_Recall[phase] == 1))
        return MIN_RECALL;
    if (mode == Maximum || mode == MaximumAndPedestrian ||
        (mode == ByFlags && Phase_Times_And_Options_Max_Recall[phase] == 1))
        return MAX_RECALL;
    return mode == Pedestrian || (mode == ByFlags && Phase_Times_And_Options_Ped_Recall[phase] == 1)
               ? PED_RECALL
               : NO_RECALL;
}
