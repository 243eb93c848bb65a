#include "BandedPreview.h"
#include "CsvForm.h"
#include "Folders.h"
#include "LandUse.h"
#include "Main.h"
#include "OpenProject.h"
#include "ProtectedFolder.h"
#include "WindowFixture.h"

using namespace harbek;
using testing::HasSubstr;

namespace {

class TripProgram : public TripTest {
protected:
    TripProgram() {
        std::filesystem::copy(SampleProject(), file);
        std::filesystem::remove(store);
        HarbekSettings().DeleteTree("MRU");
    }
    static void Choose(const QWidget& menus, const QString& caption) {
        for (QAction* item : menus.findChildren<QAction*>())
            if (item->text().remove('&') == caption) return item->trigger();
        ADD_FAILURE() << "no item " << caption.toStdString();
    }

    const std::filesystem::path file = folder / "My big Site.hbf",
                                store = ProgramDataPath("CustRates.hbx");
    TfrmMain window{dm};
};

Rate EveningRate(double average) {
    return {.VersionID = kUserVersion,
            .TitleID = 820,
            .CategoryID = 10,
            .DOWID = kWeekday,
            .PeriodID = kPmStreet,
            .UnitID = 2,
            .DistIn = 50,
            .DistOut = 50,
            .AvgRate = average};
}

} // namespace

TEST_F(TripProgram, EveryNodeOfTheTreeShowsItsResult) {
    window.Start({(folder / "My").string(), "big", "Site.hbf"});
    std::vector<std::string> captions;
    for (QTreeWidgetItemIterator item(window.Tree); *item; ++item) {
        window.Tree->setCurrentItem(*item);
        captions.push_back(window.results->pnlLabel->text().toStdString());
    }
    EXPECT_THAT(
        captions,
        testing::IsSupersetOf(
            {"Mixed Use Summary",
             "Internal Capture for Alternative [Mixed Use] through Phase [Shops]",
             "Time Periods : Offices", "Shops Summary : Saturday Peak Hour of Generator",
             "Homes : Land Use Summary", "Land Use Detail", "Homes Internal Capture Summary"}));
    EXPECT_THAT(captions, testing::Not(testing::Contains(testing::AnyOf(
                              "", "Shops Internal Capture Summary", HasSubstr("Phase [Homes]")))));

    const ResultView& view = *window.results;
    window.Tree->DoFindItem({NodeKind::Alternative, MixedUse().alt});
    Pick(view.cbPeriod, "Weekday PM Peak Hour of Adjacent Street Traffic");
    EXPECT_EQ(RowText(view.totalsGrid, 3), "Volume Added to Adjacent Streets|221|333|554");
    window.Tree->DoFindItem({NodeKind::CaptureThroughPhase, MixedUse().alt, Phase("Shops")});
    Pick(view.cbICTime, "PM Peak");
    EXPECT_EQ(RowText(view.captureGrid, 7), "Totals|26|225|251|10%|27|363|390|7%");
    EXPECT_FALSE(dm.FHasChanged);
}

TEST_F(TripProgram, ALandUseIsKnownByItsIdWhereNamesRepeat) {
    window.Start({file.string()});
    const TreeNode flats{NodeKind::LandUse, Alternative("Homes Only"), Phase("All Blocks"),
                         LandUse("Quayside Flats")};
    window.Tree->DoFindItem(flats);
    InNext<TfrmLandUse>([](TfrmLandUse& form) {
        form.edLUName->setText("Harbor House");
        form.accept();
    });
    Choose(*window.MenuOf(flats), "Edit Land Use");
    Answer({mrYes});
    Choose(*window.MenuOf(window.Tree->Current().value()), "Delete Land Use");
    EXPECT_EQ(dm.DoNumberLUinPhase(MixedUse().alt, Phase("Offices")), 3);
    EXPECT_EQ(window.results->pnlLabel->text(),
              "All Blocks Summary    ( No Land Uses Currently Defined )");
}

