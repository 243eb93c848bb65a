#include "PonDXFColors.h"
#include "PonDXFFileUnit.h"
#include "ScenePainting.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <algorithm>
#include <gtest/gtest.h>

namespace {

constexpr PointInfo P(int x, int y) {
    return {x, y, 0};
}

using Kind = RecordingPaintDevice::Kind;

struct Dxf : testing::Test {
    const TemporaryFolder folder;
    // as another program writes it
    const std::filesystem::path sample = SourceFolder() / "tests/scene/drawings/StreetCorner.dxf";
    SIM_BackScene scene;

    std::filesystem::path Write(const std::string& content) {
        PutFile(folder / "drawing.dxf", content);
        return folder / "drawing.dxf";
    }
    // Groups as "code value" words; "_" stands for a blank.
    void Read(const std::string& groups, int precision = 0) {
        std::string text, word;
        for (std::istringstream words(groups); words >> word;) {
            std::ranges::replace(word, '_', ' ');
            text += word + "\r\n";
        }
        ASSERT_EQ(scene.DXFIn(Write(text), precision), 0);
    }
    void ReadEntities(const std::string& groups, int precision = 0) {
        Read("0 SECTION 2 ENTITIES " + groups + " 0 ENDSEC 0 EOF", precision);
    }
    template <typename Item> const Item& First() const {
        return dynamic_cast<const Item&>(*scene.FirstSceneItem());
    }
};

// The binary form: a code of two bytes, then the value by the code's type.
std::string AsBinary(const std::string& ascii) {
    std::string binary("AutoCAD Binary DXF\r\n\x1a\0", 22);
    const auto put = [&](auto number) {
        binary.append(reinterpret_cast<const char*>(&number), sizeof number);
    };
    std::istringstream lines(ascii);
    for (std::string codeLine, value;
         std::getline(lines, codeLine) && std::getline(lines, value);) {
        const int code = std::stoi(codeLine);
        put(int16_t(code));
        if (code >= 10 && code <= 58)
            put(std::stod(value));
        else if ((code >= 60 && code <= 79) || (code >= 370 && code <= 379))
            put(int16_t(std::stoi(value)));
        else if (code >= 290 && code <= 299)
            put(int8_t(std::stoi(value)));
        else if (code >= 90 && code <= 99)
            put(int32_t(std::stoi(value)));
        else
            binary.append(value.c_str(), value.size() + 1);
    }
    return binary;
}

TEST_F(Dxf, ReadsWritesAndReadsAgainTheSameDrawing) {
    ASSERT_EQ(scene.DXFIn(sample, 1), 0);
    EXPECT_EQ(scene.mSceneExtentKnownFlag, 15);
    EXPECT_EQ(scene.mSceneKnownExtent.p2, P(4000, 0));
    const auto drawn = Painted(scene);
    // three trees of two rings
    EXPECT_EQ(std::ranges::count(drawn, Kind::Ellipse, &RecordingPaintDevice::Figure::kind), 6);
    EXPECT_EQ(std::ranges::count(drawn, Kind::Text, &RecordingPaintDevice::Figure::kind), 4);

    SIM_BackScene binary;
    ASSERT_EQ(binary.DXFIn(Write(AsBinary(FileContent(sample))), 1), 0);
    EXPECT_EQ(Painted(binary), drawn);

    SIM_BackScene again;
    ASSERT_EQ(scene.DXFOut(folder / "first.dxf", 1), 0);
    ASSERT_EQ(again.DXFIn(folder / "first.dxf", 1), 0);
    EXPECT_EQ(Painted(again), drawn);
    ASSERT_EQ(again.DXFOut(folder / "second.dxf", 1), 0);
    EXPECT_EQ(FileContent(folder / "first.dxf"), FileContent(folder / "second.dxf"));
}

TEST_F(Dxf, ABinaryFileKeepsItsOrderPastGroupsThatNobodyNeeds) {
    const std::string text = "0\nSECTION\n2\nENTITIES\n0\nLINE\n290\n1\n370\n-"
                             "1\n11\n7\n0\nLINE\n11\n9\n0\nENDSEC\n0\nEOF\n";
    ASSERT_EQ(scene.DXFIn(Write(AsBinary(text)), 0), 0);
    EXPECT_EQ(First<DLine>().pts[1], P(7, 0));
    ASSERT_NE(First<DLine>().pNext, nullptr);
    EXPECT_EQ(static_cast<const DLine*>(First<DLine>().pNext)->pts[1], P(9, 0));
}

TEST_F(Dxf, SurvivesAFileCutAnywhere) {
    const std::string whole = FileContent(sample), binary = AsBinary(whole);
    for (std::size_t part = 0; part < 60; ++part) {
        for (const std::string* content : {&whole, &binary}) {
            SIM_BackScene cut;
            EXPECT_EQ(cut.DXFIn(Write(content->substr(0, content->size() * part / 60)), 1), 0);
            Painted(cut);
        }
    }
    EXPECT_EQ(scene.DXFIn(folder / "missing.dxf", 1), -1);
}

TEST_F(Dxf, NumbersBeyondAllMapsCostOnlyTheirItem) {
    const std::string header = "0\nSECTION\n2\nHEADER\n9\n$"
                               "EXTMIN\n10\n1e20\n20\n1e20\n0\nENDSEC\n0\nSECTION\n2\nENTITIES\n";
    const std::string line = "0\nLINE\n10\n1\n20\n2\n11\n3\n21\n4\n", end = "0\nENDSEC\n0\nEOF\n";
    EXPECT_EQ(scene.DXFIn(Write(AsBinary(header + line + end)), 0), 0);
    EXPECT_EQ(Painted(scene).size(), 1U);
    SIM_BackScene other;
    EXPECT_EQ(other.DXFIn(Write(AsBinary(header + "0\nLINE\n10\n1e20\n20\n5\n" + line + end)), 0),
              -1);
    EXPECT_EQ(Painted(other).size(), 1U);
}

TEST_F(Dxf, TextsAreUtf8SinceTheVersionOf2007) {
    const std::string stored = "Stra\xDF" // in code page 1252
                               "e";
    for (const auto& [version, text] : {std::pair{"AC1018", stored}, {"AC1021", "Straße"}}) {
        SIM_BackScene drawing;
        const std::string content =
            "0\nSECTION\n2\nHEADER\n9\n$ACADVER\n1\n" + std::string(version) +
            "\n0\nENDSEC\n0\nSECTION\n2\nENTITIES\n0\nLINE\n8\n" + text + "\n0\nENDSEC\n0\nEOF\n";
        ASSERT_EQ(drawing.DXFIn(Write(content), 0), 0);
        const auto& line = dynamic_cast<const DLine&>(*drawing.FirstSceneItem());
        EXPECT_EQ(line.GetLayer()->GetName(), stored) << version;
    }
}

TEST_F(Dxf, InsertsThatMultiplyWithoutEndAreLeftOut) {
    std::string blocks = "0 BLOCK 2 b0 0 LINE 10 0 20 0 11 5 21 0 0 ENDBLK ";
    for (int level = 1; level <= 11; ++level) {
        blocks += "0 BLOCK 2 b" + std::to_string(level);
        for (int i = 0; i < 10; ++i) blocks += " 0 INSERT 2 b" + std::to_string(level - 1);
        blocks += " 0 ENDBLK ";
    }
    Read("0 SECTION 2 BLOCKS " + blocks +
         "0 ENDSEC 0 SECTION 2 ENTITIES 0 INSERT 2 b11 0 INSERT 2 b2 0 ENDSEC 0 EOF");
    EXPECT_EQ(Painted(scene).size(), 100U);
    ASSERT_EQ(scene.DXFOut(folder / "written.dxf", 0), 0);
    // only attributes need one
    EXPECT_EQ(FileContent(folder / "written.dxf").find("SEQEND"), std::string::npos);
}

TEST_F(Dxf, AMillionPointsDoNoHarm) {
    std::string text = "0\nSECTION\n2\nENTITIES\n0\nLWPOLYLINE\n";
    for (int i = 0; i < 1'000'000; ++i)
        text += "10\n" + std::to_string(i % 5000) + "\n20\n" + std::to_string(i / 200) + "\n";
    ASSERT_EQ(scene.DXFIn(Write(text), 0), 0);
    EXPECT_EQ(Painted(scene).size(), 20409u); // 999,999 segments in runs of 49
}

TEST_F(Dxf, LinesKeepTheWantedDecimals) {
    ReadEntities("0 LINE 8 Kerb 10 1.25 20 2 11 3.04 21 -4 0 line 10 9", 1);
    EXPECT_EQ(First<DLine>().pts, (std::array{P(12, 20), P(30, -40)}));
    EXPECT_EQ(First<DLine>().pNext, nullptr);
    EXPECT_EQ(First<DLine>().GetLayer()->GetName(), "Kerb");
    EXPECT_EQ(First<DLine>().GetColor(), 0);
    EXPECT_TRUE(First<DLine>().IsVisible());
}

TEST_F(Dxf, LayersAndExtents) {
    Read("0 SECTION 2 HEADER 9 $EXTMIN 10 5 20 6 0 ENDSEC 0 SECTION 2 TABLES 0 TABLE 2 LAYER 0 "
         "LAYER 2 off 62 -7 0 LAYER 2 red "
         "62 1 "
         "0 LINE 10 5 0 ENDTAB 0 ENDSEC 0 SECTION 2 ENTITIES 0 LINE 8 off 11 50 0 LINE 8 red 62 "
         "256 11 60 0 ENDSEC");
    EXPECT_EQ(scene.mSceneExtentKnownFlag, 3);
    const auto drawn = Painted(scene);
    ASSERT_EQ(drawn.size(), 1u);
    EXPECT_EQ(drawn[0].pen.colour, 0xFF);
    EXPECT_EQ(scene.GetNumbForLayer(scene.GetLayer("red")), 1); // a line is no layer
}

TEST_F(Dxf, TextsStandWhereTheyAreAligned) {
    struct Case {
        const char* groups;
        PointInfo start;
        int align;
    };
    const Case cases[] = {{"10 1 20 2 40 8", P(1, 2), 0},
                          {"10 1 20 2 40 8 72 4 11 30 21 40", P(30, 36), 4},
                          {"10 1 20 2 40 8 72 1 11 30 21 40 73 2", P(30, 40), 33},
                          {"10 1 20 2 40 8 72 1 73 2 11 30 21 40", P(30, 40), 33}};
    for (const Case& each : cases) {
        scene.mSceneItemsList = {};
        ReadEntities(std::string("0 TEXT 1 Elm_Street 50 90 ") + each.groups);
        EXPECT_EQ(First<DText>().ptStart, each.start) << each.groups;
        EXPECT_EQ(First<DText>().nAlign, each.align) << each.groups;
        EXPECT_EQ(First<DText>().strText.view(), "Elm Street");
        EXPECT_EQ(First<DText>().GetStyle()->GetName(), "STANDARD");
    }
}

TEST_F(Dxf, SmallTextsStaySmall) {
    Read("0 SECTION 2 BLOCKS 0 BLOCK 2 sign 0 TEXT 1 A 40 0.3 0 TEXT 1 B 40 0.1 0 ENDBLK 0 ENDSEC "
         "0 SECTION 2 ENTITIES 0 TEXT 1 C 40 0.3 0 INSERT 2 sign 41 20 0 INSERT 2 sign 0 ENDSEC");
    std::vector<int> heights;
    for (const auto& figure : Painted(scene)) heights.push_back(figure.font.height);
    EXPECT_EQ(heights, (std::vector{1, 6, 2, 1, 1}));
}

TEST_F(Dxf, WhatLiesOnALayoutIsPassedOver) {
    ReadEntities(
        "0 LWPOLYLINE 67 1 10 1 20 1 10 9 20 9 0 POLYLINE 67 1 0 VERTEX 10 1 0 VERTEX 10 9 "
        "0 SEQEND 0 INSERT 67 1 2 frame 66 1 0 ATTRIB 1 Sheet 0 SEQEND "
        "0 POLYLINE 67 0 0 VERTEX 67 1 10 500 0 VERTEX 67 1 10 900 0 SEQEND");
    EXPECT_EQ(First<DPolyline>().pNext, nullptr);
    RectInfo extent;
    EXPECT_TRUE(scene.FindSceneExtent(extent));
    EXPECT_EQ(extent.L, 500);
    EXPECT_EQ(extent.r, 900);
}

TEST_F(Dxf, BlocksAreMovedToTheirBaseAndScaledByTheirInserts) {
    Read("0 SECTION 2 BLOCKS 0 BLOCK 2 post 10 5 20 5 0 LINE 10 5 20 5 11 8 21 5 0 ENDBLK 0 ENDSEC "
         "0 SECTION 2 ENTITIES 0 INSERT 2 post 10 100 20 100 0 INSERT 2 post 10 100 20 200 41 2 0 "
         "INSERT 2 none 10 1 0 ENDSEC",
         1);
    const auto drawn = Painted(scene);
    ASSERT_EQ(drawn.size(), 2u);
    // no scale given
    EXPECT_EQ(drawn[0].points, (std::vector<DevicePoint>{{1000, 1000}, {1030, 1000}}));
    EXPECT_EQ(drawn[1].points, (std::vector<DevicePoint>{{1000, 2000}, {1060, 2000}}));
}

TEST_F(Dxf, ABlockThatHoldsItselfIsDrawnOnce) {
    Read("0 SECTION 2 BLOCKS 0 BLOCK 2 a 0 LINE 11 5 0 INSERT 2 b 10 10 0 ENDBLK 0 BLOCK 2 b 0 "
         "LINE 11 5 0 INSERT 2 a 10 10 0 "
         "ENDBLK 0 ENDSEC "
         "0 SECTION 2 ENTITIES 0 INSERT 2 a 0 ENDSEC");
    EXPECT_EQ(Painted(scene).size(), 2u);
    RectInfo extent;
    EXPECT_TRUE(scene.FindSceneExtent(extent));
}

TEST_F(Dxf, PolylinesAreComplexOnlyWithLooksOfTheirOwn) {
    const std::pair<const char*, bool> cases[] = {
        {"0 POLYLINE 8 Kerb 0 VERTEX 8 Kerb 10 1 0 VERTEX 8 Kerb 10 9 0 SEQEND", false},
        {"0 POLYLINE 8 Kerb 40 3 0 VERTEX 8 Kerb 10 1 40 3 0 SEQEND", false},
        {"0 POLYLINE 8 Kerb 0 VERTEX 8 Kerb 10 1 42 0.5 0 SEQEND", true},
        {"0 POLYLINE 8 Kerb 0 VERTEX 8 Kerb 10 1 42 0.02 0 SEQEND", false},
        {"0 POLYLINE 8 Kerb 0 VERTEX 8 Kerb 62 1 10 1 0 SEQEND", true},
        {"0 LWPOLYLINE 8 Kerb 62 1 43 5 70 1 10 1 20 1 10 9 20 9", false},
        {"0 LWPOLYLINE 8 Kerb 62 1 10 1 20 1 42 -1 10 9 20 9", true},
    };
    for (auto [groups, complex] : cases) {
        scene.mSceneItemsList = {};
        ReadEntities(std::string(groups) + " 0 LINE 11 5");
        EXPECT_EQ(First<DPolyline>().bComplex, complex) << groups;
        EXPECT_NE(dynamic_cast<DLine*>(static_cast<SIM_SceneListItem*>(First<DPolyline>().pNext)),
                  nullptr);
    }
    EXPECT_EQ(First<DPolyline>().vertList.mFirstListItem->pNext,
              First<DPolyline>().vertList.mLastListItem);
}

TEST_F(Dxf, WritesPlainNumbers) {
    DDXFFile file;
    ASSERT_EQ(file.OpenWrite(folder / "numbers.dxf"), 0);
    for (double number : {0.1, 100.0, -0.5, 0.00002, 0.000001, 123456.789})
        file.WriteGroup(40, number);
    ASSERT_TRUE(file.Close());
    EXPECT_EQ(FileContent(folder / "numbers.dxf"),
              "40\r\n0.1\r\n40\r\n100\r\n40\r\n-0.5\r\n40\r\n0.00002\r\n40\r\n1e-"
              "06\r\n40\r\n123456.789\r\n");
}

TEST_F(Dxf, WritesWhatHasNoNumber) {
    // A colour of -1 has no number, a layer that is off keeps its state, arcs are angles again.
    const SceneRef off = scene.CreateAddLayer("off", 0xFF);
    static_cast<DLayer*>(off.item)->mLayerIsHidden = true;
    scene.AddLine(off, NoColour, 0, P(100, 200), P(300, 400));
    scene.AddArc(SceneRef(), LayerColour, 0, 10, P(0, 0), P(0, 10), P(-10, 0));
    ASSERT_EQ(scene.DXFOut(folder / "out.dxf", 1), 0);
    const std::string text = FileContent(folder / "out.dxf");
    EXPECT_NE(
        text.find(
            "0\r\nLINE\r\n8\r\noff\r\n10\r\n10\r\n20\r\n20\r\n30\r\n0\r\n11\r\n30\r\n21\r\n40\r\n"),
        std::string::npos);
    EXPECT_NE(text.find("62\r\n-1\r\n"), std::string::npos);
    EXPECT_NE(text.find("50\r\n90\r\n51\r\n180\r\n"), std::string::npos);
    EXPECT_EQ(scene.DXFOut(folder.path / "no such folder" / "out.dxf", 1), -1);
}

} // namespace
