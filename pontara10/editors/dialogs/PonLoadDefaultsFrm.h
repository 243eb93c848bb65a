#pragma once
#include "SuiteDialog.h"

class QCheckBox;
class QLineEdit;
class QRadioButton;
class TSNetwork;

// Asks which defaults are to be loaded, and from which network file.
class TLoadDefaultsDlg : public SuiteDialog {
public:
    explicit TLoadDefaultsDlg(QWidget* owner);
    bool Show(TSNetwork& network); // loads them on OK

    QCheckBox *NetworkDefaultsCheckBox, *DetectorsTemplatesCheckBox;
    QRadioButton *LoadDefaultsFileRadio, *LoadFromFileRadio;
    QLineEdit* DefaultsFileNameEdit;
    QPushButton* BrowseDefaultsFileButton;

private:
    void BrowseDefaultsFileButtonClick();
};
