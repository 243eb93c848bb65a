#include "HCMSheets.h"
#include "DrawnNetwork.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "RoundaboutCalc.h"
#include "UnsigAnalysis.h"

namespace {

template <class E> HCMSheet Sheet(eChildWindow of2010, std::string obstacle) {
    return {static_cast<eChildWindow>(of2010 + E::kindOffset), E::logType, std::move(obstacle)};
}

template <class E> HCMSheet RoundaboutSheet(const TCNode& node) {
    RoundaboutCalc<E> circle(static_cast<TSNetwork&>(node.GetNodeNet()).Drawn().Terrain());
    return Sheet<E>(cwHCM2010RoundaboutPropertyForm, circle.Analyse(node.mNodeId));
}

template <class E> HCMSheet StopSheet(TCUnsig& node) {
    THCMUnsigAnalysis::IsAllWayCheck(node);
    std::string obstacle;
    if (node.UNS_IntType == uTooMany || node.UNS_IntType == uInvalidSign)
        obstacle = "Not compliant with " + std::string(E::fields.name) + " AWSC/TWSC: ";
    else if (!THCMUnsigAnalysis::CheckLaneCount(&node))
        obstacle = E::is6th ? "HCM 6th Edition AWSC requires movement information to run analysis."
                            : "No movement information to compute AWSC HCM 2010";
    return Sheet<E>(node.UNS_IntType == uAllWay ? cwHCM2010AWSCForm : cwHCM2010TWSCForm, obstacle);
}

template <class E> HCMSheet SheetOfEdition(TCNode& node) {
    if (node.IsSignal()) return Sheet<E>(cwHCM2010AutoForm, ""); // it says itself what is refused
    if (!node.IsUnsig()) return {};
    if (node.mUnsigNodeType == CIRCLE_CONTROLLER_TYPE) return RoundaboutSheet<E>(node);
    return node.mUnsigNodeType == UNSIGNALLED_CONTROLLER_TYPE
               ? StopSheet<E>(static_cast<TCUnsig&>(node))
               : HCMSheet{};
}

} // namespace

HCMSheet HCMSheetFor(TCNode& node, HCMRequest request) {
    if (request == HCMRequest::HCM2010) return SheetOfEdition<Hcm2010>(node);
    // which analyses for itself
    if (request == HCMRequest::HCM6th && node.IsSignal()) return {cwDXHCM6thAuto};
    return SheetOfEdition<Hcm6th>(node);
}
