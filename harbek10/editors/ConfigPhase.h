#pragma once
#include "BaseForm.h"

namespace harbek {

// "Configure Phases", of the project's current alternative. Every change is stored at once; the
// edited phase stays the current row when its date moves it in the list.
class TfrmConfigPhase : public TBaseForm {
public:
    TfrmConfigPhase(QWidget* owner, TdmData& module);

    SqlGrid* dbgPhase = new SqlGrid;
    QLineEdit* edName = TextBox(50);
    DateBox* dtpComplete = new DateBox;
    QPushButton *btnAdd, *btnRemove;

private:
    void ShowRow();
    void Store();
    void Add();
    void Remove();

    const Id alternative = dmData.FProject.CurrentAlt;
};

} // namespace harbek
