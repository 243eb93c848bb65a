// Approaches: which lane group carries which volume, and where the volumes come from.
#include "PonApproachIds.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"
#include "SharedLanes.h"
#include <algorithm>

namespace {

// A volume as its 16-bit field holds it; far beyond what a lane group can carry it stays at the
// limit.
int16_t StoredVolume(int volume) {
    return static_cast<int16_t>(std::clamp<int>(volume, std::numeric_limits<int16_t>::min(),
                                                std::numeric_limits<int16_t>::max()));
}

} // namespace

void TSApproach::calcAdjustedFlow() {
    constexpr int kMostVolume = 24000;
    ForEachLaneGroup(*this, [](TSLaneGroup& group) {
        const int future = GetTIAFutureVolume(&group), peak = group.GetPeakHourFactor();
        const double adjusted =
            peak > 0 ? static_cast<double>(group.growthFactor) * future / peak : future;
        Assert(adjusted >= 0 && adjusted <= kMostVolume, "lane group vol error");
        group.mPHFAdjustedVol = StoredVolume(Round(adjusted));
        group.mLGTotalVolume = GetTIAAdjustedFlow(group);
        group.mAssignedSharedVolumes = {};
        group.mAssignedSharedVolumes[group.mLaneGroupDirection] =
            StoredVolume(group.mLGTotalVolume);
        group.UpdateLaneUtilFactor();
    });
}

DirectionEnum TSApproach::GetShareMainDirection(int lane_group_dir) const {
    const int prime = MovementWithSharedLanes(*this);
    const bool isLeft = lane_group_dir <= LN_THRU;
    int nearest = prime;
    if (isLeft ? prime >= lane_group_dir : prime <= lane_group_dir)
        for (int m = prime; m != lane_group_dir; m += isLeft ? -1 : 1)
            if (const TSLaneGroup* group = GetLG(m); group && group->mLaneGroupLanesNumber > 0)
                nearest = m;
    return static_cast<DirectionEnum>(nearest);
}

namespace {

// Spreads the movements of an approach over its lane groups. A movement without lanes uses those of
// its neighbour; one that shares lanes takes as much of them as evens out the lanes, counted in
// through vehicles.
class VolumeAssignment {
public:
    explicit VolumeAssignment(TSApproach& a_approach) : approach(a_approach) {
        ForEachLaneGroup(approach, [&](TSLaneGroup& group) {
            Movement& m = movements[group.mLaneGroupDirection];
            m.group = &group;
            m.volume = GetTIAAdjustedFlow(group);
            m.lanes = group.mLaneGroupLanesNumber;
            m.equivalent = Equivalent(group);
            m.main = approach.GetShareMainDirection(group.mLaneGroupDirection);
        });
    }

    void Assign() {
        int balancing = 0;
        for (int m = 1; m <= 6; ++m)
            if (movements[m].group) balancing += Begin(m);
        for (int round = 1; round < 2 * balancing; ++round)
            for (int m = 1; m <= 6; ++m)
                if (movements[m].balanced) Balance(m);
        for (int g = 1; g <= 6; ++g) {
            TSLaneGroup* group = movements[g].group;
            if (!group) continue;
            int total = 0;
            for (int m = 1; m <= 6; ++m) {
                group->mAssignedSharedVolumes[m] = StoredVolume(carried[g][m]);
                total += carried[g][m];
            }
            group->mLGTotalVolume = total;
        }
    }

private:
    struct Movement {
        TSLaneGroup* group = nullptr;
        int volume = 0, lanes = 1;
        double equivalent = 1; // through vehicles for each vehicle
        int main = LN_THRU;    // whose lanes it shares
        bool balanced = false;
    };

    static double Equivalent(const TSLaneGroup& group) {
        if (group.mLaneGroupDirection == LN_THRU) return 1;
        if (group.mLaneGroupDirection > LN_THRU) return 1 / 0.85;
        if (!group.IsPermMovement()) return 1.05;
        return group.IsProtMovement() ? DivChk(2, 0.95 + group.estLeftFactor)
                                      : DivChk(1, group.estLeftFactor);
    }

    // Splits a movement between the main lanes and its own.
    void Split(int m, int intoMain) {
        carried[m][m] = movements[m].volume - intoMain;
        carried[movements[m].main][m] = intoMain;
    }

    bool Begin(int m) {
        Movement& movement = movements[m];
        const SIM_Overridable share = movement.group->FPercShared;
        if (movement.lanes <= 0) {
            carried[movement.main][m] = movement.volume;
        } else if (!approach.LaneGroupIsSharedWithMain(m) || movement.main == m) {
            carried[m][m] = movement.volume;
        } else if (IsOverridden(share)) {
            Split(m, MulDiv(movement.volume, std::min(OverridableValue(share), 100), 100));
        } else {
            carried[m][m] = movement.volume;
            movement.balanced = true;
        }
        return movement.balanced;
    }

    double OthersIn(int g, int m) const {
        double sum = 0;
        for (int n = 1; n <= 6; ++n)
            if (n != m) sum += carried[g][n] * movements[n].equivalent;
        return sum;
    }

