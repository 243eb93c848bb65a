#include "ControllerRig.h"
#include "DataExchange.h"
#include "EditorNetwork.h"
#include "SignalTest.h"
#include "SimTextDataUnit.h"
#include <map>
#include <random>
#include <set>

namespace quillon {
namespace {

struct Layout {
    std::set<int> phases;
    std::vector<int> reference;
    bool othersInSequence = false; // the controller knows them, but they are off
};

// A coordinated plan; seconds, clearances in tenths.
struct ProgrammedPlan {
    std::array<int, 9> split, yellow, red; // by phase; one without a split does not run
    std::vector<int> reference;
    std::vector<int> lagging; // left turns that follow their through phase
    bool offsetAtEndOfGreen, othersInSequence;
    int cycle;

    std::vector<int> Phases() const {
        std::vector<int> phases;
        for (int phase = 1; phase <= 8; ++phase)
            if (split[phase] > 0) phases.push_back(phase);
        return phases;
    }
};

ProgrammedPlan RandomPlan(std::mt19937& dice, const Layout& layout) {
    const auto between = [&](int least, int most) {
        return least + int(dice() % (most - least + 1));
    };
    ProgrammedPlan plan{.reference = layout.reference, .othersInSequence = layout.othersInSequence};
    for (const int barrier : {0, 1}) {
        const int length = between(30, 60);
        plan.cycle += length;
        for (const int first : {1 + 2 * barrier, 5 + 2 * barrier}) {
            const bool leads = layout.phases.contains(first),
                       follows = layout.phases.contains(first + 1);
            if (leads) plan.split[first] = follows ? between(13, length - 13) : length;
            if (follows) plan.split[first + 1] = length - plan.split[first];
            if (leads && follows && dice() % 2) plan.lagging.push_back(first);
        }
    }
    for (int phase = 1; phase <= 8; ++phase) {
        plan.yellow[phase] = between(32, 38);
        plan.red[phase] = between(5, 6) * 10 - plan.yellow[phase];
    }
    plan.offsetAtEndOfGreen = dice() % 2;
    return plan;
}

// Of each phase, in tenths; the begins count from that of the first reference phase.
struct Green {
    int begin, length;
    bool operator==(const Green&) const = default;
};
using Greens = std::array<Green, 9>;

// Of the last whole cycle that was watched.
class GreenWatch {
public:
    explicit GreenWatch(int now = 0) : now(now) {}
    void See(int phase, bool green) {
        if (std::exchange(shown[phase], green) == green) return;
        if (green)
            begun[phase] = now;
        else
            greens[phase] = {begun[phase], now - begun[phase]};
    }
    void NextTick() { ++now; }
    Greens Seen(const ProgrammedPlan& plan) const {
        Greens seen = greens;
        for (const int phase : plan.Phases())
            seen[phase].begin = ModCycle(greens[phase].begin - greens[plan.reference.front()].begin,
                                         10 * plan.cycle);
        return seen;
    }

    // When the phase begins in the cycle that the clock counts
    int Begin(int phase, const ProgrammedPlan& plan) const {
        return ModCycle(greens[phase].begin, 10 * plan.cycle);
    }

private:
    int now;
    std::array<bool, 9> shown{};
    std::array<int, 9> begun{};
    Greens greens{};
};

struct Simulation : SignalTest {
    explicit Simulation(const ProgrammedPlan& plan) : plan(plan) {
        Splits splits;
        for (const int phase : plan.Phases()) splits.push_back({phase, plan.split[phase]});
        const auto program = [&](NetworkBuilder&, TCTimePlan& made) {
            for (int id = 1; id <= 8; ++id)
                if (plan.split[id] == 0) made.SetPhase(id, nullptr); // of a new signal
            made.SetRefPhases(plan.reference);
            for (const int id : plan.Phases()) {
                TCPhase& phase = *made.GetCPhaseObject(id);
                phase.mPhaseYellowTime = int16_t(plan.yellow[id]);
                phase.mPhaseAllRedtime = int16_t(plan.red[id]);
                phase.mPhaseRecall = MAX_RECALL;
            }
        };
        BuildSignal(ACT_COORDINATED_CONTROLLER_TYPE, program, splits, plan.lagging);
    }
    void TestBody() override {}
    using SignalTest::Plan;

    Greens InEditor() const {
        EditorNetwork editor;
        editor.net.OpenFile(File(".pon"));
        TSTimePlan& drawn = *static_cast<TSSignal*>(editor.net.NetNode(kNode))->SPlan();
        drawn.SetCYcle();
        const int start = drawn.GetPhaseObject(plan.reference.front())->mPhaseOffset;
        Greens greens{};
        for (const int id : plan.Phases()) {
            const TSPhase& phase = *drawn.GetPhaseObject(id);
            greens[id] = {ModCycle(phase.mPhaseOffset - start, drawn.mTimePlanCycle),
                          phase.mExtendedSplit - phase.mPhaseYellowTime - phase.mPhaseAllRedtime};
        }
        return greens;
    }

