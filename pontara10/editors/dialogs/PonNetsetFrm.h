#pragma once
#include "PonChildForm.h"
#include "SuiteDialog.h"
#include <vector>

class QComboBox;
class QLineEdit;
class QRadioButton;
class QTabWidget;
struct DefaultsPage;
struct NetworkDefault;

// The defaults of a network. "Set All" gives one of them to everything in the network or in a zone
// at once, and stays done when the dialog is closed; the others are stored on OK. All of it is one
// step to undo.
class TNetSettings : public SuiteDialog {
public:
    TNetSettings(QWidget* owner, TSNetwork& network);
    void Show(eChildWindow inFront); // opens at the page of that sheet

    QTabWidget* Pages;
    QRadioButton *ZoneRad, *NetRad;
    QComboBox* ZoneList;

private:
    struct Control {
        const NetworkDefault& setting;
        QWidget* widget; // a range edit, check box or list
        QVariant shown;  // before the user changed it
        int Value() const;
        QVariant Entry() const; // as it stands there
        void SetValue(int value) const;
    };
    QWidget* BuildPage(const DefaultsPage& page);
    QWidget* BuildControl(const NetworkDefault& setting);
    QWidget* BuildEmissions();
    QWidget* BuildScope();
    void LoadSettings();
    void StoreSettings();
    std::string ApplyScope(); // answers the zones of "Set All"
    void SetAll(const Control& control);

    TSNetwork& FNetwork;
    std::vector<Control> controls;
    std::vector<QLineEdit*> emissions;
    std::string told; // what the latest "Set All" has done
};
