#include "ControllerRig.h"
#include "timing/PhaseSet.h"
#include <gtest/gtest.h>
#include <random>

namespace caldrin {
namespace {

constexpr int kRed = 1, kYellow = 2, kGreen = 4;
// channels: 1-8 the phases, 9-12 overlaps, 13-16 the walks of phases 2, 4, 6 and 8
constexpr int kWatched = 16;
constexpr uint8_t kParents[4][2] = {{1, 2}, {3, 4}, {2, 3}, {8, 5}};
constexpr int kEntryMinimum = 3; // seconds

void ConfigurePatterns(ControllerDatabase& db) {
    constexpr int kSplits[3][4] = {{15, 35, 15, 25}, {20, 45, 20, 35}, {13, 24, 14, 24}};
    for (uint8_t n = 0; n < 3; ++n) {
        const int* split = kSplits[n];
        db.pattern[n] = {uint16_t(split[0] + split[1] + split[2] + split[3]), uint16_t(17 * n),
                         uint8_t(n + 1), uint8_t(1 + 5 * n)};
        for (int p = 0; p < 8; ++p)
            db.split[n].phase[p] = {uint16_t(split[p % 4]), uint8_t(p % 4 == 1 ? 4 : 2), p == 1};
    }
}

// No preempt shortens a clearance here, so that every one can be held against its phase's.
void ConfigurePreempts(ControllerDatabase& db) {
    db.preempt[0] = {.preemptMinimumDuration = 20,
                     .preemptTrackGreen = 10,
                     .preemptDwellGreen = 6,
                     .preemptTrackPhase = {4, 7},
                     .preemptCyclingPhase = {1, 2, 6, 8},
                     .preemptCyclingPed = {2},
                     .preemptExitPhase = {4, 8}};
    db.preempt[1] = {.preemptControl = kFlashInDwell,
                     .preemptTrackGreen = 7,
                     .preemptDwellGreen = 5,
                     .preemptTrackPhase = {3},
                     .preemptCyclingPhase = {2, 6},
                     .preemptExitPhase = {2, 6}};
    db.preempt[2] = {
        .preemptControl = kNotLocked, .preemptDwellGreen = 5, .preemptCyclingPhase = {2, 5}};
    db.preempt[3] = {.preemptDelay = 3,
                     .preemptDwellGreen = 8,
                     .preemptMaximumPresence = 40,
                     .preemptCyclingPhase = {3, 8}};
    db.preempt[4] = {.preemptControl = kYieldsToRunning,
                     .preemptLink = 3,
                     .preemptDwellGreen = 5,
                     .preemptCyclingPhase = {1, 6}};
    db.preempt[5] = {
        .preemptControl = kYieldsToFlash, .preemptDwellGreen = 4, .preemptCyclingPhase = {4}};
    for (int n = 0; n < kPreempts; ++n) {
        db.preempt[n].preemptMinimumGreen = kEntryMinimum;
        db.preempt[n].preemptMinimumWalk = 2;
        db.preempt[n].preemptEnterPedClear = 6;
        db.preemptOptions[n] = {.preemptOptions =
                                    uint8_t(kPreemptEnabled | (n == 2 ? kKeepsCoordination : 0)),
                                .preemptExtendCall = uint8_t(n),
                                .preemptTrackOverlap = {2},
                                .preemptCyclingOverlap = {1, 2, 4}};
        db.preemptDwell[n] = {0, n == 3, 255, 255, 255, 255};
    }
    db.preemptOptions[1].preemptExitClearance = {0, 50, 30};
    db.priorityRecord[0] = {
        .serviceTime = 10, .options = 1, .priorityPhases = {4, 8}, .holdOffTime = 30};
    db.priorityRecord[1] = {
        .serviceTime = 8, .options = 1 | 16, .priorityPhases = {2}, .holdOffTime = 30};
}

void Configure(ControllerDatabase& db) {
    db.comm.unitBackupTime = 0;
    for (int p = 0; p < 8; ++p) {
        db.phase[p].phaseYellowChange = 30 + 2 * p;
        db.phase[p].phaseRedClear = 22 - 2 * p;
        if (p % 4 == 1)
            db.phase[p].phaseOptions = db.phase[p].phaseOptions | kFlashEntry | kFlashExit;
    }
    for (uint8_t n = 0; n < 4; ++n)
        db.overlap[n] = {
            {kParents[n][0], kParents[n][1]}, {}, kNormalOverlap, uint8_t(n % 2 * 2), 36, 12};
    ConfigurePatterns(db);
    ConfigurePreempts(db);
}

// What a cabinet's conflict monitor checks, and the lengths of the intervals.
class WholeDay : public testing::Test, public ControllerRig {
protected:
    static PhaseSet PhasesOf(int channel) {
        if (channel <= 8) return BitOf(channel);
        if (channel <= 12) return SetOf(kParents[channel - 9]);
        return BitOf(2 * (channel - 12));
    }
    bool Conflict(int a, int b) const {
        return !(PhasesOf(a) & (PhasesOf(b) | ConcurrentWithAny(work.plan, PhasesOf(b))));
    }
    int Yellow(int channel) const {
        return channel <= 8 ? db.phase[channel - 1].phaseYellowChange : 36;
    }
    int RedClearance(int channel) const {
        if (channel <= 8) return db.phase[channel - 1].phaseRedClear;
        return channel <= 12 ? 12 : 0;
    }

