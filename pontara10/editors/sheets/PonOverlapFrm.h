#pragma once
#include "PonPropForm.h"

class SIM_VirtualControllerData;

// The sixteen phases, ring places, overlaps and channels of a virtual controller; blank for any
// other signal.
class TOverlapWnd : public TPropForm {
public:
    explicit TOverlapWnd(IMainWindow& main);
    eChildWindow PropFormType() const override { return cwOverlaps; }

protected:
    void SetupColumns(eChildWindow propType) override;
    SheetCell CellOf(int col) const override;
    SheetRows Rows() const override;
    bool AllowsEdit(int row) override;
};

// Of the drawn node; null where it has no virtual controller. It holds until the next edit of the
// network.
SIM_VirtualControllerData* VirtualControllerDataOf(TSNetwork& net, const TCNode* node);

// A row for a number or a list of phases of that data, which has no undo; an edit marks the network
// as changed.
SheetRow ControllerNumberRow(SheetRow row,
                             std::function<int32_t&(SIM_VirtualControllerData&, int col)> number);
std::vector<TColInfo> NumberedColumns(int count);
