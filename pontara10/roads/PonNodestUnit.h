#pragma once
#include "PonLinkUnit.h"
#include "PonNetworkTerrain.h"

enum class DrawnKind : uint8_t { Plain, Bend, Unsignalised, Signalised, Circle };

// Streets that run almost side by side meet far away; the last quarter of a street belongs to its
// other end.
inline int FarthestCorner(const LineInfo& street) {
    return street.length / 4;
}

// A node as it is drawn: its legs, the corners between them, the lane paths through it. It looks
// its stored node up again after every rebuild and never keeps what the stored node computes.
//
// Legs in the order 1, 2, 3, 6, 9, 8, 7, 4 go counter-clockwise. The leg after one in this order is
// its right neighbour.
class TNode {
public:
    TNode(SIM_NetworkTerrain& terrain, int node, DrawnKind kind = DrawnKind::Plain);
    virtual ~TNode();
    TNode(const TNode&) = delete;
    TNode& operator=(const TNode&) = delete;

    bool IsIntersection() const { return kind >= DrawnKind::Unsignalised; }
    SIM_NetworkTerrain& Terrain() const { return mTerrain; }

    virtual void UpdateNode();
    void UpdateReferences();
    virtual void SetLinkPedestrians();

    TLink* GetLink(int d) const noexcept {
        return d >= 1 && d <= 9 ? mNodeLinks.items[d - 1].get() : nullptr;
    }
    TLink* GetReverseLink(int d) const; // that carries traffic from here to the node adjacent on d
    int FindNeighborLinkId(int d, SIM_SideEnum side) const;
    int NextCcwApproachId(int d) const;
    int NextCwApproachId(int d) const;
    // Base lines of a leg, running towards the node
    LineInfo GetApproachDraftExitLine(int d) const;             // of the traffic that arrives
    LineInfo GetReverceApproachDraftEntryBaseline(int d) const; // of the traffic that departs
    LineInfo RightCurbLine(int d) const;                        // the arriving side's curb
    LineInfo DepartingCurbLine(int d) const;                    // the departing side's curb
    void GetDiagramVectors(int d, LineInfo& diagram, int& lengthRight, LineInfo& right) const;

    // The steps of a build, in the terrain's order
    virtual void AddElevation();
    IndexedArray<int32_t, 0, 9> DrawnHeights() const; // of the node and of its links
    void SetMedian2(bool force); // not forced: of the links that have a dirty node at either end
    void SetMedian3();
    bool StreetsHaveShifted(); // since the corners were made, by what dirty neighbours have
    void CalcAnglePoints();
    void SetCrosswalk(bool force);
    void MakeLanePaths(bool force);
    void CheckRTIslands();
    virtual void CalcCurves(bool force);
    void CalcOutlinePts(bool force);
    bool IsTouched() const; // by the rebuild that is going on: dirty, or next to a dirty node

    // Corners
    virtual void Chamfer(int left, int right);
    virtual void UpdateRTIsland(int left, int right);

    virtual void AddNodeToScene(SIM_Scene& scene, bool back, int z);
    virtual bool PtOnSomething(const PointInfo&, int& /*objType*/, int& /*id*/) const {
        return false;
    }
    virtual void SetNodeTime(int32_t) {}
    virtual bool LinkPedestrianWalkSignal(int /*approach*/) const { return true; }

    const DrawnKind kind;
    int32_t mNodeId;
    PointInfo mNodePoint{};
    int32_t mNodeElevation = 0;
    TCNode* mTCNode = nullptr;
    IndexedArray<std::unique_ptr<TLink>, 1, 9> mNodeLinks;
    // corner with the right neighbour, whole degrees
    IndexedArray<int32_t, 1, 9> mRightLinkAngles{};
    RectInfo boundingRect;
    bool bOverpass = false;
    bool bDirty = false;
    bool mNeedsRedrawing = true;    // the screen's scene shows it as it was
    bool mNeedsNewDiagrams = false; // or only what the diagrams at its links say

protected:
    void AddLinksToScene(SIM_Scene& scene, bool back, int z);
    void AddNodeNumberToScene(SIM_Scene& scene, int z) const;
    bool NeedsPass(int d, bool force) const;
    bool TakesPart(int d) const; // has a link of some width
    void CalcApproachCurves(int d);
    int AddLanePathCurve(TLink& destination, int lane, bool rightTurnIsland, int sourceLane,
                         TLink& source, int movement);
    void MakeLanePathCurve(TLink& destination, int lane, TNodePathCurve& curve,
                           bool rightTurnIsland, int movement, int sourceLane, TLink& source) const;
    void MakeRTLanePathCurve(TLink& destination, int lane, TNodeRTPathCurve& curve, int movement,
                             int sourceLane, TLink& source) const;
    bool BuildRTIsland(int left, int right);
    Bez CornerCurve(int d, int neighbour) const;

    SIM_NetworkTerrain& mTerrain;
};
