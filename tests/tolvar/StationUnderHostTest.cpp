#include "TemporaryFolder.h"
#include "TestFolders.h"
#include "TolvarHost.h"
#include "UdpSocket.h"
#include <gmock/gmock.h>
#include <netinet/in.h>

namespace {

using testing::HasSubstr;

// A station as its users meet it: by its keys, its request port and its files, inside a host that
// only steps it.
struct StationUnderHost : testing::Test {
    static constexpr int kStation = 4;

    void Start() {
        host.InitControl(kStation, kTypeStation, 0, 0);
        host.Run(kStation, 10);
        Press("==");
    }

    // = is ENTER, * leads to the main menu; blanks are for the reader.
    void Press(std::string_view keys) {
        constexpr int kEnter = 13, kTenthsOfAPaint = 8;
        for (const char key : keys) {
            if (key == ' ') continue;
            host.Set(kStation, kCodePanelKey, key == '=' ? kEnter : key);
            host.Run(kStation, kTenthsOfAPaint);
        }
    }
    std::string Row(int row) const { return host.Screen(kStation).text + 80 * row; }

    // The system has chosen it, and no other socket of this process is bound to the loopback
    // address.
    static uint16_t RequestPort() {
        for (int descriptor = 0; descriptor < 1024; ++descriptor) {
            sockaddr_in address{};
            socklen_t size = sizeof address;
            if (getsockname(descriptor, reinterpret_cast<sockaddr*>(&address), &size) == 0 &&
                address.sin_family == AF_INET &&
                ntohl(address.sin_addr.s_addr) == UdpEndpoint::kLoopback)
                return ntohs(address.sin_port);
        }
        return 0;
    }
    void Request(std::string_view text) {
        UdpSocket sender;
        sender.Open();
        sender.Send({UdpEndpoint::kLoopback, RequestPort()},
                    {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
        host.Run(kStation, 1);
    }
    std::string GeneralParms() {
        Request("GET commGeneralParms.xml");
        return FileContent("commGeneralParms.xml");
    }

    TemporaryFolder folder;
    const TolvarHost host{BuiltProgramsFolder(), folder.path};
};

TEST_F(StationUnderHost, KeysAndFilesSetItUpAndABackupBringsItBack) {
    Start();
    Press("8 6 =");
    EXPECT_THAT(Row(4), HasSubstr("Error Accessing File")) << "there is no backup yet";
    Press("* 8 4 11= = * 6 1 77= * 8 5 =");
    EXPECT_THAT(Row(4), HasSubstr("Database Successfully Backed Up"));

    std::string parms = GeneralParms();
    ASSERT_THAT(parms, HasSubstr(">77</stationID>"));
    PutFile(folder / "changed.xml", parms.replace(parms.find(">77<"), 4, ">501<"));
    Request("POST changed.xml");
    Request("DEL changed.xml");
    EXPECT_FALSE(std::filesystem::exists("changed.xml"));
    host.Run(kStation, 70); // until it is saved

    Start();
    Press("6 1");
    EXPECT_THAT(Row(1), testing::MatchesRegex("Station ID +501 *"));
    Press("* 8 6 =");
    EXPECT_THAT(Row(4), HasSubstr("Database Successfully Restored"));
    host.Run(kStation, 70);

    Start();
    EXPECT_THAT(GeneralParms(), HasSubstr(">77</stationID>"));
    // as long as a controller's
    PutFile(folder / "dbback.dat", FileContent("dbback.dat").substr(0, 57546));
    Press("8 6 =");
    EXPECT_THAT(Row(4), HasSubstr("Database Version Mismatch"));
    EXPECT_THAT(GeneralParms(), HasSubstr(">77</stationID>"));
}

} // namespace
