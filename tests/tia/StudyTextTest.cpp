#include "LogLines.h"
#include "RegionalFormats.h"
#include "StudyFixture.h"
#include <random>

namespace {

struct StudyText : StudyFixture {
    StudyText() {
        Mall();
        dm.InsFutureScenario(2.25, 5, true);
        TDevelopment development = dm.dmTIADevelopment.Developments().front();
        development.ODate = EncodeDateTime({2027, 3, 4});
        dm.dmTIADevelopment.DoDevelopmentUpdate(development);
        Save();
    }
    // With the first such text after the mark replaced.
    void Read(const std::string& mark = "", const std::string& old = "",
              const std::string& replacement = "") {
        std::string text;
        for (const std::string& line : *net.mTIALines) text += line + '\n';
        text.replace(text.find(old, text.find(mark)), old.size(), replacement);
        net.WriteTIAVolumeStructure(study.ReadStudy(std::vector{text}));
    }
    int Count(const std::string& table) { return dm.Number("SELECT COUNT(*) FROM " + table); }
    LogLines log;
};

TEST_F(StudyText, ComesBackWholeAsPlainAscii) {
    TDevelopment development = dm.dmTIADevelopment.Developments().front();
    development.Name = "Café é & <Łódź> 🏬";
    development.Desc = "one\nEnd_TIA\n" + std::string(480, 'x');
    dm.dmTIADevelopment.DoDevelopmentUpdate(development);
    dm.DescribeSitePoint(SiteKind::Origin,
                         dm.SitePoints(SiteKind::Origin, development.ID).front().RecID, "");
    Save();
    for (const std::string& line : *net.mTIALines)
        ASSERT_TRUE(std::ranges::all_of(line, [](char c) { return c >= ' '; })) << line;

    Read();
    const TDevelopment read = dm.dmTIADevelopment.Developments().at(0);
    EXPECT_NE(read.ID, development.ID);
    EXPECT_EQ(std::tie(read.Name, read.Desc, read.ODate, read.ADate),
              std::tie(development.Name, development.Desc, development.ODate, development.ADate));
    EXPECT_EQ(study.GetGrowthRate(), 2.25);
    EXPECT_EQ(Volumes(), kMallVolumes);
    dm.CalcPassByVolume(read.ID); // routes, shares and trips still belong together
    Save();
    EXPECT_EQ(Volumes(), kMallVolumes);
    EXPECT_THAT(log.lines, IsEmpty());
}

TEST_F(StudyText, ARouteIsNamedByTheWayThatItGoesWhateverAnEarlierVersionWrote) {
    Read("<Route1>", "Origin 1 (Node 11) to Driveway 1 (Node 20)",
         "Driveway 1 (Node 20) to Origin 1 (Node 11)");
    const std::vector<RouteDetails> routes = dm.Routes(dm.dmTIADevelopment.Developments().at(0).ID);
    EXPECT_EQ(routes.at(0).Route, "Origin 1 (Node 11) to Driveway 1 (Node 20)");
    EXPECT_EQ(routes.at(1).Route, "Driveway 1 (Node 20) to Origin 1 (Node 11)");
}

TEST_F(StudyText, ADateOfAnEarlierVersionIsReadAsTheRegionWritesIt) {
    const RegionalFormats before = Regional();
    for (const auto& [format, written] : {std::pair("dd.MM.yyyy", "04.03.2027 15:30:00"),
                                          {"MM/dd/yyyy", "3/4/2027"},
                                          {"dd/MM/yyyy", "2027-03-04"}}) {
        SetRegional({.shortDate = format});
        Read("", "2027-03-04", written);
        EXPECT_EQ(dm.dmTIADevelopment.Developments().at(0).ODate, EncodeDateTime({2027, 3, 4}))
            << written;
    }
    SetRegional(before);
    Read("", "2027-03-04", "soon");
    EXPECT_EQ(dm.dmTIADevelopment.Developments().at(0).ODate, 0);
    EXPECT_THAT(log.lines, ElementsAre(HasSubstr("soon")));
}

TEST_F(StudyText, ADamagedRecordCostsItselfAndWhatHangsOnIt) {
    const struct {
        const char *record, *old, *damage, *warning;
        int origins, routes, stops;
    } cases[] = {{"<Origin1>", "<OriginVol>0</OriginVol>", "", "Origins", 1, 2, 12},
                 {"<Origin2>", ">13<", ">10000<", "Origins", 1, 2, 10},
                 {"<Origin2>", "(Node", "& <Node", "Origins", 1, 2, 10}, // no longer XML
                 {"<Route1>", "false", "maybe", "Routing", 2, 3, 17},
                 {"<RoutePath3>", "<RouteID>", "<RouteID>77", "Route Paths", 2, 4, 21},
                 {"<InitialVolume1>", "<ApprID>", "<ApprID>1", "Initial Volume", 2, 4, 22}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.damage);
        log.lines.clear();
        Read(c.record, c.old, c.damage);
        EXPECT_EQ(std::tuple(Count("TIAOrigin"), Count("TIARouting"), Count("TIARoutePaths")),
                  std::tuple(c.origins, c.routes, c.stops));
        EXPECT_EQ(study.GetFutureYears(), 5);
        EXPECT_EQ(Volumes(), kMallVolumes);
        ASSERT_FALSE(log.lines.empty());
        EXPECT_EQ(log.lines.front(),
                  std::string("Warning: Out-dated file used in file load - ") + c.warning);
        EXPECT_THAT(log.lines.back(), HasSubstr("Error: Database error importing file content."));
    }
}

TEST_F(StudyText, WhateverItsNumbersItCanBeReadAndWorkedOn) {
    const std::vector<std::string> sound = *net.mTIALines;
    const char* values[] = {"",     "0",         "-1",          "1",     "2",   "5", "20",
                            "9999", "200000000", "-2147483648", "1e308", "nan", "<"};
    std::mt19937 random(3);
    for (int round = 0; round < 15; ++round) {
        std::vector<std::string> lines = sound;
        for (int spoilt = 0; spoilt < 25; ++spoilt) {
            std::string& line = lines[random() % (spoilt % 2 ? lines.size() : 350)];
            const std::size_t start = line.find('>') + 1, end = line.find("</", start);
            if (end != std::string::npos)
                line.replace(start, end - start, values[random() % std::size(values)]);
        }
        study.ReadStudy(lines);
        for (const TDevelopment& development : dm.dmTIADevelopment.Developments()) {
            dm.CalcPassByVolume(development.ID);
            CalcMovementVolumes(dm, net);
            Trips(development.ID).DoCalcRoutes(silent);
            Trips(development.ID).DoCalcDistribution();
        }
        Save();
    }
}

} // namespace
