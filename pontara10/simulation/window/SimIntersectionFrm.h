#pragma once
#include "SuiteDialog.h"

class QButtonGroup;
class QLineEdit;
class QListWidget;
class TCNetwork;

namespace quillon {

// "Zoom to Intersection"
class TfrmSimIntSel : public SuiteDialog {
public:
    TfrmSimIntSel(QWidget* owner, const TCNetwork& network);
    int Show(); // the node; 0 for none

    QButtonGroup* const RadioGroup1;
    QLineEdit* const edtSearch;
    QListWidget* const List1;

private:
    void FillList(); // keeps the chosen node

    const TCNetwork& net;
    QWidget* const searchRow;
};

} // namespace quillon
