#include "DataExchange.h"
#include "DataFileEditor.h"
#include "DataFileScan.h"
#include "IniFile.h"
#include "NetworkBuilder.h"
#include "PonErrorCheck.h"
#include "PonNodeSUnit.h"
#include "StoredPaths.h"
#include "TemporaryFolder.h"
#include "TextsInQuotes.h"
#include <gmock/gmock.h>
#include <random>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

constexpr int kTuesday = 42444; // 15 March 2016

//          2
//          |
//    3 --- 5 --- 6 --- 4      5 has a signal, 6 stop signs
//          |     |
//          1     7
class Exchange : public testing::Test, public DataFileEditor, public TErrorCheckBase {
protected:
    Exchange() {
        NetTrans trans(net, false);
        NetworkBuilder town(net);
        town.Signal(5, 0, 0);
        town.Stop(6, 900, 0);
        for (const auto& [id, x, y] :
             {std::array{1, 0, -800}, {2, 0, 800}, {3, -800, 0}, {4, 1700, 0}, {7, 900, -800}})
            town.External(id, x, y);
        town.Street("Main St", 30, {3, 5, 6, 4});
        town.Street("Elm St", 30, {1, 5, 2});
        town.Street("Oak St", 30, {7, 6});
        town.Connect();
        for (const char* leg : {"NB", "SB", "EB", "WB"})
            town.Leg(5, leg, {1, 35}, {2, 410}, {0, 0, true});
        town.Timing(5, PRETIMED_CONTROLLER_TYPE, 12, {{2, 50}, {6, 50}, {4, 40}, {8, 40}});
        for (const int id : {5, 6})
            net.NetNode(id)->AddToNodeCurrentChanges({dirVol, dirLane, dirPhase});
        trans.end();
        net.dataDateFrom = net.dataDateTo = -1;
    }

    TCLaneGroup& Group(const char* leg, int movement = LN_THRU) {
        return *net.NetNode(5)->GetLG(NetworkBuilder::Slot(leg), movement);
    }
    std::string ReadCounts(const std::string& content, CountReduction how) {
        PutFile(file, content);
        StoreReduction(net, how);
        messages.clear();
        return all.ReadVolumes(file, vsCSV, *this);
    }
    // Quarter hours of node 5 from 7:00 on: northbound through and eastbound left
    static std::string Day(const std::string& date, const std::vector<const char*>& quarters) {
        std::string lines;
        for (int minutes = 420; const char* counts : quarters) {
            if (counts)
                lines += date + "," + std::to_string(minutes / 60 * 100 + minutes % 60) + ",5," +
                         counts + "\n";
            minutes += 15;
        }
        return lines;
    }
    void AddFinding(const std::string& type, int, int node, const std::string& text) override {
        if (type == "Volumes") messages.push_back(std::to_string(node) + ": " + text);
        if (type == "Error") errors = {text};
    }

    static inline const std::string kHeader =
        "Turning Movement Count\n15 Minute Counts\nDATE,TIME,INTID,NBT,EBL\n";
    // Peak hours of 420 + 46 from 7:15, 530 + 61 from 7:00, and on Saturday 205 + 20
    const std::string threeDays =
        kHeader + Day("3/15/2016", {"50,5", "100,10", "120,14", "110,13", "90,9", "60,4"}) +
        Day("3/16/2016", {"130,20", "150,12", "125,15", "125,14", "80,7"}) +
        Day("3/19/2016", {"40,5", "55,5", "60,5", "50,5"});
    TemporaryFolder folder;
    const std::filesystem::path file = folder / "data.csv";
    DataExchange all{net, 0, "%any%"};
    std::vector<std::string> messages, errors;
};

TEST_F(Exchange, DaysOfQuarterHoursBecomePeakVolumesAndFactors) {
    // The average hour is 385 + 42 = 427; the days' squares average 205,687.3, so they deviate by
    // 152.
    const struct {
        VolumeMethod method;
        int through, left;
        const char* message;
    } cases[] = {{vmAllTimes, 359, 38, "5: 225 minutes of count data"},
                 {vmAveragePeak, 385, 42, "5: 3 peak hours analyzed"},
                 {vmMaximumPeak, 530, 61, "5: Peak hour read"},
                 {vm95thPeak, 610, 66, "5: 3 peak hours analyzed"},  // 676 in all
                 {vm75thPeak, 477, 52, "5: 3 peak hours analyzed"}}; // 529
    for (const auto& one : cases) {
        EXPECT_EQ(ReadCounts(threeDays, {one.method, true}),
                  "Read Volumes, 1 of 2 Intersections Read. 15 Records.");
        EXPECT_EQ(Group("NB").mLaneGroupVolume, one.through) << +one.method;
        EXPECT_EQ(Group("EB", LN_LEFT_TURN).mLaneGroupVolume, one.left) << +one.method;
        EXPECT_THAT(messages, ElementsAre(one.message, "5: PHF set", "6: Read Volumes, No data."));
    }
    EXPECT_EQ(Group("NB").mPeakHourFactor, 87);               // of 88, 88 and 85
    EXPECT_EQ(Group("EB", LN_LEFT_TURN).mPeakHourFactor, 86); // of 82, 76 and 100
    EXPECT_EQ(Group("SB").mLaneGroupVolume, 0);
    net.undoMang.PerformUndo();
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 610);
}

TEST_F(Exchange, DaysThatAreAlikeHaveNoSpread) {
    const std::string header = "60 Minute Counts\nDATE,TIME,INTID,NBT,SBT,EBL\n";
    ReadCounts(header + "3/15/2016,700,5,33,33,34\n3/16/2016,700,5,33,34,33\n"
                        "3/17/2016,700,5,34,33,33\n",
               {vm95thPeak});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 33);
}

TEST_F(Exchange, TimesDatesAndWeekdaysLimitTheCounts) {
    StoreDays(net, "mtwhf");
    ReadCounts(threeDays, {vmAveragePeak});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 475);
    net.dataDateFrom = kTuesday;
    net.dataTimeFrom = 435;
    net.dataTimeTo = 465;
    EXPECT_THAT(ReadCounts(threeDays, {vmAllTimes}), HasSubstr(" 2 Records."));
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 440);
}

TEST_F(Exchange, AWindowMayEndAtMidnightOrAfterIt) {
    const std::string counts = kHeader + "3/15/2016,0015,5,900,\n3/15/2016,0600,5,10,\n"
                                         "3/15/2016,2300,5,20,\n3/15/2016,2345,5,32,\n"
                                         "3/16/2016,0000,5,40,\n3/16/2016,0015,5,52,\n"
                                         "3/16/2016,0030,5,60,\n3/16/2016,2330,5,900,\n";
    const struct {
        int from, to, volume;
    } cases[] = {{1380, 1440, 104}, // 20 + 32 in half an hour
                 {1380, 0, 104},    // as earlier versions stored it
                 {1380, -1, 104},
                 {360, 1440, 83},  // 62 in three quarters
                 {1380, 30, 144}}; // 144 in an hour, half of it on the 16th
    net.dataDateFrom = net.dataDateTo = kTuesday;
    for (const auto& one : cases) {
        net.dataTimeFrom = static_cast<int16_t>(one.from);
        net.dataTimeTo = static_cast<int16_t>(one.to);
        ReadCounts(counts, {vmAllTimes});
        EXPECT_EQ(Group("NB").mLaneGroupVolume, one.volume) << one.from << " to " << one.to;
    }
    // A night is one day: its busiest hour may lie across midnight.
    net.dataTimeTo = 60;
    ReadCounts(counts, {vmMaximumPeak});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 32 + 40 + 52 + 60);
}

TEST_F(Exchange, GapsAndFlaggedCountsKeepHoursFromBeingPeaks) {
    const struct {
        std::vector<const char*> quarters;
        int volume;
        const char* message;
    } cases[] = {
        {{"90,", "91,", nullptr, "92,", "93,", "94,"}, 410, "5: No peak hours"},
        {{"900*,", "10,", "11,", "12,", "13,"}, 46, "5: Peak hour read"},
        {{"900?,", "10,", "11,", "12,", "14,"}, 47, "5: Peak hour read"},
        {{"9,1?", "10,", "11,", "12,"}, 42, "5: Questionable peak hour read"},
        {{"61,", ",", "96,", "43,", ","}, 200, "5: Peak hour read"}, // nobody came at 7:15
    };
    for (const auto& one : cases) {
        ReadCounts(kHeader + Day("3/15/2016", one.quarters), {vmMaximumPeak});
        EXPECT_EQ(Group("NB").mLaneGroupVolume, one.volume);
        EXPECT_EQ(messages.at(0), one.message);
    }
    ReadCounts(kHeader + Day("3/15/2016", {"30,8?", "50*,9?", "41,99*"}), {vmAllTimes});
    EXPECT_EQ(std::pair(+Group("NB").mLaneGroupVolume, +Group("EB", LN_LEFT_TURN).mLaneGroupVolume),
              std::pair(142, 34));
    EXPECT_THAT(messages,
                ElementsAre("5: 30 to 45 minutes of count data",
                            "5: Only questionable data available for 1 movements", testing::_));
}

// Whether an empty row is one without a vehicle, also those beside the chosen times tell.
TEST_F(Exchange, AnEmptyQuarterHourAmongCountsHasNoVehicle) {
    const std::string day = kHeader + Day("3/15/2016", {"40,", "60,", "52,", ",", "70,", ",", ","});
    const struct {
        int from, to, volume;
    } cases[] = {{420, 480, 152}, {465, 480, 0}, {465, 540, 140}, {495, 540, 7}};
    for (const auto& one : cases) {
        Group("NB").SetData(7, itVolume);
        net.dataTimeFrom = static_cast<int16_t>(one.from);
        net.dataTimeTo = static_cast<int16_t>(one.to);
        ReadCounts(day, {vmAllTimes});
        EXPECT_EQ(Group("NB").mLaneGroupVolume, one.volume) << one.from;
    }
    // A gate between two shifts
    net.dataTimeFrom = 420;
    net.dataTimeTo = 480;
    ReadCounts(kHeader + Day("3/15/2016", {"40,", "60,", ",", ",", ",", "9,"}), {vmMaximumPeak});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 100);
    // A camera has failed on Tuesday; only half of its traffic goes straight on.
    net.dataTimeFrom = 435;
    net.dataTimeTo = 450;
    ReadCounts("DATE,TIME,INTID,NBL,NBT\n" + Day("3/15/2016", {"6,7", ",", "7,6", "8,8"}) +
                   Day("3/16/2016", {"8,7", "9,8", "8,6", "7,7"}),
               {vmAllTimes});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 4 * 8);
    // Another street that was busy on another day tells nothing.
    net.dataTimeFrom = 420;
    net.dataTimeTo = 480;
    ReadCounts("DATE,TIME,INTID,NBT,EBT\n" + Day("3/15/2016", {"50,", "51,", ",", "55,"}) +
                   Day("3/16/2016", {",150", ",151", ",152", ",153"}),
               {vmMaximumPeak});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 156);
}

