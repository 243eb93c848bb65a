#pragma once
#include "CycleRun.h"
#include "SuiteDialog.h"

class QCheckBox;
class QComboBox;
class QLineEdit;
class QRadioButton;
class ScopeBox;
class TRangeEdit;

// "Optimize Cycle Lengths": tries a range of cycles; then the user chooses among them, or the
// program does. It closes when a choice has been applied.
class TOptCycleWnd : public SuiteDialog {
public:
    TOptCycleWnd(QWidget* owner, TSNetwork& network, TdmOpt& results);

    enum class Choice { Manual, Automatic };
    void ManualBtnClick(Choice choice);
    void accept() override { ManualBtnClick(Choice::Manual); }

    ScopeBox* scope;
    TRangeEdit *MinCycle, *MaxCycle, *IncrCycle;
    QComboBox *UnCoordBox, *OffsetOpts;
    QCheckBox *HalfChk, *PreserveChk, *Sequence, *cbWriteTiming;
    QRadioButton *optNoWeight, *optRefPhase, *optPhaseWeight;
    QLineEdit *edtRefPhase, *leTimingFile, *lePlan;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QWidget* BuildCycles();
    QWidget* BuildWeighting();
    QWidget* BuildTimingFile();
    void ReadSettings();
    CycleOptions SaveSettings();
    void cbWriteTimingClick();
    bool TimingFileIsReady();
    CycleCandidates OptimizeCycles(const CycleOptions& options);

    TSNetwork& net;
    TdmOpt& dmOpt;
    QPushButton* btnBrowse = nullptr;
};

int RefPhaseWeightTenths(const QString& text); // 1 to 50
