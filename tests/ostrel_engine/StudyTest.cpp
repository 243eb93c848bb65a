#include "CountedIntersection.h"
#include "GzFile.h"
#include "PonBufferedFile.h"
#include "ScriptedPrompts.h"
#include "StudyCombinedFile.h"
#include "StudyXml.h"
#include "TemporaryFolder.h"
#include "TextFields.h"
#include "TextsInQuotes.h"
#include "UndoManager.h"
#include <gmock/gmock.h>

using namespace ostrel;
using namespace testing;

TEST(Fields, AreSplitAsTheOptionsSay) {
    EXPECT_THAT(SplitFields(",a,,b,", ","), ElementsAre("a", "b"));
    EXPECT_THAT(SplitFields(" a\\,b ,, c,", ",", kCsvFields), ElementsAre("a,b", "", "c", ""));
    EXPECT_THAT(SplitFields("\"x,y\",z,more", ",", {.maximum = 2, .quotes = true}),
                ElementsAre("x,y", "z"));
    EXPECT_EQ(ToInteger(" +12.9e3"), 12);
    EXPECT_EQ(ToInteger("99999999999"), INT32_MAX);
    EXPECT_EQ(ToReal("nan"), 0);
}

TEST(Properties, TimesAreShownAndRead) {
    const auto age = [](int64_t seconds) {
        return DateTimeProperty(std::time(nullptr) - seconds).ToRelativeString();
    };
    EXPECT_EQ(age(90 * 60), "1 hour ago");
    EXPECT_EQ(age(10 * kDay + 23 * kHour), "1 week ago");
    EXPECT_EQ(age(11 * kDay), "2 weeks ago");
    EXPECT_EQ(age(-500), "just now");
    DateTimeProperty time;
    time.FromDisplayString("07/04/2010 1:30:00 PM");
    EXPECT_EQ(time.ToDisplayString(2), "07/04/2010 13:30:00");
    EXPECT_THROW(time.FromDisplayString("1:30:00"), std::invalid_argument);
}

TEST(Hours, EachStraddlingRecordIsTruncatedAndMidnightWraps) {
    Approach approach;
    CountQuarters(approach.vehicleVolumes, 7 * kHour, {100, 100, 100, 100, 100});
    EXPECT_EQ(approach.GetVolumeInHour(7 * kHour + 300), 66 + 300 + 33);
    CountQuarters(approach.vehicleVolumes, kDay - 2700, {1, 2, 4}, kRight);
    CountQuarters(approach.vehicleVolumes, 0, {8, 0, 32}, kLeft);
    EXPECT_EQ(approach.GetVolumeInHour(kDay - 1800), 2 + 4 + 8);
    EXPECT_EQ(approach.GetVolumeInHour(kDay - kHour), 7);
    approach.includedMovements.Set(kLeft | kThrough);
    EXPECT_EQ(approach.GetVolumeInHour(kDay - 1800), 8);
    EXPECT_THAT(approach.GetVehicleVolumeTimes(),
                AllOf(Contains(0), Not(Contains(900)), Contains(1800)));

    approach.gaps1.Add(std::make_shared<Gap>(kDay - 900, kDay, 3), false);
    approach.gaps1.Add(std::make_shared<Gap>(0, 900, 4), false);
    EXPECT_EQ(approach.GetGapCountInHour(kDay - 1800, false), 7);
    EXPECT_EQ(approach.GetGapCountInHour(kHour, false), -1);
}

TEST(Undo, WhatWasRemovedComesBackToItsPlace) {
    Study study;
    for (const int32_t id : {4, 7, 2, 9}) study.intersections.Add(MakeCrossroads(id), false);
    {
        const UndoGroup both;
        study.intersections.Remove(*study.FindIntersection(7), false);
        study.intersections.Remove(*study.FindIntersection(4), false);
    }
    GetUndoManager().Undo();
    std::vector<int32_t> ids;
    for (const Intersection& each : study.intersections) ids.push_back(each.id.value);
    EXPECT_THAT(ids, ElementsAre(4, 7, 2, 9));
}

TEST(Undo, ANestedGroupIsOneStepWithOneEventAndDerivedValuesFollow) {
    Study study;
    Intersection& site = study.intersections.Add(MakeCrossroads(), false);
    Approach &east = *site.FindApproach(kEastbound), &west = *site.FindApproach(kWestbound);
    {
        const UndoGroup outer;
        east.leftLanes.Set(2);
        {
            const UndoGroup inner;
            west.rightLanes.Set(3);
        }
        CountHours(west.vehicleVolumes, 7, 2, 100);
        site.approaches.Remove(*site.FindApproach(kSouthbound), true);
    }
    EXPECT_EQ(west.totalLanes.value, 4);
    int events = 0;
    const Subscription listening = study.Subscribe([&] { ++events; });
    GetUndoManager().Undo();
    EXPECT_EQ(events, 1);
    EXPECT_EQ(east.totalLanes.value + west.totalLanes.value, 2);
    EXPECT_EQ(west.vehicleVolumes.GetCount(), 0);
    EXPECT_EQ(site.approaches.GetAt(3)->direction.value, kSouthbound);
    GetUndoManager().Undo(); // the intersection was put together outside the study
    EXPECT_EQ(study.intersections.GetCount(), 0);
    EXPECT_FALSE(GetUndoManager().CanUndo());
}

