#include "SimObjects.h"
#include <algorithm>

namespace orvik {

namespace {

std::array<Layer*, 100> gLayerTable{};
std::atomic<unsigned> terrainCount = 0;

template <typename Number>
std::string Numbers(std::initializer_list<Number> numbers, std::string_view between) {
    std::string text;
    for (const Number number : numbers)
        text.append(text.empty() ? "" : between).append(std::to_string(number));
    return text;
}

std::string ColourAndPlace(int32_t colour, int64_t x, int64_t y, int64_t z) {
    const Rgb rgb = Rgb::FromRecord(colour);
    return '{' + Numbers<int>({rgb.red, rgb.green, rgb.blue}, ", ") + " },{" +
           Numbers({x, y, z}, ", ") + '}';
}

PointInfo Average(std::span<const PointInfo> points) {
    int64_t x = 0, y = 0, z = 0;
    for (const PointInfo& point : points) {
        x += point.x;
        y += point.y;
        z += point.z;
    }
    const auto count = int64_t(points.size());
    return {int32_t(x / count), int32_t(y / count), int32_t(z / count)};
}

GLVector Between(const PointInfo& a, const PointInfo& b) {
    return GLVector::FromFilePosition(b) - GLVector::FromFilePosition(a);
}

} // namespace

SimObjectBase::~SimObjectBase() {
    if (renderer) renderer->Forget(this);
}

void Line::Read(RecordStream& stream) {
    stream.Read(info);
    ends = {info.points[0], info.points[1]};
    position = GLVector::FromFilePosition(Average(ends));
    radius = Between(ends[0], ends[1]).Length() / 2;
}

void PolyBase::Read(RecordStream& stream) {
    stream.Read(info);
    const int64_t bytes = int64_t{info.count} * int64_t{sizeof(PointInfo)};
    if (bytes < 0 || bytes > stream.Remaining()) return stream.Fail();
    points.resize(std::size_t(info.count));
    stream.Read(points.data(), bytes);
    if (points.empty()) return;

    const PointInfo centre = Average(points);
    position = GLVector::FromFilePosition(centre);
    for (const PointInfo& point : points) {
        isFlat = isFlat && point.z == points.front().z;
        radius = std::max(radius, Between(centre, point).Length() / 2);
    }
}

void PolyBase::MakeName() {
    static std::atomic<unsigned> count = 0;
    name = std::string{type, '-'} + std::to_string(++count);
}

void PolyBase::Reverse() {
    std::ranges::reverse(points);
}

void PolyBase::NormalizeArrow() {
    constexpr int kCorners = 9;
    if (points.size() != kCorners) return;
    const auto squaredEdge = [&](int from) {
        const GLVector edge = Between(points[from % kCorners], points[(from + 1) % kCorners]);
        return edge.Dot(edge);
    };
    const auto run = [&](int from) { return squaredEdge(from) + squaredEdge(from + 1); };
    int longest = 0;
    for (int start = 1; start < kCorners; ++start)
        if (run(start) > run(longest)) longest = start;
    std::ranges::rotate(points, points.begin() + longest);
}

void LeftSignal::MakeName() {
    const GLVector first = points.empty() ? GLVector{} : GLVector::FromFilePosition(points.front());
    name = ColourAndPlace(info.colour, int64_t(first.x), int64_t(first.y), int64_t(first.z));
}

void Text::Read(RecordStream& stream) {
    stream.Read(info);
    text = stream.ReadString();
}

void Circle::Read(RecordStream& stream) {
    stream.Read(info);
    if (info.radius == 0) info.radius = 9;
    position = GLVector::FromFilePosition(info.centre);
    radius = info.radius;
}

void Circle::MakeName() {
    name = ColourAndPlace(info.fill, info.centre.x, info.centre.y, info.centre.z);
}

Layer::~Layer() {
    if (GetLayer(info.number) == this) gLayerTable[info.number] = nullptr;
}

void Layer::Read(RecordStream& stream) {
    stream.Read(info);
    layerName = stream.ReadString();
    if (!stream.Failed() && info.number >= 0 && info.number < int(gLayerTable.size()))
        gLayerTable[info.number] = this;
}

Layer* GetLayer(int index) {
    return index >= 0 && index < int(gLayerTable.size()) ? gLayerTable[index] : nullptr;
}

void Style::Read(RecordStream& stream) {
    stream.Read(info);
    styleName = stream.ReadString();
    fontName = stream.ReadString();
}

void Signal::MakeName() {
    name = "H-" + Numbers<int>({info.c, info.a, info.b}, "-");
}

void Sign::MakeName() {
    name = "s-" + Numbers<int>({info.a, info.b}, "-");
}

Terrain::Terrain(const Extents& rectangle, std::string image)
    : SimObjectBase('t'), info{{}, rectangle}, imageFile(std::move(image)) {
    if (const Layer* ground = GetLayer(kGroundLayer); ground && !IsImage())
        info.colour = Rgb::FromRecord(ground->info.colour);
}

void Terrain::MakeName() {
    name = "Terrain-" + std::to_string(++terrainCount);
}

SIM_BingCopyright::SIM_BingCopyright(const Extents& tiles) : SimObjectBase('b') {
    position = GLVector::FromFilePosition(tiles.left, std::min(tiles.top, tiles.bottom), 0);
}

void SIM_BingCopyright::MakeName() {
    name = "Bing Copyrights-" + std::to_string(++terrainCount);
}

Scenery::Scenery(std::string modelName, bool isModelFile)
    : SimObjectBase('O'), mModelName(std::move(modelName)), mIsModelFile(isModelFile) {
    Scenery::MakeName();
    AssignKey();
}

} // namespace orvik
