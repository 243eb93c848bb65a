#pragma once
#include "BaseForm.h"

namespace harbek {

// "Driveway Volume Distribution": the driveways' shares of the volume that an alternative, through
// a phase, adds to the streets.
class TfrmDriveway : public TBaseForm {
public:
    TfrmDriveway(QWidget* owner, TdmData& module);

    NameBox *cbAlt = new NameBox, *cbPhase = new NameBox;
    TimeBox* cbTime = new TimeBox;
    SqlGrid* dbgDriveway = new SqlGrid;
    QLabel* lblShare = new QLabel; // of the trips, while it is not the whole
    QPushButton *btnAdd, *btnEdit, *btnDelete, *btnPercent;

private:
    void ShowAlternative(Id phase);
    void CreateMissingShares();
    void ShowGrid();
    void EditDriveway(Id driveway); // 0: a new one
    void Delete();
    void EditPercentages();
};

} // namespace harbek
