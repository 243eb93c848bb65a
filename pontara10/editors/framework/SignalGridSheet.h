#pragma once
#include "PonPropForm.h"

class NodeSheet;
class SplitPicBox;

// The base of the sheets that time a signal by movement: the columns of its movements with PED and
// HOLD, a node sheet at the left and the split diagram below, and the warnings of the status bar. A
// cell's phase is the one phase that serves its movement, if there is just one. Locked timings
// refuse all rows but lanes and volume. Its rows are in SignalRows.h.
class SignalGridSheet : public TPropForm {
public:
    // The sheet takes the node sheet over.
    SignalGridSheet(IMainWindow& main, std::string className, const std::string& title,
                    NodeSheet* nodeSheet);

    std::string SetNodeApproachNetwork(int node, int approach, TSNetwork* network) override;
    void SaveData() override;

    NodeSheet& GetNodeSheet() const { return *nodewnd; }
    SplitPicBox& GetSplitPic() const { return *splitpic; }

protected:
    void Calculate() override; // natural cycle and measures of the node
    void SetupColumns(eChildWindow propType) override;
    SheetCell CellOf(int col) const override;
    void Filled() override;
    bool AllowsEdit(int row) override;
    void PaintPic(QPainter& canvas, const QRect& place, int picture) override;

private:
    NodeSheet* nodewnd;
    SplitPicBox* splitpic;
};
