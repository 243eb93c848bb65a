#include "tables/TableFiles.h"
#include "database/Presets.h"
#include "StationRig.h"
#include <gmock/gmock.h>
#include <random>

namespace feyland {
namespace {

using testing::HasSubstr;

// A request for every table that can be posted back, with the last record where it has a file for
// each.
constexpr const char* kSetupRequests[] = {"schedule.xml",
                                          "ssmAction_100.xml",
                                          "dayPlan024.xml",
                                          "intersectionSetup.xml",
                                          "controlMode03.xml",
                                          "timebaseSsmAction02.xml",
                                          "commPortParms.xml",
                                          "commSyncAndBackup.xml",
                                          "commRetryTime.xml",
                                          "tbcparameters.xml",
                                          "intSmoothing_48.xml",
                                          "detection_48.xml",
                                          "travel_48.xml",
                                          "allocAdjust_48.xml",
                                          "adaptiveEnable03.xml",
                                          "sectionSetup.xml",
                                          "ssmSetup03.xml",
                                          "commandSetup03.xml",
                                          "patternCycleLength03.xml",
                                          "sensorData.xml",
                                          "ssmVolOcc03.xml",
                                          "detectorGroupConfig03.xml",
                                          "commGeneralParms.xml"};

struct StationFiles : testing::Test, StationRig {
    StationFiles() {
        LoadDatabasePreset(s, kFullMaster);
        s.db.syslogLevel = 7;
        s.db.run = 0;
        Step(6);
        EXPECT_TRUE(client.Open());
    }

    void Send(std::string_view request) {
        client.Send({UdpEndpoint::kLoopback, s.requestSocket.Port()},
                    {reinterpret_cast<const uint8_t*>(request.data()), request.size()});
    }
    void Request(const std::string& verb, const std::string& name) {
        Send(verb + " " + name + " " + folder.path.string() + "/");
        Step();
    }
    std::string Get(const std::string& name) {
        std::filesystem::remove(folder / name);
        Request("GET", name);
        return FileContent(folder / name);
    }
    void Post(const std::string& content) {
        PutFile(folder / "posted.xml", content);
        Request("POST", "posted.xml");
    }
    std::string Database() const { return {BytesOf(s.db).begin(), BytesOf(s.db).end()}; }

