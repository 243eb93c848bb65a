#include "Configuration.h"
#include "Eventually.h"
#include "SharedMemoryBlock.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include "TolvarHost.h"
#include <atomic>
#include <gmock/gmock.h>

namespace tolvar {
namespace {

struct Library : testing::Test {
    // Each device of the file as "id type name database address port"
    std::vector<std::string> Read(const std::string& file) {
        ControllerTable table([](int) { return nullptr; });
        XMP_Parse(folder / file, table);
        std::vector<std::string> lines;
        for (const auto& [id, device] : table.Devices())
            lines.push_back(std::to_string(id) + " " + DeviceTypeNames[device.mTypeIndex] + " " +
                            device.mName + " " + device.mDatabase + " " +
                            AddressText(device.mAddress) + " " + std::to_string(device.mUdpPort));
        return lines;
    }

    TemporaryFolder folder;
};

TEST_F(Library, ADeviceInheritsWhatItLeavesOutAndAnErrorKeepsThoseBefore) {
    PutFile(folder / "vc.xml", R"(<transportation>
        <device type="ssm"><id>
            2
          </id><name>A &amp; B</name><database>a.dat</database><ipaddress>10.0.0.2</ipaddress><udpport>5000 or so</udpport></device>
        <device><id>3</id><name>123456789012345678901234567890é</name><colour>red</colour><udpport/></device>
        <device type="ASC"><id>4</id><name>C</name><ipaddress>nowhere</ipaddress></device>
        <device kind="x" type="asc"><id>5</id></device>
        <device type="asc"><id>6</di></device></transportation>)");
    testing::internal::CaptureStdout();
    EXPECT_THAT(Read("vc.xml"),
                testing::ElementsAre("2 ssm A & B a.dat 10.0.0.2 5000",
                                     "3 ssm 123456789012345678901234567890 a.dat 10.0.0.2 5000",
                                     "4 unknown C a.dat 255.255.255.255 5000",
                                     "5 unknown C a.dat 255.255.255.255 5000"));
    EXPECT_THAT(testing::internal::GetCapturedStdout(),
                testing::AllOf(testing::StartsWith(
                                   "We have a ssm named A & B, db a.dat, port 5000 adr 0200000a\n"),
                               testing::HasSubstr("unrecognized tag colour in ")));
}

TEST_F(Library, UnloadingExportsWhatALaterRunCanLoad) {
    {
        const TolvarHost host(BuiltProgramsFolder(), folder.path);
        EXPECT_EQ(host.Get(0, kCodeNextId), -1);
        host.InitControl(300, kTypeNull, 0, 161);
    }
    EXPECT_EQ(FileContent(folder / "export.vc.xml"),
              "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<transportation>\n<!--type can be:\n"
              "    asc,ramp,dms,tss,ess,cctv,cctvSwitch,ccm,ssm,scp,networkCamera,elms-->\n\n"
              "\t<device "
              "type=\"null\">\n\t\t<id>300</id>\n\t\t<name>NULL</"
              "name>\n\t\t<database>NULL0300.dat</database>\n"
              "\t\t<ipaddress>192.168.1.44</ipaddress>\n\t\t<udpport>161</udpport>\n\t\t</"
              "device>\n</transportation>");
    EXPECT_THAT(Read("export.vc.xml"),
                testing::ElementsAre("300 null NULL NULL0300.dat 192.168.1.44 161"));
}

constexpr const char* kThreeDevices = R"(<transportation>
    <device type="asc"><id>1</id><database>one.dat</database><ipaddress>10.0.0.1</ipaddress></device>
    <device type="ssm"><id>2</id><database>station.dat</database><ipaddress>10.0.0.2</ipaddress></device>
    <device type="asc"><id>3</id><database>three.dat</database><ipaddress>10.0.0.3</ipaddress></device></transportation>)";

TEST_F(Library, AHostStepsTheConfiguredControllersThroughItsFirst) {
    PutFile(folder / "vc.xml", kThreeDevices);
    const TolvarHost host(BuiltProgramsFolder(), folder.path);
    for (const int id : {1, 3})
        EXPECT_EQ(host.Set(id, 309, 0, 1), 0)
            << "any configuration code brings the eight-phase defaults";
    host.InitControl(50, kTypeNull, 0, 0);

    std::set<int> shown;
    for (int second = 0; second < 60; ++second) {
        host.Run(50, 10);
        shown.insert(host.Get(1, kCodeChannelState, 3));
        EXPECT_EQ(host.Get(3, kCodeChannelState, 3), host.Get(1, kCodeChannelState, 3));
    }
    EXPECT_THAT(shown, testing::IsSupersetOf({1, 2, 4})) << "red, yellow and green";
}

TEST_F(Library, AViewerWatchesAndWorksThePanels) {
    PutFile(folder / "vc.xml", kThreeDevices);
    const TolvarHost host(BuiltProgramsFolder(), folder.path);
    SharedMemoryBlock block(PanelExchange::kBlockName);
    ASSERT_TRUE(block.Open(sizeof(PanelExchange)));
    auto& panel = *static_cast<PanelExchange*>(block.View());
    const auto send = [&](int command) {
        std::atomic_ref(panel.mCommand) = command;
        ASSERT_TRUE(Eventually([&] { return std::atomic_ref(panel.mCommand) == 0; }));
    };
    const auto text = [](const BRENIX_SCREEN& screen) {
        return std::string(screen.text, sizeof screen.text);
    };
    host.InitControl(1, kTypeController, 0, 0);
    host.Run(1, 50);

    for (const int id : {2, 3}) {
        send(PanelExchange::kNextController);
        EXPECT_EQ(std::atomic_ref(panel.mCurrentId), id);
    }
    send('1');
    host.Run(1, 20);
    EXPECT_NE(text(host.Screen(3)), text(host.Screen(1)))
        << "the key has gone to the one that is shown";
    EXPECT_TRUE(Eventually([&] { return text(panel.mScreen) == text(host.Screen(3)); }));
    EXPECT_TRUE(Eventually([&] { return std::string(panel.mAddressText) == "10.0.0.3"; }));
}

TEST(SharedMemory, LivesAsLongAsSomebodyHoldsIt) {
    const auto firstByte = [](SharedMemoryBlock& block) -> char& {
        EXPECT_TRUE(block.Open(100));
        return *static_cast<char*>(block.View());
    };
    {
        SharedMemoryBlock one("Trial"), other("Trial");
        firstByte(one) = 7;
        EXPECT_EQ(firstByte(other), 7);
    }
    SharedMemoryBlock later("Trial");
    EXPECT_EQ(firstByte(later), 0);
}

} // namespace
} // namespace tolvar
