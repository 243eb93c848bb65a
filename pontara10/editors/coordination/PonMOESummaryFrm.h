#pragma once
#include "SuiteDialog.h"

class QComboBox;
class QLineEdit;
class QTreeWidget;
class QTreeWidgetItem;
class TdmOpt;

// "MOE Summary": the last cycle optimisation, summed by cycle and unfolding into nodes, approaches
// and lane groups; and its files.
class TfrmMOESummary : public SuiteDialog {
public:
    TfrmMOESummary(QWidget* owner, TdmOpt& results);

    void btnSaveClick();

    QLineEdit* leMOEFile;
    QComboBox* cbxOption;
    QTreeWidget* pivot;

private:
    void BuildPivot();
    void Unfold(QTreeWidgetItem& group); // adds the groups of the next level, once

    TdmOpt& dmOpt;
};