TEST(StudyFile, EveryTextAndCountComesBackWhole) {
    const TemporaryFolder folder;
    Study study;
    Intersection& site =
        study.intersections.Add(MakeCrossroads(12, " Caf\xe9 <b> & \x93Rue\x94 "), false);
    site.notes.value = "\tfirst\r\n\n  second ]]> &amp; " + std::string(3000, ' ') + "\x01";
    for (int code = 1; code < 256; ++code) study.reportFooter.value += static_cast<char>(code);
    site.siteInfo.pedSpeed.Set(3.456);
    CountQuarters(site.FindApproach(kNorthbound)->pedVolumes, kDay - 900, {17});
    ASSERT_EQ(SaveStudy(study, folder / "a.swn"), "");

    EXPECT_THAT(GzFile::Read(folder / "a.swn"),
                StartsWith("<object class=\"Study\" unique=\"studyID\">\r\n\t<property "
                           "name=\"name\"></property>\r\n"));
    const auto read = LoadStudy(folder / "a.swn");
    const Intersection& again = *read->intersections.GetAt(0);
    EXPECT_EQ(again.GetName(), site.GetName());
    EXPECT_EQ(again.notes.value, site.notes.value);
    EXPECT_EQ(read->reportFooter.value, study.reportFooter.value);
    EXPECT_EQ(again.siteInfo.pedSpeed.value, 3.46);
    EXPECT_EQ(again.FindApproach(kNorthbound)->FindPedVolume(kDay - 900, kDay)->volume.value, 17);
    EXPECT_EQ(again.FindApproach(kEastbound)->totalLanes.value, 1);

    const std::string packed = FileContent(folder / "a.swn");
    PutFile(folder / "cut.swn", packed.substr(0, packed.size() - 6));
    EXPECT_THROW(LoadStudy(folder / "cut.swn"), EInOutError);
    PutFile(folder / "plain.swn", "<object class=\"Study\" unique=\"studyID\"><property "
                                  "name=\"reportHeader\">\xe9</property></object>");
    EXPECT_EQ(LoadStudy(folder / "plain.swn")->reportHeader.value, "\xe9");
}

TEST(StudyFile, DamageIsNamed) {
    const TemporaryFolder folder;
    const auto inStudy = [](const std::string& members) {
        return "<object class=\"Study\" unique=\"studyID\">" + members + "</object>";
    };
    std::string nested;
    for (int level = 0; level < 200000; ++level) nested += "<a>";
    const std::pair<std::string, const char*> cases[] = {
        {"", "Parse Error"},
        {nested, "Parse Error"},
        {"<!DOCTYPE object [<!ENTITY e SYSTEM \"file:///etc/hostname\">]>" +
             inStudy("<property name=\"name\">&e;</property>"),
         "Parse Error"},
        {"<object class=\"Foo\" unique=\"x\"/>", "Foo not in factory create list"},
        {"<object class=\"Gap\" unique=\"x\"/>", "holds no study"},
        {"<object class=\"Study\"/>", "Missing attribute: \"unique\""},
        {"<object class=\"Study\" unique=\"\"/>", "No value for attribute: \"unique\""},
        {inStudy("<row/>"), "Bad child"},
        {inStudy("words"), "Non-element node"},
        {inStudy("<collection name=\"date\"/>"), "no member \"date\""},
        {inStudy("<collection name=\"intersections\"><object class=\"Gap\" "
                 "unique=\"gapID\"/></collection>"),
         "Gap does not belong"}};
    for (const auto& [text, message] : cases) {
        PutFile(folder / "a.swn", text);
        EXPECT_THAT([&] { LoadStudy(folder / "a.swn"); },
                    ThrowsMessage<XMLPersistLoadError>(HasSubstr(message)))
            << text.substr(0, 200);
    }
}

