#pragma once
#include "PonStringGridUnit.h"
#include "StoredText.h"
#include <cstdio>
#include <QComboBox>

inline constexpr int kFixed = 2, kPeriods = 2000, kCounts = 200, kMovements = 3;
inline constexpr const char* kDirections[] = {"EB", "WB", "NB", "SB", "SE", "NW", "NE", "SW"};
inline constexpr const char* kTurns[] = {"L", "T", "R"};
inline constexpr int kWeatherCol = kFixed; // chosen from a list, the others are typed

// Traffic counts by period and movement, larger than any real one.
class CountTable : public TStringGrid2 {
public:
    CountTable() : weather(new QComboBox(viewport())) {
        SetOptions({goFixedVertLine, goFixedHorzLine, goVertLine, goHorzLine, goRangeSelect, goTabs,
                    goThumbTracking, goEditing, goColSizing, goDrawFocusSelected});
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
            look.alignment =
                row < kFixed || col < kFixed ? Qt::AlignCenter : Qt::AlignRight | Qt::AlignVCenter;
            if (col == kWeatherCol && row >= kFixed)
                look.alignment = Qt::AlignLeft | Qt::AlignVCenter;
            if (row == 0) look.bold = true;
            if (row >= kFixed && col >= kFixed && row % 2 == 1)
                look.back = QColor(0xF6, 0xF9, 0xFC);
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
        for (int col = kWeatherCol + 1, approach = 0; col < ColCount();
             col += kMovements, ++approach) {
            SetCells(col, 0,
                     std::string(kDirections[approach % 8]) + " " +
                         std::to_string(approach / 8 + 1));
            MergeCells({col, 0, std::min(col + kMovements, ColCount()) - 1, 0});
            for (int turn = 0; turn < kMovements && col + turn < ColCount(); ++turn)
                SetCells(col + turn, 1, kTurns[turn]);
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
        weatherEditor = {
            weather, [this](const std::string& text) { weather->setCurrentText(ShownText(text)); },
            [this] { return StoredText(weather->currentText()); }};
        connect(weather, &QComboBox::activated, this, [this] { PostEditorText(); });
        OnCellEditor = [this](int col, int) {
            return col == kWeatherCol ? &weatherEditor : nullptr;
        };
    }

    QComboBox* weather;
    TCellEditor weatherEditor;
};
