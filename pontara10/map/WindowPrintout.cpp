#include "WindowPrintout.h"
#include "PonNetworkUnit.h"
#include "StoredText.h"

HeaderVariables HeaderVariablesOf(const TCNetwork& network) {
    return {network.NetworkFileName,    ShownText(network.FileDesc),         ShownText(network.altern),
            ShownText(network.analyst), ShownText(network.dataTiming.str()), network.dataDateDisp,
            network.dataTimeDisp};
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
