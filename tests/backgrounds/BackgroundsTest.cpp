#include "Backgrounds.h"
#include "BackgroundPlacing.h"
#include "Folders.h"
#include "IniFile.h"
#include "LogLines.h"
#include "PickingMap.h"
#include "PictureJobs.h"
#include "PonBackgroundFrm.h"
#include "PonBingInteractionFrm.h"
#include "PonBingRegionFrm.h"
#include "PonBitmapFrm.h"
#include "PonNetworkSUnit.h"
#include "PonTransFrm.h"
#include "ScriptedPrompts.h"
#include "ShapeFile.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <QTcpServer>
#include <QTcpSocket>
#include <QtTest>

using testing::Contains;
using testing::HasSubstr;
using testing::Not;

namespace {

QByteArray Jpeg(int width, int height) {
    QImage picture(width, height, QImage::Format_RGB32);
    picture.fill(Qt::darkGreen);
    QBuffer file;
    picture.save(&file, "JPEG");
    return file.data();
}

// A tile service on this machine, set as the program's.
class TileServer : public QTcpServer {
public:
    TileServer() {
        listen(QHostAddress::LocalHost);
        Settings().WriteString("MapService", "TileAddress",
                               "http://127.0.0.1:" + std::to_string(serverPort()) +
                                   "/{quadkey}?k={key}");
        Settings().WriteString("MapService", "Key", "s3cret");
        connect(this, &QTcpServer::newConnection, [this] {
            QTcpSocket* client = nextPendingConnection();
            connect(client, &QTcpSocket::readyRead, [this, client] { Answer(*client); });
        });
    }
    ~TileServer() override {
        Settings().EraseSection("MapService");
        ClearTileCache();
    }

    int status = 200;         // 0: it never answers
    QString lacking = "none"; // the tile that it doesn't have
    QByteArray content = Jpeg(256, 256);
    QStringList asked;

private:
    void Answer(QTcpSocket& client) {
        asked << client.readAll().split(' ').value(1);
        if (status == 0) return;
        const int answer = asked.back().contains(lacking) ? 404 : status;
        client.write(QString("HTTP/1.1 %1 -\r\nContent-Length: %2\r\n\r\n")
                         .arg(answer)
                         .arg(content.size())
                         .toLatin1() +
                     content);
    }
};

// Runs when the next dialog has opened.
template <typename Dialog> void WhenShown(std::function<void(Dialog&)> action) {
    QTimer::singleShot(
        0, [action] { action(dynamic_cast<Dialog&>(*QApplication::activeModalWidget())); });
}

void Press(QWidget& window, const QString& caption) {
    for (QAbstractButton* button : window.findChildren<QAbstractButton*>())
        if (button->text() == caption && button->isVisible()) return button->click();
    ADD_FAILURE() << caption.toStdString();
}

class BackgroundsTest : public testing::Test {
protected:
    // Four tiles of zoom 10 around 45 N, 90 W, where two of their edges cross; the reference point
    // is there.
    void AddRegion() {
        const SIM_LatLon crossing = MapTile{256, 368, 10}.NorthWest();
        net.saveBingAnchorLatLon = crossing;
        net.saveBingAnchorPoint = {5000, -3000};
        SaveRegion(net, 3,
                   {{crossing.Latitude + 0.01, -89.99}, {crossing.Latitude - 0.01, -90.01}, 10},
                   "Town");
    }

