#include "NetworkGenerator.h"
#include "PonBufferedFile.h"
#include "PonDetectTemplUnit.h"
#include "RecordingHost.h"
#include "SmallTown.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <iterator>
#include <sys/stat.h>

namespace {

namespace fs = std::filesystem;
using Format = TCNetwork::FileFormat;
using Result = TCNetwork::LoadResult;

std::string BytesOf(const fs::path& file) {
    std::ifstream in(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

void WriteBytes(const fs::path& file, const std::string& bytes) {
    std::ofstream(file, std::ios::binary) << bytes;
}

// The place of a record's header, by its first bytes.
std::size_t RecordAt(const std::string& bytes, eObjType type, int size, std::size_t from = 0) {
    const char header[] = {static_cast<char>(type), static_cast<char>(size),
                           static_cast<char>(size >> 8)};
    return bytes.find(std::string_view(header, 3), from);
}

class NetworkFileTest : public testing::Test {
protected:
    void SetUp() override { fs::create_directories(folder); }
    void TearDown() override { fs::remove_all(folder); }

    std::string Saved(TCNetwork& net, Format format = Format::Current) {
        EXPECT_TRUE(net.SaveFile(folder / "saved.pon", TCNetwork::SaveMode::Copy, format));
        return BytesOf(folder / "saved.pon");
    }
    Result Load(TCNetwork& net, const std::string& bytes) {
        WriteBytes(folder / "loaded.pon", bytes);
        return net.LoadFile(folder / "loaded.pon");
    }

    fs::path folder = fs::temp_directory_path() / ("model." + std::to_string(::getpid()));
    RecordingHost host;
};

TEST_F(NetworkFileTest, ANewNetworkHas2872Bytes) {
    TCNetwork net;
    const std::string bytes = Saved(net);
    EXPECT_EQ(bytes.size(), 2872U);
    EXPECT_EQ(bytes.substr(0, 22), std::string("\x0F\0%%Pontara10.1%%\x02\xC8\x09\x0E\0", 22));
    EXPECT_EQ(bytes.substr(2867), std::string("\x01\0\0\0\0", 5));
}

TEST_F(NetworkFileTest, EverythingComesBackByteForByte) {
    TCNetwork town, read;
    MakeSmallTown(town);
    const std::string bytes = Saved(town);
    ASSERT_EQ(Load(read, bytes), Result::Loaded);
    EXPECT_TRUE(Saved(read) == bytes);

    EXPECT_EQ(read.NetNode(1)->Plan(), read.NetNode(2)->Plan());
    EXPECT_EQ(read.NetNode(1)->description, "Beside the caf\xE9; poles from 1987");
    EXPECT_EQ(read.mTIALines, town.mTIALines);
    EXPECT_EQ(read.NetworkFileName, folder / "loaded.pon");
    EXPECT_FALSE(read.mNetworkIsChanged);
    for (const TCNode* node : read.Nodes())
        EXPECT_EQ(node->CheckSum(), town.NetNode(node->mNodeId)->CheckSum()) << node->mNodeId;
}

TEST_F(NetworkFileTest, OlderFormatsKeepWhatTheyKnow) {
    struct Case {
        Format format;
        int version;
        const char* header;
        bool templates;
    };
    for (const Case& c : {Case{Format::V91, 91, "%%Pontara9.1%%", true},
                          Case{Format::V90, 90, "%%Pontara9.0%%", true},
                          Case{Format::V72, 72, "%%Pontara7.0%%", true},
                          Case{Format::V62, 62, "%%Pontara6.0%%", false}}) {
        SCOPED_TRACE(c.header);
        TCNetwork town, read;
        MakeSmallTown(town);
        town.NetNode(1)->Plan()->GetCPhaseObject(2)->mPhaseYellowTime += 20;
        const std::string bytes = Saved(town, c.format);
        EXPECT_EQ(bytes.substr(2, 14), c.header);
        EXPECT_EQ(bytes.find("[CrosswalkProperty]\r\n0\r\n") != std::string::npos, c.version == 91);
        ASSERT_EQ(Load(read, bytes), Result::Loaded);
        EXPECT_EQ(read.mNetworkFileVersion, c.version);
        EXPECT_EQ(read.detectTemplates.size(), c.templates ? 4U : 3U);
        EXPECT_EQ(read.CountIntersections(), 4);
        EXPECT_EQ(read.NetNode(1)->description, town.NetNode(1)->description);
        EXPECT_EQ(read.GetApprch(1, 4)->GetLaneGroup(LN_THRU)->mLaneGroupVolume, 760);
        EXPECT_EQ(read.GetApprch(1, 4)->GetLaneGroup(LN_THRU)->mLostTimeAdjust, 0);
        EXPECT_EQ(town.GetApprch(1, 4)->GetLaneGroup(LN_THRU)->lostTime10, 40);
        EXPECT_EQ(read.NetNode(2)->Plan()->mTimePlanCycle, 800);
        EXPECT_EQ(read.mTIALines, town.mTIALines);
    }
}

TEST_F(NetworkFileTest, OnlyEnteredTurnsOnRedCount) { // earlier versions stored computed ones
    TCNetwork town, read;
    MakeSmallTown(town);
    TCLaneGroup& stored = *town.GetApprch(1, 4)->GetLaneGroup(LN_THRU);
    stored.mHCM2010RTORVolume = MakeOverridden(119);
    stored.mHCM6thRTORVolume = OverridableRaw(119);
    ASSERT_EQ(Load(read, Saved(town)), Result::Loaded);
    const TCLaneGroup& group = *read.GetApprch(1, 4)->GetLaneGroup(LN_THRU);
    EXPECT_EQ(OverridableValue(group.mHCM2010RTORVolume), 119);
    EXPECT_EQ(OverridableValue(group.mHCM6thRTORVolume), 0);
}

TEST_F(NetworkFileTest, AFileOfVersion59HasPlanePointsAndNoDescriptions) {
    TCNetwork town, read;
    MakeSmallTown(town);
    for (TCNode* node : town.Nodes()) node->OldPnt = {node->mCNodePoint.x + 7, node->mCNodePoint.y};
    town.NetNode(5)->OldPnt.x = INT32_MIN;
    town.DefRefTo = ref170;
    town.mNetworkFileVersion = 59;
    DBufferedFile file;
    ASSERT_EQ(file.OpenWrite(folder / "old.po6"), 0);
    file.WriteStr("%%Pontara4.0%%");
    town.WriteToFile(file);
    ASSERT_TRUE(file.Close());

    ASSERT_EQ(read.LoadFile(folder / "old.po6"), Result::Loaded);
    EXPECT_EQ(read.NetNode(2)->mCNodePoint, (PointInfo{607, 0, 0}));
    EXPECT_EQ(int{read.NetNode(5)->mCNodePoint.x}, -kWorldLimit);
    EXPECT_EQ(read.NetNode(1)->description, "");
    EXPECT_EQ(read.DefRefTo, refYellow);
    EXPECT_EQ(town.DefRefTo, ref170);
}

TEST_F(NetworkFileTest, LongerBlocksOfVersionsToComeAreRead) {
    TCNetwork town, read;
    MakeSmallTown(town);
    std::string bytes = Saved(town);
    for (std::size_t at = 0; (at = RecordAt(bytes, OT_APP, 524, at)) != std::string::npos;
         at += 524) {
        bytes[at + 1] = static_cast<char>(528 & 0xFF);
        bytes.insert(at + 5 + 524, "more");
    }
    ASSERT_EQ(Load(read, bytes), Result::Loaded);
    EXPECT_TRUE(Saved(read) == Saved(town));
}

TEST_F(NetworkFileTest, TheFirstSaveAfterOpeningKeepsTheFormerFile) {
    TCNetwork net;
    const std::string original = Saved(net);
    ASSERT_EQ(Load(net, original), Result::Loaded);
    net.FileDesc = "second";
    net.mNetworkIsChanged = true;
    ASSERT_TRUE(net.SaveFile(folder / "loaded.pon"));
    EXPECT_FALSE(net.mNetworkIsChanged);
    net.FileDesc = "third";
    ASSERT_TRUE(net.SaveFile(folder / "loaded.pon"));
    EXPECT_TRUE(BytesOf(folder / "loaded.~on") == original);
}

TEST_F(NetworkFileTest, AFailedSaveLeavesTheFileAndTheUnsavedState) {
    TCNetwork net(StoredClasses(), host);
    MakeSmallTown(net);
    ASSERT_TRUE(net.SaveFile(folder / "mine.pon"));
    const std::string good = BytesOf(folder / "mine.pon");
    net.mNetworkIsChanged = true;
    net.NetNode(5)->description.assign(40000, 'x'); // no record can hold it
    EXPECT_FALSE(net.SaveFile(folder / "mine.pon"));
    EXPECT_FALSE(net.SaveFile(folder / "no folder" / "mine.pon"));
    EXPECT_TRUE(net.mNetworkIsChanged);
    EXPECT_TRUE(BytesOf(folder / "mine.pon") == good);
    const std::string name = (folder / "mine.pon").string();
    EXPECT_THAT(host.warnings,
                testing::ElementsAre("File Write Error " + name,
                                     "File '" + (folder / "no folder" / "mine.pon").string() +
                                         "' could not be opened or created."));
}

TEST_F(NetworkFileTest, SavesAreRefused) {
    TCNetwork town(StoredClasses(), host);
    MakeSmallTown(town);
    EXPECT_FALSE(town.SaveFile(folder / "template.tf"));
    host.answer = false;
    EXPECT_FALSE(town.SaveFile(folder / "old.po7"));
    town.GetApprch(5, 4)->bHCM6thTWSCMainYieldRateUserChanged = true;
    EXPECT_FALSE(town.SaveFile(folder / "old.pon", TCNetwork::SaveMode::Network, Format::V91));
    EXPECT_THAT(host.questions.back(),
                testing::HasSubstr("will not be saved for HCM 6th Edition TWSC Ped analysis."));
    EXPECT_TRUE(fs::is_empty(folder));
}

TEST_F(NetworkFileTest, ARefusedFileLeavesTheNetworkAndItsName) {
    TCNetwork net(StoredClasses(), host);
    MakeSmallTown(net);
    net.NetworkFileName = "mine.pon";
    EXPECT_EQ(Load(net, "\x05\0hello"), Result::Failed);
    EXPECT_EQ(net.LoadFile(folder / "missing.pon"), Result::Failed);
    EXPECT_EQ(net.NetworkFileName, "mine.pon");
    EXPECT_EQ(net.CountIntersections(), 4);
    EXPECT_THAT(host.log,
                testing::Contains(testing::StartsWith("Load: Unrecognized File Format ")));
}

TEST_F(NetworkFileTest, TheSampleNetworksAreSound) {
    for (const char* name : {"Harbor Boulevard.pon", "Downtown.pon"}) {
        SCOPED_TRACE(name);
        const std::string bytes = BytesOf(SampleFile(name));
        TCNetwork net(StoredClasses(), host);
        ASSERT_EQ(Load(net, bytes), Result::Loaded);
        for (TCNode* node : net.Nodes()) node->CheckLinks();
        EXPECT_TRUE(Saved(net) == bytes);
    }
    EXPECT_THAT(host.log, testing::IsEmpty());
}

// ---- damaged files ----

TEST_F(NetworkFileTest, WhatIsWholeOfADamagedFileIsThere) {
    TCNetwork town;
    MakeSmallTown(town);
    const std::string good = Saved(town);
    const std::size_t signal2 = RecordAt(good, OT_SIGNAL, 424, RecordAt(good, OT_SIGNAL, 424) + 1);

    struct Case {
        const char* name;
        std::string bytes;
        std::vector<int> lost; // nodes; where a street needs one, a bare end stands in for it
    };
    const auto with = [&](std::size_t at, const std::string& bytes) {
        return std::string(good).replace(at, bytes.size(), bytes);
    };
    const std::vector<Case> cases = {
        {"type", with(signal2, "\x63"), {2}},
        {"size", with(signal2 + 1, "\x10\x7F"), {2}},
        {"number", with(signal2 + 5 + 10, "\xFF\xFF"), {2}},
        {"text length", with(signal2 + 5 + 424, "\xFF\x7F"), {}},
        {"end", good.substr(0, signal2 + 100), {2, 3, 4, 5, 11, 12, 14, 15, 21, 22, 24, 31, 32}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        TCNetwork read(StoredClasses(), host);
        host.warnings.clear();
        EXPECT_EQ(Load(read, c.bytes), Result::Damaged);
        EXPECT_EQ(host.warnings.size(), 1U);
        for (TCNode* node : town.Nodes()) {
            const int id = node->mNodeId;
            const TCNode* found = read.NetNode(id);
            if (std::ranges::count(c.lost, id) > 0) {
                EXPECT_TRUE(!found || found->NumberOfNotNilApproaches() == 1) << id;
                continue;
            }
            ASSERT_TRUE(found) << id;
            EXPECT_EQ(found->NumberOfNotNilApproaches(), node->NumberOfNotNilApproaches()) << id;
            EXPECT_TRUE(!found || found->IsSignal() == (found->Plan() != nullptr));
        }
        EXPECT_EQ(read.mTIALines == town.mTIALines, std::string_view(c.name) != "end");
    }
}

TEST_F(NetworkFileTest, BackgroundsKeepTheirEntries) {
    const TemporaryFolder place;
    PutFile(place / "north;1;south.dxf", "");
    ::mkfifo((place / "pipe.dxf").c_str(), 0600);
    TCNetwork town, read(StoredClasses(), host), again(StoredClasses(), host);
    for (const char* name : {"away.dxf", "north;1;south.dxf", "pipe.dxf"})
        town.mNetBackObjList.GetOrAddBackObj(place / name).mBackObjRight = 1234.5;
    town.mNetBackObjList.GetBackObj(1).mBackObjLeft = -1e18;
    ASSERT_TRUE(town.SaveFile(place / "town.pon"));
    ASSERT_EQ(read.LoadFile(place / "town.pon"), Result::Loaded);
    ASSERT_EQ(read.mNetBackObjList.Count(), 1);
    EXPECT_EQ(read.mNetBackObjList.GetBackObj(0).mBackObjFilename, place / "north;1;south.dxf");
    EXPECT_EQ(read.mNetBackObjList.GetBackObj(0).mBackObjLeft, -kWorldLimit);
    EXPECT_EQ(host.log.size(), 2U);

    ASSERT_TRUE(read.SaveFile(place / "town.pon"));
    PutFile(place / "away.dxf", "");
    again.LoadFile(place / "town.pon");
    ASSERT_EQ(again.mNetBackObjList.Count(), 2);
    EXPECT_EQ(again.mNetBackObjList.GetBackObj(1).mBackObjRight, 1234.5);
}

TEST_F(NetworkFileTest, StreetsWithOneEndGetTheOther) {
    TCNetwork town;
    MakeSmallTown(town);
    const int far = town.NetNode(2)->GetAdjacentNodeId(2);
    const int back = town.NetNode(far)->FindApproachIdFromNode(2);
    town.NetNode(far)->SetApprch(back, nullptr);
    TCNetwork read(StoredClasses(), host);
    EXPECT_EQ(Load(read, Saved(town)), Result::Damaged);
    EXPECT_NE(read.NetNode(far)->FindApproachIdFromNode(2), 0);
}

// ---- the text behind the records ----

TEST_F(NetworkFileTest, CrosswalksOfVersion9AreRead) {
    TCNetwork town, read;
    MakeSmallTown(town);
    std::string bytes = Saved(town, Format::V91);
    const auto section = [&](const std::string& name, const std::vector<std::string>& lines) {
        std::string text = name + "\r\n" + std::to_string(lines.size()) + "\r\n";
        for (const std::string& line : lines) text += line + "\r\n";
        bytes.replace(bytes.find(name + "\r\n0\r\n"), name.size() + 5, text);
    };
    const std::string main = "|x|a|b|c|7|8", additional = "|x|a|b|d|7|8";
    section("[Node]", {"N5|x|7|8"});
    section("[CrosswalkProperty]",
            {"P110|1" + main, "P572|44" + main, "P575|50" + main, "P615|20" + main,
             "P618|Yes" + main, "P000|0" + main, "P591|4" + main, "P110|1" + additional,
             "P572|22" + additional, "P575|0" + additional, "P615|7" + additional,
             "P618|No" + additional, "P000|0" + additional, "P590|4" + additional});
    ASSERT_EQ(Load(read, bytes), Result::Loaded);
    const TCApproach& leg = *read.GetApprch(5, 4);
    EXPECT_EQ(leg.iHCM6thTWSCMainCrossWalkLength, 44);
    EXPECT_TRUE(leg.bHCM2010TWSCMainCrossWalkLengthUserChanged);
    EXPECT_EQ(leg.iHCM2010TWSCMainYieldRate, 50);
    EXPECT_TRUE(leg.bHCM2010TWSCMainPedestrianPlatooning);
    EXPECT_EQ(leg.iHCM2010TWSCAdditionalCrossWalkLength, 22);
    EXPECT_FALSE(leg.bHCM6thTWSCAdditionalYieldRateUserChanged);
    EXPECT_EQ(leg.iHCM6thTWSCAdditionalPedestrianVolume, 7);
    EXPECT_TRUE(leg.bHCM6thTWSCMedianPresent);
    EXPECT_EQ(read.mTIALines, town.mTIALines);
}

TEST_F(NetworkFileTest, ADrawingInsideAnOldFileBecomesAFile) {
    TCNetwork net(StoredClasses(), host), read(StoredClasses(), host);
    net.mAttachedDXF = true;
    std::string bytes = Saved(net, Format::V62);
    const auto small = [&](std::initializer_list<int> values) {
        for (const int value : values)
            bytes += {static_cast<char>(value), static_cast<char>(value >> 8)};
    };
    const auto point = [&](int x, int y) { small({x, x >> 16, y, y >> 16}); };
    small({0}); // of the short form, its extent unknown
    point(0, 0);
    point(0, 0);
    small({0, 0, 0});        // no layers, styles, blocks
    small({108, -1, 1, 10}); // a red line
    point(-500, 200);
    point(700, 900);
    small({0});
    WriteBytes(folder / "loaded.dxf", "somebody's own");

    ASSERT_EQ(Load(read, bytes), Result::Loaded);
    EXPECT_EQ(BytesOf(folder / "loaded.dxf"), "somebody's own");
    ASSERT_EQ(read.mNetBackObjList.Count(), 1);
    const TBackObj& drawing = read.mNetBackObjList.GetBackObj(0);
    EXPECT_EQ(drawing.mBackObjFilename, folder / "loaded 2.dxf");
    TBackObj again;
    again.mBackObjFilename = drawing.mBackObjFilename;
    again.ReadBackObjFromDXF(false);
    EXPECT_NEAR(again.mBackObjRight, 700, 10);
    EXPECT_NEAR(drawing.mBackObjLeft, -500, 10);
    EXPECT_NEAR(drawing.mBackObjTop, 900, 10);
    EXPECT_FALSE(read.mAttachedDXF);
}

TEST_F(NetworkFileTest, BackgroundsStandInTheSideFile) {
    WriteBytes(folder / "plan.dxf", "0");
    TCNetwork net, read;
    TBackObj& plan = net.mNetBackObjList.GetOrAddBackObj(folder / "plan.dxf");
    plan.mBackObjLeft = -12.5;
    plan.mBackObjRight = 1000;
    plan.mBackObjPoint1Lat = 47.123456789;
    net.mNetBackObjList.GetOrAddBackObj(folder / "gone.dxf");
    ASSERT_TRUE(net.SaveFile(folder / "a.pon"));
    ASSERT_EQ(read.LoadFile(folder / "a.pon"), Result::Loaded);
    ASSERT_EQ(read.mNetBackObjList.Count(), 1);
    EXPECT_FALSE(read.mNetBackObjList.GetBackObj(0).IsBackObjDifferent(plan));
    EXPECT_EQ(read.mNetBackObjList.GetBackObj(0).mBackObjPoint1Lat, 47.123456789);

    // Numbers of other programs are taken as they must be meant; a map tile has no extension and
    // comes from elsewhere.
    WriteBytes(folder / "a.sim",
               "[Back70:]\r\nNumber=2\r\nBackInfo0=2;C:\\maps\\tile;0;0;0;0;1;1;0;0;\r\n"
               "BackInfo1=2;C:\\maps\\PLAN.DXF;100.00;50.00;40.00;70.00;20000;-0.5;255;1;\r\n");
    ASSERT_EQ(read.LoadFile(folder / "a.pon"), Result::Loaded);
    ASSERT_EQ(read.mNetBackObjList.Count(), 1);
    const TBackObj& picture = read.mNetBackObjList.GetBackObj(0);
    EXPECT_EQ(picture.mBackObjFilename, folder / "plan.dxf");
    EXPECT_EQ((std::vector{picture.mBackObjRight, picture.mBackObjBottom, picture.mFeetPerPixelX,
                           picture.mFeetPerPixelY}),
              (std::vector{160.0, 30.0, 1.0, 0.5}));
    EXPECT_TRUE(picture.mBackObjHide);
    EXPECT_EQ(picture.mBackObjPoint1Lat, kNoDegrees);
}

} // namespace
