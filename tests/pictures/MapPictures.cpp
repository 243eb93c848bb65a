// The map window as its user sees it after some clicks and keys:
//   map_window OUT.png NETWORK.pon|- X Y SCALE [WORD ...]
// X and Y are the upper left corner in network units, a pixel is SCALE / 4 of them. Words:
// click=X,Y  right=X,Y  move=X,Y (network units), draw (a street, by the
// clicks that follow), zoomall, settings (the dialog in place of
// the map).
#include "MapMainWindow.h"
#include "PonMapSettingsFrm.h"
#include <cstdio>
#include <QApplication>
#include <QTest>

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    if (argc < 6) {
        std::fprintf(stderr, "map_window OUT.png NETWORK.pon|- X Y SCALE [WORD ...]\n");
        return 2;
    }
    MapMainWindow main;
    main.panel.resize(1400, 900);
    if (std::string(argv[2]) != "-") main.net.OpenFile(argv[2], true);
    TMapPanel6& panel = *main.map->MapPanel1;
    panel.SetPos({std::atoi(argv[3]), std::atoi(argv[4]), 0}, std::atoi(argv[5]));
    QWidget* shown = &main.panel;
    for (int i = 6; i < argc; ++i) {
        const std::string word = argv[i];
        int x = 0, y = 0;
        const auto at = [&] {
            return QPoint((x - panel.GetPoint().x) * 4 / panel.GetScle(),
                          (panel.GetPoint().y - y) * 4 / panel.GetScle());
        };
        if (std::sscanf(word.c_str(), "click=%d,%d", &x, &y) == 2)
            QTest::mouseClick(&panel, Qt::LeftButton, {}, at());
        if (std::sscanf(word.c_str(), "right=%d,%d", &x, &y) == 2)
            QTest::mouseClick(&panel, Qt::RightButton, {}, at());
        if (std::sscanf(word.c_str(), "move=%d,%d", &x, &y) == 2) QTest::mouseMove(&panel, at());
        if (word == "draw") main.map->AddLinkClick();
        if (word == "zoomall") panel.ZoomAll();
        if (word == "settings") shown = new TMapSettings(main.map->gNetworkTerrain, nullptr);
    }
    std::printf("status: %s\n", main.status.c_str());
    return shown->grab().save(argv[1]) ? 0 : 1;
}
