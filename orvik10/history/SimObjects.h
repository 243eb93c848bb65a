#pragma once
#include "GLVector.h"
#include "IRenderer.h"
#include "RecordStream.h"
#include "SceneRecords.h"
#include <atomic>
#include <span>
#include <vector>

namespace orvik {

class TimeSlice;

using LINEINFO = SceneLineRecord;
using ARCINFO = SceneArcRecord;
using POLYINFO = ScenePointsRecord;
using BEZINFO = SceneBezierRecord;
using TEXTINFO = SceneTextRecord;
using CIRCLEINFO = SceneCircleRecord;
using LAYERINFO = SceneLayerRecord;
using STYLEINFO = SceneStyleRecord;

// Layers with a meaning of their own
constexpr int kGroundLayer = 0, kRoadLayer = 1, kEdgeLineLayer = 3, kArrowLayer = 8,
              kIslandLayer = 11, kPoleLayer = 12, kSignalLayer = 13, kSlabBottomLayer = 101,
              kSlabWallLayer = 102;

class KeyStore {
public:
    int NewKey() { return ++counter; }

private:
    std::atomic<int> counter = 0;
};
inline KeyStore gKeyStore;

// Anything that the viewer draws.
class SimObjectBase {
public:
    explicit SimObjectBase(char kind) : type(kind) {}
    SimObjectBase(const SimObjectBase&) = delete;
    virtual ~SimObjectBase();

    virtual void Read(RecordStream&) {}
    virtual void MakeName() = 0;
    void AssignKey() { key = gKeyStore.NewKey(); }

    // what counts for the extents of a scene
    virtual std::span<const PointInfo> Outline() const { return {}; }
    virtual GLVector GetPosition() const { return position; }
    virtual double GetRadius() const { return radius; }
    virtual void SetSelected(bool value) { selected = value; }
    virtual bool IsSelected() const { return selected; }

    const char type; // the tag of its record
    std::string name;
    int key = 0;
    TimeSlice* slice = nullptr;
    IRenderer* renderer = nullptr;
    GLVector normal{0, 1, 0}, position;
    double radius = 0;

private:
    bool selected = false;
};

// An object that is a record of the file.
template <typename INFO, char Tag> class SimObject : public SimObjectBase {
public:
    SimObject() : SimObjectBase(Tag) {}

    void Read(RecordStream& stream) override { stream.Read(info); }
    void MakeName() override {
        static std::atomic<unsigned> count = 0;
        name = std::string{type, '-'} + std::to_string(++count);
    }

    alignas(8) INFO info{};
};

#pragma pack(push, 1)
struct SIGNALINFO {
    PointInfo position;
    uint8_t unused[8];
    int16_t a, b;
    int32_t c;
};
struct SIGNINFO {
    uint8_t unused[14];
    int16_t a, b;
};
#pragma pack(pop)
static_assert(sizeof(SIGNALINFO) == 28 && sizeof(SIGNINFO) == 18);

struct TERRAININFO {
    Rgb colour;
    Extents rectangle;
};

using Arc_ = SimObject<ARCINFO, 'A'>;
using Bezier = SimObject<BEZINFO, 'B'>;
using Quad = SimObject<SceneQuadRecord, 'Q'>;

class Line : public SimObject<LINEINFO, 'l'> {
public:
    void Read(RecordStream& stream) override;
    std::span<const PointInfo> Outline() const override { return ends; }

    std::array<PointInfo, 2> ends;
};

class PolyBase : public SimObjectBase {
public:
    enum class DrawKind { Ribbon, Area, SignalDisplay };
    PolyBase(char tag, DrawKind kind) : SimObjectBase(tag), drawKind(kind) {}

    void Read(RecordStream& stream) override;
    void MakeName() override;
    std::span<const PointInfo> Outline() const override { return points; }
    void Reverse();
    void NormalizeArrow(); // of nine points: the longest run of two edges comes first

    const DrawKind drawKind;
    alignas(8) POLYINFO info{};
    std::vector<PointInfo> points;
    bool isFlat = true;
};

class PolyLine : public PolyBase {
public:
    PolyLine() : PolyBase('p', DrawKind::Ribbon) {}
};

class Polygon_ : public PolyBase {
public:
    Polygon_() : PolyBase('P', DrawKind::Area) {}
};

// An arrow of a signal head.
class LeftSignal : public PolyBase {
public:
    LeftSignal() : PolyBase('P', DrawKind::SignalDisplay) {}
    void MakeName() override;
};

class Text : public SimObject<TEXTINFO, 'T'> {
public:
    void Read(RecordStream& stream) override;
    std::string text;
};

class Circle : public SimObject<CIRCLEINFO, 'C'> {
public:
    void Read(RecordStream& stream) override;
    void MakeName() override;
};

// Can be found by its number from when it is read until it ends.
class Layer : public SimObject<LAYERINFO, 'L'> {
public:
    ~Layer() override;
    void Read(RecordStream& stream) override;
    std::string layerName;
};
Layer* GetLayer(int index);

class Style : public SimObject<STYLEINFO, 'S'> {
public:
    void Read(RecordStream& stream) override;
    std::string styleName, fontName;
};

class Signal : public SimObject<SIGNALINFO, 'H'> {
public:
    void MakeName() override;
};

class Sign : public SimObject<SIGNINFO, 's'> {
public:
    void MakeName() override;
};

// The ground, or a picture that lies on it.
class Terrain : public SimObjectBase {
public:
    explicit Terrain(const Extents& rectangle, std::string image = "");
    void MakeName() override;
    bool IsImage() const { return !imageFile.empty(); }

    TERRAININFO info;
    const std::string imageFile;
};

// Says whose map tiles lie on the ground; stands at their south-west corner.
class SIM_BingCopyright : public SimObjectBase {
public:
    explicit SIM_BingCopyright(const Extents& tiles);
    void MakeName() override;

    double distance = 10000; // from the eye: the notice keeps its size on the screen
};

// A model that the user has placed.
class Scenery : public SimObjectBase {
public:
    Scenery(std::string modelName, bool isModelFile);
    void MakeName() override { name = mModelName; }
    GLVector GetPosition() const override { return mPosition; }

    GLVector mScale{1, 1, 1}, mPosition, mRotation;
    const std::string mModelName; // a file of the catalogue, or the path of a 3DS file
    const bool mIsModelFile;
};

} // namespace orvik
