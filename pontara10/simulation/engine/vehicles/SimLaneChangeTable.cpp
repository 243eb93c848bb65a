#include "SimLaneChangeTable.h"
#include "SimLinkUnit.h"
#include "SimVehTypesUnit.h"

namespace quillon {

// Fills one step, when all later ones are complete.
class LaneChangeTable::Builder {
public:
    Builder(LaneChangeTable& table, int routeStep, const TLink& stepLink,
            const TDriverTypeInfo& driverType, const MotionConstants& constants)
        : step(table.mSteps[routeStep]), lanes(table.mLanes.data() + step.start), count(step.lanes),
          link(stepLink), driver(driverType), motion(constants) {}

    void SetBaseLaneChangeDistances(DirectionEnum direction) {
        const Change change = ChangeOf(CHANGE_LANE_TRY_DIST, CHANGE_LANE_MAND_DIST);
        for (int lane = 0; lane < count; ++lane)
            if (!link.Lane(lane).Serves(direction)) SetLaneChangeDistances(lane, change);
    }

    // Of several lanes that make the turn, those are left in good time that lead to a wrong lane of
    // a short link.
    void LookBeyondNode(DirectionEnum direction, const TLink* next,
                        std::span<const LaneChangeDistances> nextLanes) {
        const int left = RouteLane(0, 1), right = RouteLane(count - 1, -1);
        if (next && left < right)
            for (int lane = left; lane <= right; ++lane)
                PropagateLaneChangeDistances(lane, direction, *next, nextLanes);
        ClearBestRouteLane(left, right);
    }

    // Every further lane to cross needs more room; a bay can't be entered before it begins.
    void AdjustLaneChangeDistances() {
        const auto kept = [](const LaneChangeDistances& lane) { return lane.third == 0; };
        const int firstKept = FirstLane(0, 1, kept, 0),
                  lastKept = FirstLane(count - 1, -1, kept, 0);
        if (firstKept >= 2 || lastKept + 2 < count) {
            const Change change = ChangeOf(CHANGE_LANE_TRY_DIST_2, CHANGE_LANE_MAND_DIST_2);
            const auto addChange = [&](int lane, int towards) {
                if (lanes[towards].third >= lanes[lane].third)
                    SetLaneChangeDistances(
                        lane, {change.positioning, change.mandatory + lanes[towards].third});
            };
            for (int lane = firstKept - 2; lane >= 0; --lane) addChange(lane, lane + 1);
            for (int lane = lastKept + 2; lane < count; ++lane) addChange(lane, lane - 1);
        }
        if (const int bays = link.road.mLeftStorageLanesNum; bays > 0 && bays < count)
            FitToBay({0, bays, 0, 1});
        if (const int bays = link.road.mRightStorageLanesNum; bays > 0 && bays < count)
            FitToBay({count - 1, count - 1 - bays, count - bays, -1});
    }

    void FindLaneRanges() {
        const double length = link.mInputLinkLength;
        const auto positioned = [=](const LaneChangeDistances& lane) {
            return lane.first < std::max(length, 1.0);
        };
        const auto reachable = [&](const LaneChangeDistances& lane) {
            return lane.third <= 0 || lane.third < length - motion.MIN_LC_DIST;
        };
        const auto withoutBays = [&](int lane) {
            return std::min(std::max(lane, link.road.mLeftStorageLanesNum),
                            count - link.road.mRightStorageLanesNum - 1);
        };
        const int last = count - 1;
        step.leftRoute = static_cast<int8_t>(RouteLane(0, 1));
        step.rightRoute = static_cast<int8_t>(RouteLane(last, -1));
        step.leftPosition = static_cast<int8_t>(FirstLane(0, 1, positioned, 0));
        step.rightPosition = static_cast<int8_t>(FirstLane(last, -1, positioned, last));
        step.leftReachable = static_cast<int8_t>(withoutBays(FirstLane(0, 1, reachable, 0)));
        step.rightReachable =
            static_cast<int8_t>(withoutBays(FirstLane(last, -1, reachable, last)));
    }

private:
    struct Change {
        int positioning, mandatory;
    };
    struct Bay {
        int outerLane, mainLane; // the one of full length beside it
        int measuredLane;        // whose storage counts for the lanes of full length
        int inwards;
    };

    Change ChangeOf(SIM_ChangeLaneDistanceType positioning,
                    SIM_ChangeLaneDistanceType mandatory) const {
        // A lane whose third distance is 0 or 1 would pass for one that makes the turn.
        constexpr int least = 2, farthest = 32767;
        const auto scaled = [&](SIM_ChangeLaneDistanceType kind, int factor) {
            return MulDiv(std::clamp(link.app().GetLaneChangeDist(kind), 0, farthest), factor, 10);
        };
        return {scaled(positioning, driver.PositFactor),
                std::max(scaled(mandatory, driver.MandFactor), least)};
    }

    void SetLaneChangeDistances(int lane, Change change) {
        lanes[lane] = {change.positioning + change.mandatory,
                       change.mandatory + change.positioning / 3, change.mandatory};
    }

