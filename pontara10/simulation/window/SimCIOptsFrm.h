#pragma once
#include "SimCIConfig.h"
#include "SuiteDialog.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QListWidget;
class QRadioButton;

namespace quillon {

class TScheduler;

// "CI Options": which signal hangs on which serial port, and whether the real controllers run them.
// It works on a copy.
class TCIOptions : public SuiteDialog {
public:
    TCIOptions(QWidget* owner, TScheduler& scheduler);

    // What is changed and confirmed is stored, and the simulation begins anew with it.
    void Show();

    QListWidget *const ComList, *const IntList;
    QLabel* const Port;
    QRadioButton *const TS2, *const T2070, *const ATC;
    QComboBox* const Mapping;
    QCheckBox* const CheckBox1;
    QRadioButton *const RadioButton3, *const RadioButton4;

private:
    QWidget* PortHeadings() const;
    QWidget* PortSettings();
    QLayout* ModeRow();

    TCICOnfig::Record& CurrentRecord() { return CIConfig.mCIConfigRecords[mCurCIRecordId]; }
    QString GetPortString(int port) const;
    QRadioButton* ButtonOf(int type) const;
    void RefreshComList();
    void ComListClick();
    void IntListClick();
    void TS2Click(int type);
    void MappingClick(int map);
    void CheckBox1Click(bool active);
    bool MayDropRecording() const;
    void Apply();

    TScheduler& scheduler;
    TCICOnfig CIConfig;
    int mCurCIRecordId = 1;
};

} // namespace quillon
