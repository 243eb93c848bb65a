#include "snmp/SnmpMessage.h"
#include "StationRig.h"
#include "transport/PmppFrame.h"
#include <gmock/gmock.h>

namespace feyland {
namespace {

using testing::ElementsAre;
using Octets = std::vector<uint8_t>;

Octets Framed(const PmppHeader& header, Octets data) {
    const size_t length = data.size();
    data.resize(1024);
    data.resize(PmppEncodeFrame(header, data, length).value_or(0));
    return data;
}

std::optional<Octets> Unframed(Octets frame) {
    auto length = uint16_t(frame.size());
    if (PmppDecodeFrame(frame.data(), length) != 0) return {};
    return Octets(frame.begin(), frame.begin() + length);
}

TEST(PmppFrame, CarriesAddressEscapesAndCheckSequence) {
    // "123456789" has the published check sequence 906E; '1' is the address byte of station 12.
    EXPECT_EQ(Framed({12, false, '3', '2'}, {'4', '5', '6', '7', '8', '9'}),
              (Octets{0x7E, '1', '2', '3', '4', '5', '6', '7', '8', '9', 0x6E, 0x90, 0x7E}));
    const struct {
        uint16_t station;
        bool broadcast;
        Octets head;
    } cases[] = {{5, false, {0x7E, 0x15, 0x13, 0xC1, 0x7D, 0x5E, 0x7D, 0x5D}},
                 {63, true, {0x7E, 0xFF, 0x03, 0xC1}},
                 {31, false, {0x7E, 0x7D, 0x5D, 0x13}},
                 {100, false, {0x7E, 0x90, 0x03, 0x13}},
                 {9000, false, {0x7E, 0xA0, 0x18, 0x03, 0x13}}};
    for (const auto& each : cases) {
        Octets frame = Framed({each.station, each.broadcast, kPmppSnmp, kPmppPoll}, {0x7E, 0x7D});
        EXPECT_EQ(Octets(frame.begin(), frame.begin() + each.head.size()), each.head);
        frame.insert(frame.begin(), {0x7D, 0x11, 0x7E, 0x7E});
        EXPECT_EQ(Unframed(frame), (Octets{0x7E, 0x7D}));
        frame[frame.size() - 2] ^= 1;
        EXPECT_FALSE(Unframed(frame));
    }
    const PmppHeader header{5, false, kPmppSnmp, kPmppPoll};
    EXPECT_FALSE(Unframed(Framed(header, {1})));
    EXPECT_TRUE(Unframed(Framed(header, Octets(577))));
    EXPECT_FALSE(Unframed(Framed(header, Octets(578))));
    EXPECT_TRUE(Framed(header, Octets(600, 0x7E)).empty()) << "too long once escaped";
}

// Intersections 3 and 4 in section 2, at 10.0.0.3 and 10.0.0.4. Nothing is sent unless the test
// triggers it.
struct TransportTest : testing::Test, StationRig {
    TransportTest() {
        LoadDefaults();
        s.db.generalParms.stationID = 1;
        s.db.sectionSetup[1].sectionAddress = 0x0A0000FF;
        for (const uint8_t number : {3, 4})
            s.db.intersectionSetup[number - 1] = {
                0x0A000000u + number, 2, uint16_t(number + 20), kUDPIP, kEnet0, 5001};
        Seconds(1);
        Clear(s.work.sections.control);
        s.queues.QueueMoveAll(COMMANDQUEUE, FreeQueue);
        ResetExchange(s);
        FMSstartupReset(s);
        sent.clear();
    }
    void TearDown() override {
        Seconds(8);
        EXPECT_GE(s.queues[FreeQueue].count, kPoolSize - 1)
            << "all buffers but the input image are home";
    }

    void Send(CommandSlotNumber slot) {
        FMStriggerCommand(s, 1, slot);
        FMScommand(s);
        Step();
    }
    static SnmpMessage Decoded(ConstBytes octets) {
        SnmpMessage message;
        EXPECT_EQ(SnmpDecodeRequest(message, octets), kNoError);
        return message;
    }
    SnmpMessage LastRequest() const { return Decoded({sent.back().data, sent.back().length}); }
    static Octets AnswerTo(SnmpMessage request, const std::vector<uint32_t>& values) {
        request.pdu = kGetResponse;
        for (size_t at = 0; at < values.size(); ++at)
            request.bindings[at].value.SetInteger(kTagInteger, values[at]);
        MessageBuffer buffer;
        SnmpEncodeResponse(request, buffer);
        return {buffer.data, buffer.data + buffer.dataLength};
    }
    void Receive(uint8_t from, const Octets& octets) {
        BRENIX_UDPIO datagram{.peer = {2, 0, 0, 161, 10, 0, 0, from},
                              .length = uint16_t(octets.size())};
        std::ranges::copy(octets, datagram.data);
        s.SetUdpRx(datagram);
        Step(3);
    }