    UdpSocket client;
};

std::string Attribute(const std::string& line, const std::string& name) {
    const size_t at = line.find(" " + name + "=\"");
    if (at == line.npos) return {};
    const size_t first = at + name.size() + 3;
    return line.substr(first, line.find('"', first) - first);
}

// What an editor that knows only the attributes may make of a file: every writable value another
// one.
std::string WithOtherValues(const std::string& file, std::mt19937& random) {
    std::istringstream lines(file);
    std::string changed;
    for (std::string line; std::getline(lines, line); changed += line + (lines.eof() ? "" : "\n")) {
        if (Attribute(line, "access") != "rw") continue;
        const size_t first = line.find('>') + 1, length = line.rfind('<') - first;
        const std::string before = line.substr(first, length);
        std::string value = before;
        while (value == before) {
            if (std::istringstream list(Attribute(line, "enum")); !list.str().empty()) {
                std::vector<std::string> names;
                for (std::string name; std::getline(list, name, ',');) names.push_back(name);
                value = names[random() % names.size()];
            } else if (const std::string maximum = Attribute(line, "max"); !maximum.empty()) {
                value = std::to_string(1 + random() % std::stoi(maximum));
            } else {
                value = (Attribute(line, "length").empty() ? "10.200.3." : "Main &amp; Elm ") +
                        std::to_string(random() % 256);
            }
        }
        line.replace(first, length, value);
    }
    return changed;
}

TEST_F(StationFiles, EveryTableIsWrittenChangedAndPostedBackOverTheRequestPort) {
    std::mt19937 random(1);
    for (const char* name : kSetupRequests) {
        const std::string before = Database(), written = Get(name);
        Post(written);
        ASSERT_TRUE(Database() == before) << name;

        const std::string changed = WithOtherValues(written, random);
        ASSERT_NE(changed, written) << name;
        Post(changed);
        EXPECT_EQ(Get(name), changed) << name;
        s.db.run = 0;
    }
    Seconds(7);
    EXPECT_TRUE(FileContent(file) == Database());
}

TEST_F(StationFiles, FilesHaveTheirLayoutToTheLetter) {
    s.db.ssmVolOccPeriod[1] = 300;
    EXPECT_EQ(Get("ssmVolOcc02.xml"),
              "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<ssmVolOcc>\n\t<section>\n"
              "\t\t<sectionNum access=\"ro\" ctitle=\"Section\" section=\"2\">2</sectionNum>\n"
              "\t\t<ssmVolOccPeriod access=\"rw\" ctitle=\"Period\" max=\"9999\" "
              "min=\"1\">300</ssmVolOccPeriod>\n"
              "\t</section>\n</ssmVolOcc>");

    s.db.scheduleSetup[94].timeBaseScheduleDate = 1u << 31;
    s.db.actionTable[6][1].sectionMask[1] = 4;
    s.db.adaptive.ssl[4].arrivalDets[5][2] = 17;
    s.db.intersectionSetup[0].intersectionAddress = 0xC0A80107;
    s.db.sectionSetup[0].sectionDescription.length = 255;
    s.work.adaptive.context[1].ssl[0].statusFlags = 17;
    s.work.adaptive.context[1].ssl[19].smoothedGreenUtil[7] = 93;
    s.work.sections.intersection[47] = {
        .unitControlStatus = 6, .localSpecFunct = 0x80, .commStatus = 0};
    const std::pair<const char*, const char*> kCases[] = {
        {"schedule", "<dom30a access=\"rw\" bit=\"32\" ctitle=\"31\" "
                     "enum=\".,X\">X</dom30a>\n\t</schedule>\n</sch"},
        {"schedule",
         "<schedule index1=\"2\">\n\t\t<schedNum access=\"ro\" ctitle=\"#\">2</schedNum>\n\t\t"
         "<plan access=\"rw\" ctitle=\"Plan\" max=\"255\" min=\"0\">1</plan>\n\t\t<dow0 "
         "access=\"rw\" bit=\"2\" ctitle=\"Sun\""},
        {"ssmAction07", "<section3 access=\"rw\" bit=\"3\" ctitle=\"Section 3\" enum=\".,X\">X<"},
        {"detection05", "<arrivalDets6 access=\"rw\" ctitle=\"Phs 6\" max=\"255\" min=\"0\">17<"},
        {"allocAdjust05", "<options8 access=\"rw\" ctitle=\"Phs 8\" enum=\".,X\" index2=\"8\">.<"},
        {"travel05", "<path3 access=\"ro\" ctitle=\"Path\" section=\"5\">3</path3>"},
        {"intersectionSetup", "ctitle=\"IP Address\">192.168.1.7<"},
        {"intersectionSetup", "enum=\"ASYNC1,ASYNC2,ASYNC3,ASYNC4,ENET0,\">ENET0<"},
        {"sectionSetup.xml", "length=\"64\">Section 03<"},
        {"commRetr", "index1=\"5\">ENET0</interface>"},
        {"detectorGroupCon01", "<NonArterialSelect1>\n\t\t<groupName access=\"ro\" ctitle=\"Group "
                               "Name\" section=\"1\">NonArterialSelect1<"},
        {"adminLoadDatabas",
         "enum=\"NOACTION,FULL-CLEAR,FULL-MASTER,FULL-ADAPT,SML-OBJECTS,STD-OBJECTS\">NOACTION<"},
        {"datetime", "min=\"1900\">2009<"},
        {"datetime", "max=\"23\" min=\"0\">14<"},
        {"belAdapt02", "<esa access=\"ro\" bit=\"1\" ctitle=\"A\">X</esa>\n\t\t<esa access=\"ro\" "
                       "bit=\"1\" ctitle=\"C\">.</esa>"},
        {"belAdapt02",
         "ctitle=\"D\">.</esa>\n\t\t<esa access=\"ro\" bit=\"1\" ctitle=\"S\">X</esa>"},
        {"smooth02", "<smoothedGrn7 access=\"ro\" ctitle=\"Phs "
                     "8\">93</smoothedGrn7>\n\t</intersection>\n</smoothedG"},
        {"planFilo01", "<planFlio>"},
        {"intersections", ">TimeBas</controlMode>"},
        {"intersections",
         "ctitle=\"SF8\">X</sf>\n\t\t<comm access=\"ro\" ctitle=\"Comm Status\"></comm>"},
        {"tbcStatus", "<planEvent access=\"ro\" ctitle=\"Plan Event #\">0<"},
        {"controlModeStatus12.xml",
         "<Operation access=\"ro\" section=\"2\">Manual<"}, // the first digit is skipped
    };
    for (const auto& [name, part] : kCases) EXPECT_THAT(Get(name), HasSubstr(part)) << name;
    for (const char* name : {"sectionSetup", "controlMode1.xml", "controlMode00.xml",
                             "controlMode04.xml", "travel_49", "Schedule"})
        EXPECT_EQ(Get(name), "") << name;
    EXPECT_EQ(XMP_WriteTable(s, "sensorData", folder / "missing/file"), 1);
}

TEST_F(StationFiles, APostedElementChangesExactlyItsBytes) {
    const struct {
        const char* root;
        std::string content;
        int offset = 0; // in the database file; 0: nothing changes
        std::string bytes = {};
    } kCases[] = {
        {"controlMode", R"(<manualOperation section="2" max="255"> +77 s</manualOperation>)", 57837,
         "M"},
        {"controlMode", R"(<manualOperation section="2" max="255">300</manualOperation>)"},
        {"controlMode", R"(<manualOperation section="2" max="255">-1</manualOperation>)"},
        {"controlMode", R"(<manualOperation section="2" max="255">4294967297</manualOperation>)"},
        {"controlMode", R"(<manualOperation section="2">1</manualOperation>)"},
        {"controlMode", R"(<manualOperation max="255">1</manualOperation>)"},
        {"controlMode", R"(<manualOperation section="4" max="255">1</manualOperation>)"},
        {"controlMode", R"(<g max="99"><manualOperation section="2">65</manualOperation></g>)",
         57837, "A"},
        {"controlMode", R"(<manualOperation access="ro" section="3" max="9">1</manualOperation>
                           <manualSpecFunct1 bit="3">ON</manualSpecFunct1>)",
         57855, "\4"},
        {"controlMode", R"(<manualSpecFunct5 section="1">ON</manualSpecFunct5>)", 57823, "\1"},
        {"controlMode", R"(<manualSpecFunct5 section="1" bit="33">ON</manualSpecFunct5>)"},
        {"controlMode", R"(<centralOperationEnable section="1">Enabled</centralOperationEnable>)",
         57824, "\2"},
        {"controlMode",
         R"(<centralOperationEnable section="1">enabled</centralOperationEnable>)",
         57824,
         {'\0'}},
        {"controlMode", R"(<minIntersectionsActive section="1" max="48"/>)", 57829, {'\0'}},
        {"commandSetup",
         R"(<commandNumber section="1">2</commandNumber><command><commandFrequency max="15">7</commandFrequency></command>)"},
        {"commandSetup",
         R"(<commandNumber section="2">3</commandNumber><commandTransProtocol>PMPIP</commandTransProtocol>)",
         49017, "\3"},
        {"scheduleSetup",
         R"(<schedule index1="2"><month4a bit="10">X</month4a><plan max="255">3</plan></schedule>)",
         71231,
         {2, 0, 0, 0, 0, 0, 2}},
        {"actionTable", R"(<section3 index1="7" index2="2" bit="3">X</section3>)", 58441, "\4"},
        {"dayPlanSetup", R"(<link index1="24" max="24">9</link><hour max="23">5</hour>)", 72005,
         "\x9"},
        {"detectorGroupCfg", R"(<detectorGroupOut section="2">Highest</detectorGroupOut>)", 62050,
         "\2"},
        {"sensorData",
         R"(<sensorNumber>96</sensorNumber><sensorSourceDetNumber max="9">5</sensorSourceDetNumber>)",
         61881, "\5"},
        {"sensorData",
         R"(<sensorNumber>97</sensorNumber><sensorSourceDetNumber max="9">5</sensorSourceDetNumber>)"},
        {"portParms", R"(<fcm index1="1" min="1" max="6">0</fcm><baudRate>19.2</baudRate>)", 73565,
         "\4"},
        {"adaptiveEnable", R"(<systemEnable section="3">ON</systemEnable>)", 86494, "\1"},
        {"allocAdjust",
         R"(<maxSplit section="1" max="99">4</maxSplit><maxSplit9 max="99">4</maxSplit9>)"},
        {"detectors", R"(<greenUtilDets5 section="1" max="99">4</greenUtilDets5>)"},
        {"sectionSetup", R"(<sectionAddress index1="2">10.1.2.030</sectionAddress>)", 44308,
         "\x1E\2\1\xA"},
        {"sectionSetup", R"(<sectionAddress index1="2">10.1.2.256</sectionAddress>)", 44308,
         "\xFF\xFF\xFF\xFF"},
        {"sectionSetup",
         R"(<sectionDescription index1="1" length="3">A&amp;B</sectionDescription>)",
         44226,
         {3, 'A', '&', 'B', 0}},
        {"sectionSetup",
         R"(<sectionDescription index1="1" length="2">A&amp;B</sectionDescription>)"},
        {"sectionSetup", R"(<sectionDescription index1="1" length="127">)" + std::string(65, 'n') +
                             "</sectionDescription>"},
        {"unknown",
         R"(<stationID max="99">1</stationID><generalParms><groupID max="9999">513</groupID></generalParms>)",
         73160, "\1\2"},
        {"syncBackupRun", R"(<reSync max="65535">1439</reSync><backupTime max="65535">7</wrong>)",
         57900, "\x9F\5"},
        {"dateTime",
         R"(<year max="9999">1999</year><generalParms><groupID max="9">1</groupID></generalParms>)"},
    };
    const StationDatabase defaults = s.db;
    for (const auto& [root, content, offset, bytes] : kCases) {
        s.db = defaults;
        const std::string expected = Database().replace(offset, bytes.size(), bytes);
        Post(std::string("<") + root + ">" + content + "</" + root + ">");
        EXPECT_TRUE(Database() == expected) << content;
    }
}

TEST_F(StationFiles, APostedPresetRunsWithoutALoginAndLeavesNone) {
    const auto post = [&](const std::string& preset) {
        Post("<loadDatabase><database access='ro'>" + preset + "</database></loadDatabase>");
    };
    s.db.backupTime = 7;
    post("NOACTION");
    post("SML-OBJECTS");
    EXPECT_EQ(s.db.backupTime, 7);
    post("FULL-ADAPT");
    EXPECT_EQ(s.db.commandSetup[2][0].commandFrequency, 14);
    EXPECT_EQ(s.db.communityLengths.user[3], 6);
    post("FULL-MASTER");
    const std::pair<int, int> kBytes[] = {{8177 + 18 * 47, 17}, {73575, 3},           {73576, 6},
                                          {73675, 4},           {86574, 3},           {73685, 5},
                                          {73695, 3},           {36462 + 42 * 12, 3}, {43616, 'c'},
                                          {43632 + 60, 'p'},    {44130, 13},          {44137, 6}};
    for (const auto& [offset, value] : kBytes) EXPECT_EQ(Database()[offset], value) << offset;
    EXPECT_EQ(s.work.panel.engine.accessLevel, 0);
    post("FULL-CLEAR");
    EXPECT_EQ(Database().find_first_not_of('\0', 2), std::string::npos);
}

TEST_F(StationFiles, ThePortTakesOneRequestAStepAndOnlyFromThisComputer) {
    const std::string path = folder.path.string() + "/";
    Send("GET   sensorData  " + path + " ignored");
    Send("get schedule " + path);
    Send("GET");
    Send("DEL sensorData " + path);
    Step();
    EXPECT_TRUE(exists(folder / "sensorData"));
    Step(3);
    EXPECT_FALSE(exists(folder / "sensorData") || exists(folder / "schedule"));
    EXPECT_EQ(log.Count("<11>FMS: cgi-path " + path), 3);
    EXPECT_EQ(log.Count("cgi-path"), 3);

    // Were the station bound to every address, this other one would be taken.
    UdpSocket other;
    EXPECT_TRUE(other.Open() && other.Bind({UdpEndpoint::kLoopback + 1, s.requestSocket.Port()}));

    ASSERT_TRUE(other.Open() && other.Bind({UdpEndpoint::kLoopback, 0}));
    s.db.network[0].requestPort = other.Port();
    ASSERT_TRUE(s.database.Save());
    s.Reset();
    Step(6);
    other.Close();
    Step(6);
    // a port that was taken is tried again only at the next start
    EXPECT_FALSE(s.requestSocket.IsOpen());
    s.Reset();
    Step(6);
    EXPECT_EQ(s.requestSocket.Port(), s.db.network[0].requestPort);
}

TEST_F(StationFiles, RequestsReplaceAndDeleteOnlyTableFiles) {
    const std::string foreign = "<project>" + std::string(64, ' ') + "</project>";
    std::filesystem::create_directory(folder / "plan01");
    for (const char* name : {"secret", "plan01.xml", "sensorData"}) PutFile(folder / name, foreign);
    std::filesystem::create_symlink(folder / "secret", folder / "schedule.xml");
    std::filesystem::create_symlink(folder / "made", folder / "datetime.xml");
    for (const char* name : {"plan01/../secret", "plan01.xml", "sensorData", "schedule.xml",
                             "datetime.xml", "tbcStatus.sh"})
        for (const char* verb : {"GET", "DEL"}) Request(verb, name);
    for (const char* name : {"secret", "plan01.xml", "sensorData", "schedule.xml"})
        EXPECT_EQ(FileContent(folder / name), foreign) << name;
    EXPECT_FALSE(exists(folder / "made") || exists(folder / "tbcStatus.sh"));
    EXPECT_EQ(log.Count("is no table file"), 12);

    for (const std::string& own :
         {Get("tbcStatus.xml"), Get("schedule01.xml").substr(0, 500), std::string()}) {
        for (const char* name : {"old.xml", "intersections.xml"}) PutFile(folder / name, own);
        Request("DEL", "old.xml");
        Request("GET", "intersections.xml");
        EXPECT_FALSE(exists(folder / "old.xml")) << own;
        EXPECT_THAT(FileContent(folder / "intersections.xml"), HasSubstr("<intersections>"));
    }
}

// FUZZ_ROUNDS=20000 makes it a long run.
TEST_F(StationFiles, MutatedFilesStayInsideTheTables) {
    constexpr const char* kPieces[] = {"0", "-1", "9",     "33", "49", "256", "99999999999",
                                       "",  "X",  "&amp;", "<",  "\"", "\xFF"};
    std::vector<std::string> files;
    for (const char* name : kSetupRequests) files.push_back(Get(name));
    const std::string before = Database();
    const char* rounds = std::getenv("FUZZ_ROUNDS");
    std::mt19937 random(2);
    testing::internal::CaptureStderr();
    for (int round = rounds ? std::atoi(rounds) : 150; round > 0; --round) {
        std::string content = files[round % files.size()].substr(0, 8000);
        for (int change = 0; change < 30; ++change) {
            const size_t at =
                change ? content.find_first_of("0123456789", 40 + random() % content.size())
                       : random() % content.size();
            if (at != content.npos && (change || round % 3 == 0))
                content.replace(at, 1, kPieces[random() % (change ? 9 : std::size(kPieces))]);
        }
        Post(content);
        Get(kSetupRequests[round % files.size()]);
    }
    testing::internal::GetCapturedStderr();
    const std::pair<int, int> kOutside[] = {{0, 44222},  {44480, 48},   {48752, 120}, {49232, 8588},
                                            {57868, 32}, {58190, 60},   {61250, 60},  {61886, 60},
                                            {61952, 4},  {62226, 8958}, {73164, 363}, {73645, 497},
                                            {86495, 170}};
    for (const auto& [offset, length] : kOutside)
        EXPECT_TRUE(Database().substr(offset, length) == before.substr(offset, length)) << offset;
}

} // namespace
} // namespace feyland
