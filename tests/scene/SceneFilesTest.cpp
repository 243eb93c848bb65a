#include "PonBufferedFile.h"
#include "PonDXFColors.h"
#include "PonImageFileUnit.h"
#include "ScenePainting.h"
#include "ShapeFile.h"
#include "TemporaryFolder.h"
#include <cstring>
#include <gtest/gtest.h>

namespace {

constexpr PointInfo P(int x, int y) {
    return {x, y, 0};
}

// --- shapefiles

TEST(Shapes, CloseVerticesAreDropped) {
    const TemporaryFolder folder;
    const auto path = folder / "streets.shp";
    WriteShapeFile(path, {{0, 0}, {1, 1}, {2, 0}, {10, 0.5}});
    const std::pair<double, std::vector<DevicePoint>> cases[] = {
        {1, {{0, 0}, {10, 0}}}, {10, {{0, 0}, {10, 10}, {20, 0}, {100, 5}}}};
    for (const auto& [scale, points] : cases) {
        SIM_BackScene scene;
        ASSERT_EQ(scene.GISIn(path, scale, 0xFF), 0);
        const auto drawn = Painted(scene);
        ASSERT_EQ(drawn.size(), 1u);
        EXPECT_EQ(drawn[0].points, points);
        EXPECT_EQ(drawn[0].pen.colour, 0xFF);
        EXPECT_EQ(scene.mSceneExtentKnownFlag, 15);
        EXPECT_EQ(scene.mSceneKnownExtent.p2, P(static_cast<int>(10 * scale), 0));
    }
    EXPECT_EQ(SIM_BackScene().GISIn(folder / "none.shp", 1, 0), -1);
}

TEST(Shapes, InDegreesAreKnownByTheirRangeOrTheirProjection) {
    const TemporaryFolder folder;
    const auto path = folder / "streets.shp";
    WriteShapeFile(path, {{-71.06, 42.36}, {-71.04, 42.38}});
    EXPECT_TRUE(SIM_BackScene::IsInDegrees(path));
    WriteShapeFile(path, {{-70, 20}, {90, 40}}); // one crossing, in feet
    EXPECT_FALSE(SIM_BackScene::IsInDegrees(path));
    PutFile(folder / "streets.prj", "GEOGCS[\"GCS_WGS_1984\",DATUM[");
    EXPECT_TRUE(SIM_BackScene::IsInDegrees(path));
}

// --- drawings inside old network files

class StoredScene {
public:
    explicit StoredScene(bool isShort) : isShort(isShort) {
        I16(isShort ? 15 : 271).P(0, 90).P(80, 0);
    }

    StoredScene& I16(int value) { return Put(int16_t(value)); }
    StoredScene& I32(int value) { return Put(int32_t(value)); }
    StoredScene& S(int value) { return isShort ? I16(value) : I32(value); }
    StoredScene& P(int x, int y) {
        I32(x).I32(y);
        return isShort ? *this : I32(0);
    }
    StoredScene& Str(std::string_view text) {
        I16(static_cast<int>(text.size()));
        bytes += text;
        return *this;
    }
    StoredScene& Item(char code, int layer, int colour) { return I16(code).I16(layer).S(colour); }
    StoredScene& End() { return I16(0); }

