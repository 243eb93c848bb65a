#pragma once
#include "BaseForm.h"

class QButtonGroup;

namespace harbek {

// Writes an alternative's trips in one of six peak hours to a CSV file.
class TfrmCSV : public TBaseForm {
public:
    TfrmCSV(QWidget* owner, TdmData& module);

    NameBox* cbAlt = new NameBox;
    QButtonGroup* rgTime;
    QPushButton* btnCreate;

private:
    void Create();
};

} // namespace harbek
