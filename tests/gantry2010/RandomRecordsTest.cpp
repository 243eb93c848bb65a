// Records that no careful caller would pass: the engine answers, stays inside the record and comes
// back.
#include "TestIntersection.h"
#include <chrono>
#include <gtest/gtest.h>
#include <random>

namespace {

class RecordMaker {
public:
    explicit RecordMaker(uint64_t seed) : random(seed) {}

    void Make(T_HCM_SIGNAL_IN& r) {
        if (Chance(3))
            FillWithNoise(r);
        else
            SpoilIntersection(r);
        r.maxIterations = 1 + Below(6);
        r.MultiPeriod = Below(5);
        for (auto& served : r.TimerPhaseAssign[1]) {
            if (served[0] < 0 || served[0] > 8) served[0] = Below(9);
            for (int slot = 1; slot <= 3; ++slot)
                if (served[slot] < 0 || served[slot] > 18) served[slot] = Below(19);
        }
        for (int32_t& timer : r.TimerProtPermWithShared[1])
            if (timer > 8) timer = Below(9);
    }

private:
    int Below(int n) { return int(random() % uint64_t(n)); }
    bool Chance(int oneIn) { return Below(oneIn) == 0; }

    void FillWithNoise(T_HCM_SIGNAL_IN& r) {
        auto* bytes = reinterpret_cast<unsigned char*>(&r);
        for (std::size_t n = 0; n < sizeof r; ++n) bytes[n] = static_cast<unsigned char>(random());
        SetTexts(r);
    }
    void SetTexts(T_HCM_SIGNAL_IN& r) {
        static constexpr std::string_view words[] = {
            "", "Lead", "Lag", "--", "Prot.", "Perm.", "Pr/Pm", "Split", "Yes", "No", "L+T", "T"};
        for (auto* fields : {&r.PhaseMovementN[1], &r.PhaseSequenceN[1], &r.PhaseLeftModeN[1]})
            for (RecordText& text : *fields) text = words[Below(std::size(words))];
        for (auto* fields : {&r.IntRightLaneInfluenceN[1], &r.IntLaneGroupVolumeUseN[1],
                             &r.IntLaneAssignN[1], &r.IntParkingPresenceN[1]})
            for (RecordText& text : *fields) text = words[Below(std::size(words))];
        for (auto& labels : r.TimerGroupAssignedLanes[1])
            for (RecordText& text : labels) text = words[Below(std::size(words))];
        r.AreaType[1] = r.Phase2Direction[1] = "";
    }
    void SpoilIntersection(T_HCM_SIGNAL_IN& r) {
        TestIntersection i;
        for (const int through : {2, 4, 6, 8}) {
            if (Chance(2))
                i.LeftWithThrough(through, Chance(2) ? "Perm." : "Split");
            else
                i.ProtectedLeft(through, Chance(2) ? "Prot." : "Pr/Pm");
            i.Lanes(through, Below(3), Below(4), Below(2));
            i.Volumes(through, float(Below(300)), float(Below(2000)), float(Below(300)));
        }
        r = *i;
        if (Chance(4)) SetTexts(r);
        constexpr float floats[] = {0, -1, 1e-30f, 1e30f, -1e30f, 499.95f, 5000, INFINITY, NAN};
        constexpr int32_t ints[] = {0, -1, 1, 2, 1000000, INT32_MAX, INT32_MIN};
        // The numbers between the texts
        constexpr struct {
            std::size_t from, to;
        } numbers[] = {
            {offsetof(T_HCM_SIGNAL_IN, MultiPeriod), offsetof(T_HCM_SIGNAL_IN, PhaseMovementN)},
            {offsetof(T_HCM_SIGNAL_IN, PhaseProtRightN),
             offsetof(T_HCM_SIGNAL_IN, IntRightLaneInfluenceN)},
            {offsetof(T_HCM_SIGNAL_IN, IntInitialQueN),
             offsetof(T_HCM_SIGNAL_IN, IntLaneGroupVolumeUseN)},
            {offsetof(T_HCM_SIGNAL_IN, IntLaneGroupVolumeN),
             offsetof(T_HCM_SIGNAL_IN, IntLaneAssignN)},
            {offsetof(T_HCM_SIGNAL_IN, IntReceivedLanesN),
             offsetof(T_HCM_SIGNAL_IN, IntParkingPresenceN)},
            {offsetof(T_HCM_SIGNAL_IN, IntParkingManeuversN),
             offsetof(T_HCM_SIGNAL_IN, TimerGroupAssignedLanes)},
            {offsetof(T_HCM_SIGNAL_IN, TimerGroupVolume), sizeof(T_HCM_SIGNAL_IN)}};
        for (int spoilt = Below(40); spoilt > 0; --spoilt) {
            const auto& part = numbers[Below(std::size(numbers))];
            auto* at = reinterpret_cast<unsigned char*>(&r) + part.from +
                       4 * std::size_t(Below(int(part.to - part.from) / 4));
            if (Chance(3))
                std::memcpy(at, &ints[Below(std::size(ints))], 4);
            else
                std::memcpy(at, &floats[Below(std::size(floats))], 4);
        }
    }

    std::mt19937_64 random;
};

} // namespace

// RANDOM_RECORD_SECONDS=300 keeps on with new records for five minutes.
TEST(SignalizedIntersection, SurvivesAnyRecord) {
    const char* seconds = std::getenv("RANDOM_RECORD_SECONDS");
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 0);
    struct Guarded {
        uint32_t before = 0x5AFE5AFE;
        T_HCM_SIGNAL_IN record;
        uint32_t after = 0x5AFE5AFE;
    };
    const auto g = std::make_unique<Guarded>();
    uint64_t seed = seconds ? std::random_device{}() : 1;
    int computed = 0, made = 0;
    for (; made < 300 || std::chrono::steady_clock::now() < end; ++made, ++seed) {
        SCOPED_TRACE(seed);
        if (seconds) std::fprintf(stderr, "\r%llu ", static_cast<unsigned long long>(seed));
        RecordMaker(seed).Make(g->record);
        const int result = HCM_Signalized(&g->record);
        ASSERT_TRUE(result == 0 || result == 2);
        computed += result == 0;
        ASSERT_TRUE(g->before == 0x5AFE5AFE && g->after == 0x5AFE5AFE);
    }
    EXPECT_GT(computed, made / 2);
}

// What the random records found
TEST(SignalizedIntersection, AStopThatNeverEndsStaysInsideTheCurves) {
    TestIntersection i;
    for (const int through : {2, 4, 6, 8}) i.Volumes(through, 80, 400, 50);
    i->AccelRate = 1e-30f;
    EXPECT_EQ(i.Run(), 0);
}

TEST(SignalizedIntersection, ALongCycleStaysInsideTheCurves) {
    TestIntersection i;
    i.Pretimed();
    for (const int through : {2, 4, 6, 8}) i.Volumes(through, 80, 400, 50);
    i->PhaseMaxGreenN[1][2] = 600;
    EXPECT_EQ(i.Run(), 0);
    EXPECT_GT(i->CycleLength[1], 600);
}