// Each holds 200 northbound vehicles an hour, however a firm has put it.
TEST_F(Exchange, CountsMeanTheSameInEveryFirmsTable) {
    const std::string names = "DATE,TIME,INTID,NBT,EBL\n",
                      hour = "3/15/2016,0700,5,44,\n3/15/2016,0715,5,61,\n"
                             "3/15/2016,0730,5,52,\n3/15/2016,0745,5,43,\n",
                      form = Day("3/15/2016",
                                 {",", "44,", "61,", ",", ",", ",", ",", ",", "52,", "43,", ","});
    const struct {
        std::string content, leftOut;
    } cases[] = {
        {"60 Minute Counts\n\n" + names + "3/15/2016,0700,5,200,\n", ""},
        {"Report Date: 12/01/2020\nStart Time: 06:45\n" + names + hour, ""},
        {names + hour + "3/15/2016,Total,5,200,\n", "line 6: \"Total\" is no time of day"},
        {names + hour + ",,,200,\n3/15/2016,Peak 7:00 - 8:00,5,200,\n", "line 6: no time of day"},
        {names + hour + "\n\n3/15/2016,07:00-08:00,5,200,\n", "line 8: the same time"},
        {names + "3/15/2016,07:00-08:00,5,200,\n", ""},
        {names + "3/15/2016,0700,5,184,\n3/15/2016,0800,5,216,\n", ""},
        {"15 Minute Counts\n" + names + "3/15/2016,0700,5,184,\n3/15/2016,0800,5,216,\n", ""},
        {names + "3/15/2016,0800,5,184,\n3/15/2016,1000,5,220,\n3/15/2016,0700,5,205,\n"
                 "3/15/2016,0900,5,191,\n",
         ""},
        {names + "3/15/2016,0730,5,104,\n3/15/2016,0700,5,96,\n", ""},
        {names + "3/15/2016,0800,5,97,\n3/15/2016,0700,5,101,\n3/15/2016,0830,5,99,\n"
                 "3/15/2016,0730,5,103,\n",
         ""}, // half hours in no order
        {names + "3/15/2016,0700,5,184,\n3/15/2016,0800,5,216,\n"
                 "3/15/2016,07:15-08:15,5,200,\n",
         ""},
        {names + "3/15/2016,0700,5,190,\n3/15/2016,0800,5,196,\n3/15/2016,0730,5,214,\n",
         ""}, // a peak hour below them
        {names + "3/15/2016,0900,5,173,\n3/15/2016,0800,5,208,\n3/15/2016,0700,5,199,\n"
                 "3/15/2016,0745,5,220,\n",
         ""},
        {names + "3/15/2016,0730,5,215,\n3/15/2016,0700,5,190,\n3/15/2016,0800,5,180,\n"
                 "3/15/2016,1600,5,185,\n3/15/2016,1700,5,195,\n3/15/2016,1645,5,235,\n",
         ""}, // one above and one below them
        {names + "3/15/2016,0730,5,210,\n3/15/2016,0700,5,190,\n3/15/2016,0800,5,195,\n"
                 "3/15/2016,1645,5,225,\n3/15/2016,1600,5,180,\n3/15/2016,1700,5,200,\n",
         ""}, // above those of a morning and above those of an evening
        {names + "3/15/2016,0800,5,205,\n3/15/2016,1000,5,183,\n3/15/2016,0900,5,212,\n", ""},
        {names + "3/15/2016,0700,5,96,\n3/15/2016,0730,5,104,\n3/15/2016,0800,5,110,\n"
                 "3/15/2016,0900,5,90,\n",
         ""}, // half hours without that from 8:30
        {names + "3/15/2016,0700,5,184,\n3/15/2016,0800,5,216,\n3/15/2016,0901,5,190,\n"
                 "3/15/2016,1000,5,210,\n",
         ""}, // hours with a mistyped time
        {names + "3/15/2016,1700,5,230,\n3/15/2016,0800,5,215,\n3/15/2016,1600,5,205,\n"
                 "3/15/2016,1800,5,190,\n3/15/2016,0700,5,185,\n3/15/2016,0900,5,175,\n",
         ""}, // the busiest hour first
        {names + "3/15/2016,0700,5,190,\n3/15/2016,0715,5,228,\n3/15/2016,0800,5,205,\n"
                 "3/15/2016,0900,5,187,\n3/15/2016,1000,5,190,\n",
         ""}, // with a peak hour among them
        {names + "3/15/2016,0700,5,44,\n3/15/2016,0715,5,61,\n3/15/2016,0729,5,52,\n"
                 "3/15/2016,0745,5,43,\n",
         ""}, // quarter hours with a mistyped time
        {"DATE,TIME,INTID,NBT,NBT\n3/15/2016,0700,5,50,3\n",
         "line 1: the column \"NBT\" stands there again"},
        {names + hour + "\nHeavy Vehicles\n" + names + "3/15/2016,0700,5,8,\n3/15/2016,0715,5,9,\n",
         "lines 9-10: the same time"},
        {names + hour + "Heavy Vehicles\n60 Minute Counts\n" + names + "3/15/2016,0700,5,8,\n",
         "line 9: the same time"},
        {"Date: 3/15/2016\nCars\nTIME,INTID,NBT\n700,5,44\n715,5,56\n\nHeavy Vehicles\n"
         "TIME,INTID,NBT\n700,5,8\n715,5,9\n",
         "lines 9-10: the same time is counted already in the table of line 3, below \"Cars\""},
        {"Date: 3/15/2016\nCars\nTIME,INTID,NBT\n700,5,41\n715,5,51\n\nAll Vehicles,,,\n,,,\n"
         "TIME,INTID,NBT,TOTAL\n700,5,45?,70\n715,5,50,81\n",
         "lines 4-5: the same time is counted already in the table of line 9, below \"All "},
        {names + hour + "\nAll Vehicles\n" + names + "3/15/2016,07:00-08:00,5,150,\n",
         "line 9: the same time"}, // of the heaviest movements, or until 7:45
        {names + hour + "\nTrucks in % of Total Vehicles\n" + names + "3/15/2016,0700,5,9,\n",
         "line 9: the same time"},
        {"Date: 3/15/2016\nTIME,INTID,NBT\n700,5,50\n\nDate: Wednesday\nTIME,INTID,NBT\n700,5,9\n",
         "line 7: counts that have a date"},
        {"IntID: 5\nTIME,NBT\n700,50\n\nOak Street\nTIME,NBT\n800,9\n",
         "line 7: IntID not specified"},
        {names + "3/15/2016,0600,5,,\n" + hour + "3/15/2016,0800,5,,\n3/15/2016,0815,5,,\n",
         "lines 2, 7-8: nothing is counted there"},
        {names + hour + "3/15/2016,0800,5,,\n3/15/2016,0900,5,,\n3/15/2016,1600,5,50,\n",
         "lines 6-7: nothing is counted there"},
        {"Smith Inc.\n60 Minute Counts\n" + names +
             "3/15/2016,630,5,190,\n3/15/2016,730,5,,\n3/15/2016,830,5,210,\n",
         "line 5: nothing is counted there"},
        {names + "3/15/2016,0700,5,61,\n3/15/2016,0715,5,,\n3/15/2016,0730,5,96,\n"
                 "3/15/2016,0745,5,43,\n",
         ""},
        {names + "3/15/2016,0700,5,61,\n3/15/2016,0715,5,,\n3/15/2016,0730,5,96,\n"
                 "3/15/2016,0745,5,43,\n3/15/2016,07:00-08:00,5,200,\n",
         "line 6: the same time"},
        {names + "3/15/2016,0700,5,50,\n3/15/2016,0715,5,,\n3/15/2016,0730,5,45,\n"
                 "3/15/2016,0745,5,55,\n3/16/2016,0700,5,61,\n3/16/2016,0715,5,10,\n"
                 "3/16/2016,0730,5,86,\n3/16/2016,0745,5,43,\n",
         "line 3: nothing is counted there"}, // as a camera has failed
        {names + "3/15/2016,0700,5,61,\n3/15/2016,0715,5,,\n3/15/2016,0730,5,96,\n"
                 "3/15/2016,0745,5,43,\n3/16/2016,0700,5,90,\n3/16/2016,0715,5,60,\n"
                 "3/16/2016,0730,5,9,\n3/16/2016,0745,5,41,\n",
         ""}, // a ferry's ramp
        {names + "3/15/2016,0700,5,61,\n3/15/2016,0715,5,,\n3/15/2016,0730,5,96,\n"
                 "3/15/2016,0745,5,43,\n3/15/2016,07:00-08:00,5,200,\n3/16/2016,0700,5,140,\n"
                 "3/16/2016,0715,5,,\n3/16/2016,0730,5,,\n3/16/2016,0745,5,60,\n"
                 "3/16/2016,07:00-08:00,5,200,\n",
         "lines 6, 11: the same time"}, // with its hours
        {names + "3/13/2016,0700,5,3,\n3/13/2016,0715,5,,\n3/13/2016,0730,5,4,\n"
                 "3/13/2016,0745,5,5,\n3/14/2016,0700,5,97,\n3/14/2016,0715,5,96,\n"
                 "3/14/2016,0730,5,98,\n3/14/2016,0745,5,97,\n",
         ""}, // a Sunday
        {names + form, "lines 2, 5-9, 12: nothing is counted there"},
        {names + form +
             "3/15/2016,07:00-08:00,5,105,0\n3/15/2016,08:00-09:00,5,0,0\n"
             "3/15/2016,09:00-10:00,5,95,0\n",
         "lines 13-15: the same time"}, // with a spreadsheet's sums
        {names + form + "\n60 Minute Counts\n" + names +
             "3/15/2016,0700,5,105,0\n3/15/2016,0800,5,0,0\n3/15/2016,0900,5,95,0\n",
         "lines 16-18: the same time"}, // below the title of the program's own hours
        {names + Day("3/15/2016", {",", ",", "48,", "50,"}) + "3/15/2016,07:00-08:00,5,98,0\n" +
             Day("3/16/2016", {"50,", "55,", "51,", "46,"}) + "3/16/2016,07:00-08:00,5,202,0\n" +
             Day("3/17/2016", {",", ",", ",", ","}) + "3/17/2016,07:00-08:00,5,0,0\n",
         "lines 6, 11, 16: the same time"}, // a week's
        {names + Day("3/15/2016", {",", ",", ",", ","}) + "3/15/2016,07:00-08:00,5,200,\n",
         "lines 2-5: nothing is counted there"}, // of which only the hour was typed
        {names + Day("3/15/2016", {"74,", "76,", ",", ",", "71,", "79,"}) +
             "3/15/2016,07:00-08:00,5,,\n3/15/2016,07:30-08:00,5,,\n",
         "lines 8-9: nothing is counted there"}, // of which no hour was typed
        {names + Day("3/15/2016", {"51,", "49,", "52,", "54,", ",", ",", ",", "9,", "56,"}) +
             Day("3/16/2016", {"50,", "55,", "51,", "46,", "52,", "48,", "60,", "54,", "63,"}),
         "lines 6-8: nothing is counted there"}, // a camera that came back within a quarter hour
        {names + Day("3/15/2016", {"9*,41", ",42", ",43", ",39"}) +
             "3/15/2016,07:00-08:00,5,0,165\n" +
             Day("3/16/2016", {"50,40", "55,41", "51,42", "44,43"}),
         "line 6: the same time"}, // a tube that was torn off
        {"Study Duration: 60 Minutes\n" + names + hour, ""},
        {"Study Duration: 120 Minutes\n" + names + hour, ""},
        {"Duration: 60 Minutes\n" + names + "3/15/2016,700,5,190,\n3/15/2016,715,5,210,\n", ""},
        {"Smith Inc.\n60 Minute Counts\n" + names + "3/15/2016,700,5,190,\n3/15/2016,715,5,210,\n",
         ""}, // an hour from every quarter on
        {"TIME,INTID,NBT\n2016-03-15T07:00:00-05:00,5,90\n2016-03-16T07:00:00-05:00,5,10\n", ""},
        {"INTID,PERIOD,PEAK HOUR FACTOR,NBT\n5,AM,0.92,50\n", "line 1: the column \"PE"},
        {"DATE,TIME,INTID,NBT\n3/15/2016,0700,5,44\n,0715,5,61\n,0730,5,52\n,0745,5,43\n", ""},
        {"TIME,INTID,NBT\n3/15/2016 7:00,5,90\n3/16/2016 7:00,5,10\n", ""},
        {names + "3/15/2016,0700,5,44,\n3/15/2016,0715,5,56,\n3/15/2016,0730,5,n/a,\n",
         "line 4: \"n/a\" is no count"},
        {names + hour + "3/15/2016,0700,99,5,\n", "line 6: the network has no intersection 99"},
        {names + "3/15/2016,0700,5,50,\n3/15/2016,0705,5,1,\n",
         "lines 2-3: a count of 5 minutes is not used"},
        {"AM Peak Hour\nIntID: 6\nTIME,EBT\n0715,90\n\nIntID: 5\nTIME,NBT\n0730,200\n", ""},
        {"60 Minute Counts\nOak St\nTIME,INTID,EBT\n0715,6,90\n\nElm St\nTIME,INTID,NBT\n"
         "0730,5,200\n",
         ""},
        {"60 Minute Counts\nOak St\nTIME,INTID,EBT\n0715,6,90\n\n15 Minute Counts\n"
         "TIME,INTID,EBT\n0930,6,21\n\nElm St\nTIME,INTID,NBT\n0730,5,50\n",
         ""},
        {"AM Peak Hour\nTIME,INTID,EBT\n0700,6,21\n\nElm St\nTIME,INTID,EBT\n0715,6,24\n\n"
         "Elm St\nTIME,INTID,NBT\n0700,5,50\n",
         "line 3: the same time"}, // a table for each quarter of an hour
        {"Turning Movement Count\n60 Minute Counts\nDATE,TIME,INTID,EBT\n3/15/2016,0900,6,90\n\n"
         "Elm St\nDATE,TIME,INTID,NBT\n3/15/2016,0700,5,50\n",
         ""}, // the program's hour says nothing of others
        {"DATE,TIME,INTID,NBT\n3/15/2016,700,5,41\n,715,5,53\nWeather update: rain\n"
         ",730,5,59\n,745,5,47\n3/16/2016,700,5,41\n,715,5,53\n,730,5,59\n,745,5,47\n",
         ""},
        {"60 Minute Counts\nTIME,INTID,EBT\n0700,6,90\n\nMay 2016\nTIME,INTID,NBT\n\nElm St\n"
         "0700,5,44\n0715,5,56\n",
         ""},
        {"Peak Hours\nTIME,INTID,NBT\nDate: 3/15/2016\n0715,5,190\n\nTIME,INTID,NBT\n"
         "Date: 3/16/2016\n0730,5,210\n",
         ""},
        {"AM Peak Hour\nTIME;INTID;NBT\nDate: 15/03/2016\n0715;5;190\nDate: 16/03/2016\n"
         "0730;5;210\n",
         ""},
        {"AM Peak Hour\nTIME,INTID,NBT\nDate: March 15, 2016\n0715,5,190\n\nTIME,INTID,NBT\n"
         "Date: March 16, 2016\n0730,5,210\n",
         ""},
        {"Turning Movement Count\nTIME,INTID,NBT\nElm St\n0700,5,50\n\nTurning Movement Count\n"
         "TIME,INTID,NBT\n0715,5,50\n\nHeavy Vehicles\nTIME,INTID,NBT\n0715,5,4\n",
         "line 12: the same time"},
        {"Peak Hour Volumes\nTIME,NBT\nIntID:,5\n0700,44\n0715,56\n", ""},
        {"Peak Hours\nTIME,NBT\nIntID: 5\n0715,200\n\nTIME,EBT\nIntID: 6\n0730,90\n", ""},
        {"Peak Hours\nTIME,NBT,EBT\nIntID: 6\n0730,,90\nIntID: 5\n0715,200,\n", ""},
        {"IntID: 5\nTIME,NBT\n0800,190\nHour 9\nIntID: 5\nTIME,NBT\n0900,210\n", ""},
        {"Date: 3/15/2016\nTIME,INTID,NBT\n700,5,41\nPrinted 3/18/2016\n715,5,53\n\n"
         "Date: 3/16/2016\n700,5,59\n715,5,47\n",
         ""},
        {"IntID: 5\nTIME,NBT\n700,44\n715,61\n730,52\n745,43\n2 Hour Total,200\n"
         "24-hour total,200\n",
         "line 7: \"2 Hour Total\" is no time of day"},
        {"Started 30 minutes late\n" + names + hour, ""},
        {"Started 30 minutes late\nTIME,INTID,NBT\nDate: 3/15/2016\n700,5,41\n715,5,53\n"
         "Date: 3/16/2016\n700,5,59\n715,5,47\n",
         ""},
        {",TIME,INTID,NBT\nElm St,700,5,44\n\"Date: March 9, 2016\",715,5,61\nDry,730,5,52\n"
         "J. Miller,745,5,43\n",
         ""}, // beside the counts
        {names + hour + "3/15/2016,7:20 police directs traffic,5,,\n",
         "line 6: nothing is counted there"},
        {"\"Date: Monday, March 20, 2023\",,\nTIME,INTID,NBT\n700,5,41\n715,5,53\n\n"
         "Elm St,\"Date: Tuesday, March 21, 2023\",\n\"Print Date: March 20, "
         "2023\",,\nTIME,INTID,NBT\n700,5,59\n715,5,47\n",
         ""},
        {"TIME,NBT\nIntID: 5\n\"Date: Mar. 20, 2023\"\n700,41\n715,53\n"
         "\"Date: Sept. 5, 2023\"\n700,59\n715,47\n",
         ""},
        {"IntID: 5\nDate: March 15, 2016\nTIME,NBT\n700,41\n715,53\nDate: March 16, 2016\n"
         "700,59\n715,47\n",
         ""},
    };
    for (const auto& one : cases) {
        Group("NB").SetData(7, itVolume);
        const std::string outcome = ReadCounts(one.content, {vmAllTimes});
        if (!one.leftOut.starts_with("lines 2-3"))
            EXPECT_EQ(Group("NB").mLaneGroupVolume, 200) << one.content;
        if (one.leftOut.empty())
            EXPECT_THAT(outcome, testing::Not(HasSubstr("Left out"))) << one.content;
        else
            EXPECT_THAT(outcome, HasSubstr("Left out, " + one.leftOut)) << one.content;
    }
}