    Greens Run() {
        TSignalController& controller = *Signal().mSignalController;
        Start(controller, 0);
        GreenWatch watch;
        for (int tick = 0; tick < 40 * plan.cycle; ++tick, watch.NextTick()) {
            Tick(controller);
            for (const int phase : plan.Phases()) {
                int duration = 0;
                bool isNext = false;
                watch.See(phase, controller.GetIndicationForLights(phase, duration, isNext) ==
                                     INDICATION_GREEN);
            }
        }
        return watch.Seen(plan);
    }

    // When the greens begin in the cycle, once the running signal has followed a change of plan
    std::vector<int> BeginsAfterChange() {
        TSignalController& controller = *Signal().mSignalController;
        Start(controller, 0);
        scheduler.bTimeData = true;
        controller.BeginInterval(false);
        std::map<int, int> begins;
        std::set<int> green;
        for (int tick = 0; tick < 100 * plan.cycle; ++tick) {
            Tick(controller);
            for (const int phase : plan.Phases()) {
                int duration = 0;
                bool isNext = false;
                if (controller.GetIndicationForLights(phase, duration, isNext) != INDICATION_GREEN)
                    green.erase(phase);
                else if (green.insert(phase).second)
                    begins[phase] = scheduler.NetworkTime() % Plan().mTimePlanCycle;
            }
        }
        std::vector<int> all;
        for (const int phase : plan.Phases()) all.push_back(begins[phase]);
        return all;
    }

private:
    const ProgrammedPlan& plan;
};

GreenWatch InController(const ProgrammedPlan& plan, int offset = 0) {
    caldrin::ControllerRig rig;
    rig.Start([&](caldrin::ControllerDatabase& db) {
        db.coordModes = {.coordOperationalMode = 1,
                         .coordCorrectionMode = 2,
                         .coordMaximumMode = 4,
                         .coordForceMode = 3};
        db.pattern[0] = {uint16_t(plan.cycle), uint16_t(offset), 1, 1};
        db.patternOptions[0] = {
            .slowPercent = 50,
            .patternFlags = uint8_t(plan.offsetAtEndOfGreen ? caldrin::kOffsetAtEndOfGreen : 0)};
        for (int phase = 1; phase <= 8; ++phase) {
            caldrin::PhaseRecord& times = db.phase[phase - 1];
            if (plan.split[phase] == 0) times.phaseOptions = 0;
            const bool coordinated = std::ranges::count(plan.reference, phase);
            db.split[0].phase[phase - 1] = {uint16_t(plan.split[phase]),
                                            uint8_t(plan.split[phase] ? 4 : 2), coordinated};
            times.phaseYellowChange = uint8_t(plan.yellow[phase]);
            times.phaseRedClear = uint8_t(plan.red[phase]);
            times.phaseMinimumGreen = 6;
            times.phaseWalk = times.phasePedestrianClear = 0;
        }
        for (const int phase : plan.lagging) {
            uint8_t* left = &db.sequence[0].sequenceData[phase / 5][(phase - 1) % 4];
            std::swap(left[0], left[1]);
        }
        for (auto& ring : db.sequence[0].sequenceData)
            if (!plan.othersInSequence)
                std::ranges::fill(
                    std::ranges::remove_if(ring, [&](int phase) { return plan.split[phase] == 0; }),
                    0);
    });
    rig.Seconds(60 + 4 * plan.cycle); // into step
    GreenWatch watch(10 * rig.work.coord.todUp);
    for (int tick = 0; tick < 25 * plan.cycle; ++tick, rig.Ticks(1), watch.NextTick())
        for (int phase = 1; phase <= 8; ++phase) watch.See(phase, rig.Channel(phase) == 4);
    return watch;
}

// All phases are called. The controller counts in whole seconds, and its rings leave a barrier
// together.
TEST(SamePlan, EditorSimulationAndControllerGiveTheSameGreens) {
    const std::set<int> all = {1, 2, 3, 4, 5, 6, 7, 8};
    const Layout layouts[] = {{all, {2, 6}},
                              {all, {4, 8}},
                              {all, {2}},
                              {all, {6}},
                              {all, {4}},
                              {all, {8}},
                              {{2, 4, 5, 6}, {2, 6}}, // side streets on one side
                              {{1, 2, 6, 8}, {2, 6}},
                              {{2, 4, 5, 6}, {2, 6}, true},
                              {{1, 2, 3, 4, 5, 6}, {2, 6}}, // or one after the other
                              {{1, 2, 5, 6, 7, 8}, {6}},
                              {{2, 4, 6, 8}, {2, 6}}};
    const char* plans = getenv("PLANS"); // of each
    std::mt19937 dice(1);
    for (const Layout& layout : layouts)
        for (int number = 0; number < (plans ? atoi(plans) : 3); ++number) {
            const ProgrammedPlan plan = RandomPlan(dice, layout);
            Simulation simulation(plan);
            const Greens drawn = simulation.InEditor(), simulated = simulation.Run(),
                         emulated = InController(plan).Seen(plan);
            for (const int phase : plan.Phases()) {
                SCOPED_TRACE(testing::Message() << "layout " << &layout - layouts << ", plan "
                                                << number << ", phase " << phase);
                EXPECT_EQ(simulated[phase], drawn[phase]);
                const int late =
                    ModCycle(emulated[phase].begin - drawn[phase].begin + 15, 10 * plan.cycle);
                EXPECT_LE(late, 30);
                EXPECT_NEAR(emulated[phase].length, drawn[phase].length, 15);
            }
        }
}

// As a technician does it from the sheet. Answers the offset, which counts there to the coordinated
// phase of ring 1.
int EnterInController(ProgrammedPlan& plan, const TCTimePlan& drawn) {
    const auto seconds = [](int tenths) { return (tenths + 5) / 10; };
    const TCPhase& first = *drawn.GetCPhaseObject(plan.reference.front());
    for (const int id : plan.Phases()) {
        const TCPhase& phase = *drawn.GetCPhaseObject(id);
        const int begin = ModCycle(phase.mPhaseOffset - first.mPhaseOffset, drawn.mTimePlanCycle);
        plan.split[id] = seconds(begin + phase.mExtendedSplit) - seconds(begin);
    }
    plan.cycle = seconds(drawn.mTimePlanCycle);
    const int green = first.mExtendedSplit - first.PhaseYelPlusRedTime();
    return seconds(first.mPhaseOffset + (plan.offsetAtEndOfGreen ? green : 0)) % plan.cycle;
}

// Whatever its offset refers to, and though its clearances have changed since it was written.
TEST(SamePlan, AStoredPlanBeginsItsGreensAtTheSameSecondsEverywhere) {
    const std::set<int> all = {1, 2, 3, 4, 5, 6, 7, 8};
    const Layout layouts[] = {
        {all, {2, 6}}, {all, {4}}, {{2, 4, 5, 6}, {2, 6}}, {{2, 4, 6, 8}, {2, 6}}};
    const char* plans = getenv("PLANS"); // of each
    std::mt19937 dice(2);
    for (const Layout& layout : layouts)
        for (int number = 0; number < 5 * (plans ? atoi(plans) : 1); ++number) {
            const auto point = static_cast<eRefPos>(number % 5);
            SCOPED_TRACE(testing::Message()
                         << "layout " << &layout - layouts << ", plan " << number);
            ProgrammedPlan plan = RandomPlan(dice, layout);
            Simulation simulation(plan);
            EditorNetwork editor;
            editor.net.OpenFile(simulation.File(".pon"));
            TSTimePlan& drawn = *static_cast<TSSignal*>(editor.net.NetNode(300))->SPlan();
            const auto starts = [&](const TCTimePlan& of) {
                std::vector<int> greens;
                for (const int id : plan.Phases())
                    greens.push_back(of.GetCPhaseObject(id)->mPhaseOffset);
                return greens;
            };
            for (const int id : layout.reference) {
                drawn.GetPhaseObject(id)->SetPhaseData(70, itDontWalkTime);
                drawn.GetPhaseObject(id)->SetPhaseData(number / 5 % 2 == 0, itPedPhase);
            }
            drawn.SetTimePlanData(point, itRefPos);
            drawn.SetTimePlanData(int(dice() % 900), itOffset);
            const std::vector<int> written = starts(drawn);
            editor.net.dataTiming = "AM";
            DataExchange files(editor.net, 0, "%any%");
            const auto stored = simulation.File(number % 2 ? ".csv" : ".dat");
            files.WriteTimings(stored);

            for (const int id : plan.Phases())
                drawn.GetPhaseObject(id)->SetPhaseData(plan.yellow[id] = int(30 + dice() % 13),
                                                       ityellowTime);
            for (const int id : layout.reference)
                drawn.GetPhaseObject(id)->SetPhaseData(int(40 + dice() % 200), itDontWalkTime);
            drawn.SetTimePlanData(drawn.GetTimePlanOffset() + 170, itOffset);
            editor.net.SaveFile(simulation.File(".pon"));
            files.ReadTimings(stored);
            EXPECT_EQ(starts(drawn), written);
            EXPECT_EQ(drawn.RefPos, point);

            simulation.Open();
            simulation.scheduler.dataTimeFile = stored.filename().string();
            simulation.scheduler.DataAccess().TimeRead({.PlanID = "AM"}, simulation.scheduler);
            EXPECT_EQ(starts(simulation.Plan()), written);
            EXPECT_TRUE(simulation.Plan().NextTimePlanChanged());
            const std::vector<int> shown = simulation.BeginsAfterChange();
            for (std::size_t i = 0; i < written.size(); ++i) // but for a tenth at a barrier
                EXPECT_LE(ModCycle(shown[i] - written[i] + 1, drawn.mTimePlanCycle), 2);

            // It counts in whole seconds, and its rings wait for one another.
            const int offset = EnterInController(plan, drawn);
            const GreenWatch emulated = InController(plan, offset);
            for (std::size_t i = 0; i < written.size(); ++i) {
                const int late = emulated.Begin(plan.Phases()[i], plan) - written[i];
                EXPECT_LE(ModCycle(late + 20, drawn.mTimePlanCycle), 60);
            }
        }
}

} // namespace
} // namespace quillon
