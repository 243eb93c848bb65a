// Vehicles on a link's detectors call the phases of an actuated signal. Positions are measured
// upstream from the lane's end.
#include "SimActuateUnit.h"
#include "SimLinkUnit.h"
#include "SimVehicleUnit.h"
#include "SimVehTypesUnit.h"

namespace quillon {

constexpr int kSignalisedChannel = 4; // of an approach's right channel types

class LaneDetection {
public:
    LaneDetection(const TLink& link, int lane, TActuatedController& controller)
        : link(link), lane(lane), detectors(link.Traffic(lane).detectors), controller(controller) {}

    void Scan() {
        if (detectors.mDetectorsNumber == 0 || controller.CallsPlaced(detectors)) return;
        ScanNode();
        if (link.mBuiltOutgoingRTIsland && link.app().mRightChannelType == kSignalisedChannel &&
            link.road.LaneIsPorkchop(lane))
            ScanIsland();
        ScanLane();
    }

private:
    int UpstreamEdge(int detector) const {
        return detectors.mDetectors[detector].mDetectorPosition +
               detectors.mDetectors[detector].mDetectorSize;
    }
    bool IsBeforeFirstDetector(double rear) const {
        return detectors.mDetectors[0].mDetectorPosition <= rear;
    }

    // A vehicle whose front has passed the stop bar
    void ScanNode() {
        const DownLaneVehicles::Vehicle vehicle = link.GetDownLaneList(lane, 0);
        if (vehicle.id != -1 && !vehicle.onIsland &&
            IsBeforeFirstDetector(link.DistanceToPathCurveEntry(lane, false, vehicle.position)))
            controller.PlaceDetectorCall(detectors, 0);
    }

    // Those who wait on the island's way are on the next link already.
    void ScanIsland() {
        const TLink* next = link.NextLinkByDirection(link.app().FindRightestDirection());
        for (const TVehicle* vehicle = next ? next->FirstSortedVeh() : nullptr; vehicle;
             vehicle = vehicle->mNextVeh) {
            if (vehicle->OnRTIPathLane()) {
                const double rear =
                    vehicle->CurNodePath()->mRTLaneStopFromLaneEntry - vehicle->Rear();
                if (rear > 0 && IsBeforeFirstDetector(rear))
                    controller.PlaceDetectorCall(detectors, 0);
            }
            if (vehicle->mVehLinkDistance > next->mUpNodeToRTIDist) return;
        }
    }

    void ScanLane() {
        const int reach = UpstreamEdge(detectors.mDetectorsNumber - 1);
        for (const TVehicle* vehicle = link.LastSortedVeh(); vehicle; vehicle = vehicle->mPrevVeh) {
            const double front =
                link.DistanceToPathCurveEntry(lane, false, vehicle->mVehLinkDistance);
            if (front > reach) return;
            if (vehicle->mLaneId != lane &&
                !(vehicle->mLaneId == lane - 1 && vehicle->mVehLaneOffset > 0))
                continue;
            // where it was a tick ago
            const double rear = front + vehicle->mVehLength + Round(vehicle->mVehSpeed / 10);
            for (int detector = 0; detector < detectors.mDetectorsNumber; ++detector)
                if (UpstreamEdge(detector) >= front &&
                    detectors.mDetectors[detector].mDetectorPosition <= rear &&
                    controller.PlaceDetectorCall(detectors, detector))
                    break;
        }
    }

    const TLink& link;
    const int lane;
    const LaneDetectInfo& detectors;
    TActuatedController& controller;
};

// Whoever waits first in such a lane has driven off all detectors that call.
static bool CallsOnlyFromAfar(const LaneDetectInfo& lane, int shortestVehicle) {
    bool calls = false;
    for (int detector = 0; detector < lane.mDetectorsNumber; ++detector) {
        const DetectorRecord& one = lane.mDetectors[detector];
        if (!(one.mDetectorType & kPlacesCalls)) continue;
        if (one.mDetectorPosition <= shortestVehicle) return false;
        calls = true;
    }
    return calls;
}

void TLink::TakeDetectors() {
    const int shortestVehicle = sim.gVehicleTypes.MIN_VEH_LENGTH10;
    mPhasesCalledFromAfar = 0;
    double begin = std::numeric_limits<float>::max();
    for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane) {
        const LaneDetectInfo& info = mLaneTraffic[static_cast<std::size_t>(lane)].detectors =
            Lane(lane).mLDI;
        for (int detector = 0; detector < info.mDetectorsNumber; ++detector) {
            const int upstreamEdge = info.mDetectors[detector].mDetectorPosition +
                                     info.mDetectors[detector].mDetectorSize;
            begin = std::min(begin, DistanceToPathCurveEntry(lane, false, upstreamEdge + 1));
        }
        for (const int phase : info.mDetectorExtendPhases.ids)
            if (ByPhase<bool>::Holds(phase) && CallsOnlyFromAfar(info, shortestVehicle))
                mPhasesCalledFromAfar |= PhaseBit(phase);
    }
    mDetectorsBegin = static_cast<float>(begin);
}

void TLink::UpdateLinkDetectors(TActuatedController& controller) const {
    const bool reached = LastSortedVeh() && LastSortedVeh()->mVehLinkDistance >= mDetectorsBegin;
    if (!reached && mLanesWithDownList == 0 && !mBuiltOutgoingRTIsland) return;
    for (int lane = 0; lane < mLinkLanesNumberAtExit; ++lane)
        LaneDetection(*this, lane, controller).Scan();
}

} // namespace quillon
