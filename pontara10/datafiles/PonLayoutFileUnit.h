#pragma once
#include "Geography.h"
#include "LegMatch.h"
#include "PonTextDataUnit.h"

class TSNetwork;

// The places of nodes and their links: a record for each node with its kind, its coordinates, and
// its neighbour and the street's name in each direction. Reading creates, moves and links nodes;
// what the file has no column for stays.
class TLayoutFile : public TSmartTextFile {
public:
    explicit TLayoutFile(TSNetwork& edited);

    // Every record, whatever the scope, as one step to undo; answers their number. Where the file's
    // coordinates are degrees, or lie too far from those of the other nodes, the log says so and
    // nothing changes.
    int ReadLayout(const std::filesystem::path& file);

    std::string vGetDescription() const override { return "Layout Data"; }
    bool VInScope(int /*node*/) const override { return true; }
    void VAddFields(int node) override;
    void VAddRecord(int node, int record) override;
    void VProcessReadRecord(int node, const std::string& text) override;

private:
    enum Pass { Measuring = 1, Placing, Linking, Directing };

    std::optional<PointInfo> RecordPoint() const;
    LegMatch::ByLeg RecordNeighbours(const TCNode& node) const;
    void Widen(const PointInfo& point);
    bool FitsOnOneMap();
    void PlaceNode(int node);
    void LinkNode(TCNode& node);
    void SetKind(int node);
    void MakeLinksTwoWay();
    void DirectLegs(const TCNode& node);

    TSNetwork& network;
    std::set<int> placed; // the nodes whose coordinates the file gives
    CoordinateCheck coordinates;
    int minX = 0, maxX = -1, minY = 0, maxY = -1;
};
