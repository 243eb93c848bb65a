#pragma once
#include "FloatEdit.h"
#include "TIAPane.h"
#include <array>
#include <QCheckBox>
#include <QLabel>
#include <QRadioButton>

// Up to four pairs of years and growth rate, of which the selected one makes the network's future
// volumes. A row is stored when its second value has been entered, and deleted when one of the two
// is set to 0.
class FutureScenariosPanel : public QWidget {
public:
    struct Row {
        QRadioButton* rdoScen;
        TFloatEdit *edtY, *edtG;
        FutureScenario stored; // without a RecID while there is none

        std::array<QWidget*, 3> Controls() const { return {rdoScen, edtY, edtG}; }
    };

    explicit FutureScenariosPanel(TIAWorkspace& workspace);

    void DoShowScenarios();

    QCheckBox* chkInclude; // shows and hides the rows; without it none is selected
    QLabel* lblCurSel;
    std::array<Row, 4> rows;

private:
    void DoLoadScenarios();
    void DoShowCurrentScenario();
    void EditLeft(Row& row, TFloatEdit& left, TFloatEdit& other);
    void StoreScenario(FutureScenario& scenario, TFloatEdit& edit);

    TIAWorkspace& work;
    QWidget* pnlScenarioBase;
    std::vector<Subscription> subscriptions;
};
