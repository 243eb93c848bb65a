#include "ControllerRig.h"
#include "EditorNetwork.h"
#include "SignalTest.h"
#include <random>

namespace quillon {
namespace {

// A coordinated plan of eight phases; seconds, clearances in tenths.
struct ProgrammedPlan {
    std::array<int, 9> split, yellow, red; // by phase
    std::vector<int> lagging;              // left turns that follow their through phase
    bool offsetAtEndOfGreen;

    int Cycle() const { return split[1] + split[2] + split[3] + split[4]; }
};

ProgrammedPlan RandomPlan(std::mt19937& dice, int sequence) {
    const auto between = [&](int least, int most) {
        return least + int(dice() % (most - least + 1));
    };
    ProgrammedPlan plan{};
    for (const int barrier : {0, 1}) {
        const int length = between(30, 60);
        for (const int first : {1 + 2 * barrier, 5 + 2 * barrier}) {
            plan.split[first] = between(13, length - 13);
            plan.split[first + 1] = length - plan.split[first];
            if (sequence >> first / 2 & 1) plan.lagging.push_back(first);
        }
    }
    for (int phase = 1; phase <= 8; ++phase) {
        plan.yellow[phase] = between(32, 38);
        plan.red[phase] = between(5, 6) * 10 - plan.yellow[phase];
    }
    plan.offsetAtEndOfGreen = dice() % 2;
    return plan;
}

// Of each phase, in tenths; the begins count from that of phase 2.
struct Green {
    int begin, length;
    bool operator==(const Green&) const = default;
};
using Greens = std::array<Green, 9>;

// Of the last whole cycle that was watched.
class GreenWatch {
public:
    void See(int phase, bool green) {
        if (std::exchange(shown[phase], green) == green) return;
        if (green)
            begun[phase] = now;
        else
            greens[phase] = {begun[phase], now - begun[phase]};
    }
    void NextTick() { ++now; }
    Greens Seen(int cycle) const {
        Greens seen = greens;
        for (Green& green : seen) green.begin = ModCycle(green.begin - greens[2].begin, 10 * cycle);
        return seen;
    }

private:
    int now = 0;
    std::array<bool, 9> shown{};
    std::array<int, 9> begun{};
    Greens greens{};
};

struct Simulation : SignalTest {
    explicit Simulation(const ProgrammedPlan& plan) {
        Splits splits;
        for (int phase = 1; phase <= 8; ++phase) splits.push_back({phase, plan.split[phase]});
        const auto program = [&](NetworkBuilder&, TCTimePlan& made) {
            for (int id = 1; id <= 8; ++id) {
                TCPhase& phase = *made.GetCPhaseObject(id);
                phase.mPhaseYellowTime = int16_t(plan.yellow[id]);
                phase.mPhaseAllRedtime = int16_t(plan.red[id]);
                phase.mPhaseRecall = MAX_RECALL;
            }
        };
        BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE, program, splits, plan.lagging);
    }
    void TestBody() override {}

    Greens InEditor() const {
        EditorNetwork editor;
        editor.net.OpenFile(File(".pon"));
        TSTimePlan& plan = *static_cast<TSSignal*>(editor.net.NetNode(kNode))->SPlan();
        plan.SetCYcle();
        Greens greens{};
        for (int id = 1; id <= 8; ++id) {
            const TSPhase& phase = *plan.GetPhaseObject(id);
            greens[id] = {ModCycle(phase.mPhaseOffset - plan.GetPhaseObject(2)->mPhaseOffset,
                                   plan.mTimePlanCycle),
                          phase.mExtendedSplit - phase.mPhaseYellowTime - phase.mPhaseAllRedtime};
        }
        return greens;
    }

    Greens Run(int cycle) {
        TSignalController& controller = *Signal().mSignalController;
        Start(controller, 0);
        GreenWatch watch;
        for (int tick = 0; tick < 40 * cycle; ++tick, watch.NextTick()) {
            Tick(controller);
            for (int phase = 1; phase <= 8; ++phase) {
                int duration = 0;
                bool isNext = false;
                watch.See(phase, controller.GetIndicationForLights(phase, duration, isNext) ==
                                     INDICATION_GREEN);
            }
        }
        return watch.Seen(cycle);
    }
};

Greens InController(const ProgrammedPlan& plan) {
    caldrin::ControllerRig rig;
    rig.Start([&](caldrin::ControllerDatabase& db) {
        db.coordModes = {.coordOperationalMode = 1,
                         .coordCorrectionMode = 2,
                         .coordMaximumMode = 4,
                         .coordForceMode = 3};
        db.pattern[0] = {uint16_t(plan.Cycle()), 0, 1, 1};
        db.patternOptions[0] = {
            .slowPercent = 50,
            .patternFlags = uint8_t(plan.offsetAtEndOfGreen ? caldrin::kOffsetAtEndOfGreen : 0)};
        for (int phase = 1; phase <= 8; ++phase) {
            const bool coordinated = phase == 2 || phase == 6;
            db.split[0].phase[phase - 1] = {uint16_t(plan.split[phase]), 4, coordinated};
            caldrin::PhaseRecord& times = db.phase[phase - 1];
            times.phaseYellowChange = uint8_t(plan.yellow[phase]);
            times.phaseRedClear = uint8_t(plan.red[phase]);
            times.phaseMinimumGreen = 6;
            times.phaseWalk = times.phasePedestrianClear = 0;
        }
        for (const int phase : plan.lagging) {
            uint8_t* left = &db.sequence[0].sequenceData[phase / 5][(phase - 1) % 4];
            std::swap(left[0], left[1]);
        }
    });
    rig.Seconds(60 + 3 * plan.Cycle()); // into step
    GreenWatch watch;
    for (int tick = 0; tick < 25 * plan.Cycle(); ++tick, rig.Ticks(1), watch.NextTick())
        for (int phase = 1; phase <= 8; ++phase) watch.See(phase, rig.Channel(phase) == 4);
    return watch.Seen(plan.Cycle());
}

// All phases are called. The controller counts in whole seconds, and its rings leave a barrier
// together.
TEST(SamePlan, EditorSimulationAndControllerGiveTheSameGreens) {
    std::mt19937 dice(1);
    for (int sequence = 0; sequence < 16; ++sequence) {
        const ProgrammedPlan plan = RandomPlan(dice, sequence);
        Simulation simulation(plan);
        const Greens drawn = simulation.InEditor(), simulated = simulation.Run(plan.Cycle()),
                     emulated = InController(plan);
        for (int phase = 1; phase <= 8; ++phase) {
            SCOPED_TRACE(testing::Message() << "sequence " << sequence << ", phase " << phase);
            EXPECT_EQ(simulated[phase], drawn[phase]);
            EXPECT_NEAR(emulated[phase].begin, drawn[phase].begin, 15);
            EXPECT_NEAR(emulated[phase].length, drawn[phase].length, 15);
        }
    }
}

} // namespace
} // namespace quillon
