#pragma once
#include "RingLayouts.h"
#include "SuiteDialog.h"

class QCheckBox;
class QRadioButton;
class TStringGrid2;

// The phases of a plan in up to four rings and four barriers. The plan stays as it is until OK.
class TRingBarrWnd : public SuiteDialog {
public:
    TRingBarrWnd(QWidget* owner, std::function<void()> showHelp);
    void Show(TCTimePlan& plan);

    TStringGrid2* mRingBarierStringGrid;
    QRadioButton *Auto, *Manual, *NonStandard;
    QCheckBox *S1256, *s3478;
    QPushButton *SetStandard, *mDiamonButton, *HelpInfo;

private:
    void BuildGrid();
    SequentialBarriers Sequential() const;
    void ShowSequence();
    void ReadGrid();
    void SetStandardClick();
    void S1256Click();
    void mDiamonButtonClick();

    BarRingPosPhases mPhaseSeq{};
};
