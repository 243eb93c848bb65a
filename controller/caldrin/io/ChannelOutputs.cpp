#include "io/FieldIo.h"
#include "timing/PhaseSet.h"
#include "timing/plan/NumberedEntry.h"
#include "timing/plan/Plan.h"

namespace caldrin {
namespace {

// channelFlash
enum FlashSetting : uint8_t { kFlashesYellow = 2, kFlashesRed = 4, kOnOtherHalf = 8 };
enum FlashColour : uint8_t {
    kRedBlinks = 1,
    kYellowBlinks = 2,
    kGreenBlinks = 4,
    kRedStaysSteady = 8
};                                                              // channelFlashColours
enum FlashClearance : uint8_t { kFlashing, kClearingInYellow }; // else in red

// The three colours of one assigned load switch.
class Channel {
public:
    Channel(Controller& c, int index)
        : work(c.work), io(c.work.io), params(c.work.now.channelParams[index]),
          enhanced(c.db.channelEnhancedParams[index]), drive(io.channelDrive[index]), index(index),
          source(params.channelControlSource - 1) {}

    void Show() {
        const PreemptState& preempt = work.preempt;
        if (work.unit.unitFlashHold) return FlashBySettings(kFlashing);
        if (preempt.preemptChannelFlash) return FlashBySettings(preempt.preemptFlashClearance);
        if (preempt.preemptPhaseFlash) return FlashByLists(preempt.preemptFlashClearance);
        if (work.unit.unitNotRunning || io.localFlashLatched || source >= kPhases) return;
        if (params.channelControlType == kVehicleChannel) ShowVehicles();
        if (params.channelControlType == kPedChannel) ShowPedestrians();
        if (params.channelControlType == kOverlapChannel) ShowOverlap();
    }

private:
    void Light(uint8_t& lamp, uint32_t& mask, bool shown, unsigned blinks) {
        if (!shown) return;
        lamp = !(enhanced.channelFlashColours & blinks) || io.flashHalf;
        mask |= 1u << index;
    }
    void Red(bool shown, unsigned blinks = 0) { Light(drive.red, io.channelReds, shown, blinks); }
    void Yellow(bool shown, unsigned blinks = 0) {
        Light(drive.yellow, io.channelYellows, shown, blinks);
    }
    void Green(bool shown, unsigned blinks = 0) {
        Light(drive.green, io.channelGreens, shown, blinks);
    }

    bool InItsHalf() const {
        return bool(params.channelFlash & kOnOtherHalf) == bool(io.flashHalf);
    }
    bool ArrowOn() const {
        const uint8_t* arrow = NumberedEntry(work.overlaps.fyaFlashOut, enhanced.channelFyaOutput);
        return arrow && *arrow;
    }
    uint8_t GreenFlashOfChannel() const {
        return index < kPhases ? work.plan.phaseWalkRecord[index].phaseGreenFlash : 0;
    }
    static bool InFirstHalfSecond(uint8_t& cycle) {
        return std::exchange(cycle, uint8_t((cycle + 1) % 10)) < 5;
    }

    void FlashBySettings(uint8_t clearance) {
        const bool red = params.channelFlash & kFlashesRed,
                   yellow = params.channelFlash & kFlashesYellow;
        if (clearance != kFlashing)
            return clearance == kClearingInYellow && yellow && !red ? Yellow(true) : Red(true);
        Red(red && InItsHalf());
        Yellow(yellow && InItsHalf());
    }

    const uint8_t* ListOfYellowFlashes() const {
        switch (params.channelControlType) {
        case kVehicleChannel: return work.preempt.preemptFlashPhases;
        case kOverlapChannel: return work.preempt.preemptFlashOverlaps;
        default: return nullptr;
        }
    }

    void FlashByLists(uint8_t clearance) {
        const uint8_t* list = ListOfYellowFlashes();
        const bool yellow = list && source < kPhases && list[source];
        if (clearance != kFlashing)
            return clearance == kClearingInYellow && yellow ? Yellow(true) : Red(true);
        Yellow(yellow && InItsHalf());
        Red(list && !yellow && (InItsHalf() || enhanced.channelFlashColours & kRedStaysSteady));
    }

