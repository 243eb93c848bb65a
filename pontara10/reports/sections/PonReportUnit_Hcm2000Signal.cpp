// A signal by the Highway Capacity Manual 2000.
#include "PonGrapHelpUnit.h"
#include "PonReportUnit.h"
#include "PonTIAVolumes.h"

namespace {

using Column = MovementColumn;
using Rows = std::vector<TableRow<Column>>;
constexpr auto kGroup = &Column::HasGroup, kLoaded = &Column::HasVolume,
               kPhaseable = &Column::IsPhaseable, kPrime = &Column::IsPrime;

auto Factor(double LaneGroupHCM::*term) {
    return [=](Column& c) { return Rounded(c.group->*term, 2); };
}

auto Figure(double LaneGroupHCM::*term, int decimals) {
    return [=](Column& c) { return FloatToStrErr(decimals, c.group->*term); };
}

auto Delay(double LaneGroupHCM::*term) {
    return
        [=](Column& c) { return c.group->HCM_X < 0 ? "Error" : FloatToStrErr(1, c.group->*term); };
}

std::string FlowRatio(const Column& c, SIM_ProtPermPhaseType use) {
    const double ratio = c.group->vsRatios[use];
    if (ratio <= 0) return "";
    return (c.group->critLG[use] ? "c" : "") + FloatToStrErr(2, ratio);
}

std::string VolumeToCapacity(Column& c) {
    const std::string defacto = c.DefactoRatio();
    if (!defacto.empty()) return defacto;
    return c.group->HCM_X < 0 ? "no cap" : Rounded(c.group->HCM_X, 2);
}

std::string DelayText(double seconds) {
    return seconds < 0 ? "Error" : FloatToStrErr(1, seconds);
}

std::string LevelOf(double seconds) {
    return std::string(1, seconds < 0 ? 'F' : DelayToLOS(seconds));
}

Rows SignalRows(const TSSignal& signal) {
    const TRowSkipOptions used = UsedRowOptions(signal);
    const bool pedsOrBikes = used.HasAny({roPed, roBicycle});
    const double cycle = signal.mSignal_HCM_Cycle;
    const auto loadedPhase = [](const Column& c) { return c.HasVolume() && c.phase; };
    // clang-format off
    return {
        {"Movement", &Column::Name},
        {.label = "Lane Configurations", .cell = &Column::Lanes, .filledWhen = kGroup, .lanePictures = true},
        {"Traffic Volume (vph)", [](Column& c) { return Whole(c.group->mLaneGroupVolume); }, kGroup},
        {"Future Volume (vph)", [](Column& c) { return Whole(GetTIAFutureVolume(c.group)); }, kGroup},
        {"Ideal Flow (vphpl)", [](Column& c) { return Whole(c.group->mIdealFlow); }, kGroup},
        {"Lane Width ", [](Column& c) { return c.Distance(c.group->mLaneWidth); }, kGroup, lfNone, used.Has(roWidth)},
        {"Grade (%)", [](Column& c) { return Percent(c.approach->mGrade); }, kPrime, lfNone, used.Has(roGrade)},
        {"Total Lost time (s)", [](Column& c) { return Tenths(c.group->GetLostTime10()); }, kLoaded},
        {"Lane Util. Factor", [](Column& c) { return OverridableFixedToStr(c.group->mLaneUtilFactorOv, 2); }, kLoaded},
        {"Frpb, ped/bikes", Factor(&LaneGroupHCM::HCM_fRPB), kLoaded, lfNone, pedsOrBikes},
        {"Flpb, ped/bikes", Factor(&LaneGroupHCM::HCM_fLPB), kLoaded, lfNone, pedsOrBikes},
        {"Frt", Factor(&LaneGroupHCM::HCM_fRT), kLoaded},
        {"Flt Protected", [](Column& c) { return Rounded(c.group->HCM_fLT[SIM_PROTECTED], 2); }, kLoaded},
        {"Satd. Flow (prot)", [](Column& c) { return Rounded(c.group->HCM_SatFlow[SIM_PROTECTED], 0); }, kLoaded},
        {"Flt Permitted", [](Column& c) { return Rounded(c.group->HCM_fLT[SIM_PERMITTED], 2); }, kLoaded},
        {"Satd. Flow (perm)", [](Column& c) { return Rounded(c.group->HCM_SatFlow[SIM_PERMITTED], 0); }, kLoaded},

        {"Peak-hour factor, PHF", [](Column& c) { return FixedToStr(c.group->GetPeakHourFactor(), 2); }, kGroup, lfLine},
        {"Growth Factor (vph)", [](Column& c) { return Percent(c.group->growthFactor); }, kGroup, lfNone, used.Has(roGrowth)},
        {"Adj. Flow (vph)", [](Column& c) { return Whole(c.group->mPHFAdjustedVol); }, kGroup},
        {"RTOR Reduction (vph)", Figure(&LaneGroupHCM::mHCM_RTORReduct, 0), kGroup},
        {"Lane Group Flow (vph)", Figure(&LaneGroupHCM::HCM_Volume, 0), kGroup},
        {"Confl. Peds. (#/hr)", &Column::ConflictingPeds, kGroup, lfNone, used.Has(roPed)},
        {"Confl. Bikes (#/hr)", &Column::ConflictingBicycles, kGroup, lfNone, used.Has(roBicycle)},
        {"Heavy Vehicles (%)", [](Column& c) { return Percent(c.group->mHeavyVehicles); }, kGroup, lfNone, used.Has(roTruck)},
        {"Bus Blockages (#/hr)", [](Column& c) { return Whole(c.group->mBusStops); }, kGroup, lfNone, used.Has(roBus)},
        {"Parking  (#/hr)", &Column::Parking, kGroup, lfNone, used.Has(roParking)},

        {"Turn Type", &Column::TurnType, kPhaseable, lfLine},
        {"Protected Phases", [](Column& c) { return c.Phases(SIM_PROTECTED); }, kPhaseable},
        {"Permitted Phases", [](Column& c) { return c.Phases(SIM_PERMITTED); }, kPhaseable},
        {"Actuated Green, G (s)", [](Column& c) { return Rounded(c.group->HCM_AGreen, 1); }, kLoaded},
        {"Effective Green, g (s)", Figure(&LaneGroupHCM::mHCM_Green, 1), kLoaded},
        {"Actuated g/C Ratio", [cycle](Column& c) { return cycle > 0 ? Rounded(c.group->mHCM_Green / cycle, 2) : ""; }, kLoaded},
        {"Clearance Time (s)", [](Column& c) { return Tenths(c.phase->PhaseYelPlusRedTime()); }, loadedPhase},
        {"Vehicle Extension (s)", [](Column& c) { return Tenths(c.phase->mVehicleExtension10); }, loadedPhase, lfNone, used.Has(roActuated)},

        {"Lane Grp Cap (vph)", [](Column& c) { return Rounded(c.group->HCM_Cap, 0); }, kLoaded, lfLine},
        {"v/s Ratio Prot", [](Column& c) { return FlowRatio(c, SIM_PROTECTED); }, kLoaded},
        {"v/s Ratio Perm", [](Column& c) { return FlowRatio(c, SIM_PERMITTED); }, kLoaded},
        {"v/c Ratio", VolumeToCapacity, kLoaded},
        {"Uniform Delay, d1", Delay(&LaneGroupHCM::HCM_Delay1), kLoaded},
        {"Progression Factor", [](Column& c) { return c.group->HCM_X < 0 ? "" : Rounded(c.group->HCM_PF, 2); }, kLoaded},
        {"Incremental Delay, d2", Delay(&LaneGroupHCM::HCM_Delay2), kLoaded},
        {"Delay (s)", Delay(&LaneGroupHCM::HCM_Delay), kLoaded},
        {"Level of Service", [](Column& c) { return c.group->HCM_X < 0 ? "F" : LevelOf(c.group->HCM_Delay); }, kLoaded},
        {"Approach Delay (s)", [](Column& c) { return DelayText(c.approach->HCM_Delay); }, kPrime},
        {"Approach LOS", [](Column& c) { return LevelOf(c.approach->HCM_Delay); }, kPrime},
    };
    // clang-format on
}

void AddSummary(TReportImage& image, TSSignal& signal) {
    const std::string first = "\t\t\t" + ColumnEnds(1), second = ColumnEnds(5);
    const double cycle = signal.mSignal_HCM_Cycle, lost = signal.mSignal_HCM_Lost,
                 delay = signal.mSignal_HCM_Delay;
    image.AddLine("Intersection Summary", lfNewSection);
    image.AddLine("HCM 2000 Control Delay" + first + DelayText(delay) +
                  "\tHCM 2000 Level of Service" + second + LevelOf(delay));
    image.AddLine(
        "HCM 2000 Volume to Capacity ratio" + first +
        (cycle > lost ? Rounded(signal.mSignal_HCM_SumVS * cycle / (cycle - lost), 2) : "Err"));
    image.AddLine("Actuated Cycle Length (s) " + first + FloatToStrErr(1, cycle) +
                  "\tSum of lost time (s)" + second + FloatToStrErr(1, lost));
    image.AddLine(IcuLine(signal, "Intersection Capacity Utilization" + first,
                          "ICU Level of Service" + second));
    image.AddLine(AnalysisPeriodLine(signal.GetNodeNet()));
}

} // namespace

void TReportWriter::DoCreateReportHCM2000Signalized(TCNode& node) {
    TSSignal& signal = *AsSignal(&node);
    signal.CalcHCMDelay();
    signal.HCMfindCritVCs();
    BeginSection(node, "HCM Signalized Intersection Capacity Analysis");
    FReportImage.bDoColumnPic = true;
    DoSetupColumns(rptHCMSig, irVolumeInputs, node);
    auto columns = Columns();
    AddTable(FReportImage, SignalRows(signal), columns);
    AddSummary(FReportImage, signal);
    DoNodeDescription(node);
    AddLegend(FReportImage, FFootNotes);
    FReportImage.AddLine("c    Critical Lane Group");
    RenderSection(node);
}
