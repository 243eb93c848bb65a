#include "viewModelBaseGrid.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"

namespace {

constexpr std::string_view kAnd = " and ";

const char* SqlOperator(TFilterOperator comparison) {
    switch (comparison) {
    case foEqual: return "=";
    case foNotEqual: return "<>";
    default: return "Undefined Operator";
    }
}

std::string Condition(std::string field, int value, TFilterOperator comparison) {
    for (char& letter : field)
        letter = static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
    return field + SqlOperator(comparison) + std::to_string(value);
}

std::vector<std::string> DoImportFilterTextToStringList(std::string_view filter) {
    std::vector<std::string> conditions;
    while (!filter.empty()) {
        const std::size_t end = std::min(filter.find(kAnd), filter.size());
        conditions.emplace_back(filter.substr(0, end));
        filter.remove_prefix(std::min(end + kAnd.size(), filter.size()));
    }
    return conditions;
}

std::string DoExportFilterTextFromStringList(const std::vector<std::string>& conditions) {
    std::string filter;
    for (const std::string& condition : conditions)
        filter.append(filter.empty() ? "" : kAnd).append(condition);
    return filter;
}

const char* DoGetSQLColumnType(const TGridColumn& column) {
    if (column.Is<tCategoryColumn>()) return "";
    if (column.Is<tStringColumn>()) return "TEXT";
    return column.Is<tFloatColumn>() ? "REAL" : "INTEGER";
}

SqlValue Stored(const GridValue& value) {
    if (const bool* flag = std::get_if<bool>(&value)) return int64_t{*flag};
    if (const int64_t* whole = std::get_if<int64_t>(&value)) return *whole;
    if (const double* real = std::get_if<double>(&value)) return *real;
    const std::string* text = std::get_if<std::string>(&value);
    return text ? *text : std::string();
}

} // namespace

// ---- rows and records ----

int TGridController::DoGetGridVisibileRowIndexForRecord(int iRecord) const {
    for (int row = 0; row < std::ssize(fRowList); ++row)
        if (fRowList[row].fVisible && iRecord-- == 0) return row;
    return 0;
}

int TGridController::DoGetGridFilteredRecordIndexFromRowList(int iRow) const {
    if (iRow < 0 || iRow >= std::ssize(fRowList)) return 0;
    return static_cast<int>(
        std::count_if(fRowList.begin(), fRowList.begin() + iRow, std::mem_fn(&TGridRow::fVisible)));
}

const TGridRow& TGridController::DoGetGridVisibileRowForRecordIndex(int iRecord) const {
    return fRowList.at(DoGetGridVisibileRowIndexForRecord(iRecord));
}

// ---- the network behind them ----

TSSignal* TviewModelBaseGrid::fNode() const {
    return fNetwork && fNodeID > 0 ? AsSignal(fNetwork->NetNode(fNodeID)) : nullptr;
}

TCLaneGroup* TviewModelBaseGrid::GetLaneGroup(const TGridRow& senderRow) const {
    return fNode() ? fNode()->GetLG(senderRow.fApproachId, senderRow.fDirection) : nullptr;
}

TGridRow* TviewModelBaseGrid::DoGetRowByApproachIDAndDirectionEnum(int aApproachID,
                                                                   DirectionEnum aDirection) {
    for (TGridRow& row : fGridController.fRowList)
        if (row.fApproachId == aApproachID && row.fDirection == aDirection) return &row;
    return nullptr;
}

int TviewModelBaseGrid::DoFollowGridRowDirectionToNearestNeighbor(const TCNode& aCurrentNode,
                                                                  const TGridRow& aGridRow) const {
    if (aCurrentNode.IsIntersection()) {
        const TCLaneGroup* group = GetLaneGroup(aGridRow);
        return group ? group->mDestinationNodeId : -1;
    }
    const int approach = aGridRow.fApproachId;
    return aCurrentNode.GetAdjacentNodeId(
        aCurrentNode.IsBend() ? aCurrentNode.FindClassicThruApproachId(approach) : approach);
}

