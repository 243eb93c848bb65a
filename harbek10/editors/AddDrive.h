#pragma once
#include "BaseForm.h"

namespace harbek {

// "Add Driveway" or "Edit Driveway".
class TfrmAddDrive : public TBaseForm {
public:
    // driveway 0: a new one, from that phase on
    TfrmAddDrive(QWidget* owner, TdmData& module, Id alternative, Id phase, Id driveway);
    void accept() override;

    Id DriveID;
    QLineEdit *edName = TextBox(50), *edDesc = TextBox(250);
    NameBox* cbPhase = new NameBox;

private:
    const Id curAlt;
    std::string OldName;
};

} // namespace harbek
