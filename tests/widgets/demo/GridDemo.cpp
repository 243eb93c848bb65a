#include "Arithmetic.h"
#include "PonGrapHelpUnit.h"
#include "PonPropUnit.h"
#include "StoredText.h"
#include <algorithm>
#include <cstdio>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QElapsedTimer>
#include <QPainter>
#include <QTabWidget>
#include <QVBoxLayout>

namespace {

constexpr int kFixed = 2, kPeriods = 2000, kCounts = 200, kMovements = 3;
constexpr const char* kDirections[] = {"EB", "WB", "NB", "SB", "SE", "NW", "NE", "SW"};
constexpr const char* kTurns[] = {"L", "T", "R"};
constexpr int kWeatherCol = kFixed; // chosen from a list, the others are typed

// Traffic counts by period and movement, larger than any real one.
class CountTable : public TStringGrid2 {
public:
    CountTable() : weather(new QComboBox(viewport())) {
        SetOptions({goFixedVertLine, goFixedHorzLine, goVertLine, goHorzLine, goRangeSelect, goTabs, goThumbTracking, goEditing,
                    goColSizing, goDrawFocusSelected});
        SetColCount(kFixed + kCounts);
        SetRowCount(kFixed + kPeriods);
        SetFixedCols(kFixed);
        SetFixedRows(kFixed);
        SetDefaultColWidth(44);
        SetDefaultRowHeight(19);
        SetColWidths(0, 52);
        SetColWidths(1, 52);
        SetColWidths(kWeatherCol, 72);
        SetLineColors(QColor(0xD4, 0xD8, 0xDE), QColor(0xA8, 0xB0, 0xBA));
        SetFixedColor(QColor(0xEC, 0xF0, 0xF4));
        FillHeaders();
        FillCounts();
        OfferWeather();
        OnCellLook = [](int col, int row, TCellLook& look) {
            look.alignment = row < kFixed || col < kFixed ? Qt::AlignCenter : Qt::AlignRight | Qt::AlignVCenter;
            if (col == kWeatherCol && row >= kFixed) look.alignment = Qt::AlignLeft | Qt::AlignVCenter;
            if (row == 0) look.bold = true;
            if (row >= kFixed && col >= kFixed && row % 2 == 1) look.back = QColor(0xF6, 0xF9, 0xFC);
        };
    }

    void ShowNight(bool shown) { // periods before six o'clock
        const int height = DefaultRowHeight();
        for (int period = 0; period < kPeriods; ++period)
            if (period % 96 < 24) SetRowHeights(kFixed + period, shown ? height : 0);
    }

private:
    void FillHeaders() {
        SetCells(0, 0, "Time Period");
        MergeCells({0, 0, 1, 0});
        SetCells(0, 1, "Begin");
        SetCells(1, 1, "End");
        SetCells(kWeatherCol, 0, "Weather");
        MergeCells({kWeatherCol, 0, kWeatherCol, 1});
        for (int col = kWeatherCol + 1, approach = 0; col < ColCount(); col += kMovements, ++approach) {
            SetCells(col, 0, std::string(kDirections[approach % 8]) + " " + std::to_string(approach / 8 + 1));
            MergeCells({col, 0, std::min(col + kMovements, ColCount()) - 1, 0});
            for (int turn = 0; turn < kMovements && col + turn < ColCount(); ++turn) SetCells(col + turn, 1, kTurns[turn]);
        }
    }

    void FillCounts() {
        BeginUpdate();
        for (int period = 0; period < kPeriods; ++period) {
            const auto time = [](int quarter) {
                char text[16];
                std::snprintf(text, sizeof text, "%d:%02d", quarter / 4 % 24, quarter % 4 * 15);
                return std::string(text);
            };
            SetCells(0, kFixed + period, time(period));
            SetCells(1, kFixed + period, time(period + 1));
            SetCells(kWeatherCol, kFixed + period, period % 5 == 0 ? "Rain" : "Dry");
            for (int col = kWeatherCol + 1; col < ColCount(); ++col)
                SetCells(col, kFixed + period, std::to_string((period * 37 + col * 91) % 1200));
        }
        EndUpdate();
    }

