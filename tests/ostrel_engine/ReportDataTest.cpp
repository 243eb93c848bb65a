#include "CountedIntersection.h"
#include "Folders.h"
#include "Report.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <gmock/gmock.h>

using namespace ostrel;
using namespace testing;

namespace {

// Intersection 4 has an hour of counts on a T; intersection 9 has nothing.
class ReportData : public Test {
protected:
    ReportData() {
        std::filesystem::create_directories(ProgramFolder() / "Reports");
        Intersection& site = study.intersections.Add(MakeCrossroads(4, "Oak\t&\nElm"), false);
        Approach &east = *site.FindApproach(kEastbound), &north = *site.FindApproach(kNorthbound);
        site.FindApproach(kSouthbound)->include.Set(0);
        site.FindApproach(kWestbound)->includedMovements.Set(kThrough);
        east.includedMovements.Set(kLeft | kThrough);
        east.adjCoordSignal.Set(1);
        east.adjIntDist.Set(412.6);
        east.tYearlyGrowthPct.Set(1.5);
        east.pct85Speed.Set(31);
        north.speedLimit.Set(25);
        north.crossingRailMovements.Set(kThrough);
        CountQuarters(east.vehicleVolumes, 7 * kHour, {700, 500});
        CountQuarters(east.pedVolumes, 7 * kHour, {140});
        CountQuarters(north.vehicleVolumes, 7 * kHour, {130}, kRight);
        CountQuarters(north.pedVolumes, 7 * kHour, {12});
        CountQuarters(north.bicycleVolumes, 7 * kHour, {51});
        CountQuarters(north.trainVolumes, 7 * kHour, {4});
        north.delays.Add(std::make_shared<Delay>(7 * kHour, 7 * kHour + 900, 2), false);
        north.gaps1.Add(std::make_shared<Gap>(7 * kHour, 7 * kHour + 900, 6), false);
        auto empty = std::make_shared<Intersection>();
        empty->id.value = 9;
        both = {&site, &study.intersections.Add(empty, false)};
    }
    ~ReportData() override { SetWarrantRuleSetMode(0); }

    void Write(int32_t mode, const char* stem) {
        SetWarrantRuleSetMode(study.MUTCDMode.value = mode);
        ASSERT_TRUE(MakeReport(stem)->WriteData(&study, both)) << stem;
    }
    // The rows below the titles, with "|" for a tab and ";" for a line end.
    static std::string Rows(const std::string& file) {
        QString text = QString::fromStdString(FileContent(GetReportsFolder() + file + ".txt"));
        return text.section("\r\n", 1)
            .replace("\r\n", ";")
            .replace('\t', '|')
            .remove(QString::fromStdString(GetReportsFolder()))
            .toStdString();
    }

    Study study;
    std::vector<Intersection*> both;
};

} // namespace

