// What a link counts of its traffic.
#include "PonNodestUnit.h"
#include "SimLinkUnit.h"
#include "SimSchedulerUnit.h"
#include "SimVehicleUnit.h"
#include "SimVehTypesUnit.h"

namespace quillon {

namespace {

// The volumes that a lane's queue holds up, for the penalties of the reports.
class BlockedVolumes {
public:
    explicit BlockedVolumes(const TLink& link)
        : link(link), road(link.road), firstMain(road.mLeftStorageLanesNum),
          firstRightBay(link.mLinkLanesNumberAtExit - road.mRightStorageLanesNum) {}

    void Fill(int lane, TIntvlStatInfo& record) const {
        if (const int bay = BayLength(lane); bay != 0) {
            record.storeDist = bay;
            record.storeVol = BesideBay(lane);
            return;
        }
        const LinkVolumes& volumes = link.mVolumes;
        const int arriving = volumes.mVolUp[FL_CAR] + volumes.mVolUp[FL_HV] +
                             volumes.mVolAddTop[FL_CAR] + volumes.mVolAddTop[FL_HV];
        record.upstreamVol = MulDiv(arriving, 1, std::max(road.mLinkMainLanesNumber, 1));
        if (const int left = BayLength(lane - 1); left != 0) {
            record.storeDist = left;
            record.storeVol += Demand(0, firstMain);
        }
        // A queue that is measured against a shorter left bay need not reach the right one.
        if (const int right = BayLength(lane + 1);
            right != 0 && (record.storeDist == 0 || record.storeDist > right)) {
            record.storeDist = right;
            record.storeVol += Demand(firstRightBay, link.mLinkLanesNumberAtExit);
        }
    }

private:
    int BayLength(int lane) const {
        return link.HasLane(lane) ? link.Lane(lane).mLaneStorageLength : 0;
    }

    // A full bay blocks the lane beside it, and where that is the only one, all that lies beyond.
    int BesideBay(int bay) const {
        const bool oneMain = road.mLinkMainLanesNumber < 2;
        if (bay < firstMain)
            return Demand(firstMain, oneMain ? link.mLinkLanesNumberAtExit : firstMain + 1);
        return Demand(oneMain ? 0 : firstRightBay - 1, firstRightBay);
    }

    int Demand(int firstLane, int endLane) const {
        int volume = 0;
        for (int lane = firstLane; lane < endLane; ++lane)
            for (int movement = LN_U_TURN; link.HasLane(lane) && movement <= LN_RIGHT_TURN_2;
                 ++movement)
                if (link.Lane(lane).Serves(movement))
                    volume += link.mVolumes.BothFleets(movement) /
                              std::max(road.mDirectionsLanesNumber[movement], 1);
        return volume;
    }

    const TLink& link;
    const ::TLink& road;
    const int firstMain, firstRightBay;
};

int MeanWayThroughNode(const TLane& lane) {
    int sum = 0;
    for (int path = 0; path < lane.mLaneEntryCurvesNumber; ++path)
        sum += lane.mLaneEntryNodePaths[path]->mSourceLaneExitToDestLaneEntry;
    return sum / std::max(lane.mLaneEntryCurvesNumber, 1);
}

} // namespace

void TLink::MakeStatistics() {
    const auto make = [this](std::unique_ptr<TStatInfo>& statistics) {
        statistics = std::make_unique<TStatInfo>();
        mStatistics.push_back(statistics.get());
    };
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
        if (movement != LN_THRU && !app().GetLaneGroup(movement)) continue;
        make(mDirectionsStatInfo[movement]);
        for (StatsByMovement& byTurn : mChangeDirectionsStatInfo) make(byTurn[movement]);
    }
    for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane) make(mLanesStatInfo[lane]);
}

// ---- intervals ----

void TLink::BeginLinkSimulationInterval(int interval, bool bClear) {
    mMovementTicks = 0;
    for (TStatInfo* statistics : mStatistics) {
        if (bClear) statistics->Clear();
        statistics->BeginStatInfoInterval(interval);
        statistics->BeginStatInfoTick(interval);
    }
    for (int direction = LN_U_TURN; direction <= LN_SINK; ++direction)
        mDirectionsStatInfo[CountedMovement(direction)]->Record(interval).inputVol +=
            mVolumes.BothFleets(direction);
    if (road.mOwnerTObject->kind != DrawnKind::Plain) SetLaneReferences(interval);
}

