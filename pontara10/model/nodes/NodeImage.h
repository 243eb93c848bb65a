#pragma once
#include <array>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

class TCNetwork;
class TCNode;
class TCTimePlan;

// Everything that the file holds of one node, byte by byte: the node, each approach with its lane
// groups, and, at the first signal of a timing plan, the plan with its phases. Images share the
// parts that are equal.
class NodeImage {
public:
    NodeImage() = default; // no node
    NodeImage(const TCNode* node, const NodeImage& former);

    bool Exists() const { return parts[0] != nullptr; }
    bool Shows(const TCNode* node) const;

    // Makes the node what it was; what is still of the same kind stays the same object. Answers
    // whether any object came or went. Plans come after all nodes, which they name.
    bool PutBack(TCNetwork& net, int id) const;
    void PutBackPlan(TCNetwork& net, int id) const;

private:
    static constexpr std::size_t kPlan = 10; // 0 the node, 1 to 9 its approaches
    std::array<std::shared_ptr<const std::string>, kPlan + 1> parts;
};

// Images of all nodes, by id.
class NetworkImage {
public:
    void Drop() { nodes.clear(); }
    void Take(const TCNetwork& net);             // once more: only what has changed is copied
    std::set<int> PutBack(TCNetwork& net) const; // answers those that differed
    std::set<int> DifferingNodes(const TCNetwork& net) const; // those that came or went too

    const NodeImage& operator[](int id) const;
    NodeImage Exchange(int id, NodeImage image); // answers the former one

private:
    // on several threads
    void ForDiffering(const TCNetwork& net, const std::function<void(int id)>& action) const;

    std::vector<NodeImage> nodes;
};
