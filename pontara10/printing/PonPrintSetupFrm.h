#pragma once
#include "PonPrintConUnit.h"
#include "SuiteDialog.h"
#include <functional>

class PageTextsBox;
class QCheckBox;
class QGroupBox;
class QLabel;
class QRadioButton;
class TRangeEdit;

// The scale of the map on the screen, which "Fixed" prints.
struct ShownMapScale {
    std::function<int()> unitsPerInch; // feet, or tenths of a metre
    std::function<void()> change;      // asks the user for another one
    int moreDecimals = 0;              // 1 where the map counts in tenths of those units
};

// What the user chooses for a time-space diagram alone; it belongs to the network.
struct TimeSpacePrintOptions {
    bool tsPrintColor = false, tsSquashShort = false;
    int mTimeSpaceVertScale = 0; // feet or tenths of a metre per inch
};

// "Print Window": how a window is printed. Accepted settings are stored for the network and for all
// later ones.
class TPrintingSetup : public SuiteDialog {
public:
    explicit TPrintingSetup(QWidget* owner);

    // False: cancelled, and nothing has changed. `network` is the settings file beside the
    // network's.
    bool ShowPrintingSetup(TPrintInfo& info, IniFile& network, bool metric,
                           const ShownMapScale& map);
    bool ShowPrintingSetup(TPrintInfo& info, IniFile& network, bool metric,
                           TimeSpacePrintOptions& options);

    bool mIsPrintPreview = false; // the user wants to see it first

private:
    QGroupBox* BuildMapScale();
    QGroupBox* BuildTimeSpaceScale();
    void BuildButtons(class QGridLayout& page);
    bool Run(IniFile& network, const std::function<void()>& take);
    void ShowFont();
    void FontButton();
    void PrintSetup1_Click();
    void ZoomScaleClick();
    void ShowScale();

    TPrintInfo edited;
    const ShownMapScale* shownScale = nullptr;
    bool isMetric = false;

    PageTextsBox *above, *below;
    QLabel* fontPanel;
    QGroupBox *mapGroup, *timeSpaceGroup;
    QRadioButton *SFixed, *SWidth, *SHeight, *fitOn, *verticalFixed;
    QLabel *scalePanel, *verticalUnit;
    QCheckBox *colorPrinter, *expandShortBlocks;
    TRangeEdit *pages, *verticalScale;
};
