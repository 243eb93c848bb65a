#include "ActivityLog.h"
#include "MapMainWindow.h"
#include "Printer.h"
#include "TemporaryFolder.h"
#include <gtest/gtest.h>

namespace {

// One foot a pixel, the origin in the middle of 800 x 600 pixels.
class MapBackground : public testing::Test {
protected:
    MapBackground() { map.MapPanel1->SetPos({-400, 300, 0}, 4); }

    TBackObj& AddPicture(const char* name, double left, double top, double feetPerPixel) {
        TBackObj& picture = main.net.mNetBackObjList.AddBackObj();
        picture.mBackObjFilename = folder / name;
        picture.mBackObjType = btJPEG;
        picture.SetBackObjPosition(40, 20, left, top, feetPerPixel, feetPerPixel);
        return picture;
    }
    void Show() {
        map.InvalidateMapScenes(true, true);
        map.PaintMap();
    }
    QColor At(int x, int y) const {
        return map.MapPanel1->mMapPanelImage.pixelColor(400 + x, 300 - y);
    }

    const TemporaryFolder folder;
    MapMainWindow main;
    TMapWnd& map = *main.map;
};

TEST_F(MapBackground, APictureLiesInItsPlaceOnScreenAndPaper) {
    QImage halves(40, 20, QImage::Format_RGB32); // 200 x 100 feet
    halves.fill(Qt::red);
    QPainter(&halves).fillRect(20, 0, 20, 20, Qt::blue);
    halves.save(QString::fromStdString((folder / "halves.png").string()));
    AddPicture("halves.png", -100, 50, 5);
    Show();
    const auto check = [&] {
        const QColor ground = At(-150, 0);
        EXPECT_EQ(At(-97, 47), Qt::red);
        EXPECT_EQ(At(-6, 0), Qt::red);
        EXPECT_EQ(At(6, 0), Qt::blue);
        EXPECT_EQ(At(97, -47), Qt::blue);
        for (const QPoint beside : {QPoint(-103, 0), {103, 0}, {0, 53}, {0, -53}})
            EXPECT_EQ(At(beside.x(), beside.y()), ground);
    };
    check();
    map.MapPanel1->SetScrollAbs(333, -77); // partly out of view, and back in strips
    map.MapPanel1->SetScrollAbs(-333, 77);
    check();

    ChosenPrinter() = ChoiceFor({});
    ChosenPrinter().page.setPageSize(QPageSize(QPageSize::Letter));
    QImage page(850, 1100, QImage::Format_RGB32); // 100 pixels to the inch, and 100 feet
    page.fill(Qt::white);
    map.PreviewMap(page, {});
    EXPECT_EQ(page.pixelColor(425 - 90, 550), Qt::red);
    EXPECT_EQ(page.pixelColor(425 + 90, 550), Qt::blue);
    EXPECT_EQ(page.pixelColor(425 + 110, 550), Qt::white);

    halves.fill(Qt::green); // as a tile that was fetched again
    halves.save(QString::fromStdString((folder / "halves.png").string()));
    std::filesystem::last_write_time(folder / "halves.png",
                                     std::filesystem::file_time_type::clock::now() +
                                         std::chrono::hours(1));
    Show();
    EXPECT_EQ(At(-50, 0), Qt::green);

    map.gNetworkTerrain.settings.bitmapVisible = false;
    Show();
    EXPECT_EQ(At(-50, 0), At(-150, 0));
}

TEST_F(MapBackground, APictureOfTwoColoursKeepsItsPlaceWhenItIsReduced) {
    QImage quarters(1600, 1200, QImage::Format_Mono); // 400 x 300 feet
    quarters.setColorTable({qRgb(255, 0, 0), qRgb(0, 0, 255)});
    for (int y = 0; y < 1200; ++y)
        for (int x = 0; x < 1600; ++x) quarters.setPixel(x, y, (x < 800) == (y < 600));
    quarters.save(QString::fromStdString((folder / "quarters.png").string()));
    AddPicture("quarters.png", -200, 150, 0.25)
        .SetBackObjPosition(1600, 1200, -200, 150, 0.25, 0.25);
    Show();
    for (const int x : {4, 196})
        for (const int y : {4, 146}) {
            EXPECT_EQ(At(-x, y), Qt::blue);
            EXPECT_EQ(At(x, y), Qt::red);
            EXPECT_EQ(At(-x, -y), Qt::red);
            EXPECT_EQ(At(x, -y), Qt::blue);
        }
}

TEST_F(MapBackground, HidesWhatWouldTakeTooMuchMemory) {
    std::string log;
    const auto former = SetActivityLogSink(
        [&](const std::string&, const std::string& text) { log += text + '\n'; });
    for (const char* name : {"1.jpg", "2.jpg", "3.jpg", "4.jpg"}) {
        PutFile(folder / name, "");
        std::filesystem::resize_file(folder / name, 200'000'000); // takes no room
        AddPicture(name, 0, 0, 1);
    }
    Show();
    Show();
    SetActivityLogSink(former);
    const SIM_BackObjList& list = main.net.mNetBackObjList;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(list.GetBackObj(i).mBackObjHide, i >= 2);
    const std::string message =
        "Total size of back files exceeds 500 MB, remaining files will be hidden.\n";
    ASSERT_NE(log.find(message), std::string::npos);
    EXPECT_EQ(log.find(message, log.find(message) + 1), std::string::npos) << "told once";
}

} // namespace
