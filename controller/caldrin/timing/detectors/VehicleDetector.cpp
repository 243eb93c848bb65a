#include "database/EventLogs.h"
#include "timing/detectors/Detectors.h"
#include "timing/PhaseSet.h"

namespace caldrin {

namespace {

enum Colour : uint8_t { kRed = 1, kYellow = 2, kGreen = 4 };
enum Presence : uint8_t { kVacant, kJustVacated, kOccupied, kJustOccupied };
enum DriveSource : uint8_t { kNoPhase, kSwitchPhase, kCallPhase };
enum FaultHandling : uint8_t { kIgnoreReportedFaults = 1, kResetOnFault = 2 };

// One pass over one detector.
class VehicleDetector {
public:
    VehicleDetector(Controller& c, int index)
        : c(c), all(c.work.detectors), clock(c.work.frame.clock), index(index), bit(1 << index % 8),
          params(c.work.plan.detectorParams[index]),
          enhanced(c.work.plan.detectorEnhancedParams[index]),
          mode(enhanced.detectorModeAndIntervals & 0xF0), status(all.status[index]),
          input(c.work.io.detectorInputs[enhanced.detectorInputSource >= 1 &&
                                                 enhanced.detectorInputSource <= kDetectors
                                             ? enhanced.detectorInputSource - 1
                                             : index]) {}

    bool Process() {
        StepResetPulse();
        ReadInput();
        FindDrivePhase();
        if (phase && status.colourChange) colour& kGreen ? BeginGreen() : EndGreen();
        if (!phase)
            WithoutPhase();
        else if (colour == kGreen)
            InGreen();
        else if (colour == kRed || colour == kYellow)
            OutsideGreen();
        if (!phase || colour == kGreen || colour == kRed || colour == kYellow) Count();
        if (!status.delayRunning) status.delayTimer = 0;
        if (mode == kQueueAlarmDetector && Has(kQueue))
            SetBits(all.queueAlarmBits, BitOf(enhanced.detectorDelayPhaseA),
                    status.queueAlarmTimer == 0);
        Diagnose();
        if (phase) Output();
        ShowInGroup();
        return presence == kJustOccupied;
    }

private:
    bool Has(unsigned option) const { return params.vehicleDetectorOptions & option; }
    bool IsGreen(int number) const {
        return IsPhaseNumber(number) && c.work.io.phaseSignals[number - 1].green;
    }
    bool IsFaulty() const { return status.alarms || status.reportedFaults; }

    void StepResetPulse() {
        if (status.resetHoldoff) {
            --status.resetHoldoff;
            status.resetRequest = 0;
            return;
        }
        if (!status.resetRequest) return;
        if (status.resetPulseTimer == 0)
            status.resetPulseTimer = 10;
        else if (--status.resetPulseTimer == 0)
            status.resetRequest = 0, status.resetHoldoff = 200;
        SetBits(all.detectorResetBits[index / 8], bit, status.resetRequest);
        SetBits(all.detectorUnitResetBits[index / 16], 1 << index % 16 / 4, status.resetRequest);
    }

    void ReadInput() {
        input.state = input.state != 0;
        input.pulse = input.pulse != 0;
        const bool occupied =
            mode == kCentralFeedDetector
                ? !all.feed.commDetectorValid || BitAt(all.feed.commDetectorBits, index)
                : input.state;
        SetBits(all.detectorGroupStatus[index / 8].groupInput, bit, occupied);
        status.inputEdge = input.pulse || occupied != status.inputState;
        status.inputState = occupied;
        presence = Presence(status.inputEdge | occupied << 1);
    }

    void FindDrivePhase() {
        status.driveSource = kNoPhase;
        if (!IsPhaseNumber(params.vehicleDetectorCallPhase)) return;
        const bool switched =
            IsGreen(params.vehicleDetectorSwitchPhase) && !IsGreen(params.vehicleDetectorCallPhase);
        status.driveSource = switched ? kSwitchPhase : kCallPhase;
        phase = switched ? params.vehicleDetectorSwitchPhase : params.vehicleDetectorCallPhase;
        const PhaseSignal& signal = c.work.io.phaseSignals[phase - 1];
        colour =
            (signal.red ? kRed : 0) | (signal.yellow ? kYellow : 0) | (signal.green ? kGreen : 0);
        status.colourChange = status.prevColour ^ colour;
    }

