#include "../timing/engine/N1.h"
#include "AppendedRun.h"
#include "PonOptDM.h"
#include "PonTimingFileUnit.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

class OptimisationResults : public testing::Test {
protected:
    OptimisationResults() {
        opt.Run().RunDate = "D";
        opt.Run().RunTime = "T";
    }
    void Add(int cycle, int node, int volume, double delay, const std::string& zone) {
        TOptMOEData moe;
        moe.unVolume = volume;
        moe.delayPerc = delay;
        moe.Blockdelays = 900;
        moe.mMOEStops = 270;
        moe.fuel = 2.5;
        moe.CO = 3.5;
        moe.yellowCutoff = 7;
        moe.travelTime = 18000;
        moe.dist = 528000;
        TNonMOEData more;
        more.LGTotalVolume = volume;
        more.ZoneName = zone;
        more.ProtPhase = "2 6";
        more.TotalDelayVPS = 11.26;
        opt.MOENetInfo({cycle, node, 4, "LT"}, moe, more);
    }
    std::string Written(SummaryKind kind) {
        const auto file = folder / (std::to_string(++files) + ".csv");
        opt.FilePrefixID = kind;
        EXPECT_TRUE(opt.WriteSummary(file));
        return FileContent(file);
    }

    N1 n1;
    TdmMain main;
    TdmOpt opt{main, n1.net};
    TemporaryFolder folder;
    int files = 0;
};

TEST_F(OptimisationResults, SummariesAreSharesOfTheirOwnCycle) {
    Add(905, 7, 100, 5400, " A,B ");
    Add(600, 7, 300, 8100, "");
    Add(600, 8, 400, 2700, "");
    Add(700, 7, 0, 0, "");
    opt.RebuildMOE();

    const auto sums = opt.Database().Query("SELECT SUM(DelayPerVeh), SUM(StopsPerVeh), "
                                           "SUM(AverageSpd) FROM MOESummary GROUP BY Cycle");
    EXPECT_DOUBLE_EQ(sums[0].Real(0), 12600.0 / 700);
    EXPECT_DOUBLE_EQ(sums[0].Real(1), 540.0 / 700);
    EXPECT_DOUBLE_EQ(sums[0].Real(2), 20); // 200 miles in 10 hours
    EXPECT_EQ(sums[1].Real(0), 0);
    // The index is (2700 + 5400 + 900) / 3600.
    EXPECT_THAT(Written(SummaryKind::Detail),
                testing::EndsWith("\r\n90,7,EB,LT,2.5,0.25,1.75,270,2.5,0,7,7,3.5,0,0,100,\"A,B\","
                                  "OptCycle-90,2 6,,1,,,D,T\r\n"));
    EXPECT_THAT(
        Written(SummaryKind::ByCycle),
        testing::StartsWith("Cycle,Rec PI,Queue Delay (hr),Total Delay (hr),Total Stops,Fuel "
                            "(gal),Unserved Vehicles,"
                            "Dilemma Vehicles,Pct Dilemma Vehicles,CO (g/gal),NOX (g/gal),VOC "
                            "(g/gal),LG Total Volume,"
                            "RunDate,RunTime\r\n60,5,0.5,3.5,540,5,0,14,2,7,0,0,700,D,T\r\n"));
    EXPECT_THAT(Written(SummaryKind::Delay),
                HasSubstr("Cycle,Node,Total Delay (s),RunDate,RunTime\r\n60,7,11.3,D,T\r\n60,8,"));
}

