#include "AllWayTables.h"
#include "CommonExceptionsUnit.h"
#include "CommonNameTables.h"
#include "GeneralNumber.h"
#include "HcmSections.h"
#include "HcmSectionTables.h"
#include "PonNetworkSUnit.h"
#include "PonTIAVolumes.h"
#include "StopAnalysis.h"
#include "TwoWayTables.h"

// All-way and two-way stops.

namespace {

using Column = MovementColumn;
using Rows = TableRows<Column>;

Rows MovementRows() {
    return {
        {"Movement", &Column::Name, {}, lfNewSection},
        LaneConfigurationRow(),
        {"Traffic Vol, veh/h", [](Column& c) { return IntToAnsiStr(c.group->mLaneGroupVolume); }},
        {"Future Vol, veh/h", [](Column& c) { return IntToAnsiStr(GetTIAFutureVolume(c.group)); }}};
}

TableRow<Column> HeavyVehiclesRow() {
    return {"Heavy Vehicles, %", [](Column& c) { return IntToAnsiStr(c.group->mHeavyVehicles); }};
}

void AddNotes(TSReportImage& image, const char* notes) {
    image.AddLine("Notes", lfNewSection);
    image.AddLine(notes);
}

// Below the movements, in as many tables as the width of the page asks for.
template <class Lane>
void AddLaneTables(TReportWriter& writer, const char* heading, const ResultRows<Lane>& results,
                   const std::vector<Lane>& lanes) {
    constexpr int kFewestPerTable = 8; // the image has room for five tables
    TableRows<Lane> rows = {{heading, &Lane::name}};
    Append(rows, PrintedRows<Lane>(results, std::identity()));
    const std::ptrdiff_t perTable =
        std::max(writer.FPrintContext->NumbColumns() - 1, kFewestPerTable);
    auto next = lanes.begin();
    do {
        std::vector<Lane> some(next, next + std::min(perTable, lanes.end() - next));
        next += std::ssize(some);
        writer.FReportImage.SetCurAfterLastRow();
        writer.FReportImage.StartNewSection();
        AddTable(writer.FReportImage, WithWideLabels(rows), some);
    } while (next != lanes.end());
}

// ---- all-way ----

template <class E> Rows AllWayInputRows(const TCNetwork& net) {
    constexpr int kPeriodWithoutPeak = 30; // minutes
    const bool peak = net.mAnalysisPeriodMins < kPeriodWithoutPeak;
    Rows rows = MovementRows();
    Append(rows,
           {{"Peak Hour Factor",
             [peak](Column& c) {
                 if (peak) return FixedToStr(c.group->GetPeakHourFactor(), 2);
                 return std::string(E::is6th ? "100" : "1.00");
             }},
            HeavyVehiclesRow(),
            {"Mvmt Flow", [](Column& c) { return IntToAnsiStr(GetTIAAdjustedFlow(*c.group)); }},
            {"Number of Lanes",
             [](Column& c) { return IntToAnsiStr(c.group->mLaneGroupLanesNumber); }}});
    return FilledWhen([](const Column& c) { return c.HasGroup(); }, rows);
}

// ---- two-way ----

using namespace twsc;

bool IsTwoWayMovement(const Column& c) {
    return c.group && (c.movement != LN_U_TURN || c.group->mLaneGroupLanesNumber > 0 ||
                       CarriesTraffic(*c.group));
}

std::string StorageLength(Column& c) {
    const SIM_StorageType bay = c.approach->StorageType(c.movement);
    if (bay != STORAGE_LEFT && bay != STORAGE_RIGHT) return "-";
    const auto side = bay == STORAGE_LEFT ? SIM_LEFT : SIM_RIGHT;
    return OverridableValue(c.approach->mFStorageLanes[side]) >= 1
               ? c.Distance(c.approach->mStorageLength[side])
               : "-";
}

class TwoWayTable {
public:
    TwoWayTable(const HCM6th_TWSC_IN& computed, const std::vector<Column>& shown)
        : record(computed), columns(shown) {}