    // ---- calls and extensions ----

    bool HandBikeClearanceToRing() { // false: the phase has no ring that takes one
        const int ring = c.work.plan.phaseTableNow[phase - 1].phaseRing;
        if (phase > 8 || ring < 1 || ring > kRings) return false;
        all.ringBikeClearance[ring - 1] = c.work.plan.phaseWalkRecord[phase - 1].phaseBikeClearance;
        return true;
    }

    void EndGreen() {
        if (mode == kBikeDetector && (status.extendActive || status.passageExtend) &&
            colour & kYellow)
            HandBikeClearanceToRing();
        status.queueExtend = status.passageExtend = status.extendActive = 0;
    }

    void BeginGreen() {
        if (mode == kBikeDetector && (status.yellowLock || status.redLock))
            status.extendTimer = params.vehicleDetectorExtend * 10, status.extendActive = 1;
        status.callActive = status.yellowLock = status.redLock = status.actuationCount =
            status.delayRunning = 0;
        status.extendAllowed = 1;
        if (mode == kStopBarA || mode == kStopBarB)
            status.extendTimer = params.vehicleDetectorExtend;
        if (mode == kStopBarB && params.vehicleDetectorExtend) status.extendActive = 1;
    }

    void OutsideGreen() {
        status.failed = IsFaulty();
        if (presence == kJustVacated) status.callActive = status.delayRunning = 0;
        if (presence < kOccupied) return;
        status.callActive = 1;
        if (presence == kJustOccupied) {
            ++status.actuationCount;
            (colour == kRed ? status.redLock : status.yellowLock) = 1;
            status.delayTimer = params.vehicleDetectorDelay;
            status.delayRunning |= status.delayTimer > 0;
        } else {
            status.delayRunning = status.delayTimer > 0;
            CountDown(status.delayTimer);
        }
    }

    void InGreen() {
        presence >= kOccupied ? OccupiedInGreen() : VacantInGreen();
        if (!IsFaulty())
            status.failed = 0;
        else if (status.colourChange)
            status.failTimer = params.vehicleDetectorFailTime, status.failed = 1;
        else if (clock.secondTick && (CountDown(status.failTimer), status.failTimer == 0))
            status.failed = 0;
    }

    void RunStopBarWindow() { // such a detector extends only in the first seconds of green
        if (status.extendTimer == 0 && params.vehicleDetectorExtend) status.extendAllowed = 0;
        CountDown(status.extendTimer);
    }

    void AllowAgainWithoutLockCall() {
        if (IsPhaseNumber(status.lockPhase) &&
            !all.phaseDetectorOutputs[status.lockPhase - 1].vehicleCall)
            status.extendAllowed = 1;
    }

    void OccupiedInGreen() {
        if (status.colourChange)
            status.greenOnVacant = 0, status.queueExtend = 1,
            status.queueTimer = params.vehicleDetectorQueueLimit * 10;
        if (status.queueTimer == 0) status.queueExtend = 0;
        CountDown(status.queueTimer);
        if (mode == kStopBarA) RunStopBarWindow();
        if (presence == kOccupied) AllowAgainWithoutLockCall();
        status.passageExtend = status.extendAllowed;
    }