TEST_F(OptimisationResults, FailuresAreToldOnceAndNeverCalledComplete) {
    ScriptedPrompts prompts{{mrOk}, {mrOk}, {mrOk}, {mrOk}, {mrOk}};
    opt.RawMOENetInfo("90,5,NB");
    opt.RawMOENetInfo("x" + std::string(40, ','));
    EXPECT_TRUE(opt.Database().Query("SELECT * FROM RawMOESummary").empty());
    EXPECT_FALSE(opt.WriteSummary(folder / "no such folder/a.csv"));
    EXPECT_FALSE(AppendTimings(n1.net, opt, {}, "SATURDAY NOON", folder / "timing.dat"));
    const std::string workbook("PK\3\4\24\0\6\0", 8);
    PutFile(folder / "book.xlsx", workbook);
    EXPECT_FALSE(opt.WriteSummary(folder / "book.xlsx"));
    EXPECT_FALSE(AppendTimings(n1.net, opt, {}, "AM", folder / "book.xlsx"));
    EXPECT_THAT(prompts.asked, testing::ElementsAre(HasSubstr("Unable to insert record."),
                                                    "File in use.  Close file and re-try.",
                                                    HasSubstr("Only a .csv file holds"),
                                                    HasSubstr("book.xlsx\" holds more than text"),
                                                    HasSubstr("Could not write to")));
    EXPECT_EQ(FileContent(folder / "book.xlsx"), workbook);
}

TEST_F(OptimisationResults, RunsAreAppendedUnderOneHeader) {
    const auto file = folder / "MOE n1.csv";
    n1.signal().mNodeZone = "A \"B\"";
    ASSERT_TRUE(AppendMeasures(n1.net, opt, {}, file));
    ASSERT_TRUE(AppendMeasures(n1.net, opt, {.zone = "other"}, file));
    ASSERT_TRUE(AppendMeasures(n1.net, opt, {.node = 5}, file));
    const std::string text = FileContent(file);
    EXPECT_EQ(std::ranges::count(text, '\n'), 1 + 4 + 4);
    EXPECT_THAT(text, HasSubstr(",1000,\"A \"\"B\"\"\",192,,248,,46,50,16.3,NA,2,,NA,2,"));
    // northbound: 1000 vehicles that wait 16.26 s each
    EXPECT_THAT(text, HasSubstr(",0,4.52,16.26,"));

    // The summaries have other columns. A file that somebody else began keeps its own.
    Add(600, 7, 300, 8100, "");
    opt.RebuildMOE();
    for (const auto& [began, lines] :
         {std::pair{text, 9 + 1 + 2}, {"Cycle,Node\r\n", 1 + 2}, {"Cycle,Node", 1 + 2}}) {
        PutFile(file, began);
        ASSERT_TRUE(opt.WriteSummary(file));
        ASSERT_TRUE(opt.WriteSummary(file));
        EXPECT_EQ(std::ranges::count(FileContent(file), '\n'), lines) << FileContent(file);
    }
}

TEST_F(OptimisationResults, AppendedRunsAddUpToTheNetwork) {
    ASSERT_TRUE(AppendMeasures(n1.net, opt, {}, folder / "MOE n1.csv"));
    double hours = 0, fuel = 0;
    ForEachLaneGroup(n1.signal(), [&](TSLaneGroup& group) {
        if (group.mLGTotalVolume == 0) return;
        TMOEReportInfo moe;
        group.UpdateMoeReportInfo(moe, false, true);
        hours += (moe.delayPerc + moe.Blockdelays) / 3600;
        fuel += moe.fuel;
    });
    const auto sums = opt.Database().Query("SELECT SUM(TotalDelay), SUM(Fuel) FROM RawMOESummary");
    EXPECT_NEAR(sums[0].Real(0), hours, 1e-4);
    EXPECT_NEAR(sums[0].Real(1), fuel, 1e-4);
}

TEST_F(OptimisationResults, NamesGetTheirPrefix) {
    n1.net.NetworkFileName = "/town/main.st.pon";
    EXPECT_EQ(opt.GetFilename("", "MOE"), "/town/MOE main.st.csv");
    EXPECT_EQ(opt.GetFilename("/x/net", "CYC"), "/x/CYC net.csv");
    EXPECT_EQ(opt.GetFilename("/x/Elm & 5.1", "CYC"), "/x/CYC Elm & 5.1.csv");
    opt.FilePrefixID = SummaryKind::ByCycleNode;
    EXPECT_EQ(opt.WithFilePrefix("/x/MOE net.csv"), "/x/INT net.csv");
    EXPECT_EQ(opt.WithFilePrefix("/x/results.csv"), "/x/INT results.csv");
}

