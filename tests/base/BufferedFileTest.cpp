#include "PonBufferedFile.h"
#include "TemporaryFolder.h"
#include <gtest/gtest.h>

namespace fs = std::filesystem;

namespace {
class BufferedFile : public testing::Test {
protected:
    void Put(std::string_view bytes) { PutFile(name, bytes); }
    const TemporaryFolder folder;
    const fs::path name = folder / "network.pon";
    DBufferedFile file;
};
} // namespace

TEST_F(BufferedFile, EncodingsReadBackAsWritten) {
    ASSERT_EQ(file.OpenWrite(name), 0);
    file.WriteSmallInt(40000);
    file.WriteSmallInt(-40000);
    file.WriteStr(std::string("AB\0C", 4));
    file.WriteStr(std::string(40000, 'x'));
    const std::string longLine(200000, 'y');
    file.WriteLineStr(longLine);
    file.WriteSmallInt(-2);
    ASSERT_TRUE(file.Close());

    ASSERT_EQ(file.OpenRead(name), 0);
    int32_t number = 0;
    std::string text;
    file.ReadSmallInt(number);
    EXPECT_EQ(number, 32000);
    file.ReadSmallInt(number);
    EXPECT_EQ(number, -32000);
    EXPECT_EQ(file.ReadString(text), 4);
    EXPECT_EQ(text, "AB");
    EXPECT_EQ(file.ReadString(text), 32000);
    file.ReadLine(text);
    EXPECT_EQ(text, longLine);
    EXPECT_FALSE(file.IsEOF());
    EXPECT_EQ(file.ReadSmallInt(number), 2);
    EXPECT_EQ(number, -2);
    EXPECT_TRUE(file.IsEOF()) << "taking the last byte is the end";
}

TEST_F(BufferedFile, LinesEndInEveryCustom) {
    const struct {
        std::string_view bytes;
        std::vector<std::string> lines;
    } cases[] = {
        {"x\r\ny\nz", {"x", "y", "z"}}, {"\r\n", {"", ""}}, {"\n\rz", {"", "", "z"}}, {"", {""}}};
    for (const auto& c : cases) {
        Put(c.bytes);
        ASSERT_EQ(file.OpenRead(name), 0);
        std::vector<std::string> lines;
        while (!file.IsEOF()) file.ReadLine(lines.emplace_back());
        EXPECT_EQ(lines, c.lines);
    }
}

TEST_F(BufferedFile, SeeksAndReadsAcrossItsBuffer) {
    std::string bytes;
    for (int i = 0; i < 70000; ++i) bytes += static_cast<char>(i * 7 + i / 256);
    ASSERT_EQ(file.OpenWrite(name), 0);
    for (int i = 0; i < 70000; i += 5) file.Write(bytes.data() + i, 5);
    EXPECT_EQ(file.Tell(), 70000);
    ASSERT_TRUE(file.Close());
    ASSERT_EQ(fs::file_size(name), 70000u);

    ASSERT_EQ(file.OpenRead(name), 0);
    std::string part(66000, '\0');
    for (const int at : {0, 63990, 3, 69990, 63999, 100}) {
        file.Seek(at);
        EXPECT_EQ(file.Tell(), at);
        const int count = file.Read(part.data(), 66000);
        EXPECT_EQ(part.substr(0, count), bytes.substr(at, 66000));
    }
}

TEST_F(BufferedFile, ReplacesTheFileOnlyWhenClosedAndKeepsTheFormerVersion) {
    Put("old");
    {
        DBufferedFile interrupted;
        ASSERT_EQ(interrupted.OpenWrite(name), 0);
        interrupted.WriteLineStr("half");
    }
    EXPECT_EQ(fs::file_size(name), 3u);
    ASSERT_EQ(file.OpenWrite(name), 0);
    file.WriteLineStr("new text");
    ASSERT_TRUE(file.Close(folder / "network.~on"));
    EXPECT_EQ(fs::file_size(name), 10u);
    EXPECT_EQ(fs::file_size(folder / "network.~on"), 3u);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 2);

    // A folder in the backup's place: nothing is replaced and the caller hears of it.
    fs::create_directories(folder / "network.#on" / "x");
    ASSERT_EQ(file.OpenWrite(name), 0);
    EXPECT_FALSE(file.Close(folder / "network.#on"));
    EXPECT_TRUE(file.Failed());
    EXPECT_EQ(fs::file_size(name), 10u);
    EXPECT_EQ(file.OpenWrite(folder / "missing" / "a.pon"), -1);
}
