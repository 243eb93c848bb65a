#include "LabelTools.h"
#include "OverlayColours.h"
#include "PonLinkUnit.h"
#include "PonMapFrm.h"
#include <algorithm>

namespace {

PointInfo AsDrawn(const PointInfo& point) {
    return {MulChk(point.x, 10), MulChk(point.y, 10), 0};
}

bool Encloses(const std::array<PointInfo, 4>& outline, const PointInfo& point) { // by its box
    const auto [left, right] = std::ranges::minmax(outline, {}, &PointInfo::x);
    const auto [bottom, top] = std::ranges::minmax(outline, {}, &PointInfo::y);
    return point.x >= left.x && point.x <= right.x && point.y >= bottom.y && point.y <= top.y;
}

} // namespace

void SlideLabel::Begin(const PointInfo& at) {
    reached = false;
    Follow(at, {});
}

void SlideLabel::Follow(const PointInfo& mouse, Shift shift) {
    EditTool::Follow(mouse, shift);
    const TLink* link = reached ? nullptr : Link();
    if (!link) return;
    const PointInfo at = AsDrawn(mouse);
    stationReached = link->GetStraightLinkStation(at);
    reached = Encloses(OutlineAt(*link, PlaceAfter(*link, 0)), at);
}

double SlideLabel::Place(const TLink& link) const {
    const int length = link.GetStraightLinkLength();
    if (!reached || length <= 0) return PlaceAfter(link, 0);
    const int station = link.GetStraightLinkStation(AsDrawn(line.p2));
    return PlaceAfter(link, double(station - stationReached) / length);
}

void SlideLabel::Draw(const WorldInfo& world) const {
    const TLink* link = Link();
    if (!link) return;
    Outline outline = OutlineAt(*link, Place(*link));
    for (PointInfo& corner : outline) corner = {corner.x / 10, corner.y / 10, 0};
    PaintDevice& device = *world.mWorldOutputHandle;
    device.SetPen({kBlueOverlay, 4, PenStyle::Solid, RasterOp::Xor});
    device.SetBrush(kBlueOverlay);
    DrawWorldPolygon(world, outline);
    device.SetBrush(NoColour);
}

void SlideLabel::Click(const PointInfo& point, Shift) {
    panel.SetLineStat(lsReady, point);
    const TLink* link = reached ? Link() : nullptr;
    if (!link) return;
    NetTrans trans(net);
    Store(Place(*link));
    trans.end();
}

// ---- street names ----

// One direction of a street shows its name.
const TLink* SlideStreetName::Link() const {
    const TLink* link = map.SelectedLink();
    TLink::NamePlace name;
    if (link && !link->FindNameCoords(-1, name)) link = link->GetReverseLink();
    return link && link->FindNameCoords(-1, name) ? link : nullptr;
}

double SlideStreetName::PlaceAfter(const TLink& link, double slid) const {
    return std::clamp(link.mLinkApproach->mStreetNameRelStation + slid, -0.5, 0.5);
}

SlideLabel::Outline SlideStreetName::OutlineAt(const TLink& link, double at) const {
    TLink::NamePlace name;
    link.FindNameCoords(at, name);
    return name.box;
}

void SlideStreetName::Store(double newPlace) {
    map.gNetworkTerrain.SetLinkNameRelStation(map.SelectedNodeID(), map.SelectedApproachId(),
                                              newPlace);
}

// ---- volume diagrams ----

const TLink* SlideVolumeDiagram::Link() const {
    const auto* approach = static_cast<const TSApproach*>(map.SelectedApproach());
    return approach && approach->mApproachVolDiagram ? map.SelectedLink() : nullptr;
}

// Diagrams stand at a share of the link from its end, so they move against the stations.
double SlideVolumeDiagram::PlaceAfter(const TLink& link, double slid) const {
    return std::clamp(link.mLinkApproach->mVolDiagramRelStation - slid, 0.0, 1.0);
}

SlideLabel::Outline SlideVolumeDiagram::OutlineAt(const TLink& link, double at) const {
    const auto& approach = static_cast<const TSApproach&>(*link.mLinkApproach);
    const auto& diagram = static_cast<const TVolDiagram&>(*approach.mApproachVolDiagram);
    bool reversed = false;
    return diagram.GetVolDiagramPolygon(
        link.FindVolDiagramLineInfo(at, reversed),
        diagram.GetVolDiagramOffsetDr(approach.mVolDiagramSwitchPosition));
}

void SlideVolumeDiagram::Store(double newPlace) {
    map.gNetworkTerrain.SetVolDiagramRelStation(map.SelectedNodeID(), map.SelectedApproachId(),
                                                newPlace);
}
