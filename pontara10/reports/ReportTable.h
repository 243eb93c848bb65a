#pragma once
#include "NumberTexts.h"
#include "PonApproachIds.h"
#include "PonNodeSUnit.h"
#include "PonReportImgSUnit.h"
#include "PonReportInfoUnit.h"

// How a section says its table: one list of rows, each with its label and the way to its cell in
// any column.
//
//     const TableRow<MovementColumn> kRows[] = {
//         {"Movement", [](MovementColumn& c) { return c.Name(); }},
//         ...};
//     AddTable(image, kRows, columns);

// Rows that only some intersections need.
enum eRowSkip {
    roActuated,
    roParking,
    roTruck,
    roBus,
    roPed,
    roPedPhase,
    roBicycle,
    roTurnSpeed,
    roGrowth,
    roGrade,
    roWidth,
    roStorage,
    roVolDensity,
    roMidBlock,
    roDetect1,
    roDetect2,
    roDetect3,
    roDetect4,
    roDetect5
};
using TRowSkipOptions = EnumSet<eRowSkip>;
TRowSkipOptions UsedRowOptions(const TCNode& node);

// Signs in cells that are explained below the table.
enum eFootNote {
    fnSuper50,
    fnSuper95,
    fnDefactoLeft,
    fnDefactoRight,
    fnOverride,
    fnMultiVC,
    fnConflict,
    fnMetered
};
using TFootNotes = EnumSet<eFootNote>;
void AddLegend(TReportImage& image, TFootNotes notes);

constexpr int kPhaseOnlyColumn = 10; // in place of an approach

template <typename Action> void ForEachApproachInColumnOrder(const TCNode& node, Action action) {
    for (int place = 1; place <= 9; ++place)
        if (TSApproach* approach = SApproach(node, ApproachIdAtColumn(place))) action(*approach);
}

// Whether a group's outer lanes serve the neighbouring movements too.
struct SharedSides {
    bool left, right;
};
SharedSides SharedSidesOf(const TCLaneGroup& group);

// A column of the image with the objects that it names; those that don't exist are null.
struct MovementColumn {
    MovementColumn(const TCNetwork& net, const ReportColumn& column, TFootNotes& notes);

    std::string Name() const { return MovementName(approachId, movement); }
    bool HasGroup() const { return group; }
    bool HasVolume() const { return group && group->mLGTotalVolume > 0; }
    // carries the approach's figures
    bool IsPrime() const { return group && approach->FindPrimeDirection() == movement; }
    bool IsPhaseable() const { return group && approach->IsPhaseable(movement); }
    bool IsRightTurn() const { return movement >= LN_RIGHT_TURN; }
    std::string Distance(int length) const { return node.GetNodeNet().FormatDist(length); }

    // Cells that several tables have; all need the lane group, the last three a signal.
    std::string Lanes() const; // "<2>": shared to the left and to the right
    std::string ConflictingPeds() const;
    std::string ConflictingBicycles() const;
    std::string Parking() const;
    std::string TurnType() const;
    std::string Phases(SIM_ProtPermPhaseType use) const; // with "!" for a conflict
    // "0.95dl" where a shared lane works as a turn lane, else empty
    std::string DefactoRatio() const;

    TCNode& node;
    int approachId;
    DirectionEnum movement;
    TSApproach* approach = nullptr;
    TSLaneGroup* group = nullptr;
    TSTimePlan* plan = nullptr;
    TSPhase* phase = nullptr;
    TFootNotes& notes;
};

template <typename Column>
std::vector<Column> ColumnsOf(const TReportImage& image, const TCNetwork& net, TFootNotes& notes) {
    std::vector<Column> columns;
    for (const ReportColumn& column : image.columns) columns.emplace_back(net, column, notes);
    return columns;
}

template <typename Column> struct TableRow {
    std::string label;
    std::function<std::string(Column&)> cell{};      // none: a heading
    std::function<bool(const Column&)> filledWhen{}; // none: in every column
    TLineFormat format = lfNone;
    bool shown = true;
    bool lanePictures = false; // they stand in place of its cells
};

// Fills the image's current section, and leaves the current row below it. `Rows` holds
// TableRow<Column>.
template <typename Rows, typename Column>
void AddTable(TSReportImage& image, const Rows& rows, std::vector<Column>& columns) {
    for (const TableRow<Column>& row : rows) {
        if (!row.shown) continue;
        if (row.lanePictures) image.laneConfigRow = image.CurRow();
        if (row.format != lfNone) image.AddCurRowFormat(row.format);
        image.AddRowString(row.label);
    }
    image.SetSectionBottom();
    image.FinishFirstColumn();
    for (Column& column : columns) {
        image.StartColumn();
        image.ToSectionTopRow();
        for (const TableRow<Column>& row : rows)
            if (row.shown)
                image.AddRowString(row.cell && (!row.filledWhen || row.filledWhen(column))
                                       ? row.cell(column)
                                       : "");
    }
    image.ToSectionBottomRow();
}

// ---- cells ----
inline std::string Whole(double value) {
    return IntToAnsiStr(Round(value));
}
inline std::string Tenths(int tenths) { // always with its decimal
    return FixedToStr(tenths, 1);
}
inline std::string Percent(int value) {
    return IntToAnsiStr(value) + "%";
}
inline std::string Positive(int value) {
    return value > 0 ? IntToAnsiStr(value) : "";
}
inline std::string YesNo(bool yes) {
    return yes ? "Yes" : "No";
}
// halves to even; "Err" for what is no number or too large
std::string Rounded(double value, int decimals);
std::string ColumnEnds(int count); // carry a figure of a summary line to the end of a column

const char* ControlTypeName(const TCNode& node);
bool RunsFree(const TCTimePlan& plan); // without a fixed cycle
std::string LeadOrLag(const TCTimePlan& plan, int phase);
std::string LeadLagOptimised(const TCTimePlan& plan, int phase);
std::string RecallOf(const TCTimePlan& plan, int phase);

// A summary line with the node's capacity utilisation, computed now: `label` figure% tab
// `levelLabel` letter.
std::string IcuLine(TCNode& node, const std::string& label, const std::string& levelLabel);
std::string AnalysisPeriodLine(const TCNetwork& net);
