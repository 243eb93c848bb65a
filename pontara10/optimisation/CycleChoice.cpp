#include "CycleChoice.h"
#include "ActivityLog.h"
#include "FreeSignals.h"
#include "NeighbourCycles.h"
#include "SavedTimings.h"

namespace {

TCNode* NextIntersection(const TCNode& node, int approach) {
    int entry = 0;
    return node.GetNodeNet().NetNode(node.FindNextIntersection(approach, entry, false));
}

class ZoneJoining {
public:
    ZoneJoining(TSNetwork& network, const CycleCandidates& tried)
        : net(network), candidates(tried), all(SignalsOf(net)) {
        const TCicleOptimizationMOEInfo& first = *candidates.front().moe;
        for (int index = 0; index < first.mCicleOptimizeZonesNumber; ++index) {
            TZoneInfo& zone = zones.emplace_back(first.GetZoneMOEInfo(index)->mMOEZoneName, index);
            zone.mBestDelayScore = std::numeric_limits<double>::infinity();
            Improve(zone, [&](const TCicleOptimizationMOEInfo& moe) {
                return moe.GetZoneMOEInfo(index)->MOEDelayScore();
            });
        }
    }

    ZoneChoices Run(const std::string& scope) {
        net.CalcNatCycs(0);
        for (TZoneInfo& zone : zones) FindNeighborZones(zone);
        while (Descend(scope)) {}
        ZoneChoices choices;
        for (const TZoneInfo& zone : zones) choices.push_back(zone.mBestOptimizeIteration);
        return choices;
    }

private:
    // Takes the first candidate with the lowest score below the zone's best; false when there is
    // none.
    template <typename Score> bool Improve(TZoneInfo& zone, Score scoreOf) const {
        const double before = zone.mBestDelayScore;
        for (size_t i = 0; i < candidates.size(); ++i)
            if (const double score = scoreOf(*candidates[i].moe); score < zone.mBestDelayScore) {
                zone.mBestDelayScore = score;
                zone.mBestOptimizeIteration = static_cast<int>(i);
            }
        return zone.mBestDelayScore < before;
    }

    void FindNeighborZones(TZoneInfo& zone) {
        for (const TSSignal* signal : all) {
            if (signal->NodeZoneName() != zone.mZoneName) continue;
            ForEachApproach(*signal, [&](const TSApproach& link) {
                const TCNode* next = NextIntersection(*signal, link.mApproachId);
                const int other =
                    next ? candidates.front().moe->OptimizeZoneIdByName(next->NodeZoneName()) : -1;
                if (other < 0 || other == zone.mZoneInfoIndex) return;
                net.UpdateApproachCoordFactor(signal->mNodeId, link.mApproachId,
                                              {SIM_USE_THIS_NODE, SIM_USE_NEXT_NODE});
                TIntegerValuesList& factors = zone.mNeighborZonesCoordFactorList;
                int place = zone.mNeighborZonesOptimizeIdList.IntegerValueListIndex(other);
                if (place < 0) {
                    place = zone.mNeighborZonesOptimizeIdList.AddIntegerValueToList(other);
                    factors.AddIntegerValueToList(0);
                }
                factors.SetListIntegerValue(place, factors[place] + link.mApproachCoordFactor);
            });
        }
    }

    // From the strongest tie to the weakest; true when any zones were joined.
    bool Descend(const std::string& scope) {
        const auto inScope = [&](const TZoneInfo& zone) {
            return TCNetwork::ZoneInList(zone.mZoneName, scope);
        };
        bool joined = false;
        for (int above = INT32_MAX;;) {
            int level = 0;
            for (const TZoneInfo& zone : zones)
                if (inScope(zone))
                    level = std::max(level, zone.ZoneInfoBestNeighborCoordFactor(above));
            if (level == 0) return joined;
            for (TZoneInfo& zone : zones)
                if (inScope(zone)) joined |= TryJoinNeighborZones(zone, level);
            above = level;
        }
    }

    bool TryJoinNeighborZones(const TZoneInfo& zone, int level) {
        bool joined = false;
        for (int i = zone.mNeighborZonesOptimizeIdList.Len() - 1; i >= 0; --i) {
            const TZoneInfo& neighbour = At(zone.mNeighborZonesOptimizeIdList[i]);
            if (zone.mNeighborZonesCoordFactorList[i] != level ||
                zone.mConnectedZonesIdsList.IntegerValueListIndex(neighbour.mZoneInfoIndex) >= 0)
                continue;
            TZoneInfo both = Together(zone, neighbour);
            if (!Improve(both, [&](const TCicleOptimizationMOEInfo& moe) {
                    return ZoneDelayScore(moe, both.mZoneName);
                }))
                continue;
            JoinZones(both);
            joined = true;
        }
        return joined;
    }