namespace {

int Read(Study& study, const std::string& file) {
    const TemporaryFolder folder;
    PutFile(folder / "a.csv", file);
    DBufferedFile archive;
    archive.OpenRead(folder / "a.csv");
    return StudyCombinedFile(archive, &study).Read();
}

int Import(Study& study, const std::string& network) {
    return Read(study, "[Network]\nNetwork Settings\nRECORDNAME,DATA\n" + network + R"(

[Nodes]
Node Data
INTID,TYPE,X,Y,Z
7,0,10,20,3
12,3,0,0,0
90,2,0,0,0
91,2,0,0,0
92,2,0,0,0
[Links]
Link Data
RECORDNAME,INTID,NB,SB,EB
Up ID,12,90,91,92
Name,12,Oak Road,Oak Road,Elm\, East
Distance,12,*300,50,
Speed,12,50,,
Up ID,90,,12,7
Distance,90,,300,420
Up ID,91,12,,92
Distance,91,50,,10
Up ID,92,12,91,
Distance,92,60,10,

[Lanes]
Lane Group Data
RECORDNAME,INTID,NBU,NBL2,NBL,NBT,EBR,PED
Lanes,12,5,1,0,2,1,
Volume,12,,60,41,400,,)");
}

} // namespace

TEST(CombinedFile, ASecondHourJoinsTheFirstAndIsOneStepToUndo) {
    ScriptedPrompts prompts{{mrYes}, {mrNo}};
    Study study;
    ASSERT_EQ(Import(study, "ScenarioTime,07:30"), 2);
    const Intersection& site = *study.FindIntersection(12);
    const Approach& north = *site.FindApproach(kNorthbound);
    EXPECT_EQ(site.GetName(), "Oak Road & Elm, East");
    EXPECT_EQ(north.adjIntDist.value, 720);
    EXPECT_EQ(site.FindApproach(kSouthbound)->adjIntDist.value, 0); // a crescent that leads back
    EXPECT_EQ(north.totalLanes.value, 3);
    EXPECT_EQ(north.GetVolumeInHour(7 * kHour + 1800), 501);
    EXPECT_TRUE(north.adjCoordSignal.IsSet()); // 720 ft from 7
    EXPECT_FALSE(site.FindApproach(kSouthbound)->adjCoordSignal.IsSet());
    site.FindApproach(kNorthbound)->adjCoordSignal.SetQuietly(0);
    site.FindApproach(kSouthbound)->include.SetQuietly(0);
    {
        const UndoGroup import;
        EXPECT_EQ(Import(study, "Metric,1\nScenarioTime,11:30 pm"), 0);
    }
    EXPECT_THAT(prompts.asked, ElementsAre(AllOf(HasSubstr("already: 7, 12."),
                                                 HasSubstr("volumes from 23:30 on"))));
    EXPECT_FALSE(north.adjCoordSignal.IsSet() || site.FindApproach(kSouthbound)->include.IsSet());
    EXPECT_EQ(north.GetVolumeInHour(23 * kHour + 1800), 501);
    EXPECT_EQ(north.speedLimit.value, 31);
    EXPECT_EQ(north.adjIntDist.value, 2362);
    GetUndoManager().Undo();
    EXPECT_EQ(north.vehicleVolumes.GetCount(), 8);
    EXPECT_EQ(north.speedLimit.value, 50);
    Import(study, "Metric,1\nScenarioTime,07:30"); // his answer is "No"
    EXPECT_EQ(north.speedLimit.value, 50);
    site.FindApproach(kSouthbound)->include.SetQuietly(1);

    site.FindApproach(kSouthbound)->nameProperty.SetQuietly("\"Old\" Oak \"Road\"");
    site.FindApproach(kEastbound)->nameProperty.SetQuietly("Elm, East;");
    const TemporaryFolder folder;
    DBufferedFile archive;
    archive.OpenWrite(folder / "out.csv");
    EXPECT_EQ(StudyCombinedFile(archive, &study).Write(7 * kHour + 1800, 8 * kHour), 2);
    archive.Close();
    EXPECT_THAT(
        FileContent(folder / "out.csv"),
        AllOf(
            HasSubstr("\r\n7,0,10,20,3\r\n"),
            HasSubstr("\r\nName,12,Oak Road,\"\"\"Old\"\" Oak \"\"Road\"\"\",Elm. East;,,,,,\r\n"),
            HasSubstr("\r\nDistance,12,720.00,0.00,"), HasSubstr("\r\nVolume,12,102,400,0,,,,")));

    Study again;
    archive.OpenRead(folder / "out.csv");
    EXPECT_EQ(StudyCombinedFile(archive, &again).Read(), 2);
    const Intersection& copy = *again.FindIntersection(12);
    EXPECT_EQ(copy.GetIncludedApproachCount(), site.GetIncludedApproachCount());
    EXPECT_EQ(copy.FindApproach(kNorthbound)->adjIntDist.value, 720);
    EXPECT_EQ(copy.FindApproach(kSouthbound)->GetName(), "\"Old\" Oak \"Road\"");
    EXPECT_EQ(copy.FindApproach(kEastbound)->GetName(), "Elm. East;");
    EXPECT_EQ(copy.FindApproach(kNorthbound)->GetVolumeInHour(7 * kHour + 1800), 502);
}

