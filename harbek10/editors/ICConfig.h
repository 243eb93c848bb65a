#pragma once
#include "BaseForm.h"

class QTabWidget;

namespace harbek {

// "Internal Capture Configuration": the project's source of rates, and an alternative's distances
// and occupancies. Every change is stored at once; only the rates of the source "Custom" can be
// edited.
class TfrmICConfig : public TBaseForm {
public:
    TfrmICConfig(QWidget* owner, TdmData& module, Id alternative);
    void done(int result) override;

    QTabWidget* pages;
    NameBox *cbTime = new NameBox, *cbICS = new NameBox;
    SqlGrid *sgFrom = new SqlGrid, *sgTo = new SqlGrid, *dbgProx = new SqlGrid,
            *dbgOcc = new SqlGrid;
    QPushButton *btnReset, *btnClear;

private:
    QWidget* RatesPage();
    void SetUpMatrix(SqlGrid& grid, TdmData::CaptureSide side);
    void SetUpLists();
    void PostRate(TdmData::CaptureSide side, Id own, Id other, double value);
    void ShowSource();
    void ShowRates();

    const Id FCurrentAlt;
};

} // namespace harbek
