#include "PonCanvasUnit.h"
#include "PonDXFEntsUnit.h"
#include <array>

namespace {

constexpr int runLength = 50;
constexpr int polygonPoints = 1000, insertedPolygonPoints = 200;

// Collects the points of a line and draws them run by run; each run begins where the one before it
// ended.
class LineRuns {
public:
    LineRuns(SIM_Canvas& canvas, const DTranslator* translator, Colour colour)
        : canvas(canvas), translator(translator), colour(colour) {}

    void Add(const PointInfo& point) { points[count++] = point; }
    bool IsFull() const { return count == runLength; }
    const PointInfo& Last() const { return points[count - 1]; }
    void Clear() { count = 0; }
    void Draw(int width) {
        if (count < 2) return;
        const PointInfo last = Last();
        const std::span run(points.data(), count);
        if (translator) {
            translator->TranslatePoints(run);
            width = translator->TranslateRadius(width);
        }
        canvas.Polyline(run, width, colour);
        points[0] = last;
        count = 1;
    }

private:
    SIM_Canvas& canvas;
    const DTranslator* translator;
    Colour colour;
    std::array<PointInfo, runLength + 1> points; // one more for the point that closes the line
    std::size_t count = 0;
};

// The circle of which a bulge cuts a piece: the bulge is the tangent of a quarter of the arc's
// angle.
PointInfo ArcCentre(const PointInfo& start, const PointInfo& end, int bulge10000) {
    const int k = MulDiv(1000, bulge10000, 20000) - MulDiv(1000, 5000, bulge10000);
    const int dx = SubChk(end.x, start.x), dy = SubChk(end.y, start.y);
    return {AddChk(start.x + dx / 2, MulDiv(dy, k, 2000)),
            SubChk(start.y + dy / 2, MulDiv(dx, k, 2000)), 0};
}

void DrawBulge(SIM_Canvas& canvas, const DTranslator* translator, const PointInfo& start,
               const PointInfo& end, int bulge10000, int width, Colour colour) {
    std::array points{start, end, ArcCentre(start, end, bulge10000)};
    int radius = LineBetween(start, points[2]).length;
    if (translator) {
        translator->TranslatePoints(points);
        radius = translator->TranslateRadius(radius);
        width = translator->TranslateRadius(width);
    }
    canvas.Arc(points[2], bulge10000 < 0 ? -radius : radius, width, colour,
               std::span(points).first<2>());
}

template <std::size_t Most>
bool PaintFilled(const SIM_List& vertices, SIM_Canvas& canvas, const DTranslator* translator,
                 Colour colour) {
    // clearing them for each polygon would show
    static thread_local constinit std::array<PointInfo, Most> points;
    std::size_t count = 0;
    for (const DVertex& vertex : Each<DVertex>(vertices)) {
        if (count == Most) break;
        points[count++] = vertex.ptVert;
    }
    const std::span used(points.data(), count);
    if (translator) translator->TranslatePoints(used);
    if (count > 1) canvas.Polygon(used, colour);
    return true;
}

} // namespace

DPolyline::DPolyline(DLayer* lay, Colour clr, std::span<const PointInfo> pts, int wid,
                     bool a_bClosed)
    : nDefaultWidth(wid), bClosed(a_bClosed) {
    pLayer = lay;
    mEntityColor = clr;
    for (const PointInfo& point : pts) AddVertex(point);
}

DVertex* DPolyline::AddVertex(const PointInfo& pt) {
    auto* vertex = new DVertex(pt);
    vertex->pLayer = pLayer;
    vertex->AddSelfToList(vertList);
    return vertex;
}

bool DPolyline::Paint(SIM_Canvas& canv) const {
    bComplex ? PaintEx(canv, nullptr) : PaintSimple(canv, nullptr);
    return true;
}

bool DPolyline::PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const {
    bComplex ? PaintEx(canv, &rTrans) : PaintSimple(canv, &rTrans);
    return true;
}

void DPolyline::PaintSimple(SIM_Canvas& canv, const DTranslator* rTrans) const {
    LineRuns runs(canv, rTrans, GetColor());
    for (const DVertex& vertex : Each<DVertex>(vertList)) {
        runs.Add(vertex.ptVert);
        if (runs.IsFull()) runs.Draw(nDefaultWidth);
    }
    if (bClosed && vertList.mFirstListItem)
        runs.Add(static_cast<const DVertex*>(vertList.mFirstListItem)->ptVert);
    runs.Draw(nDefaultWidth);
}

// A run ends where a vertex brings a look of its own; a bulge is an arc to the next vertex, which
// begins a new run.
void DPolyline::PaintEx(SIM_Canvas& canv, const DTranslator* rTrans) const {
    const auto* first = static_cast<const DVertex*>(vertList.mFirstListItem);
    const DVertex* const afterLast = bClosed ? first : nullptr;
    const Colour colour = GetColor();
    Colour vertexColour = colour;
    int width = nDefaultWidth;
    LineRuns runs(canv, rTrans, colour);
    for (const DVertex& vertex : Each<DVertex>(vertList)) {
        runs.Add(vertex.ptVert);
        const bool changes =
            (vertex.nWidth != 0 && vertex.nWidth != width) || vertex.GetColor() != vertexColour;
        if (!changes && !vertex.nBulge10000 && !runs.IsFull()) continue;

        runs.Draw(width);
        vertexColour = vertex.GetColor();
        width = vertex.nWidth != 0 ? vertex.nWidth : nDefaultWidth;
        if (!vertex.nBulge10000) continue;

        const auto* next = static_cast<const DVertex*>(vertex.pNext);
        const DVertex* end = next ? next : afterLast;
        if (end)
            DrawBulge(canv, rTrans, vertex.ptVert, end->ptVert, vertex.nBulge10000, width, colour);
        if (!next) return;
        runs.Clear();
    }
    if (bClosed && first) runs.Add(first->ptVert);
    runs.Draw(nDefaultWidth);
}

void DPolyline::FindExtents(RectInfo& rri) const {
    for (const DVertex& vertex : Each<DVertex>(vertList)) vertex.FindExtents(rri);
}

void DPolyline::Translate(const PointInfo& pi) {
    for (DVertex& vertex : Each<DVertex>(vertList)) vertex.Translate(pi);
}

bool DPolygon::Paint(SIM_Canvas& canv) const {
    return PaintFilled<polygonPoints>(vertList, canv, nullptr, GetColor());
}

bool DPolygon::PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const {
    return PaintFilled<insertedPolygonPoints>(vertList, canv, &rTrans, GetColor());
}
