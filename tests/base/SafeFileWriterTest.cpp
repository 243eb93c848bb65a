#include "SafeFileWriter.h"
#include <fcntl.h>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

std::string Content(const fs::path& path) {
    std::stringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

class SafeFile : public testing::Test {
protected:
    void SetUp() override {
        std::string pattern = (fs::temp_directory_path() / "safefile.XXXXXX").string();
        folder = ::mkdtemp(pattern.data());
    }
    void TearDown() override { fs::remove_all(folder); }
    fs::path folder;
};

} // namespace

TEST_F(SafeFile, ReplacesOnlyOnCommit) {
    const fs::path file = folder / "main street.pon";
    EXPECT_EQ(ReplaceFile(file, "old"), "");
    {
        SafeFileWriter abandoned(file);
        EXPECT_TRUE(abandoned.Write("half a netw"));
    }
    EXPECT_EQ(Content(file), "old");
    EXPECT_EQ(ReplaceFile(file, "new"), "");
    EXPECT_EQ(Content(file), "new");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1) << "no temporary file stays behind";
}

TEST_F(SafeFile, SaysWhyAFileCannotBeWritten) {
    EXPECT_NE(ReplaceFile(folder / "missing" / "a.pon", "x"), "");
}

TEST_F(SafeFile, AFullDiskLeavesTheOldFile) {
    if (!fs::exists("/dev/full")) GTEST_SKIP();
    const fs::path file = folder / "a.pon";
    ASSERT_EQ(ReplaceFile(file, "old"), "");
    SafeFileWriter writer(file);
    const int full = ::open("/dev/full", 1);
    // The writer's next write meets a device without space.
    for (int fd = 3; fd < 256; ++fd) {
        char target[512];
        const ssize_t n = ::readlink(("/proc/self/fd/" + std::to_string(fd)).c_str(), target, sizeof target);
        if (n > 0 && std::string(target, n) == writer.TemporaryPath().string()) ::dup2(full, fd);
    }
    EXPECT_FALSE(writer.Write("new"));
    EXPECT_FALSE(writer.Commit());
    EXPECT_NE(writer.Error(), "");
    EXPECT_EQ(Content(file), "old");
    ::close(full);
}
