#pragma once
#include "PonNodeUnit.h"
#include <initializer_list>
#include <string>
#include <vector>

// Makes a network as its editor would: nodes, then streets through them, then lanes, volumes and
// timing. Lengths are feet (or decimetres), volumes vehicles per hour, times seconds. Legs are
// named by the direction of their traffic: "EB".
class NetworkBuilder {
public:
    explicit NetworkBuilder(TCNetwork& network) : net(network) {}

    TCNode& Node(eObjType type, int id, int x, int y);
    TCNode& External(int id, int x, int y) { return Node(OT_NODE, id, x, y); }
    TCNode& Bend(int id, int x, int y) { return Node(OT_BEND, id, x, y); }
    TCSignal& Signal(int id, int x, int y) {
        return static_cast<TCSignal&>(Node(OT_SIGNAL, id, x, y));
    }
    TCUnsig& Stop(int id, int x, int y) { return static_cast<TCUnsig&>(Node(OT_UNSIG, id, x, y)); }
    TCUnsig& Roundabout(int id, int x, int y, int lanes, int insideRadius, int outsideRadius);

    // A two-way street through these nodes, in order.
    void Street(const std::string& name, int speed, const std::vector<int>& nodes);
    // Two streets that cross at the node, as far as these new nodes.
    struct Ends {
        int south, north, west, east;
    };
    void Crossroads(int node, int reach, const Ends& ends);
    // Once all streets stand: gives every leg its slot and its movements.
    void Connect();

    struct Movement {
        int lanes, volume;
        bool shared = false; // with the neighbour's lanes
    };
    // Left, through and right; movements that the leg does not have are passed over.
    void Leg(int node, const std::string& name, Movement left, Movement through, Movement right);
    void Bays(int node, const std::string& name, int leftLength, int rightLength);
    void Control(int node, const std::string& name, SIM_UnsigAproachType control);

    struct Split {
        int phase, seconds;
    };
    // Phases 1 to 8 by the network's template, where the lagging ones follow their partners; the
    // offset is that of the plan's reference.
    void Timing(int signal, SIM_ControlTypeEnum control, int offset,
                const std::vector<Split>& splits, const std::vector<int>& lagging = {});
    // The signals of one controller: the others take the first one's plan.
    void ShareController(const std::vector<int>& nodes);

    static int Slot(const std::string& name);
    TCApproach& Approach(int node, const std::string& name);

private:
    TCNetwork& net;
};
