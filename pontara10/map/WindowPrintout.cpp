#include "WindowPrintout.h"
#include "PonNetworkUnit.h"
#include "StoredText.h"

HeaderVariables HeaderVariablesOf(const TCNetwork& network) {
    return {
        network.NetworkFileName,    ShownText(network.FileDesc),         ShownText(network.altern),
        ShownText(network.analyst), ShownText(network.dataTiming.str()), network.dataDateDisp,
        network.dataTimeDisp};
}

WorldInfo MapOnPaper(const MapOnScreen& view, const QPaintDevice& device,
                     const TPrinterObject& printer) {
    const int s = view.scale, width = view.size.width(), height = view.size.height();
    const DevicePoint& printed = printer.mImagePrintPixelSize;
    WorldInfo world;
    switch (printer.mPrintInfo.mMapScale) {
    case msFixed:
        world.mWorldToOutputDiv = s * 100;
        world.mWorldToOutputMul = printer.mPrinterPixelsPerLogInch.y * 4;
        break;
    case msFitHorz:
        world.mWorldToOutputDiv = MulChk(s, width);
        world.mWorldToOutputMul = printed.x * 4;
        break;
    case msFitVert:
        world.mWorldToOutputDiv = MulChk(s, height);
        world.mWorldToOutputMul = printed.y * 4;
        break;
    }
    const int x = AddChk(view.topLeft.x, MulDiv(width, s, 8));
    const int y = SubChk(view.topLeft.y, MulDiv(height, s, 8));
    const int halfWidth = MulDiv(printed.x, world.mWorldToOutputDiv, 2 * world.mWorldToOutputMul);
    const int halfHeight = MulDiv(printed.y, world.mWorldToOutputDiv, 2 * world.mWorldToOutputMul);
    world.mWorldLeft = SubChk(x, halfWidth);
    world.mWorldRight = AddChk(x, halfWidth);
    world.mWorldTop = AddChk(y, halfHeight);
    world.mWorldBottom = SubChk(y, halfHeight);
    world.mWorldMinWidth = device.logicalDpiX() < 200 || device.logicalDpiY() < 200 ? 0 : 2;
    return world;
}

PrintingInProgress::PrintingInProgress(IMainWindow& main, const std::string& status)
    : main(main), window(main.ChildFormPanel->window()), focus(window->focusWidget()) {
    window->setEnabled(false);
    main.DoSetStatus(status, clBlack);
}

PrintingInProgress::~PrintingInProgress() {
    main.DoClearStatus();
    if (!window) return;
    window->setEnabled(true);
    if (focus) focus->setFocus(); // a disabled window loses it, and the map its keys
}
