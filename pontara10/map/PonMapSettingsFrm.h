#pragma once
#include "PonMapSettings.h"
#include "SuiteDialog.h"
#include <array>

class QCheckBox;
class QComboBox;
class QLabel;
class SIM_NetworkTerrain;
class TRangeEdit;
class ColourSwatch;

// How the map is drawn: what is visible, its colours on the screen and on paper, its sizes.
class TMapSettings : public SuiteDialog {
public:
    TMapSettings(SIM_NetworkTerrain& terrain, QWidget* owner);

    bool Show(); // until it is closed; whether "Ok" applied it
    void FillMapSettings();
    void Apply(); // one step that can be undone

private:
    struct Row {
        QCheckBox* visible = nullptr;            // none for the arrow diagrams
        std::array<ColourSwatch*, 2> swatches{}; // screen, printer
        TRangeEdit* size = nullptr;
    };
    void BuildRows(class QGridLayout& grid);

    SIM_NetworkTerrain& terrain;
    std::array<Row, miCount> rows;
    QCheckBox* ShowBitmapCheckBox;
    QComboBox* mBingZoomComboBox;
    TRangeEdit *txtIntRadius, *txtUnsigIntRadius;
    QLabel* SizeLbl;
};
