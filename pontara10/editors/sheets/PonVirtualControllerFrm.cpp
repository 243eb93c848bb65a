#include "PonVirtualControllerFrm.h"
#include "PonApproachIds.h"
#include "PonOverlapFrm.h"
#include "PonVirtualControllerDataUnit.h"
#include <QGridLayout>
#include <QStyle>

namespace {

using Data = SIM_VirtualControllerData;
using Head = SIM_VirtualControllerHeadRecord;

constexpr const char* kHeadTypeNames[] = {
    "Empty", "Protect", "Through", "Perm L", "Prot L", "Pr L T",  "T Pm L", "Pr Pm L",
    "FYA L", "Perm R",  "Prot R",  "Pr R T", "T Pm R", "Pr Pm R", "FYA R",  "Last"};

template <typename Names> std::string NameOf(const Names& names, int value) {
    return value >= 0 && value < std::ssize(names) ? names[static_cast<std::size_t>(value)] : "?";
}

std::string MovementsOf(const Head& head) {
    std::string text = NameOf(kApproachNames, head.mHeadApproachId);
    for (const int movement :
         {head.mHeadPrimeDirection, head.mHeadSecondDirection, head.mHeadThirdDirection})
        text += NameOf(kMovementSuffixes, movement);
    return text;
}

SheetRow HeadRow(const char* label, const char* tip, std::function<CellValue(const Head&)> show) {
    return {.label = label, .tip = tip, .show = [show](Cell c) {
                return show(VirtualControllerDataOf(c.net, c.node)->mSignalsHeads[c.col]);
            }};
}

} // namespace

TmVirtControllerForm::TmVirtControllerForm(IMainWindow& main)
    : TPropForm(main, "TmVirtControllerForm", "SIGNAL HEADS"),
      mPhaseOverlapsWnd(new TOverlapWnd(main)) {
    mPropSheet->SetPicHeight(0);
    mPropSheet->keepsMovements = false; // signal heads are merely numbered
    mPropSheet->SetRowInfo(
        {.RowType = riOutput, .RowTip = "Signal Head ID", .RowLabel = "Signal Head ID"}, 0);
    Embed(mPhaseOverlapsWnd, Place::Below);
    mBody->setRowStretch(1, 0);
    mBody->setRowStretch(2, 1);
}

std::string TmVirtControllerForm::SetNodeApproachNetwork(int node, int, TSNetwork* network) {
    return TPropForm::SetNodeApproachNetwork(node, 0, network);
}

void TmVirtControllerForm::SetupColumns(eChildWindow) {
    const Data* data = VirtualControllerDataOf(*mPropFormNetwork, Node());
    SetColumns(NumberedColumns(data ? data->mSignalsHeadsNumber : 0));
}

SheetRows TmVirtControllerForm::Rows() const {
    return {
        HeadRow("Controlled Movements", "Controlled Movements", MovementsOf),
        HeadRow("Node ID", "Node ID", [](const Head& head) { return head.mHeadNodeId; }),
        HeadRow("Signal Head Type", "Signal Head Type",
                [](const Head& head) { return NameOf(kHeadTypeNames, head.mHeadType); }),
        HeadRow("Shown or Hidden", "Signal Head Is Shown or Hidden",
                [](const Head& head) { return head.mHeadToDraw ? "Shown" : "Hidden"; }),
        ControllerNumberRow(
            {.label = "Signal Head Channel 1", .tip = "Signal Head Channel 1", .limits = {0, 16}},
            [](Data & data, int col) -> auto& { return data.mSignalsHeads[col].mHeadChannel1; }),
        ControllerNumberRow(
            {.label = "Signal Head Channel 2", .tip = "Signal Head Channel 2", .limits = {0, 16}},
            [](Data & data, int col) -> auto& { return data.mSignalsHeads[col].mHeadChannel2; }),
    };
}

void TmVirtControllerForm::Filled() {
    mPropSheet->setFixedHeight(mPropSheet->ExternalHeight() +
                               style()->pixelMetric(QStyle::PM_ScrollBarExtent));
}