// The peak hours are 420 northbound on Tuesday, 61 eastbound on Wednesday, 400 and 61 on Thursday.
TEST_F(Exchange, ADayCountsOnlyForTheLegsThatWereCountedOnIt) {
    const std::string apart =
        kHeader + Day("3/15/2016", {"50,", "100,", "120,", "110,", "90,", "60,"}) +
        Day("3/16/2016", {",20", ",12", ",15", ",14", ",7", ",9", ",11", ",8"});
    const std::string both = Day("3/17/2016", {"90,14", "95,15", "105,16", "110,16"});
    const struct {
        std::string content;
        VolumeMethod method;
        int through, left;
    } cases[] = {{"60 Minute Counts\nDATE,INTID,NBT,EBL\n3/15/2016,5,420,\n3/16/2016,5,,61\n",
                  vmAllTimes, 420, 61}, // at no time
                 {apart, vmAllTimes, 353, 48},
                 {apart, vmAveragePeak, 420, 61},
                 {apart, vmMaximumPeak, 420, 61},
                 {apart, vm95thPeak, 420, 61},
                 {apart + both, vmAveragePeak, 410, 61},
                 {apart + both, vmMaximumPeak, 420, 61},
                 // 481, 471 and 461 in all, if each day had both: 8 above their mean of 471
                 {apart + both, vm95thPeak, 421, 63}};
    for (const auto& one : cases) {
        ReadCounts(one.content, {one.method, true});
        EXPECT_EQ(Group("NB").mLaneGroupVolume, one.through) << +one.method;
        EXPECT_EQ(Group("EB", LN_LEFT_TURN).mLaneGroupVolume, one.left) << +one.method;
    }
    EXPECT_EQ(Group("NB").mPeakHourFactor, 90); // of 88 and 91
}

