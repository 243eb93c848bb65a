#pragma once
#include "OffsetPasses.h"
#include "SuiteDialog.h"
#include <array>

class QCheckBox;
class QLabel;
class QRadioButton;
class QSlider;
class ScopeBox;

// "Optimize Network Offsets": "OK" runs the optimisation. The choices are kept for the next time,
// also after "Cancel".
class TOptOffsetWnd : public SuiteDialog {
public:
    TOptOffsetWnd(QWidget* owner, TSNetwork& network);

    void accept() override;
    void reject() override;

    QRadioButton *useSplits, *optimiseSplits, *rbNoWeight, *rbWeight;
    QSlider* TrackBar1;
    std::array<QLabel*, 5> passes{};
    QCheckBox* LdLgChk;
    ScopeBox* scope;

private:
    QWidget* BuildLevels();
    void TrackBar1Change();
    OffsetOptions StoreOptions();

    TSNetwork& net;
};