    bool ReadInto(SIM_Scene& scene, std::size_t length = std::string::npos) const {
        const TemporaryFolder folder;
        const auto path = folder / "drawing";
        // Something always follows the drawing in a network file.
        PutFile(path,
                length == std::string::npos ? bytes + "rest of the file" : bytes.substr(0, length));
        DBufferedFile file;
        EXPECT_EQ(file.OpenRead(path), 0);
        return scene.ReadScene(file);
    }
    std::size_t Size() const { return bytes.size(); }

private:
    template <typename Number> StoredScene& Put(Number number) {
        bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
        return *this;
    }
    bool isShort;
    std::string bytes;
};

StoredScene StoredStreet(bool isShort) {
    const int red = isShort ? 1 : 0xFF;
    StoredScene s(isShort);
    s.Item('L', -1, red).Str("Kerb").I16(0).I16(1).End();
    s.Item('y', -1, -2).Str("Notes").Str("Times").S(20).I16(0).I16(1).End();
    // The insert in the first block names the second, which comes later.
    s.Item('b', 0, red)
        .Str("pair")
        .P(0, 0)
        .P(0, 5)
        .P(5, 0)
        .Item('i', 0, red)
        .Str("post")
        .P(100, 0)
        .S(100)
        .I16(0)
        .End()
        .End();
    s.Item('b', 0, red)
        .Str("post")
        .P(7, 7)
        .P(0, 5)
        .P(5, 0)
        .Item('l', 0, red)
        .S(2)
        .P(0, 0)
        .P(5, 0)
        .End()
        .End();
    s.Item('l', 0, red).S(3).P(10, 20).P(30, 40);
    s.Item('a', 0, red).P(500, 500).S(50).I32(-1).P(550, 500).P(500, 550);
    s.Item('p', 0, red)
        .I16(1)
        .I16(0)
        .S(4)
        .Item('v', 0, red)
        .P(0, 0)
        .S(0)
        .I16(0)
        .Item('v', 0, red)
        .P(9, 0)
        .S(0)
        .I16(0)
        .End();
    s.Item('t', 0, red).P(60, 60).I16(0).S(12).I16(90).Str("Elm").Str("");
    s.Item('i', 0, red).Str("pair").P(1000, 0).S(200).I16(0);
    s.Item('@', 0, red)
        .P(60, 90)
        .I16(0)
        .S(12)
        .I16(0)
        .Str("7")
        .Str("Notes")
        .I16(0)
        .Str("NUMBER")
        .End();
    return s.End();
}

TEST(StoredScenes, BothForms) {
    for (const bool isShort : {true, false}) {
        SIM_BackScene scene;
        EXPECT_TRUE(StoredStreet(isShort).ReadInto(scene));
        EXPECT_EQ(scene.mSceneExtentKnownFlag, 15);
        EXPECT_EQ(scene.mSceneKnownExtent.p1, P(0, 90));
        EXPECT_TRUE(scene.FirstLayer()->bFrozen);
        const auto drawn = Painted(scene);
        ASSERT_EQ(drawn.size(), 7u) << isShort; // a quarter of a circle takes two curves
        EXPECT_EQ(drawn[0].points, (std::vector<DevicePoint>{{10, 20}, {30, 40}}));
        EXPECT_EQ(drawn[0].pen, (PaintPen{0xFF, 3, PenStyle::Solid, RasterOp::Copy}));
        EXPECT_EQ(drawn[3].points.size(), 3u);
        EXPECT_EQ(drawn[4].font.angle, 90);
        EXPECT_EQ(drawn[5].points, (std::vector<DevicePoint>{{1200, 0}, {1210, 0}}));
        EXPECT_EQ(drawn[6].font.face, "Times");

        // The drawing moves into a file of its own.
        const TemporaryFolder folder;
        SIM_BackScene moved;
        ASSERT_EQ(scene.DXFOut(folder / "drawing.dxf", 1), 0);
        ASSERT_EQ(moved.DXFIn(folder / "drawing.dxf", 1), 0);
        const auto drawnAgain = Painted(moved);
        ASSERT_EQ(drawnAgain.size(), drawn.size());
        for (std::size_t i = 0; i < drawn.size(); ++i)
            EXPECT_EQ(drawnAgain[i].points, drawn[i].points) << i;
    }
}

TEST(StoredScenes, CutShort) {
    const StoredScene whole = StoredStreet(false);
    for (std::size_t length = 0; length < whole.Size(); length += 7) {
        SIM_Scene scene;
        EXPECT_FALSE(whole.ReadInto(scene, length)) << length;
        Painted(scene);
    }
    StoredScene nested(false);
    nested.End().End();
    for (int i = 0; i < 20000; ++i) nested.Item('b', 0, 0).Str("").P(0, 0).P(0, 0).P(0, 0);
    SIM_Scene scene;
    EXPECT_FALSE(nested.ReadInto(scene));
}

// --- record streams

struct Records : testing::Test {
    std::string bytes;
    std::array<bool, 15> visible{};
    SIM_SceneFile::Sink sink = [this](const void* data, int count) {
        bytes.append(static_cast<const char*>(data), count);
    };

    Records() { visible.fill(true); }

    // The type and size of each record, and its bytes
    struct Record {
        char type;
        std::string data;
    };
    std::vector<Record> Read() const {
        std::vector<Record> records;
        for (std::size_t at = 0; at < bytes.size();) {
            TImageData header;
            std::memcpy(&header, &bytes[at], sizeof header);
            records.push_back({static_cast<char>(header.objectType),
                               bytes.substr(at + sizeof header, header.size)});
            at += sizeof header + header.size;
        }
        return records;
    }
    template <typename Fields> static Fields As(const Record& record) {
        EXPECT_EQ(record.data.size(), sizeof(Fields));
        Fields fields{};
        std::memcpy(&fields, record.data.data(), std::min(sizeof fields, record.data.size()));
        return fields;
    }
};

TEST_F(Records, EachCallIsARecord) {
    visible[2] = false;
    {
        SIM_SceneFile file(sink, visible);
        SIM_Scene& scene = file;
        const SceneRef first = scene.CreateAddLayer("Road", 0xFF),
                       second = scene.CreateAddLayer("", 0);
        const SceneRef style = scene.CreateAddStyle("Names", 10, "Arial", false, true);
        EXPECT_EQ(second.no, 1);
        const std::array corners{P(1, 0), P(2, 0), P(3, 0), P(4, 0)};
        scene.AddLine(first, 5, 6, P(7, 8), P(9, 10));
        scene.AddQuad(second, 5, corners);
        scene.AddPolygon(second, 5, corners, 4);
        scene.AddPolygon(SceneRef(6), 5, corners, 4);
        scene.AddLine(SceneRef(2), 5, 6, P(7, 8), P(9, 10));
        scene.AddText(SceneRef(2), style, 0, P(1, 2), 90, "Elm", 20, 33, NoColour);
        scene.AddCircle(first, {10, 20, 30}, 5, 0, 0xFF);
        EXPECT_THROW(scene.AddPolyline(first, 0, std::vector<PointInfo>(2730), 2730, 0, false),
                     RangeError);
    }
    const auto records = Read();
    std::string types;
    for (const Record& record : records) types += record.type;
    EXPECT_EQ(types, "LLSlQPTCX");
    EXPECT_EQ(records[0].data, std::string("\0\0\xFF\0\0\0\4\0Road", 12));
    EXPECT_EQ(records[2].data.size(), 20u);
    EXPECT_EQ(As<SceneLineRecord>(records[3]).points[1], P(9, 10));
    EXPECT_EQ(As<SceneQuadRecord>(records[4]).corners[1], P(3, 0));
    EXPECT_EQ(records[5].data.size(), 65u);
    EXPECT_EQ(records[6].data.size(), 45u);
    EXPECT_EQ(As<SceneCircleRecord>(records[7]).second, (PointInfo{10, 20, 31}));
}

TEST_F(Records, HistoriesEndByThemselves) {
    DImageHistory(sink, visible).AddCircle3D(SceneRef(0), P(1, 1), P(2, 2), 3, 4, 5);
    ASSERT_EQ(Read().size(), 1u);
    EXPECT_EQ(Read()[0].type, 'C');
}

} // namespace
