#pragma once
#include "SuiteDialog.h"
#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>

// Asks for a template file and for what to take of it. The file is remembered, also after "Cancel".
class TTemplateOptions : public SuiteDialog {
    Q_OBJECT
public:
    explicit TTemplateOptions(QWidget* owner);
    ~TTemplateOptions() override;

    std::string GetFileName() const { return file->text().trimmed().toStdString(); }
    bool GetIsLanes() const { return lanes->isChecked(); }
    bool GetIsVolumes() const { return volumes->isChecked(); }
    bool GetIsTimings() const { return timings->isChecked(); }

    QCheckBox *lanes, *volumes, *timings;
    QLineEdit* file;
    QPushButton* ok = nullptr;

private:
    void Browse();
    void UpdateOk();
};