    // Its cells set `notes`; the table must outlive them.
    Rows All() {
        const double delay = record.IntersectionInformation.controlDelay_intersection;
        Rows rows = {
            {"Intersection"},
            TotalRow("Int Delay, s/veh", delay == kNotComputed ? "-" : Rounded(delay, 1), columns)};
        for (const Rows& part : {MovementRows(), Inputs(), Results(), OfApproach()})
            Append(rows, FilledWhen(IsTwoWayMovement, part));
        return rows;
    }

    bool notes = false; // a sign in a cell needs its note

private:
    using Movement = HCM6thMovementInformationT;
    static constexpr const char *kStage1 = "          Stage 1", *kStage2 = "          Stage 2";

    TwscMovement Of(const Column& c) const {
        return TwscMovementOf(record, *c.approach, c.movement);
    }

    std::string Noted(const std::string& sign) {
        notes = true;
        return sign;
    }

    Rows Inputs() const {
        return {{"Conflicting Peds, #/hr",
                 [](Column& c) {
                     return IntToAnsiStr(c.movement == LN_THRU ? 0
                                                               : c.group->mLaneGroupConflictPeds);
                 }},
                {"Sign Control ",
                 [](Column& c) { return kSignControlNames.at(c.approach->mApproachUnsigType); }},
                {"RT Channelized",
                 [](Column& c) {
                     return c.approach->FindRightestDirection() == c.movement
                                ? RightChannelName(*c.approach)
                                : "-";
                 }},
                {"Storage Length", StorageLength},
                {"Veh in Median Storage, #",
                 [this](Column& c) {
                     return c.IsPrime() && Of(c).approach
                                ? IntToAnsiStr(Of(c).approach->numberOfVehiclesInMedianStorage)
                                : "-";
                 }},
                {"Grade, %",
                 [](Column& c) { return c.IsPrime() ? IntToAnsiStr(c.approach->mGrade) : "-"; }},
                {"Peak Hour Factor",
                 [](Column& c) { return IntToAnsiStr(c.group->GetPeakHourFactor()); }},
                HeavyVehiclesRow(),
                {"Mvmt Flow", [](Column& c) { return IntToAnsiStr(GetTIAAdjustedFlow(*c.group)); }},
                {" "}};
    }

    TableRow<Column> Result(const char* label,
                            std::function<std::string(const Movement&)> text) const {
        return {label,
                [this, text](Column& c) { return Of(c).results ? text(*Of(c).results) : ""; }};
    }

    TableRow<Column> Flow(const char* label, double Movement::*field) const {
        return Result(label,
                      [field](const Movement& m) { return m.*field < 0 ? "-" : Whole(m.*field); });
    }

    TableRow<Column> Headway(const char* label, double Movement::*field) const {
        return Result(
            label, [field](const Movement& m) { return m.*field <= 0 ? "-" : General(m.*field); });
    }

    TableRow<Column> Capacity(const char* label, double Movement::*field) {
        return Result(label, [this, field](const Movement& m) -> std::string {
            const double capacity = m.*field;
            if (capacity == kOverCapacity) return Noted("~");
            if (capacity == kNotComputed) return "-";
            const std::string platoon = m.isAllConflictingVolumeInPlatoon ? Noted("*") : "";
            return platoon + (capacity != 0 && capacity < m._flowRate ? Noted("~ ") : "") +
                   Whole(capacity);
        });
    }

    // An approach's own figures stand in the first of its columns.
    TableRow<Column> Once(const char* label, std::function<std::string(const TwscMovement&)> text,
                          TLineFormat format = lfNone) const {
        const auto cell = [this, text](Column& c) {
            const auto isOfApproach = [&](const Column& other) {
                return other.approach == c.approach && IsTwoWayMovement(other);
            };
            return Of(c).approach && &*std::ranges::find_if(columns, isOfApproach) == &c
                       ? text(Of(c))
                       : "";
        };
        return {label, cell, {}, format};
    }