    void OfferWeather() {
        weather->addItems({"Dry", "Rain", "Snow", "Fog"});
        weather->hide();
        weatherEditor = {weather, [this](const std::string& text) { weather->setCurrentText(ShownText(text)); },
                         [this] { return StoredText(weather->currentText()); }};
        connect(weather, &QComboBox::activated, this, [this] { PostEditorText(); });
        OnCellEditor = [this](int col, int) { return col == kWeatherCol ? &weatherEditor : nullptr; };
    }

    QComboBox* weather;
    TCellEditor weatherEditor;
};

// One row of each kind, for two approaches of three movements; calculated values are twice the lanes.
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
            {riCombo, 0, 5, 0, {"None", "Yield", "Free", "Stop", "Signal"}, {}, "", "Right Turn Channelized"},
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
            SetColInfo({col <= 3 ? 4 : 6, col, std::string(col <= 3 ? "EB" : "WB") + kTurns[(col - 1) % 3]}, col);
        UpdateApproachCellSizes();
        const auto store = [this](int col, int row, int value, const std::string& text) {
            if (row == 3)
                for (int c = 1; c <= 6; ++c)
                    if (GetColApproachId(c) == GetColApproachId(col)) names[c] = text;
            values[row][col] = row == 4 ? OverridableRaw(MakeOverridden(value)) : value;
            Fill();
        };
        OnPostChange = store;
        OnRevert = [this](int col, int row, int, const std::string&) { values[row][col] = 0, Fill(); };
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
            SetCellOverridable(col, 4, IsOverridden(time) ? time : OverridableRaw(values[1][col] * 125));
            if (!main) SetCellLong(col, 4, 0, csDisabled);
            SetCellLong(col, 6, values[6][col], right ? csNormal : csDisabled);
            SetCellLong(col, 7, values[7][col], main ? csDisabled : csNormal);
            SetCellString(col, 8, main ? (col <= 3 ? "EB" : "WB") : "", main ? csNormal : csDisabled);
            SetCellLong(col, 9, MulDiv(values[2][col], 100, values[5][col]), csOutput);
            SetCellLong(col, 10, values[10][col], main ? csNormal : csDisabled);
        }
    }
    std::string names[7];
    int values[11][7] = {};
};

void Measure(CountTable& table) {
    table.resize(1500, 950);
    table.show();
    QApplication::processEvents();
    const auto report = [&](const char* what, auto step) {
        std::vector<double> frames;
        for (int i = 0; i < 400; ++i) {
            QElapsedTimer timer;
            timer.start();
            step(i);
            QApplication::processEvents();
            frames.push_back(static_cast<double>(timer.nsecsElapsed()) / 1e6);
        }
        std::sort(frames.begin(), frames.end());
        std::printf("%-28s median %5.2f ms, slowest %5.2f ms\n", what, frames[frames.size() / 2], frames.back());
    };
    report("one line down", [&](int) { table.ModifyScrollBar(sbVertical, scLineDown, 0); });
    report("a page down", [&](int i) { table.ModifyScrollBar(sbVertical, i < 40 ? scPageDown : scPageUp, 0); });
    report("thumb dragged, all painted", [&](int i) { table.SetTopRow(kFixed + i * 4), table.InvalidateAll(); });
    report("one column right", [&](int i) { table.ModifyScrollBar(sbHorizontal, i < 150 ? scLineDown : scLineUp, 0); });
    report("cursor down", [&](int) { table.KeyDown(Key::Down, Qt::NoModifier); });
}

} // namespace

int main(int count, char** arguments) {
    QApplication application(count, arguments);
    QWidget window;
    window.setWindowTitle("Grid");
    auto* table = new CountTable;
    if (count > 1 && std::string_view(arguments[1]) == "measure") {
        Measure(*table);
        delete table;
        return 0;
    }
    auto* night = new QCheckBox("Show the night hours");
    QObject::connect(night, &QCheckBox::toggled, table, [table](bool shown) { table->ShowNight(shown); });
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
