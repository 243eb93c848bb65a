#pragma once
#include "PonMapSettings.h"
#include "SuiteDialog.h"

class MapItemRows;
class QComboBox;
class SIM_NetworkTerrain;
class TRangeEdit;

// How the map is drawn: what is visible, its colours on the screen and on paper, its sizes.
class TMapSettings : public SuiteDialog {
public:
    TMapSettings(SIM_NetworkTerrain& terrain, QWidget* owner);

    bool Show(); // until it is closed; whether "Ok" applied it
    void FillMapSettings();
    void Apply(); // one step that can be undone

private:
    SIM_NetworkTerrain& terrain;
    MapItemRows* items;
    QComboBox* mBingZoomComboBox;
    TRangeEdit *txtIntRadius, *txtUnsigIntRadius;
};