    TemporaryFolder folder;
    IEditorHost host;
    TSNetwork net{host};
    SIM_BackObjList& objects = net.mNetBackObjList;
};

TEST(TileScheme, NamesTilesAndChoosesTheZoom) {
    EXPECT_EQ((MapTile{3, 5, 3}.QuadKey()), "213");
    // the arc tangent of sinh(pi / 2)
    EXPECT_NEAR((MapTile{1, 1, 2}.NorthWest().Latitude), 66.51326, 1e-5);
    // On the equator 0.01 degrees are 3,648 ft: 17 tiles across, 24 on the diagonal; twice that 34
    // x 48 = 1,632, a quarter 408.
    EXPECT_EQ(ZoomForRegion({0, 10}, {0.01, 10.01}), 19);
    EXPECT_EQ(ZoomForRegion({0, 10}, {0.02, 10.02}), 18);
}

TEST_F(BackgroundsTest, ARegionIsFetchedOnceAndLiesAroundItsReferencePoint) {
    TileServer server;
    AddRegion();
    EXPECT_EQ(TfrmBing(nullptr, net).DownloadAllRegions(), "");
    ASSERT_EQ(objects.Count(), 4);
    EXPECT_TRUE(server.asked.front().endsWith("?k=s3cret"));
    const TBackObj& southEast = objects.GetBackObj(3);
    EXPECT_NEAR(southEast.mBackObjLeft, 5000, 0.01);
    EXPECT_NEAR(southEast.mBackObjTop, -3000, 0.01);
    // 40,030 km x cos 45.089 / 1024, in feet
    EXPECT_NEAR(southEast.mBackObjRight - 5000, 90548, 30);

    Settings().EraseSection("MapService"); // the cache alone serves now
    RemoveTileObjects(net);
    EXPECT_EQ(TfrmBing(nullptr, net).DownloadAllRegions(), "");
    EXPECT_EQ(objects.Count(), 4);
    EXPECT_EQ(server.asked.size(), 4);
}

TEST_F(BackgroundsTest, ATileThatTheServiceLacksCostsNoOther) {
    TileServer server;
    AddRegion();
    server.lacking = MapTile{256, 368, 10}.QuadKey();
    EXPECT_EQ(TfrmBing(nullptr, net).DownloadAllRegions(), "");
    EXPECT_EQ(objects.Count(), 3);
    EXPECT_EQ(TfrmBing(nullptr, net).DownloadAllRegions(), ""); // the others are cached
    server.lacking = "/";
    ClearTileCache();
    const ScriptedPrompts prompts{{mrOk}}; // the address is wrong
    EXPECT_THAT(TfrmBing(nullptr, net).DownloadAllRegions(), HasSubstr("404"));
}

TEST_F(BackgroundsTest, RegionsFollowTheNetworkAndOutliveItsDefaults) {
    const TileServer server;
    AddRegion();
    const auto southEast = [&] {
        RemoveTileObjects(net);
        TfrmBing(nullptr, net).DownloadAllRegions();
        return objects.GetBackObj(3).mBackObjLeft;
    };
    net.convertUnits(true);
    EXPECT_NEAR(southEast(), 15240, 1); // of 5000 ft
    TransformNetwork(net, {{0, 0, 0}, {700, 0, 0}, 0, 1});
    EXPECT_NEAR(southEast(), 15940, 1);
    net.DefaultNetSets({}, SIM_NET_DEFAULTS);
    EXPECT_TRUE(net.BingRegions[3].used);
}

// The pixels that the drawings fill, of a view of 800 x 800 ft.
QRect Painted(TSNetwork& net) {
    const double unit = net.mIsMetric ? 3.048 : 1;
    WorldInfo world;
    world.mWorldLeft = Round(900 * unit);
    world.mWorldTop = Round(2400 * unit);
    world.mWorldRight = Round(1700 * unit);
    world.mWorldBottom = Round(1600 * unit);
    world.mWorldToOutputMul = 1000;
    world.mWorldToOutputDiv = Round(4000 * unit);
    QImage picture(200, 200, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    Backgrounds backgrounds;
    backgrounds.Prepare(net.mNetBackObjList, world, {}, net.mIsMetric, [](const std::string&) {});
    backgrounds.Paint(net.mNetBackObjList, world, painter);
    return QRegion(QBitmap::fromImage(picture.createHeuristicMask())).boundingRect();
}

TEST_F(BackgroundsTest, DrawingsStayUnderTheStreetsInOtherUnits) {
    PutFile(folder / "kerb.dxf",
            "0\nSECTION\n2\nENTITIES\n0\nLINE\n10\n1000\n20\n2000\n11\n1600\n21\n"
            "2300\n0\nENDSEC\n0\nEOF\n");
    WriteShapeFile(folder / "kerb.shp", {{1000, 2000}, {1600, 2300}});
    for (const auto& [name, kind] : {std::pair{"kerb.dxf", btDXF}, {"kerb.shp", btSHP}}) {
        objects.Clear();
        TBackObj& drawing = objects.GetOrAddBackObj(folder / name);
        drawing.mBackObjType = kind;
        drawing.mBackObjRight = drawing.mBackObjTop = 5000;
        const auto isInPlace = [this] { // to a pixel
            const QRect painted = Painted(net), expected(QPoint(25, 25), QPoint(175, 100));
            return expected.adjusted(-1, -1, 1, 1).contains(painted) &&
                   painted.contains(expected.adjusted(1, 1, -1, -1));
        };
        EXPECT_TRUE(isInPlace()) << name;
        for (const bool metric : {true, false}) {
            net.convertUnits(metric);
            EXPECT_TRUE(isInPlace()) << name;
            IniFile settings(folder / "town.sim");
            objects.WriteToSTX(settings, "Back70:");
            objects.ReadFromSTX(settings, "Back70:", host);
            EXPECT_TRUE(isInPlace()) << name << " opened again";
        }
    }
}

TEST_F(BackgroundsTest, AFileThatIsGoneIsListedToBeFoundOrTakenOff) {
    IniFile settings(folder / "town.sim");
    for (const char* name : {"old/air.jpg", "old/other.jpg"}) {
        TBackObj& picture = objects.GetOrAddBackObj(folder / name);
        picture.mBackObjType = btJPEG;
        picture.mBackObjRight = 400;
    }
    objects.WriteToSTX(settings, "Back70:");
    objects.ReadFromSTX(settings, "Back70:", host);
    EXPECT_EQ(objects.Count(), 0);

    const auto found = folder / "new.jpg";
    PutFile(found, Jpeg(40, 30).toStdString());
    WhenShown<TBackgroundWnd>([&](TBackgroundWnd& window) {
        EXPECT_EQ(window.mBackFilesGrid->item(1, 0)->text(), "other.jpg (not found)");
        const ScriptedPrompts prompts{{.files = {found}}};
        Press(window, "Find");
        static_cast<QPushButton*>(window.mBackFilesGrid->cellWidget(1, 10))->click();
        window.accept();
    });
    EXPECT_TRUE(TBackgroundWnd(nullptr, net).Show());
    ASSERT_EQ(objects.Count(), 1);
    EXPECT_EQ(objects.GetBackObj(0).mBackObjFilename, found);
    EXPECT_EQ(objects.GetBackObj(0).mBackObjRight, 400);
    EXPECT_TRUE(objects.away.empty());
}

TEST_F(BackgroundsTest, AServiceThatFailsGivesOneMessageWithoutTheKey) {
    const std::tuple<int, QByteArray, const char*> cases[] = {
        {403, "no", "refused the request (status 403)"},
        {200, "<html>", "no picture"},
        {0, "", "did not answer in time"}};
    AddRegion();
    for (const auto& [status, content, message] : cases) {
        TileServer server;
        server.status = status, server.content = content;
        if (status == 0) Settings().WriteInteger("MapService", "Timeout", 50);
        const ScriptedPrompts prompts{{mrOk}};
        EXPECT_THAT(TfrmBing(nullptr, net).DownloadAllRegions(), HasSubstr(message));
        EXPECT_THAT(prompts.asked, Not(Contains(HasSubstr("s3cret"))));
        EXPECT_EQ(objects.Count(), 0);
    }
    const ScriptedPrompts prompts{{mrOk}};
    EXPECT_EQ(TfrmBing(nullptr, net).DownloadAllRegions(), MapService::kNoAddress);
    EXPECT_TRUE(net.BingRegions[3].used);
}

TEST_F(BackgroundsTest, AnAbortedDownloadFreesItsSlot) {
    TileServer server;
    server.status = 0;
    AddRegion();
    WhenShown<TfrmBing>([](TfrmBing& window) { Press(window, "Abort Download"); });
    EXPECT_EQ(TfrmBing(nullptr, net).DownloadSingleRegion(3), "Aborted");
    EXPECT_FALSE(net.BingRegions[3].used);
}

TEST_F(BackgroundsTest, TheWizardStoresWhatIsDrawnAndPinned) {
    const TileServer server;
    TBingRegionForm wizard(nullptr, net);
    wizard.show();
    TileMapView& map = *wizard.MapControl;
    map.SetView({47.6, -122.3}, 19);
    Press(wizard, "Select Region");
    QTest::mousePress(&map, Qt::LeftButton, {}, {100, 80});
    QTest::mouseMove(&map, {300, 250});
    QTest::mouseRelease(&map, Qt::LeftButton, {}, {300, 250});
    QTest::mouseClick(&map, Qt::LeftButton, {}, map.rect().center());
    WhenShown<SuiteDialog>([](SuiteDialog& anchor) {
        anchor.findChildren<QLineEdit*>().at(0)->setText("100.5");
        anchor.accept();
    });
    Press(wizard, "Next  ");
    EXPECT_EQ(wizard.result(), QDialog::Accepted);
    EXPECT_EQ(net.BingRegions[0].name.str(), "Region 1");
    EXPECT_NEAR(SIM_LatLon(net.saveBingAnchorLatLon).Latitude, 47.6, 1e-5);
    EXPECT_EQ(+net.saveBingAnchorPoint.x, 100);
    EXPECT_GE(objects.Count(), 1);
}

TEST_F(BackgroundsTest, APictureIsScaledByABasePointAndTwoClicks) {
    PutFile(folder / "air.jpg", Jpeg(400, 300).toStdString());
    TBackObj picture;
    picture.mBackObjFilename = folder / "air.jpg";
    const ScriptedPrompts prompts{{mrOk}};
    WhenShown<TBitmapScale>([&](TBitmapScale& dialog) {
        dialog.accept(); // no scale yet
        const int scale = dialog.map->MapPanel1->GetScle();
        QKeyEvent pageUp(QEvent::KeyPress, Qt::Key_PageUp, {});
        QApplication::sendEvent(dialog.findChild<QLineEdit*>(), &pageUp);
        EXPECT_GT(dialog.map->MapPanel1->GetScle(), scale);
        const auto pick = [&](int button, std::vector<PointInfo> points) {
            QList<QPushButton*> buttons = dialog.findChildren<QPushButton*>();
            buttons.removeIf([](const QPushButton* b) { return !b->text().endsWith("..."); });
            buttons.at(button)->click();
            for (const PointInfo& point : points) dialog.map->onPick(point);
        };
        pick(0, {{1000, 2000}});
        pick(1, {{47, -160}, {40, -150}});
        const auto labels = dialog.map->findChildren<QLabel*>();
        EXPECT_TRUE(std::ranges::any_of(labels, [](const QLabel* label) {
            return label->text().contains("Select basepoint on Bitmap.");
        })) << "another click moves it again";
        pick(2, {{0, 0}, {30, 40}});
        pick(3, {{10, -10}, {70, -90}});
        dialog.accept();
    });
    ASSERT_TRUE(TBitmapScale(nullptr, net).Show(picture));
    EXPECT_THAT(prompts.asked, Contains("Invalid or missing Value in Scale Feet "));
    EXPECT_EQ((std::array{picture.mBackObjLeft, picture.mBackObjTop, picture.mBackObjRight,
                          picture.mBackObjBottom}),
              (std::array<double, 4>{980, 2075, 1180, 1925}));
}

TEST_F(BackgroundsTest, AWorldFileProposesThePlaceOrFixesIt) {
    TBackObj picture;
    picture.mBackObjFilename = folder / "air.jpg";
    PutFile(folder / "air.JGW", "2.5e-1\r\n0\r\n0\r\n-0,25\r\n1200,5\r\n-340\r\n");
    EXPECT_FALSE(GetBackObjBitmapLocation(picture, {{10, 20}, {0, 0}, true}));
    EXPECT_EQ((std::array{picture.mBackObjLeft, picture.mBackObjTop, picture.mFeetPerPixelY}),
              (std::array{12005.0, -3400.0, 2.5}));

    PutFile(folder / "air.JGW", "2\n0\n0\n-2\n0\n0\n59.99\n20.02\n60.01\n19.99\n");
    // a hundredth of a degree is 11,119 dm
    ASSERT_TRUE(GetBackObjBitmapLocation(picture, {{60, 20}, {700, 900}, true}));
    EXPECT_NEAR(picture.mBackObjTop, 900 + 11119, 1);
    EXPECT_NEAR(picture.mBackObjLeft, 700 - 5560, 2);
    EXPECT_NEAR(picture.mBackObjRight, 700 + 11119, 3);
}

TEST_F(BackgroundsTest, CancelRestoresTheFilesAndTheCloseBoxKeepsThem) {
    const auto drawing = SourceFolder() / "tests/scene/drawings/StreetCorner.dxf";
    const LogLines log;
    WhenShown<TBackgroundWnd>([&](TBackgroundWnd& window) {
        const ScriptedPrompts prompts{{.files = {folder / "gone.dxf", drawing}}};
        Press(window, "Add Image File(s)");
        const auto* focused = qobject_cast<QPushButton*>(window.focusWidget());
        EXPECT_TRUE(focused && focused->text().contains("OK")); // Enter must not cancel
        window.close();
    });
    EXPECT_FALSE(TBackgroundWnd(nullptr, net).Show());
    EXPECT_THAT(log.lines, Contains(HasSubstr("File is empty or does not exist, skipped: ")));
    EXPECT_TRUE(net.mNetworkIsChanged);

    WhenShown<TBackgroundWnd>([&](TBackgroundWnd& window) {
        Press(window, "Remove");
        EXPECT_EQ(objects.Count(), 0);
        QTest::keyClick(&window, Qt::Key_Escape);
    });
    TBackgroundWnd(nullptr, net).Show();
    ASSERT_EQ(objects.Count(), 1);
    EXPECT_EQ(objects.GetBackObj(0).mBackObjFilename, drawing);
}

TEST_F(BackgroundsTest, JobsOnFilesLoseNothingAndPassNamesAsTheyAre) {
    const LogLines log;
    PutFile(folder / "text.jpg", "no picture");
    CompressJpeg(folder / "text.jpg");
    EXPECT_EQ(FileContent(folder / "text.jpg"), "no picture");

    const bool cancelled = false;
    EXPECT_FALSE(ConvertSidFile(folder / "a.sid", 0, cancelled));
    EXPECT_THAT(log.lines, Contains("MRSID: mrsiddecode.exe not found"));
    const auto decoder = ProgramFolder() / "mrsiddecode";
    PutFile(decoder, "#!/bin/sh\necho \"$6 $7 $8\" > \"$5\"\n");
    std::filesystem::permissions(decoder, std::filesystem::perms::owner_all);
    EXPECT_TRUE(ConvertSidFile(folder / "a\"; b.sid", 0.5, cancelled));
    EXPECT_EQ(FileContent(folder / "a\"; b.jpg"), "-wf -s 0.5\n");
    std::filesystem::remove(decoder);
}

} // namespace
