#pragma once
#include "PonMapPanelUnit.h"
#include "PonTIADM.h"

class TCNetwork;

// The colours of the TIA's map, kept in the user's settings.
struct TIAMapSettings {
    Colour FOriginColor = 0x00FFFF, FDrivewayColor = 0xF0CAA6, FRouteColor = 0x800080,
           FHighlightColor = 0xFF0000;
    Colour FActiveColor = 0xF0CAA6, FInactiveColor = 0xC0C0C0; // kept, but nothing is drawn in them
    bool FShowNode = false; // symbols carry node numbers instead of their own

    void LoadColors(); // and writes those that were missing
    void SaveColors() const;
};

// Draws origins, driveways and routes over the network in a map panel. Sizes follow the network's
// intersection radius, but stay large enough to be seen from afar. Nodes that are gone are passed
// over.
class TIAMapPainter {
public:
    TIAMapPainter(TMapPanel6& panel, const TCNetwork& network, const TIAMapSettings& look);

    void DrawHighlightRing(int node);
    // the nearest of these in whose highlight ring the point lies; 0 for none
    int NodeInRing(const RouteList& nodes, const PointInfo& point) const;
    void DrawSitePoint(SiteKind kind, const SitePoint& point);
    void DrawRoute(const RouteList& path);
    void DrawManualRoute(const RouteList& soFar, int destination);

private:
    std::optional<QPointF> Place(int node) const;
    QPointF Pixel(const PointInfo& point) const;
    double Radius(double factor, double leastPixels) const;
    double RingRadius() const { return Radius(1.5, 8); }
    void DrawRouteLegs(const RouteList& path);
    void DrawEnds(int start, int finish, double factor);

    MapCanvas canvas;
    const TCNetwork& net;
    const TIAMapSettings& settings;
    const double pixelsPerUnit, fineness; // of the picture; its pixels for one of the window
};