    Rows Results() {
        return {Once(
                    "Major/Minor",
                    [](const TwscMovement& m) { return m.Role() + std::string(1, m.number); },
                    lfNewSection),
                Flow("Conflicting Flow All", &Movement::_conflictingFlowRate),
                Flow(kStage1, &Movement::_conflictingFlowRate_stage1),
                Flow(kStage2, &Movement::_conflictingFlowRate_stage2),
                Headway("Critical Hdwy", &Movement::_criticalHeadway),
                Headway("Critical Hdwy Stg 1", &Movement::_criticalHeadway_stage1),
                Headway("Critical Hdwy Stg 2", &Movement::_criticalHeadway_stage2),
                Headway("Follow-up Hdwy", &Movement::_followUpHeadway),
                Capacity("Pot Cap-1 Maneuver", &Movement::_potentialCapacity),
                Capacity(kStage1, &Movement::_potentialCapacity_stage1),
                Capacity(kStage2, &Movement::_potentialCapacity_stage2),
                Result("Platoon blocked, %",
                       [](const Movement& m) {
                           return m.proportionTimeBlockedByPlatoon < 0
                                      ? "-"
                                      : Positive(PercentBlocked(m));
                       }),
                Capacity("Mov Cap-1 Maneuver", &Movement::_movementCapacity),
                Capacity("Mov Cap-2 Maneuver", &Movement::_movementCapacity_TwoStage),
                Capacity(kStage1, &Movement::_movementCapacity_stage1),
                Capacity(kStage2, &Movement::_movementcapacity_stage2),
                {" "}};
    }

    Rows OfApproach() {
        const auto delay = [this](const TwscMovement& m) -> std::string {
            const double seconds = m.approach->controlDelay_approach;
            if (seconds == kOverCapacity) return Noted("~");
            if (seconds == kNotComputed) return "";
            notes |= seconds > TwoWayResults::kLongDelay;
            return TwoWayResults::DelayText(seconds);
        };
        return {
            Once(
                "Approach",
                [](const TwscMovement& m) { return std::string(m.approach->recordName.view()); },
                lfNewSection),
            Once("HCM Control Delay, s", delay),
            Once("HCM LOS",
                 [](const TwscMovement& m) {
                     return m.approach->signControl != 0
                                ? Figure(m.approach->levelOfService_approach).text
                                : "";
                 }),
            {" "}};
    }

    const HCM6th_TWSC_IN& record;
    const std::vector<Column>& columns;
};

// ---- pedestrians at a two-way stop ----

void WriteApproach(TSReportImage& image, const TwscCrosswalk& main) try {
    using Walk = TwscCrosswalk;
    std::vector columns = {main};
    AddTable(
        image,
        WithWideLabels<Walk>({{"Approach"},
                              {"Approach Direction ",
                               [](Walk& c) { return kApproachNames[c.approach.mApproachId]; }},
                              {"Median Present? ", [](Walk& c) { return YesNo(c.HasMedian()); }},
                              {"Approach Delay(s)",
                               [](Walk& c) { return WalkersDelay(c.Results().ApproachDelay, 1); }},
                              {"Level of Service",
                               [](Walk& c) { return std::string(1, c.Results().ApproachLOS); }}}),
        columns);
} catch (std::exception& e) {
    RaisePreparedException(e, main.edition.key + std::string("TWSC_WriteApproach"));
}

void WriteCrosswalks(TSReportImage& image, const TwscCrosswalk& main) try {
    using Place = const TwscCrosswalk*; // null for the empty column before a crosswalk
    const TwscCrosswalk additional{main.approach, main.edition, TWSCCrosswalk::Additional};
    std::vector<Place> columns = {nullptr, &main};
    if (main.HasMedian()) columns.insert(columns.end(), {nullptr, &additional});
    TableRows<Place> rows = {{"Crosswalk"}};
    Append(rows, PrintedRows<Place>(
                     TwscCrosswalkRows(Medium::Report, main.approach.ApproachNet().mIsMetric),
                     std::identity()));
    rows.push_back({});
    AddTable(image, rows, columns);
} catch (std::exception& e) {
    RaisePreparedException(e, main.edition.key + std::string("TWSC_WriteCrosswalks"));
}

} // namespace