    template <typename Test> int FirstLane(int from, int towards, Test test, int otherwise) const {
        for (int lane = from; lane >= 0 && lane < count; lane += towards)
            if (test(lanes[lane])) return lane;
        return otherwise;
    }

    int RouteLane(int from, int towards) const {
        int best = from;
        for (int lane = from; lane >= 0 && lane < count; lane += towards) {
            if (lanes[lane].third <= 1) return lane;
            if (lanes[lane].third <= lanes[best].third) best = lane;
        }
        return best;
    }

    void PropagateLaneChangeDistances(int lane, DirectionEnum direction, const TLink& next,
                                      std::span<const LaneChangeDistances> nextLanes) {
        const int from = link.Lane(lane).mMinDestLaneId[direction],
                  to = link.Lane(lane).mMaxDestLaneId[direction];
        if (from < 0 || from > to || to >= std::ssize(nextLanes)) return;
        const int margin = motion.LANE_CHANGE_DIST_STEP;
        int length = Round(next.mInputLinkLength);
        if (length < 2 * margin) length = 0;

        LaneChangeDistances least{INT32_MAX, INT32_MAX, INT32_MAX};
        for (const LaneChangeDistances& there :
             nextLanes.subspan(size_t(from), size_t(to - from + 1))) {
            const int third = std::max(there.third - length, 0);
            least.third = std::min(least.third, third);
            least.second = std::min(
                least.second, std::max(there.second - length, third > 0 ? third + margin : 0));
            least.first = std::min(
                least.first, std::max(there.first - length, third > 0 ? third + 2 * margin : 0));
        }
        LaneChangeDistances& here = lanes[lane];
        here = {std::max(here.first, least.first), std::max(here.second, least.second),
                std::max(here.third, least.third)};
    }

    void ClearBestRouteLane(int left, int right) {
        int best = left;
        for (int lane = left + 1; lane <= right; ++lane)
            if (std::pair(lanes[lane].third, lanes[lane].first) <
                std::pair(lanes[best].third, lanes[best].first))
                best = lane;
        lanes[best] = {};
    }

    void FitToBay(const Bay& bay) {
        bool wanted = false;
        for (int lane = bay.outerLane; lane != bay.mainLane; lane += bay.inwards)
            wanted |= lanes[lane].third == 0;
        if (!wanted || lanes[bay.mainLane].third <= 0) return;

        const TLane& outer = link.Lane(bay.outerLane);
        const int usable = std::max(outer.mLaneStorageLength - outer.mTaper, 0);
        for (int lane = bay.outerLane; lane != bay.mainLane + bay.inwards; lane += bay.inwards)
            if (lanes[lane].third > usable)
                lanes[lane].third = std::max(usable, motion.MIN_LC_DIST);

        const int excess =
            lanes[bay.mainLane].third - link.Lane(bay.measuredLane).mLaneStorageLength;
        if (excess <= 0) return;
        for (int lane = bay.mainLane; lane >= 0 && lane < count; lane += bay.inwards)
            if (LaneChangeDistances& own = lanes[lane]; own.third > excess)
                own = {own.first - excess, own.second - excess, own.third - excess};
    }

    Step& step;
    LaneChangeDistances* const lanes;
    const int count;
    const TLink& link;
    const TDriverTypeInfo& driver;
    const MotionConstants& motion;
};

void LaneChangeTable::BuildLaneChangeDistances(const ByRouteStep<TLink*>& links,
                                               const ByRouteStep<DirectionEnum>& directions,
                                               const TDriverTypeInfo& driver,
                                               const MotionConstants& motion) {
    mSteps = {};
    int steps = 0;
    uint16_t total = 0;
    while (steps < kRouteSteps && links[steps + 1]) {
        ++steps;
        mSteps[steps] = {.start = total,
                         .lanes = static_cast<uint8_t>(links[steps]->mLinkLanesNumberAtExit)};
        total += mSteps[steps].lanes;
    }
    mLanes.assign(total, {});

    for (int step = steps; step >= 1; --step) {
        if (mSteps[step].lanes == 0) continue;
        Builder builder(*this, step, *links[step], driver, motion);
        if (IsTurn(directions[step])) {
            builder.SetBaseLaneChangeDistances(directions[step]);
            if (step < kRouteSteps)
                builder.LookBeyondNode(directions[step], links[step + 1], Lanes(step + 1));
            builder.AdjustLaneChangeDistances();
        }
        builder.FindLaneRanges();
    }
}

int LaneChangeTable::MandatoryLaneDecision(int lane, int remaining) const {
    const LaneChangeDistances own = At(1, lane);
    if (remaining >= own.second) return 0;
    const LaneChangeDistances left = At(1, lane - 1), right = At(1, lane + 1);
    const bool hasLeft = lane > 0, hasRight = lane + 1 < mSteps[1].lanes;
    if (own.third == 0) {
        if (hasLeft && left.third == 0 && left.second < own.second)
            return hasRight && right.second < left.second ? 1 : -1;
        return hasRight && right.third == 0 && right.second < own.second ? 1 : 0;
    }
    if (hasLeft && own.third >= left.third) return hasRight && right.third < left.third ? 1 : -1;
    return hasRight && own.third >= right.third ? 1 : 0;
}

} // namespace quillon
