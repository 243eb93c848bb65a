#include "Central.h"
#include "snmp/MessageNames.h"
#include "snmp/StationObjects.h"
#include <gmock/gmock.h>

namespace feyland {
namespace {

using testing::ElementsAre;

struct StationAgent : testing::Test, Central {
    void SetUp() override { LoadDefaults(); }

    // STMP is too short for the station's UDP input: it comes over a serial line.
    Octets Stmp(const Octets& request) {
        Octets reply;
        s.serialLine[0] = [&](const MessageBuffer& message) {
            reply.assign(message.data, message.data + message.dataLength);
        };
        s.ReceiveOnLine(1, SNMPQUEUE, request);
        Step();
        s.serialLine[0] = nullptr;
        return reply;
    }
};

TEST(StationObjects, NumbersStayAsFilesHoldThem) {
    const std::pair<int, const char*> kRows[] = {
        {114, ".1.3.6.1.2.1.7.1"}, {147, ".1.3.6.1.2.1.10.33.1"},
        {155, "3.2.2.1"},          {160, "3.2.12.4.1.2.1.2"},
        {193, "4.1.1.7.3.1.1"},    {224, "4.1.3.1.1.3"},
        {242, "4.2.6.3.1"},        {254, "4.2.6.5.1"},
        {268, "4.2.10.1.1"},       {296, "4.2.10.6.1.1.2"},
        {314, "4.2.10.9.1.1.8"},   {341, "4.2.10.11.1"},
        {367, "4.2.10.14.1.1.1"},  {403, "4.2.10.19.1"},
        {439, "4.2.10.25.1.1.2"},  {442, "4.2.10.26.3"},
    };
    for (const auto& [number, name] : kRows)
        EXPECT_EQ(FindRowByOid(Name(name).Octets()), StationObjectTable().Numbered(number)) << name;
    EXPECT_EQ(FindRowByOid(Name("4.2.10.26.4").Octets()), nullptr);
}

TEST(StationObjects, NoTwoWritableInstancesShareAByte) {
    std::vector<bool> taken(sizeof(StationState));
    for (const SnmpObject& row : StationObjectTable()) {
        if (row.access == kReadOnly || row.access == kSpecial || row.indexColumn ||
            row.flags & kConstant)
            continue;
        std::vector<Place> places{row.at};
        for (const auto [limit, stride] : row.level)
            for (size_t first = 0, count = places.size(); first < count; ++first)
                for (int index = 1; index < limit; ++index)
                    places.push_back(places[first] + index * stride);
        for (const Place place : places)
            for (Place at = place; at < place + row.size + (row.type == kCountedText); ++at) {
                ASSERT_FALSE(taken.at(at)) << "object " << row.number;
                taken[at] = true;
            }
    }
}

TEST(StationObjects, NamesForTheLog) {
    EXPECT_STREQ(SnmpResultName(4).text, "unknown error code (0004)");
    EXPECT_STREQ(SnmpResultName(0x8003).text, "snmp_err_badver");
    EXPECT_STREQ(CommandTypeName(12), "?Cmd?  ");
    EXPECT_STREQ(OperationName(5), "stmpSETNRep");
    char text[20];
    OidToText(Name("4.2.10").Octets(), text);
    EXPECT_STREQ(text, "1.3.6.1.4.1.1206.4");
}

TEST_F(StationAgent, SetsAreCheckedByTheirRows) {
    const std::tuple<const char*, SnmpValue, int> kCases[] = {
        {"4.2.10.2.2.1.2.49", Number(1, kTagIpAddress), kNoSuchName},
        {"4.2.10.2.2.1.2.48", Number(0xC0A80102, kTagIpAddress), kNoError},
        {"4.2.10.2.2.1.2.48", Number(1), kBadValue},
        {"4.2.10.1.2.1.3.1", TextValue("a\nb"), kBadValue},
        {".1.3.6.1.2.1.1.4.0", TextValue("a\r\nb"), kNoError},
        {".1.3.6.1.2.1.1.4.0", Value({'\r', 0}), kNoError},
        {".1.3.6.1.2.1.1.4.0", TextValue("a\r"), kBadValue},
        {"4.2.6.5.1.0", TextValue("1234567"), kBadValue},
        {"4.2.10.11.1.0", Number(1440), kBadValue},
        {"4.2.10.11.1.0", Number(65535), kNoError},
        {"4.2.10.11.1", Number(5), kNoSuchName},
        {"4.2.10.11.2.0", Number(7), kNoError},
        {"4.2.10.3.2.1.2.1.6", Number(254), kNoSuchName},
        {"4.2.10.3.2.1.2.1.7", Number(3), kNoError},
        {"4.2.10.3.2.1.4.1.6", Number(3), kNoError},
        {"4.2.10.4.2.1.2.18", Value({1}), kNoSuchName},
        {"4.2.10.5.3.1.4.6.1", Value({1}), kNoSuchName},
        {"4.2.10.6.1.1.1.6", TextValue("secret"), kNoSuchName},
        {"4.2.10.9.1.1.1.1", Number(1), kNoSuchName},
        {"4.2.10.18.4.1.4.3.2.5.4", Number(17), kNoError},
        {"4.2.10.12.3.1.3.100.2", Value({0, 5}), kNoError},
        {"4.2.6.3.3.2.1.5.95", Number(24), kNoError},
        {"4.2.6.3.3.5.1.5.24.16", Name("4.2.1.5.3.1.101"), kBadValue},
        {"4.2.6.3.3.5.1.5.24.16", Name("4.2.1.5.3.1.1.100"), kNoError},
    };
    for (const auto& [name, value, status] : kCases) EXPECT_EQ(Set(name, value), status) << name;
    const Bytes image = BytesOf(s.db);
    EXPECT_THAT(image.subspan(44528 + 47 * 88, 4), ElementsAre(2, 1, 168, 192));
    EXPECT_EQ(image[62810 + 4 * (2 * 216 + 1 * 36 + 4 * 6 + 3)], 17);
    EXPECT_THAT(image.subspan(58250 + 99 * 30 + 10, 3), ElementsAre(0, 5, 2));
    EXPECT_EQ(image[71222 + 95 * 8 - 1], 23);
    EXPECT_EQ(image[73157], 100);
    EXPECT_EQ(Get("4.2.10.11.2.0"), 48);
    EXPECT_EQ(Get("4.2.10.18.4.1.2.3.2.5.4"), 5);
    ASSERT_EQ(Ask(kGetNextRequest, "4.2.10.3.2.1.2.1.12", Number(0)), kNoError);
    EXPECT_EQ(OidFromBer(answer.name.Octets()), NemaOid("4.2.10.3.2.1.2.2.1"));
    s.db.generalParms.masterID = 1;
    EXPECT_EQ(Get("4.2.10.11.1"), 65535);
}

TEST_F(StationAgent, ARequestForMoreThanTenObjectsIsAnswered) {
    uint8_t area[400];
    BerWriter request(area); // from behind
    for (int binding = 0; binding < 11; ++binding) {
        const size_t behind = request.Written().size();
        request.BerEncodeInteger(kTagInteger, 0);
        request.BerEncodeValue(Name("4.2.10.1.1.0"));
        request.BerEncodeHeader(kTagSequence, request.Written().size() - behind);
    }
    request.BerEncodeHeader(kTagSequence, request.Written().size());
    for (const int number : {0, 0, 77}) request.BerEncodeInteger(kTagInteger, number);
    request.BerEncodeHeader(kGetRequest, request.Written().size());
    request.BerEncodeValue(TextValue("public"));
    request.BerEncodeInteger(kTagInteger, 0);
    request.BerEncodeHeader(kTagSequence, request.Written().size());

    SnmpMessage reply;
    ASSERT_EQ(SnmpDecodeRequest(reply, Exchange(request.Written())), kNoError);
    EXPECT_EQ(std::pair(reply.requestId.integer, reply.errorStatus), std::pair(77u, 1u));
}

TEST_F(StationAgent, StrangersGetNothingAndUsersNoSecret) {
    for (const char* community : {"publi", "public ", ""})
        EXPECT_EQ(Ask(kGetRequest, "4.2.10.1.1.0", Number(0), community), kSilence);
    EXPECT_EQ(Ask(kSetRequest, "4.2.10.24.2.0", Number(5), "public"), kNoSuchName);
    ASSERT_EQ(Set("4.2.6.5.3.1.3.1", Number(1, kTagGauge)), kNoError);
    EXPECT_EQ(Ask(kSetRequest, "4.2.10.24.2.0", Number(5), "public"), kNoError);
    EXPECT_EQ(Ask(kGetRequest, "4.2.6.5.1.0", Number(0), "public"), kNoSuchName);
    EXPECT_EQ(Ask(kGetRequest, "4.2.10.6.1.1.1.1", Number(0), "public"), kNoError);
    EXPECT_TRUE(Answered().empty());

    Set("4.2.6.2.1.0", 2);
    Set("4.2.6.2.1.0", 1);
    const auto shows = [&](const char* community, std::string_view secret) {
        std::string state;
        for (uint32_t at = 0;
             Ask(kGetRequest, "3.2.2.1", Value(MemoryHeader(0, at, 512)), community) == kNoError;
             at += 512)
            state.append(reinterpret_cast<char*>(answer.value.data) + 6, 512);
        return state.size() > 2 * sizeof s.db && state.find(secret) != state.npos;
    };
    EXPECT_TRUE(shows("centralkeeper", "centralkeeper"));
    EXPECT_TRUE(shows("public", "Section 03"));
    EXPECT_FALSE(shows("public", "centralkeeper"));
    EXPECT_FALSE(shows("public", "public"));
    EXPECT_EQ(log.Count("centralkeeper") + log.Count("public"), 0);

    s.db.network[2].address = {10, 0, 0, 8};
    Step(3);
    EXPECT_EQ(Get("4.2.10.1.1.0"), -1);
    s.db.network[1].address = {10, 0, 0, 9};
    Step(3);
    EXPECT_EQ(Get("4.2.10.1.1.0"), 3);
    Clear(s.db.communityLengths);
    EXPECT_EQ(Ask(kGetRequest, "4.2.10.1.1.0", Number(0), ""), kSilence);
}

TEST_F(StationAgent, ATransactionIsDroppedOrCommitted) {
    const char *kMode = "4.2.6.2.1.0", *kCycle = "4.2.10.11.3.1.2.2.7";
    EXPECT_EQ(Set(kMode, 3), kBadValue);
    Set(kMode, 2);
    Set(kCycle, 77);
    EXPECT_EQ(Get(kCycle), 77);
    Set(kMode, 1);
    EXPECT_EQ(Get(kCycle), 30);

    Set(kMode, 2);
    Set(kCycle, 88);
    Set("4.2.10.11.1.0", 61);
    SnmpResolution cycle;
    SnmpValue inUse;
    SNMP_GetObjectSpec(s, cycle, NemaOid(kCycle));
    SNMP_GetObjectValue(s, cycle, inUse);
    EXPECT_EQ(std::tuple(inUse.integer, uint16_t(s.db.reSync)), std::tuple(30, 0));
    Set(kMode, 3);
    EXPECT_EQ(Get(kMode), 6);
    Set(kMode, 1);
    Seconds(7);
    EXPECT_EQ(FileContent(file).substr(57900, 1) + FileContent(file).at(57902 + 2 * (48 + 6)),
              "\x3D\x58");
}

TEST_F(StationAgent, AnswersAreStoredPastTheAccessCodeAndStartNoSave) {
    SnmpResolution period;
    ASSERT_EQ(SNMP_GetObjectSpec(s, period, NemaOid("4.2.10.13.2.1.5.96")), kNoError);
    EXPECT_EQ(StoreAnswer(s, period, Number(10000)), kBadValue);
    EXPECT_EQ(StoreAnswer(s, period, Value({1})), kBadValue);
    EXPECT_EQ(StoreAnswer(s, period, Number(300)), kNoError);
    EXPECT_EQ(s.work.sensors.sample[95].sensorPeriod, 300);
    ASSERT_EQ(SNMP_GetObjectSpec(s, period, NemaOid("4.2.10.14.1.1.1.1")), kNoError);
    EXPECT_EQ(StoreAnswer(s, period, Number(30)), kNoError);
    EXPECT_EQ(s.frame.database.dbChangeMask, 0u);
}

TEST_F(StationAgent, ADefinitionIsCheckedBeforeItIsUsed) {
    const char* kStatus = "4.2.10.6.1.1.2.10";
    ASSERT_EQ(Set(kStatus, 2), kNoError);
    for (int variable = 1; variable <= kMessageVariables; ++variable) {
        EXPECT_EQ(Set(kStatus, 1), kNoSuchName);
        Set("4.2.10.5.3.1.3.10." + std::to_string(variable), variable == 24 ? 22 : 5);
    }
    const auto stationSide = [&](std::string_view name) {
        SnmpValue octets = Name(name);
        octets.tag = kTagOctets;
        Set("4.2.10.4.2.1.3.22", octets);
        return Set(kStatus, 1);
    };
    EXPECT_EQ(stationSide("4.2.6.2.1"), kNoSuchName);
    EXPECT_EQ(log.Count("<12>Failed to recognize ssm object  1.3.6.1.4.1.1206.4.2.6.2.1 "), 1);
    EXPECT_EQ(stationSide("4.2.6.3.1"), kNoError);
    EXPECT_EQ(Get(kStatus), 1);
    Set("4.2.10.5.3.1.4.10.24", Value({0}));
    EXPECT_EQ(Set(kStatus, 1), kNoSuchName) << "an index without an intersection's object";
}

TEST_F(StationAgent, StmpReadsAndWritesADynamicObject) {
    const char* kStatus = "4.1.3.3.1.2.5";
    EXPECT_EQ(Set("4.1.3.1.1.3.5.1", Name("4.2.10.24.2.0")), kGenErr);
    EXPECT_EQ(Set(kStatus, 1), kBadValue);
    EXPECT_EQ(Set(kStatus, 2), kNoError);
    EXPECT_EQ(Set(kStatus, 2), kGenErr);
    EXPECT_EQ(Set("4.1.3.1.1.3.5.1", Name("4.2.6.3.3.5.1.5.1.1")), kBadValue);
    EXPECT_EQ(Set("4.1.3.1.1.3.5.1", Name("4.2.10.24.2.0")), kNoError);
    EXPECT_EQ(Set("4.1.3.1.1.3.5.2", Name("4.2.10.11.3.1.2.3.48")), kNoError);
    EXPECT_EQ(Set(kStatus, 1), kNoError);
    EXPECT_THAT(Stmp({0x85}), ElementsAre(0xC5, 3, 0x84, 30));
    EXPECT_EQ(Stmp({0x95, 1, 2, 99}).at(0), 0xD5);
    EXPECT_EQ(std::tuple(uint16_t(s.db.backupTime), s.db.pattern[2][47].patternLength),
              std::tuple(258, 99));
}

TEST_F(StationAgent, TheMemoryObjectKeepsToItsAreas) {
    const auto write = [&](uint8_t area, uint32_t address, const Octets& data) {
        return Set("3.2.2.1", Value(MemoryHeader(area, address, uint16_t(data.size()), data)));
    };
    EXPECT_EQ(Ask(kGetRequest, "3.2.2.1", Value(MemoryHeader(1, 44214, 2))), kNoError);
    EXPECT_THAT(Answered(), ElementsAre(0xB6, 0xAC, 0, 1, 2, 0, 0xDE, 0xC0));
    EXPECT_EQ(Ask(kGetRequest, "3.2.2.1", Value(MemoryHeader(1, 0, 513))), kTooBig);
    EXPECT_EQ(Ask(kGetRequest, "3.2.2.1", Value(MemoryHeader(5, 336, 1))), kBadValue);
    for (const uint8_t area : {1, 2, 6, 7}) EXPECT_EQ(write(area, 0, {1}), kNoSuchName);
    EXPECT_EQ(write(4, 42439, {1}), kBadValue);
    EXPECT_EQ(write(0, STATION_PLACE(module.queues), {1}), kBadValue);

    EXPECT_EQ(write(4, 73527 - 44222, {0, 9}), kNoError);
    EXPECT_EQ(std::tuple(s.db.run, uint16_t(s.db.dstParameters.timeBaseSyncRef)), std::tuple(1, 9));
    EXPECT_GE(s.frame.database.dbSaveDelay, 9);

    s.db.backupTime = 0;
    EXPECT_EQ(write(3, 7, {9, 1}), kNoError);
    Step(3);
    EXPECT_GE(s.work.unit.centralContactCountdown, 998);
    EXPECT_THAT(s.work.unit.furtherHold, ElementsAre(999, 0));
    EXPECT_EQ(s.work.unit.clockAndStatus.holdStatus, 2);
}

TEST_F(StationAgent, TheUdpGroupReportsTheHostsCounters) {
    std::ranges::copy(std::array<uint16_t, 4>{11, 40000, 13, 30000}, s.state.module.linkCounter);
    // read directly: a request's datagram would bring counters of its own
    std::vector<uint32_t> reported;
    for (unsigned column = 1; column <= 4; ++column) {
        SnmpResolution object;
        SnmpValue value{};
        ASSERT_EQ(SNMP_GetObjectSpec(s, object, ParseOid("1.3.6.1.2.1.7") + column + 0), kNoError);
        ASSERT_EQ(SNMP_GetObjectValue(s, object, value), kNoError);
        reported.push_back(value.integer);
    }
    EXPECT_THAT(reported, ElementsAre(13, 0, 70000, 11));
}

TEST_F(StationAgent, TheConsoleOpensOnce) {
    std::string typed;
    s.serialLine[1] = [&](const MessageBuffer& message) {
        typed.assign(message.data, message.data + message.dataLength);
    };
    EXPECT_EQ(Set("3.2.2.3", TextValue("\2ATZ\r!")), kNoError);
    EXPECT_EQ(Set("3.2.2.3", TextValue("\2ATH\r")), kNoSuchName);
    EXPECT_EQ(typed, "ATZ\r");
    s.ReceiveOnLine(2, TRANSQUEUE, Octets{'O', 'K'});
    Get("3.2.2.3");
    EXPECT_THAT(Answered(), ElementsAre('O', 'K'));
    Get("3.2.2.3");
    EXPECT_THAT(Answered(), ElementsAre(' ', ' ', ' '));
}

} // namespace
} // namespace feyland
