#pragma once
#include "PonPropForm.h"

// The base of the sheets with one column for a node as a whole. Such a sheet stands beside the map,
// for one node or for all that are selected, or is embedded in a sheet of movements. Its rows are
// in NodeRows.h.
//
// With several nodes a row's `where` and `show` get a cell without node, and ask Nodes(); its
// `store` is called for each of them in turn, all in one step to undo.
class NodeSheet : public TPropForm, public IMultiNodeWindow {
public:
    NodeSheet(IMainWindow& main, std::string className, const std::string& title);

    void UpdateData() override;
    void UpdateUI() override;
    void FormPrepare(IMainWindow& main) override;
    std::string SetNodeApproachNetwork(int node, int approach, TSNetwork* network) override;
    void SetIMulti(const TIntegerValuesList& nodes) override;
    void GotoD(int d) override; // to the sheet of movements that the user chose last

    std::vector<TCNode*> Nodes() const; // the one, or those of the selection in its order
    bool IsMulti() const { return bMultiInts; }
    // for a row's store: asks before two nodes exchange their numbers
    void Renumber(TCNode& node, int id) const;

protected:
    void Calculate() override; // natural cycle, measures, capacity utilisation and stop control of
                               // a single intersection
    void SetupColumns(eChildWindow propType) override;
    bool IsBound() const override { return bMultiInts || Node(); }
    void DataChanged(int col, int row, int value, const std::string& text) override;
    // once its transaction has ended
    void AfterEdit(std::function<void()> action) const { mAfterEdit = std::move(action); }

private:
    bool bMultiInts = false;
    TIntegerValuesList mNodeIdList;
    mutable std::function<void()> mAfterEdit;
};
