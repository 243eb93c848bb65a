#include "adaptive/SslMessages.h"
#include "snmp/SnmpMessage.h"
#include "StationRig.h"
#include <gmock/gmock.h>

namespace feyland {
namespace {

using testing::ElementsAre;

// An intersection that answers the three adaptive objects. It runs a cycle of 90 s until it is told
// better.
struct SimulatedLocal {
    SslStatusContent status{.configEcho = 7,
                            .statusFlags = kReadyForCommands,
                            .reportedCoordPhase = 2,
                            .reportedCycle = 90};
    SslConfigurationContent configuration{.configSeq = 7,
                                          .minSplit = {10, 20, 10, 15, 10, 20, 10, 15}};
    uint32_t cycleBegan = SecondsOf(StationRig::At(14, 5)), clockBehind = 0;
    bool silent = false;
    DetectorSetupContent setup{};
    std::vector<PatternCommandContent> commands;

    void Answer(VariableBinding& binding, uint32_t now) {
        const Oid name = OidFromBer(binding.name.Octets());
        if (name == NemaOid("3.2.12.6.1.1.1.0")) {
            ++status.statusSeq;
            status.controllerTime = now - clockBehind;
            status.cycleTimer = uint8_t((now + 90 - cycleBegan) % 90);
            binding.value.SetOctets(kTagOctets, BytesOf(status));
        } else if (name == NemaOid("3.2.12.6.1.1.2.0")) {
            binding.value.SetOctets(kTagOctets, BytesOf(configuration));
        } else if (binding.value.length == sizeof setup) {
            std::memcpy(&setup, binding.value.data, sizeof setup);
            status.setupEcho = setup.setupSeq;
        } else if (binding.value.length == sizeof commands[0]) {
            std::memcpy(&commands.emplace_back(), binding.value.data, sizeof commands[0]);
            status.patternEcho = commands.back().patternIndex;
            status.statusFlags = 0;
        }
    }
};

// Intersections 1, 2 ... at 10.0.0.1, 10.0.0.2 ..., each downstream of the one before it on path 2.
struct AdaptiveRig : StationRig {
    explicit AdaptiveRig(uint8_t count) : locals(count) {
        LoadDefaults(kAdaptiveOperatingMode);
        s.db.systemEnable = 1;
        s.db.adaptive.ssm[0].ssmMode = kProgression;
        for (uint8_t at = 0; at < count; ++at) {
            s.db.intersectionSetup[at].intersectionAddress = 0x0A000001 + at;
            s.db.intersectionSetup[at].intersectionSection = 1;
            s.db.adaptive.ssm[0].sslNum[2 * (count - at)] = at + 1;
            config[at] = {.maxSplit = {30, 60, 30, 45, 30, 60, 30, 45},
                          .maxCycleTime = 150,
                          .minCycleTime = 60,
                          .detSmooth = 100,
                          .maxGreenBand = 55,
                          .minGreenBand = 20,
                          .coordPhase = {6, 2},
                          .upstreamInt = {0, at},
                          .maxStartReduce = {0, 5},
                          .maxStartIncrease = {0, 5}};
            std::ranges::fill(config[at].targetSaturation, 80);
            std::ranges::fill(config[at].rateLimit, 100);
            std::ranges::fill(locals[at].status.sample, 0xC1);
            // demands 17 44 14 24 / 13 39 18 22
            Copy(locals[at].status.rawGreenUtil, {8, 30, 6, 14, 5, 26, 9, 12});
            locals[at].cycleBegan += 25 * at;
        }
        FMSadaptiveInit(s);
    }

    bool RunUntil(const std::function<bool()>& done, int seconds = 400) {
        for (int step = 0; step < 30 * seconds && !done(); ++step) {
            Step();
            for (BRENIX_UDPIO& datagram : std::exchange(sent, {})) Deliver(datagram);
        }
        return done();
    }

