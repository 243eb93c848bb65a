#include "LinkTools.h"
#include "OverlayColours.h"
#include "PonMapFrm.h"
#include <QApplication>

namespace {

// With Shift a new street runs along an axis or at 45 degrees, whichever is nearer.
void Straighten(LineInfo& street) {
    CalcLineInfo(street);
    const int ax = std::abs(street.delX), ay = std::abs(street.delY);
    if (ax > 2 * int64_t{ay})
        street.y2 = street.y1;
    else if (ax > ay)
        street.x2 = street.x1 + (street.delX > 0 ? ay : -ay);
    else if (2 * int64_t{ax} > ay)
        street.y2 = street.y1 + (street.delY > 0 ? ax : -ax);
    else
        street.x2 = street.x1;
}

} // namespace

void StartLink::Click(const PointInfo& point, Shift) {
    panel.SetLineStat(lsAddLink2, Snapped(point));
}

void AddLink::Begin(const PointInfo& at) {
    EditTool::Begin(at);
    ReportLength();
}

void AddLink::Follow(const PointInfo& mouse, Shift shift) {
    EditTool::Follow(mouse, shift);
    if (shift.testFlag(Qt::ShiftModifier)) Straighten(line);
    ReportLength();
}

void AddLink::ReportLength() const {
    LineInfo street = line;
    CalcLineInfo(street);
    const int length = net.mIsMetric ? street.length / 10 : street.length;
    map.Main.DoSetStatus("Add Link  Length:" + std::to_string(length) +
                             "  Angle:" + std::to_string(LineAngleDeg(street)),
                         clBlack);
}

LineInfo AddLink::Street() const {
    LineInfo street = line;
    CopyPointXY(street.p2, Snapped(line.p2));
    CalcLineInfo(street);
    return street;
}

bool AddLink::IsLongEnough(const LineInfo& street) const {
    return street.length >= net.mInrtersectionRadius * 3 / 2;
}

void AddLink::Click(const PointInfo&, Shift shift) {
    const LineInfo street = Street();
    panel.SetLineStat(lsReady, street.p2);
    if (IsLongEnough(street)) net.AddLine(street, shift.testFlag(Qt::ControlModifier));
}

// Whoever drags the street ends it here; after a click, also an unsteady one, it follows the mouse
// to the next. Seen from afar, a street of a few pixels is such a click.
void AddLink::Finish(const MapClick& click) {
    const LineInfo street = Street();
    const bool isSeen =
        street.length * 4 >= panel.GetScle() * 3 * QApplication::startDragDistance();
    if (click.dragged && isSeen && IsLongEnough(street)) Press(click);
}

// Whoever drags the handle drops it here; after a click it follows the mouse to the next one.
void BendLink::Finish(const MapClick& click) {
    if (click.dragged) Press(click);
}

void BendLink::Draw(const WorldInfo& world) const {
    if (!map.SelectedApproach()) return;
    PaintDevice& device = *world.mWorldOutputHandle;
    const PaintPen former = device.Pen();
    Bez curve = map.SelectedLinkGeometry();
    CopyPointXY(curve[handle == Handle::Near ? 1 : 2], line.p2);
    device.SetPen({kBlueOverlay, StreetPixels(world), PenStyle::Solid, RasterOp::Xor});
    DrawWorldBezier(world, curve);
    LineInfo lever;
    lever.p1 = line.p2;
    lever.p2 = curve[handle == Handle::Near ? 0 : 3];
    device.SetPen({kBlueOverlay, 1, PenStyle::Dash, RasterOp::Xor});
    DrawWorldLine(world, lever);
    device.SetPen(former);
}

void BendLink::Click(const PointInfo& point, Shift) {
    panel.SetLineStat(lsReady, point);
    map.ChangeSelectedLink(
        [&](TCApproach& link) { link.SetCurvePoint(point, handle == Handle::Far); });
}