    IntersectionStatus& reported = s.work.sections.intersection[2];
};

TEST_F(TransportTest, AnUnansweredRequestIsSentThreeTimes) {
    s.db.commandSetup[1][kPatternSlot - 1].commandIntersection = kEachIntersection;
    Send(kPatternSlot);
    EXPECT_THAT(std::span(sent[0].peer, 8), ElementsAre(2, 0, 0x13, 0x89, 10, 0, 0, 3));
    std::vector<int> runs;
    for (int run = 1; run < 110; ++run) {
        const size_t before = sent.size();
        Step();
        if (sent.size() > before) runs.push_back(run);
    }
    EXPECT_THAT(runs, ElementsAre(33, 66, 99));
    EXPECT_EQ(sent[3].peer[7], 4);
    EXPECT_EQ(s.work.sections.counters[2].requestCount, 3);
    EXPECT_EQ(LastRequest().requestId.integer, 32762u);
}

TEST_F(TransportTest, StatusComesInTwoRequestsAndOnlyFromTheRightAnswer) {
    Send(kStatusSlot);
    ASSERT_EQ(LastRequest().bindingCount, 8u);
    Receive(4, AnswerTo(LastRequest(), {9, 9, 9, 9, 4, 9, 9, 9}));
    EXPECT_EQ(reported.localPattern, 0) << "another's";
    EXPECT_EQ(s.work.unit.centralContactCountdown, 0) << "nor is it a central system's";
    Receive(3, AnswerTo(LastRequest(), {17, 300, 64, 32, 2, 0, 88, 4711}));
    EXPECT_THAT((std::vector<int>{reported.localPattern, reported.shortAlarmStatus,
                                  reported.localSyncStatus, reported.localStatusWord2}),
                ElementsAre(17, 0, 88, 4711));
    EXPECT_EQ(log.Count("<13>Varbind mismatch Seq-32761[varsdefined=8, varsaccepted=7]"), 1);
    Receive(3, AnswerTo(LastRequest(), {1, 0, 0, 1, 0, 0, 0, 0}));
    EXPECT_EQ(reported.localSpecFunct, 0x09);
    EXPECT_EQ(s.frame.database.dbChangeMask, 0u) << "answers start no save";

    const std::function<void(SnmpMessage&)> spoilers[] = {
        [](SnmpMessage& m) { ++m.requestId.integer; },
        [](SnmpMessage& m) { m.errorStatus = kGenErr; },
        [](SnmpMessage& m) { m.bindings[7].name.data[9] ^= 1; },
        [](SnmpMessage& m) { --m.bindingCount; }};
    Send(kStatusSlot);
    for (const auto& spoil : spoilers) {
        SnmpMessage request = LastRequest();
        spoil(request);
        const size_t before = sent.size();
        Receive(sent.back().peer[7], AnswerTo(request, std::vector<uint32_t>(8, 2)));
        EXPECT_EQ(sent.size(), before + 1) << "the next goes out at once";
    }
    EXPECT_EQ(reported.localPattern, 17);
    EXPECT_EQ(reported.localSpecFunct, 0x09);
    EXPECT_EQ(s.work.sections.intersection[3].localPattern, 0);
}

TEST_F(TransportTest, TheFirstStatusAfterANewEventHasTheSectionSynchronised) {
    s.db.controlMode[1].ssmSystemSyncControlEnable = kEnabled;
    s.work.sections.timeBase.currentEventMinute = 360;
    Send(kStatusSlot);
    for (const int asked : {1, 0, 0}) { // the third is the next intersection's status
        Receive(sent.back().peer[7], AnswerTo(LastRequest(), std::vector<uint32_t>(8, 1)));
        EXPECT_EQ(std::exchange(s.work.sections.control[1].syncRequest, 0), asked);
    }
}

TEST_F(TransportTest, SensorsAreAskedForInPairs) {
    for (const uint8_t sensor : {5, 40, 96})
        s.db.sensor[sensor - 1] = {3, uint8_t(sensor / 5), 10, 100};
    Send(kDetectorSlot);
    EXPECT_EQ(OidFromBer(LastRequest().bindings[6].name.Octets()), NemaOid("4.2.1.2.5.4.1.1.8"));
    Receive(3, AnswerTo(LastRequest(), {1, 60, 11, 50, 1, 60, 12, 212}));
    ASSERT_EQ(LastRequest().bindingCount, 4u);
    Receive(3, AnswerTo(LastRequest(), {1, 60, 13, 70}));
    Seconds(1);
    const auto& snapshot = s.work.sections.snapshot.sensor;
    EXPECT_THAT((std::vector{snapshot[4].volume, snapshot[39].status, snapshot[95].occupancy}),
                ElementsAre(11, 212, 70));
    EXPECT_EQ(sent.size(), 2u);
}

TEST_F(TransportTest, ABroadcastGoesOutOnceAndItsEchoIsNoAnswer) {
    s.db.controlMode[1].manualSpecFunct = s.work.sections.status[1].commandedSpecFunct = 0x82;
    Send(kSpecFunctSlot);
    const SnmpMessage request = LastRequest();
    EXPECT_EQ(sent[0].peer[7], 255);
    for (int function = 0; function < 8; ++function)
        EXPECT_EQ(request.bindings[function].value.integer, function == 1 || function == 7);
    Receive(3, {sent[0].data, sent[0].data + sent[0].length});
    Seconds(4);
    EXPECT_EQ(s.work.exchange.expectedEchoes, 1u);
    EXPECT_EQ(s.work.sections.counters[2].responseCount, 0);
    EXPECT_EQ(sent.size(), 1u);

    s.db.commandSetup[1][kPatternSlot - 1].commandIntersection = kEachIntersection;
    Send(kPatternSlot);
    Receive(3, AnswerTo(LastRequest(), {}));
    EXPECT_EQ(s.work.sections.counters[2].responseCount, 1) << "not taken for the missing echo";
}

TEST_F(TransportTest, FramedRequestsAndDefinitionsWithGaps) {
    s.db.intersectionSetup[2].ifType = kPMPIP;
    s.db.messageDefinition[4].variable[1] = {};
    Send(kStatusSlot);
    const auto request = Unframed({sent[0].data, sent[0].data + sent[0].length});
    ASSERT_TRUE(request);
    EXPECT_EQ(sent[0].data[1], 23 << 2 | 1);
    Receive(3, Framed({23, false, kPmppSnmp, kPmppPoll},
                      AnswerTo(Decoded(*request), {0x7E, 64, 32, 2, 0, 88, 4711})));
    EXPECT_EQ(reported.localPattern, 0x7E);
    EXPECT_EQ(reported.unitAlarmStatus1, 64);
}

TEST_F(TransportTest, SerialLinesCarryPollsAndPassACentralSystemThrough) {
    s.db.intersectionSetup[2].ifType = kT2NPN, s.db.intersectionSetup[2].ifPhysAddress = kAsync3;
    s.db.intersectionSetup[3].intersectionSection = 0;
    std::vector<MessageBuffer> toLocal, toCentral;
    s.serialLine[2] = [&](const MessageBuffer& message) { toLocal.push_back(message); };
    s.serialLine[0] = [&](const MessageBuffer& message) { toCentral.push_back(message); };
    const auto fromLocal = [&](const Octets& octets) {
        s.ReceiveOnLine(3, AS2CMDRESPQUEUE[1], octets, 23), Step(2);
    };
    const auto fromCentral = [&](ConstBytes octets, uint16_t to) {
        s.ReceiveOnLine(1, AS1CMDRESPQUEUE, octets, to), Step(2);
    };

    Send(kStatusSlot);
    EXPECT_EQ(toLocal.at(0).stationAddress, 23);
    fromLocal({0x30, 0xFF});
    Seconds(4); // garbage, then silence, must not block the line
    Send(kStatusSlot);
    ASSERT_EQ(toLocal.size(), 5u);
    fromLocal(AnswerTo(Decoded(toLocal[4].Content()), {17, 0, 0, 0, 2, 0, 0, 0}));
    EXPECT_EQ(reported.localPattern, 17);
    Seconds(4);

    fromCentral(Octets{1, 2, 3}, 23);
    EXPECT_THAT(toLocal.back().Content(), ElementsAre(1, 2, 3));
    fromLocal({4, 5});
    EXPECT_THAT(toCentral.at(0).Content(), ElementsAre(4, 5));
    fromCentral(toLocal[0].Content(), 1);
    EXPECT_EQ(Decoded(toCentral.at(1).Content()).errorStatus, unsigned(kNoSuchName))
        << "the station's own agent answers";
}

} // namespace
} // namespace feyland