    void Balance(int m) {
        Movement& movement = movements[m];
        const int mainLanes = movements[movement.main].lanes;
        const double own = movement.volume * movement.equivalent, ownOthers = OthersIn(m, m),
                     mainOthers = OthersIn(movement.main, m);
        const double even =
            mainLanes * (own + ownOthers + mainOthers) / std::max(movement.lanes + mainLanes, 1) -
            mainOthers;
        const double oneLane = (own + ownOthers) / std::max(movement.lanes + 1, 1);
        const double shared = std::clamp(std::min(even, oneLane) / movement.equivalent,
                                         0.1 * movement.volume, 0.9 * movement.volume);
        const int percent = Round(100 * shared / std::max(movement.volume, 1));
        movement.group->FPercShared = OverridableRaw(percent);
        Split(m, MulDiv(movement.volume, percent, 100));
    }

    TSApproach& approach;
    IndexedArray<Movement, 1, 6> movements{};
    IndexedArray<IndexedArray<int, 1, 6>, 1, 6> carried{}; // [lane group][movement]
};

} // namespace

void TSApproach::AssignLGVol() {
    VolumeAssignment(*this).Assign();
}

// ---- origins and destinations ----

namespace {

constexpr int kMidBlock = kPedApproach; // traffic that begins along the link

// The volumes of a link from where they come to where they go, balanced until both sides are met.
class LinkVolumes {
public:
    void AddDestination(int volume, IndexedArray<int16_t, 1, 9>& weights,
                        IndexedArray<int16_t, 1, 9>& volumes) {
        destinations.push_back({volume, &weights, &volumes});
    }

    void Distribute(int total) {
        for (Destination& to : destinations)
            for (int i = 1; i <= 9; ++i)
                (*to.volumes)[i] = StoredVolume(
                    MulDiv(MulChk((*to.weights)[i], to.volume), origins[i], MulChk(total, 100)));
    }

    void Balance() {
        constexpr int kRounds = 5;
        for (int round = 0; round < kRounds; ++round)
            if (!MeetDestinations() || !MeetOrigins()) return;
    }

    IndexedArray<int, 1, 9> origins{};

private:
    struct Destination {
        int volume;
        IndexedArray<int16_t, 1, 9>*weights, *volumes;
    };
    static constexpr int kCloseEnough = 3;

    // Both answer whether anything was off.
    bool MeetDestinations() {
        bool off = false;
        for (Destination& to : destinations) {
            int sum = 0;
            for (const int volume : *to.volumes) sum += volume;
            if (to.volume == 0 || std::abs(to.volume - sum) < kCloseEnough) continue;
            off = true;
            for (int16_t& volume : *to.volumes)
                volume = StoredVolume(MulDiv(volume, to.volume, sum == 0 ? 1 : sum));
        }
        return off;
    }
    bool MeetOrigins() {
        bool off = false;
        for (int i = 1; i <= 9; ++i) {
            int sum = 0;
            for (const Destination& to : destinations) sum += (*to.volumes)[i];
            if (origins[i] == 0 || std::abs(origins[i] - sum) < kCloseEnough) continue;
            off = true;
            for (Destination& to : destinations) {
                int16_t& volume = (*to.volumes)[i];
                volume = StoredVolume(MulDiv(volume, origins[i], sum == 0 ? 1 : sum));
            }
        }
        return off;
    }

    std::vector<Destination> destinations;
};

} // namespace

void TSApproach::CalcODVolFlows(bool bForce) {
    int entry = 0;
    const TCNode* upstream =
        GetApproachNet().NetNode(Node().FindNextIntersection(mApproachId, entry, true));
    if (!upstream) return;
    const auto isWeighted = [](const IndexedArray<int16_t, 1, 9>& weights) {
        return std::ranges::any_of(weights, [](int weight) { return weight != 100; });
    };
    bLinkWeights = upstream->IsIntersection() && isWeighted(sinkWtFact);
    int leaving = 0;
    ForEachLaneGroup(*this, [&](const TSLaneGroup& group) {
        leaving += group.mPHFAdjustedVol;
        if (upstream->IsIntersection() && isWeighted(group.wtFact)) bLinkWeights = true;
    });
    if (!bLinkWeights && !bForce) return;

    LinkVolumes link;
    int entering = 0;
    ForEachApproach(*upstream, [&](const TSApproach& origin) {
        const int movement =
            origin.mAppSourceNodeId > 0 ? origin.FindDirectionToApproach(entry) : 0;
        const TCLaneGroup* group = origin.GetLaneGroup(movement);
        entering += link.origins[origin.mApproachId] = group ? group->mPHFAdjustedVol : 0;
    });
    const int midBlock = link.origins[kMidBlock] =
        std::max(leaving - entering, MulDiv(leaving, PercMidBlock, 100));
    const int total = midBlock + entering == 0 ? 1 : midBlock + entering;
    ForEachLaneGroup(*this, [&](TSLaneGroup& group) {
        link.AddDestination(group.mPHFAdjustedVol, group.wtFact, group.fromVol);
    });
    link.AddDestination(total - leaving, sinkWtFact, SinkFromVol);
    link.Distribute(total);
    if (bLinkWeights) link.Balance();
}
