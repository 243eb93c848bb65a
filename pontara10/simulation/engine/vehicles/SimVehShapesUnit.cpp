#include "SimVehShapesUnit.h"
#include "CodePageText.h"
#include "NumberTexts.h"
#include "PonDXFUnit.h"
#include <istream>

namespace quillon {

namespace {

constexpr std::size_t kLongestLine = 1024, kMostPolygons = 10, kMostLamps = 4;
constexpr int kMostFields = 20;
constexpr Colour kBrakeRed = 255;

int32_t Tenfold(const std::string& text) {
    return Round(std::clamp(StrToFloatLoose(text) * 10, -9999.0, 9999.0));
}

struct Corner {
    PointInfoF at;
    double radius;
};

PointInfoF Towards(const PointInfoF& from, const PointInfoF& to, double distance) {
    const double length = std::hypot(to.x - from.x, to.y - from.y),
                 part = length > 0 ? distance / length : 0;
    return {from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part,
            from.z + (to.z - from.z) * part};
}

// Eleven points of a Bezier curve take the corner's place.
void AddRoundedCorner(std::vector<PointInfo>& points, const PointInfoF& before,
                      const Corner& corner, const PointInfoF& after) {
    const PointInfoF controls[] = {Towards(corner.at, before, corner.radius),
                                   Towards(corner.at, before, corner.radius * 2 / 3),
                                   Towards(corner.at, after, corner.radius * 2 / 3),
                                   Towards(corner.at, after, corner.radius)};
    for (int step = 0; step <= 10; ++step) {
        const double t = step / 10.0, u = 1 - t,
                     weights[] = {u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t};
        PointInfoF point;
        for (int i = 0; i < 4; ++i) {
            point.x += weights[i] * controls[i].x;
            point.y += weights[i] * controls[i].y;
            point.z += weights[i] * controls[i].z;
        }
        points.push_back(RoundPointF(point));
    }
}

// Puts a shape's outlines on the map, each point where `place` says.
template <typename Place> class OutlinePainter {
public:
    OutlinePainter(const TVehicleShape& shape, SIM_Scene& scene, Place place)
        : shape(shape), scene(scene), place(place) {}

    void Paint(const std::vector<TVehicleShape::Outline>& outlines, Colour ownColour) {
        for (const auto& outline : outlines) {
            corners.clear();
            points.clear();
            for (const auto& point : std::span(shape.mPoints).subspan(outline.first, outline.count))
                corners.push_back(place(point));
            const std::size_t count = corners.size();
            for (std::size_t i = 0; i < count; ++i)
                if (corners[i].radius > 0)
                    AddRoundedCorner(points, corners[(i + count - 1) % count].at, corners[i],
                                     corners[(i + 1) % count].at);
                else
                    points.push_back(RoundPointF(corners[i].at));
            if (count > 0)
                scene.AddPolygon({}, outline.colour == -1 ? ownColour : outline.colour, points,
                                 static_cast<int>(points.size()));
        }
    }

private:
    const TVehicleShape& shape;
    SIM_Scene& scene;
    Place place;
    std::vector<Corner> corners;
    std::vector<PointInfo> points;
};

} // namespace

std::vector<std::string> ReadCsvLineFields(std::istream& file, int maxFields) {
    std::vector<std::string> fields(1);
    for (std::size_t length = 0; length < kLongestLine; ++length) {
        const int c = file.get();
        if (c == '\r' && file.peek() == '\n') file.get();
        if (c == EOF || c == '\r' || c == '\n') break;
        if (c == ',')
            fields.emplace_back();
        else
            fields.back() += static_cast<char>(c);
    }
    if (std::ssize(fields) > maxFields) ThrowRangeError("fields of a line");
    for (std::string& field : fields) field = Trim(field);
    return fields;
}

void TVehicleShape::Clear() {
    width = 6;
    length = 16;
    mPoints = {{{0, 0, 1}, {0, 6, 1}, {16, 6, 1}, {16, 0, 1}}};
    mShapes = {{0, 4}};
    constexpr Point kLamps[3][2] = {
        {{0, 0}, {15, 0}}, {{0, 5}, {15, 5}}, {{15, 1}, {15, 4}}}; // squares, by their first corner
    int32_t next = 4;
    for (std::size_t kind = 0; kind < mLamps.size(); ++kind) {
        mLamps[kind].clear();
        for (const Point& at : kLamps[kind]) {
            mLamps[kind].push_back({next, 4});
            for (const Point& corner :
                 {at, {at.x, at.y + 1}, {at.x + 1, at.y + 1}, {at.x + 1, at.y}})
                mPoints[next++] = corner;
        }
    }
}

void TVehicleShape::ReadFromFile(std::istream& file) {
    mShapes.clear();
    mLamps = {};
    int32_t next = 0, level = 0;
    while (file.peek() != EOF) {
        std::vector<std::string> fields = ReadCsvLineFields(file, kMostFields);
        fields.resize(5);
        const std::string word = LowerCase(fields[0]);
        const auto number = [&](std::size_t field) { return StrToIntLoose(fields[field]); };
        const auto begin = [&](std::vector<Outline>& outlines, std::size_t most,
                               Colour colour = -1) {
            if (outlines.size() == most || number(1) < 0 || number(1) > std::ssize(mPoints) - next)
                ThrowRangeError("shape");
            outlines.push_back({next, number(1), colour});
        };
        if ((word == "end" && --level <= 0) || (word.empty() && level == 0)) return;
        if (word == "begin") ++level;
        if (word == "width") width = Tenfold(fields[1]);
        if (word == "length") length = Tenfold(fields[1]);
        if (word == "shape")
            begin(mShapes, kMostPolygons,
                  number(2) < 0
                      ? -1
                      : (number(2) & 255) | (number(3) & 255) << 8 | (number(4) & 255) << 16);
        if (word == "lsignal") begin(mLamps[kLeftSignal], kMostLamps);
        if (word == "rsignal") begin(mLamps[kRightSignal], kMostLamps);
        if (word == "break") begin(mLamps[kBrakeLight], kMostLamps);
        if (word == "point") {
            if (next == std::ssize(mPoints)) ThrowRangeError("points of a shape");
            mPoints[next++] = {Tenfold(fields[1]), Tenfold(fields[2]), Tenfold(fields[3])};
        }
    }
}

void TVehicleShape::Draw(SIM_Scene& scene, const TDrawInfo& drawInfo, VehicleSize size,
                         bool bFlash) const {
    if (width == 0 || length == 0) return;
    OutlinePainter painter(*this, scene, [&](const Point& point) {
        Corner corner{.radius = double(MulDiv(point.round, size.width, width))};
        const double station = drawInfo.frntSta - double(point.x) * size.length / length;
        LineFStationToPointF(drawInfo.li,
                             {station, double(point.y) * size.width / width - size.width / 2.0},
                             corner.at);
        return corner;
    });
    painter.Paint(mShapes, drawInfo.color);
    if (bFlash && drawInfo.bLeft) painter.Paint(mLamps[kLeftSignal], drawInfo.signalColor);
    if (bFlash && drawInfo.bRight) painter.Paint(mLamps[kRightSignal], drawInfo.signalColor);
    if (drawInfo.bBreak) painter.Paint(mLamps[kBrakeLight], kBrakeRed);
}

void TVehicleShape::DrawPed(SIM_Scene& scene, const PedestrianFigure& figure, int size,
                            Colour colour) const {
    if (width == 0 || length == 0) return;
    LineInfoF line;
    line.p1 = figure.from;
    line.p2 = figure.to;
    CalcLineInfoF(line);
    OutlinePainter(*this, scene, [&](const Point& point) {
        Corner corner{.radius = double(MulDiv(point.round, size, width))};
        LineFStationToPointF(line, {double(point.y) * size / width, point.x * 2.0 * size / length},
                             corner.at);
        return corner;
    }).Paint(mShapes, colour);
}

} // namespace quillon
