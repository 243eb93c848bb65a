#include "LittleEndian.h"
#include "LogLines.h"
#include "PonErrorCheck.h"
#include "PonHCSUnit.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include "Town.h"

using testing::ElementsAre;

namespace {

// The stream of a file, as a reader of compound files that is not ours finds it.
struct Contents {
    explicit Contents(const std::filesystem::path& file) {
        const std::string stream = file.string() + ".contents";
        const std::string script = "import olefile, sys; file = olefile.OleFileIO(sys.argv[1], "
                                   "raise_defects=olefile.DEFECT_UNSURE); "
                                   "sys.stdout.buffer.write(file.openstream('Contents').read())";
        EXPECT_EQ(std::system(("/usr/bin/python3 -c \"" + script + "\" '" + file.string() +
                               "' > '" + stream + "'")
                                  .c_str()),
                  0);
        bytes = FileContent(stream);
    }
    template <typename Number = int32_t> Number At(std::size_t offset) const {
        return LoadLittleEndian<Number>(bytes.substr(offset, sizeof(Number)).data());
    }
    std::vector<int> Row(std::size_t offset, std::size_t count, std::size_t step = 4) const {
        std::vector<int> row;
        for (std::size_t i = 0; i < count; ++i) row.push_back(At(offset + i * step));
        return row;
    }
    std::string Counted(std::size_t& offset) const {
        const std::size_t length = At<uint8_t>(offset);
        return bytes.substr(std::exchange(offset, offset + 1 + length) + 1, length);
    }
    std::string bytes;
};

struct HcsExport : testing::Test, Town {
    struct Findings : TErrorCheckBase {
        explicit Findings(std::vector<std::string>& list) : texts(list) {}
        void AddFinding(const std::string&, int, int, const std::string& text) override {
            texts.push_back(text);
        }
        std::vector<std::string>& texts;
    };
    std::filesystem::path Export(const std::string& name, const TIntegerValuesList& selection = {},
                                 int mayReplace = mrYes) {
        const ScriptedPrompts prompts{{.files = {folder / name}}, {mayReplace}};
        THCS(net, [this](const std::string&) {
            return std::make_unique<Findings>(findings);
        }).DoHCS(1, selection);
        return folder / name;
    }
    TemporaryFolder folder;
    std::vector<std::string> findings;
};

} // namespace

TEST_F(HcsExport, Signal) {
    LayBehindSignal(*this, OT_SIGNAL);
    Change([&] {
        build.Leg(1, "NB", {0, 45, true}, {1, 20}, {1, 70});
        Leg(SB).mGrade = -7;
        net.analyst = std::string(60, 'a');
    });
    const std::filesystem::path file = Export("town 1.HCS");
    const Contents contents(file);
    EXPECT_EQ(std::filesystem::file_size(file), 16896u);
    ASSERT_EQ(contents.bytes.size(), 14009u);
    EXPECT_EQ(contents.bytes.substr(68, 52), std::string(51, 'a') + '\0');
    EXPECT_STREQ(&contents.bytes[701], "Oak Street");
    EXPECT_THAT(contents.Row(461, 12), ElementsAre(1, 2, 1, 1, 2, 0, 0, 1, 1, 0, 1, 0));
    EXPECT_THAT(contents.Row(509, 12), ElementsAre(0, 0, 0, 0, 0, 1, 1, 0, 0, 1, 0, 1));
    EXPECT_THAT(contents.Row(909, 12), ElementsAre(0, 1400, 0, 60, 500, 30, 45, 20, 70, 0, 15, 35));
    EXPECT_THAT(contents.Row(605, 4), ElementsAre(0, 0, 0, -7));
    // One interval for each street; the through movements have their maximum recall and
    // pedestrians.
    EXPECT_EQ(contents.At(1853) & 0xFFFF4F4F, 0x4545u);
    EXPECT_EQ(contents.At(1869) & 0x4C4CFFFF, 0x44440000u);
    EXPECT_EQ(contents.At(1857), 0);
    EXPECT_EQ(contents.At<float>(9825) + contents.At<float>(9857) + contents.At<float>(9889), 45);
    EXPECT_EQ(contents.At<float>(9841) + contents.At<float>(9873) + contents.At<float>(9905), 35);
    EXPECT_THAT(findings, testing::Contains("SB : Grade less than -6%."));
    EXPECT_EQ(host.status, "HCS File Written");
}

