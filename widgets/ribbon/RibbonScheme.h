#pragma once
#include "PictureStore.h"

// The colours of a ribbon, its backstage and its status bar.
struct RibbonScheme {
    QColor accent, onAccent, accentHover; // the band with the tabs
    QColor page, line, text, muted;       // the groups below it
    QColor hover, pressed, down, downLine;
    IconTones icons, iconsOnAccent;

    RibbonScheme OnBand() const; // for buttons that stand on the accent colour
    static RibbonScheme Green();
    static RibbonScheme Blue();
};