// Hours of two days, northbound and eastbound: a street and a school's drive, or another street
TEST_F(Exchange, EmptyCellsAreNoCountsOnlyWhereAnotherDayHasThem) {
    const auto hours = [](const char* date, int first, const std::vector<const char*>& counts) {
        std::string lines;
        for (const char* each : counts)
            lines += std::string(date) + "," + std::to_string(100 * first++) + ",5," + each + "\n";
        return lines;
    };
    const struct {
        std::string content;
        VolumeMethod method;
        int through, left;
    } cases[] = {
        // Nobody drives to school at night, but for a teacher on Tuesday.
        {hours("3/15/2016", 14,
               {"300,60", "300,90", "300,", "300,", "300,", "300,2", "300,", "300,"}) +
             hours("3/16/2016", 14,
                   {"300,80", "300,88", "300,", "300,", "300,", "300,", "300,", "300,"}),
         vmAllTimes, 300, 20}, // 322 in 16 hours
        {hours("3/15/2016", 7, {"300,40", "320,42"}) + hours("3/16/2016", 7, {"0,44", ",46"}),
         vmAllTimes, 155, 43}, // a typed 0 is a count
        {hours("3/15/2016", 7, {"300*,40", "320*,42"}) + hours("3/16/2016", 7, {",44", ",46"}),
         vmAllTimes, 0, 43},
        {hours("3/15/2016", 7, {"300?,", "320?,"}) + hours("3/16/2016", 7, {",44", ",46"}),
         vmMaximumPeak, 320, 46},
        // One vehicle in the evening is no reason to take the morning's for another one.
        {hours("3/15/2016", 7, {"300,60", "300,90"}) + hours("3/15/2016", 16, {"400,", "401,1"}) +
             hours("3/16/2016", 7, {"300,80", "300,88"}) + hours("3/16/2016", 16, {"400,", "401,"}),
         vmAllTimes, 350, 40}, // 320 in 8 hours
        {hours("3/15/2016", 7, {"300,60", "300,90"}) + hours("3/15/2016", 16, {"400,", "401,1"}) +
             hours("3/16/2016", 7, {"300,80", "300,88"}) + hours("3/16/2016", 16, {"400,", "401,"}),
         vmAveragePeak, 401, 1},
        // Two people who change places at noon
        {hours("3/15/2016", 7, {"300,", "310,"}) + hours("3/15/2016", 16, {",40", ",45"}) +
             hours("3/16/2016", 7, {",50", ",55"}) + hours("3/16/2016", 16, {"360,", "370,"}),
         vmMaximumPeak, 370, 55},
        // The other street's counter came in the morning alone.
        {hours("3/15/2016", 7, {"300,", "400,"}) + hours("3/15/2016", 16, {"350,", "500,"}) +
             hours("3/16/2016", 7, {",60", ",80"}),
         vmAveragePeak, 500, 80},
        // 410, 420, 409 and 421 in all: a drive's 16 in place of 4 are no busy day of the street.
        {hours("3/15/2016", 7, {"400,"}) + hours("3/16/2016", 7, {"410,"}) +
             hours("3/17/2016", 7, {",4"}) + hours("3/18/2016", 7, {",16"}),
         vm95thPeak, 415, 10},
    };
    for (const auto& one : cases) {
        Group("NB").SetData(7, itVolume);
        ReadCounts("60 Minute Counts\nDATE,TIME,INTID,NBT,EBL\n" + one.content, {one.method});
        EXPECT_EQ(Group("NB").mLaneGroupVolume, one.through) << one.content;
        EXPECT_EQ(Group("EB", LN_LEFT_TURN).mLaneGroupVolume, one.left) << one.content;
    }
}

// Which column holds the times, nobody guesses: "Interval" may be their length, "Start" a day.
TEST_F(Exchange, RowsOfADayWithoutATimeCountNothing) {
    for (const auto& [names, column] : {std::pair{"INTERVAL,HOUR", "HOUR"},
                                        {"FROM,TIME ENDING", "TIME ENDING"},
                                        {"START,ZEIT", "ZEIT"}}) {
        EXPECT_THAT(ReadCounts(std::string("DATE,INTID,NBT,") + names +
                                   "\n3/15/2016,5,44,15,7:00\n3/15/2016,5,56,15,7:15\n"
                                   "3/15/2016,5,100,,Total\n",
                               {vmAllTimes}),
                    HasSubstr("No Intersections Read. Left out, lines 2-4: no time of day, which "
                              "the column \"" +
                              std::string(column) + "\" may hold"));
        EXPECT_EQ(Group("NB").mLaneGroupVolume, 410);
    }
}

TEST_F(Exchange, WhatNobodyHasCountedKeepsItsVolume) {
    for (const VolumeMethod method : {vmAllTimes, vmMaximumPeak, vmAveragePeak, vm95thPeak}) {
        for (const char* content : {"60 Minute Counts\nTIME,INTID,NBL,NB THRU\n700,5,17,99\n",
                                    "60 Minute Counts\nTIME,INTID,NBL,Northbound T\n700,5,17,99\n",
                                    "60 Minute Counts\nTIME,INTID,NBL,NBT,NBR\n700,5,17,-,x\n"}) {
            EXPECT_THAT(ReadCounts(content, {method}), HasSubstr("Left out, line "));
            EXPECT_EQ(Group("NB").mLaneGroupVolume, 410) << content;
            EXPECT_EQ(Group("NB", LN_LEFT_TURN).mLaneGroupVolume, 17) << content;
        }
    }
    // three quarters of an hour tell the fourth
    ReadCounts(kHeader + Day("3/15/2016", {"40,9", "n/a,7", "50,8", "45,9"}), {vmMaximumPeak});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 180);
    EXPECT_EQ(Group("EB", LN_LEFT_TURN).mLaneGroupVolume, 33);
}

// The street is called otherwise there, and 6 has no left turn eastbound.
TEST_F(Exchange, CountsWithoutAPlaceInTheNetworkAreTold) {
    const std::string names = "60 Minute Counts\nTIME,INTID,NBT,SBT,NEL,NET,SWT,EBL,EBT,WBT\n",
                      six = "700,6,,,,,,4,510,480\n";
    EXPECT_THAT(ReadCounts(names + "700,5,,,21,130,140,12,500,490\n" + six, {vmMaximumPeak}),
                HasSubstr("2 of 2 Intersections Read. 2 Records. Left out, intersection 5: the "
                          "network has no NE, SW; set to 0: NB, SB (and 1 more in the log)"));
    EXPECT_THAT(host.log, Contains("Data: Left out, intersection 6: the network has no EBL"));
    host.log.clear();
    EXPECT_THAT(ReadCounts(names + "700,5,,,0,,,12,500,490\n", {vmMaximumPeak}),
                testing::EndsWith("1 Records."));
    EXPECT_TRUE(host.log.empty());
}

TEST_F(Exchange, ColumnsAreKnownByTheNamesThatOthersGiveThem) {
    ASSERT_GT(Group("EB").mLaneGroupVolume, 0);
    ReadCounts("Date,Start Time,End Time,Int ID,NB_T,nb t,EB Total,EB Peds\n"
               "3/15/2016,7:00,8:00,5,300,25,0,3\n3/15/2016,8:00,9:00,5,340,28,0,2\n"
               ",Total,,5,640,53,0,5\n",
               {vmAllTimes});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 320);
    EXPECT_EQ(Group("EB").mLaneGroupVolume, 0); // no column can be a movement of that leg
}

TEST_F(Exchange, ATimeMayHaveARowForEachLeg) {
    ReadCounts("TIME,INTID,NBT,EBL\n0700,5,50,\n0700,5,,6\n0715,5,52,\n0715,5,,9\n", {vmAllTimes});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 204);
    EXPECT_EQ(Group("EB", LN_LEFT_TURN).mLaneGroupVolume, 30);
}

TEST_F(Exchange, SinglePeakHoursAreHours) {
    ReadCounts("Peak Hour Volumes\nTIME,INTID,NBT\n0715,5,271\n1645,5,305\n", {vmAllTimes});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 288);
    // but this is how long somebody counted
    ReadCounts("24-Hour Count\nTIME,INTID,NBT\n0715,5,71\n0730,5,65\n", {vmAllTimes});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 272);
}

TEST_F(Exchange, ACountOfOneIntersectionNeedsNoNumber) {
    PutFile(file, "TIME,NBT,EBL\n700,50,6\n");
    EXPECT_THAT(all.ReadVolumes(file, vsCSV, *this),
                HasSubstr("No Intersections Read. Left out, line 2: IntID not specified"));
    DataExchange(net, 5, "%any%").ReadVolumes(file, vsCSV, *this);
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 200);

    // nor does one of several, however few of its rows are wanted
    net.dataTimeFrom = 435;
    net.dataTimeTo = 450;
    const std::string rest = ",Intersection Total,NBT,EBL\n700,Elm  St,50,50,\n715,ELM ST,40,40,\n";
    for (const auto& [column, more, volume] : {std::tuple{"SITE", "700,Elm St W,90,90,\n", 200},
                                               {"INT #", "700,Elm St W,90,90,\n", 200},
                                               {"SITE", "715,Oak,9,,9\n", 160}}) {
        PutFile(file, std::string("TIME,") + column + rest + more);
        const std::string outcome = DataExchange(net, 5, "%any%").ReadVolumes(file, vsCSV, *this);
        EXPECT_EQ(Group("NB").mLaneGroupVolume, volume) << outcome;
        EXPECT_EQ(outcome.find(std::string("its column \"") + column +
                               "\" tells apart, as \"Elm  St\" and \"Elm St W\".") !=
                      std::string::npos,
                  volume == 200);
    }
    net.dataTimeFrom = net.dataTimeTo = -1;
    for (const char* other : {"a,b\n1,2\n", "PK\x03\x04 something"})
        EXPECT_THAT(ReadCounts(other, {vmAllTimes}), HasSubstr("No line of "));

    std::string gaps = "TIME,INTID,NBT\n";
    for (int line = 0; line < 500; ++line) gaps += line % 2 ? "700,5,1\n" : "noon,5,1\n";
    EXPECT_THAT(ReadCounts(gaps, {vmAllTimes}), HasSubstr(" and others, 250 in all: \"noon\""));
}

TEST_F(Exchange, ADaysMorningAndEveningAreOneDay) {
    const std::string evenings = "3/15/2016,1700,5,360,\n3/16/2016,1700,5,380,\n",
                      mornings = "3/15/2016,0700,5,200,\n3/16/2016,0700,5,180,\n";
    ReadCounts("60 Minute Counts\nDATE,TIME,INTID,NBT,EBL\n" + mornings + ",,,,\n" + evenings,
               {vmAveragePeak});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 370);
    EXPECT_THAT(messages, Contains("5: 2 peak hours analyzed"));
}