    // The change may begin with a flashing green, which leaves three seconds of yellow. Times are
    // tenths.
    void ShowChange(bool yellowSignal, int greenFlash, int yellowTime) {
        uint8_t& timer = io.greenFlashTimer[index];
        if (enhanced.channelFyaOutput ? ArrowOn() : yellowSignal) {
            const bool dark = InFirstHalfSecond(io.greenFlashCycle[index]);
            timer ? Green(!dark) : Yellow(true, kYellowBlinks);
            CountDown(timer);
        } else {
            io.greenFlashCycle[index] = 0;
            timer = uint8_t(work.now.unit.allowShortYellow
                                ? greenFlash
                                : std::clamp(yellowTime - kShortestYellow, 0, greenFlash));
        }
    }

    void ShowVehicles() {
        const PhaseSignal& signal = io.phaseSignals[source];
        Red(signal.red, kRedBlinks);
        ShowChange(signal.yellow, work.plan.phaseWalkRecord[source].phaseGreenFlash,
                   work.plan.phaseTableNow[source].phaseYellowChange);
        Green(signal.green, kGreenBlinks);
    }

    void ShowOverlap() {
        const OverlapState& overlaps = work.overlaps;
        Red(overlaps.overlapOutRed[source] && !(overlaps.own[source].overlapFlash && io.flashHalf),
            kRedBlinks);
        ShowChange(overlaps.overlapOutYellow[source],
                   work.now.overlapSettings.overlapParentClearance ? 0 : GreenFlashOfChannel(),
                   work.now.overlap[source].overlapTrailYellow);
        Green(overlaps.overlapOutGreen[source], kGreenBlinks);
    }

    void ShowPedestrians() {
        const PhaseSignal& signal = io.phaseSignals[source];
        Red(signal.dontWalk);
        if (!signal.pedClear)
            io.pedClearFlashCycle[index] = 0;
        else if (InFirstHalfSecond(io.pedClearFlashCycle[index]))
            GreenFlashOfChannel() ? Green(true) : Red(true);
        Green(signal.walk);
        if (work.now.monitorSettings.pedYellowShowsPreempt & 1)
            Yellow(PreemptBeaconLit());
        else
            Yellow(enhanced.channelFyaOutput ? ArrowOn() : signal.pedClear, kYellowBlinks);
    }

    // Steady where the preempt serves this phase, flashing elsewhere.
    bool PreemptBeaconLit() const {
        const int number = work.preempt.preemptSelected;
        if (!work.preempt.preemptCoordState || !number) return false;
        const PlanState& plan = work.plan;
        return io.flashHalf ||
               (number <= kPreempts &&
                !(plan.preemptOptions[number - 1].preemptOptions & kEmergencyType) &&
                (Lists(plan.preempt[number - 1].preemptCyclingPhase, source + 1) ||
                 Lists(plan.preemptDwell[number - 1].preemptDwellPhase, source + 1)));
    }

    Working& work;
    FieldIoState& io;
    const ChannelRecord& params;
    const EnhancedChannelRecord& enhanced;
    ChannelDrive& drive;
    const int index, source; // both from 0
};

} // namespace

void ComputeChannelOutputs(Controller& c) {
    constexpr uint8_t kDarkInLocalFlash = 2; // a localFlashMode
    FieldIoState& io = c.work.io;
    if (c.work.now.unit.localFlashMode == kDarkInLocalFlash &&
        (io.input[kInLocalFlash] || io.input[kIn33xFlashSense]))
        io.localFlashLatched = kOn;
    io.flashHalf = c.frame.clock.flashPhase;
    io.channelGreens = io.channelYellows = io.channelReds = 0;
    Clear(io.channelDrive);
    for (int index = 0; index < kChannels; ++index)
        if (c.work.now.channelParams[index].channelControlSource) Channel(c, index).Show();
}

void SetAllChannelsRed(Controller& c) {
    std::ranges::fill(c.work.io.channelDrive, ChannelDrive{.red = 1});
    Clear(c.work.io.pedClearFlashCycle);
}

} // namespace caldrin