// The southern street was closed, so nobody goes on there, nor comes from there.
TEST(CombinedFile, AClosedStreetsTurnsGoAndCountsStayWhereTheNetworkHasNone) {
    ScriptedPrompts prompts{{mrYes}, {mrOk}, {mrYes}, {mrOk}};
    Study study;
    const std::string head =
        "[Network]\nN\nRECORDNAME,DATA\nScenarioTime,5:00 pm\n\n[Nodes]\nN\nINTID,TYPE\n12,0\n\n"
        "[Links]\nL\n\n[Lanes]\nL\nRECORDNAME,INTID,SBL,SBT,SBR,NBT,EBT,EBR\n";
    Read(study, head + "Shared,12,,1,,,2,\nLanes,12,0,1,1,1,2,0\nVolume,12,31,402,17,365,810,66\n");
    const Intersection& site = *study.FindIntersection(12);
    const Approach &north = *site.FindApproach(kNorthbound),
                   &south = *site.FindApproach(kSouthbound), &east = *site.FindApproach(kEastbound);
    EXPECT_EQ(south.thruShare.value, 1);
    Read(study, head + "Lanes,12,1,,1,,2,\nVolume,12,31,,17,,810,\n");
    EXPECT_EQ(prompts.asked.back(), "Intersection ID 12 keeps approaches that the file lacks: NB");
    EXPECT_EQ(south.totalLanes.value, 2);
    EXPECT_EQ(south.thruShare.value + east.thruShare.value, 0);
    EXPECT_EQ(south.GetVolumeInHour(17 * kHour), 31 + 17);
    EXPECT_EQ(east.GetVolumeInHour(17 * kHour), 810);
    EXPECT_EQ(north.GetVolumeInHour(17 * kHour), 365);

    Read(study, head + "Lanes,12,1,,1,,3,\nVolume,12,0,,0,,0,\n");
    EXPECT_EQ(east.totalLanes.value, 3);
    EXPECT_EQ(east.GetVolumeInHour(17 * kHour), 810);
}

TEST(CombinedFile, IsReadAsSpreadsheetsSaveIt) {
    const TemporaryFolder folder;
    const std::string file =
        "[Network];;;\nNetwork Settings;;;\nRECORDNAME;DATA;;\n"
        "ScenarioTime;7:30;;\nMetric;1;;\n;;;\n[Nodes];;;\nNode Data;;;\n"
        "INTID;TYPE;X;Y\n12;3;0,5;0\n;;;\n[Links];;;\nLink Data;;;\n"
        "RECORDNAME;INTID;NB;\nName;12;Caf\xC3\xA9 Road;\nDistance;12;*30,48;\n;;;\n"
        "[Lanes];;;\nLane Group Data;;;\nRECORDNAME;INTID;NBT;\nVolume;12;1.250;\n";
    for (const std::string& saved : {"\xEF\xBB\xBF" + file, WithTextsInQuotes(file, ';')}) {
        PutFile(folder / "a.csv", saved);
        DBufferedFile archive;
        archive.OpenRead(folder / "a.csv");
        Study study;
        ASSERT_EQ(StudyCombinedFile(archive, &study).Read(), 1);
        const Approach& north = *study.FindIntersection(12)->FindApproach(kNorthbound);
        EXPECT_EQ(north.GetName(), "Caf\xE9 Road");
        EXPECT_EQ(north.adjIntDist.value, 100);
        EXPECT_EQ(north.GetVolumeInHour(7 * kHour + 1800), 1250);
    }
}

TEST(CombinedFile, AnHourWithoutATimeOfDayNeverStandsBesideCounts) {
    ScriptedPrompts prompts{{mrYes}, {mrYes}, {mrOk}};
    Study study;
    Import(study, "");
    const Intersection& site = *study.FindIntersection(12);
    const Approach& north = *site.FindApproach(kNorthbound);
    EXPECT_EQ(north.GetVolumeInHour(0), 501);
    Import(study, "ScenarioTime,5:10 pm"); // the same traffic, and now its hour is known
    EXPECT_EQ(north.GetVehicleVolumeTimes().front(), 17 * kHour);
    EXPECT_EQ(north.vehicleVolumes.GetCount(), 8);
    Import(study, "ScenarioTime,PM Peak");
    EXPECT_EQ(north.vehicleVolumes.GetCount(), 8);
    EXPECT_THAT(prompts.asked.back(), HasSubstr("Intersection ID 12 has counts"));
}
