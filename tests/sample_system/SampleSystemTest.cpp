#include "TemporaryFolder.h"
#include "TestFolders.h"
#include "TolvarHost.h"
#include <atomic>
#include <gmock/gmock.h>
#include <sys/socket.h>

namespace {

std::atomic<int> tenthsRun;
std::vector<std::string> syslogLines;

} // namespace

// A station goes by the computer's clock. Here that moves with the host's steps, from shortly
// before the quarter of an hour at which the station sets the controllers' clocks.
std::chrono::system_clock::time_point std::chrono::system_clock::now() noexcept {
    return time_point(seconds(1246371249) + milliseconds(100) * tenthsRun.load());
}

// The syslog's port is a privileged one: its datagrams are caught on their way out.
extern "C" ssize_t sendto(int, const void* data, size_t length, int, const sockaddr*, socklen_t) {
    syslogLines.emplace_back(static_cast<const char*>(data), length);
    return ssize_t(length);
}

namespace {

constexpr int kFirst = 2, kSecond = 3, kMainStreet = 2, kGreen = 4;

// A host that runs the shipped "vc.xml" beside a null controller of its own, and sees only signals
// and the syslog.
struct SampleSystem : testing::Test {
    static constexpr int kOwnId = 9;

    SampleSystem() {
        host.TerminateThread();
        host.InitControl(kOwnId, kTypeNull, 0, 161);
    }
    const std::filesystem::path& CopyOfSample() {
        tenthsRun = 0;
        syslogLines.clear();
        std::filesystem::copy(BuiltProgramsFolder() / "Sample Files/Controllers", folder.path);
        return folder.path;
    }

    void Tenth() {
        host.Set(kFirst, kCodeDetectorInput, busy && tenthsRun % 40 < 5, kMainStreet);
        host.Run(kOwnId, 1);
        if (hostStepsSecond) host.Run(kSecond, 1);
        ++tenthsRun;
        for (const int id : {kFirst, kSecond}) {
            const bool green = host.Get(id, kCodeChannelState, kMainStreet) == kGreen;
            if (std::exchange(wasGreen[id], green) && !green) greenEnds[id].push_back(tenthsRun);
        }
    }
    bool RunUntil(const std::function<bool()>& done, int minutes) {
        for (int second = 0; second < 60 * minutes && !done(); ++second)
            for (int tenth = 0; tenth < 10; ++tenth) Tenth();
        return done();
    }
    bool RunUntilLogged(const std::string& line, int minutes) {
        syslogLines.clear();
        return RunUntil([&] { return std::ranges::count(syslogLines, line) > 0; }, minutes);
    }
    // By the ends of the main street's greens, which are exact to a few tenths.
    bool BothRun(int cycle, int lagOfSecond) {
        const auto near = [](int tenths, int seconds) {
            return std::abs(tenths - 10 * seconds) <= 3;
        };
        const std::vector<int>&first = greenEnds[kFirst], &second = greenEnds[kSecond];
        return first.size() >= 2 && second.size() >= 2 &&
               near(first.back() - first.end()[-2], cycle) &&
               near(second.back() - second.end()[-2], cycle) &&
               near(second.back() - first.back(), lagOfSecond);
    }

    TemporaryFolder folder;
    const TolvarHost host{BuiltProgramsFolder(), CopyOfSample()};
    bool busy = false, hostStepsSecond = false;
    std::map<int, bool> wasGreen;
    std::map<int, std::vector<int>> greenEnds;
};

TEST_F(SampleSystem, BothControllersRunWhatTheStationCommands) {
    ASSERT_TRUE(RunUntilLogged("<14>Section 01 pattern 01", 1));
    ASSERT_TRUE(RunUntil([&] { return BothRun(90, 21); }, 12));
    busy = true;
    ASSERT_TRUE(RunUntilLogged("<14>Section 01 pattern 02", 5));
    ASSERT_TRUE(RunUntil([&] { return BothRun(110, 24); }, 15));
}

TEST_F(SampleSystem, AControllerFallsSilentIsLoggedAndReturns) {
    const std::string follows = "<14>Intersection 02 pattern match (ssm 1 == ssl 1)";
    ASSERT_TRUE(RunUntilLogged(follows, 4));
    // from now on it runs only when the host steps it
    host.InitControl(kSecond, kTypeController, 0, 161);
    ASSERT_TRUE(RunUntilLogged("<13>Intersection 02 off-line", 4));
    hostStepsSecond = true;
    ASSERT_TRUE(RunUntilLogged("<14>Trying to recover intersection 02", 3));
    EXPECT_TRUE(RunUntilLogged(follows, 4));
}

} // namespace