TEST_F(Exchange, DaysAreUnderstoodAsPeopleWriteThem) {
    for (const auto& [typed, letters] : {std::pair{"Sat", "A"},
                                         {"Tue-Thu", "TWH"},
                                         {"Mon, Wed & Fri", "MWF"},
                                         {"fri to mon", "SMFA"},
                                         {"M-F", "MTWHF"},
                                         {"MTWTF", "MTWHF"},
                                         {"SMTWTFS", "SMTWHFA"},
                                         {"Thursdays", "H"},
                                         {"Sa", "A"},
                                         {"SA", "SA"},
                                         {"mtwhf", "MTWHF"},
                                         {"", ""}})
        EXPECT_EQ(DayLetters(typed), letters) << typed;
    EXPECT_FALSE(DayLetters("holidays"));

    StoreDays(net, "Sat"); // as earlier versions stored it
    ReadCounts(threeDays, {vmMaximumPeak});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 205);
    StoreDays(net, "");
    net.dataDateTo = kTuesday; // no first date: all that came before as well
    ReadCounts(threeDays, {vmMaximumPeak});
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 420);
}

TEST_F(Exchange, ASpreadsheetsFileIsReadAndABadLineCostsNothingElse) {
    const std::string saved =
        "\xEF\xBB\xBFTurning Movement Count,,,,\r60 Minute Counts,,,,\rDATE,TIME,INTID,NBT,EBL\r"
        "3/15/2016,700,,1,1\r3/45/2016,800,5,9000,1\r\"3/15/"
        "2016\",900,5,\"1,204\",99999999999\r,,,,\r";
    EXPECT_THAT(ReadCounts(saved, {vmMaximumPeak}), HasSubstr(" 1 Records."));
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 1204);
    EXPECT_EQ(Group("EB", LN_LEFT_TURN).mLaneGroupVolume, 32000);
    EXPECT_THAT(host.log, Contains(HasSubstr("line 4: IntID not specified")));
    EXPECT_THAT(host.log, Contains(HasSubstr("line 5: \"3/45/2016\" is no date")));
}

// As spreadsheets of other regions save them: the 12th of May, 7 o'clock.
TEST_F(Exchange, CountsAreReadInTheFormOfOtherRegions) {
    net.dataDateFrom = net.dataDateTo = kTuesday + 58;
    for (const char* table :
         {"DATE;TIME;INTID;NBT;EBL\r\n12.05.2016;07:00;5;120;30\r\n05.12.2016;07:00;5;1;1\r\n",
          "DATE;TIME;INTID;NBT;EBL\r\n12/05/2016;700;5;120;30\r\n05/12/2016;700;5;1;1\r\n",
          "DATE\tTIME\tINTID\tNBT\tEBL\r\n5/12/2016\t700\t5\t120\t30\r\n",
          "DATE;INTID;NBT;EBL\r\n12.05.2016 07:00:00;5;120;30\r\n05.12.2016 07:00:00;5;1;1\r\n",
          "DATE,INTID,NBT,EBL\r\n12/05/2016 7:00-8:00,5,120,30\r\n"
          "13/05/2016 7:00-8:00,5,1,1\r\n",
          "Project 16-08-0123\r\nDATE,TIME,INTID,NBT,EBL\r\n5/12/2016,700,5,120,30\r\n",
          "INTID,DATE,TIME,NBT,EBL\r\n5,12/05/2016,700,120,30\r\n5,05/12/2016,700,1,1\r\n"
          "5,13/05/2016,700,1,1\r\n",
          "DATE,TIME,INTID,NBT,EBL\r\n12-05-2016,7:00 AM,5,120,30\r\n,,,,\r\n"
          "DATE,TIME,INTID,NBT,EBL\r\n13-05-2016,7:00 AM,5,1,1\r\n",
          "Date: 12/05/2016,,,\r\nTIME,INTID,NBT,EBL\r\n7:00,5,120,30\r\n,,,\r\n"
          "Date: 13/05/2016,,,\r\nTIME,INTID,NBT,EBL\r\n7:00,5,1,1\r\n"}) {
        EXPECT_THAT(ReadCounts("Turning Movement Count;;;;\r\n60 Minute Counts;;;;\r\n" +
                                   std::string(table),
                               {vmMaximumPeak}),
                    HasSubstr(" 1 Records."))
            << table;
        EXPECT_EQ(Group("NB").mLaneGroupVolume, 120);
        Group("NB").SetData(0, itVolume);
    }
    const std::string utf16("\xFF\xFE"
                            "D\0A\0T\0E\0",
                            10);
    for (const auto& [content, reason] : {std::pair{utf16, "UTF-16"}, {"a,b\n1,2\n", "columns"}}) {
        ReadCounts(content, {vmAllTimes});
        EXPECT_THAT(errors, ElementsAre(HasSubstr(reason)));
    }
}

TEST_F(Exchange, ThousandsOfVehiclesStayThousandsInEveryRegion) {
    for (const char* count : {"1.250", "1,250", "1 250", "1\u202F250", "1'250", "1.250?"}) {
        PutFile(file, "60 Minute Counts\nDATE;TIME;INTID;NBT\n15/03/2016;0700;5;" +
                          std::string(count) + "\n");
        net.dataDate = kTuesday;
        net.dataTime = 8 * 60;
        all.WriteVolumes(file); // those of another hour
        net.dataTimeFrom = 420;
        net.dataTimeTo = 480;
        ReadCounts(FileContent(file), {vmAllTimes});
        EXPECT_EQ(Group("NB").mLaneGroupVolume, 1250) << count;
        Group("NB").SetData(410, itVolume);
    }
    PutFile(file, "Lane Group Data;;\nRECORDNAME;INTID;NBT\nVolume;5;1.150\nHeadwayFact;5;*1.150\n"
                  "IdealFlow;5;1 700\n");
    all.ReadLanes(file);
    EXPECT_EQ(Group("NB").mIdealFlow, 1700);
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 1150);
    EXPECT_EQ(OverridableValue(static_cast<TSLaneGroup&>(Group("NB")).mFheadwayFact), 115);
}

TEST_F(Exchange, ATitleOfSeveralCellsSaysWhenCountsWereMade) {
    const struct {
        const char* title;
        int from, to;
    } cases[] = {{"Date: 3/15/2016,Time: 07:00,60 Minute Counts", 420, 480},
                 {"Date: 15-Mar-2016;Time: 7:15 PM;30 Minute Counts", 1155, 1185},
                 {"Date:,15-Mar-16,Time:,07:30-09:30", 450, 465},
                 {"2016/03/15,Time: 7 00 h,60 Minute Counts", 420, 480},
                 {"Counts of 3/15/16 Time: 07:00 60 Minute Counts", 420, 480},
                 {"\"Counts of 3/15/2016\",Time: 07:00,60 Minute Counts", 420, 480},
                 {"Time: 3:00 - 4:00 PM Date: 03/15/2016 60 Minute Counts", 900, 960},
                 {"Time: 1:30 PM-2:30 PM,Date: 3/15/2016", 810, 825}};
    for (const auto& one : cases) {
        PutFile(file, one.title + std::string("\nIntID: 5,15\nNBT,EBL\n120,30\n"));
        DataFileScan scan;
        for (scan.BeginVolumes(file, vsCSV); scan.InScan();) scan.ScanStep();
        EXPECT_THAT(std::vector(scan.dateList.begin(), scan.dateList.end()), ElementsAre(kTuesday))
            << one.title;
        EXPECT_THAT(std::vector(scan.timeList.begin(), scan.timeList.end()), ElementsAre(one.from))
            << one.title;
        EXPECT_THAT(std::vector(scan.timeList2.begin(), scan.timeList2.end()), ElementsAre(one.to))
            << one.title;
        ReadCounts(FileContent(file), {vmAllTimes});
        EXPECT_GT(Group("NB").mLaneGroupVolume, 0) << one.title;
        Group("NB").SetData(0, itVolume);
    }
}

TEST_F(Exchange, ATableWithSeparatorsHasCellsWhateverItsFileIsCalled) {
    for (const char* counts : {"DATE\tTIME\tINTID\tNBT\n3/15/2016\t0700\t5\t53\n",
                               "DATE,TIME,INTID,NBT\n3/15/2016,0700,5,53\n",
                               "DATE,TIME,INTID,NBT\n3/15/2016,0700,5,53\n\n"
                               "DATE       TIME INTID  NBT\n"}) {
        PutFile(folder / "counts.txt", counts);
        Group("NB").SetData(1, itVolume);
        all.ReadVolumes(folder / "counts.txt", vsCSV, *this);
        EXPECT_EQ(Group("NB").mLaneGroupVolume, 212) << counts;
    }
    // and nothing in it is cut where records join it
    PutFile(folder / "timing.txt",
            "PLANID,INTID,MADE BY,CL,OFF,S2,S6\nSATURDAY NIGHT,5,Ann B.,80,0,40,40\n");
    net.dataTiming = "NOON";
    all.WriteTimings(folder / "timing.txt");
    EXPECT_THAT(FileContent(folder / "timing.txt"), HasSubstr("\r\nSATURDAY NIGHT,5,Ann B.,,40,"));
}

// The file takes the form of the program's own, and nothing in it changes its meaning.
TEST_F(Exchange, AnotherRegionsTimingsKeepTheirDecimalsWhenAPlanIsAdded) {
    PutFile(file, "PLANID;INTID;S2;S6;CL;OFF;NOTES\r\nNIGHT;5;40,5;40,5;80,5;3,5;a;b\r\n");
    net.dataTiming = "NOON";
    all.WriteTimings(file);
    net.dataTiming = "NIGHT";
    all.ReadTimings(file);
    EXPECT_EQ(net.NetNode(5)->Plan()->mTimePlanCycle, 805);
}

TEST_F(Exchange, APlanWithoutAnOffsetGetsNoneWhenAnotherIsAdded) {
    PutFile(file, "PLANID,INTID,CL,S2,S6,S4,S8\r\nNIGHT,5,80,45,45,35,35\r\n");
    net.dataTiming = "NOON";
    all.WriteTimings(file);
    net.NetNode(5)->SetNodeData(330, itOffset);
    net.dataTiming = "NIGHT";
    all.ReadTimings(file);
    EXPECT_EQ(net.NetNode(5)->Plan()->GetTimePlanOffset(), 330);
}

