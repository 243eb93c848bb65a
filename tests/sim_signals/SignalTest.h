#pragma once
#include "SimActuateUnit.h"
#include "SimPretimedUnit.h"
#include "SimSignalUnit.h"
#include "SimulationTest.h"

namespace quillon {

// One signal with a left lane on every leg and all eight phases, in a cycle of 100 s. Phases 2 and
// 6 begin at 10 s; every phase clears in 3.5 + 1.5 s, has a minimum green of 6 s and a gap of 2.5
// s.
//
//     96     10              46     58            96      seconds of the cycle
//     |  1   |       2       |  3   |      4      |
//     |  5   |       6       |  7   |      8      |
class SignalTest : public SimulationTest {
protected:
    static constexpr int kNode = 300;
    using Change = std::function<void(NetworkBuilder&, TCTimePlan&)>;
    using Splits = std::vector<NetworkBuilder::Split>;

    void BuildSignal(SIM_ControlTypeEnum control, const Change& change = {},
                     const Splits& splits =
                         {{1, 14}, {2, 36}, {3, 12}, {4, 38}, {5, 14}, {6, 36}, {7, 12}, {8, 38}},
                     const std::vector<int>& lagging = {}) {
        Build([&](NetworkBuilder& builder, TCNetwork& made) {
            made.defRefPhase = 206;
            made.DefRefTo = refGreen;
            TCTimePlan& plan = *builder.Signal(kNode, 5000, 5000).Plan();
            builder.Crossroads(kNode, 1000, {.south = 2, .north = 4, .west = 5, .east = 3});
            for (const char* leg : {"NB", "SB", "EB", "WB"})
                builder.Leg(kNode, leg, {1, 60}, {1, 300}, {0, 50, true});
            plan.mTimePlanMainStreetOrientation = 0;
            builder.Timing(kNode, control, 10, splits, lagging);
            for (const auto& [id, seconds] : splits) {
                TCPhase& phase = *plan.GetCPhaseObject(id);
                phase.mPhaseYellowTime = 35;
                phase.mPhaseAllRedtime = 15;
                phase.mPhaseMinGreen = 60;
                phase.minSplit = 110;
                phase.mVehicleExtension10 = phase.mMinimumGap10 = 25;
                phase.mTimeBeforeReduce = phase.mTimeToReduce = 0;
                phase.mPhaseRecall = control == PRETIMED_CONTROLLER_TYPE ? MAX_RECALL : NO_RECALL;
                phase.mIsPedestrianPhase = phase.mPhaseDualEntry = false;
                phase.mPhaseInhibitMax = true;
            }
            if (change) change(builder, plan);
        });
    }

    TSignalized& Signal() { return static_cast<TSignalized&>(*scheduler.Node(kNode)); }
    TQuillonSTimePlan& Plan() { return *SignalPlan(*net.NetNode(kNode)); }

    // "2G 6Y": the phases that are timing
    static std::string Shown(const TSignalController& controller) {
        std::string shown;
        for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
            int duration = 0;
            bool isNext = false;
            if (const int indication = controller.GetIndicationForLights(phase, duration, isNext);
                indication <= INDICATION_RED)
                shown += (shown.empty() ? "" : " ") + std::to_string(phase) + "GYR"[indication];
        }
        return shown;
    }
    void Tick(TSignalController& controller) {
        scheduler.IncreaseNetworkTime(1);
        controller.IncrementControllerTime();
    }
    // Every change within so many ticks, with its tick of the network's time
    using Changes = std::vector<std::pair<int, std::string>>;
    Changes Run(TSignalController& controller, int ticks) {
        Changes changes;
        for (std::string before = Shown(controller); ticks > 0; --ticks) {
            Tick(controller);
            if (Shown(controller) != before)
                changes.emplace_back(scheduler.NetworkTime(), before = Shown(controller));
        }
        return changes;
    }
    void Start(TSignalController& controller, int time) {
        scheduler.SetNetworkTime(time);
        controller.SetControllerTime(time);
    }

    // As a timing file gives it: seconds, of the phases 1 to 4 and likewise of 5 to 8
    static TimePlanInput Timing(int offset, std::array<int, 4> splits,
                                std::initializer_list<int> leading = {1, 3, 5, 7}) {
        TimePlanInput input{.offset = 10 * offset, .refPhases = {{2, 6}}};
        for (int phase = 1; phase <= 4; ++phase) {
            input.splits[phase] = input.splits[phase + 4] = 10 * splits[phase - 1];
            input.cycle += input.splits[phase];
        }
        for (const int phase : leading) input.leads[phase] = true;
        return input;
    }
};

} // namespace quillon
