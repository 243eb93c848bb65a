#pragma once
#include "PonEngineTypes.h"
#include "PonModelTypes.h"
#include "PonPropUnit.h"
#include <concepts>

class TCApproach;
class TCLaneGroup;
class TCNode;
class TSNetwork;
class TSPhase;

// A row of a property sheet is said once, as a value; TPropForm lays it out, fills it and routes
// its edits:
//
//   {.label = "Lane Width (ft)",
//    .tip = "Average lane width (8 ft to 16 ft)",
//    .type = riNumber,
//    .limits = {8, 16},
//    .metric = {.label = "Lane Width (m)",
//               .tip = "Average lane width (2.4 m to 4.8 m)",
//               .decimals = 1,
//               .limits = {24, 48}},
//    .where = AtMovement,
//    .show = [](Cell c) { return c.group->mLaneWidth; },
//    .store = itLaneWidth}
//
// Values are integers with implied decimals, as the network keeps them. Rows that several sheets
// have are in CommonRows.h.

// What one column stands for. It holds while a cell is filled or an edit is stored, and is not to
// be kept.
struct SheetCell {
    TSNetwork& net;
    TCNode* node = nullptr; // null only in a sheet of several nodes
    int col = 0, approachId = 0, movement = 0, parameter = 0; // of the column's TColInfo
    TCApproach* approach = nullptr;                           // null in columns that are no leg
    TCLaneGroup* group = nullptr; // null at bends and ends of streets too
    TSPhase* phase = nullptr;     // the one phase that the column edits, in sheets that have such
};
using Cell = const SheetCell&;

// Where a row has a cell; in other columns it is blank, and neither read nor written.
bool AtApproach(Cell c);
bool AtMainMovement(Cell c); // what holds for a whole approach stands in one of its columns
bool AtMovement(Cell c);
bool AtLanes(Cell c); // a movement with lanes of its own
bool AtRightmostMovement(Cell c);
bool AtPhase(Cell c);

// What a cell shows: a number, a text, or an overridable value as they are; else one of the
// functions below.
struct CellValue {
    template <std::integral Number>
    CellValue(Number number, eCellStat state = csNormal)
        : number(static_cast<int>(number)), state(state) {}
    CellValue(SIM_Overridable value) : number(static_cast<int>(value.mDataAndFlag)) {}
    CellValue(std::string text, eCellStat state = csNormal)
        : text(std::move(text)), isText(true), state(state) {}
    CellValue(const char* text, eCellStat state = csNormal) : CellValue(std::string(text), state) {}

    int number = 0;
    std::string text;
    bool isText = false;
    eCellStat state = csNormal;
};
CellValue Blank();
CellValue ReadOnly(CellValue value); // calculated, in a row that can be edited elsewhere
CellValue RedIf(bool condition, CellValue value); // overridden, in conflict or in error

// What the user entered: the limited number, the place of a choice, 0 or 1 of a check box; and the
// same as text.
struct Entry {
    int value = 0;
    std::string text;
};

// How a row is written: by the item of a setter of the approach, lane group, node or phase, which
// keeps the undo record and knows what a revert means; or by a function, which uses setters or a
// NodeEdit, and never sees a revert.
class RowStore {
public:
    using Function = std::function<void(Cell, const Entry&)>;
    RowStore() = default;
    RowStore(eAprItem item);
    RowStore(eLGItem item);
    RowStore(SIM_DataTypeEnum item);
    RowStore(ePhItem item);
    template <std::invocable<Cell, const Entry&> Store>
    RowStore(Store store) : write(std::move(store)) {}
    static RowStore TakingReverts(Function store); // one that hands kBackToComputed on to a setter

    void operator()(Cell c, const Entry& entry) const;
    bool TakesReverts() const { return takesReverts; }

private:
    Function write;
    bool takesReverts = false;
};

struct RowLimits {
    int min = 0, max = 0; // of the stored integer; for a text, max is its length
};

// What differs in a metric network; what is left out stays.
struct MetricRow {
    std::string label{}, tip{};
    int decimals = -1;
    RowLimits limits{};
};

struct SheetRow {
    std::string label{}, tip{};
    eRowType type = riOutput; // an riNumber with decimals is an riDecimal
    int decimals = 0;
    RowLimits limits{};
    MetricRow metric{};
    std::vector<std::string> choices{}; // of an riCombo
    int picture = -1;                   // beside the label: TRowInfo::picNumb
    bool isCommand = false;             // as in TRowInfo

    std::function<bool(Cell)> where{}; // every column when left out
    std::function<CellValue(Cell)> show{};
    RowStore store{};
    std::function<void(Cell)> revert{}; // F12, where the store takes none; else nothing happens
    // the choices of an riComboDyn; the entry is the chosen text
    std::function<std::vector<std::string>(Cell)> offer{};
    // a value below it is red, and a revert stores it
    std::function<std::optional<int>(Cell)> floor{};

    bool Applies(Cell c) const { return !where || where(c); }
    TRowInfo Info(bool metricNetwork) const;
};
using SheetRows = std::vector<SheetRow>;

SheetRows Joined(std::initializer_list<SheetRows> parts);
