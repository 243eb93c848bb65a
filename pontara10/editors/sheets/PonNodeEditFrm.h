#pragma once
#include "NodeSheet.h"

// The settings of a node as a whole, or of several: place, control, cycle and coordination, with
// its results.
class TNodeEditWnd : public NodeSheet {
public:
    explicit TNodeEditWnd(IMainWindow& main) : NodeSheet(main, "TNodeEditWnd", "NODE SETTINGS") {}
    eChildWindow PropFormType() const override { return cwNodeEdit; }

protected:
    SheetRows Rows() const override;

private:
    SheetRows ExchangeRows() const;
    SheetRows CycleRows() const;
    bool ShowsPercentiles() const;
};