TEST_F(ReportData, EveryFileHoldsItsRowsToTheByte) {
    Write(kFederal2003, "Warrant4");
    for (const char* stem :
         {"Matrix",         "Summary",  "RawVolumes4", "WeekendVolumes4", "PedVolumes",
          "BicycleVolumes", "Delays",   "Gaps",        "SiteInfo",        "Warrant1",
          "Warrant2",       "Warrant3", "Warrant4",    "Warrant5",        "Warrant6",
          "Warrant7",       "Warrant8", "Warrant9",    "AWSCWarrant",     "BicycleWarrant"})
        Write(kCalifornia2012, stem);
    const std::string oak = "4|4: Oak & Elm|", streets = "No|Oak|EB/WB|1|30|Elm|NB|1|25|31.00|",
                      none = "9|9: |No|-||1|0|-||1|0|0.00|";
    const std::string four = oak + "Oak|EB/WB|NB|EB|WB|NB|-|", noFour = "9|9: |-|||-|-|-|-|";
    const std::pair<const char*, std::string> files[] = {
        {"HeaderFooter", "||California 2012|Yes;"},
        {"Matrix", "4|Oak & Elm|Not Met|Not Met|Met|Not Met|Not Met|Not Met|Not Met|Met|Met;"
                   "9||N/A|N/A|N/A|N/A|N/A|N/A|N/A|N/A|N/A;"},
        {"RawVolumesHeaders", "4|NBL|NBT|NBR|EBL|EBT|WBT|;9|;"},
        {"RawVolumesVolumes", "4|07:00:00|0|0|130|0|700|0|;4|07:15:00|0|0|0|0|500|0|;9|;"},
        {"WeekendVolumesVolumes", "4|;9|;"},
        {"PedVolumesIntersections", oak + "0;9|9: |0;"},
        {"PedVolumesVolumes", "4|07:00:00|12|140|0|;9;"},
        {"BicycleVolumesIntersections", oak + ";9|9: |;"},
        {"DelaysAmounts", "4|07:00:00|2.00|||;9;"},
        {"GapsHeaders", "4|NB|EB|WB|;9|;"},
        {"GapsAmounts", "4|07:00:00|6||||||;9;"},
        {"SiteInfoIntersections",
         oak + "No|3.5|0|No|No|0|No|0.00|0.00;9|9: |No|3.5|0|No|No|0|No|0.00|0.00;"},
        {"Warrant1Intersections",
         oak + "Oak|EB/WB|500|400|750|600|31.00|NB|150|120|75|60|No|No|1 Hours "
               "met (8 required)|No|1 Hours met (8 required);"
               "9|9: |-||500|400|750|600|0.00||150|120|75|60|No|No|0 Hours met "
               "(8 required)|No|0 Hours met (8 required);"},
        {"Warrant1Volumes", "4|07:00:00|1200|130;4|07:15:00|500|0;9|||;"},
        {"Warrant2Intersections", oak + streets +
                                      "No|1 Hours met (4 required)|Warrant2Chart_4.bmp;" + none +
                                      "No|0 Hours met (4 required)|Warrant2Chart_9.bmp;"},
        {"Warrant2WarrantedVolumes", "4|07:00:00 - 08:00:00|1200|130;9|||||;"},
        {"Warrant3Intersections", oak + streets +
                                      "Yes|Yes|1 Hours met (1 required)|Met|Met|Met|No|0 Hours met "
                                      "(1 required)|Warrant3Chart_4.bmp;" +
                                      none +
                                      "No|No|0 Hours met (1 required)|Not Met|Not Met|Not Met|No|0 "
                                      "Hours met (1 required)|Warrant3Chart_9.bmp;"},
        {"Warrant3Volumes", "4|07:00:00|1200|130|Unwarranted;9|||||;"},
        {"Warrant4Intersections", oak + "Oak|EB/WB|NB|-|No|3.5|No|0|0;9|9: |-||-|-|No|3.5|No|0|0;"},
        {"Warrant4Volumes", "4|07:00:00|12|6|0|;9|||||;"},
        {"Warrant4_2009Intersections",
         oak + streets +
             "No|No|No|1 Hours met (4 "
             "required)|Warrant4_2009Chart_4.bmp|Warrant4_2009BSecondChart_4.bmp;" +
             none +
             "No|No|No|0 Hours met (4 "
             "required)|Warrant4_2009Chart_9.bmp|Warrant4_2009BSecondChart_9.bmp;"},
        {"Warrant4_2009PedPeak", "06:30:00|1200|140|4;"},
        {"Warrant5Intersections",
         oak +
             "Oak|EB/WB|EB|WB|0|0|0|No|Yes|No|413|0|No|No;9|9: |-||-|-|0|0|0|No|No|No|0|0|No|No;"},
        {"Warrant6Approaches",
         "4|Oak|EB|Yes|Yes|412.60;4|Oak|WB|Yes|No|0.00;4|Elm|NB|Yes|No|0.00;9|||||;"},
        {"Warrant7Intersections", four + "No|30|31.00|No|0|400|600|120|60|1|0|No;" + noFour +
                                      "No|0|0.00|No|0|400|600|120|60|0|0|No;"},
        {"Warrant7Volumes", "4|07:00:00|1200|130|12|0;4|07:15:00|500|0|0|0;9|||||;"},
        {"Warrant8Intersections",
         oak +
             "Oak|EB/"
             "WB|NB|1330|1330|0.00|No|No|Yes|0|0|0|0|0|0.00|0|0|0|0|0|Yes|No|Yes|NB||EB|WB|||||0."
             "00|0."
             "00|0.00||||0.00|1.50|||0.00" +
             std::string(13, '|') +
             ";9|9: |-|||0|0|0.00|No|No|No|0|0|0|0|0|0.00|0|0|0|0|0|No|No|No" +
             std::string(32, '|') + ";"},
        {"Warrant9Intersections",
         oak + streets +
             "Yes|The warrant is met at 7:00 with minor-street volume adjustment factor "
             "1.090|Warrant9Chart_4.bmp|NB|130|4|1.00|2.00|1.09|10.00|1.00|No;" +
             none + "No|No approach with a railroad grade crossing|Warrant9Chart_9.bmp|||||||||;"},
        {"Warrant9Volumes", "4|07:00:00|1200|141|Warranted;9|||||;"},
        {"AWSCWarrantIntersections",
         four + "No|30|31.00|100|0|Yes|No|No|0|Yes;" + noFour + "No|0|0.00|80|0|No|No|No|0|No;"},
        {"AWSCWarrantVolumes", "4|||||;9|||||;"},
        {"BicycleWarrantIntersections",
         four + "0|30|31.00|No|0|1|No;" + noFour + "0|0|0.00|No|0|0|No;"},
        {"BicycleWarrantVolumes", "4|07:00:00|1330|51|67830|1;4|07:15:00|500|0|0|0;9|||||;"}};
    for (const auto& [file, rows] : files) EXPECT_EQ(Rows(file), rows) << file;
    EXPECT_THAT(Rows("Warrant2HourlyVolumes"),
                AllOf(HasSubstr(";4|07:00:00 - 08:00:00|1200.000000|130.000000;"),
                      EndsWith(";9|23:00:00 - 00:00:00|0.000000|0.000000;")));
    EXPECT_THAT(
        Rows("SummaryIntersections"),
        AllOf(
            HasSubstr(";4: Oak & Elm|Oak|EB/WB|1|30|Elm|NB|1|25|31.00|Warrant 3, Peak  "
                      "Hour|Yes||Condition A Met?|Yes|1 "
                      "Hours met (1 required)|Condition B Met?|No|0 Hours met (1 required)|||;"),
            EndsWith(
                ";9: |-||1|-|-||1|-|0.00|BicycleWarrant|N/A|No major street is marked|||||||||;")));
}

