#include "DataFileEditor.h"
#include "NetworkBuilder.h"
#include "SafeFileWriter.h"
#include "TemporaryFolder.h"
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <thread>

namespace {

using testing::ElementsAre;

class PlainFile : public TSmartTextFile {
public:
    using TSmartTextFile::TSmartTextFile;
    // kind, then the first two values
    std::vector<std::string> Lines(const std::filesystem::path& file) {
        std::vector<std::string> lines;
        EXPECT_TRUE(OpenRead(file));
        while (!Eof()) {
            const int kind = ReadLine();
            lines.push_back(
                std::to_string(kind) +
                (kind == lkRecord ? ":" + GetFieldData(1) + "|" + GetFieldData(2) : ""));
        }
        return lines;
    }
};

TEST(DataFile, FindsTheTablesWhateverEndsTheLines) {
    const TemporaryFolder folder;
    TCNetwork net;
    PlainFile file(net, ttNode);
    for (const std::string end : {"\n", "\r\n", "\r"}) {
        std::string text;
        for (const std::string line :
             {"Node Data,,,", "INTID,DESCRIPTION,X", "1,\"a, \"\"b\"\"\",2", "2,5'6\" high,3",
              "=====", ",,", "Title", "", "INTID,X", "3"})
            text += line + end;
        PutFile(folder / "nodes.CSV", text);
        EXPECT_THAT(file.Lines(folder / "nodes.CSV"),
                    ElementsAre("4", "1", "2:1|a, \"b\"", "2:2|5'6\" high", "3", "0", "4", "0", "1",
                                "2:3|"));
    }
    ::mkfifo((folder / "pipe.csv").c_str(), 0600);
    EXPECT_FALSE(file.OpenRead(folder / "pipe.csv")); // and nobody waits for it
    // A long text is one line, and one that a spreadsheet has broken is one cell.
    const std::string text = std::string(3000, 'x') + "\r\n77,0,0";
    PutFile(folder / "long.csv", "INTID,DESCRIPTION,X\r\n1,\"" + text + "\",2\r\n3,4,5\r\n");
    EXPECT_THAT(file.Lines(folder / "long.csv"), ElementsAre("1", "2:1|" + text, "2:3|4"));
}

TEST(DataFile, PutsNumbersAndTextsInTheirColumns) {
    const TemporaryFolder folder;
    TCNetwork net;
    struct Nodes : TSmartTextFile {
        using TSmartTextFile::TSmartTextFile;
        void VAddRecord(int node, int) override {
            if (node > 2) return;
            SetFieldIntFA(faIntID, node);
            SetFieldIntFA(faNodeType, node == 1 ? 3 : 123456);
            SetFieldInt10FA(faX, 125);
            SetFieldFA(faDescription, "Main, at Elm");
            WriteLine();
        }
    } file(net, ttNode);
    TTextFilter all;
    all.bAddInts = true;
    file.SetFilter(all);
    ASSERT_TRUE(file.OpenWrite(folder / "nodes.txt"));
    file.WriteSection();
    ASSERT_TRUE(file.Close());
    std::stringstream lines(FileContent(folder / "nodes.txt"));
    std::string section, title, header, first, second;
    for (std::string* line : {&section, &title, &header, &first, &second})
        std::getline(lines, *line);
    EXPECT_TRUE(header.starts_with(" INTID TYPE         X         Y         ZDESCRIPTION"));
    EXPECT_TRUE(first.starts_with("     1    3      12.5                    Main. at Elm"));
    EXPECT_TRUE(second.starts_with("     2 XXX 123456"));
    EXPECT_THAT(PlainFile(net, ttNode).Lines(folder / "nodes.txt"),
                ElementsAre("4", "0", "1", "2:1|3", testing::_, "0"));
}

// The splits of each signal, by plans.
class SplitFile : public TSmartTextFile {
public:
    explicit SplitFile(TCNetwork& network) : TSmartTextFile(network, ttTiming) {}
    bool VInScope(int node) const override { return net.NetNode(node)->IsSignal(); }
    void VAddFields(int) override {
        Use(faPlanID);
        Use(faIntID);
    }
    void VAddRecord(int node, int) override {
        SetFieldFA(faPlanID, filter.planID);
        SetFieldIntFA(faIntID, node);
        SetFieldIntFA(faS1, 100 + node);
        WriteLine();
        ++recsDone;
    }
    void VProcessReadRecord(int node, const std::string& plan) override {
        read.push_back(plan + std::to_string(node) + ":" + GetFieldFA(faS1));
    }
    std::vector<std::string> read;
};

TEST(DataFile, RenewsItsOwnRecordsAndKeepsTheOthers) {
    const TemporaryFolder folder;
    TCNetwork net;
    NetworkBuilder build(net);
    build.Signal(1, 0, 0);
    build.Signal(2, 500, 0);
    TTextFilter evening;
    evening.planID = "PM";
    const auto write = [&] {
        SplitFile file(net);
        file.SetFilter(evening);
        return file.WriteData(folder / "timing.csv");
    };
    PutFile(folder / "timing.csv",
            "Timing of 3/4 of the "
            "town\r\nPLANID,INTID,Owner,S1,,\r\nAM,1,City,10,,as built\r\nPM,1,City,11\r\n=====\r\n"
            "PM,5,\"Smith, Jones\",12\r\n,,,,Ann B.\r\nPlanID: Night\r\nINTID,S1,S2\r\n1,20,30");
    ASSERT_TRUE(write());
    EXPECT_EQ(
        FileContent(folder / "timing.csv"),
        "Timing of 3/4 of the "
        "town\r\nPLANID,INTID,OWNER,S1,S2,S3,S4,S5,S6,S7,S8,CL,OFF,LD,REF,CLR\r\n"
        "AM,1,City,10,,,,,,,,,,,,,,as built\r\n=====\r\nPM,5,\"Smith, Jones\",12,,,,,,,,,,,,\r\n"
        "PM,1,,101,,,,,,,,,,,,\r\nPM,2,,102,,,,,,,,,,,,\r\n,,,,,,,,,,,,,,,,Ann B.\r\n"
        "PlanID: Night\r\nINTID,S1,S2\r\n1,20,30\r\n\r\n");
    const std::string once = FileContent(folder / "timing.csv");
    ASSERT_TRUE(write());
    EXPECT_EQ(FileContent(folder / "timing.csv"), once);

    SplitFile file(net);
    file.SetFilter(evening);
    file.ReadData(folder / "timing.csv");
    EXPECT_THAT(file.read, ElementsAre("PM1:101", "PM2:102"));

    // A file that is there and can't be read is no new one.
    std::filesystem::create_directory(folder / "folder.csv");
    EXPECT_FALSE(file.WriteData(folder / "folder.csv"));
    EXPECT_TRUE(std::filesystem::is_directory(folder / "folder.csv"));
}

TEST(DataFile, RecordsThatTwoPeopleAddAtOnceAllStay) {
    const TemporaryFolder folder;
    const std::filesystem::path path = folder / "timing.csv";
    TCNetwork net;
    NetworkBuilder(net).Signal(1, 0, 0);
    PutFile(path, "PLANID,INTID,S1\r\nAM,1,10\r\n");
    FileLock colleague; // who has read the file, and is about to write it with his plan
    ASSERT_TRUE(colleague.TryLock(path));
    std::thread writes([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        ReplaceFile(path, "PLANID,INTID,S1\r\nAM,1,10\r\nNOON,1,20\r\n");
        colleague.Release();
    });
    SplitFile file(net);
    file.SetFilter({.planID = "PM"});
    EXPECT_TRUE(file.WriteData(path));
    writes.join();
    EXPECT_THAT(FileContent(path), testing::ContainsRegex("AM,1,10.*\r\nNOON,1,20.*\r\nPM,1,"));
}

TEST(DataFile, NamesTellDatesAndNumbers) {
    EXPECT_EQ(DateFromFileName("/counts/V160315.csv"), 42444); // 15 March 2016
    EXPECT_EQ(DateFromFileName("/counts/V991231.dat"), 36525); // 31 December 1999
    EXPECT_EQ(NumberFromFileName("TMC12.vol"), 12);
    EXPECT_EQ(AnsiTextToDateInt("03/15/2016"), 42444);
    EXPECT_EQ(AnsiTextToDateInt("no date"), -1);
}

} // namespace
