#include "FileLock.h"
#include "Folders.h"
#include "OtherProgramFolder.h"
#include "RegionalFormats.h"
#include "StoredPaths.h"
#include "SystemRegion.h"
#include "TemporaryFolder.h"
#include <csignal>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace fs = std::filesystem;

TEST(IniFile, KeepsWhateverASettingHolds) {
    TemporaryFolder folder;
    const fs::path name = folder / "main.sim";
    PutFile(name, "; from the editor\r\n[Back70:]\r\n1=C:\\maps\\a "
                  "[1]=b.bmp;0;0\r\nScale=0,25\r\n\r\n[Other]\r\nx=1\r\n");
    IniFile file(name);
    EXPECT_EQ(file.ReadString("back70:", "1"), "C:\\maps\\a [1]=b.bmp;0;0");
    EXPECT_DOUBLE_EQ(file.ReadFloat("Back70:", "Scale"), 0.25)
        << "written where the comma is decimal";

    const std::string text = std::string(100000, 'l') + "\r\n[x]\n=\xE9";
    EXPECT_TRUE(file.WriteString("Back70:", "Note", text));
    EXPECT_TRUE(file.WriteFloat("Back70:", "Scale", 0.1));
    IniFile again(name);
    EXPECT_EQ(again.ReadString("Back70:", "Note"), text);
    EXPECT_EQ(again.ReadString("Back70:", "Scale"), "0.1");
    EXPECT_EQ(again.ReadSections(), (std::vector<std::string>{"Back70:", "Other"}));
    EXPECT_TRUE(FileContent(name).starts_with("; from the editor\r\n[Back70:]\r\n1="));
}

TEST(IniFile, ReadingCreatesNothingAndAFailedWriteIsReported) {
    TemporaryFolder folder;
    IniFile file(folder / "none.ini");
    EXPECT_EQ(file.ReadInteger("a", "b", 7), 7);
    EXPECT_FALSE(file.Exists());
    PutFile(folder / "taken", "a file where a folder is needed");
    IniFile impossible(folder / "taken" / "a.ini");
    EXPECT_FALSE(impossible.WriteInteger("a", "b", 1));
    EXPECT_NE(impossible.Error(), "");
    EXPECT_EQ(impossible.ReadInteger("a", "b"), 0);
}

TEST(IniFile, NobodyWaitsTwiceForOneThatStaysLocked) {
    TemporaryFolder folder;
    PutFile(folder / "a.ini", "");
    FileLock other;
    ASSERT_TRUE(other.TryLock(folder / "a.ini"));
    EXPECT_FALSE(IniFile(folder / "a.ini").WriteInteger("a", "b", 1));
    const auto start = std::chrono::steady_clock::now();
    for (int value = 0; value < 10; ++value)
        EXPECT_FALSE(IniFile(folder / "a.ini").WriteInteger("a", "b", value));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
    other.Release();
    EXPECT_TRUE(IniFile(folder / "a.ini").WriteInteger("a", "b", 1));
}

TEST(IniFile, ProgramsThatHoldItOpenKeepEachOthersValues) {
    TemporaryFolder folder;
    const fs::path name = folder / "shared.sim";
    constexpr int kValues = 10;
    std::vector<std::thread> programs;
    for (int p = 0; p < 4; ++p)
        programs.emplace_back([&, p] {
            IniFile file(name);
            for (int i = 0; i < kValues; ++i)
                while (!file.WriteInteger("Program " + std::to_string(p), std::to_string(i), i)) {
                } // the others held it too long
        });
    for (auto& program : programs) program.join();
    IniFile file(name);
    for (int p = 0; p < 4; ++p)
        EXPECT_EQ(file.ReadSection("Program " + std::to_string(p)).size(), std::size_t{kValues});

    IniFile other(name);
    {
        IniFile::Batch batch(file);
        file.EraseSection("Program 1");
        file.WriteInteger("Program 1", "new", 1);
        EXPECT_EQ(file.ReadSection("Program 1").size(), 1u) << "a batch sees its own changes";
        EXPECT_EQ(other.ReadSection("Program 1").size(), std::size_t{kValues});
        other.WriteInteger("Program 2", "later", 1);
    }
    EXPECT_EQ(other.ReadSection("Program 1").size(), 1u);
    EXPECT_EQ(other.ReadInteger("Program 2", "later"), 1);
}

TEST(IniFile, SubkeysAreListedAndDeletedWithWhatLiesBelow) {
    IniFile file;
    for (const char* section :
         {"Reports", "Reports\\REP1", "Reports\\REP12", "Reports\\REP1\\Rows", "ReportsOld\\x"})
        file.WriteInteger(section, "ID", 1);
    EXPECT_EQ(file.ReadSubkeys("reports"), (std::vector<std::string>{"REP1", "REP12"}));
    file.DeleteTree("Reports\\REP1");
    EXPECT_EQ(file.ReadSections(),
              (std::vector<std::string>{"Reports", "Reports\\REP12", "ReportsOld\\x"}));
}