    void VacantInGreen() {
        if (status.extendTimer == 0) {
            if (status.colourChange) status.greenOnVacant = 1;
            status.queueExtend = 0, status.queueTimer = 0;
        }
        status.passageExtend = 0;
        if (mode == kStopBarA) {
            presence == kJustVacated ? void(status.extendAllowed = 0) : RunStopBarWindow();
        } else if (presence == kJustVacated) {
            AllowAgainWithoutLockCall();
            status.extendTimer = params.vehicleDetectorExtend *
                                 (mode == kBikeDetector && HandBikeClearanceToRing() ? 10 : 1);
            if (status.extendTimer) status.extendActive = status.extendAllowed;
        } else if (status.extendTimer == 0) {
            status.extendActive = 0;
            if (mode == kStopBarB) status.extendAllowed = 0;
        } else {
            status.extendActive = status.extendAllowed;
            if (--status.extendTimer == 0 && mode == kBikeDetector) HandBikeClearanceToRing();
        }
    }

    void WithoutPhase() {
        status.failed = IsFaulty();
        switch (presence) {
        case kVacant:
            if (status.queueGapTimer == 0)
                status.queueAlarmTimer = params.vehicleDetectorQueueLimit * 600;
            return CountDown(status.queueGapTimer);
        case kJustVacated:
            status.callActive = 0, status.queueGapTimer = params.vehicleDetectorExtend;
            return;
        case kOccupied: return CountDown(status.queueAlarmTimer);
        case kJustOccupied: status.callActive = 1, ++status.actuationCount;
        }
    }

    // ---- counts and faults ----

    void Watch(uint16_t& timer, uint8_t minutes, DetectorAlarm alarm, bool anew) {
        if (anew)
            timer = minutes * 60, SetBits(status.alarms, alarm, false);
        else if (clock.secondTick && timer > 0 && --timer == 0 && minutes)
            status.alarms |= alarm;
    }

    enum OccupancyInterval { kDuringGreen = 1, kDuringYellow = 2, kDuringRed = 4 };
    OccupancyInterval IntervalNow() const {
        if (colour == kGreen) return kDuringGreen;
        return colour == kYellow ? kDuringYellow : kDuringRed;
    }

    void Count() {
        // An arrival shows that the detector works: while it counts as dead, nobody on it is served
        // who would leave.
        if (presence != kOccupied)
            Watch(status.noActivityTimer, params.vehicleDetectorNoActivity, kNoActivityAlarm,
                  presence != kVacant);
        if (presence < kOccupied) return;
        Watch(status.maxPresenceTimer, params.vehicleDetectorMaxPresence, kMaxPresenceAlarm,
              presence == kJustOccupied);
        const int intervals = enhanced.detectorModeAndIntervals & 7;
        if (intervals == 0 || intervals & IntervalNow()) ++status.occupancyTenths;
        if (presence != kJustOccupied) return;
        ++status.volumeCount;
        CountDown(status.erraticRemaining);
    }

    uint8_t FaultCode() const {
        for (const auto& [alarm, code] :
             {std::pair{kNoActivityAlarm, 211}, {kMaxPresenceAlarm, 210}, {kErraticAlarm, 217}})
            if (status.alarms & alarm) return uint8_t(code);
        for (const auto& [fault, code] : {std::pair{1, 216}, {2, 212}, {4, 213}, {8, 214}})
            if (status.reportedFaults & fault) return uint8_t(code);
        return 0;
    }

