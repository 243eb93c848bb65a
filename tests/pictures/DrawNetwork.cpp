// Draws a part of a network as the map does: draw_network OUT.png NETWORK X Y FEET [WIDTH HEIGHT
// [DIAGRAM INFO]] NETWORK is a file, "town" or a junction of Junctions.h. "metric" and "paper"
// after OUT.png convert its units and take the printer's colours. X and Y are the centre, FEET the
// width that is shown; DIAGRAM and INFO are numbers of eTextType and eGridInfo.
#include "Junctions.h"
#include "MapDiagrams.h"
#include "MapLabels.h"
#include "PonNetworkSUnit.h"
#include "PonNodestUnit.h"
#include "QPainterDevice.h"
#include "SmallTown.h"
#include <algorithm>
#include <cstdio>
#include <QApplication>
#include <QImage>
#include <QPainter>

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    bool metric = false, paper = false;
    for (; argc > 2; --argc, ++argv) {
        const std::string option = argv[2];
        if (option != "metric" && option != "paper") break;
        (option == "metric" ? metric : paper) = true;
        argv[2] = argv[1];
    }
    if (argc < 6) {
        std::fprintf(stderr,
                     "draw_network OUT.png NETWORK X Y FEET [WIDTH HEIGHT [DIAGRAM INFO]]\n");
        return 2;
    }
    const int width = argc > 7 ? std::atoi(argv[6]) : 1400,
              height = argc > 7 ? std::atoi(argv[7]) : 900;
    IEditorHost host;
    TSNetwork net(host);
    const std::string_view name = argv[2];
    const auto junction = std::ranges::find(kJunctions, name, &Junction::name);
    if (junction != std::end(kJunctions))
        junction->make(net);
    else if (name == "town")
        MakeSmallTown(net);
    else if (net.OpenFile(argv[2], true) == TSNetwork::OpenResult::Refused)
        return 1;
    net.mMapDiagramType = static_cast<uint8_t>(argc > 9 ? std::atoi(argv[8]) : ttNone);
    net.mMapNodeInfoType = static_cast<uint8_t>(argc > 9 ? std::atoi(argv[9]) : giNone);
    net.AddToNetworkCurChanges(NET_CHANGED_NET_SETTINGS); // calculates everything
    net.RecalculateNetwork(true);

    if (metric) net.convertUnits(true);

    SIM_NetworkTerrain terrain(net);
    const MapDiagrams diagrams(terrain);
    terrain.MakeTerrainFromNetwork(true);
    SIM_Scene scene;
    terrain.MakeNetworkScene(scene, paper);
    net.MakeDiagramScene(terrain.settings.colours[0][miNodeNumbers]);

    QImage image(width, height, QImage::Format_RGB32);
    image.fill(paper ? Qt::white : QColor(0x7B, 0xE8, 0x70));
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterDevice device(painter);
    const int feet = std::atoi(argv[5]);
    const int left = std::atoi(argv[3]) * 10 - feet * 5,
              top = std::atoi(argv[4]) * 10 + feet * 5 * height / width;
    WorldInfo world{left,  top,       left + feet * 10, top - feet * 10 * height / width,
                    width, feet * 10, &device,          0};
    terrain.SetFarLayers(scene, feet > 10 * width);
    scene.PaintScene(world, device, RasterOp::Copy, NoColour);
    net.mDiagramScene->PaintScene(world, device, RasterOp::Copy, NoColour);
    painter.end();
    return image.save(argv[1]) ? 0 : 1;
}
