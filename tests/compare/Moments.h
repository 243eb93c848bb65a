#pragma once
#include "Editor.h"
#include <map>
#include <set>

// A movement, street or phase of a node, or the node itself, with its stored bytes. It is known by
// where its traffic comes from and goes to ("12 > 7"), not by its place around the node.
struct StoredObject {
    const struct StoredBlock* block;
    std::vector<std::byte> bytes;
};
struct NodeState {
    std::map<std::string, StoredObject> objects;
    std::map<std::string, std::string> figures; // what is calculated beside that, by its name
};
using Moment = std::map<int, NodeState>; // by node
enum class Analysed { Yes, No };         // without the analyses it is much faster
Moment MomentOf(TSNetwork& net, Analysed analysed = Analysed::Yes);

// What a field of some objects of one node was and is.
struct Change {
    bool isInput; // not calculated
    std::string example;
    std::size_t now = 0; // another number for other values
};
enum class Where { Here, NextToIt, Elsewhere }; // of the edited nodes
struct ChangedField {
    Where where;
    int node;
    std::string name;
    auto operator<=>(const ChangedField&) const = default;
};
using Changes = std::map<ChangedField, Change>;
Changes ChangesBetween(const Moment& before, const Moment& after, const std::set<int>& edited);
