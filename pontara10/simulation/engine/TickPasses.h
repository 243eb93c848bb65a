#pragma once
#include "SimNetManagerUnit.h"
#include "SimNodestUnit.h"
#include "SimVehicleUnit.h"

// The passes of a tick over all vehicles and all nodes. Vehicles go by id, on which the results
// depend, so each stands in another corner of the network than the one before, and a large network
// is far more than a processor keeps at hand. While one is at work
// (`Run`), a pass therefore asks for what the next ones will read, a pointer at a time: what they
// point at (`Near`), and what those point at (`Far`). Each stage reads only what the one before has
// fetched, or it would wait itself. None of this can change a result.
namespace quillon {

// ---- vehicles ----

struct LiningUpPass {
    static void Near(const TVehicle& v, const TLink& link) {
        link.PrefetchHead();
        link.PrefetchNodeLists();
        Prefetch(v.mNextVeh);
        Prefetch(v.CurNodePath(), sizeof(TNodePathCurve));
        if (v.CurNodePath() && v.Rear() < 0) v.PathSource().PrefetchHead();
        if (const TLink* next = v.mRoute.mLinks[2]; next && v.RouteStepIsApproved(1))
            next->PrefetchHead();
    }
    static void Far(const TVehicle& v, const TLink& link) {
        if (v.mNextVeh) Prefetch(v.mNextVeh->mNextVeh);
        if (v.CurNodePath() && v.Rear() < 0) Prefetch(&v.PathSource().node);
        if (!v.RouteStepIsApproved(1)) return link.mPendingVehList.PrefetchEnd();
        link.mApprovedVehList.PrefetchEnd();
        Prefetch(&link.node);
        if (const TLink* next = v.mRoute.mLinks[2]) Prefetch(next->FirstSortedVeh());
    }
    static void Run(TVehicle& v) {
        v.UpdateGapTimes(1);
        v.AddToDownLaneList();
    }
};

struct DrivingPass {
    static void Near(const TVehicle& v, const TLink& link) {
        link.PrefetchHead();
        Prefetch(v.mRouteNeighborVehs[1][kSameLaneNeighbour]);
        Prefetch(v.CurNodePath(), sizeof(TNodePathCurve));
        Prefetch(v.mRoute.mChangeLaneDistances.Lanes(1).data());
        if (v.CurNodePath() && v.mVehLinkDistance < 0) v.PathSource().PrefetchHead();
        if (const TLink* next = v.mRoute.mLinks[2]; next && v.RouteStepIsApproved(1)) {
            next->PrefetchHead();
            Prefetch(v.mRouteNeighborVehs[2][kSameLaneNeighbour]);
            Prefetch(v.mRoute.NextCurve(), sizeof(TNodePathCurve));
        }
    }
    static void Far(const TVehicle& v, const TLink& link) {
        link.PrefetchDownLaneList(v.mLaneId);
        if (v.CurNodePath() && v.mVehLinkDistance < 0)
            v.PathSource().PrefetchDownLaneList(v.CurNodePath()->mSourceLaneId);
    }
    static void Run(TVehicle& v) { v.Simulate(); }
};

struct MovingPass {
    static void Near(const TVehicle& v, const TLink& link) {
        link.PrefetchHead();
        link.PrefetchRecordIndex(v.RouteDirection(1));
        Prefetch(v.mNextVeh);
        Prefetch(v.mPrevVeh);
    }
    static void Far(const TVehicle& v, const TLink& link) {
        link.PrefetchRecords(
            {.direction = v.RouteDirection(1), .lastLinkId = v.mLastLinkId, .lane = v.mLaneId});
    }
    static void Run(TVehicle& v) { v.MoveToNewPos(); }
};

template <typename Pass> void PassOverVehicles(const SIM_NetworkTerrain& terrain) {
    constexpr int kStage = 3; // vehicles, in whose time memory answers
    const auto vehicle = [&terrain](int id) {
        return id < terrain.mostVehs ? terrain.GetNetworkVehicle(id) : nullptr;
    };
    for (int id = 1; id < terrain.mostVehs; ++id) {
        if (const TVehicle* v = vehicle(id + 3 * kStage)) Prefetch(v, sizeof(TVehicle));
        if (const TVehicle* v = vehicle(id + 2 * kStage); v && v->IsOnLane())
            Pass::Near(*v, *v->mRoute.mLinks[1]);
        if (const TVehicle* v = vehicle(id + kStage); v && v->IsOnLane())
            Pass::Far(*v, *v->mRoute.mLinks[1]);
        if (TVehicle* v = vehicle(id)) Pass::Run(*v);
    }
}

// ---- nodes, which look ahead by their links ----

struct ServingPass {
    static void Near(const TLink& link) {
        link.PrefetchHead();
        link.PrefetchNodeLists();
        Prefetch(&link.mPedestrians.mPedestrianIsReady);
    }
    static void Far(const TLink& link) {
        Prefetch(link.LastSortedVeh());
        Prefetch(&link.road.mLinkPedestrianPhase);
        Prefetch(&link.road.mLinkApproach);
        link.PrefetchDetectors();
        link.mPendingVehList.PrefetchAll();
        link.mApprovedVehList.PrefetchAll();
    }
};

struct ArrivingPass {
    static void Near(const TLink& link) {
        link.PrefetchHead();
        Prefetch(&link.mWaitingTopVehicles, 2 * kCacheLine);
        Prefetch(&link.mVolumes.mVolAddTop);
        Prefetch(&link.mPedestrians, 2 * kCacheLine);
    }
    static void Far(const TLink& link) { Prefetch(&link.road.mLinkPedestrianNumber); }
};

struct ClearingPass {
    static void Near(const TLink& link) {
        link.PrefetchHead();
        link.PrefetchNodeLists();
        Prefetch(&link.mPedestrians, 2 * kCacheLine);
    }
    static void Far(const TLink&) {}
};

template <typename Pass, typename Action>
void PassOverNodes(const SIM_NetworkTerrain& terrain, Action run) {
    constexpr std::size_t kStage = 5;   // links: a little more than a node has
    const auto links = terrain.Links(); // node after node
    std::size_t at = 0;
    for (TNode* node : terrain.Nodes()) {
        for (const std::size_t end = at + node->Links().size();
             at < end && at + 2 * kStage < links.size(); ++at) {
            Pass::Near(*links[at + 2 * kStage]);
            Pass::Far(*links[at + kStage]);
            Prefetch(&links[at + kStage]->node, 2 * kCacheLine);
        }
        run(*node);
    }
}

} // namespace quillon
