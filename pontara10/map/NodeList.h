#pragma once
#include "PonNetworkUnit.h"
#include <array>

class QListWidget;
class QString;

// The lists in which the user picks the node that a map goes to.

struct NodeListKind {
    const char* caption;
    SIM_StatTypeEnumSet nodes;
    bool byNumber; // else sorted by name
};
constexpr std::array<NodeListKind, 3> kNodeListKinds{{
    {"Intersections, by name", {UNSIG_STAT_TYPE, SIG_STAT_TYPE, MULTI_STAT_TYPE}, false},
    {"Intersections, by number", {UNSIG_STAT_TYPE, SIG_STAT_TYPE, NODE_NUM_STAT_TYPE}, true},
    {"All Nodes, by number",
     {EXT_STAT_TYPE, BEND_STAT_TYPE, UNSIG_STAT_TYPE, SIG_STAT_TYPE, NODE_NUM_STAT_TYPE},
     true},
}};

// "(none)" comes first, and is chosen unless the node is among the others.
void FillNodeList(QListWidget& list, const TCNetwork& network, const NodeListKind& kind,
                  const std::string& zones, int chosen);
int ChosenNode(const QListWidget& list); // 0 for none
void SelectBeginning(QListWidget& list, const QString& text);
