#pragma once
#include "IndexedArray.h"
#include "SuiteDialog.h"

class ColourSwatch;
class MapItemRows;
class QCheckBox;
class QComboBox;
class QGridLayout;

namespace quillon {

class TScheduler;

// "Map Settings": how streets, vehicles and static graphics are drawn. "Defaults" and "Classic
// Colors" act at once.
class TfrmSimMapSettings : public SuiteDialog {
public:
    TfrmSimMapSettings(QWidget* owner, TScheduler& terrain);
    bool Show(); // true: confirmed, and saved beside the network

    MapItemRows* const items;
    QComboBox* const ComboBox1; // the colour scheme
    QCheckBox* const TurnSigChk;

private:
    using Swatches = std::array<ColourSwatch*, 2>; // screen, printer
    static Swatches AddSwatches(QGridLayout& grid, int row, int column);
    QWidget* BuildVehicles();
    QWidget* BuildStaticGraphics();
    void Setup();
    void Apply();

    TScheduler& terrain;
    IndexedArray<Swatches, 1, 12> vehicleColours{};
    IndexedArray<Swatches, 1, 7> congestionColours{};
};

} // namespace quillon
