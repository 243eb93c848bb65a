#include "PonTransFrm.h"
#include "ActivityLog.h"
#include "IntegerGeometry.h"
#include "NumberInput.h"
#include "PonApproachIds.h"
#include "PonNodeUnit.h"
#include <cmath>
#include <numbers>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

void MapTransformation::TransformPoint(PointInfo& point) const {
    const double angle = rotation * std::numbers::pi / 180, c = std::cos(angle),
                 s = std::sin(angle);
    const double east = (double(point.x) - oldBase.x) * scale,
                 north = (double(point.y) - oldBase.y) * scale;
    const double x = east * c + north * s + newBase.x, y = north * c - east * s + newBase.y;
    if (!(std::abs(x) <= kWorldLimit && std::abs(y) <= kWorldLimit))
        ThrowRangeError("map coordinates");
    point.x = Round(x);
    point.y = Round(y);
}

namespace {

constexpr int kFactorDecimals = 9;

// Everything of a node that has a place on the map.
template <typename Node, typename Action> void ForEachPoint(Node& node, Action action) {
    action(node.mCNodePoint);
    for (auto& approach : node.mApproachs) {
        if (approach && approach->bvolDiagMoved) {
            PointInfo diagram = PointFrom2D(approach->pntVolDiag);
            action(diagram);
            approach->pntVolDiag = {diagram.x, diagram.y};
        }
        if (!approach || !approach->mApproachIsCurved) continue;
        action(approach->mBezierPoint1);
        action(approach->mBezierPoint2);
    }
}

// By how many of the eight directions pinned legs turn. As with legs that find their direction by
// themselves, one of the main four stands for all that runs closely its way.
int DirectionsTurned(double rotation) {
    constexpr int kCloselyItsWay = 35;
    const int quarters = Round(rotation / 90);
    const double rest = rotation - 90 * quarters;
    if (std::abs(rest) < kCloselyItsWay) return 2 * quarters;
    return 2 * quarters + (rest > 0 ? 1 : -1);
}

PointInfo2D MovedTileAnchor(const TCNetwork& net, const MapTransformation& transformation) {
    const PointInfo2D anchor = net.saveBingAnchorPoint;
    if (!net.HasTileAnchor()) return anchor;
    PointInfo point = PointFrom2D(anchor);
    transformation.TransformPoint(point);
    return {point.x, point.y};
}

bool StaysInTheWorld(const TCNetwork& net, const MapTransformation& transformation) {
    try {
        for (TCNode* node : net.Nodes())
            ForEachPoint(*node, [&](PointInfo point) { transformation.TransformPoint(point); });
        MovedTileAnchor(net, transformation);
        return true;
    } catch (const ArithmeticError&) { return false; }
}

} // namespace

bool TransformNetwork(TCNetwork& net, const MapTransformation& transformation) {
    if (!StaysInTheWorld(net, transformation)) {
        AddToActivityLog("Transform",
                         "Transformation puts coordinates out of range, can't continue.");
        return false;
    }
    const int directions = DirectionsTurned(transformation.rotation);
    NetTrans trans(net);
    net.clearBackground();
    for (TCNode* node : net.Nodes()) {
        node->SaveForUndo();
        ForEachPoint(*node, [&](PointInfo& point) { transformation.TransformPoint(point); });
        node->OldPnt = {node->mCNodePoint.x, node->mCNodePoint.y};
        for (const auto& approach : node->mApproachs)
            if (approach)
                approach->mForcedApproachId =
                    static_cast<uint8_t>(RotateApproach(approach->mForcedApproachId, directions));
        node->AddToNodeCurrentChanges(dirSetLGs);
        if (transformation.rotation != 0) node->AddToNodeCurrentChanges(dirNewInt);
    }
    net.saveBingAnchorPoint = MovedTileAnchor(net, transformation);
    net.AddToNetworkCurChanges(NET_CHANGED_UNITS);
    trans.end();
    return true;
}

Ttransfrm::Ttransfrm(TCNetwork& net, const PointInfo& base, QWidget* owner)
    : SuiteDialog(owner), net(net), OldX(new QLineEdit), OldY(new QLineEdit), NewX(new QLineEdit),
      NewY(new QLineEdit), ScaleEdt(new QLineEdit("1")), RotateEdt(new QLineEdit("0")) {
    setWindowTitle("Transform Map");
    auto* rows = new QVBoxLayout(this);
    auto* explanation = new QLabel("Use this function to change the map's coordinate system. "
                                   "Push CANCEL now if you don't want to do this.");
    explanation->setWordWrap(true);
    rows->addWidget(explanation);

    const auto shown = [&net](int value) {
        return QString::number(value / (net.mIsMetric ? 10.0 : 1.0), 'f', net.MetDec());
    };
    const auto pair = [&](QLineEdit* x, QLineEdit* y) {
        x->setText(shown(base.x));
        y->setText(shown(base.y));
        auto* both = new QHBoxLayout;
        both->addWidget(x);
        both->addWidget(y);
        return both;
    };
    auto* form = new QFormLayout;
    form->addRow("Base Point, Old Coordinates  X, Y (east, north):", pair(OldX, OldY));
    form->addRow("New Coordinates  X, Y (east, north):", pair(NewX, NewY));
    form->addRow("Scale Factor, multiply distances about base point:", ScaleEdt);
    form->addRow("Rotate Map, degrees clockwise around base point:", RotateEdt);
    rows->addLayout(form);
    for (QLineEdit* coordinate : {OldX, OldY, NewX, NewY}) KeepNumberIn(*coordinate, net.MetDec());
    for (QLineEdit* factor : {ScaleEdt, RotateEdt}) KeepNumberIn(*factor, kFactorDecimals);

    auto* buttons = OkCancelButtons();
    rows->addWidget(buttons);
}

MapTransformation Ttransfrm::Read() const {
    const auto point = [this](const QLineEdit& x, const QLineEdit& y) {
        const auto read = [this](const QLineEdit& edit) {
            return GeomStrToFixed(edit.text().toStdString(), net.MetDec(), -1'000'000'000,
                                  1'000'000'000);
        };
        return PointInfo{read(x), read(y), 0};
    };
    MapTransformation read{point(*OldX, *OldY), point(*NewX, *NewY),
                           std::fmod(RotateEdt->text().toDouble(), 360),
                           ScaleEdt->text().toDouble()};
    if (read.rotation < 0) read.rotation += 360;
    if (read.scale == 0) read.scale = 1;
    return read;
}

void Ttransfrm::Show() {
    if (exec() == QDialog::Accepted) TransformNetwork(net, Read());
}
