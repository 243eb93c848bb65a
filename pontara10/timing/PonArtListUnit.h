#pragma once
#include "PonApproachsUnit.h"
#include <string>
#include <vector>

struct TArtNode {
    int32_t delT = 0;                       // travel time from the first node
    int32_t mNodeArterialBackwardAppId = 0; // leaves the node towards the next entry
    int32_t mNodeArterialForwardAppId = 0;  // enters it from the entry before
    int32_t nde = 0;
};

// The nodes of an arterial in the direction of travel.
class TArtList {
public:
    explicit TArtList(TCNetwork& a_net) : net(&a_net) {}

    // Through the node, arriving on approach d; along the named street, or straight on without a
    // name; from the first to the last node of the zones, as far as no signal is of another. A ring
    // is followed again and again.
    void BuildArterialList(int nde, int d, const std::string& arterial_name,
                           const std::string& zone);

    // The approaches by which traffic comes to the nodes, in its order: with the list and against
    // it. Each stands there once, also in a ring.
    struct Stop {
        TCNode* node;
        int approach; // 0 where the street begins
    };
    std::array<std::vector<Stop>, 2> Directions() const;

    int Count() const { return static_cast<int>(entries.size()); }
    int Start() const { return start; } // the place of the node that the list was built through
    TArtNode& node(int x) { return entries.at(static_cast<size_t>(x)); }
    const TArtNode& node(int x) const { return entries.at(static_cast<size_t>(x)); }
    int GetNodeArterialForwardAppId(int j) const { return node(j).mNodeArterialForwardAppId; }
    int GetNodeArterialBackwardAppId(int j) const { return node(j).mNodeArterialBackwardAppId; }
    TCNode* GetArterialNode(int j) const { return net->NetNode(node(j).nde); }
    TSApproach* GetApp(int j) const; // on which the arterial arrives

private:
    TCNetwork* net;
    std::vector<TArtNode> entries;
    int start = 0;
};

// Also a bend or a minor street without a zone of its own, on a street between nodes of the zone.
bool LiesInZone(TCNetwork& net, const TCNode& node, const std::string& zone);
