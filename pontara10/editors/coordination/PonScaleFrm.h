#pragma once
#include "SuiteDialog.h"
#include <array>

class ColourSwatch;
class QCheckBox;
class QLabel;
class TCNetwork;
class TRangeEdit;

// "Time-Space Diagram Options": which lines are drawn, their colours, and the scales.
class TTSScaleFrm : public SuiteDialog {
public:
    explicit TTSScaleFrm(QWidget* owner);

    bool Show(TCNetwork& net); // whether "OK" has stored them
    void Fill(const TCNetwork& net);
    void Store(TCNetwork& net) const; // one step to undo

    std::array<ColourSwatch*, 6> Shapes{};
    std::array<QCheckBox*, 6> Shows{};
    QCheckBox *ColorPrnt, *expandShortBlocks;
    TRangeEdit *HorzText, *VertText;

private:
    QLabel* distanceLabel;
};
