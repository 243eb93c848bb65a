#include "ModelRenderers.h"
#include "Navigators.h"
#include "Polygons.h"
#include "RecordingWriter.h"
#include "RendererFactory.h"
#include "ScenePainter.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <gmock/gmock.h>

namespace orvik {
using namespace records;

TEST(SceneCamera, TiltsFinelyNearItsLimits) {
    const struct {
        double from, up, to;
    } cases[] = {{1.5, 10, 1.3}, {10, 100, 2},      {30, 10, 28},
                 {87, -100, 88}, {88.5, -10, 88.7}, {88.5, -100, 89.9}};
    for (const auto& [from, up, to] : cases) {
        Scene scene;
        scene.camera.SetPitch(from);
        up > 0 ? scene.TiltUp(up) : scene.TiltDown(-up);
        EXPECT_NEAR(scene.camera.Pitch(), to, 1e-6) << from;
    }
}

TEST(SceneCamera, ZoomAllLooksDownOnTheNetworkWithNorthUp) {
    gSceneCenterX = 5000;
    gSceneCenterY = 7000;
    Scene scene;
    SceneNavigator navigator(scene);
    scene.Initialize({7000, 8200}, {}, {1, 1, 1});
    navigator.ZoomAll();
    EXPECT_EQ(scene.camera.lookAt, (GLVector{2000, 0, -1200}));
    navigator.PanForward(10); // 10 x (0.002 x 20000 + 0.05)
    navigator.PanRight(10);
    EXPECT_NEAR(scene.camera.lookAt.z, -1600.5, 1e-3);
    EXPECT_NEAR(scene.camera.lookAt.x, 2400.5, 1e-3);
}

// Half the picture's height, 100 pixels, is the tangent of 26 degrees, 0.4877.
TEST(SceneObjects, ADraggedOneStaysUnderTheMouse) {
    const struct {
        GLVector eye, from;
        QPointF pixels;
        GLVector to;
    } cases[] = {
        {{0, 1000, 0}, {100, 0, -200}, {10, -20}, {148.8, 0, -297.5}}, // 4.877 a pixel
        {{0, 1000, 1000}, {0, 0, 0}, {10, 0}, {69.0, 0, 0}},           // 6.898
        // 2.793 degrees above a line of sight of 45
        {{0, 1000, 1000}, {0, 0, 0}, {0, -10}, {0, 0, -102.6}},
        {{0, 0, 1000}, {0, 0, 0}, {10, -10}, {48.8, 0, 0}}}; // on its level there is no further
    for (const auto& [eye, from, pixels, to] : cases) {
        Scene scene;
        scene.Resize({300, 200});
        scene.camera.SetView(eye, {});
        Scenery house("", false);
        scene.SelectObject(&house);
        house.mPosition = from;
        scene.DragObject(pixels);
        EXPECT_NEAR((house.mPosition - to).Length(), 0, 0.1)
            << eye.z << ": " << house.mPosition.x << ", " << house.mPosition.z;
    }
}

TEST(ScenePolygons, AConcaveAreaIsFilledExactly) {
    const std::vector<GLVector> triangles =
        Triangulate({{4, 0, 0}, {4, 1, 0}, {1, 1, 0}, {1, 3, 0}, {0, 3, 0}, {0, 0, 0}});
    double area = 0;
    for (std::size_t i = 0; i < triangles.size(); i += 3)
        area += AreaNormal(std::span(triangles).subspan(i, 3)).Length() / 2;
    EXPECT_EQ(area, 6);
}

// From 1,000 units above the origin; near the ground a pixel is 4.9 units.
struct ScenePicture : testing::Test {
    void SetUp() override {
        gSceneCenterX = gSceneCenterY = 0;
        gMetricRecording = false;
        ASSERT_TRUE(surface && surface->MakeCurrent(kSize));
        scene.Create();
        scene.Resize(kSize);
        scene.models.ReadCatalogueFile(BuiltProgramsFolder() / "models/standard.mod");
        scene.camera.SetView({0, 1000, 1}, {});
    }
    void TearDown() override { EXPECT_EQ(glGetError(), GLenum{GL_NO_ERROR}); }
    const TimeSlice& Paint(int time = 0) {
        history.SetTime(gPlaybackTime = kSevenOClock + time);
        const TimeSlice& slice = *history.AcquireCurrentSlice();
        scene.UpdateFollowCamera(slice);
        // the second from the display lists
        for (int pass = 0; pass < 2; ++pass) painter.Paint(history, slice, scenery);
        return slice;
    }
    QColor At(int east, int north) {
        uint8_t pixel[4];
        glReadPixels(100 + int(east / 4.9), 100 + int(north / 4.9), 1, 1, GL_RGBA, GL_UNSIGNED_BYTE,
                     pixel);
        return {pixel[0], pixel[1], pixel[2]};
    }

