#include "MapLabels.h"
#include "MapMainWindow.h"
#include "NetworkBuilder.h"
#include "PonNodestUnit.h"
#include "Printer.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include <QGuiApplication>

namespace {

// A signal in the middle of a window of 800 x 600 pixels, one foot a pixel; Letter paper.
class MapPrint : public testing::Test {
protected:
    MapPrint() {
        ChosenPrinter() = ChoiceFor({});
        ChosenPrinter().askedFor = true;
        ChosenPrinter().page.setPageSize(QPageSize(QPageSize::Letter));
        NetworkBuilder build(net);
        build.External(1, -300, 0);
        build.Signal(2, 0, 0);
        build.External(3, 300, 0);
        build.External(4, 0, 200);
        build.Street("Main St", 30, {1, 2, 3});
        build.Street("Oak St", 30, {4, 2});
        build.Connect();
        NetTrans trans(net);
        net.AddToNetworkCurChanges(NET_CHANGED_NEW_OR_OLD);
        trans.end();
        map.MapPanel1->SetPos({-400, 300, 0}, 4);
    }
    QImage Preview() {
        QImage page(850, 1100, QImage::Format_RGB32);
        page.fill(Qt::white);
        map.PreviewMap(page, settings);
        return page;
    }

    MapMainWindow main;
    TMapWnd& map = *main.map;
    TSNetwork& net = main.net;
    TPrintInfo settings;
};

TEST_F(MapPrint, TheMiddleOfTheViewIsPrintedAtAFixedScaleOrFitted) {
    struct Case {
        eMapScale scale;
        int div, mul, halfWidth, halfHeight;
    };
    // The picture has 4500 x 5400 dots.
    constexpr Case kCases[] = {
        {msFixed, 400, 2400, 375, 450}, // 100 feet to the inch: 7.5 x 9 inches
        {msFitHorz, 3200, 18000, 400, 480},
        {msFitVert, 2400, 21600, 250, 300}};
    const QImage screen(1, 1, QImage::Format_RGB32);
    TPrinterObject printer;
    printer.SetPrintLayout(screen);
    for (const Case& c : kCases) {
        printer.mPrintInfo.mMapScale = c.scale;
        const WorldInfo world = map.SetPrintMapping(screen, printer);
        EXPECT_EQ(world.mWorldToOutputDiv, c.div);
        EXPECT_EQ(world.mWorldToOutputMul, c.mul);
        EXPECT_EQ(world.mWorldLeft, -c.halfWidth);
        EXPECT_EQ(world.mWorldRight, c.halfWidth);
        EXPECT_EQ(world.mWorldTop, c.halfHeight);
        EXPECT_EQ(world.mWorldBottom, -c.halfHeight);
        EXPECT_EQ(world.mWorldMinWidth, 0) << "on a screen";
    }
}

TEST_F(MapPrint, AHundredFeetAreAnInchOnPaper) {
    const QImage page = Preview(); // 100 pixels to the inch
    int left = page.width(), right = 0;
    for (int y = 500; y < 600;
         ++y) // Main St: 600 feet through the middle, the frame 50 pixels from the edges
        for (int x = 60; x < page.width() - 60; ++x)
            if (page.pixelColor(x, y) != Qt::white) {
                left = std::min(left, x);
                right = std::max(right, x);
            }
    EXPECT_NEAR(left, 425 - 300, 1);
    EXPECT_NEAR(right, 425 + 300, 1);
}

TEST_F(MapPrint, StreetsShowOnPaperFromAnyDistance) {
    // 10,000 feet to the inch; the paper and the streets are white
    map.MapPanel1->SetPos({-40000, 30000, 0}, 400);
    const QImage page = Preview();
    EXPECT_NE(page.pixelColor(425, 550), Qt::white);
}

TEST_F(MapPrint, ThePageNamesWhatTheMapShows) {
    EXPECT_EQ(map.GetMapCaption(), "Pontara Map");
    net.NetworkFileName = "/jobs/Town.pon";
    EXPECT_EQ(map.GetMapCaption(), "Map - /jobs/Town.pon");
    net.FileDesc = "Our Town";
    EXPECT_EQ(map.GetMapCaption(), "Map - Our Town");

    struct Case {
        eTextType diagram;
        eGridInfo information;
        const char* description;
    };
    constexpr Case kCases[] = {{ttNone, giNone, ""},
                               {ttNone, giCycles, "Cycle Lengths"},
                               {ttPhase, giCycles, "Phases"},
                               {ttVolumes, giLOS, "Levels of Service"},
                               {ttVolumes, giNone, "Volumes"}};
    for (const Case& c : kCases) {
        net.mMapDiagramType = c.diagram;
        net.mMapNodeInfoType = c.information;
        EXPECT_EQ(map.GetMapDescription(), c.description);
    }
}

TEST_F(MapPrint, PaperHasItsOwnColoursAndNoSelection) {
    auto& colours = map.gNetworkTerrain.settings.colours[1];
    const QImage plain = Preview();
    map.SetNodeApproachNetwork(2, 0, &net);
    EXPECT_EQ(Preview(), plain);

    const QPoint besideTheStreets(300, 700), margin(300, 50);
    EXPECT_EQ(plain.pixelColor(besideTheStreets), Qt::white);
    colours[miBackground] = 0x0000FF;
    EXPECT_EQ(Preview().pixelColor(besideTheStreets), Qt::red);
    EXPECT_EQ(Preview().pixelColor(margin), Qt::white);
}

TEST_F(MapPrint, PrintingLeavesTheMapAsItWas) {
    const int drawn = map.TimesDrawn();
    const SIM_Scene* diagrams = net.mDiagramScene.get();
    Preview();
    EXPECT_EQ(net.mDiagramScene.get(), diagrams);
    for (int id = 1; id <= 4; ++id)
        EXPECT_FALSE(map.gNetworkTerrain.DrawnNode(id)->mNeedsRedrawing);
    EXPECT_EQ(map.TimesDrawn(), drawn);
}

TEST_F(MapPrint, TheWindowCanBeUsedAfterEveryWayOut) {
    const TemporaryFolder folder;
    const struct {
        std::filesystem::path file;
        bool printed;
    } cases[] = {{folder / "map.pdf", true}, {{}, false}, {folder / "missing" / "map.pdf", false}};
    for (const auto& [file, printed] : cases) {
        ScriptedPrompts prompts{
            {.files = file.empty() ? std::vector<std::filesystem::path>{} : std::vector{file}},
            {mrOk}};
        map.PrintMap(settings);
        EXPECT_EQ(FileContent(file).starts_with("%PDF"), printed);
        EXPECT_EQ(prompts.asked.size(), !file.empty() && !printed ? 2U : 1U) << "a failure is told";
        EXPECT_TRUE(main.panel.isEnabled());
        EXPECT_EQ(main.status, "");
        EXPECT_FALSE(QGuiApplication::overrideCursor());
    }
}

} // namespace
