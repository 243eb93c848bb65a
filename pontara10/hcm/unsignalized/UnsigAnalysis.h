#pragma once
#include "DataDirections.h"

// Unsignalised intersections by the HCM 2000: two-way stops, all-way stops and the capacity bounds
// of roundabouts. The later editions have engines of their own, whose formulas differ on purpose.
//
// The results stand in the node (`UNS_IntType`, `mNodeDelay`), its approaches and its lane groups
// (`UNS...`): vehicles an hour, seconds, queues in vehicles, 9999 for "no capacity". Where
// `UNS_IntType` says that no method fits, they are all 0.
void PerformUnsigCalc(TCUnsig& node);
// of the last calculation; at a roundabout by the upper bound of capacity
double GetUnsigMaxVC(const TCUnsig& node);

// One calculation of one node.
class THCMUnsigAnalysis {
public:
    void PerformHCMCalc(TCUnsig& intersection);

    static void IsAllWayCheck(TCUnsig& node);       // sets `UNS_IntType` by the signs alone
    static bool CheckLaneCount(const TCNode* node); // whether it has a lane at all

    static constexpr double kNoCapacity = 9999;
    struct Headways {
        double critical, followUp;
    };
    static double PotentialCapacity(double conflictingFlow, Headways headways);
    static double UnservedShare(double volumeToCapacity) {
        return volumeToCapacity > 1 ? 1 - 1 / volumeToCapacity : 0;
    }

private:
    using Slot = DataDirections::Slot;
    using LaneMovements = EnumSet<DirectionEnum, uint16_t>;
    static constexpr int kMostLanes = 4;

    // The driver
    eUnsigType Classify();
    void CalcTwoWay();
    void NumberMovements();
    TSLaneGroup* CarrierOfUTurns(Slot slot) const;
    int MedianStorage() const;
    void MeasureLanes(Slot slot, TSApproach& approach) const;
    void CalcPedestrianBlockage() const;
    int AssignLanes(Slot slot, const TSApproach& approach); // answers how many
    void AssignLaneFlows();
    void SetGapParameters(Slot slot, TSLaneGroup& group) const;
    void CalcRoundabout() const;
    void FindFullEntries() const;
    int Position(Slot slot) const { return DataDirections::Position(slot, majorStreet); }
    bool IsMinor(Slot slot) const { return Position(slot) >= 2; }
    double Hours() const;

    // UnsigAnalysis_Platoons.cpp
    void CalcUpstreamSignals();

    // UnsigAnalysis_Capacities.cpp
    enum class Share {
        All,
        UnlessChannelised,
        HalfIfShared,
        OfOneLane,
        OfOpposingRightTurn,
        HalfIfSingleLane
    };
    enum class Crosswalks { Both, First, Second };
    void CalcMovementCapacities() const;
    double MovementFlow(int movement, Share share = Share::All) const;
    double PedImpedance(int movement, Crosswalks which = Crosswalks::Both) const;
    double MovementImpedance(int movement) const;
    double MovementImpedanceStage1(int movement) const;
    void SetConflictingVolumes(TSLaneGroup& group) const;
    double UnblockedCapacity(TSLaneGroup& group, int stage) const;
    double AdjustmentFactor(int movement) const;
    void CalcTwoStageCapacity(TSLaneGroup& group) const;

    // UnsigAnalysis_Delays.cpp
    struct Load {
        double capacity, flow;
    };
    double ControlDelay(Load load) const;
    double Queue95(Load load) const;
    void CalcSharedLanes() const;
    using Turns = EnumSet<SIM_MovementType>;
    Load SharedLoad(Slot slot, int lane, Turns turns) const;
    std::optional<double> WidenByFlare(Slot slot, int lane) const;
    void CalcMajorLeftDelays(Slot slot, TSApproach& approach) const;
    void CalcApproachDelays() const;
    bool SpreadLaneResults(Slot slot, const TSApproach& approach) const;

    // UnsigAnalysis_AllWay.cpp
    void CalcAllWay();

    TCUnsig* node = nullptr;
    DataDirections dirs;
    DataDirections::MajorStreet majorStreet = DataDirections::MajorStreet::EastWest;
    // by slot, lanes from the left
    std::array<IndexedArray<LaneMovements, 1, kMostLanes>, 4> laneChannels{};
    IndexedArray<TSLaneGroup*, 1, 12> movementLGs{};
    IndexedArray<TSApproach*, 13, 16> crosswalks{};
    int medianStorage = 0; // vehicles
    bool b4Lane = false;   // the major street has more than one through lane a direction
    // By the major street's through movements 2 and 5: the share of time in which platoons pass,
    // and their flow
    IndexedArray<double, 2, 5> plat{}, sat_main{};
};
