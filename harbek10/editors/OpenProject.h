#pragma once
#include "BaseForm.h"

class QButtonGroup;

namespace harbek {

// "Project Setup": OK puts a new project in the open one's place; nothing else touches that.
class TfrmOpenProject : public TBaseForm {
public:
    TfrmOpenProject(QWidget* owner, TdmData& module);
    void accept() override;

    QLineEdit *edProject = TextBox(50), *edAnalyst = TextBox(50), *edDesc = TextBox(100);
    DateBox *dtpOpen = new DateBox, *dtpAnalysis = new DateBox;
    QButtonGroup* rgITE; // the buttons' ids are the versions'
};

} // namespace harbek
