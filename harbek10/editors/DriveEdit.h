#pragma once
#include "BaseForm.h"

namespace harbek {

// "Edit Enter/Exit Percentages", of all driveways in one phase. Every change is stored at once;
// leaving warns of totals that are not 100.
class TfrmDriveEdit : public TBaseForm {
public:
    TfrmDriveEdit(QWidget* owner, TdmData& module, Id alternative, Id phase, TimeSlot time);
    void accept() override;
    void reject() override { accept(); }

    TimeBox* cbTime = new TimeBox;
    SqlGrid* dbgDrive = new SqlGrid;
    QPushButton *btnRefresh, *btnDefault;

private:
    void BuildGrid();
    void ShareEqually();

    const Id FcurAlt, FcurPhs;
};

} // namespace harbek
