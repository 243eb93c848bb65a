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

// What one field of some objects was and is.
struct Change {
    bool isInput; // not calculated
    int count = 0;
    std::string example;
    std::size_t before = 0, after = 0; // of all of them
};
enum class Where { Here, NextToIt, Elsewhere }; // of the edited nodes
using Changes = std::map<std::pair<Where, std::string>, Change>;
Changes ChangesBetween(const Moment& before, const Moment& after, const std::set<int>& edited);
