#include "SignalGridSheet.h"
#include "IconStrip.h"
#include "NodeSheet.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "QPainterDevice.h"
#include "SignalRows.h"
#include "SplitPicBox.h"
#include "TimingRules.h"
#include <QGridLayout>

SignalGridSheet::SignalGridSheet(IMainWindow& main, std::string className, const std::string& title,
                                 NodeSheet* nodeSheet)
    : TPropForm(main, std::move(className), title), nodewnd(nodeSheet),
      splitpic(new SplitPicBox(main, this)) {
    Embed(nodewnd, Place::Left);
    mBody->addWidget(splitpic, 3, 0, 1, 2);
    mPropSheet->SetDefaultColWidth(
        std::max(mPropSheet->GetColWidths(1), fontMetrics().horizontalAdvance("pm+pt") + 18));
}

std::string SignalGridSheet::SetNodeApproachNetwork(int node, int approach, TSNetwork* network) {
    splitpic->setVisible(approach <= 0);
    return TPropForm::SetNodeApproachNetwork(node, approach, network);
}

void SignalGridSheet::SaveData() {
    splitpic->EndDrag();
    TPropForm::SaveData();
}

void SignalGridSheet::Calculate() {
    mPropFormError.clear();
    mPropFormNetwork->CalcNatCycs(mPropFormNodeId);
    mPropFormNetwork->CalcNetMOEs(mPropFormNodeId);
}

void SignalGridSheet::SetupColumns(eChildWindow) {
    TPropForm::SetupColumns(cwTiming);
}

SheetCell SignalGridSheet::CellOf(int col) const {
    SheetCell cell = TPropForm::CellOf(col);
    const TSSignal* signal = AsSignal(cell.node);
    if (signal && AtPhaseable(cell) &&
        signal->GetPrimePhaseId(cell.approachId, cell.movement).single)
        cell.phase = PrimePhaseOf(cell);
    return cell;
}

void SignalGridSheet::Filled() {
    TSSignal* signal = AsSignal(Node());
    splitpic->SetTimePlan(signal ? signal->SPlan() : nullptr);
    splitpic->setVisible(signal && mPropFormApproachId <= 0);
    if (!signal) return Main.DoClearCoords();
    const PlanWarnings warnings = WarningsOf(*signal);
    Main.DoShowcapMin(warnings.capacity, warnings.minimum, warnings.conflict);
}

bool SignalGridSheet::AllowsEdit(int row) {
    constexpr int kVolumeRow = 2;
    return row <= kVolumeRow || !RefusedAsLocked(Node());
}

void SignalGridSheet::PaintPic(QPainter& canvas, const QRect& place, int picture) {
    const QRect icon(place.left() + (place.width() - kStripIconSize) / 2, place.top(),
                     kStripIconSize, kStripIconSize);
    if (Node()) canvas.fillRect(icon, QPainterDevice::ToColor(Node()->reprColor));
    TPropForm::PaintPic(canvas, place, picture);
}
