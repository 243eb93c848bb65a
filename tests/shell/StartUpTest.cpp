#include "StartUp.h"
#include "PonMainFrm.h"
#include "RecentFiles.h"
#include "TemporaryFolder.h"
#include <gtest/gtest.h>

TEST(StartUp, ReadsTheCommandLine) {
    const std::pair<std::vector<std::string>, StartValues> cases[] = {
        {{}, {false, true, ""}},
        {{"quillon", "QUILLON"}, {true, true, ""}},
        {{"a.pon", "/nolog", "b.pon"}, {false, false, "b.pon"}},
        {{"/home/me/My Town.pon"}, {false, true, "/home/me/My Town.pon"}},
    };
    for (const auto& [words, values] : cases) EXPECT_EQ(ReadCommandLine(words), values);
}

TEST(StartUp, StopsUsageRecordsThatNobodyCollects) {
    const TemporaryFolder folder;
    std::filesystem::create_directories(folder / "a folder does not count");
    for (int i = 0; i < 1000; ++i) PutFile(folder / std::to_string(i), "");
    EXPECT_FALSE(LogCacheIsFull(folder.path));
    PutFile(folder / "one more", "");
    EXPECT_TRUE(LogCacheIsFull(folder.path));
    EXPECT_FALSE(LogCacheIsFull(folder / "missing"));
}

TEST(Caption, NamesTheFile) {
    std::string path = "/projects/";
    while (path.size() < 120) path += static_cast<char>('a' + path.size() % 26);
    EXPECT_EQ(CaptionFor("", true), "Pontara 10");
    EXPECT_EQ(CaptionFor(path.substr(0, 100), true), "Pontara 10 - " + path.substr(0, 100));
    EXPECT_EQ(CaptionFor(path, true),
              "Pontara 10 - " + path.substr(0, 9) + "..." + path.substr(120 - 91));
    EXPECT_EQ(CaptionFor(path, false),
              "Pontara 10 - " + path.substr(0, 9) + "..." + path.substr(120 - 41) + " (read-only)");

    std::string river = "/Flüsse/";
    while (river.size() < 241) river += "ü"; // two bytes each: 8 characters, then 116
    std::string tail;
    while (tail.size() < 82) tail += "ü";
    EXPECT_EQ(CaptionFor(river, false), "Pontara 10 - /Flüsse/ü..." + tail + " (read-only)");
}

TEST(RecentFiles, MoveToTheTopWithoutDoubles) {
    IniFile settings;
    const auto put = [&settings](const std::vector<std::string>& files) {
        for (const std::string& file : files) PutOnTopOfRecentFiles(settings, file);
    };
    put({"6", "5", "4", "3", "2", "1"});
    put({"4"});
    EXPECT_EQ(ReadRecentFiles(settings), (std::vector<std::string>{"4", "1", "2", "3", "5", "6"}));
    put({"New", "NEW"});
    EXPECT_EQ(ReadRecentFiles(settings),
              (std::vector<std::string>{"NEW", "4", "1", "2", "3", "5"}));

    settings.WriteString("Files60", "RecentFile3", ""); // a gap closes
    put({"5"});
    EXPECT_EQ(ReadRecentFiles(settings), (std::vector<std::string>{"5", "NEW", "4", "2", "3"}));
}
