#pragma once
#include "PonApproachUnit.h"
#include "PonLaneGroupSUnit.h"
#include "PonNodeUnit.h"
#include <memory>

// The volume diagram that the map draws beside an approach. The map brings it; without one there is
// no space to keep.
class IVolDiagram {
public:
    virtual ~IVolDiagram() = default;
    virtual void Assign(const IVolDiagram& source) = 0; // the placement
    virtual void FindSpaceAndScale() = 0;               // sets the two sizes, map units
    int mMapDiagramLength = 0, mMapDiagramHeight = 0;
};

// Four lanes of the stop-controlled analysis.
using UnsignalisedLanes = IndexedArray<double, 1, 4>;

// An approach with its side of the calculation: volumes assigned to lane groups, the opposing flow,
// capacity utilisation.
class TSApproach : public TCApproach {
public:
    void Assign(TCNode& owner, const TCApproach& source) override;
    void SetData(int dat, eAprItem item) override;
    int DiagramSpace(bool bReverse) override;

    TSLaneGroup* GetLG(int movement) const; // outside 1 to 6 a RangeError
    TCNetwork& GetApproachNet() const { return ApproachNet(); }

    int OncomingFlowAppId() const; // the approach of the opposing flow, 0 for none
    int GetConjMovement() const;   // this approach's movement towards it
    double AppDelay();             // seconds a vehicle; 9999 without capacity

    // Volumes (PonApproachsUnit_Volumes.cpp)
    void calcAdjustedFlow();
    void AssignLGVol();
    DirectionEnum GetShareMainDirection(int lane_group_dir) const;
    void CalcODVolFlows(bool bForce);
    void SetWeightFactor(int fact, int d);

    // Intersection capacity utilisation (PonApproachsUnit_ICU.cpp)
    void CalcICUFactors();
    void CalcICUFactors2();

    struct LinkPoint { // a place along the link
        PointInfo point;
        int angle; // degrees
        int length;
    };
    LinkPoint GetPointOnLink(int percent, int offset) const;

    NodesRead mODFlowsRead; // by CalcODVolFlows
    int32_t mApproachCoordFactor = 0;
    struct ShownFactor { // by the map
        int32_t factor = 0;
        bool ofNaturalCycles = false;
        NodesRead read;
    } mShownCoordFactor;
    std::unique_ptr<IVolDiagram> mApproachVolDiagram; // null without a map

    bool ICUProtAllowed = false, ICUPermAllowedB = false;
    double ICUPedFreq = 0; // share of the cycles with a pedestrian call
    bool ICUPedButton = false;
    double ICUSplitRefTime = 0, ICUSplitAdjRef = 0;

    int32_t UNSPedRate = 0;
    double UNSPedWidth = 0, UNSPedBlockage = 0;
    int32_t UNSFlaredRight = 0;
    UnsignalisedLanes mUnsigLaneVolume{}, UNSLaneVolumeLeft{}, UNSLaneVolumeRight{},
        UNSLaneVolumeHV{};
    int32_t UNS_totLanes = 0;
    double UNS_Dist = 0;
    UnsignalisedLanes UNS_cSH{}, UNS_Vc{}, UNS_Queue{}, mUnsigLaneDelay{};
    double mUnsigApproachDelay = 0;
    UnsignalisedLanes UNS_hAdj{}, UNS_hDFinal{}, UNS_Capacity{};
    double UNS_VolCrossing = 0, UNS_VolTotal = 0;
    double HCM_Delay = 0;
};

// A calculation network holds calculation objects only.
inline TSApproach* SApproach(const TCNode& node, int approach) {
    return static_cast<TSApproach*>(node.GetApproach(approach));
}
inline TSLaneGroup* SLaneGroup(const TCNode& node, int approach, int movement) {
    return static_cast<TSLaneGroup*>(node.GetLG(approach, movement));
}

// Every approach and every lane group of a node, approaches 1 to 9, movements 1 to 6.
template <typename Action> void ForEachApproach(const TCNode& node, Action action) {
    for (int d = 1; d <= 9; ++d)
        if (TSApproach* approach = SApproach(node, d)) action(*approach);
}
template <typename Action> void ForEachLaneGroup(const TCApproach& approach, Action action) {
    for (int movement = 1; movement <= 6; ++movement)
        if (TCLaneGroup* group = approach.GetLaneGroup(movement))
            action(static_cast<TSLaneGroup&>(*group));
}
template <typename Action> void ForEachLaneGroup(const TCNode& node, Action action) {
    ForEachApproach(node, [&](TSApproach& approach) { ForEachLaneGroup(approach, action); });
}