    void Diagnose() {
        const DetectorSettings& settings = c.work.now.detectorSettings;
        if (!params.vehicleDetectorNoActivity) SetBits(status.alarms, kNoActivityAlarm, false);
        if (!params.vehicleDetectorMaxPresence) SetBits(status.alarms, kMaxPresenceAlarm, false);
        if (!params.vehicleDetectorErraticCounts)
            SetBits(status.alarms, kErraticAlarm, false);
        else if (clock.minuteTick)
            SetBits(status.alarms, kErraticAlarm,
                    std::exchange(status.erraticRemaining, params.vehicleDetectorErraticCounts) ==
                        0);
        const bool takesFaults = Has(kCountsVolume | kCountsOccupancy | kPassage | kCalls) &&
                                 settings.detectorFaultHandling != kIgnoreReportedFaults;
        if (clock.secondTick) status.reportedFaults = takesFaults ? input.faults : 0;

        if (!Has(kAddsInitial)) status.actuationCount = 0;
        if (!Has(kCountsVolume)) status.volumeCount = 0;
        const int period = SamplePeriod(settings) ? all.volOccElapsed + all.volOccCountdown : 0;
        status.faultCode = FaultCode();
        const bool measured = Has(kCountsOccupancy) && period;
        status.occupancy = measured ? uint8_t(status.occupancyTenths * 20 / period) : 0;
        if (status.faultCode) status.occupancy = status.faultCode;
        if (status.reportedFaults & 1 && !status.resetHoldoff &&
            settings.detectorFaultHandling == kResetOnFault)
            status.resetRequest = 1;

        const auto number = uint8_t(index + 1);
        if (status.alarms) all.vehicleAlarmPresent = 1, all.lastAlarmedDetector = number;
        if (status.reportedFaults) all.vehicleFaultPresent = 1, all.lastFaultedDetector = number;
        if (std::exchange(status.loggedCode, status.faultCode) != status.faultCode)
            AppendDetectorLogRecord(c,
                                    MakeEventRecord(c, kDetectorEvent, {number, status.faultCode}));
    }

    // ---- what the phase gets ----

    bool HealthyOutput(PhaseDetectorOutput& output) {
        if (mode != kBikeDetector)
            status.yellowLock &= Has(kYellowLock), status.redLock &= Has(kRedLock);
        status.queueExtend &= Has(kQueue);
        status.passageExtend &= Has(kPassage);
        if (enhanced.detectorDelayPhaseA && !IsGreen(enhanced.detectorDelayPhaseA) &&
            !IsGreen(enhanced.detectorDelayPhaseB))
            status.delayRunning = 0;
        output.extension |= status.passageExtend | status.queueExtend | status.extendActive;
        output.largestActuationCount =
            std::max(output.largestActuationCount, status.actuationCount);
        output.actuationSum += status.actuationCount;
        if (IsPhaseNumber(params.vehicleDetectorSwitchPhase))
            all.switchPhaseExtend[params.vehicleDetectorSwitchPhase] =
                status.driveSource == kSwitchPhase ? output.extension : 0;
        return IsCalling();
    }

    bool FailedOutput(PhaseDetectorOutput& output) {
        if (params.vehicleDetectorFailTime == 0 || params.vehicleDetectorFailTime == 255)
            status.failed = params.vehicleDetectorFailTime != 0;
        output.extension |= status.failed && Has(kPassage);
        return status.failed;
    }

    bool IsCalling() const {
        return (status.callActive || status.yellowLock || status.redLock) && !status.delayRunning;
    }

    void Output() {
        PhaseDetectorOutput& output = all.phaseDetectorOutputs[phase - 1];
        const bool call =
            (IsFaulty() ? FailedOutput(output) : HealthyOutput(output)) && Has(kCalls);
        if (mode == kRedRevertDetector && call && !status.lastCall) all.detectorRevertRequest = 1;
        output.vehicleCall |= status.lastCall = call;
        if (colour & kGreen) output.vehicleCall = status.lastCall = 0;
        status.prevColour = colour;
        status.prevDriveSource = status.driveSource;
    }

    void ShowInGroup() {
        DetectorGroupStatus& group = all.detectorGroupStatus[index / 8];
        const bool active = IsCalling() || status.passageExtend || status.queueExtend ||
                            status.extendActive || status.failed;
        SetBits(group.groupAlarm, bit, IsFaulty());
        SetBits(group.groupActive, bit, active && Has(kCalls | kPassage));
    }

    Controller& c;
    DetectorState& all;
    const ClockState& clock;
    const int index, bit;
    const VehicleDetectorRecord& params;
    const EnhancedDetectorRecord& enhanced;
    const int mode;
    DetectorStatus& status;
    DetectorInput& input;
    Presence presence = kVacant;
    int phase = 0;      // that drives it in this pass
    uint8_t colour = 0; // of that phase
};

} // namespace

bool ProcessVehicleDetector(Controller& c, int index) {
    return VehicleDetector(c, index).Process();
}

} // namespace caldrin
