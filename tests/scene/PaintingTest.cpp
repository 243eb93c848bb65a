#include "QPainterDevice.h"
#include "ScenePainting.h"
#include "TestFolders.h"
#include <gtest/gtest.h>
#include <QImage>

namespace {

constexpr PointInfo P(int x, int y) {
    return {x, y, 0};
}

QImage Blank() {
    QImage picture(400, 300, QImage::Format_RGB32);
    picture.fill(Qt::white);
    return picture;
}

void Paint(const SIM_Scene& scene, QImage& picture, RasterOp operation) {
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterDevice device(painter);
    scene.PaintScene({0, 3000, 4000, 0, 1, 10, nullptr, 1}, device, operation, NoColour);
}

TEST(Painting, RasterOperationsRestoreThePictureWhenDrawnTwice) {
    SIM_BackScene street;
    ASSERT_EQ(street.DXFIn(SourceFolder() / "tests/scene/drawings/StreetCorner.dxf", 1), 0);
    QImage before = Blank();
    Paint(street, before, RasterOp::Copy);

    SIM_Scene highlight;
    const std::array corners{P(500, 500), P(2500, 700), P(1500, 2500), P(300, 1800)};
    highlight.AddPolyline(SceneRef(), 0xFF, corners, 4, 90, true);
    highlight.AddPolygon(SceneRef(), 0xFF8000, corners, 3);
    highlight.AddCircle(SceneRef(), P(2000, 1500), 700, 0, 0xFF);
    highlight.AddBezier(SceneRef(), 0xFF, 50, {P(0, 0), P(3000, 0), P(0, 3000), P(3900, 2900)});
    for (const RasterOp operation : {RasterOp::Invert, RasterOp::Xor, RasterOp::NotXor}) {
        QImage picture = before;
        Paint(highlight, picture, operation);
        EXPECT_NE(picture, before);
        Paint(highlight, picture, operation);
        EXPECT_EQ(picture, before) << static_cast<int>(operation);
    }
}

// The box of all pixels that are not white
QRect Inked(const QImage& picture) {
    QRect box;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (picture.pixel(x, y) != 0xFFFFFFFF) box |= QRect(x, y, 1, 1);
    return box;
}

TEST(Painting, TextsLieAboutTheirAnchor) {
    struct Case {
        TextAcross across;
        TextUp up;
        int angle;
        // of 100: how much of the box lies on each side of the anchor
        int left, right, above, below;
    };
    const Case cases[] = {
        {TextAcross::Left, TextUp::Top, 0, 0, 100, 0, 100},
        {TextAcross::Right, TextUp::Bottom, 0, 100, 0, 100, 0},
        {TextAcross::Centre, TextUp::Bottom, 0, 50, 50, 100, 0},
        {TextAcross::Left, TextUp::Bottom, 90, 100, 0, 100, 0},
        {TextAcross::Centre, TextUp::Top, 180, 50, 50, 100, 0},
    };
    for (const Case& each : cases) {
        QImage picture = Blank();
        QPainter painter(&picture);
        QPainterDevice device(painter);
        device.SetFont({.face = "Arial", .height = 20, .angle = each.angle});
        device.SetTextLook({0, 0xFF, each.across, each.up});
        device.Text({200, 150}, "Alder St");
        painter.end();
        const QRect box = Inked(picture);
        const auto part = [](int share, int size) { return share * size / 100; };
        EXPECT_NEAR(200 - box.left(), part(each.left, box.width()), 2) << each.angle;
        EXPECT_NEAR(box.right() + 1 - 200, part(each.right, box.width()), 2);
        EXPECT_NEAR(150 - box.top(), part(each.above, box.height()), 2);
        EXPECT_NEAR(box.bottom() + 1 - 150, part(each.below, box.height()), 2);
    }
}

} // namespace