TEST(FileLock, IsFreeAgainWhenItsProgramIsKilled) {
    TemporaryFolder folder;
    const fs::path name = folder / "network.pon";
    PutFile(name, "x");
    int ready[2];
    ASSERT_EQ(::pipe(ready), 0);
    const pid_t program = ::fork();
    if (program == 0) {
        FileLock lock;
        const char held = lock.TryLock(name) ? 'y' : 'n';
        if (::write(ready[1], &held, 1) == 1) ::pause();
        ::_exit(0);
    }
    char held = 0;
    ASSERT_EQ(::read(ready[0], &held, 1), 1);
    EXPECT_EQ(held, 'y');
    FileLock lock;
    EXPECT_FALSE(lock.TryLock(name));
    EXPECT_EQ(FileContent(name), "x") << "others may read it";
    ::kill(program, SIGKILL);
    ::waitpid(program, nullptr, 0);
    EXPECT_TRUE(lock.TryLock(name));
    EXPECT_FALSE(FileLock().TryLock(folder / "missing.pon"));
    EXPECT_FALSE(fs::exists(folder / "missing.pon"));
}

TEST(Folders, StoredPathsAreFoundWhereverTheyWereWritten) {
    TemporaryFolder folder;
    PutFile(folder / "Textures/Brick Wall.bmp", "x");
    PutFile(folder / "Caf\xC3\xA9.png", "x");
    PutFile(folder / "plans\\air.png", "x"); // unpacked by a program that knows no folders
    const struct {
        std::string stored, expected;
    } cases[] = {{"C:\\x\\BRICK.BMP", ""},
                 {"textures\\BRICK WALL.BMP", "Textures/Brick Wall.bmp"},
                 {"D:\\maps\\caf\xE9.PNG", "Caf\xC3\xA9.png"},
                 {(folder / "Textures/Brick Wall.bmp").string(), "Textures/Brick Wall.bmp"},
                 {(folder / "plans\\air.png").string(), "plans\\air.png"},
                 {"", ""}};
    for (const auto& c : cases) {
        const fs::path found = ResolveStoredPath(c.stored, folder.path);
        EXPECT_EQ(found, c.expected.empty() ? fs::path() : folder / c.expected) << c.stored;
    }
}

TEST(Folders, WhatCameWithTheProgramIsFollowedUntilItsUserChangesIt) {
    const fs::path shipped = ProgramFolder() / "Template";
    PutFile(shipped / "a.tf", "first");
    PutFile(shipped / "b.tf", "first");
    const fs::path own = OwnCopy(shipped);
    EXPECT_EQ(own, SuiteDataFolder() / "Template");
    PutFile(own / "b.tf", "mine");
    for (const char* version : {"second", "third"}) {
        PutFile(shipped / "a.tf", version);
        PutFile(shipped / "b.tf", version);
        OwnCopy(shipped);
        EXPECT_EQ(FileContent(own / "a.tf"), version);
        EXPECT_EQ(FileContent(own / "b.tf"), "mine");
    }
}

TEST(Folders, WhatAProgramKeepsForItsUserIsThereInTheNextVersion) {
    const TemporaryFolder former, next;
    PutFile(former / "Rates.hbx", "typed");
    PutFile(former / "Maps/0313", "a tile");
    fs::permissions(former / "Rates.hbx", fs::perms::owner_read);
    for (const TemporaryFolder* version : {&former, &next}) {
        const OtherProgramFolder program(version->path);
        EXPECT_EQ(FileContent(ProgramDataPath("Rates.hbx")), "typed");
        EXPECT_EQ(FileContent(ProgramDataPath("Maps") / "0313"), "a tile");
    }
    PutFile(ProgramDataPath("Rates.hbx"), "changed");
    const OtherProgramFolder program(former.path);
    EXPECT_EQ(FileContent(ProgramDataPath("Rates.hbx")), "changed");
}

TEST(Folders, DocumentsFallBackToTheProfile) {
    EXPECT_EQ(GetDefaultDocumentsFolder(), GetSpecialFolderPath(sfProfile) / "Kestrova")
        << "there is no documents folder here";
    fs::create_directories(GetSpecialFolderPath(sfDocuments));
    EXPECT_EQ(GetDefaultDocumentsFolder(), GetSpecialFolderPath(sfDocuments) / "Kestrova");
}

TEST(SystemRegion, IsTakenOverWithFourDigitYears) {
    const RegionalFormats former = Regional();
    AdoptSystemRegion(); // the tests run in the region "C"
    EXPECT_NE(Regional().shortDate.find("yyyy"), std::string::npos);
    EXPECT_EQ(Regional().timeSeparator, ":");
    EXPECT_EQ(Regional().amText, "am");
    EXPECT_FALSE(Regional().metric);
    SetRegional(former);
}
