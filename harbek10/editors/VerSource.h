#pragma once
#include "BaseForm.h"

class QListWidget;

namespace harbek {

// "Custom Rate Version Sources": the names under which the user files rates. Every change is stored
// at once.
class TfrmVerSource : public TBaseForm {
public:
    TfrmVerSource(QWidget* owner, TdmData& module);

    Id FSelectedVersion = 0; // the one last clicked or made
    QListWidget* lbSource;
    QLineEdit* edName = TextBox(50);
    QPushButton *btnCreate, *btnDelete;

private:
    void FillList();
    void Create();
    void Delete();
};

} // namespace harbek