TEST_F(Exchange, FilesOfEachIntersectionAreFoundAndScanned) {
    PutFile(folder / "tmc5.vol", "Date: 03/15/2016\r\nCollected By: Ann\r\n30 Minute Counts\r\n "
                                 "TIME  NBL  NBT  NBR\r\n 0700    7  160    0\r\n");
    PutFile(folder / "TMC77.VOL",
            "Date: 03/16/2016\r\n TIME  NBL  NBT  NBR\r\n 0800    1    1    1\r\n");
    net.NetworkFileName = folder / "town.pon";
    const auto mask = DataFilePath(net, ReadVolumeDataPath(IniFile(), "", vsTMC));
    StoreReduction(net, {vmAllTimes});
    all.ReadVolumes(mask, vsTMC, *this);
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 320);

    DataFileScan scan;
    for (scan.BeginVolumes(mask, vsTMC); scan.InScan();) scan.ScanStep();
    EXPECT_EQ(std::vector(scan.dateList.begin(), scan.dateList.end()),
              (std::vector{kTuesday, kTuesday + 1}));
    EXPECT_EQ(std::vector(scan.timeList2.begin(), scan.timeList2.end()), (std::vector{450, 495}));
    EXPECT_THAT(scan.commentList, ElementsAre("Ann"));
}

TEST_F(Exchange, FilesThatCameAlongWithTheNetworkAreFoundBesideIt) {
    PutFile(folder / "Timing.csv", "");
    net.NetworkFileName = folder / "town.pon";
    for (const char* stored : {"TIMING.CSV", "C:\\Towns\\Timing.csv", "/former/place/Timing.csv"})
        EXPECT_EQ(DataFilePath(net, stored), folder / "Timing.csv") << stored;
    EXPECT_EQ(DataFilePath(net, "/former/place/T*.csv"), folder / "T*.csv");
    EXPECT_EQ(DataFilePath(net, "/former/place/Other.csv"), "/former/place/Other.csv");
    const TemporaryFolder elsewhere; // where it may be yet to be written
    EXPECT_EQ(DataFilePath(net, (elsewhere / "Timing.csv").string()), elsewhere / "Timing.csv");
}

TEST_F(Exchange, ASyncProgramsCopyIsReadAfterItsOriginal) {
    for (const char* name : {"V160316.csv", "V160315 (conflicted copy).CSV", "V160315.CSV"})
        PutFile(folder / name, "");
    std::vector<std::string> names;
    for (const std::filesystem::path& found : FilesMatching(folder / "V*.CSV"))
        names.push_back(found.filename());
    EXPECT_THAT(names, ElementsAre("V160315.CSV", "V160315 (conflicted copy).CSV", "V160316.csv"));
}

TEST_F(Exchange, WrittenVolumesReplaceTheirHourAlone) {
    net.dataDate = -1;
    EXPECT_EQ(all.WriteVolumes(file), "");
    EXPECT_THAT(host.log, Contains("Write Volumes: Must specify date, try again."));

    PutFile(file, threeDays + "\n60 Minute "
                              "Counts\nDATE,TIME,INTID,WEATHER,NBT\n03/15/2016,1700,5,rain,1\n03/"
                              "15/2016,1800,5,sun,2\n");
    net.dataDate = kTuesday;
    net.dataTime = 17 * 60;
    EXPECT_EQ(DataExchange(net, 5, "%any%").WriteVolumes(file),
              "Write Volumes, 1 Intersections' Volumes Written.");
    const std::string written = FileContent(file);
    EXPECT_THAT(
        written,
        HasSubstr("DATE,TIME,INTID,WEATHER,NBL,NBT,NBR,SBL,SBT,SBR,EBL,EBT,EBR,WBL,WBT,WBR\r\n"
                  "03/15/2016,1800,5,sun,,2,,,,,,,,,,\r\n03/15/"
                  "2016,1700,5,,35,410,,35,410,,35,410,,35,410,\r\n"));
    EXPECT_THAT(ReadCounts(written, {vmMaximumPeak}), HasSubstr(" 17 Records."));
    EXPECT_EQ(Group("WB").mLaneGroupVolume, 410);
}

TEST_F(Exchange, AFirmsCountsOfOneIntersectionCanStillBeReadWhenVolumesJoinThem) {
    DataExchange one(net, 5, "%any%");
    net.dataDate = kTuesday;
    net.dataTime = 17 * 60;
    net.dataTimeFrom = 420;
    net.dataTimeTo = 480;
    for (const char* titles : {"Smith Inc.\n15 Minute Counts\n", "60 Minute Counts\n"}) {
        PutFile(file, titles + std::string("DATE,Start Time,NBT,Weather\n3/15/2016,7:00,53,dry\n"));
        one.ReadVolumes(file, vsCSV, *this);
        const int volume = Group("NB").mLaneGroupVolume;
        one.WriteVolumes(file);
        Group("NB").SetData(1, itVolume);
        one.ReadVolumes(file, vsCSV, *this);
        EXPECT_EQ(Group("NB").mLaneGroupVolume, volume) << FileContent(file);
    }
}

// The 12th of May, 7 o'clock, also in the lines that are only copied
TEST_F(Exchange, CountsWithDayAndTimeInOneColumnStayWhatTheyAreWhenVolumesJoinThem) {
    for (const char* titles : {"60 Minute Counts\n", "15 Minute Counts\n"})
        for (const char* column : {"DATE", "TIME"}) {
            PutFile(
                file,
                titles + std::string(column) +
                    ";INTID;NBT\n12/05/2016 07:00;5;120\n12/05/2016 07:15;5;130\nTotal:;;250\n");
            net.dataDate = kTuesday;
            net.dataTime = 17 * 60;
            all.WriteVolumes(file);
            EXPECT_THAT(FileContent(file), HasSubstr("Total:"));
            net.dataDateFrom = net.dataDateTo = kTuesday + 58;
            EXPECT_THAT(ReadCounts(FileContent(file), {vmAllTimes}), HasSubstr(" 2 Records."))
                << FileContent(file);
        }
}

// Its line in front of the table says when the counts were made; the table has no such column, or
// leaves it empty.
TEST_F(Exchange, WrittenVolumesReplaceThoseOfATableWithOneTime) {
    net.dataDate = kTuesday;
    net.dataTime = 7 * 60 + 30;
    for (const char* content :
         {"Date: 03/15/2016\nTime: 0730\n60 Minute Counts\nINTID,NBT,SBT\n5,1000,1\n",
          "Date: 03/15/2016\nTime: 07:30\n60 Minute Counts\nTIME,INTID,NBT\n,5,1000\n"}) {
        PutFile(file, content);
        NetTrans trans(net);
        Group("NB").SetData(410, itVolume);
        trans.end();
        all.WriteVolumes(file);
        ReadCounts(FileContent(file), {vmAllTimes});
        EXPECT_EQ(Group("NB").mLaneGroupVolume, 410) << FileContent(file);
    }
}

// Whatever stands in the file, reading it gives what was written last.
TEST_F(Exchange, WrittenVolumesAreReadAgain) {
    net.dataDate = kTuesday;
    net.dataTime = 7 * 60;
    const std::string names = "DATE,TIME,INTID,NBT\n",
                      hours = "3/15/2016,0700,5,50\n"
                              "3/15/2016,0800,5,70\n",
                      own = "Turning Movement Count\n60 Minute Counts\n" + names,
                      pedestrians = "\nPedestrians\nTime,North,East,South\n0700,3,8,5\n\n";
    for (const std::string& content :
         {"60 Minute Counts\n\n" + names + hours, names + hours,
          "City of Springfield\n\n" + names + hours,
          names + "3/15/2016,0700,5,50\n3/15/2016,0715,5,50\n3/15/2016,0730,5,50\n",
          std::string("TIME,INTID,NBT\n0700,5,50\n0715,5,50\n"), std::string("INTID,NBT\n5,50\n"),
          std::string("Report Date: 1/2/2020\n15 Minute "
                      "Counts\nINTID,DATE,TIME,NBT,NBT\n5,3/15/2016,0700,50,1\n\n"
                      "5,3/15/2016,0715,50,1\n"),
          own + "3/15/2016,0700,5,50\nRain until 8\n",
          own + "3/15/2016,0700,6,50\nRain until 8\n3/15/2016,0700,5,50\n",
          own + "3/15/2016,0700,6,50\n,,,\n3/15/2016,0700,5,50\n", names + hours + "\nRain until 8",
          "Turning Movement Count\n60 Minute Counts\n,,,\n" + names + hours,
          names + hours + "\nWeather,dry\n", names + hours + pedestrians,
          names + hours + ",,,,PHF,0.95\n,,,,Trucks,4\n",
          names + hours + "\n\"Rain, wind, fog, then snow\"\n"}) {
        PutFile(file, content);
        for (const int volume : {961, 68}) {
            Group("NB").SetData(volume, itVolume);
            all.WriteVolumes(file);
            EXPECT_EQ(all.CountReplacedVolumes(file), 0) << FileContent(file);
            Group("NB").SetData(1, itVolume);
            EXPECT_EQ(all.CountReplacedVolumes(file), 1) << FileContent(file);
            net.dataTimeFrom = 420;
            net.dataTimeTo = 480;
            for (const std::string& saved :
                 {FileContent(file), WithTextsInQuotes(FileContent(file))}) {
                ReadCounts(saved, {vmAllTimes});
                EXPECT_EQ(Group("NB").mLaneGroupVolume, volume) << saved;
            }
        }
    }
}

// Others may use the program's words, and earlier versions wrote a second table below a title.
TEST_F(Exchange, OnlyWrittenTablesAreKnownAsTheProgramsOwn) {
    const std::string own = "Turning Movement Count\n60 Minute Counts\nDATE,TIME,INTID,NBT\n",
                      heavy = "\nHeavy Vehicles\n\n" + own + "3/15/2016,0700,5,50\n";
    for (const std::string& content :
         {own + "3/15/2016,0700,5,333\n" + heavy,
          "Springfield\n\n" + own + "3/15/2016,0700,5,50\n\n" + own + "3/15/2016,0700,5,333\n",
          "TIME,INTID,NBT\n0700,6,40\n\nPedestrians\nTime,North,East\n0700,3,8\n\n" + own +
              "3/15/2016,0700,5,50\n\n" + own + "3/15/2016,0700,5,333\n"}) {
        ReadCounts(content, {vmAllTimes});
        EXPECT_EQ(Group("NB").mLaneGroupVolume, 333) << content;
    }
}