    void Deliver(BRENIX_UDPIO& datagram) {
        const size_t local = datagram.peer[7] - 1u;
        if (local >= locals.size() || locals[local].silent) return;
        SnmpMessage message;
        MessageBuffer answer;
        ASSERT_EQ(SnmpDecodeRequest(message, {datagram.data, datagram.length}), kNoError);
        locals[local].Answer(message.bindings[0], SecondsOf(now));
        message.pdu = kGetResponse;
        SnmpEncodeResponse(message, answer);
        std::ranges::copy(answer.Content(), datagram.data);
        datagram.length = answer.dataLength;
        s.SetUdpRx(datagram);
    }

    std::vector<SimulatedLocal> locals;
    SslConfig* config = s.db.adaptive.ssl;
    SsmContext& context = s.work.adaptive.context[0];
};

TEST(AdaptiveSection, FindsACommonCycleAndSplitsForEachIntersection) {
    AdaptiveRig rig(2);
    SimulatedLocal &head = rig.locals[0], &next = rig.locals[1];
    // demands 22 34 12 32 / 19 37 10 28
    Copy(next.status.rawGreenUtil, {12, 22, 4, 20, 10, 24, 3, 17});
    next.clockBehind = 3605;
    rig.config[1].greenUtilDets[1][2] = 17;
    ASSERT_TRUE(rig.RunUntil([&] { return !next.commands.empty(); }));
    EXPECT_EQ(next.setup.greenUtilDets[6], 17);
    EXPECT_EQ(rig.context.activePath, 2);
    EXPECT_EQ(rig.context.lastError, 0);

    // The head's 44 s are the band; with it the second needs 22 + 44 + 12 + 32 = 110 s. The head
    // has 9 s to spare.
    ASSERT_EQ(head.commands.size(), 1u);
    EXPECT_EQ(head.commands[0].cycleLength, 110);
    EXPECT_THAT(head.commands[0].splits, ElementsAre(20, 44, 17, 29, 16, 48, 21, 25));
    EXPECT_EQ(next.commands[0].cycleLength, 110);
    EXPECT_THAT(next.commands[0].splits, ElementsAre(22, 44, 12, 32, 23, 43, 12, 32));

    // Their cycles end at 14:06:30 and, by a clock 5 s slow, at 14:06:50: seconds 50790 and 50810
    // of the day.
    EXPECT_EQ(head.commands[0].offset, 50790 % 110);
    EXPECT_EQ(head.commands[0].implementTime, SecondsOf(rig.At(14, 6, 10)));
    EXPECT_EQ(next.commands[0].offset, 50810 % 110);
    EXPECT_EQ(next.commands[0].implementTime, SecondsOf(rig.At(13, 6, 30)));

    const auto& outbox = rig.s.state.module.historyOutbox.slot;
    EXPECT_THAT(
        outbox[0].text,
        testing::MatchesRegex(R"(INSERT INTO PATCMD \(.*S7  \) VALUES \( 1,'2009/06/30 14:06:..',)"
                              R"(1246370770,110,80,20,44,17,29,16,48,21,25\))"));
    EXPECT_THAT(outbox[5].text, testing::EndsWith(",12,22,4,20,10,24,3,17,12,22,4,20,10,24,3,17)"));
}

TEST(AdaptiveSection, ArrivalsShiftTheOffsetsDownTheChainForOneCycle) {
    AdaptiveRig rig(3);
    for (int at = 0; const uint8_t fourSamples :
                     {0x00, 0x55, 0xAA}) { // mean occupancies 0, 1 and 2: steps +1, -1 and -2
        SslStatusContent& status = rig.locals[at++].status;
        status.arrivalSeq = 1, status.arrivalOldest = 123, status.arrivalNewest = 3;
        std::ranges::fill(status.packedOccupancy, 0xFF); // outside the eight samples
        status.packedOccupancy[0] = status.packedOccupancy[31] = fourSamples;
    }
    ASSERT_TRUE(rig.RunUntil([&] { return rig.locals[2].commands.size() == 2; }));
    for (int at = 0; const int first : {102, 101, 99}) {
        const auto& commands = rig.locals[at++].commands;
        EXPECT_EQ(commands[0].cycleLength, first);
        EXPECT_EQ(commands[1].cycleLength, 101);
        EXPECT_EQ(commands[1].implementTime - commands[0].implementTime, unsigned(first));
    }
    const auto& slots = rig.context.ssl[2].planSlots;
    EXPECT_EQ(slots[12].startTime, slots[2].startTime + 10 * 101) << "the last fallback";
    EXPECT_FALSE(slots[13].valid);
}

TEST(AdaptiveSection, TakesTheNearestPlanThatAllCanServe) {
    AdaptiveRig rig(2);
    rig.config[1].detSmooth = 25;   // 30 is smoothed to 8
    rig.config[1].maxSplit[0] = 10; // with a band of 44 s it fills 54 + 45 s at most
    rig.config[1].maxSplit[2] = 20, rig.config[1].maxSplit[3] = 25;
    ASSERT_TRUE(rig.RunUntil([&] { return rig.context.planCalculated != 0; }));
    EXPECT_EQ(rig.context.ssl[1].smoothedGreenUtil[1], 8);
    EXPECT_EQ(rig.context.plan.cycleLength, 100) << "101 s were demanded";
    EXPECT_EQ(rig.context.plan.greenBand, 45);
}

// Phase 2 has its ring to itself, beside the left turn 5 and phase 6; the side street is phase 4.
// They demand 20, 19, 44 and 32 s.
struct TRig : AdaptiveRig {
    explicit TRig(AdaptiveMode mode, uint8_t limitOfMissingPhases = 0) : AdaptiveRig(1) {
        s.db.adaptive.ssm[0].ssmMode = mode;
        const uint8_t other = limitOfMissingPhases;
        Copy(config[0].maxSplit, {other, 70, other, 45, 30, 60, other, other});
        Copy(locals[0].configuration.minSplit, {0, 20, 0, 15, 10, 20, 0, 0});
        Copy(locals[0].status.rawGreenUtil, {0, 10, 0, 20, 10, 30, 0, 0});
    }
};

TEST(AdaptiveSection, ServesATWhateverLimitsStandForPhasesThatItLacks) {
    for (const uint8_t limit : {0, 45}) {
        for (const AdaptiveMode mode : {kBalanced, kCriticalMovement}) {
            TRig rig(mode, limit);
            ASSERT_TRUE(rig.RunUntil([&] { return !rig.locals[0].commands.empty(); }));
            EXPECT_EQ(rig.locals[0].commands[0].cycleLength, 95);
            EXPECT_THAT(rig.locals[0].commands[0].splits, ElementsAre(0, 63, 0, 32, 19, 44, 0, 0));
        }
        // The band is as long as the barrier, and wider than 55 s it may not be.
        TRig rig(kProgression, limit);
        ASSERT_TRUE(rig.RunUntil([&] { return !rig.locals[0].commands.empty(); }));
        EXPECT_EQ(rig.locals[0].commands[0].splits[1], 55);
        EXPECT_EQ(rig.locals[0].commands[0].splits[3], 95 - 55);

        TRig quiet(kProgression, limit);
        Clear(quiet.locals[0].status.rawGreenUtil);
        ASSERT_TRUE(quiet.RunUntil([&] { return !quiet.locals[0].commands.empty(); }));
        EXPECT_THAT(quiet.locals[0].commands[0].splits, ElementsAre(0, 30, 0, 30, 10, 20, 0, 0));
    }
}

TEST(AdaptiveSection, ACriticalMovementThatHasGrownSincePlanningGetsWhatTheCycleHolds) {
    TRig rig(kCriticalMovement);
    ASSERT_TRUE(rig.RunUntil([&] { return rig.context.planCalculated != 0; }));
    rig.context.ssl[0].demandSplit[3] = 90;
    ASSERT_TRUE(rig.RunUntil([&] { return !rig.locals[0].commands.empty(); }, 30));
    EXPECT_EQ(rig.locals[0].commands[0].cycleLength, 95);
    EXPECT_GT(rig.locals[0].commands[0].splits[3], 32);
}

TEST(AdaptiveSection, SaysWhyItStartsOver) {
    const struct {
        void (*spoil)(AdaptiveRig&);
        int ssmError, sslError;
    } cases[] = {
        {[](AdaptiveRig& r) { r.locals[1].silent = true; }, kExchangeFailed, kDetectorSetupFailed},
        {[](AdaptiveRig& r) { r.locals[1].silent = true, r.s.db.retryTimes[kEnet0].retries = 9; },
         kExchangeFailed, kRetriesSpent},
        {[](AdaptiveRig& r) { r.locals[1].status.configEcho = 6; }, kVerificationFailed,
         kIndexMismatch},
        {[](AdaptiveRig& r) { r.locals[1].status.reportedCycle = 30; }, kVerificationFailed,
         kNotCoordinated},
        {[](AdaptiveRig& r) { r.locals[1].status.statusFlags |= 0x20; }, kVerificationFailed,
         kStatusError},
        {[](AdaptiveRig& r) { r.locals[1].status.reportedCoordPhase = 6; }, kNoSinglePath, 0},
        {[](AdaptiveRig& r) { r.config[1].upstreamInt[1] = 0; }, kNoPathHead, 0},
        {[](AdaptiveRig& r) { r.config[1].upstreamInt[1] = 2; }, kEndlessChain, 0},
        {[](AdaptiveRig& r) { r.config[1].upstreamInt[1] = 24; }, kEndlessChain, 0},
        {[](AdaptiveRig& r) { r.config[1].minGreenBand = 56; }, kGreenBandReversed, 0},
        {[](AdaptiveRig& r) { r.config[1].maxCycleTime = 59; }, kCycleBoundsReversed, 0},
        {[](AdaptiveRig& r) { Clear(r.locals[1].configuration.minSplit); }, kNoPatternMade,
         kNoSplitAllocation},
        {[](AdaptiveRig& r) { r.s.db.adaptive.ssm[0].sslNum[19] = 200; }, kListChanged, 0},
    };
    for (const auto& each : cases) {
        AdaptiveRig rig(2);
        rig.s.db.syslogLevel = 0;
        each.spoil(rig);
        ASSERT_TRUE(rig.RunUntil([&] { return rig.context.lastError != 0; })) << each.ssmError;
        rig.RunUntil([] { return false; }, 2);
        EXPECT_EQ(rig.context.lastError, each.ssmError);
        EXPECT_EQ(rig.context.ssl[1].errors.ssmErrorCopy, each.ssmError);
        EXPECT_EQ(rig.context.ssl[1].errors.sslError, each.sslError) << each.ssmError;
    }
}

TEST(AdaptiveSection, CollectsDataWithoutCommanding) {
    AdaptiveRig rig(1);
    rig.s.db.adaptive.ssm[0].ssmMode = kDataCollection;
    SslStatusContent& status = rig.locals[0].status;
    status.arrivalSeq = 1, status.arrivalNewest = 3, status.packedVolume[0] = 0b01'10'11'00;
    const auto& outbox = rig.s.state.module.historyOutbox.slot;
    ASSERT_TRUE(rig.RunUntil([&] { return outbox[3].inUse != 0; }));
    EXPECT_EQ(status.statusSeq, 11);
    EXPECT_TRUE(rig.locals[0].commands.empty());
    EXPECT_THAT(outbox[2].text,
                testing::MatchesRegex(
                    R"(INSERT INTO VOLUME \(ID, CURRDT, COORDDUR ,d0,d1,.*,d127\) values )"
                    R"(\( 1,'[^']*',3,1,2,3(,0){125}\))"));

    rig.s.db.adaptive.ssm[0].ssmMode = kAdaptiveOff;
    rig.RunUntil([&] { return !rig.locals[0].commands.empty(); });
    EXPECT_TRUE(rig.locals[0].commands.empty());
    EXPECT_EQ(rig.s.work.adaptive.context[0].mode, kAdaptiveOff);
}

} // namespace
} // namespace feyland
