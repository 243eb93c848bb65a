#include "Folders.h"
#include "Processes.h"
#include "ProgramMessages.h"
#include "TemporaryFolder.h"
#include <csignal>
#include <gtest/gtest.h>
#include <QCoreApplication>
#include <QTimer>

using namespace std::chrono_literals;

TEST(Programs, HandEachOtherFilesByMessages) {
    const int running = CountProcessesByName(MESSAGE_PEER);
    const int peer = StartProgram(MESSAGE_PEER);
    ASSERT_NE(peer, 0);
    std::optional<WindowAddress> window;
    WhenWindowAppears("Ostrel 10", 20s, [&](std::optional<WindowAddress> found) {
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
    for (int i = 0; i < 500 && FindWindowByTitlePrefix("Ostrel 10"); ++i) std::this_thread::sleep_for(10ms);
    EXPECT_FALSE(FindWindowByTitlePrefix("Ostrel 10"));
    EXPECT_EQ(SendMessageTo(*window, kImportNetworkMessage, "x"), std::nullopt);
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

TEST(Programs, ArgumentsReachAProgramAsTheyAre) {
    TemporaryFolder folder;
    PutFile(folder / "Orvik10", "#!/bin/sh\nprintf '%s|' \"$@\" > args.tmp && mv args.tmp args\n");
    std::filesystem::permissions(folder / "Orvik10", std::filesystem::perms::owner_all);
    const auto former = ProgramFolder();
    SetProgramFolder(folder.path);
    EXPECT_NE(StartProgram("orvik10.exe", {"a b.s3d", "$(touch evil); x"}, folder.path), 0);
    EXPECT_EQ(StartProgram("Nothing10"), 0);
    SetProgramFolder(former);
    for (int i = 0; i < 500 && !std::filesystem::exists(folder / "args"); ++i) std::this_thread::sleep_for(10ms);
    EXPECT_EQ(FileContent(folder / "args"), "a b.s3d|$(touch evil); x|");
    EXPECT_FALSE(std::filesystem::exists(folder / "evil"));
}
