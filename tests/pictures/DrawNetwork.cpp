// Draws a part of a network as the map does: draw_network OUT.png NETWORK X Y FEET [WIDTH HEIGHT]
// NETWORK is a file, or one of: town fivelegs roundabout islands bends.
// X and Y are the centre, FEET the width that is shown.
#include "Junctions.h"
#include "PonNetworkTerrain.h"
#include "PonNodestUnit.h"
#include "QPainterDevice.h"
#include "SmallTown.h"
#include <cstdio>
#include <map>
#include <QApplication>
#include <QImage>
#include <QPainter>

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    if (argc < 6) {
        std::fprintf(stderr, "draw_network OUT.png NETWORK X Y FEET [WIDTH HEIGHT]\n");
        return 2;
    }
    const int width = argc > 7 ? std::atoi(argv[6]) : 1400, height = argc > 7 ? std::atoi(argv[7]) : 900;
    const std::map<std::string, void (*)(TCNetwork&)> networks{{"town", MakeSmallTown},
                                                               {"fivelegs", MakeFiveLegs},
                                                               {"roundabout", MakeRoundabout},
                                                               {"islands", MakeIslands},
                                                               {"bends", MakeBends}};
    TCNetwork net;
    if (const auto made = networks.find(argv[2]); made != networks.end())
        made->second(net);
    else if (net.LoadFile(argv[2]) == TCNetwork::LoadResult::Failed)
        return 1;
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        if (TCNode* node = net.NetNode(id)) node->RecalcStage1(3);

    SIM_NetworkTerrain terrain(net);
    terrain.MakeTerrainFromNetwork(true);
    SIM_Scene scene;
    terrain.MakeNetworkScene(scene, false);

    QImage image(width, height, QImage::Format_RGB32);
    image.fill(QColor(0x7B, 0xE8, 0x70));
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterDevice device(painter);
    const int feet = std::atoi(argv[5]);
    const int left = std::atoi(argv[3]) * 10 - feet * 5, top = std::atoi(argv[4]) * 10 + feet * 5 * height / width;
    WorldInfo world{left, top, left + feet * 10, top - feet * 10 * height / width, width, feet * 10, &device, 0};
    terrain.SetFarLayers(scene, feet > 10 * width);
    scene.PaintScene(world, device, RasterOp::Copy, NoColour);
    painter.end();
    return image.save(argv[1]) ? 0 : 1;
}
