#pragma once
#include "BaseForm.h"
#include "FloatEdit.h"

namespace harbek {

class TfrmEditRate;

// "Land Use Properties": category, title, unit and size, then the rates to use. Only Accept stores
// the land use; custom rates that were made meanwhile stay in any case.
class TfrmLandUse : public TBaseForm {
public:
    // 0: a new one, for the project's current phase
    TfrmLandUse(QWidget* owner, TdmData& module, Id landUse);
    void accept() override;

    Id FLandUseID;
    NameBox *cbITE = new NameBox, *cbCategory = new NameBox, *cbTitle = new NameBox,
            *cbUnits = new NameBox;
    TFloatEdit* edSize = new TFloatEdit(1, 0, 99999999.9);
    QLineEdit* edLUName = TextBox(50);
    SqlGrid* dbGrid = new SqlGrid;
    QPushButton *btnRates, *btnColumns, *btnStudy, *btnChart, *btnCheck, *btnUncheck, *btnCreate,
        *btnView, *btnDelete, *btnNote;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void MakeButtons();
    void Arrange();
    void LoadLandUse();

    void DoSetITE();
    void CategoryChosen();
    void SetTitle(Id title);
    void SetUnit(Id unit);
    void DoUpdateForm();

    void DoClearRates();
    void DoGetRates();
    void RefetchRates(); // with the marks and factors as they stand
    void PostCell(const SqlRow& row, const std::string& field, const SqlValue& value);
    std::vector<RateChoice> SelectedRates() const;

    void EditRate();
    void UseRates(const TfrmEditRate& editor); // ticks what it has stored
    void DeleteRate();
    void ShowRateGraph();

    Id FTitleID = 0, FUnitID = 0;
    Id storedTitle = 0;
    double fullSize = 0;                 // as it was typed
    std::unique_ptr<WorkingTable> table; // null while no rates are fetched
};

} // namespace harbek
