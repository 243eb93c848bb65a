#pragma once
#include "PaintDevice.h"
#include "SuiteDialog.h"

class HexagonPalette;
class QColorDialog;
class QTabWidget;

// Any colour, from a palette or from a full editor; each page goes on from the colour chosen on the
// other.
class TfrmColorPicker : public SuiteDialog {
public:
    // Opens with its top left corner at that point of the screen; answers the original colour
    // unless the user chose another.
    static Colour PickColor(Colour original, const QPoint& windowOrigin);

    QTabWidget* pc;
    HexagonPalette* cpStandard;
    QColorDialog* cpCustom;

private:
    explicit TfrmColorPicker(const QColor& original);
    QWidget* BuildStandardPage();
    QColor Chosen() const;
    void pcChange();
};
