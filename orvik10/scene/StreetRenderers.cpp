#include "StreetRenderers.h"
#include "Polygons.h"

namespace orvik {

namespace {

constexpr GLVector kUp{0, 1, 0};

std::vector<GLVector> InScene(std::span<const PointInfo> points, double lift = 0) {
    std::vector<GLVector> corners;
    for (const PointInfo& point : points)
        corners.push_back(GLVector::FromFilePosition(point) + kUp * lift);
    return corners;
}

// Back to its beginning where it is closed
std::vector<GLVector> WayOf(const PolyBase& line) {
    std::vector<GLVector> way = InScene(line.points, 1);
    if (line.info.closed && !way.empty()) way.push_back(way.front());
    return way;
}

Rgb LayerColour(int layer, int32_t otherwise) {
    const Layer* found = GetLayer(layer);
    return Rgb::FromRecord(found ? int32_t{found->info.colour} : otherwise);
}

// A colour whose fourth byte is 255 stands for that of the layer.
Rgb OwnOrLayerColour(int layer, int32_t colour) {
    return uint32_t(colour) >> 24 == 255 ? LayerColour(layer, colour) : Rgb::FromRecord(colour);
}

void DrawTriangles(std::span<const GLVector> corners, const GLVector& normal) {
    glBegin(GL_TRIANGLES);
    Normal(normal);
    for (const GLVector& corner : corners) Vertex(corner);
    glEnd();
}

// The file's corners run clockwise. What lies on the street is seen from above, whichever way they
// run.
void DrawArea(std::vector<GLVector> corners, bool mayFaceDown = false) {
    std::ranges::reverse(corners);
    const GLVector normal = AreaNormal(corners).Normalized();
    const bool turned = !mayFaceDown && normal.y < -0.5;
    if (turned) std::ranges::reverse(corners);
    DrawTriangles(Triangulate(std::move(corners)), turned ? normal * -1 : normal);
}

// Half the breadth of a marking, to the left of its way
GLVector Aside(const GLVector& from, const GLVector& to, double width) {
    const GLVector way = (to - from).Level().Normalized();
    return GLVector{way.z, 0, -way.x} * (width / 10);
}

void DrawStripe(const GLVector& a, const GLVector& b, const GLVector& aside, int layer) {
    if (layer == kEdgeLineLayer) return DrawArea({a + aside * 2, a, b, b + aside * 2});
    DrawArea({a + aside, a - aside, b - aside, b + aside});
}

void DrawPole(GLVector a, GLVector b, double radius) {
    constexpr int kSides = 10;
    if (a.y == b.y) { // an arm: it reaches into its mast, and hangs below its line
        const GLVector outward = (b - a).Normalized() * radius;
        a = a - outward - kUp * radius;
        b = b + outward - kUp * radius;
    }
    DrawCylinder(a, b, radius, kSides);
}

// Round the origin, facing up; a disc when there is no inner radius.
void DrawRing(double inner, double outer) {
    constexpr int kSegments = 40;
    glBegin(GL_TRIANGLE_STRIP);
    Normal(kUp);
    for (int segment = 0; segment <= kSegments; ++segment) {
        const GLVector outward = GLVector::Towards(360.0 * (segment % kSegments) / kSegments);
        Vertex(outward * inner);
        Vertex(outward * outer);
    }
    glEnd();
}

GLVector AxisOf(const Circle& circle) {
    return GLVector::FromFilePosition(circle.info.centre) -
           GLVector::FromFilePosition(circle.info.second);
}

double InnerRadius(const Circle& circle) {
    return circle.info.width > 0 ? circle.radius - circle.info.width : 0;
}

// The picture's bottom left corner lies in the south-west.
void DrawPicture(const GLVector& southWest, double width, double depth) {
    glBegin(GL_TRIANGLE_STRIP);
    Normal(kUp);
    for (const auto& [s, t] : {std::pair{1, 0}, {1, 1}, {0, 0}, {0, 1}}) {
        glTexCoord2i(s, t);
        Vertex(southWest + GLVector{s * width, 0, -t * depth});
    }
    glEnd();
}

} // namespace

void DrawHairlines(const TimeSlice& markings) {
    constexpr uint8_t kOpacity = 90;
    glBegin(GL_LINES);
    for (const auto& object : markings) {
        if (object->type != 'l' && object->type != 'p') continue;
        const int layer = object->type == 'l' ? static_cast<const Line&>(*object).info.layer
                                              : static_cast<const PolyBase&>(*object).info.layer;
        const std::vector<GLVector> points = InScene(object->Outline(), 1);
        if (!GetLayer(layer) ||
            std::ranges::any_of(points, [](const GLVector& point) { return point.y > 2; }))
            continue;
        const Rgb colour = LayerColour(layer, 0);
        glColor4ub(colour.red, colour.green, colour.blue, kOpacity);
        for (std::size_t i = 1; i < points.size(); ++i) {
            Vertex(points[i - 1]);
            Vertex(points[i]);
        }
    }
    glEnd();
}

void QuadRenderer::DrawObject(Quad& quad) {
    scene.BindColour(LayerColour(quad.info.layer, quad.info.colour));
    DrawArea(InScene(quad.info.corners));
}

void PolyRenderer::DrawObject(PolyBase& polygon) {
    const int layer = polygon.info.layer;
    const bool slab = layer == kSlabBottomLayer || layer == kSlabWallLayer;
    if (!slab && layer != kRoadLayer && layer != kIslandLayer)
        scene.BindColour(OwnOrLayerColour(layer, polygon.info.colour));
    DrawArea(InScene(polygon.points), slab || layer == kSignalLayer);
}

void SignalRenderer::DrawObject(PolyBase& arrow) {
    const PushedAttributes former(GL_ENABLE_BIT);
    glDisable(GL_LIGHTING); // it shines
    scene.BindColour(Rgb::FromRecord(arrow.info.colour));
    DrawArea(InScene(arrow.points), true);
}

void LineRenderer::DrawObject(Line& line) {
    constexpr int kUsualWidth = 20;
    const LINEINFO& info = line.info;
    if (info.layer == kPoleLayer) {
        scene.BindColour({64, 64, 64});
        return DrawPole(GLVector::FromFilePosition(line.ends[0]),
                        GLVector::FromFilePosition(line.ends[1]), info.width / 2.0);
    }
    const std::vector<GLVector> ends = InScene(line.ends, 1);
    scene.BindColour(LayerColour(info.layer, info.colour));
    DrawStripe(ends[0], ends[1],
               Aside(ends[0], ends[1], info.width != 0 ? info.width : kUsualWidth), info.layer);
}

void PolyLineRenderer::DrawObject(PolyBase& line) {
    const std::vector<GLVector> points = WayOf(line);
    scene.BindColour(LayerColour(line.info.layer, line.info.colour));
    GLVector before;
    for (std::size_t i = 1; i < points.size(); ++i) {
        const GLVector &joint = points[i - 1],
                       aside = Aside(joint, points[i], line.info.width != 0 ? line.info.width : 1);
        DrawStripe(joint, points[i], aside, line.info.layer);
        const double outside = before.Cross(aside).y > 0 ? -1 : 1;
        if (i > 1) DrawArea({joint + aside * outside, joint, joint + before * outside});
        before = aside;
    }
}

void CircleRenderer::DrawObject(Circle& circle) {
    if (circle.radius <= 0) return;
    const CIRCLEINFO& info = circle.info;
    if (info.layer == kSignalLayer) return DrawLens(circle);

    const PushedMatrix matrix;
    Translate(circle.position + kUp * (info.width > 0 ? 1 : 0));
    if (const GLVector axis = AxisOf(circle); axis.Level().Length() > 0)
        glRotated(90 - axis.Elevation(), -axis.z, 0, axis.x);
    scene.BindColour(info.width > 0 ? LayerColour(info.layer, info.fill)
                                    : Rgb::FromRecord(info.fill));
    DrawRing(InnerRadius(circle), circle.radius);
}

void CircleRenderer::DrawLens(const Circle& circle) {
    constexpr double kRadiiToFar = 120;
    const bool far = (circle.position - scene.camera.eye).Length() > kRadiiToFar * circle.radius;
    const PushedMatrix matrix;
    const PushedAttributes former(GL_ENABLE_BIT);
    const Rgb colour = Rgb::FromRecord(circle.info.fill);
    Translate(circle.position - kUp);
    glDisable(GL_TEXTURE_2D);
    glDisable(GL_LIGHTING);
    glColor3ub(colour.red, colour.green, colour.blue);
    (far ? farLens : nearLens).Call([&] {
        if (AxisOf(circle).Level().Length() == 0)
            return DrawRing(InnerRadius(circle), circle.radius);
        gluSphere(NewQuadric().get(), circle.radius, far ? 6 : 20, far ? 4 : 20);
    });
}

void TerrainRenderer::DrawObject(Terrain& terrain) {
    const Extents& area = terrain.info.rectangle;
    const GLVector southWest = GLVector::FromFilePosition(
        area.left, std::min(area.top, area.bottom), terrain.IsImage() ? -1 : 0);
    const double width = double(area.right) - area.left,
                 depth = std::abs(double(area.top) - area.bottom);
    if (!terrain.IsImage()) {
        scene.models.StockTexture("terrain.jpg").Bind();
        const RepeatedTexture repeated({0, 0, 1});
        return DrawPicture(southWest, width, depth);
    }
    if (!picture && !picture.emplace().LoadFile(terrain.imageFile))
        scene.models.ReportUnreadable(terrain.imageFile);
    picture->Bind(GLTexture::Wrap::Clamp);
    DrawPicture(southWest, width, depth);
}

void BingCopyrightRenderer::DrawObject(SIM_BingCopyright& notice) {
    notice.distance = (scene.camera.eye - notice.position).Length();
    GLVector corner = notice.position;
    for (const auto& [file, share] :
         {std::pair{"bing_logo.bmp", 0.1}, {"bing_copyrights.bmp", 0.4}}) {
        GLTexture& texture = scene.models.StockTexture(file);
        if (texture.Size().isEmpty()) continue;
        const double width = notice.distance * share;
        texture.Bind(GLTexture::Wrap::Clamp);
        DrawPicture(corner, width, width * texture.Size().height() / texture.Size().width());
        corner.x += width;
    }
}

} // namespace orvik
