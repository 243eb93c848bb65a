#pragma once
#include "BaseForm.h"

namespace harbek {

// "Project Alternatives". Every change is stored at once; the project's current alternative follows
// the grid.
class TfrmConfigAlt : public TBaseForm {
public:
    TfrmConfigAlt(QWidget* owner, TdmData& module);
    void accept() override;

    SqlGrid* dbgAlt = new SqlGrid;
    QLineEdit* edtName = TextBox(50);
    DateBox* dtpComp = new DateBox;
    QPushButton *btnAdd, *btnRemove, *btnCopy;

private:
    void ShowRow();
    void Rename();
    void ShowNewest();
    void Remove();
};

} // namespace harbek
