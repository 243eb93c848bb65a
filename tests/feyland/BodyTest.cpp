#include "Central.h"
#include "Cfms.h"
#include "Eventually.h"
#include <gmock/gmock.h>

namespace feyland {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

struct StationBody : testing::Test, Central {
    void QueueDatagram(const Octets& content, uint8_t firstOctet = 0) {
        MessageBuffer* message = s.queues.Take();
        message->firstOctet = firstOctet;
        message->SetContent(content);
        s.queues.QueuePut(UDPOUTQUEUE, message);
    }
    std::string Clock() const {
        const DateTime& t = s.frame.clock.localDateTime;
        return testing::PrintToString(std::tuple(+t.day, +t.hour, +t.minute, +t.second));
    }
};

TEST_F(StationBody, WithoutAFileItRestsAndWritesNone) {
    Seconds(70);
    EXPECT_THAT(log.lines, testing::Contains("<14>Dbase Size is 42442"));
    EXPECT_EQ(log.Count("Action OID"), 0);
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_EQ(Get("4.2.10.1.1.0"), -1);
}

TEST_F(StationBody, ChangesAreSavedAtTheSixthSecondAndAResetReadsThem) {
    LoadDefaults();
    for (int change = 0; change < 3; ++change) {
        s.NoteChange();
        Seconds(1);
    }
    Seconds(4);
    EXPECT_FALSE(std::filesystem::exists(file));
    Seconds(1);
    EXPECT_EQ(std::filesystem::file_size(file), 91496u);
    EXPECT_EQ(log.Count("<15>writing to database"), 1);
    s.db.backupTime = 1;
    s.queues.Take();
    s.Reset();
    EXPECT_EQ(s.db.backupTime, 900);
    EXPECT_EQ(s.queues[FreeQueue].count, kPoolSize - 1) << "all but the input image";
}

TEST_F(StationBody, TheConfiguredLogLevelOutlastsTheLoading) {
    s.db.syslogLevel = 0;
    s.database.Save();
    s.Reset();
    EXPECT_EQ(log.Count("Dbase Size"), 2);
    s.db.syslogLevel = 5;
    log.lines.clear();
    for (const int priority : {kLogNotice, kLogInfo})
        s.SyslogSend(priority, "<%d>%s", std::string(600, 'x').c_str());
    EXPECT_THAT(log.lines, ElementsAre("<13>" + std::string(507, 'x')));
}

TEST_F(StationBody, OneDatagramAStepWaitsUntilTheHostHasRoom) {
    QueueDatagram({7});
    QueueDatagram({1, 2}, 0xC0);
    QueueDatagram({8});
    s.Run();
    s.Run();
    BRENIX_UDPIO out{.valid = 1, .linkCounter = {11, 12, 13, 14}};
    s.GetUdpTx(out);
    EXPECT_EQ(std::tuple(out.valid, out.length), std::tuple(1, 0));
    out.valid = 0;
    s.GetUdpTx(out);
    EXPECT_THAT(std::span(out.data, out.length), ElementsAre(0xC0, 1, 2));
    EXPECT_THAT(s.state.module.linkCounter, ElementsAre(11, 12, 0, 0));

    s.SetUdpRx({.length = 1, .data = {9}});
    s.SetUdpRx({.length = 3, .data = {0xC0, 1, 2}, .linkCounter = {1, 2, 3, 4}});
    s.Run();
    ASSERT_EQ(s.queues[UDPINQUEUE].count, 1);
    const MessageBuffer& in = *s.queues.QueueGet(UDPINQUEUE);
    EXPECT_THAT(in.Content(), ElementsAre(1, 2));
    EXPECT_EQ(std::tuple(in.firstOctet, in.replyQueue), std::tuple(0xC0, UDPOUTQUEUE));
    EXPECT_THAT(s.state.module.linkCounter, ElementsAre(11, 12, 3, 4));
}

TEST_F(StationBody, AQueueTakesOneMoreThanItsLimitAndNoLineSwallowsBuffers) {
    EXPECT_TRUE(s.queues.QueuePut(UDPCMDRESPQUEUE, s.queues.Take()));
    EXPECT_TRUE(s.queues.QueuePut(UDPCMDRESPQUEUE, s.queues.Take()));
    MessageBuffer* refused = s.queues.Take();
    EXPECT_FALSE(s.queues.QueuePut(UDPCMDRESPQUEUE, refused));
    s.queues.Free(refused);
    EXPECT_EQ(refused->firstOctet, 0xCD);
    for (const QueueId queue : {ASYNC1OUTQUEUE, ASYNC2OUTQUEUE[0], ASYNC1, ASYNC4})
        s.queues.QueuePut(queue, s.queues.Take());
    Step();
    EXPECT_EQ(s.queues[FreeQueue].count, kPoolSize - 3);
    EXPECT_EQ(log.Count("<15>Discarding HDLC data to ASYNC2 queue"), 1);
}

TEST_F(StationBody, AStoppedStationCommandsNothingButAnswers) {
    LoadDefaults();
    s.db.intersectionSetup[0].intersectionSection = 1;
    s.db.run = 0;
    Step(3);
    sent.clear();
    Seconds(60);
    EXPECT_TRUE(sent.empty());
    EXPECT_EQ(Get("4.2.10.1.1.0"), 3);
}

TEST_F(StationBody, TheClockIsTheComputersInTheStationsZone) {
    s.SetData(kCodeSystemTime, 0, 0, 1000);
    Step(15);
    EXPECT_EQ(Clock(), "(30, 14, 5, 9)");
    s.db.dstParameters = {.dstEnable = 3, .sign = 1, .timeZone = 5};
    Step(15);
    EXPECT_EQ(Clock(), "(30, 9, 5, 10)") << "no daylight saving without months";
    s.db.dstParameters = {
        .dstEnable = 3, .timeZone = 9, .startMon = 6, .startWeek = 4, .endMon = 10};
    Step(15);
    EXPECT_EQ(Clock(), "(1, 0, 5, 10)");
}

TEST_F(StationBody, ATenMinuteBoundaryIsSeenWithinATenth) {
    for (const auto& [minute, secondSeen] : {std::pair(18, 59), std::pair(19, 0)}) {
        now = At(12, minute, 58) + 850ms;
        Step(36); // the clock was last due at 59.85
        EXPECT_EQ(s.frame.clock.localDateTime.second, secondSeen) << minute;
        Step(24);
    }
}

TEST_F(StationBody, CentralContactRunsDownBySteps) {
    s.work.unit.centralContactCountdown = 5;
    Seconds(4);
    EXPECT_EQ(s.work.unit.centralContactCountdown, 1);
    Seconds(2);
    EXPECT_EQ(s.work.unit.clockAndStatus.holdStatus, kHoldEnded);
}

TEST_F(StationBody, AStationThatIsBehindSaysSoAndCommandsNothing) {
    LoadDefaults();
    s.db.intersectionSetup[0].intersectionSection = 1;
    std::vector<MessageBuffer*> held(129);
    for (MessageBuffer*& buffer : held) buffer = s.queues.Take();
    Seconds(50);
    sent.clear();
    Seconds(3 * 60 + 10);
    EXPECT_EQ(log.Count("<11>Queues are not empty but expected to be"), 4);
    EXPECT_EQ(log.Count("<10>FMS is more than two minutes behind in processing messages"), 2);
    EXPECT_TRUE(sent.empty());
    for (MessageBuffer* buffer : held) s.queues.Free(buffer);
    Seconds(60);
    EXPECT_EQ(log.Count("<14>All queues ready Tue Jun 30 14:10:00 2009\n ==================="), 1);
    EXPECT_FALSE(sent.empty());
}

TEST_F(StationBody, TheExportedClassAnswersThreeCodes) {
    Cfms first;
    EXPECT_EQ(first.TOLVARsetData(0, kCodeRunTenths, 0, 0, 0, 0, 1), -1);
    first.vcInitControl(file.string().data(), 2);
    Cfms copy = first;
    EmulatorHost& unit = copy;
    for (const int code : {100, 101, 106}) EXPECT_EQ(unit.TOLVARsetData(0, code, 0, 0, 0, 0, 2), 0);
    EXPECT_EQ(unit.TOLVARsetData(0, 103, 1, 0, 0, 0, 1), -1);
    EXPECT_EQ(unit.TOLVARgetData(0, 104, 1, 0, 0, 0, 0), -1);
    EXPECT_EQ(unit.TOLVARgetStruct(0, 107, nullptr, 0), 0);
}

TEST(StationSyslog, FollowsItsFile) {
    struct Case {
        const char* file;
        std::optional<uint8_t> level;
        bool sends;
    };
    const Case kCases[] = {
        {"", {}, false},
        {"a-name-that-is-longer-than-the-forty-seven-characters-allowed LEVEL 3", 7, false},
        {"127.0.0.1 LEVEL 5\n", 5, true},
        {"127.0.0.1 LEVEL 12\n", 7, true},
        {"127.0.0.1", 7, true},
        {nullptr, {}, true}};
    UdpSocket server;
    ASSERT_TRUE(server.Open() && server.Bind({UdpEndpoint::kLoopback}));
    const auto received = [&] {
        uint8_t text[600];
        std::optional<UdpSocket::Received> datagram;
        Eventually([&] { return (datagram = server.Receive(text)).has_value(); });
        return std::string(text, text + datagram.value().length);
    };
    for (const Case& c : kCases) {
        TemporaryFolder folder;
        if (c.file) PutFile(folder / "syslog.cnf", c.file);
        SyslogClient client(folder / "syslog.cnf", server.Port());
        EXPECT_EQ(client.SyslogOpen(), c.level);
        EXPECT_FALSE(client.SyslogOpen());
        client.Send(StationRig::At(14, 5, 9) + 42ms, c.sends ? "<13>heard" : "<13>unheard");
        if (!c.sends) continue;
        EXPECT_EQ(received(), "<14>2009-06-30T14:05:09.042");
        EXPECT_EQ(received(), "<13>heard");
    }
}

} // namespace
} // namespace feyland