TEST_F(Exchange, WrittenVolumesLeaveOtherRecordsAlone) {
    PutFile(file, "Turning Movement Count\n60 Minute Counts\nDATE,TIME,INTID,NBT\n"
                  "3/15/2016,0700,5,50\n,0800,5,70\n,Total,5,120\n3/16/2016,0700,5,90\n");
    net.dataDate = kTuesday;
    net.dataTime = 7 * 60;
    all.WriteVolumes(file);
    EXPECT_THAT(FileContent(file),
                testing::AllOf(HasSubstr("\n03/15/2016,0800,5,"), HasSubstr("\n,Total,5,")));

    PutFile(file, "Turning Movement Count\n60 Minute Counts\nDATE,TIME,INTID,NBT\n"
                  "3/16/2016,0700,5,50\nRain until 8\n,0700,6,60\n");
    all.WriteVolumes(file);
    EXPECT_THAT(FileContent(file), HasSubstr("\n03/16/2016,0700,6,"));

    const std::string others = "\r\nPedestrians\r\nDate,Time,IntID,North Leg\r\n"
                               "3/15/2016,0700,5,12\r\n";
    PutFile(file, "Turning Movement Count\n60 Minute Counts\nDATE,TIME,INTID,NBT\n"
                  "3/15/2016,0700,5,50\n" +
                      others);
    all.WriteVolumes(file);
    EXPECT_THAT(FileContent(file), HasSubstr("IntID,North Leg\r\n3/15/2016,0700,5,"));

    const std::string firms = "Start Time,NBT,EBL,Remark\r\n7:00,53,4,,as filmed\r\n7:15,57,6\r\n",
                      pedestrians = "\r\nPedestrians\r\nTime,North,East,South,West,Total\r\n"
                                    "7:00,3,8,5,1,17\r\n7:15,2,9,4,6,21\r\n\r\n";
    PutFile(file, "IntID: 5\r\n" + firms + pedestrians);
    all.WriteVolumes(file);
    EXPECT_THAT(FileContent(file), testing::StartsWith("IntID: 5\r\nTIME,NBT,EBL,REMARK\r\n"
                                                       "7:00,53,4,,as filmed\r\n7:15,57,6,\r\n" +
                                                       pedestrians));

    for (const char* label :
         {"Street,,,Main St,Main St\n", "3/15/2016,0700,5,50,40\n\nPM,,,wet\n"}) {
        PutFile(file, "Turning Movement Count\n60 Minute Counts\nDATE,TIME,INTID,NBT,SBT\n" +
                          std::string(label) + "3/15/2016,0800,5,70,60\n");
        all.WriteVolumes(file);
        EXPECT_THAT(FileContent(file), HasSubstr("0800,5,,70,,,60,"));
    }
    PutFile(file, "60 Minute Counts\nDATE,TIME,INTID,NBT,SBT\n3/15/2016,0800,5,50,40\n\n"
                  "Pedestrians\nTime,North,,South\n0700,3,,5\n");
    all.WriteVolumes(file);
    EXPECT_THAT(FileContent(file), HasSubstr("\n0700,3,,5,"));
}

TEST_F(Exchange, WrittenVolumesAreKnownBelowRowsOfAFixedWidth) {
    const std::filesystem::path printed = std::filesystem::path(file).replace_extension(".txt");
    net.dataDate = kTuesday;
    net.dataTime = 7 * 60;
    for (const char* rows : {"  0700   50   60\n\n  0800   70   80\n", "\n0700     50   60\n"}) {
        PutFile(printed, std::string("Date: 3/15/2016\n  TIME  NBT  EBT\n") + rows);
        Group("NB").SetData(961, itVolume);
        all.WriteVolumes(printed);
        Group("NB").SetData(68, itVolume);
        EXPECT_EQ(all.CountReplacedVolumes(printed), 1) << FileContent(printed);
    }
}

TEST_F(Exchange, ASingleIntersectionIsWrittenAlone) {
    net.dataDate = kTuesday;
    net.dataTime = 7 * 60;
    PutFile(file, "Turning Movement Count\n60 Minute Counts\nIntID: 6\nDATE,TIME,NBT\n"
                  "3/15/2016,0700,50\n");
    EXPECT_EQ(DataExchange(net, 5, "%any%").WriteVolumes(file),
              "Write Volumes, 1 Intersections' Volumes Written.");
}

TEST_F(Exchange, ColumnsOfAFixedWidthHoldLongRecordNamesAndEveryMovement) {
    TSLaneGroup& left = static_cast<TSLaneGroup&>(Group("NB", LN_LEFT_TURN));
    left.SetData(1, IT_SHARED);
    left.SetData(30, itPercShared);
    Group("WB", LN_RIGHT_TURN).SetData(35, itVolume);
    all.WriteLanes(folder / "lanes.dat");
    left.SetData(45, itPercShared);
    Group("WB", LN_RIGHT_TURN).SetData(1, itVolume);
    all.ReadLanes(folder / "lanes.dat");
    EXPECT_EQ(Group("WB", LN_RIGHT_TURN).mLaneGroupVolume, 35);
    EXPECT_EQ(OverridableValue(static_cast<TSLaneGroup&>(Group("NB", LN_LEFT_TURN)).FPercShared),
              30);
}

TEST_F(Exchange, ControllersKeepTheirTypeWhenTheirOwnDataComeBack) {
    TSTimePlan& plan = *AsSignal(net.NetNode(5))->SPlan();
    for (const auto type :
         {PRETIMED_CONTROLLER_TYPE, ACTUATED_CONTROLLER_TYPE, SEMI_CONTROLLER_TYPE,
          ACT_COORDINATED_CONTROLLER_TYPE, NTCIP_CONTROLLER_TYPE}) {
        plan.SetTimePlanData(type, itControlTypeSoft); // recalls stay as they are
        net.dataTiming = "am";
        all.WriteTimings(folder / "timing.csv");
        all.ReadTimings(folder / "timing.csv");
        EXPECT_EQ(plan.mTimePlanControlType, type);
        ASSERT_TRUE(TCombinedFile(net).writeFile(folder / "town.csv"));
        ASSERT_TRUE(TCombinedFile(net).ReadFile(folder / "town.csv", true));
        EXPECT_EQ(net.NetNode(5)->Plan()->mTimePlanControlType, type);
    }
}

TEST_F(Exchange, AFreeSignalBringsItsRecallsWhateverControlItReplaces) {
    using Recalls = std::array<int, 4>; // of phases 2, 4, 6 and 8
    constexpr std::array kPhases{2, 4, 6, 8};
    TSTimePlan& plan = *AsSignal(net.NetNode(5))->SPlan();
    net.dataTiming = "am";
    for (const Recalls& recalls : {Recalls{NO_RECALL, NO_RECALL, NO_RECALL, NO_RECALL},
                                   {MIN_RECALL, NO_RECALL, NO_RECALL, MAX_RECALL}})
        for (const auto former : {PRETIMED_CONTROLLER_TYPE, ACT_COORDINATED_CONTROLLER_TYPE})
            for (const bool timingsFirst : {false, true}) {
                SCOPED_TRACE(testing::Message() << recalls[3] << former << timingsFirst);
                plan.SetTimePlanData(SEMI_CONTROLLER_TYPE, itControlType);
                for (int i = 0; i < 4; ++i)
                    plan.GetPhaseObject(kPhases.at(i))->mPhaseRecall =
                        static_cast<SIM_RecallTypeEnum>(recalls.at(i));
                all.WritePhasings(folder / "phasing.csv");
                all.WriteTimings(folder / "timing.csv");
                plan.SetTimePlanData(former, itControlType);
                if (timingsFirst) all.ReadTimings(folder / "timing.csv");
                all.ReadPhasings(folder / "phasing.csv");
                if (!timingsFirst) all.ReadTimings(folder / "timing.csv");
                Recalls read{};
                for (int i = 0; i < 4; ++i)
                    read.at(i) = plan.GetPhaseObject(kPhases.at(i))->mPhaseRecall;
                EXPECT_EQ(read, recalls);
                EXPECT_TRUE(plan.TimePlanControlTypeIsActuated());
            }
}

TEST_F(Exchange, LanesPhasingsAndTimingsComeBack) {
    const auto phase = [this] {
        return static_cast<TSPhase*>(net.NetNode(5)->Plan()->GetCPhaseObject(4));
    };
    net.dataTiming = "am";
    const int yellow = phase()->mPhaseYellowTime;
    EXPECT_THAT(all.WriteLanes(folder / "lanes.csv"), HasSubstr(" Lane Records Written."));
    EXPECT_EQ(all.WritePhasings(folder / "phasing.csv"),
              "Write Phasings, 24 Phasing Records Written.");
    EXPECT_EQ(all.WriteTimings(file), "Write Timings, 1 Intersections' Timings Written.");
    const std::string once = FileContent(folder / "lanes.csv");
    all.WriteLanes(folder / "lanes.csv");
    EXPECT_EQ(FileContent(folder / "lanes.csv"), once);

    Group("NB").SetData(3, IT_LANE_GROUP_LANES);
    phase()->SetPhaseData(yellow + 7, ityellowTime);
    EXPECT_THAT(all.ReadLanes(folder / "lanes.csv"),
                testing::MatchesRegex("Read Lanes, [0-9]+ Records Read."));
    EXPECT_EQ(all.ReadPhasings(folder / "phasing.csv"), "Read Phasings, 24 Records Read.");
    EXPECT_EQ(std::pair(+Group("NB").mLaneGroupLanesNumber, +phase()->mPhaseYellowTime),
              std::pair(2, yellow));

    net.NetNode(5)->SetNodeData(330, itOffset);
    EXPECT_EQ(all.ReadTimings(file), "Read Timings, 1 Intersections' Timings Read.");
    EXPECT_EQ(net.NetNode(5)->Plan()->GetTimePlanOffset(), 120);
    EXPECT_EQ(all.WriteTimings(folder / "missing/folder/timing.csv"),
              "Write Timings, No Intersections Written.");

    PutFile(file,
            "PLANID,INTID,CL,OFF,S2,S4,S6,S8\nam,5,90,31,50,40,50,40\nPm,5,90,32,50,40,50,40\n"
            "\nPLANID: night\nINTID,CL,OFF,S2,S4,S6,S8\n5,90,33,50,40,50,40\n");
    for (const auto& [plan, offset] : {std::pair{"AM", 310}, {"PM", 320}, {"NIGHT", 330}}) {
        net.dataTiming = plan;
        all.ReadTimings(file);
        EXPECT_EQ(net.NetNode(5)->Plan()->GetTimePlanOffset(), offset);
    }
    PutFile(file, "PLANID,INTID,CL\nAM,5,90\n,,\nEvening\nNIGHT,5,80\n");
    all.ReadTimings(file);
    EXPECT_THAT(host.log,
                ElementsAre(HasSubstr("missing"),
                            "Data: Line 3 is blank, which ends the table: records below "
                            "it are read only if the names of the columns stand there again."));
    all.WriteTimings(file);
    net.dataTiming = "PM";
    all.WriteTimings(file);
    EXPECT_THAT(FileContent(file), testing::AllOf(HasSubstr("\nPM,5,"), Not(HasSubstr("Pm,5"))));

    net.dataTiming = "SATURDAY NOON";
    EXPECT_EQ(all.WriteTimings(folder / "timing.dat"), "")
        << "its column holds SATURDAY NIGHT, too";
    EXPECT_EQ(all.WriteTimings(folder / "timing.csv"),
              "Write Timings, 1 Intersections' Timings Written.");
}