template <class E> void DoCreateReportAWSC(TReportWriter& writer, TCNode& node) {
    const auto analysis = StopAnalysis<E>::RunAllWay(node);
    BeginHcmSection(writer, node, std::string(E::shortName) + " AWSC");
    if (!analysis.allWay)
        return RenderRefusal(writer,
                             analysis.refusal.empty() ? kNoAllWayMovements<E> : analysis.refusal);

    const HCM6th_AWSC_IN& record = *analysis.allWay;
    writer.DoSetupColumns(E::is6th ? rptHCM6thAWSCDetail : rptHCM2010AWSCDetail, {}, node);
    std::vector<Column> columns = writer.Columns();
    const auto approach = [&](const Column& c) {
        return AwscApproachUnder(record, c.approachId, c.movement);
    };
    Rows rows = {
        {"Intersection"},
        TotalRow("Intersection Delay, s/veh",
                 Rounded(record.IntersectionInformation.controlDelay_intersection, 1), columns),
        TotalRow("Intersection LOS",
                 Figure(record.IntersectionInformation.levelOfService_intersection).text, columns),
        {}};
    Append(rows, AllWayInputRows<E>(writer.Net()));
    Append(rows, PrintedRows<Column>(AwscApproachRows(), approach, lfNewSection));
    AddTable(writer.FReportImage, rows, columns);
    if (!std::ranges::all_of(columns, approach)) writer.FReportImage.AddLine(" ");
    AddLaneTables(writer, "Lane", AwscLaneCells(), AwscLaneColumns(record));
    writer.RenderSection(node);
}

template <class E> void DoCreateReportTWSC(TReportWriter& writer, TCNode& node) {
    const auto analysis = StopAnalysis<E>::RunTwoWay(node);
    BeginHcmSection(writer, node, std::string(E::shortName) + " TWSC");
    if (!analysis.twoWay)
        return RenderRefusal(writer, analysis.refusal.empty()
                                         ? "No input data to perform Two Way Analysis"
                                         : analysis.refusal);

    TSReportImage& image = writer.FReportImage;
    writer.FPrintContext->StdTabs(TPrintContext::TabSet::TwoWayStop);
    writer.DoSetupColumns(E::is6th ? rptHCM6thTWSCDetail : rptHCM2010TWSCDetail, {}, node);
    std::vector<Column> columns = writer.Columns();
    TwoWayTable table(*analysis.twoWay, columns);
    AddTable(image, table.All(), columns);
    AddLaneTables(writer, "Minor Lane/Major Mvmt", TwscLaneRows(),
                  TwscLaneColumns(*analysis.twoWay, table.notes));
    if (table.notes)
        AddNotes(image, "~: Volume exceeds capacity       $: Delay exceeds 300s      "
                        "+: Computation Not Defined      *: All major volume in platoon");
    image.SetReportImageNode(node, nullptr, writer.FReportInfo.Display == rptColor);
    writer.Render();
    writer.FPrintContext->StdTabs();
}

template <class E> void DoCreateReportTWSCPed(TReportWriter& writer, TCNode& node) {
    constexpr std::size_t kPerImage = 2; // each takes two of its sections
    node.PerformTWSCPedestrianAnalysis(E::fields);
    const std::vector<TCApproach*> approaches = FreeApproaches(node);
    bool longDelay = false;
    for (std::size_t i = 0; i < approaches.size(); ++i) {
        if (i % kPerImage == 0)
            BeginHcmSection(writer, node,
                            E::is6th ? "HCM 6th Edition TWSC-Pedestrians"
                                     : "HCM 2010 TWSC-Pedestrians");
        else
            writer.FReportImage.StartNewSection();
        const TwscCrosswalk main{*approaches[i], E::fields, TWSCCrosswalk::Main};
        WriteApproach(writer.FReportImage, main);
        writer.FReportImage.StartNewSection();
        WriteCrosswalks(writer.FReportImage, main);
        longDelay |= main.Results().ApproachDelay > TwoWayResults::kLongDelay;
        if ((i + 1) % kPerImage != 0 && i + 1 != approaches.size()) continue;
        if (std::exchange(longDelay, false)) AddNotes(writer.FReportImage, "$: Delay exceeds 300s");
        writer.RenderSection(node);
    }
}

template void DoCreateReportAWSC<Hcm2010>(TReportWriter&, TCNode&);
template void DoCreateReportAWSC<Hcm6th>(TReportWriter&, TCNode&);
template void DoCreateReportTWSC<Hcm2010>(TReportWriter&, TCNode&);
template void DoCreateReportTWSC<Hcm6th>(TReportWriter&, TCNode&);
template void DoCreateReportTWSCPed<Hcm2010>(TReportWriter&, TCNode&);
template void DoCreateReportTWSCPed<Hcm6th>(TReportWriter&, TCNode&);