TEST_F(HcsExport, AllWayStopWithTextsThatAreTooLong) {
    LayPublishedAllWayTee(*this, 95, 2);
    Change([&] { build.Leg(1, "EB", {0, 50, true}, {2, 301}, {}); });
    net.analyst = std::string(300, 'a');
    const Contents contents(Export("town 1.HCU"));
    ASSERT_EQ(contents.bytes.size(), 576u);
    std::size_t at = 0;
    EXPECT_EQ(contents.Counted(at), "AWSC.exe");
    EXPECT_EQ(contents.Counted(at), Node().GetIntNameEx(false));
    for (int text = 0; text < 3; ++text) contents.Counted(at);
    EXPECT_THAT(contents.Row(at, 8), ElementsAre(0, 0, 1, 0, 1, 1, 1, 0));
    const auto lane = [&](std::size_t slot, std::size_t index) {
        return at + 32 + 36 * (3 * slot + index);
    };
    EXPECT_THAT(contents.Row(lane(1, 0), 3), ElementsAre(100, 0, 50));
    EXPECT_THAT(contents.Row(lane(2, 0), 3), ElementsAre(50, 150, 0));
    EXPECT_THAT(contents.Row(lane(3, 0), 3), ElementsAre(0, 300, 100));
    EXPECT_DOUBLE_EQ(contents.At<double>(lane(3, 0) + 12), 0.95);
    EXPECT_DOUBLE_EQ(contents.At<double>(lane(3, 0) + 28), 0.02);
    EXPECT_EQ(contents.At<double>(at + 470), 0.25);
}

TEST_F(HcsExport, TwoWayStopInASelection) {
    LayBehindSignal(*this, OT_UNSIG);
    Change([&] {
        build.Leg(1, "WB", {0, 60, true}, {1, 500}, {0, 30, true});
        build.Leg(1, "NB", {0, 45, true}, {1, 20}, {1, 70});
        build.Bays(1, "NB", 0, 80);
        Group(NB, LN_RIGHT_TURN).mLaneGroupConflictPeds = 17;
        Group(WB, LN_THRU).mPeakHourFactor = 80;
    });
    Export("town 12####.HCS", {1, 3, 2});
    EXPECT_TRUE(std::filesystem::exists(folder / "town 2.hcs"));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 2);

    const Contents contents(folder / "town 1.hcu");
    ASSERT_EQ(contents.bytes.size(), 1044u);
    constexpr std::size_t record = 9;
    EXPECT_THAT(contents.Row(record, 8), ElementsAre(1, 0, 0, 0, 1, 1, 0, 1));
    EXPECT_THAT(contents.Row(record + 844, 12),
                ElementsAre(0, 1400, 0, 60, 500, 30, 45, 20, 70, 0, 15, 35));
    EXPECT_EQ(contents.At<double>(record + 392 + 24 * 5), 625);
    // eastbound L, T, T
    EXPECT_THAT(contents.Row(record + 120, 9, 8), ElementsAre(1, 0, 0, 0, 1, 0, 0, 1, 0));
    // northbound in one lane
    EXPECT_THAT(contents.Row(record + 124, 6, 8), ElementsAre(1, 1, 1, 0, 0, 0));
    EXPECT_THAT(contents.Row(record + 692, 17),
                ElementsAre(2, 1700, 1700, 0, 0, 3, 80, 30, 600, 0, 3, 0, 0, 41, 1400, 3, 2500));
    EXPECT_THAT(contents.Row(record + 760, 7), ElementsAre(1, 1700, 1700, 30, 500, 0, 0));
    EXPECT_THAT(contents.Row(record + 828, 4), ElementsAre(0, 17, 0, 0));
    std::size_t at = 901;
    for (int text = 0; text < 3; ++text) contents.Counted(at);
    EXPECT_EQ(contents.Counted(at), "Northbound");

    net.convertUnits(true); // the file stays in mph and feet
    EXPECT_THAT(Contents(Export("metric.HCU")).Row(record + 692 + 28, 2), ElementsAre(30, 600));
}

TEST_F(HcsExport, FormerFilesOfASelectionAreReplacedOnlyOnRequest) {
    LayBehindSignal(*this, OT_UNSIG);
    PutFile(folder / "town 2.hcs", "mine");
    Export("town ####.HCS", {1, 2}, mrNo);
    EXPECT_EQ(FileContent(folder / "town 2.hcs"), "mine");
    EXPECT_FALSE(exists(folder / "town 1.hcu"));
    Export("town ####.HCS", {1, 2}, mrYes);
    EXPECT_NE(FileContent(folder / "town 2.hcs"), "mine");
}

TEST_F(HcsExport, TripsOfAStudyAreWrittenLikeCountedTraffic) {
    const auto filesOf = [this](const std::string& name) {
        Signs({NB});
        const std::string twoWay = Contents(Export(name + "at two.HCU")).bytes;
        Signs({NB, EB, WB});
        return twoWay + Contents(Export(name + "at all.HCU")).bytes;
    };
    LayPublishedTee(*this, 240, 160);
    const std::string counted = filesOf("counted ");
    Change([&] {
        ForEachLaneGroup(Node(), [](TCLaneGroup& group) {
            group.iTIADevelopmentVolume = std::exchange(group.mLaneGroupVolume, int16_t{0});
        });
    });
    EXPECT_TRUE(filesOf("trips ") == counted);
}

TEST_F(HcsExport, AFileThatCannotBeMadeIsLogged) {
    LayPublishedTee(*this, 240, 160);
    const LogLines log;
    const std::string file = Export("nowhere/town.HCU");
    EXPECT_THAT(log.lines, ElementsAre("HCS: Can't create file " + file,
                                       "HCS: Problem writing HCS file " + file));
    EXPECT_NE(host.status, "HCU File Written");
}