    static constexpr QSize kSize{200, 200};
    TemporaryFolder folder;
    std::unique_ptr<GlSurface> surface = MakeSurfaceWithoutScreen();
    GlNamePool names;
    Scene scene;
    RendererFactory renderers{scene};
    ScenePainter painter{scene, renderers};
    HistoryManager history{&renderers};
    TimeSlice scenery{&renderers};
};

TEST_F(ScenePicture, ShowsRoadMarkingsLampsAndShadowsInTheirColours) {
    const std::string lamp =
        Framed('C', Raw(CIRCLEINFO{kSignalLayer, {0, -300, 30}, {10, -300, 30}, 25, 0, 0x00FF00}));
    const std::string loop =
        Framed('p', Raw(ScenePointsRecord{2, -1, 100, 4, 1}) + Raw(PointInfo{-460, -460, 0}) +
                        Raw(PointInfo{460, -460, 0}) + Raw(PointInfo{460, 460, 0}) +
                        Raw(PointInfo{-460, 460, 0}));
    Write(folder / "n.s3d",
          LayerOf(2, 0x00FFFF) + loop + Rectangle(2, 200, 200, 300, 300) +
              Rectangle(2, -300, 200, -200, 300, 0, 0x0000FF) + Rectangle(1, -400, -400, 400, 400) +
              Rectangle(1, 200, -400, 400, -380, 200),
          1, [&](int) { return lamp + Eastbound(1, 0, 0); });
    ASSERT_TRUE(history.Open(folder / "n.s3d"));
    scene.fogWanted = false;
    painter.show.shadows = true;
    Paint();
    EXPECT_EQ(At(250, 250), Qt::yellow); // its layer's, over the road that comes later in the file
    EXPECT_EQ(At(-250, 250), Qt::red);
    EXPECT_EQ(At(-460, 0), Qt::yellow) << "the side that closes a loop";
    EXPECT_EQ(At(0, -310), Qt::green);
    EXPECT_NEAR(At(-200, -200).lightness(), 88, 8); // the bare road
    EXPECT_EQ(At(300, -290), Qt::black);   // the bridge's shadow falls half its height to the north
    EXPECT_GT(At(55, 0).lightness(), 200); // the bonnet of a white car
}

TEST_F(ScenePicture, AVehicleIsPickedFollowedAndLeft) {
    Write(folder / "n.s3d", "", 60, [](int slice) {
        return Eastbound(9, -300, 0) + (slice < 50 ? Eastbound(64000, 200 + 40 * slice, 40) : "");
    });
    ASSERT_TRUE(history.Open(folder / "n.s3d"));
    EXPECT_EQ(scene.PickObject(Paint(), 'V', 100, 100), -1);
    EXPECT_EQ(scene.PickObject(Paint(), 'V', 142, 100), 1);
    scene.SetRideMode();
    Paint(20250);
    EXPECT_EQ(scene.camera.eye, (GLVector{1820, 150, 0}));
    EXPECT_NEAR(scene.camera.lookAt.x, 2820, 1e-6);
    scene.SetTrackMode();
    EXPECT_NEAR(scene.camera.eye.x, 1820 - 1500, 1e-6);
    Paint(25100);
    EXPECT_EQ(scene.camera.lookAt.x, 1820);
    scene.SelectVehicle(nullptr);
    EXPECT_EQ(scene.Mode(), SceneMode);
}

TEST_F(ScenePicture, SceneryIsPickedAndSized) {
    Write(folder / "n.s3d", "", 1, [](int) { return ""; });
    ASSERT_TRUE(history.Open(folder / "n.s3d"));
    auto& bench = static_cast<Scenery&>(scenery.Add(std::make_unique<Scenery>("Bench.3ds", false)));
    Paint();
    scene.PickObjectAt(scenery, 100, 99);
    ASSERT_EQ(scene.SelectedObject(), &bench);
    EXPECT_FALSE(scene.SetObjectSize({6, 2.9, 1.7}));
    EXPECT_TRUE(scene.SetObjectSize({60, 2.9, 3.4}));
    EXPECT_NEAR(bench.mScale.z, 2, 1e-6);
    gMetricRecording = true;
    EXPECT_NEAR(scene.GetObjectSize()->x, 18.288, 0.001) << "60 ft in metres";
    gMetricRecording = false;
    EXPECT_EQ(scene.PickObject(scenery, 'O', 150, 100), 0);

    painter.show.shadows = true;
    const auto shadow = [&](bool selectionShown) {
        scene.selectionShown = selectionShown;
        Paint();
        std::vector<uint32_t> pixels(kSize.width() * kSize.height());
        glReadPixels(0, 0, kSize.width(), kSize.height(), GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        return std::ranges::count(pixels, 0xFF000000u);
    };
    EXPECT_GT(shadow(false), 0);
    EXPECT_LE(shadow(true), shadow(false)) << "the frame round what is selected casts none";
}

} // namespace orvik