TEST_F(TripProgram, NoCancelledOrFailedCommandLosesTheWork) {
    window.Start({"NEW"});
    window.show();
    dm.DoAddPhase("Mine", dm.FProject.CurrentAlt);
    PutFile(folder / "bad.hbf", "<HARBEK9.0/>");
    prompts.answers = {{mrYes},  {}, // close: no file chosen
                       {mrYes},  {.files = {folder / "none/x.hbf"}},
                       {mrOk}, // close: can't be written
                       {mrYes},  {.files = {file}},
                       {mrNone}, // New: won't overwrite
                       {mrNo},   // New: the dialog is cancelled
                       {mrNo},   {.files = {folder / "bad.hbf"}},
                       {mrOk}}; // Open: damaged
    for (int twice = 0; twice < 2; ++twice) EXPECT_FALSE(window.close());
    Choose(window, "New");
    InNext<TfrmOpenProject>([](TfrmOpenProject& form) { form.rgITE->button(1)->click(); });
    Choose(window, "New");
    Choose(window, "Open");
    EXPECT_THAT(prompts.asked.back(), HasSubstr("Project is missing"));
    EXPECT_TRUE(prompts.answers.empty() && dm.FHasChanged && Phase("Mine") != 0);
    EXPECT_EQ(dm.FProject.DataVersion, kNinthEdition);
    EXPECT_EQ(window.windowTitle(), "Harbek 10");

    prompts.answers = {{mrYes}, {.files = {folder / "Mine.hbf"}}};
    EXPECT_TRUE(window.close());
    window.Start({}); // the latest file
    EXPECT_TRUE(window.windowTitle().endsWith("/mine.hbf") && Phase("Mine") != 0);

    const std::string lastYears = FileContent(folder / "Mine.hbf");
    dm.DoAddPhase("Next year's", dm.FProject.CurrentAlt);
    prompts.answers = {{.files = {folder / "Mine.hbf"}}, {mrNone}}; // as the dialog proposes it
    Choose(window, "Save As ....");
    EXPECT_TRUE(FileContent(folder / "Mine.hbf") == lastYears && dm.FHasChanged);
    Choose(window, "Save");
    EXPECT_THAT(FileContent(folder / "Mine.hbf"), HasSubstr("Next year"));
}

TEST_F(TripProgram, AStoreOfRatesThatCannotBeReadIsKeptAside) {
    PutFile(store, "<HARBEK8.0><CustomRates><RateRecord/></CustomRates></HARBEK8.0>");
    Answer({mrOk, mrOk});
    window.Start({file.string()});
    window.show();
    EXPECT_TRUE(window.close());
    EXPECT_THAT(FileContent(store.parent_path() / "CustRates.unread1.hbx"),
                HasSubstr("<RateRecord/>"));
    EXPECT_EQ(FileContent(store), ""); // the project's rates are not the user's own
}

TEST_F(TripProgram, AProjectsRatesStandInForTheUsersOwnOnlyWhileItIsOpen) {
    const auto average = [this] {
        return dm.Query("SELECT AvgRate FROM Rate WHERE TitleID = 820 AND VersionID = ? AND "
                        "PeriodID = ?",
                        kUserVersion, kPmStreet);
    };
    window.Start({"NEW"});
    const Id copied = dm.StoreCustomRate(EveningRate(3)); // as a colleague's project brings it
    AddShops("Corner", 10, {copied});
    DoXMLWriteProject(dm, file);
    window.Start({"NEW"});
    EXPECT_TRUE(average().empty());
    dm.DoUpdateCustomRate(EveningRate(4));

    window.show();
    EXPECT_TRUE(window.close());
    window.Start({file.string()});
    EXPECT_EQ(average().at(0).Real(0), 3);
    window.show();
    EXPECT_TRUE(window.close());
    window.Start({"NEW"});
    EXPECT_EQ(average().at(0).Real(0), 4);
}

TEST_F(TripProgram, ImportedRatesReplaceTheUsersOwnOnlyWhenHeSaysSo) {
    const auto figures = [this] {
        return dm.Text("SELECT group_concat(AvgRate) FROM Rate WHERE VersionID = ?", kUserVersion) +
               " " +
               dm.Text("SELECT group_concat(PassBy) FROM (SELECT PassBy FROM HarbekData_PassBy "
                       "WHERE VersionID = ? ORDER BY TitleID)",
                       kUserVersion);
    };
    const auto import = [this] {
        prompts.answers.push_front({.files = {folder / "hers.hbx"}});
        Choose(window, "Import Custom Rates");
    };
    {
        SqlConnection database2;
        TdmData hers(database2, prompts, catalogue.path);
        hers.StoreCustomRate(EveningRate(3));
        hers.DoInsertPassByRecord({310, kUserVersion, kEvening, 0.2});
        hers.DoInsertPassByRecord({820, kUserVersion, kEvening, 0.4});
        DoXMLExportCustomRates(hers, folder / "hers.hbx");
    }
    window.Start({"NEW"});
    dm.DoUpdateCustomRate(EveningRate(4));
    dm.DoUpdateCustomPassByRate(0, {820, kUserVersion, kEvening, 0.5});
    dm.StoreCustomRate(EveningRate(3)); // as a project brings it
    dm.DoInsertPassByRecord({820, kUserVersion, kEvening, 0.6});
    Answer({mrNone});
    import();
    EXPECT_THAT(prompts.asked.back(), HasSubstr("differ from yours: 2. Replace"));
    EXPECT_EQ(figures(), "3.0 0.2,0.6");

    window.show();
    Answer({mrNo});
    EXPECT_TRUE(window.close());
    window.Start({"NEW"});
    EXPECT_EQ(figures(), "4.0 0.2,0.5");
    Answer({mrYes});
    for (int twice = 0; twice < 2; ++twice) import();
    EXPECT_EQ(figures(), "3.0 0.2,0.4");
    window.show();
    Answer({mrNo});
    EXPECT_TRUE(window.close());
    window.Start({"NEW"});
    EXPECT_EQ(figures(), "3.0 0.2,0.4");
}

