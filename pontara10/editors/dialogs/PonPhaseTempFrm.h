#pragma once
#include "PonNetworkBlock.h"
#include "SheetDialog.h"

// The phase numbers that new signals give their left turns and through movements, on a north-south
// and an east-west street.
class TPhaseTempWnd : public SheetDialog {
public:
    TPhaseTempWnd(QWidget* owner, TSNetwork& network);
    void Show(); // OK is one step to undo

protected:
    std::vector<TColInfo> Columns() const override;
    SheetRows Rows() const override;

private:
    mutable TemplateMovementPhaseIds phases; // as edited by the rows
};