void TLink::SetLaneReferences(int interval) {
    const TCNode* upstream = sim.net.NetNode(app().mAppSourceNodeId);
    const bool blocksNobody = !upstream || !upstream->IsIntersection();
    for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane) {
        TIntvlStatInfo& record = mLanesStatInfo[lane]->Record(interval);
        record.upExternal = blocksNobody;
        record.linkDist = Round(mInputLinkLength);
        record.linkDistPlus = record.linkDist + MeanWayThroughNode(Lane(lane));
        BlockedVolumes(*this).Fill(lane, record);
        record.storeDist = std::min(record.storeDist, record.linkDist);
    }
}

void TLink::EndLinkSimulationInterval(int interval) {
    using CountsByMovement = IndexedArray<VehicleCounts, LN_U_TURN, LN_RIGHT_TURN_2>;
    CountsByMovement byMovement{};
    IndexedArray<CountsByMovement, LN_LEFT_TURN, LN_RIGHT_TURN> byTurnIn{};
    IndexedArray<VehicleCounts, 0, kMaxLanes - 1> byLane{};
    for (const int list : {kWaitingMidLane, kWaitingTopLane, 0})
        for (const TVehicle* vehicle = ListOf(list).FirstSortedVeh(); vehicle;
             vehicle = vehicle->mNextVeh) {
            const int movement = CountedMovement(vehicle->RouteDirection(1));
            for (CountsByMovement* counts : {&byMovement, &byTurnIn[TurnIn(vehicle->mLastLinkId)]})
                ++(list < 0 ? (*counts)[movement].waiting : (*counts)[movement].onLink);
            if (list == 0) ++byLane[vehicle->mLaneId].onLink;
        }

    const bool first = interval == sim.gScheduler.nSeedIntvls();
    const int ticks = std::exchange(mMovementTicks, 0);
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
        if (!mDirectionsStatInfo[movement]) continue;
        const auto end = [&](TStatInfo& statistics, const CountsByMovement& counts) {
            statistics.Record(interval).CountTicksWithoutQueue(ticks);
            statistics.AddCurIntervalStatInfo(interval, first, counts[movement]);
        };
        end(*mDirectionsStatInfo[movement], byMovement);
        for (const int turn : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN})
            end(*mChangeDirectionsStatInfo[turn][movement], byTurnIn[turn]);
    }
    for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane)
        mLanesStatInfo[lane]->AddCurIntervalStatInfo(interval, first, byLane[lane]);
}

// ---- ticks ----

void TLink::FindRecords(int interval) {
    mCountedInterval = interval;
    for (int direction = LN_U_TURN; direction <= LN_RIGHT_TURN_2; ++direction) {
        const int movement = CountedMovement(direction);
        mMovementRecords[direction].all = &mDirectionsStatInfo[movement]->Record(interval);
        for (const int turn : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN})
            mMovementRecords[direction].byTurnIn[turn] =
                &mChangeDirectionsStatInfo[turn][movement]->Record(interval);
    }
    for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane)
        mLaneRecords[lane] = &mLanesStatInfo[lane]->Record(interval);
}

void TLink::AddLinkVehicleStat(int interval, TVehStatInfo& sti, const StatPlace& place) {
    if (interval != mCountedInterval) FindRecords(interval);
    const int table = sim.gVehicleTypes.vehTypes[sti.tickVehType].tableIndex;
    sim.gSimTerrain.gFuelInfoManager.AddFuelEmm(sti, table, sim.net.mIsMetric);
    const MovementRecords& records = mMovementRecords[place.direction];
    const TickMeasures tick(sti, sim.motion);
    records.all->AddVehStatInfo(tick);
    records.byTurnIn[TurnIn(place.lastLinkId)]->AddVehStatInfo(tick);
    if (HasLane(place.lane)) mLaneRecords[place.lane]->AddVehStatInfo(tick);
}

void TLink::AddLaneQueue(int interval, int lane, QueueSample sample) {
    if (interval != mCountedInterval) FindRecords(interval);
    if (HasLane(lane)) mLaneRecords[lane]->AddQueue(sample, sim.motion);
}

// Only lanes have queues; the movements are told of their ticks when the interval ends.
void TLink::EndLinkTick(int interval) {
    if (interval != mCountedInterval) FindRecords(interval);
    ++mMovementTicks;
    for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane) {
        mLaneRecords[lane]->EndTickCounts();
        mLaneRecords[lane]->BeginTickFlags();
    }
}

// ---- files ----

void TLink::WriteStats(std::ostream& file) const {
    for (const TStatInfo* statistics : mStatistics) statistics->WriteStatInfo(file);
}
void TLink::ReadStats(std::istream& file, int run) {
    for (TStatInfo* statistics : mStatistics) statistics->ReadStatInfo(file, run);
}
void TLink::AverageRuns(int runs) {
    for (TStatInfo* statistics : mStatistics) statistics->AverageRuns(runs);
}

} // namespace quillon
