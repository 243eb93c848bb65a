#include "TIAMapPainter.h"
#include "Folders.h"
#include "PictureStore.h"
#include "PonNodeUnit.h"
#include <QPainterPath>

namespace {

constexpr const char* kColourKey = "Software\\Kestrova\\Zerazuz10\\TIA\\Colors";
constexpr std::pair<const char*, Colour TIAMapSettings::*> kColours[] = {
    {"Origin", &TIAMapSettings::FOriginColor}, {"Driveway", &TIAMapSettings::FDrivewayColor},
    {"Route", &TIAMapSettings::FRouteColor},   {"Highlight", &TIAMapSettings::FHighlightColor},
    {"Active", &TIAMapSettings::FActiveColor}, {"Inactive", &TIAMapSettings::FInactiveColor}};

QColor Shown(Colour colour) {
    return QPainterDevice::ToColor(colour & 0xFFFFFF);
}

} // namespace

void TIAMapSettings::LoadColors() {
    for (const auto& [name, colour] : kColours)
        this->*colour = Settings().ReadInteger(kColourKey, name, this->*colour);
    FShowNode = Settings().ReadBool(kColourKey, "ShowNode", FShowNode);
    SaveColors();
}

void TIAMapSettings::SaveColors() const {
    const IniFile::Batch batch(Settings());
    for (const auto& [name, colour] : kColours)
        Settings().WriteInteger(kColourKey, name, this->*colour);
    Settings().WriteBool(kColourKey, "ShowNode", FShowNode);
}

TIAMapPainter::TIAMapPainter(TMapPanel6& panel, const TCNetwork& network,
                             const TIAMapSettings& look)
    : canvas(panel), net(network), settings(look),
      pixelsPerUnit(double(panel.Density()) / panel.GetScle()), fineness(panel.Density() / 4.0) {
    canvas.painter.setRenderHint(QPainter::Antialiasing);
}

QPointF TIAMapPainter::Pixel(const PointInfo& point) const {
    return QPointF(double(point.x) - canvas.world.mWorldLeft,
                   double(canvas.world.mWorldTop) - point.y) *
           pixelsPerUnit;
}

std::optional<QPointF> TIAMapPainter::Place(int node) const {
    return net.NetNode(node) ? std::optional(Pixel(net.NetNode(node)->mCNodePoint)) : std::nullopt;
}

double TIAMapPainter::Radius(double factor, double leastPixels) const {
    return factor * std::max(net.mInrtersectionRadius * pixelsPerUnit, leastPixels * fineness);
}

void TIAMapPainter::DrawHighlightRing(int node) {
    const auto centre = Place(node);
    if (!centre) return;
    canvas.painter.setPen(QPen(Shown(settings.FHighlightColor), 3 * fineness));
    canvas.painter.setBrush(Qt::NoBrush);
    canvas.painter.drawEllipse(*centre, RingRadius(), RingRadius());
}

int TIAMapPainter::NodeInRing(const RouteList& nodes, const PointInfo& point) const {
    double nearest = RingRadius();
    int found = 0;
    for (const int node : nodes) {
        const auto centre = Place(node);
        const double distance = centre ? QLineF(*centre, Pixel(point)).length() : INFINITY;
        if (distance > nearest) continue;
        nearest = distance;
        found = node;
    }
    return found;
}

void TIAMapPainter::DrawSitePoint(SiteKind kind, const SitePoint& point) {
    const auto centre = Place(point.NodeID);
    if (!centre) return;
    const Colour fill = kind == SiteKind::Origin ? settings.FOriginColor : settings.FDrivewayColor;
    const double radius = Radius(1, 9);
    QPainter& painter = canvas.painter;
    painter.setPen(QPen(Shown(settings.FRouteColor), fineness));
    painter.setBrush(Shown(fill));
    painter.drawEllipse(*centre, radius, radius);

    const QString label = QString::number(settings.FShowNode ? point.NodeID : point.ID);
    QFont font = painter.font();
    font.setBold(true);
    font.setPixelSize(qRound(std::min(radius * (label.size() > 2 ? 0.8 : 1.2), 400.0)));
    painter.setFont(font);
    painter.setPen(Shown(ContrastTextColor(fill)));
    painter.drawText(QRectF(*centre, QSizeF()).adjusted(-radius, -radius, radius, radius),
                     Qt::AlignCenter | Qt::TextDontClip, label);
}

// A light edge sets them off against the dark streets.
void TIAMapPainter::DrawRouteLegs(const RouteList& path) {
    QPainterPath legs;
    for (std::size_t i = 1; i < path.size(); ++i) {
        const auto from = Place(path[i - 1]), to = Place(path[i]);
        if (!from || !to) continue;
        const TCNode& node = *net.NetNode(path[i]);
        const TCApproach* link = node.GetApproach(node.FindApproachIdFromNode(path[i - 1]));
        legs.moveTo(*from);
        if (link && link->mApproachIsCurved)
            legs.cubicTo(Pixel(link->mBezierPoint2), Pixel(link->mBezierPoint1), *to);
        else
            legs.lineTo(*to);
    }
    const double width = std::max(12 * 0.875 * pixelsPerUnit, 5 * fineness);
    canvas.painter.strokePath(legs,
                              QPen(Qt::white, width + 3 * fineness, Qt::SolidLine, Qt::RoundCap));
    canvas.painter.strokePath(
        legs, QPen(Shown(settings.FRouteColor), width, Qt::SolidLine, Qt::RoundCap));
}

// A pin stands on the start, a flag on the finish.
void TIAMapPainter::DrawEnds(int start, int finish, double factor) {
    const int side = qRound(std::min(Radius(factor, 16), 400.0));
    const auto stand = [&](const char* picture, int node, double foot) {
        if (const auto at = Place(node); at && std::abs(at->x()) + std::abs(at->y()) < 1e6)
            Picture(picture).paint(&canvas.painter, QRect(qRound(at->x() - foot * side),
                                                          qRound(at->y()) - side, side, side));
    };
    stand("route-start", start, 0.4);
    stand("route-finish", finish, 0);
}

void TIAMapPainter::DrawRoute(const RouteList& path) {
    if (path.empty()) return;
    DrawRouteLegs(path);
    DrawEnds(path.front(), path.back(), 2);
}

void TIAMapPainter::DrawManualRoute(const RouteList& soFar, int destination) {
    DrawRouteLegs(soFar);
    const double radius = Radius(0.6, 9);
    canvas.painter.setPen(Qt::NoPen);
    canvas.painter.setBrush(Shown(settings.FRouteColor));
    for (const int node : soFar)
        if (const auto centre = Place(node)) canvas.painter.drawEllipse(*centre, radius, radius);
    DrawEnds(soFar.front(), destination, 2.5);
}
