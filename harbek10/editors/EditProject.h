#pragma once
#include "BaseForm.h"

namespace harbek {

// "Project Information". Only OK changes the project.
class TfrmEditProject : public TBaseForm {
public:
    TfrmEditProject(QWidget* owner, TdmData& module);
    void accept() override;

    QLineEdit *edName = TextBox(50, dmData.FProject.Name),
              *edAnalyst = TextBox(50, dmData.FProject.Analyst),
              *edDescription = TextBox(100, dmData.FProject.Description);
    DateBox *dtpOpen = new DateBox(dmData.FProject.OpenDate),
            *dtpAnalysis = new DateBox(dmData.FProject.AnalDate);
    NameBox* cbICS = new NameBox;

private:
    bool CheckName();
};

} // namespace harbek
