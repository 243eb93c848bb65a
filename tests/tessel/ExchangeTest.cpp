#include "CurrentFolder.h"
#include "FakeTestBox.h"
#include "PacingClock.h"
#include "TemporaryFolder.h"
#include "Tessel.h"
#include "TestboxPorts.h"
#include <gmock/gmock.h>

namespace tessel {
namespace {

using Bytes = FakeTestBox::Bytes;
using testing::ElementsAre;

// One cycle at a time, without the thread.
struct Exchange : testing::Test {
    void Start(int typ, int map = 0) {
        slot.shared = {.port = 3, .id = 12, .typ = typ, .map = map, .active = 1};
        exchange.reset();
        exchange.emplace(slot, maps);
    }
    // What the box got
    Bytes Cycle(const Bytes& answer = FakeTestBox::Lamps({})) {
        exchange->SendTestboxFrame();
        const Bytes sent = box->NextFrame();
        box->Send(answer);
        exchange->ReceiveTestboxFrame();
        return sent;
    }
    std::string Channels() const {
        std::string shown;
        for (int at = 0; at < 16; ++at) shown += "GYR"[slot.shared.mChannelsState[at]];
        return shown;
    }

    static inline const Bytes kNoise = Bytes(22, 0x7F);
    TemporaryFolder folder;
    CurrentFolder current{folder.path};
    std::optional<FakeTestBox> box{3};
    IoMapFile maps{};
    TestboxSlot slot{};
    std::optional<TestboxExchange> exchange;
};

TEST_F(Exchange, TheCardGoesOutUntilTheBoxAnswersThenTheCalls) {
    PutFile(folder / "12.mmu", "\r\n\x11\x13"
                               "efghijklmnopqr and more");
    std::filesystem::permissions("12.mmu", std::filesystem::perms::owner_read);
    Start(0x103);
    const Bytes card{0xFF, 0,   13,  10,  17,  19,  'e', 'f', 'g', 'h', 'i',
                     'j',  'k', 'l', 'm', 'n', 'o', 'p', 'q', 'r', 3};
    EXPECT_EQ(Cycle({}), card);
    EXPECT_EQ(slot.shared.active, 0);
    EXPECT_EQ(Cycle(), card);
    EXPECT_EQ(slot.shared.active, 1);

    for (const int detector : {1, 10, 12, 25, 64}) slot.shared.phaseCall[detector - 1] = 9;
    for (const int call : {2, 4, 5, 9}) slot.shared.pedCall[call - 1] = 1;
    EXPECT_EQ(Cycle(), FakeTestBox::Calls(
                           {{0, 0x01}, {1, 0x0A}, {3, 0x01}, {7, 0x80}, {11, 0x0A}, {15, 0x01}}));
}

TEST_F(Exchange, RedWinsOverYellowOverGreenAndADarkChannelStays) {
    Start(0);
    Cycle(FakeTestBox::Lamps(
        {{0, 0x85}, {1, 0x03}, {2, 0x0D}, {3, 0xFF}, {4, 0x02}, {5, 0x80}, {6, 0x40}}));
    EXPECT_EQ(Channels(), "RGYRGYRGYGGGGRGY");
    Cycle(FakeTestBox::Lamps({{0, 0x04}, {1, 0x04}, {6, 0x80}}));
    EXPECT_EQ(Channels(), "GGYYGYRGYGGGGRGG");
}

TEST_F(Exchange, TheMapTakesFunctionsToPinsAndBack) {
    IoMap& map = maps[1][10];
    map.inputs[0] = {2, {0, 0x02}, {27, 0x10}};
    map.inputs[1] = {0, {0, 0x02}, {5, 0x01}}; // removed
    map.inputs[2] = {2, {0, 0x02}, {28, 0x01}};
    map.inputs[3] = {2, {28, 0xFF}, {6, 0x01}};
    map.inputs[191] = {69, {15, 0x01}, {27, 0x01}};
    map.outputs[0] = {3, {0, 0x40}, {13, 0x08}};
    map.outputs[1] = {0, {0, 0x01}, {13, 0x08}};
    map.outputs[2] = {1, {0, 0x01}, {14, 0xFF}};
    map.outputs[191] = {32, {6, 0x40}, {0, 0x01}};
    const Bytes lamps = FakeTestBox::Lamps({{0, 0x01}, {13, 0x08}});
    struct Case {
        int map;
        FakeTestBox::Bits pins;
        const char* channels;
    };
    for (const Case& one :
         {Case{10, {{27, 0x11}}, "GGRGGGGGGGGGGGGY"}, Case{11, {}, "GGGGGGGGGGGGGGGG"}}) {
        Start(2, one.map);
        slot.shared.phaseCall[1] = slot.shared.pedCall[4] = 1;
        Cycle(lamps);
        EXPECT_EQ(Cycle(lamps), FakeTestBox::Calls(one.pins));
        EXPECT_EQ(Channels(), one.channels);
    }
}

TEST_F(Exchange, UnchangedCallsPauseAfterFiftyFramesAndChangingOnesNever) {
    Start(0);
    Cycle();
    for (int frame = 0; frame < 50; ++frame) ASSERT_EQ(Cycle(), FakeTestBox::Calls({}));
    exchange->SendTestboxFrame(); // nothing, or the next frame that arrives would be this one
    for (int frame = 1; frame < 300; ++frame) {
        slot.shared.phaseCall[0] = frame % 2;
        ASSERT_EQ(Cycle(), FakeTestBox::Calls({{0, frame % 2}})) << frame;
    }
}

TEST_F(Exchange, TheFiftyFirstFailureDropsTheLinkAndAnAnswerBringsItBack) {
    Start(0);
    const auto fail = [this](int times) {
        while (times-- > 0) {
            slot.shared.phaseCall[0] ^= 1;
            ASSERT_EQ(Cycle(kNoise).size(), 30u);
        }
    };
    Cycle();
    fail(50);
    slot.shared.phaseCall[0] ^= 1;
    Cycle(FakeTestBox::Lamps({{0, 0x01}}));
    EXPECT_EQ(Channels()[0], 'R') << "nothing is left of the noise";
    fail(51);
    EXPECT_EQ(Cycle().size(), 21u);
    EXPECT_EQ(Cycle().size(), 30u);
}

TEST_F(Exchange, ADeviceThatWasUnpluggedIsTakenUpAgain) {
    Start(0);
    Cycle();
    box.reset();
    exchange->SendTestboxFrame();
    exchange->ReceiveTestboxFrame();
    EXPECT_EQ(slot.shared.active, 0);
    box.emplace(3);
    EXPECT_EQ(Cycle(), FakeTestBox::Calls({}));
    EXPECT_EQ(slot.shared.active, 1);
}

TEST(Ports, EachRunsByItselfUntilItIsToldToEnd) {
    const TemporaryFolder folder;
    const CurrentFolder current(folder.path);
    PutFile(folder / "CIDIOMAP", {"\x01\x00\x00\x01\x04\x20", 6}); // detector 1 on pin 5-6
    FakeTestBox first(1), last(254);
    first.Show({});
    last.Show({{0, 0x02}});
    TestboxPorts ports;
    TActuatedCIData& one = ports.Start(1, 7, 0, 0);
    std::filesystem::remove("CIDIOMAP"); // it has been read
    ASSERT_EQ(&ports.Start(1, 7, 1, 0), &one) << "while the earlier thread still runs";
    TActuatedCIData& other = ports.Start(254, 8, 0, 0);

    WriteShared(one.phaseCall[0], 1);
    EXPECT_TRUE(Eventually([&] { return first.LastFrame() == FakeTestBox::Calls({{4, 0x20}}); }));
    EXPECT_TRUE(Eventually([&] { return ReadShared(other.mChannelsState[0]) == kChannelYellow; }));
    SharedMemoryBlock viewer("TestboxGlobal");
    ASSERT_TRUE(viewer.Open(142800));
    EXPECT_EQ(static_cast<const uint8_t*>(viewer.View())[254 * 560 + 216], 8);

    WriteShared(one.thread_Active, 0);
    EXPECT_TRUE(Eventually([&] { return ReadShared(one.active) == 0; }));
    last.Show({{0, 0x01}});
    EXPECT_TRUE(Eventually([&] { return ReadShared(other.mChannelsState[0]) == kChannelRed; }));
}

TEST(Ports, OneOutsideTheBlockIsInactiveAndEveryStartMakesAStepDue) {
    for (const int port : {0, 255, 256, -1}) {
        EXPECT_EQ(start_tessel_interface(port, 7, 0, 0)->thread_Active, 0);
        EXPECT_EQ(testbox_ready(0, 1), 1);
    }
}

TEST(Pacing, TenStepsASecondAreDueThoughEachComesLate) {
    PacingClock clock;
    clock.Restart();
    int steps = 0;
    for (uint32_t passed = 0; passed < 60'000; passed += 7)
        steps += clock.IsDue(UINT32_MAX - 20'000 + passed); // it wraps on the way
    EXPECT_EQ(steps, 600);

    std::vector<bool> due;
    for (const uint32_t now : {90'000, 90'050, 90'100, 90'199, 90'200})
        due.push_back(clock.IsDue(now));
    EXPECT_THAT(due, ElementsAre(true, false, true, false, true)) << "nothing is made up for";
}

} // namespace
} // namespace tessel
