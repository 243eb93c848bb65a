#include "Reports.h"
#include "BandedPreview.h"
#include "CustReport.h"
#include "WindowFixture.h"

using namespace harbek;

namespace {

class TripReports : public TripTest {
protected:
    TripReports() { OpenSample(); }
    TfrmReports reports{dm};
};

void ExpectLines(const ReportRun& run, int page, std::initializer_list<const char*> lines) {
    ASSERT_LE(page, run.PageCount());
    const std::string text = run.PageText(page).replace('\t', '|').toStdString();
    for (const char* line : lines) EXPECT_THAT(text, testing::HasSubstr(line));
}

} // namespace

TEST_F(TripReports, SummariesCarryTheTripsOfEachTime) {
    ExpectLines(reports.DoCustReport(MixedUse(), {kEvening}).pages, 1,
                {"820|Market Hall|64.25|1000 Sq. Ft. Leasable Area|✓|216|243|459",
                 "Internal Capture Trips|75|73|148", "Volume Added to Adjacent Streets|221|333|554",
                 "Internal Capture = 18 Percent", "\nSource: Example\n"});
    const Scope throughShops{ResultLevel::ThroughPhase, MixedUse().alt, Phase("Shops")};
    ExpectLines(reports.DoCustReport(throughShops, {{kSaturday, kPeakGenerator}, kEvening}).pages,
                1, // 5.3 x 64.25 = 340.5
                {"(Through) Shops", "710|Harbor House|0|✓|35|147|182",
                 "Saturday Peak Hour of Generator: no trips are counted for want of a rate: Harbor "
                 "House\n",
                 "Unadjusted Volume|177|164|341|251|390|641"});
    EXPECT_EQ(reports.DoMultiTime(MixedUse()).pages.PageCount(), 4);
}

TEST_F(TripReports, TheStandardReportsSayWhatTheProjectHolds) {
    const ReportRun detail = reports.DoLUDetailReport(dm.DoCreateProjectLandUseList()).pages;
    EXPECT_EQ(detail.PageCount(), 5);
    ExpectLines(detail, 2,
                {"For 64.25 1000 Sq. Ft. Leasable Area of Market Hall", "( 820 ) Shopping Center",
                 "Mixed Use / Shops\n", "|459|142|4.4|", "True|Ln(T) = 0.71 Ln(X) + 2.95",
                 "Source : Example - Custom     Adjustment Factor : 1"});
    ExpectLines(reports.DoNoteReport().pages, 1,
                {"Phase :|Shops|Land Use :|Market Hall\nThe evening trips"});
    ExpectLines(reports.DoIntCaptureReport(MixedUse()).pages, 1,
                {"Report - Mixed Use", "Retail|23|193|216|11%|39|204|243|16%"});
    ExpectLines(
        reports.DoIntCaptureReport({ResultLevel::Phase, MixedUse().alt, Phase("Shops")}).pages, 1,
        {"Report - Mixed Use / Shops"});
    ExpectLines(reports.DoICReport().pages, 4,
                {"Source : Custom - PM Peak", "Office|0.00|0.00|0.00|0.03|0.00|0.17",
                 "Office|0.00|0.00|0.00|0.33|0.00|0.27"});
    ExpectLines(reports.DoProxOccReport(MixedUse().alt).pages, 1,
                {"Mixed Use\n", "Residential to Retail|1800|0.44\n", "Hotel Connected Trips|1\n"});
    ExpectLines(
        reports.DoDrive1Report({ResultLevel::Alternative, MixedUse().alt, Phase("Homes")}).pages, 1,
        {"Driveway Report : Mixed Use\n", "PM Peak Hour of Adjacent Street Traffic|63|55|139|183"});
}

TEST_F(TripReports, TripsOfAPhaseWithoutDrivewaySharesAreReportedAsSuch) {
    const Id later = dm.DoInsertPhaseRecord(MixedUse().alt, "Later", EncodeDateTime({2036, 1, 1}));
    dm.FHasChanged = false;
    ExpectLines(reports.DoDrive1Report({ResultLevel::Alternative, MixedUse().alt, later}).pages, 1,
                {"PM Peak Hour of Adjacent Street Traffic|0|0|0|0",
                 "The driveways take 0 % of the entering and 0 % of the exiting trips."});
    EXPECT_FALSE(dm.FHasChanged);
}

TEST_F(TripReports, AnEditionIsNamedOnlyWhenItsRatesAreUsed) {
    NewProject();
    EXPECT_EQ(reports.DataVersionLine(), "");
    AddShops("Shops", 10, {2});
    EXPECT_THAT(reports.DataVersionLine(), testing::EndsWith(",  Made-up Manual"));
}

TEST_F(TripReports, TheBuilderKeepsDefinitionsAndReportsTheTickedRows) {
    HarbekSettings().DeleteTree("Report");
    {
        TfrmCustReport form(nullptr, dm);
        Answer({mrOk, mrYes});
        form.btnReport->click();
        form.lbCust->setCurrentRow(0);
        for (const int row : {0, 1}) form.timeRows[row].use->click();
        form.edName->setText("general summary report");
        form.btnSave->click();
        EXPECT_THAT(prompts.asked, testing::ElementsAre(testing::StartsWith("At least one"),
                                                        testing::StartsWith("Overwrite")));
    }
    TfrmCustReport form(nullptr, dm);
    ASSERT_EQ(form.lbCust->count(), 1);
    form.lbCust->setCurrentRow(0);
    InNext<BandedPreview>([](BandedPreview& preview) {
        ExpectLines(preview.Run(), 1, {"Pass-By Trips|66|66|132|0|0|0\n"});
    });
    form.btnReport->click();
    Answer({mrYes});
    form.btnRemove->click();
    EXPECT_EQ(TfrmCustReport(nullptr, dm).lbCust->item(0)->text(), "General Summary Report");
}
