#include "viewPontaraChildBase.h"
#include "PonMainWindow.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"

std::string TviewPontaraChildBaseForm::SetNodeApproachNetwork(int node_id, int approach_id,
                                                              TSNetwork* network) {
    fNetwork = network;
    fNodeID = node_id;
    fApproachID = approach_id;
    SetAlign(approach_id > 0 ? alNone : alClient);
    Main.FChildFormIsFullScreen = approach_id <= 0;
    return {};
}

TSSignal* TviewPontaraChildBaseForm::fNode() const {
    return fNetwork && fNodeID > 0 ? AsSignal(fNetwork->NetNode(fNodeID)) : nullptr;
}
