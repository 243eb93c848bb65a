#include "Arithmetic.h"
#include "CountTable.h"
#include "PonGrapHelpUnit.h"
#include "PonPropUnit.h"
#include <QApplication>
#include <QCheckBox>
#include <QTabWidget>
#include <QVBoxLayout>

namespace {

// One row of each kind, for two approaches of three movements; calculated values are twice the
// lanes.
class SampleSheet : public TPropSheet {
public:
    SampleSheet() {
        const TRowInfo rows[] = {
            {},
            {riNumber, 0, 8, 0, {}, {}, "0 to 8 lanes", "Lanes (#)"},
            {riNumber, 0, 20000, 0, {}, {}, "", "Traffic Volume (vph)"},
            {riLongString, 0, 60, 0, {}, {}, "", "Street Name"},
            {riOverDec, 0, 6000, 1, {}, {}, "", "Travel Time (s)"},
            {riDecimal, 25, 100, 2, {}, {}, "", "Peak Hour Factor"},
            {riCombo,
             0,
             5,
             0,
             {"None", "Yield", "Free", "Stop", "Signal"},
             {},
             "",
             "Right Turn Channelized"},
            {riCheck, 0, 2, 0, {}, {}, "", "Right Turn on Red?"},
            {riButton, 0, 0, 0, {}, {}, "", "Link OD Volumes"},
            {riOutput, 0, 20000, 0, {}, {}, "", "Adjusted Flow (vph)"},
            {riColor, 0, 0, 0, {}, {}, "", "Inside Color"},
        };
        SetColCount(7);
        SetRowCount(std::size(rows));
        SetDefaultColWidth(48);
        SetColWidths(0, 165);
        SetPicHeight(24);
        SetCells(0, 0, "LANE SETTINGS");
        for (int row = 0; row < RowCount(); ++row) SetRowInfo(rows[row], row);
        for (int col = 1; col <= 6; ++col)
            SetColInfo({col <= 3 ? 4 : 6, col,
                        std::string(col <= 3 ? "EB" : "WB") + kTurns[(col - 1) % 3]},
                       col);
        UpdateApproachCellSizes();
        const auto store = [this](int col, int row, int value, const std::string& text) {
            if (row == 3)
                for (int c = 1; c <= 6; ++c)
                    if (GetColApproachId(c) == GetColApproachId(col)) names[c] = text;
            values[row][col] = row == 4 ? OverridableRaw(MakeOverridden(value)) : value;
            Fill();
        };
        OnPostChange = store;
        OnRevert = [this](int col, int row, int, const std::string&) {
            values[row][col] = 0, Fill();
        };
        for (int col = 1; col <= 6; ++col) {
            names[col] = col <= 3 ? "Main Street" : "Harbour Boulevard West";
            values[1][col] = col % 3 == 2 ? 2 : 1;
            values[2][col] = 95 * col;
            values[5][col] = 92;
            values[10][col] = 0xC0A040;
        }
        Fill();
    }

private:
    void Fill() {
        const TSheetSetUp setUp(*this);
        for (int col = 1; col <= 6; ++col) {
            const bool main = col % 3 == 2, right = col % 3 == 0;
            for (int row : {1, 2, 5}) SetCellLong(col, row, values[row][col], csNormal);
            SetCellString(col, 3, names[col], csNormal);
            const SIM_Overridable time = OverridableRaw(values[4][col]);
            SetCellOverridable(col, 4,
                               IsOverridden(time) ? time : OverridableRaw(values[1][col] * 125));
            if (!main) SetCellLong(col, 4, 0, csDisabled);
            SetCellLong(col, 6, values[6][col], right ? csNormal : csDisabled);
            SetCellLong(col, 7, values[7][col], main ? csDisabled : csNormal);
            const char* direction = col <= 3 ? "EB" : "WB";
            SetCellString(col, 8, main ? direction : "", main ? csNormal : csDisabled);
            SetCellLong(col, 9, MulDiv(values[2][col], 100, values[5][col]), csOutput);
            SetCellLong(col, 10, values[10][col], main ? csNormal : csDisabled);
        }
    }
    std::string names[7];
    int values[11][7] = {};
};

} // namespace

int main(int count, char** arguments) {
    QApplication application(count, arguments);
    QWidget window;
    window.setWindowTitle("Grid");
    auto* table = new CountTable;
    auto* night = new QCheckBox("Show the night hours");
    QObject::connect(night, &QCheckBox::toggled, table,
                     [table](bool shown) { table->ShowNight(shown); });
    table->ShowNight(false);
    table->SetRow(kFixed + 24);
    auto* counts = new QWidget;
    auto* above = new QVBoxLayout(counts);
    above->addWidget(night);
    above->addWidget(table);
    auto* tabs = new QTabWidget;
    tabs->addTab(counts, "2,000 x 200 counts");
    tabs->addTab(new SampleSheet, "Property sheet");
    (new QVBoxLayout(&window))->addWidget(tabs);
    if (count > 1 && std::string_view(arguments[1]) == "sheet") tabs->setCurrentIndex(1);
    window.resize(1200, 700);
    window.show();
    table->setFocus();
    return QApplication::exec();
}