    void Watch() {
        ++now;
        if (work.preempt.preemptKind) lastPreempted = now;
        if (work.preempt.preemptChannelFlash || work.preempt.preemptPhaseFlash) {
            for (const Signal& signal : shown) ASSERT_EQ(signal.colour, kRed) << "flash began";
            return;
        }
        for (int channel = 1; channel <= kWatched; ++channel) {
            const int lit = Channel(channel),
                      colour = channel > 12 && lit & kYellow ? kYellow : lit;
            if (colour != shown[channel - 1].colour) Change(channel, colour);
        }
    }

    static int Next(int colour) {
        if (colour == kRed) return kGreen;
        return colour == kGreen ? kYellow : kRed;
    }

    void Change(int channel, int colour) {
        SCOPED_TRACE(testing::Message()
                     << "channel " << channel << " turns " << colour << " at tick " << now
                     << ", preempt " << +work.preempt.preemptSelected << " in state "
                     << +work.preempt.preemptSeqState);
        const Signal before = std::exchange(shown[channel - 1], {colour, now});
        const int lasted = now - before.since;
        const bool walksAgain = channel > 12 && before.colour == kYellow && colour == kGreen;
        if (!walksAgain) ASSERT_EQ(colour, Next(before.colour));
        if (colour == kYellow && channel <= 8)
            ASSERT_GE(lasted, lastPreempted >= before.since ? 10 * kEntryMinimum : 50);
        if (colour == kRed && channel <= 12) ASSERT_GE(lasted, Yellow(channel));
        if (before.colour == kYellow && channel > 12)
            ASSERT_GE(lasted, lastPreempted >= before.since ? 60 : 100);
        for (int other = 1; other <= kWatched && colour == kGreen; ++other) {
            if (!Conflict(channel, other)) continue;
            ASSERT_EQ(shown[other - 1].colour, kRed) << "against channel " << other;
            ASSERT_GE(now - shown[other - 1].since, RedClearance(other))
                << "after channel " << other;
        }
    }

    void Disturb() {
        if (random() % 8 == 0) Detector(1 + 8 * (random() % 8), random() % 3 == 0);
        if (random() % 30 == 0) PedButton(2 + 2 * (random() % 4), random() % 6 == 0);
        constexpr uint8_t kCommands[] = {1, 2, 3, 1, 2, 3, kPatternFree, kPatternFlash};
        if (random() % 4000 == 0) db.coordModes.coordOperationalMode = kCommands[random() % 8];
        const int betweenCalls = now / 18000 % 2 ? 30000 : 5000;
        for (uint8_t& call : work.remote.controls.preemptControlState)
            if (random() % (call ? 250 : betweenCalls) == 0) call = !call;
        if (random() % 5000 == 0)
            work.remote.remotePreempt = 7 + random() % 2, work.remote.remotePreemptMinutes = 1;
    }

    struct Signal {
        int colour = kRed, since = -1000;
    } shown[kWatched];
    int now = 0, lastPreempted = -1;
    std::mt19937 random{uint32_t(GTEST_FLAG_GET(random_seed))};
};

// Two hours, unless CALDRIN_HOURS asks for more; --gtest_random_seed gives another day.
TEST_F(WholeDay, NoConflictShowsNoClearanceIsCutAndEveryCallIsServed) {
    const char* hours = getenv("CALDRIN_HOURS");
    Start(Configure);
    TicksUntil([&] { return Channel(1) == kRed && !work.unit.unitFlashHold; });
    PhaseSet dwelt = 0;
    int coordinated = 0;
    while (now < 36000 * (hours ? atoi(hours) : 2)) {
        Disturb();
        Ticks(1);
        ASSERT_NO_FATAL_FAILURE(Watch());
        ASSERT_FALSE(work.monitor.alarmServiceFault)
            << "tick " << now << ", preempt " << +work.preempt.preemptSelected << " fault "
            << +work.monitor.preemptFault;
        if (work.preempt.preemptSeqState == kSeqDwell) dwelt |= BitOf(work.preempt.preemptSelected);
        coordinated += work.coord.coordActive != 0;
    }
    EXPECT_EQ(dwelt, 0xFF);
    EXPECT_GT(coordinated, now / 5);
}

} // namespace
} // namespace caldrin
