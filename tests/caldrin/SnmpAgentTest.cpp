#include "ControllerRig.h"
#include "SafeFileWriter.h"
#include "snmp/ObjectTable.h"
#include <gmock/gmock.h>
#include <random>

namespace caldrin {
namespace {

using Octets = std::vector<uint8_t>;
using testing::ElementsAre;

SnmpValue Value(const Octets& octets) {
    SnmpValue value{};
    return value.SetOctets(kTagOctets, octets), value;
}
SnmpValue Value(int number) {
    SnmpValue value{};
    return value.SetInteger(kTagInteger, number), value;
}
SnmpValue Name(std::string_view name) {
    SnmpValue value{};
    return OidToBer(NemaOid(name), value), value;
}

class Agent : public testing::Test, public ControllerRig {
protected:
    static constexpr int kSilence = -1;

    void SetUp() override { Start(); }

    Octets Exchange(ConstBytes request) {
        BRENIX_UDPIO datagram{.peer = {2, 0, 0, 161, 10, 0, 0, 9},
                              .length = uint16_t(request.size())};
        std::ranges::copy(request, datagram.data);
        c.SetUdpRx(datagram);
        Steps(2);
        c.GetUdpTx(datagram);
        return {datagram.data, datagram.data + (datagram.valid ? datagram.length : 0)};
    }

    int Ask(uint8_t pdu, std::string_view name, const SnmpValue& value,
            std::string_view community = "centralkeeper") {
        MessageBuffer request{};
        BuildManagerRequest(pdu, community, {Name(name), value}, request);
        sent.emplace_back(request.data, request.data + request.dataLength);
        SnmpMessage reply;
        if (SnmpDecodeRequest(reply, Exchange(request.Content()))) return kSilence;
        const SnmpValue& got = reply.bindings[0].value;
        answer.assign(got.Octets().begin(), got.Octets().end());
        number = got.integer;
        return int(reply.errorStatus);
    }
    int Set(std::string_view name, const SnmpValue& value) { return Ask(kSetRequest, name, value); }
    int Get(std::string_view name) { return Ask(kGetRequest, name, Value(0)); }

    // What a user community finds in an upload buffer.
    Octets Fetch(uint8_t buffer) {
        Ask(kGetRequest, "3.2.2.2", Value(Octets{uint8_t(60 + buffer)}), "public");
        const Octets at = answer;
        if (Ask(kGetRequest, "3.2.2.1", Value({at[0], at[1], at[2], 0, at[4], at[5]}), "public"))
            return {};
        return {answer.begin() + 6, answer.end()};
    }

