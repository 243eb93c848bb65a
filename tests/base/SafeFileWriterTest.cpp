#include "SafeFileWriter.h"
#include "TemporaryFolder.h"
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

namespace fs = std::filesystem;

TEST(SafeFile, ReplacesOnlyOnCommit) {
    const TemporaryFolder folder;
    const fs::path file = folder / "main street.pon";
    EXPECT_EQ(ReplaceFile(file, "old"), "");
    {
        SafeFileWriter abandoned(file);
        EXPECT_TRUE(abandoned.Write("half a netw"));
    }
    EXPECT_EQ(FileContent(file), "old");
    EXPECT_EQ(ReplaceFile(file, "new"), "");
    EXPECT_EQ(FileContent(file), "new");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 1)
        << "no temporary file stays behind";
}

TEST(SafeFile, ClearsAwayWhatKilledSavesLeftButNotWhatIsBeingWritten) {
    const TemporaryFolder folder;
    std::filesystem::path left;
    {
        SafeFileWriter running(folder / "net.pon");
        left = running.TemporaryPath();
        EXPECT_EQ(ReplaceFile(folder / "net.pon", "second"), "");
        running.Write("first");
        EXPECT_TRUE(running.Commit());
        EXPECT_EQ(FileContent(folder / "net.pon"), "first");
    }
    PutFile(left, "half a file");
    EXPECT_EQ(ReplaceFile(folder / "net.pon", "third"), "");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 1);
}

TEST(SafeFile, IsReplacedWhileItIsReadElsewhere) {
    const TemporaryFolder folder;
    const fs::path file = folder / "report.pdf";
    ASSERT_EQ(ReplaceFile(file, "first"), "");
    {
        std::ifstream viewers[2];
        for (std::ifstream& viewer : viewers) {
            viewer.open(file);
            ASSERT_EQ(ReplaceFile(file, "later"), "");
        }
        std::string seen;
        EXPECT_TRUE(viewers[0] >> seen);
        EXPECT_EQ(seen, "first");
    }
    EXPECT_EQ(FileContent(file), "later");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 1);
}

TEST(SafeFile, ReturnsWhenItsWriterWasKilledWhileItHadSteppedAside) {
    const TemporaryFolder folder;
    const fs::path file = folder / "net.pon";
    const fs::path temporary = SafeFileWriter(file).TemporaryPath();
    const auto isKilled = [&] {
        fs::remove(file);
        PutFile(temporary, "half a ne");
        PutFile(temporary.string() + "~", "network");
    };
    isKilled();
    PutBackAfterKill(file);
    EXPECT_EQ(FileContent(file), "network");
    isKilled();
    EXPECT_FALSE(SafeFileWriter(file).Failed());
    EXPECT_EQ(FileContent(file), "network");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 1);
}

// Where a folder keeps what others own, a refused save leaves such a name for good.
TEST(SafeFile, ASecondNameThatStaysBehindDoesNotEmptyIt) {
    const TemporaryFolder folder;
    const fs::path file = folder / "net.pon";
    PutFile(file, "network");
    const fs::path temporary = SafeFileWriter(file).TemporaryPath();
    fs::create_hard_link(file, temporary.string() + "~");
    SafeFileWriter save(file);
    save.Write("later");
    EXPECT_FALSE(save.Commit(folder / "net.~on"));
    EXPECT_EQ(FileContent(file), "network");
}

TEST(SafeFile, TheLongestNameCanBeSavedToo) {
    const TemporaryFolder folder;
    std::string name = "M"; // so that the cut would fall into a letter of two bytes
    for (int letter = 0; letter < 127; ++letter) name += "\xC3\xBC";
    ASSERT_EQ(ReplaceFile(folder / name, "old"), "");
    {
        SafeFileWriter writer(folder / name);
        EXPECT_TRUE(QByteArrayView(writer.TemporaryPath().c_str()).isValidUtf8());
        writer.Write("new");
        EXPECT_TRUE(writer.Commit(folder / "former"));
    }
    EXPECT_EQ(FileContent(folder / name), "new");
    EXPECT_EQ(FileContent(folder / "former"), "old");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 2);
}

TEST(SafeFile, SaysWhyAFileCannotBeWritten) {
    const TemporaryFolder folder;
    EXPECT_NE(ReplaceFile(folder / "missing" / "a.pon", "x"), "");
}

TEST(SafeFile, AFullDiskLeavesTheOldFile) {
    if (!fs::exists("/dev/full")) GTEST_SKIP();
    const TemporaryFolder folder;
    const fs::path file = folder / "a.pon";
    ASSERT_EQ(ReplaceFile(file, "old"), "");
    SafeFileWriter writer(file);
    const int full = ::open("/dev/full", 1);
    // The writer's next write meets a device without space.
    for (int fd = 3; fd < 256; ++fd) {
        char target[512];
        const ssize_t n =
            ::readlink(("/proc/self/fd/" + std::to_string(fd)).c_str(), target, sizeof target);
        if (n > 0 && std::string(target, n) == writer.TemporaryPath().string()) ::dup2(full, fd);
    }
    EXPECT_FALSE(writer.Write("new"));
    EXPECT_FALSE(writer.Commit());
    EXPECT_NE(writer.Error(), "");
    EXPECT_EQ(FileContent(file), "old");
    ::close(full);
}
