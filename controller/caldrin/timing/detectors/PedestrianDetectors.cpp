#include "database/EventLogs.h"
#include "timing/detectors/Detectors.h"
#include "timing/PhaseSet.h"

namespace caldrin {

namespace {

constexpr uint8_t kLongPush = 30; // passes after which a push asks for the longer walk

// One pass over one push button that calls a phase.
class PedestrianDetector {
public:
    PedestrianDetector(Controller& c, int index)
        : c(c), all(c.work.detectors), clock(c.work.frame.clock), d(index),
          params(c.work.plan.pedDetectorParams[d]), p(params.pedestrianDetectorCallPhase - 1),
          status(all.pedStatus[d]), pushed(c.work.io.pedDetectorInputs[d]),
          signal(c.work.io.phaseSignals[p]) {}

    void Process() {
        all.pedPhaseHasDetector[p] = kOn;
        FollowWalk();
        if (!pushed)
            status.holdTimer = kLongPush;
        else if (status.holdTimer == 0)
            all.walk2Request[p] = 255;
        else
            --status.holdTimer;
        Diagnose();
        if (pushed && !std::exchange(all.pedServedLatch[d], 1) && !signal.walk)
            ++all.pedActuationCount[d];

        const bool calls = pushed || status.alarms;
        SetBits(all.pedCallBits, 1 << d, calls);
        all.pedPhaseCall[p] |= calls;
        all.pedDetectorPrevInputs[d] = pushed;
    }

private:
    void FollowWalk() {
        if (!signal.walk || !signal.green) {
            all.pedActuatedInWalk[p] = 0;
            if (std::exchange(all.pedWalkSeen[d], 0)) all.walk2Request[p] = 0;
            return;
        }
        const int threshold = c.work.now.coordOptions.walkRemainingThreshold,
                  ring = c.work.plan.phaseTableNow[p].phaseRing - 1;
        const int left = ring >= 0 && ring < kRings
                             ? std::max(c.work.rings.own[ring].ringLimitC -
                                            c.work.rings.own[ring].ringTimerC.count,
                                        0)
                             : 0;
        if (threshold == 0 || left == 0)
            all.pedActuatedInWalk[p] = 0;
        else if ((all.pedServedLatch[d] || pushed) && left >= threshold)
            all.pedActuatedInWalk[p] = 1;
        if (!std::exchange(all.pedWalkSeen[d], 1)) all.pedServedLatch[d] = 0;
    }

    void Watch(uint16_t& timer, uint8_t minutes, DetectorAlarm alarm, bool running) {
        if (!running)
            timer = minutes * 60;
        else if (clock.secondTick)
            CountDown(timer);
        SetBits(status.alarms, alarm, minutes && timer == 0);
    }

    void Diagnose() {
        Watch(status.maxPresenceTimer, params.pedestrianDetectorMaxPresence, kMaxPresenceAlarm,
              pushed);
        Watch(status.noActivityTimer, params.pedestrianDetectorNoActivity, kNoActivityAlarm,
              !pushed);
        const uint8_t allowed = params.pedestrianDetectorErraticCounts;
        if (allowed == 0 || clock.minuteTick)
            SetBits(status.alarms, kErraticAlarm,
                    std::exchange(status.erraticRemaining, allowed) == 0 && allowed);
        if (pushed && !all.pedDetectorPrevInputs[d]) CountDown(status.erraticRemaining);

        const auto number = uint8_t(d + 1);
        SetBits(all.pedAlarmBits, 1 << d, status.alarms);
        if (status.alarms) all.pedAlarmPresent = 1, all.lastAlarmedPedDetector = number;
        if (std::exchange(status.loggedAlarms, status.alarms) != status.alarms)
            AppendDetectorLogRecord(c, MakeEventRecord(c, kDetectorEvent, {number, status.alarms}));
    }

    Controller& c;
    DetectorState& all;
    const ClockState& clock;
    const int d;
    const PedDetectorRecord& params;
    const int p;
    PedDetectorStatus& status;
    const bool pushed;
    const PhaseSignal& signal;
};

} // namespace

void ProcessPedestrianDetectors(Controller& c) {
    DetectorState& all = c.work.detectors;
    Clear(all.pedPhaseCall);
    Clear(all.pedPhaseHasDetector);
    all.pedAlarmPresent = all.lastAlarmedPedDetector = 0;
    for (int d = 0; d < kPedDetectors; ++d)
        if (IsPhaseNumber(c.work.plan.pedDetectorParams[d].pedestrianDetectorCallPhase))
            PedestrianDetector(c, d).Process();
}

void ResetPedDetectorDiagnostics(Controller& c) {
    DetectorState& all = c.work.detectors;
    for (int d = 0; d < kPedDetectors; ++d) {
        const PedDetectorRecord& limits = c.work.plan.pedDetectorParams[d];
        all.pedStatus[d] = {uint16_t(limits.pedestrianDetectorNoActivity * 60),
                            uint16_t(limits.pedestrianDetectorMaxPresence * 60),
                            limits.pedestrianDetectorErraticCounts,
                            0,
                            0,
                            kLongPush};
    }
    for (auto* flags : {&all.pedActuationCount, &all.pedServedLatch, &all.pedWalkSeen})
        Clear(*flags);
    for (auto* flags : {&all.pedPhaseCall, &all.pedActuatedInWalk, &all.walk2Request})
        Clear(*flags);
}

} // namespace caldrin