// A template is plain text and says them once more.
TEST_F(ReportData, TemplatesPrintTheThresholdsOfTheCriteria) {
    const auto rules = MakeRuleSet(kCalifornia2012);
    const auto required = [](int32_t threshold) {
        return " (" + std::to_string(threshold) + " required)";
    };
    const int32_t crashHours = rules->warrant7->GetHoursRequired();
    const std::pair<const char*, std::string> texts[] = {
        {"Warrant5.rpt", "Students during the interval" + required(rules->warrant5->kStudents)},
        {"Warrant7.rpt", "Crashes within 12 months" + required(rules->warrant7->kCrashes)},
        {"Warrant7.rpt", "Hours of vehicle volume" + required(crashHours)},
        {"Warrant7.rpt", "hours of pedestrian volume" + required(crashHours)},
        {"Warrant8.rpt", "weekend hours with " + std::to_string(rules->warrant8->kEnteringVolume) +
                             " entering vehicles"},
        {"AWSCWarrant.rpt",
         "B: " + std::to_string(rules->awscWarrant->kCrashes) + " crashes or more"},
        {"AWSCWarrant.rpt", "Hours of volume" + required(rules->awscWarrant->GetHoursRequired())},
        {"BicycleWarrant.rpt", required(rules->bicycleWarrant->GetHoursRequired())}};
    for (const auto& [file, text] : texts)
        EXPECT_THAT(FileContent(SourceFolder() / "resources/ostrel10/Reports" / file),
                    HasSubstr(text))
            << file;
}

TEST_F(ReportData, PagesLearnWhoseHoursAreLeftTurns) {
    both.front()->includeLeftVolumeWarrant3.Set(1);
    Write(kFederal2009, "Warrant2");
    Write(kFederal2009, "Warrant3");
    EXPECT_EQ(Rows("Warrant2LeftVolumes") + Rows("Warrant3LeftVolumes"), "4;");

    // warrant 1's choice decides warrant 7, too: of 700 vehicles 35 turn left
    CountQuarters(both.front()->FindApproach(kEastbound)->vehicleVolumes, 7 * kHour, {35}, kLeft);
    both.front()->includeLeftVolumeWarrant1.Set(1);
    Write(kCalifornia2012, "Warrant7");
    EXPECT_EQ(Rows("Warrant7LeftVolumes"), "4;");
    EXPECT_EQ(Rows("Warrant7Volumes"), "4|07:00:00|1200|165|12|0;4|07:15:00|500|0|0|0;9|||||;");
}

TEST_F(ReportData, WhatWasNotWrittenIsNotASuccess) {
    SetWarrantRuleSetMode(kFederal2003);
    EXPECT_FALSE(MakeReport("Warrant9")->WriteData(&study, both));
    std::filesystem::remove(GetReportsFolder() + "Warrant1Volumes.txt");
    std::filesystem::create_directories(GetReportsFolder() + "Warrant1Volumes.txt/in the way");
    const auto report = MakeReport("Warrant1");
    EXPECT_FALSE(report->WriteData(&study, both));
    EXPECT_NE(report->error, "");
    std::filesystem::remove_all(GetReportsFolder() + "Warrant1Volumes.txt");
}
