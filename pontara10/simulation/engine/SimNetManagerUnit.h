#pragma once
#include "ISimWindow.h"
#include "PonNetworkTerrain.h"
#include "SimContext.h"
#include "SimFuelUnit.h"
#include <span>

namespace quillon {

class TVehicle;
class VehicleStore;

constexpr int kHiddenVehicles = 4; // among the colour schemes of the map settings

// The simulation's world: the drawn network with the traffic of every node beside it, and all
// vehicles. Nodes, links and vehicles are always visited in the order of their ids: the random
// draws depend on it.
class SIM_NetworkTerrain : public ::SIM_NetworkTerrain {
public:
    SIM_NetworkTerrain(TSNetwork& network, TScheduler& scheduler, ISimWindow& window);
    ~SIM_NetworkTerrain() override;

    // Nodes and links; null for what there isn't
    TNode* Node(int id) const {
        return id >= 1 && id <= kMaxNodeId ? mNodeTraffic[id].get() : nullptr;
    }
    TLink* Link(int node, int approach) const;
    std::span<TNode* const> Nodes() const { return mNodesInOrder; }
    std::span<TSignalized* const> Signals() const { return mSignalsInOrder; }
    std::span<TLink* const> Links() const { return mLinksInOrder; }

    void MakeTerrainFromNetwork(bool bErrChk); // all nodes anew, without vehicles
    void UpdateNetwork();   // the stored network was read anew, and its streets are the same
    void InitSignalHeads(); // connects the controllers outside the program
    void ClearTerrain(int32_t time);
    void UpdateNodesToNetworkTime();
    void IncreaseNetworkTime(int32_t ticks) { SetNetworkTime(NetworkTime() + ticks); }
    void SetInvalid() { bValid = false; } // the interval that is beginning can't be simulated

    // Vehicles. One stays where it is until it is freed; its id is its slot, which a later one may
    // get.
    // null for an empty slot
    TVehicle* GetNetworkVehicle(int id) const { return mNetworkVehArray[id]; }
    TVehicle* addVehicle();          // a blank one in the first empty slot, if any
    TVehicle& VehicleInSlot(int id); // a blank one when the slot is empty
    void FreeVehicle(int id);
    void ClearVehs();
    void RebuildLinkVehicleLists();
    template <typename Action> void ForEachVehicle(Action action) const {
        for (int slot = 0; slot < mostVehs - 1; ++slot)
            if (TVehicle* vehicle = mNetworkVehArray.items[static_cast<std::size_t>(slot)])
                action(*vehicle);
    }

    // Statistics of all nodes
    void WriteStats(std::ostream& file) const;
    void ReadStats(std::istream& file, int run);
    void WriteStatsTail(std::ostream& file) const; // what has no place among the others
    void ReadStatsTail(std::istream& file, int run);
    void WriteLinkInfos(std::ostream& file) const;
    void averageRuns(int runs);
    void DrawStatics(SIM_Scene& scene, eMapDisplay display, bool bPrint, int ivDisplay);

    struct Hit {
        eObType obType = otNone;
        int id = 0;
    };
    Hit ObjectHitTest(const PointInfo& point, int interplt) const; // vehicles before signals

    const std::unique_ptr<TVehicleTypes> gVehicleTypes;
    TFuelInfoManager gFuelInfoManager;
    SimContext context;

    int32_t mCurSimulationInterval = 0; // after the last one, their number
    bool bRecording = false;            // this interval's statistics are counted
    bool bValid = true;
    // the links' lists agree with the vehicles, which they don't during playback
    bool bValidLinks = true;
    int32_t mostVehs = 1; // beyond the highest slot that was ever used

protected:
    void GatherMemory() const; // of a large network, into large pages

private:
    void MakeTraffic();
    void UpdateTraffic();
    void LoadFuelTables();

    IndexedArray<std::unique_ptr<TNode>, 1, kMaxNodeId> mNodeTraffic;
    std::vector<TNode*> mNodesInOrder;
    std::vector<TSignalized*> mSignalsInOrder;
    std::vector<TLink*> mLinksInOrder;
    const std::unique_ptr<VehicleStore> mVehicleStore;
    IndexedArray<TVehicle*, 1, kMaxVehicles> mNetworkVehArray{};
    int32_t mFirstEmptySlot = 1; // or a slot before it
};

} // namespace quillon
