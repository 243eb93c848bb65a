#include "LuGridValues.h"
#include <QtWidgets>

namespace harbek {
namespace {

enum class Cell { Ticked, Worded, Figured, Factor };

struct RateColumn {
    const char *field, *title, *choice;
    Cell cell;
    bool shownAtFirst = false;
};

constexpr RateColumn kColumns[] = {
    {"Selected", "Selected", "", Cell::Ticked, true},
    {"VersionName", "Version", "Data Version", Cell::Figured, true},
    {"Code", "ITE", "ITE Number", Cell::Figured},
    {"CategoryName", "Category", "Land Use Category", Cell::Worded},
    {"TitleName", "Title", "Title Name", Cell::Worded},
    {"DOWName", "Day", "Day", Cell::Worded, true},
    {"PeriodName", "Period", "Period", Cell::Worded, true},
    {"AdjFactor", "Adj Factor", "Adjustment Factor", Cell::Factor, true},
    {"AvgRate", "Avg Rate", "Average Rate", Cell::Figured, true},
    {"RateMin", "Rate Min", "Minimum Rate", Cell::Figured},
    {"RateMax", "Rate Max", "Maximum Rate", Cell::Figured},
    {"NoOfStudies", "Studies", "Number of Studies", Cell::Figured, true},
    {"StdDev", "Std Dev", "Std. Deviation", Cell::Figured},
    {"AvgSize", "Avg Size", "Average Size", Cell::Figured},
    {"DistIn", "% Enter", "Distribution IN", Cell::Figured, true},
    {"DistOut", "% Exit", "Distribution Out", Cell::Figured, true},
    {"UseEquation", "UseEquation", "Use Equation", Cell::Ticked, true},
    {"Equation", "Equation", "Equation", Cell::Worded, true},
    {"Coefficient", "Coefficient", "Coefficient", Cell::Figured},
    {"Intercept", "Intercept", "Intercept", Cell::Figured},
    {"R2", "R2", "R2", Cell::Figured},
    {"XMin", "XMin", "Chart Domain (Min)", Cell::Figured},
    {"XMax", "XMax", "Chart Domain (Max)", Cell::Figured},
    {"TMin", "TMin", "Chart Range (Min)", Cell::Figured},
    {"TMax", "TMax", "Chart Range (Max)", Cell::Figured}};

constexpr const char* kSection = "Settings\\Settings";

std::string Key(std::size_t column) {
    return "CB" + std::to_string(column);
}

bool DoGetGridControl(std::size_t column) {
    return column == 0 ||
           HarbekSettings().ReadBool(kSection, Key(column), kColumns[column].shownAtFirst);
}

SqlColumn GridColumn(const RateColumn& column) {
    switch (column.cell) {
    case Cell::Ticked: return Tick(column.field, column.title);
    case Cell::Worded: return Words(column.field, column.title);
    case Cell::Factor: return Entry(column.field, column.title, 0, 2, 0, 9999.99);
    case Cell::Figured: break;
    }
    return Figure(column.field, column.title);
}

} // namespace

std::vector<SqlColumn> RateGridColumns() {
    std::vector<SqlColumn> columns;
    for (const RateColumn& column : kColumns) {
        columns.push_back(GridColumn(column));
        columns.back().hidden = !DoGetGridControl(columns.size() - 1);
    }
    return columns;
}

TfrmLuGridValues::TfrmLuGridValues(QWidget* owner, TdmData& module)
    : TBaseForm(owner, module, "frmLuGridValues", "User Preferences for Grid Display") {
    constexpr int kRows = 12;
    auto* choices = new QGridLayout;
    for (int column = 1; column < std::ssize(kColumns); ++column) {
        QCheckBox* box = boxes[column] = new QCheckBox(kColumns[column].choice);
        box->setChecked(DoGetGridControl(column));
        choices->addWidget(box, (column - 1) % kRows, (column - 1) / kRows);
    }
    const auto tick = [this](std::optional<bool> all) {
        return [this, all] {
            for (const auto& [column, box] : boxes)
                box->setChecked(all.value_or(kColumns[column].shownAtFirst));
        };
    };
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(Heading("Select columns to display in rate table...."));
    rows->addLayout(choices);
    rows->addLayout(InRow({Button("Default", "Reset to default selection.", tick({})),
                           Button("Select All", "Select all choices.", tick(true)),
                           Button("Clear All", "Clear all choices.", tick(false)), nullptr,
                           OkCancelButtons("OK", "")}));
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint); // no close box
}

void TfrmLuGridValues::accept() {
    const IniFile::Batch batch(HarbekSettings());
    HarbekSettings().WriteBool(kSection, Key(0), true);
    for (const auto& [column, box] : boxes)
        HarbekSettings().WriteBool(kSection, Key(column), box->isChecked());
    TBaseForm::accept();
}

} // namespace harbek