    uint32_t number = 0;
    Octets answer;
    std::vector<Octets> sent;
};

TEST(ObjectTable, NumbersStayAsFilesHoldThem) {
    const ObjectTable& objects = ControllerObjects();
    for (const auto& [number, name] : {std::pair{147, "3.2.12.1.3.1"},
                                       {148, "3.2.12.1.3.1"},
                                       {473, "4.2.1.1.2.1.4"},
                                       {725, "4.2.6.5.3.1.3"}})
        EXPECT_EQ(objects.Numbered(number)->oid, NemaOid(name))
            << "an object that was added needs a number of its own, see Row::Numbered";
    for (const SnmpObject& object : objects) {
        EXPECT_EQ(objects.Numbered(object.number), &object) << "two have number " << object.number;
        EXPECT_EQ(objects.Holding(object.oid), &object) << "said twice: " << object.number;
    }
    EXPECT_EQ(objects.Numbered(0), nullptr);
}

TEST(ObjectTable, AnObjectThatIsAddedMovesNoNumber) {
    const ObjectTable objects({{.oid = NemaOid("4.3")},
                               {.oid = NemaOid("4.2"), .number = 4},
                               {.oid = NemaOid("4.1"), .flags = kTwoNumbers}});
    std::vector<std::pair<int, int>> found; // the last part of the name, by number
    for (int number = 0; number <= 5; ++number)
        if (const SnmpObject* object = objects.Numbered(number))
            found.emplace_back(number, object->oid.Ids().back());
    EXPECT_THAT(found,
                ElementsAre(std::pair(1, 1), std::pair(2, 1), std::pair(3, 3), std::pair(4, 2)));
}

TEST(Ber, IntegersTakeTheFewestOctetsAndReadBack) {
    for (const auto& [number, octets] : {std::pair<uint32_t, Octets>{127, {2, 1, 0x7F}},
                                         {128, {2, 2, 0, 0x80}},
                                         {1u << 31, {2, 5, 0, 0x80, 0, 0, 0}}}) {
        uint8_t area[16];
        BerWriter out(area);
        out.BerEncodeInteger(kTagInteger, number);
        ConstBytes written = out.Written();
        EXPECT_THAT(written, testing::ElementsAreArray(octets));
        SnmpValue value;
        EXPECT_EQ(BerDecodeValue(value, written, 40), kNoError);
        EXPECT_EQ(value.integer, number);
    }
}

TEST_F(Agent, StrangersGetNothingAndUsersNoSecret) {
    for (const char* community : {"publi", "public ", ""})
        EXPECT_EQ(Ask(kGetRequest, "4.2.1.1.1.0", Value(0), community), kSilence);
    EXPECT_EQ(work.snmp.agent.snmpInASNParseErrs, 3u);
    const auto window = [](uint8_t area, uint32_t at, uint8_t length) {
        return Value({uint8_t(at), uint8_t(at >> 8), uint8_t(at >> 16), area, length, 0});
    };
    for (const SnmpValue& secret : {window(1, 45610, 3), window(1, 19753, 1),
                                    window(0, STATE_PLACE(transaction.communities), 9),
                                    window(0, STATE_PLACE(instance), 99)}) {
        EXPECT_EQ(Ask(kGetRequest, "3.2.2.1", secret, "public"), kNoSuchName);
        EXPECT_EQ(Ask(kGetRequest, "3.2.2.1", secret), kNoError);
    }
    EXPECT_EQ(Ask(kGetRequest, "3.2.2.1", window(1, 92, 2), "public"), kNoError);
    EXPECT_THAT(answer, ElementsAre(92, 0, 0, 1, 2, 0, 35, 15));
    db.ports.ip[2].address = {10, 0, 0, 8};
    EXPECT_EQ(Get("4.2.1.1.1.0"), kSilence);
    db.ports.ip[2].address = {};
    c.database.DatabaseClear();
    EXPECT_EQ(Ask(kGetRequest, "4.2.1.1.1.0", Value(0), ""), kSilence);
}

TEST_F(Agent, EveryKindOfBlockCanBeReadAndWrittenBack) {
    db.phase[1].phaseMaximum2 = 300;
    ASSERT_EQ(Set("4.2.1.11.1.0", Value({0, 0, 2, 1})), kNoError);
    ASSERT_EQ(Get("4.2.1.11.2.0"), kNoError);
    EXPECT_THAT(answer, ElementsAre(0, 0, 2, 1, 0, 1, 5, 10, 5, 10, 25, 255, 35, 15, 0, 0, 0, 0, 0,
                                    0, 0, 0, 0, 0, 2, 4, 0x21, 1, 2, 5, 6));
    EXPECT_EQ(Set("4.2.1.11.2.0", Value(answer)), kGenErr);
    EXPECT_EQ(Set("4.2.1.11.1.0", Value({0, 7, 1, 1, 1, 1, 0, 9})), kBadValue);
    EXPECT_EQ(work.snmp.blockErrorStatus, 8);

    Set("4.2.6.2.1.0", Value(2));
    for (uint8_t type = 0; type <= 18; ++type) {
        ASSERT_EQ(Set("4.2.1.11.1.0", Value({0, type, 2, 3, 2, 2})), kNoError) << int(type);
        ASSERT_EQ(Get("4.2.1.11.2.0"), kNoError) << int(type);
        EXPECT_EQ(Set("4.2.1.11.2.0", Value(answer)), type == 15 ? kGenErr : kNoError) << int(type);
    }
    EXPECT_EQ(Set("4.2.1.11.2.0", Value({0, 4, 3, 1, 16, 1, 0, 1, 3, 1, 44, 1})), kNoError);
    EXPECT_THAT(BytesOf(c.state.transaction.split[2].phase[15]), ElementsAre(44, 1, 3, 1));
    EXPECT_EQ(db.split[2].phase[15].splitTime, 0);
}

TEST_F(Agent, ADayPlansActionHasAShortNameAndTheStandardsOne) {
    const uint8_t& action = db.dayPlan[2].event[4].dayPlanActionNumber;
    for (const auto& [name, status, number] : {std::tuple{"5.3.1.7", kNoError, 7},
                                               {"5.3.1.1.12", kNoError, 12},
                                               {"5.3.1.1", kNoError, 1},
                                               {"5.3.1.2.9", kBadValue, 1},
                                               {"5.3.1.1.101", kBadValue, 1},
                                               {"5.3.1.1.9.1", kBadValue, 1},
                                               {"5.3.1", kBadValue, 1},
                                               {"5.4.1.1.9", kBadValue, 1}}) {
        EXPECT_EQ(Set("4.2.6.3.3.5.1.5.3.5", Name("4.2.1." + std::string(name))), status) << name;
        EXPECT_EQ(action, number) << name;
    }
    ASSERT_EQ(Get("4.2.6.3.3.5.1.5.3.5"), kNoError);
    EXPECT_EQ(OidFromBer(answer), NemaOid("4.2.1.5.3.1.1"));
}

TEST_F(Agent, CommandsAndPollingDoNotPutASaveOff) {
    ASSERT_EQ(Set("4.2.1.1.2.1.4.2", Value(17)), kNoError);
    for (int second = 0; second < 7; ++second) {
        ASSERT_EQ(Set("4.2.1.4.14.0", Value(254)), kNoError);          // the system's pattern
        ASSERT_EQ(Set("4.2.1.3.14.1.3.1", Value(1)), kNoError);        // a special function
        ASSERT_EQ(Set("4.2.1.2.2.1.15.1", Value(1)), kNoError);        // a detector's reset
        ASSERT_EQ(Set("4.2.1.11.1.0", Value({0, 0, 2, 1})), kNoError); // which block is read next
        Seconds(1);
    }
    EXPECT_EQ(ReadWholeFile(File()).at(88 + 34 + 2), 17);
}

TEST_F(Agent, TheMakersObjectsReachTheirPlacesInTheFile) {
    for (const auto& [name, offset] : {std::pair{"1.1.1.3.2", 632 + 20 + 1},
                                       {"1.10.1.3.2", 1883},
                                       {"2.4.1.17.2.3", 4070 + 18 * 18 + 16},
                                       {"2.7.1.7.3.8", 7622 + 23 * 6 + 4},
                                       {"3.6.0", 48},
                                       {"4.11.0", 7876},
                                       {"4.12.1.3.48", 8229 + 47 * 18},
                                       {"5.1.1.2.32", 12269},
                                       {"6.1.1.8.2", 14429 + 32},
                                       {"9.4.0", 17752},
                                       {"9.8.1.12.3.4", 18488 + 11 * 46 + 44},
                                       {"36.14.1.2.64", 16826 + 126}}) {
        EXPECT_EQ(Set("3.2.12.1." + std::string(name), Value(7)), kNoError) << name;
        EXPECT_EQ(BytesOf(db)[offset], 7) << name;
    }
    EXPECT_TRUE(c.database.state.dbChangeMask & kIoMapChanged);
}

TEST_F(Agent, ReportsAreFetchedAndAcknowledged) {
    Start([](ControllerDatabase& stored) {
        stored.detectorSettings = {.volumeOccupancyPeriod = 20};
    });
    for (int second = 0; second < 45; ++second, Seconds(1))
        Detector(2, second == 30 || second == 33);
    const Octets report = Fetch(kVolumeOccupancyBuffer);
    ASSERT_EQ(report.size(), 18u + 3 * 64);
    EXPECT_EQ(std::tuple(report[8], report[18], report[21]), std::tuple(20, 0, 2))
        << "the period, and two detectors' volumes";
    EXPECT_EQ(Set("3.2.2.2", Value({63, 209, 0})), kNoSuchName);
    EXPECT_EQ(Set("3.2.2.2", Value({63, 210, 0})), kNoError);
    EXPECT_TRUE(Fetch(kVolumeOccupancyBuffer).empty());

    ASSERT_GT(TicksUntil([&] { return db.signatureKnown; }, 7000), 0);
    EXPECT_THAT(Fetch(kStreamBuffer),
                ElementsAre(0, 0, db.globalSetIDParameter & 0xFF, db.globalSetIDParameter >> 8));
    EXPECT_TRUE(Fetch(kStreamBuffer).empty());
}

TEST_F(Agent, ADamagedLogIndexOpensNoSecret) {
    db.logs.eventLogIndex = 65535;
    Ask(kGetRequest, "3.2.2.2", Value(Octets{68}), "public");
    constexpr Place kAt = STATE_PLACE(transaction.communities);
    EXPECT_EQ(Ask(kGetRequest, "3.2.2.1",
                  Value({uint8_t(kAt), uint8_t(kAt >> 8), uint8_t(kAt >> 16), 0, 16, 0}), "public"),
              kNoSuchName);
}

TEST_F(Agent, TheStoredEventLogIsServed) {
    db.eventLog[9] = {2, 1, 41, 5000};
    db.eventLog[3] = {2, 2, 17, 4000};
    db.eventLog[4] = {2, 3}; // free
    Get("4.2.6.4.7.0");
    EXPECT_EQ(number, 2u);
    Ask(kGetNextRequest, "4.2.6.4.4.1.3.2.1", Value(0));
    EXPECT_EQ(number, 17u);
    EXPECT_EQ(Get("4.2.6.4.4.1.3.2.3"), kNoSuchName);
}

TEST_F(Agent, AClockSetByWholeWeeksFindsItsDayPlan) {
    Start([](ControllerDatabase& stored) {
        stored.schedule[0] = {0, 0, 0xFE, 0};
        stored.schedule[1] = {0, 1 << 15, 0xFE, 6};
    });
    for (const auto& [seconds, plan] :
         {std::pair{1244462400u, 0}, {1244462400u + 7 * 86400, 6}}) { // 8 and 15 June
        SnmpValue time;
        time.SetInteger(kTagCounter, seconds);
        ASSERT_EQ(Set("4.2.6.3.1.0", time), kNoError);
        Seconds(4);
        EXPECT_EQ(work.timeBase.search.activeDayPlanIndex, plan);
    }
}

TEST_F(Agent, TheTerminalGreetsThenPassesRepliesAndRepeatsTheLast) {
    db.ports.portFunction[2].asyncLine = 4;
    c.serialLine[3] = [&](const MessageBuffer& message) {
        c.ReceiveOnLine(4, TRANSQUEUE, message.Content().last(1));
    };
    ASSERT_EQ(Set("3.2.2.3", Value({2, 2, 'h', 'i'})), kNoError);
    Get("3.2.2.3");
    EXPECT_THAT(answer, ElementsAre('F', 6, 1, ' ', ' ', ' ', ' ', ' ', ' '));
    Get("3.2.2.3");
    Set("3.2.2.3", Value(Octets{1}));
    Get("3.2.2.3");
    EXPECT_THAT(answer, ElementsAre('F', 1, 2, 'i'));
    EXPECT_EQ(Set("3.2.2.3", Value({2, 1, 'x'})), kNoSuchName);
}

// Well-formed requests, which get much further than mutated ones, against a running unit.
TEST_F(Agent, NoAcceptedValueDoesHarm) {
    const char* wanted = std::getenv("FUZZ_ROUNDS");
    std::mt19937 random(27);
    const ObjectTable& objects = ControllerObjects();
    for (int round = 0; round < (wanted ? std::atoi(wanted) : 4000); ++round) {
        if (round % 2000 == 0)
            Start([](ControllerDatabase& stored) { stored.coordModes.coordOperationalMode = 0; });
        c.database.state.dbSaveDelay = 5;
        const SnmpObject& object =
            random() % 8 ? objects.begin()[random() % objects.size()]
                         : *std::ranges::find(objects, NemaOid("3.2.2.1"), &SnmpObject::oid);
        if (object.flags & kAdminOnly) continue;
        ObjectIndexes index{};
        for (int level = 0; level < object.Levels(); ++level)
            index[level] = uint8_t(1 + random() % object.level[level].limit);
        Octets octets(object.handler == kMemoryWindow ? 14 : random() % (object.size + 1));
        for (uint8_t& octet : octets) octet = uint8_t(random() % (random() % 4 ? 17 : 256));
        if (object.handler == kMemoryWindow)
            octets[0] *= 4, octets[1] = octets[2] = octets[5] = 0, octets[3] %= 7, octets[4] = 8;
        VariableBinding binding{.value = Value(octets)};
        if (IsIntegerTag(object.Tag()))
            binding.value.SetInteger(object.Tag(), uint32_t(random() >> random() % 32));
        OidToBer(object.NameOf(index), binding.name);
        MessageBuffer request{};
        BuildManagerRequest(random() % 8 ? kSetRequest : kGetRequest, c.communities.admin, binding,
                            request);
        ASSERT_FALSE(Exchange(request.Content()).empty()) << round;
        Detector(int(random() % kDetectors + 1), random() % 2);
    }
}

TEST_F(Agent, StmpReadsAndWritesADynamicObjectAndMutatedRequestsDoNoHarm) {
    EXPECT_EQ(Set("4.1.3.1.1.3.5.1", Name("4.2.1.1.2.1.4.2")), kGenErr);
    EXPECT_EQ(Set("4.1.3.3.1.2.5", Value(1)), kBadValue);
    Set("4.1.3.3.1.2.5", Value(2));
    EXPECT_EQ(Set("4.1.3.1.1.3.5.1", Name("4.2.1.1.2.1.4.2")), kNoError);
    EXPECT_EQ(Set("4.1.3.1.1.3.5.2", Name("4.2.1.4.9.1.3.2.6")), kNoError);
    Set("4.1.3.3.1.2.5", Value(1));
    EXPECT_THAT(Exchange(Octets{0x95, 12, 4, 0}), ElementsAre(0xE5)) << "a split of 1024 s";
    EXPECT_THAT(Exchange(Octets{0xC0, 0x85}), ElementsAre(0xC0, 0xC5, 5, 0, 0));
    EXPECT_EQ(Exchange(Octets{0x95, 12, 1, 2}).at(0), 0xD5);
    EXPECT_EQ(std::tuple(db.phase[1].phaseMinimumGreen, uint16_t(db.split[1].phase[5].splitTime)),
              std::tuple(12, 258));
    EXPECT_TRUE(Exchange(Octets{0x8E}).empty());

    Set("4.2.6.2.1.0", Value(2));
    Set("4.2.1.11.2.0", Value({0, 4, 3, 1, 16, 1, 0, 1, 3, 1, 44, 1}));
    Set("4.2.6.2.1.0", Value(3));
    Set("3.2.2.1", Value({84, 0, 0, 1, 4, 0, 1, 2, 3, 4}));
    Set("3.2.2.2", Value({68, 0, 0}));
    Set("3.2.2.3", Value({2, 2, 'h', 'i'}));
    for (const char* name : {"3.2.2.1", "3.2.2.2", "3.2.2.3"})
        Ask(kGetRequest, name, Value({64, 0, 0, 1, 4, 0}));
    Ask(kGetNextRequest, "4.2.6.3.3.5.1.5.32.16", Value(0));
    Set("3.2.2.1", Value({11, 0, 0, 3, 4, 0, 2, 5, 1, 7}));
    Set("3.2.12.1.36.4.1.2.9", Value(200));
    Set("3.2.12.1.9.8.1.3.1.1", Value({1, 2, 3}));
    sent.push_back({0x95, 12, 1, 2});
    const char* wanted = std::getenv("FUZZ_ROUNDS");
    std::mt19937 random(28);
    for (int round = wanted ? std::atoi(wanted) : 4000; round > 0; --round) {
        if (round % 1000 == 999) Start(); // the requests may have locked their sender out
        Octets request = sent[random() % sent.size()];
        for (int spoilt = int(random() % 3); spoilt >= 0; --spoilt)
            request[request.size() - 1 -
                    random() %
                        (random() % 4 ? std::min<size_t>(request.size(), 20) : request.size())] =
                uint8_t(random() >> (random() % 2 ? 24 : 29));
        if (random() % 20 == 0) request.resize(random() % 1025);
        c.fileOutputEnabled = false;
        c.database.state.dbSaveDelay = 5;
        Exchange(request);
    }
    EXPECT_GE(c.queues[FreeQueue].count, 60);
}

} // namespace
} // namespace caldrin