bool TviewModelBaseGrid::DoValidateInputValue(const TGridColumn& senderColumn, GridValue& aValue,
                                              std::string& aResult) {
    const bool empty = std::holds_alternative<std::monostate>(aValue);
    const auto replace = [&](GridValue value, const char* message) {
        aValue = std::move(value);
        if (!empty) aResult = message;
    };
    const bool number =
        std::holds_alternative<int64_t>(aValue) || std::holds_alternative<double>(aValue);
    aResult.clear();
    if (senderColumn.Is<tStringColumn>()) {
        if (!std::holds_alternative<std::string>(aValue))
            replace(std::string(), "Invalid String assignment in data field ");
    } else if (senderColumn.Is<tFloatColumn>()) {
        if (!number) replace(int64_t{0}, "Invalid Floating Point assignment in data field ");
    } else if (senderColumn.Is<tNumberColumn>()) {
        constexpr double kLargest = 1e18;
        if (!number) replace(int64_t{0}, "Invalid Integer assignment in data field ");
        if (const double* real = std::get_if<double>(&aValue))
            aValue = static_cast<int64_t>(std::clamp(*real, -kLargest, kLargest));
    } else if (senderColumn.Is<tBooleanColumn>()) {
        if (!std::holds_alternative<bool>(aValue))
            aResult = "Invalid Boolean  assignment in data field ";
    } else {
        throw TPonError("Column Type not defined");
    }
    return aResult.empty();
}

// ---- which rows show ----

bool TviewModelBaseGrid::DoGetApproachUTurnShown(const TCLaneGroup& aLaneGroup) {
    const TCLaneGroup* turn = aLaneGroup.LaneGroupApproach().GetLaneGroup(LN_U_TURN);
    return turn &&
           (CarriesTraffic(*turn) || turn->mLaneGroupLanesNumber > 0 || turn->mIsSharedBySettings);
}

bool TviewModelBaseGrid::DoUserCTRLUToggle(const TGridRow& senderRow) {
    const TCLaneGroup* group = GetLaneGroup(senderRow);
    TGridRow* turn = DoGetRowByApproachIDAndDirectionEnum(senderRow.fApproachId, LN_U_TURN);
    if (!group || !turn || (turn->fVisible && DoGetApproachUTurnShown(*group))) return false;
    turn->fVisible = !turn->fVisible;
    if (turn->fVisible)
        fAskedUTurns.insert(senderRow.fApproachId);
    else
        fAskedUTurns.erase(senderRow.fApproachId);
    DoApplyFilterToGridDataset();
    return true;
}

std::string TviewModelBaseGrid::DoBuildGridDataFilterList() const {
    std::vector<std::string> conditions;
    for (const TGridRow& row : fGridController.fRowList)
        if (!row.fVisible) conditions.push_back("Label <> " + SqlText(row.fLabel));
    return conditions.empty() ? "" : "(" + DoExportFilterTextFromStringList(conditions) + ")";
}

void TviewModelBaseGrid::AddDatasetFilter(const std::string& aFieldName, int aValue,
                                          TFilterOperator aOperator) {
    std::vector<std::string> conditions = DoImportFilterTextToStringList(fGridDataset.Filter());
    const std::string added = Condition(aFieldName, aValue, aOperator);
    if (std::ranges::count(conditions, added) == 0) conditions.push_back(added);
    fGridDataset.SetFilter(DoExportFilterTextFromStringList(conditions));
}

void TviewModelBaseGrid::RemoveDatasetFilter(const std::string& aFieldName, int aValue,
                                             TFilterOperator aOperator) {
    std::vector<std::string> conditions = DoImportFilterTextToStringList(fGridDataset.Filter());
    std::erase(conditions, Condition(aFieldName, aValue, aOperator));
    fGridDataset.SetFilter(DoExportFilterTextFromStringList(conditions));
}

// ---- the table ----

void TviewModelBaseGrid::DoBuildGridCells() {
    for (TGridColumn& column : fGridController.fColumnList)
        column.fCellList.assign(fGridController.fRowList.size(), {});
}

void TviewModelBaseGrid::DoRecreateTable() {
    std::vector<MemoryTable::Column> columns;
    for (const TGridColumn& column : fGridController.fColumnList)
        columns.push_back({column.fName, DoGetSQLColumnType(column)});
    fGridDataset.Recreate(columns);
}

void TviewModelBaseGrid::DoFillTable() {
    std::vector<MemoryTable::Record> records;
    for (const TGridRow& row : fGridController.fRowList) {
        MemoryTable::Record& record = records.emplace_back();
        for (TGridColumn& column : fGridController.fColumnList) {
            bool isDefault = true;
            GridValue value;
            if (record.empty())
                value = row.fLabel;
            else if (column.OnGetData)
                value = column.OnGetData(column, row, isDefault);
            if (!fRefusal.empty() && column.fIsReadOnly && !record.empty()) {
                value = {};
                column.fCellList[row.fRowID].fDisabled = true;
            }
            column.fCellList[row.fRowID].FIsDefault = isDefault;
            record.push_back(Stored(value));
        }
    }
    fGridDataset.Fill(records);
}
