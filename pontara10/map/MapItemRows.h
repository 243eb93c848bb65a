#pragma once
#include "PonMapSettings.h"
#include <array>
#include <QWidget>
#include <vector>

class ColourSwatch;
class QCheckBox;
class QLabel;
class TRangeEdit;

// For the dialogs of map settings: whether each item is drawn, its colours on the screen and on
// paper, its size.
class MapItemRows : public QWidget {
public:
    explicit MapItemRows(int items); // the first so many of eMapItem

    void Show(const MapSettings& settings, bool metric);
    void Take(MapSettings& settings) const;

    static QLabel* Heading(const char* text);

private:
    struct Row {
        QCheckBox* visible = nullptr;            // none for the arrow diagrams
        std::array<ColourSwatch*, 2> swatches{}; // screen, printer
        TRangeEdit* size = nullptr;
    };
    std::vector<Row> rows;
    QCheckBox* ShowBitmapCheckBox;
    QLabel* SizeLbl;
};
