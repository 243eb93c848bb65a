#include "PonMapAnchorFrm.h"
#include "PickingMap.h"
#include "PonNetworkSUnit.h"
#include "RangeEdit.h"
#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>

TSIM_SetMapAnchorWnd::TSIM_SetMapAnchorWnd(QWidget* owner, TSNetwork& aNet)
    : SuiteDialog(owner, "Set pontara reference point") {
    auto* map = new PickingMap(aNet);
    map->onPick = [this](const PointInfo& point) { ShowPoint(point.x, point.y); };
    auto* group = new QGroupBox("Pontara reference point");
    auto* row = new QHBoxLayout(group);
    row->addWidget(new QLabel(aNet.mIsMetric ? "World Coordinates (m)" : "World Coordinates (ft)"));
    row->addWidget(mWorldXEdit = map->NewLengthEdit());
    row->addWidget(mWorldYEdit = map->NewLengthEdit());
    row->addStretch();

    auto* rows = new QVBoxLayout(this);
    rows->addWidget(map, 1);
    rows->addWidget(group);
    rows->addWidget(OkCancelButtons());
    resize(900, 680);
}

void TSIM_SetMapAnchorWnd::ShowPoint(int x, int y) {
    const auto fits = [this](int coordinate) {
        return std::abs(coordinate * 10.0) <= mWorldXEdit->Maximum();
    };
    const bool known = fits(x) && fits(y);
    mWorldXEdit->SetValue(known ? x * 10 : 0);
    mWorldYEdit->SetValue(known ? y * 10 : 0);
}

bool TSIM_SetMapAnchorWnd::Show(PointInfo2D& anchor) {
    ShowPoint(anchor.x, anchor.y);
    if (exec() != Accepted) return false;
    anchor = {Round(mWorldXEdit->OutputValue() / 10.0), Round(mWorldYEdit->OutputValue() / 10.0)};
    return true;
}