TEST_F(TripProgram, RatesAreStoredWithEverySaveAndTheProjectStaysOpen) {
    window.Start({file.string()});
    const TripCount before = dm.DoResultPhaseQuery(MixedUse(), kEvening).PhaseTotDataSet.added;
    const auto change = [this](double share) {
        dm.DoUpdateCustomPassByRate(0, {310, kUserVersion, kEvening, share});
    };
    change(0.2);
    Answer({mrNo});
    EXPECT_TRUE(window.SaveWork()); // at a logout that somebody else then cancels
    change(0.3);
    Choose(window, "Save");
    EXPECT_THAT(FileContent(file), HasSubstr("<LandUseName>Quayside Flats<"));
    EXPECT_EQ(dm.DoResultPhaseQuery(MixedUse(), kEvening).PhaseTotDataSet.added, before);
    EXPECT_THAT(FileContent(store), HasSubstr("<PassBy>0.3<"));

    const ProtectedFolder readOnly(store.parent_path());
    Answer({mrOk});
    for (const double share : {0.4, 0.5}) {
        change(share);
        window.files.StoreCustomRates();
    }
    EXPECT_EQ(prompts.asked.size(), 2u);
    EXPECT_THAT(prompts.asked.back(), HasSubstr("could not be saved"));
}

TEST_F(TripProgram, EachWindowStoresOnlyWhatItChangedInTheUsersRates) {
    SqlConnection database2, database3;
    TdmData dm2(database2, prompts, catalogue.path), dm3(database3, prompts, catalogue.path);
    TfrmMain second(dm2), idle(dm3);
    for (TfrmMain* each : {&window, &second, &idle}) {
        each->Start({"NEW"});
        each->show();
    }
    Answer({mrOk, mrOk});
    dm.DoCreateNewVersionSource("Counts of 2031");
    dm.DoAddCustomPassByRate({820, dm.DoGetVersionID("Counts of 2031"), kEvening, 0.21});
    dm2.DoCreateNewVersionSource("Counts of 2033"); // has the same id there
    dm2.DoAddCustomPassByRate({820, dm2.DoGetVersionID("Counts of 2033"), kEvening, 0.23});
    prompts.answers = {{mrNo}, {mrNo}}; // the empty projects are not saved
    for (TfrmMain* each : {&window, &second, &idle}) EXPECT_TRUE(each->close());
    idle.Start({"NEW"});
    for (const auto& [source, share] :
         {std::pair{"Counts of 2031", 0.21}, {"Counts of 2033", 0.23}})
        EXPECT_EQ(dm3.Query("SELECT PassBy FROM HarbekData_PassBy WHERE VersionID = ?",
                            dm3.DoGetVersionID(source))
                      .at(0)
                      .Real(0),
                  share)
            << source;
}

TEST_F(TripProgram, ReportsAndTheExportFollowTheSelectedNode) {
    window.Start({file.string()});
    const Id early =
        dm.DoInsertPhaseRecord(MixedUse().alt, "Clearing", // added last, completed first
                               EncodeDateTime({2030, 12, 1}));
    EXPECT_TRUE(dm.DoGetDrivewayList(MixedUse().alt, early).empty());
    const auto expectReport = [&](const QWidget& menus, const char* item, const char* text) {
        InNext<BandedPreview>([=](BandedPreview& preview) {
            EXPECT_THAT(preview.Run().PageText(1).toStdString(), HasSubstr(text));
        });
        Choose(menus, item);
    };
    const TreeNode shops{NodeKind::Phase, MixedUse().alt, Phase("Shops")};
    expectReport(window, "Driveway Report", "63\t55\t139\t183");
    expectReport(*window.MenuOf(shops), "Phase Driveway Report",
                 "63\t55\t91\t94"); // of that phase's own 145 and 172
    expectReport(*window.MenuOf({NodeKind::Phase, shops.alternative, Phase("Homes")}),
                 "Phase Driveway Report", "Dock Road"); // one of an earlier phase
    expectReport(*window.MenuOf({NodeKind::PhaseTime, shops.alternative, shops.phase, 0, kEvening}),
                 "Time Specific Land Use Report (Phase)", "145\t172\t317");

    window.Tree->DoFindItem({NodeKind::Alternative, Alternative("Homes Only")});
    prompts.answers = {
        {mrOk}, {.files = {folder / "none/a.csv"}}, {mrOk}, {.files = {folder / "a.csv"}}, {mrOk}};
    Choose(window, "Driveway Report");
    InNext<TfrmCSV>([](TfrmCSV& form) {
        for (int twice = 0; twice < 2; ++twice) form.btnCreate->click();
    });
    Choose(window, "Export to CSV");
    EXPECT_THAT(prompts.asked,
                testing::IsSupersetOf({HasSubstr("No driveways are in current alternative"),
                                       HasSubstr("a.csv was not successful"),
                                       HasSubstr("a.csv  was created")}));
    EXPECT_THAT(FileContent(folder / "a.csv"),
                HasSubstr("Adjusted Volume Added,,238,55,183")); // 0.44 x 540, 23 % in
}
