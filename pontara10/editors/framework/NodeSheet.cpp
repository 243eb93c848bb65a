#include "NodeSheet.h"
#include "Arithmetic.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "Prompts.h"

NodeSheet::NodeSheet(IMainWindow& main, std::string className, const std::string& title)
    : TPropForm(main, std::move(className), title) {
    mPropSheet->SetDefaultColWidth(std::max(
        MulDiv(96, logicalDpiX(), 96), fontMetrics().horizontalAdvance("Semi Act-Uncrd") + 22));
    mPropSheet->OnCopyPic = nullptr;
    UseNodeColours();
}

// ---- binding ----

void NodeSheet::FormPrepare(IMainWindow& main) {
    if (mOwnerSheet) return;
    TIntegerValuesList selected;
    main.DoCopyIntList(selected);
    main.DoClearCoords();
    if (selected.Len() == 0)
        SetNodeApproachNetwork(main.DoGetCurrentI(), main.DoGetCurrentD(), main.FLoadedNetwork);
    else
        SetIMulti(selected);
    main.DoSetCurFormType(PropFormType());
    CellSelected(mPropSheet->Col(), mPropSheet->Row());
    mPropSheet->setFocus();
}

std::string NodeSheet::SetNodeApproachNetwork(int node, int approach, TSNetwork* network) {
    if (mOwnerSheet) return {};
    mPropSheet->DropInput();
    bMultiInts = node == 0;
    if (bMultiInts) Main.DoCopyIntList(mNodeIdList);
    SetAlign(alNone);
    Main.FChildFormIsFullScreen = false;
    if (approach > 0) {
        hide();
        return {};
    }
    mPropFormNetwork = network;
    mPropFormNodeId = node;
    UpdateData();
    UpdateToolBar();
    return {};
}

void NodeSheet::SetIMulti(const TIntegerValuesList&) {
    SetNodeApproachNetwork(0, 0, Main.FLoadedNetwork);
}

void NodeSheet::UpdateUI() {
    if (!bMultiInts) return TPropForm::UpdateUI();
    Main.DoCopyIntList(mNodeIdList);
    if (mNodeIdList.Len() > 0) return UpdateData();
    bMultiInts = false;
    Main.DoOpenPropertyForm(cwMap, 0, 0, false, fvSidePanel);
}

std::vector<TCNode*> NodeSheet::Nodes() const {
    std::vector<TCNode*> nodes;
    if (Node()) nodes.push_back(Node());
    for (int i = 0; bMultiInts && i < mNodeIdList.Len(); ++i)
        if (TCNode* node = mPropFormNetwork->NetNode(mNodeIdList[i])) nodes.push_back(node);
    return nodes;
}

void NodeSheet::GotoD(int d) {
    if (!Node() || (d > 0 && Node()->GetAdjacentNodeId(d) == 0)) return;
    Main.DoOpenPropertyForm(Main.DoGetUserFormType(), mPropFormNodeId, d, true,
                            d == 0 ? fvFullScreen : fvSidePanel);
}

// ---- filling ----

void NodeSheet::UpdateData() {
    SaveData();
    TPropForm::UpdateData();
}

void NodeSheet::Calculate() {
    TCNode* node = Node();
    if (!node || !node->IsIntersection()) return;
    mPropFormNetwork->CalcNatCycs(mPropFormNodeId);
    mPropFormNetwork->CalcNetMOEs(mPropFormNodeId);
    CalcIntersectionICU(*node);
    mPropFormNetwork->UnsignalisedResults(*node);
}

void NodeSheet::SetupColumns(eChildWindow) {
    SetColumns({TColInfo{}});
}

// ---- edits ----

void NodeSheet::DataChanged(int col, int row, int value, const std::string& text) {
    if (!IsBound() || !RowAt(row) || !AllowsEdit(row)) return;
    const SheetRow setting = *RowAt(row);
    SheetCell cell = CellOf(col);
    if (!setting.Applies(cell)) return;
    std::vector<int> ids; // an edit may replace a node by one of another kind
    for (const TCNode* node : Nodes()) ids.push_back(node->mNodeId);
    NetTrans trans(*mPropFormNetwork);
    for (const int id : ids)
        if ((cell.node = mPropFormNetwork->NetNode(id))) setting.store(cell, {value, text});
    trans.end();
    if (const auto action = std::exchange(mAfterEdit, nullptr)) action();
}

void NodeSheet::Renumber(TCNode& node, int id) const {
    if (id < 1 || id >= kMaxNodeId || id == node.mNodeId) return;
    const std::string question =
        "A node with ID " + std::to_string(id) + " already exists. Would you like to exchange IDs?";
    if (mPropFormNetwork->NetNode(id) &&
        Prompts().Message({question, mtWarning, mbYes | mbNo, "Pontara"}) != mrYes)
        return;
    node.SetNodeData(id, itNodeNumber);
    AfterEdit([this, id] { Main.DoOpenPropertyForm(cwNodeEdit, id, 0, false, fvUseCurrent); });
}