    // Two zones with all that they are joined to: named by the list of these, and scored as they
    // are apart.
    TZoneInfo Together(const TZoneInfo& one, const TZoneInfo& other) {
        TZoneInfo both(one.mZoneName, one.mZoneInfoIndex);
        for (const TZoneInfo* part : {&one, &other}) {
            both.mBestDelayScore += part->mBestDelayScore;
            both.mConnectedZonesIdsList.AddIfNew(part->mZoneInfoIndex);
            for (const int connected : part->mConnectedZonesIdsList)
                both.mConnectedZonesIdsList.AddIfNew(connected);
        }
        for (const int member : both.mConnectedZonesIdsList)
            both.mZoneName += "," + At(member).mZoneName;
        return both;
    }

    void JoinZones(const TZoneInfo& both) {
        for (const int member : both.mConnectedZonesIdsList) {
            At(member).mConnectedZonesIdsList = both.mConnectedZonesIdsList;
            At(member).mBestDelayScore = both.mBestDelayScore;
            At(member).mBestOptimizeIteration = both.mBestOptimizeIteration;
        }
    }

    // Platoons from outside the scope don't count: those signals may get another cycle.
    double ZoneDelayScore(const TCicleOptimizationMOEInfo& moe, const std::string& scope) const {
        double score = 0;
        for (const TSSignal* signal : all) {
            const TMOEIntPIStore* store = moe.intPIs[signal->mNodeId].get();
            if (!store || !TCNetwork::ZoneInList(signal->NodeZoneName(), scope)) continue;
            ForEachApproach(*signal, [&](const TSApproach& link) {
                const TCNode* next = NextIntersection(*signal, link.mApproachId);
                const bool disconnected =
                    next && !TCNetwork::ZoneInList(next->NodeZoneName(), scope);
                score += store->perfIndexs[link.mApproachId][disconnected ? 1 : 0];
            });
        }
        return score;
    }

    TZoneInfo& At(int index) { return zones[static_cast<size_t>(index)]; }

    TSNetwork& net;
    const CycleCandidates& candidates;
    const std::vector<TSSignal*> all;
    std::vector<TZoneInfo> zones;
};

} // namespace

ZoneChoices findCycle2(TSNetwork& net, const CycleCandidates& optimize_infos,
                       const std::string& zones_scope) {
    return ZoneJoining(net, optimize_infos).Run(zones_scope);
}

void UpdatePlans(TSNetwork& net, const ZoneChoices& bestCycs, const CycleCandidates& candidates,
                 const std::string& curZone) {
    NetTrans trans(net);
    const FreeSignals free(net);
    bool lockedAtOtherCycle = false;
    for (size_t z = 0; z < bestCycs.size(); ++z) {
        const CycleCandidate& chosen = candidates.at(static_cast<size_t>(bestCycs[z]));
        const TZoneMOEInfo& zone = *chosen.moe->GetZoneMOEInfo(static_cast<int>(z));
        RestoreZoneTimePlans(net, zone.mMOEZoneName, *chosen.plans);
        lockedAtOtherCycle |= zone.numOtherLocked > 0;
    }
    for (TSTimePlan* plan : PlansOf(net))
        if (net.NodeInZone(FirstNodeOf(*plan), curZone) && !plan->mTimePlanIsLocked &&
            CyclesAround(*plan) != NeighbourCycles::Fitting)
            free.Free(*plan);
    if (lockedAtOtherCycle) {
        AddToActivityLog("Warning", "One or more timing plans are locked.");
        AddToActivityLog("Warning", "These timings are not set to Optimized Cycle.");
    }
    trans.end();
}

TZoneMOEInfo CombinedMeasures(const CycleCandidates& candidates, const ZoneChoices& choices) {
    TZoneMOEInfo sum;
    for (size_t z = 0; z < choices.size(); ++z) {
        const TZoneMOEInfo& zone = *candidates.at(static_cast<size_t>(choices[z]))
                                        .moe->GetZoneMOEInfo(static_cast<int>(z));
        if (z == 0) sum.mMOECycleLength = zone.mMOECycleLength;
        sum.AddZ(zone);
    }
    return sum;
}