// What has just been read, fitted to the signal where it had to be, is no other timing.
TEST_F(Exchange, OnlyOtherTimingsCountAsReplaced) {
    TSTimePlan& plan = *AsSignal(net.NetNode(5))->SPlan();
    const std::string names = "PLANID,INTID,S2,S4,S6,S8,CL,OFF,REF,CLR\n";
    net.dataTiming = "AM";
    for (const std::string& content :
         {names + "AM,5,45,35,45,35,80,12,26,\nPM,5,20,20,20,20,40,0,26,\n",
          names + "AM,5,45.04,35,45,35,90,95,26-,9\n", // 80 s in all, and an offset beyond them
          names + "AM,5,45,0,45,3,80,12,48,\n",        // no green for phases 4 and 8
          names + "am,5,45,35,45,35,0,,,\n",
          std::string("PlanID: AM\nIntID: 5\nS2,S6,OFF\n45,45,12\n"),
          std::string("PLANID,INTID,CL\nAM,5,90\n")}) {
        PutFile(file, content);
        plan.SetTimePlanData(PRETIMED_CONTROLLER_TYPE, itControlTypeSoft);
        for (const int phase : {2, 4, 6, 8})
            plan.GetPhaseObject(phase)->SetPhaseData(450, itmaxSplit);
        all.ReadTimings(file);
        EXPECT_EQ(all.CountReplacedTimings(file), 0) << content;
        plan.SetTimePlanData(1000, itCycle);
        EXPECT_EQ(all.CountReplacedTimings(file), 1) << content;
        all.WriteTimings(file);
        EXPECT_EQ(all.CountReplacedTimings(file), 0) << FileContent(file);
    }
    plan.SetTimePlanData(330, itOffset);
    EXPECT_EQ(all.CountReplacedTimings(file), 1);
    PutFile(file, names + "AM,5,45,,45,,45,33,26,\n"); // which had two phases
    EXPECT_EQ(all.CountReplacedTimings(file), 1);
    net.dataTiming = "NIGHT";
    EXPECT_EQ(all.CountReplacedTimings(file), 0);
}

TEST_F(Exchange, LanesAndPhasingsJoinTablesOfOthers) {
    // a title that seems to name a node: one that is missing, the end of a street, one without
    // phases
    for (const char* title : {"Project Reference # 2016-12", "IntID: 1", "IntID: 6"}) {
        PutFile(file, title + std::string("\nRECORDNAME,INTID,NBT,D2\nLanes,5,1,\n"));
        EXPECT_THAT(all.WriteLanes(file), HasSubstr(" Lane Records Written."));
        EXPECT_THAT(all.WritePhasings(file), HasSubstr("24 Phasing Records Written."));
    }
    // and the network's own file stays one, whatever its nodes are called
    for (const char* description : {"", "Reference # 2016-12", "IntID: 6"}) {
        net.NetNode(5)->description = description;
        ASSERT_TRUE(TCombinedFile(net).writeFile(file));
        const std::string own = FileContent(file);
        EXPECT_THAT(all.ReadLanes(file), Not(HasSubstr("No Records"))) << description;
        EXPECT_EQ(all.ReadPhasings(file), "Read Phasings, 24 Records Read.") << description;
        all.WriteLanes(file);
        all.WritePhasings(file);
        DataFileEditor other;
        ASSERT_TRUE(TCombinedFile(other.net).ReadFile(file, false));
        ASSERT_TRUE(TCombinedFile(other.net).writeFile(file));
        EXPECT_EQ(FileContent(file), own);
    }
}

TEST_F(Exchange, PhasingsBringTheirGreensWhateverTheOffsetRefersTo) {
    TSTimePlan& plan = *static_cast<TSSignal*>(net.NetNode(5))->SPlan();
    const auto greens = [&] {
        std::vector<int> starts;
        for (const int id : {2, 4, 6, 8}) starts.push_back(plan.GetPhaseObject(id)->mPhaseOffset);
        return starts;
    };
    for (const eRefPos point : {refGreen, refYellow, refRed, refFirstGreen, ref170}) {
        plan.SetTimePlanData(point, itRefPos);
        plan.SetTimePlanData(420, itOffset);
        const std::vector<int> written = greens();
        all.WritePhasings(file);
        std::string text = FileContent(file);
        for (const auto& [id, green] : {std::pair{2, 310}, {6, 310}, {4, 200}, {8, 200}})
            plan.GetPhaseObject(id)->SetPhaseData(green, itmaxGreen);
        plan.SetTimePlanData(170, itOffset);
        all.ReadPhasings(file);
        EXPECT_EQ(greens(), written) << point;

        plan.SetTimePlanData(170, itOffset);
        text.replace(text.find("\nStart,"), 6, "\nOther");
        PutFile(file, text);
        all.ReadPhasings(file);
        EXPECT_EQ(plan.GetTimePlanOffset(), 170) << point;
    }
}

// ---- layout ----

std::string Streets(const TCNetwork& net) {
    std::string text;
    for (TCNode* node : net.Nodes()) {
        text += std::to_string(node->mNodeId) + " kind " + std::to_string(node->objectType()) +
                " at " + std::to_string(node->mCNodePoint.x) + "," +
                std::to_string(node->mCNodePoint.y);
        for (int d = 1; d <= 9; ++d)
            if (node->GetApproach(d))
                text += " " + std::to_string(d) + ">" + std::to_string(node->GetAdjacentNodeId(d)) +
                        "/" + std::to_string(node->GetReverseApproachId(d)) +
                        node->GetApproachName(d);
        text += "\n";
    }
    return text;
}

TEST_F(Exchange, ALayoutBuildsTheSameStreetsAnew) {
    EXPECT_EQ(all.WriteLayout(file), "Write Layout, 7 Layout Records Written.");
    all.WriteLayout(file);
    EXPECT_THAT(
        FileContent(file),
        testing::StartsWith(
            "Layout Data\r\nINTID,INTNAME,TYPE,X,Y,Z,NID,SID,EID,WID,NNAME,SNAME,ENAME,WNAME\r\n"));
    DataFileEditor empty;
    EXPECT_EQ(DataExchange(empty.net, 0, "%any%").ReadLayout(file), "Read Layout, 7 Records Read.");
    EXPECT_EQ(Streets(empty.net), Streets(net));

    const std::string before = Streets(net);
    all.WriteLayout(folder / "layout.dat"); // fixed columns, without names
    EXPECT_EQ(all.ReadLayout(folder / "layout.dat"), "Read Layout, 7 Records Read.");
    EXPECT_EQ(Streets(net), before);
}

TEST_F(Exchange, CoordinatesInDegreesAreRefused) {
    const PointInfo before = net.NetNode(5)->mCNodePoint;
    PutFile(file, "Layout Data\nINTID,X,Y\n5,-71.0589,42.3601\n6,-71.0423,42.3655\n");
    EXPECT_EQ(all.ReadLayout(file), "Read Layout, No Records Read.");
    EXPECT_THAT(host.log, Contains(HasSubstr("degrees")));
    EXPECT_EQ(net.NetNode(5)->mCNodePoint, before);
}

TEST_F(Exchange, ALayoutChangesOnlyWhatItNames) {
    const std::string before = Streets(net);
    // 8 takes the place of 1; 6 becomes a roundabout with a new leg; 99 does not exist
    PutFile(file, "INTID,TYPE,X,Y,NID,SID\n5,,0,0,2,8\n8,1,30,-700,99,\n6 Main & Oak,4,950,0,9,7\n"
                  "9,1,950,600,,\n5 signals planned for 2028,,,,,\n");
    all.ReadLayout(file);
    EXPECT_EQ(net.NetNode(1), nullptr);
    EXPECT_EQ(net.NetNode(5)->GetAdjacentNodeId(2), 8);
    EXPECT_EQ(Group("NB").mLaneGroupVolume, 410);
    EXPECT_EQ(net.NetNode(6)->NumberOfNotNilApproaches(), 4);
    EXPECT_EQ(net.GetNodeControlType(6), CIRCLE_CONTROLLER_TYPE);
    host.log.clear();
    net.CheckLinks(false);
    EXPECT_THAT(host.log, testing::IsEmpty());
    net.undoMang.PerformUndo();
    EXPECT_EQ(Streets(net), before);

    PutFile(file, "INTID,TYPE\n5,1\n");
    all.ReadLayout(file);
    PutFile(file, "INTID,X,Y\n5,250000,0\n");
    EXPECT_EQ(all.ReadLayout(file), "Read Layout, No Records Read.");
    EXPECT_THAT(host.log, Contains("Read Layout: Difference in coordinates exceeds 200,000 ft"));
    EXPECT_EQ(Streets(net), before);
}

TEST_F(Exchange, NoLayoutLeavesALinkWithOneEnd) {
    std::mt19937 dice(3);
    const std::string before = Streets(net);
    for (int round = 0; round < 25; ++round) {
        std::string content = "INTID,TYPE,X,Y,NID,SID,EID,WID,NEID,NWID,SEID,SWID\n";
        for (int line = 0; line < 1 + round % 9; ++line) {
            content += std::to_string(1 + dice() % 12) + "," + std::to_string(dice() % 5);
            for (int i = 0; i < 2; ++i) content += "," + std::to_string(dice() % 6 * 400);
            for (int i = 0; i < 8; ++i)
                content += "," + (dice() % 3 > round % 3u ? "" : std::to_string(dice() % 13));
            content += "\n";
        }
        PutFile(file, content);
        host.log.clear();
        all.ReadLayout(file);
        net.CheckLinks(false);
        ASSERT_THAT(host.log, testing::Not(Contains(testing::StartsWith("Check")))) << content;
        net.undoMang.PerformUndo();
        ASSERT_EQ(Streets(net), before) << content;
    }
}

} // namespace
