#include "Folders.h"
#include "Processes.h"
#include "ProgramMessages.h"
#include "TemporaryFolder.h"
#include <chrono>
#include <csignal>
#include <functional>
#include <gtest/gtest.h>
#include <QCoreApplication>
#include <QEventLoop>
#include <QThread>
#include <QTimer>
#include <thread>

using namespace std::chrono_literals;

namespace {

constexpr auto kPatience = 2min; // with another program on a busy machine

void WaitUntil(const std::function<bool()>& done) {
    for (const auto end = std::chrono::steady_clock::now() + kPatience;
         !done() && std::chrono::steady_clock::now() < end;)
        std::this_thread::sleep_for(10ms);
}

} // namespace

// What is freed is overwritten, so that even Qt can't go on using it unseen.
extern "C" const char* __asan_default_options() {
    return "max_free_fill_size=65536";
}

TEST(Programs, HandEachOtherFilesByMessages) {
    const int running = CountProcessesByName(MESSAGE_PEER);
    const int peer = StartProgram(MESSAGE_PEER);
    ASSERT_NE(peer, 0);
    std::optional<WindowAddress> window;
    WhenWindowAppears("Ostrel 10", kPatience, [&](std::optional<WindowAddress> found) {
        window = found;
        QCoreApplication::quit();
    });
    QCoreApplication::exec();
    ASSERT_TRUE(window);
    EXPECT_EQ(window->processId, peer);
    EXPECT_EQ(CountProcessesByName(MESSAGE_PEER), running + 1);

    EXPECT_EQ(SendMessageTo(*window, kImportNetworkMessage, "C:\\work\\a.csv"), 13);
    EXPECT_EQ(SendMessageTo(*window, kImportNetworkMessage, std::string(3000000, 'x')), 3000000);
    EXPECT_EQ(SendMessageTo(*window, kOpenNetworkMessage, "x"), 0);
    EXPECT_FALSE(FindWindowByTitle("Ostrel 10"));
    EXPECT_FALSE(RaiseWindow(*window)) << "it has nothing to bring to the front";

    EXPECT_TRUE(CloseWindow(*window));
    WaitUntil([] { return !FindWindowByTitlePrefix("Ostrel 10"); });
    EXPECT_FALSE(FindWindowByTitlePrefix("Ostrel 10"));
    EXPECT_EQ(SendMessageTo(*window, kImportNetworkMessage, "x"), std::nullopt);
}

TEST(Programs, AreCalledOnlyOnTheirOwnDisplay) {
    const QByteArray former = qgetenv("DISPLAY");
    qputenv("DISPLAY", "my.office:7.0");
    const ProgramWindow window("Ostrel 10 - Left open", {});
    for (const auto& [display, isOwn] :
         {std::pair{"my.office:7", true}, {"my.office:7.1", true}, {"my.office:70", false}}) {
        qputenv("DISPLAY", display);
        EXPECT_EQ(FindWindowByTitlePrefix("Ostrel 10").has_value(), isOwn) << display;
        EXPECT_TRUE(FindWindowByTitle("Ostrel 10 - Left open", Displays::All)) << display;
    }
    former.isNull() ? qunsetenv("DISPLAY") : qputenv("DISPLAY", former);
}

TEST(Programs, AHandlerMayTakeItsWindowAway) {
    std::unique_ptr<ProgramWindow> window;
    window = std::make_unique<ProgramWindow>("Short", [&](const ProgramMessage&) {
        window.reset();
        return 3;
    });
    const auto address = FindWindowByTitle("Short");
    ASSERT_TRUE(address);
    EXPECT_EQ(SendMessageTo(*address, 1, "x"), 3);
    EXPECT_FALSE(FindWindowByTitle("Short"));
}

TEST(Programs, ASenderMayHangUpWhileTheHandlerAsksItsUser) {
    std::unique_ptr<QThread> sender;
    QEventLoop program;
    ProgramWindow window("Asking", [&](const ProgramMessage& message) {
        QEventLoop question; // still open when the sender has gone
        QObject::connect(sender.get(), &QThread::finished, &question,
                         [&] { QTimer::singleShot(100ms, &question, &QEventLoop::quit); });
        message.Answer(7);
        question.exec();
        program.quit();
        return 0;
    });
    const auto address = FindWindowByTitle("Asking");
    ASSERT_TRUE(address);
    std::optional<int> answer;
    sender.reset(QThread::create([&] { answer = SendMessageTo(*address, 1, "x"); }));
    sender->start();
    program.exec();
    sender->wait();
    EXPECT_EQ(answer, 7);
}

TEST(Programs, ArgumentsReachAProgramAsTheyAre) {
    TemporaryFolder folder;
    PutFile(folder / "Orvik10", "#!/bin/sh\nprintf '%s|' \"$@\" > args.tmp && mv args.tmp args\n");
    std::filesystem::permissions(folder / "Orvik10", std::filesystem::perms::owner_all);
    const auto former = ProgramFolder();
    SetProgramFolder(folder.path);
    EXPECT_NE(StartProgram("orvik10.exe", {"a b.s3d", "$(touch evil); x"}, folder.path), 0);
    EXPECT_EQ(StartProgram("Nothing10"), 0);
    // What lies beside or above the program folder may be anybody's.
    SetProgramFolder(folder / "bin");
    std::filesystem::create_directories(folder / "bin");
    std::filesystem::create_directories(folder / "orvik10");
    std::filesystem::copy(folder / "Orvik10", folder / "orvik10/orvik10");
    EXPECT_EQ(FindSuiteProgram("Orvik10"), "");
    SetProgramFolder(former);
    WaitUntil([&] { return std::filesystem::exists(folder / "args"); });
    EXPECT_EQ(FileContent(folder / "args"), "a b.s3d|$(touch evil); x|");
    EXPECT_FALSE(std::filesystem::exists(folder / "evil"));
}