// ---- timing files ----

void ReadPlan(TCNetwork& net, const std::filesystem::path& file, const std::string& plan) {
    TTimingFile timings(net);
    TTextFilter filter;
    filter.planID = plan;
    timings.SetFilter(filter);
    timings.ReadData(file);
}

TEST_F(OptimisationResults, TimingPlansComeBackByTheirId) {
    const auto file = folder / "Timing.csv";
    n1.signal().SetNodeData(refYellow, itRefPos);
    n1.signal().SetNodeData(125, itOffset);
    ASSERT_TRUE(AppendTimings(n1.net, opt, {}, "am", file));
    EXPECT_THAT(
        FileContent(file),
        HasSubstr(
            "PLANID,INTID,S1,S2,S3,S4,S5,S6,S7,S8,CL,OFF,LD,REF,CLR,NOTE,RUNDATE,RUNTIME,WEIGHT\r\n"
            "AM,5,,50,,40,,50,,40,90,12.5,,26-,4,From Pontara,"));
    n1.signal().SetNodeData(refGreen, itRefPos);
    n1.signal().SetNodeData(1200, itCycle);
    ASSERT_TRUE(AppendTimings(n1.net, opt, {}, "pm", file));

    ReadPlan(n1.net, file, "AM");
    EXPECT_EQ(n1.plan().mTimePlanCycle, 900);
    EXPECT_EQ(n1.plan().RefPos, refYellow);
    EXPECT_EQ(n1.plan().GetTimePlanOffset(), 125);
    ReadPlan(n1.net, file, "PM");
    EXPECT_EQ(n1.plan().mTimePlanCycle, 1200);
    EXPECT_EQ(n1.plan().RefPos, refGreen);
}

TEST_F(OptimisationResults, WhatARecordDoesNotTellStays) {
    const auto file = folder / "Timing.csv";
    const auto plan = [&](const std::string& columns, const std::string& values) {
        PutFile(file, "PLANID,INTID," + columns + "\r\nA,5," + values + "\r\n");
        ReadPlan(n1.net, file, "A");
        const auto& phases = n1.plan().mRingsRefPhaseIds;
        return std::tuple(+n1.phase(2).maxSplit, +n1.phase(4).maxSplit, n1.plan().RefPos,
                          n1.plan().GetTimePlanOffset(), phases[1] * 100 + phases[2]);
    };
    EXPECT_EQ(plan("S2,S4,S6,CL,OFF,REF,CLR", "60,,60,100,7,26-,5"),
              std::tuple(600, 400, refYellow, 80, 206))
        << "its own clearance is 4 s";
    EXPECT_EQ(plan("OFF,REF,CLR", "7,-26,5"), std::tuple(600, 400, refYellow, 80, 206))
        << "as spreadsheets save it";
    EXPECT_EQ(plan("OFF,REF,CLR", "7,2-6,5"), std::tuple(600, 400, refGreen, 70, 206));
    plan("OFF,REF,CLR", "7,26-,5");
    EXPECT_EQ(plan("S2,S4,S6", "50,50,50"), std::tuple(500, 500, refYellow, 80, 206));
    EXPECT_EQ(plan("OFF", "31"), std::tuple(500, 500, refYellow, 310, 206));
    for (const char* reference : {"PHASE 6", "ph. 6"})
        EXPECT_EQ(plan("OFF,REF", "12," + std::string(reference)),
                  std::tuple(500, 500, refGreen, 120, 6));
    EXPECT_EQ(plan("OFF,REF", "9,2 AND 6"), std::tuple(500, 500, refGreen, 90, 206));
    EXPECT_EQ(plan("OFF,REF", "8,12345"), std::tuple(500, 500, refGreen, 80, 206));
}

} // namespace
