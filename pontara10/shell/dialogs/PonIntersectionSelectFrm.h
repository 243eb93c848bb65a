#pragma once
#include "PonNetworkUnit.h"
#include "SuiteDialog.h"

class IMainWindow;
class QComboBox;
class QLabel;
class QLineEdit;
class QListWidget;
class QRadioButton;

// Goes to an intersection by its name or number, or to an arterial.
class TIntSel : public SuiteDialog {
    Q_OBJECT
public:
    TIntSel(QWidget* owner, const TCNetwork& network);

    void Show(IMainWindow& main, int currentNode, const std::string& currentZone,
              const std::string& currentArterial);

    // What Show does around the modal dialog
    void Prepare(int currentNode, const std::string& currentZone,
                 const std::string& currentArterial);
    void Apply(IMainWindow& main);

    QComboBox* kindBox;
    QRadioButton *zoneButton, *entireNetwork;
    QComboBox* zoneBox;
    QLineEdit* search;
    QListWidget* list;

private:
    void ReadSelection();
    void FillList();

    const TCNetwork& network;
    QLabel* searchLabel;
    int iCur = 0;            // chosen node
    std::string zneCur;      // "%any%" for the entire network
    std::string nmeCUr;      // chosen arterial
    bool intlistCur = false; // the list shows nodes
    bool bSetup = false;     // the dialog fills its controls itself
};
