#pragma once
#include "PonChildForm.h"

class QLabel;

// Stands in for a working window that this version does not have, with a property sheet's manners.
class PlaceholderForm : public TChildForm, public IPropertySheet {
    Q_OBJECT
public:
    PlaceholderForm(IMainWindow& main, eChildWindow kind);

    void UpdateUI() override {}
    void FormPrepare(IMainWindow& main) override;
    std::string SetNodeApproachNetwork(int node, int approach, TSNetwork* network) override;
    void FormKeyDown(uint16_t& key, Shift shift) override; // Esc goes back to the map

    eChildWindow GetPropFormType() const override { return kind; }
    bool IsSettingUp() const override { return false; }
    int SetUpLevel() const override { return 0; }
    void SetSetUpLevel(int) override {}
    void SetActiveCellToCurrent() override {}
    int GetPropFormNodeId() const override { return node; }
    void SetPropFormNodeId(int value) override { node = value; }
    bool GetToAddUTurnsForGivenApproachID(int) const override { return false; }

private:
    eChildWindow kind;
    int node = 0;
    QLabel* text;
};
