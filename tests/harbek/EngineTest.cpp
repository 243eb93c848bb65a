#include "CodePageText.h"
#include "CsvExport.h"
#include "TripFixture.h"
#include "TripFormulas.h"

using namespace harbek;
using testing::HasSubstr;
using TripEngine = TripTest;

// The sample's evening, by hand:
//   offices  0.845 x 142.5 + 61.3 = 181.7            182 = 35 in + 147 out, 1.15 persons a vehicle
//   shops    1.25 exp(0.71 ln 64.25 + 2.95) = 458.8  459 = 216 + 243, 1.4
//   homes    0.57 x 236 = 134.5                      135 = 85 + 50, 1.25
//   day care 10.6 x 5.5 = 58.3                       58 = 26 + 32, in no group
// Persons sent and drawn: offices to shops (factor 0.79) 23, 22; to homes 5, 6; shops to offices
// 14, 11; to homes (0.63, on the sending side only) 47, 44; homes to offices 4, 13; to shops (0.44)
// 10, 16. Pass-by each way: (193 + 204) x 0.31 / 2 = 61.5 and 58 x 0.15 / 2 = 4.35.
TEST_F(TripEngine, TheSampleAgreesWithAHandCalculation) {
    OpenSample();
    const PhaseResult all = dm.DoResultPhaseQuery(MixedUse(), kEvening);
    std::vector<TripCount> trips;
    for (const LandUseResult& landUse : all.PhaseDataSet) trips.push_back(landUse.trips);
    EXPECT_EQ(trips, (std::vector<TripCount>{
                         {182, 35, 147}, {459, 216, 243}, {135, 85, 50}, {58, 26, 32}}));
    std::string groups;
    for (const ICGroupRow& g : all.ICgroupDS)
        groups += g.Category + " " + std::to_string(g.IntEnter) + " " + g.PerEnter() + " " +
                  std::to_string(g.IntExit) + " " + g.PerExit() + ";";
    EXPECT_EQ(groups, "Cinema 0 0% 0 0%;Hotel 0 0% 0 0%;Office 13 37% 23 16%;Residential 39 46% 11 "
                      "22%;Restaurant 0 0% 0 0%;"
                      "Retail 23 11% 39 16%;All Other Land Uses 0 0% 0 0%;Totals 75 21% 73 15%;");
    EXPECT_EQ(all.PhaseTotDataSet,
              (PhaseTotals{{834, 362, 472}, {148, 75, 73}, {132, 66, 66}, {554, 221, 333}}));

    const auto totals = [&](ResultLevel level) {
        return dm.DoResultPhaseQuery({level, MixedUse().alt, Phase("Shops")}, kEvening)
            .PhaseTotDataSet;
    };
    const PhaseTotals throughShops{{641, 251, 390}, {53, 26, 27}, {134, 67, 67}, {454, 158, 296}};
    EXPECT_EQ(totals(ResultLevel::ThroughPhase), throughShops);
    EXPECT_EQ(totals(ResultLevel::Phase),
              (PhaseTotals{{459, 216, 243}, {}, {142, 71, 71}, {317, 145, 172}}));

    const auto times = dm.DoTimePeriodResultQuery(MixedUse());
    ASSERT_EQ(times.size(), 4u);
    EXPECT_EQ(times[0].Name, "Weekday Average Daily Trips");
    EXPECT_EQ(times[2].PassBy, 142 + 9);
    EXPECT_EQ(times[3].Name, "Saturday Peak Hour of Generator");
    EXPECT_FALSE(dm.FHasChanged);

    dm.DoUpdatePhase("Homes", EncodeDateTime({2032, 6, 1}), Phase("Homes")); // that of the shops
    EXPECT_EQ(totals(ResultLevel::ThroughPhase), throughShops);
}

TEST_F(TripEngine, TheCsvExportFollowsTheSameTrips) {
    OpenSample();
    EXPECT_EQ(
        TripsAsCsv(dm, MixedUse().alt, kEvening),
        "ITE,Land Use,Units,Size,Type,Rate/EQ,Total,Enter,Exit\r\n"
        "710,Harbor House,1000 Sq. Ft. Floor Area,142.5,Unadjusted,T = 0.845(X) + "
        "61.3,182,35,147\r\n,,,,PassBy,,0,0,0\r\n"
        "820,Market Hall,1000 Sq. Ft. Leasable Area,64.25,Unadjusted,Ln(T) = 0.71 Ln(X) + "
        "2.95,459,216,243\r\n"
        ",,,,PassBy,,142,71,71\r\n"
        "220,\"Lofts, East & West\",Dwelling "
        "Units,236,Unadjusted,0.57,135,85,50\r\n,,,,PassBy,,0,0,0\r\n"
        "565,Little Sailors,1000 Sq. Ft. Floor "
        "Area,5.5,Unadjusted,10.6,58,26,32\r\n,,,,PassBy,,9,4,5\r\n"
        ",,,,,,\r\n,,,,Totals,,\r\n,,,,Unadjusted Driveway Volume,,834,362,472\r\n,,,,Unadjusted "
        "Pass-By Trips,,151,75,76\r\n"
        ",,,,Internal Capture Trips,,148,75,73\r\n,,,,,,\r\n,,,,Adjusted Driveway "
        "Volume,,686,287,399\r\n"
        ",,,,Adjusted Pass-By Trips,,132,66,66\r\n,,,,Adjusted Volume Added,,554,221,333\r\n");
    EXPECT_THAT(TripsAsCsv(dm, MixedUse().alt, {kSunday, kPeakGenerator}),
                testing::EndsWith("Adjusted Volume Added,,0,0,0\r\n"));
}

TEST_F(TripEngine, TripsRoundAsTheirMethodSays) {
    NewProject();
    const std::tuple<double, RateChoice, TripCount> cases[] = {
        {200, {2}, {250, 128, 122}},       // 127.5 enter; the exiting share is not used
        {10, {2}, {13, 7, 6}},             // 12.5
        {300, {2, 2, true}, {85, 43, 42}}, // 2 exp(0.92 ln 300 - 1.5) = 84.8
        {0, {2, 1, true}, {}},             // no logarithm of nothing
        {10, {3, 1, true}, {28, 11, 17}}}; // claims an equation and has none
    for (const auto& [size, rate, trips] : cases) {
        const Id id = AddShops("Shops", size, rate);
        EXPECT_EQ(dm.DoCalcTrips(id, kEvening), trips);
        EXPECT_EQ(
            dm.DoResultPhaseQuery({ResultLevel::Alternative, dm.FProject.CurrentAlt}, kEvening)
                .PhaseTotDataSet.unadjusted,
            trips);
        dm.DoDeleteLandUse(id);
    }
    EXPECT_EQ(dm.Int("SELECT ufn_TripCalc(NULL, 1, 0, 12.5)"), 12);
    EXPECT_EQ(dm.Text("SELECT Equation FROM vw_Rate WHERE RateID = 2"), "Ln(T) = 0.92 Ln(X) - 1.5");
}

TEST_F(TripEngine, ALinearEquationTakesNoTripsAwayAndGivesNoneForNothing) {
    NewProject();
    AddShops("Kiosk", 10, {3}); // 28 trips
    for (const auto& [intercept, size, trips] :
         {std::tuple{-295, 20.0, 0}, {-295, 300, 41}, {61, 0, 0}, {61, 0.5, 62}}) {
        database.Run("UPDATE Rate SET EqTypeID = ?, Coefficient = 1.12, Intercept = ? "
                     "WHERE RateID = 2",
                     kLinear, intercept);
        const Id shops = AddShops("Shops", size, {2, 1, true});
        EXPECT_EQ(dm.DoCalcTrips(shops, kEvening).total, trips) << size;
        EXPECT_EQ(
            dm.DoResultPhaseQuery({ResultLevel::Alternative, dm.FProject.CurrentAlt}, kEvening)
                .PhaseTotDataSet.unadjusted.total,
            28 + trips);
        dm.DoDeleteLandUse(shops);
    }
}

TEST_F(TripEngine, PassByNeverTakesMoreThanASideHas) {
    NewProject();
    // 110 in, 165 out
    const Id shops = AddShops("Shops", 100, {3}), other = AddShops("Kiosk", 0, {3});
    dm.DoInsertLandUsePassByRecord(shops,
                                   dm.DoInsertPassByRecord({820, kUserVersion, kEvening, 0.9}));
    EXPECT_EQ(dm.DoResultPhaseQuery({ResultLevel::Alternative, dm.FProject.CurrentAlt}, kEvening)
                  .PhaseTotDataSet.added,
              (TripCount{55, 0, 55}));

    dm.DoUpdateLandUse(other, 90.91, "Kiosk"); // 250 trips
    EXPECT_EQ(dm.DoLUDetailReportQry1(other).front().Int("PASSBY"), 0);
    dm.DoCreateDefaultPassByValues(other, 820, 4);
    EXPECT_EQ(dm.DoLUDetailReportQry1(other).front().Int("PASSBY"), 63);
}

TEST_F(TripEngine, APassByRateIsStoredUnrounded) {
    NewProject();
    const Id shops = AddShops("Shops", 100, {3});
    dm.DoInsertLandUsePassByRecord(shops,
                                   dm.DoInsertPassByRecord({820, kUserVersion, kEvening, 0.3456}));
    EXPECT_DOUBLE_EQ(dm.DoGetPassByAmount(shops, kEvening), 0.3456);
    // as at every opening of a project
    dm.DoInsertPassByRecord({820, kUserVersion, kEvening, 0.125});
    EXPECT_DOUBLE_EQ(dm.DoGetPassByAmount(shops, kEvening), 0.125);
}

TEST_F(TripEngine, DistancesAndOccupanciesAreStoredByTheirRules) {
    NewProject();
    const Id alt = dm.FProject.CurrentAlt;
    for (const auto& [feet, factor] :
         {std::pair{770.4, 1.0}, {2000, 0.63}, {3761, 0.1}, {0, 1.0}}) {
        dm.DoICConfigHandleProximityAfterPost(alt, {4, 1}, feet);
        EXPECT_NEAR(dm.DoGetProxFactor(kCustomSource, {4, 1}, alt), factor, 1e-9) << feet;
    }
    EXPECT_EQ(dm.qryProx(alt).size(), 9u);
    Answer({mrOk});
    for (const auto& [typed, stored] : {std::pair{1.234, 1.23}, {0.004, 1.23}, {0.0, 1.0}}) {
        dm.DoICConfigHandleOccupancyAfterPost(alt, 5, typed);
        EXPECT_EQ(dm.DoGetOccupancy(5, alt), stored);
    }
    EXPECT_EQ(dm.CaptureSourceLabel(kNchrpSource), "NCHRP (no data)");
}

// Each sends and draws 0.9 of its trips to and from each other, until none are left.
TEST(InternalCapture, NeverTakesMoreTripsThanThereAre) {
    CaptureGroups groups;
    for (const auto& [id, trips] :
         {std::pair{2, TripCount{24, 11, 13}}, {3, {20, 10, 10}}, {4, {20, 10, 10}}})
        groups[static_cast<std::size_t>(id)].trips = trips;
    BalanceInternalCapture(groups, [](GroupPair) { return CaptureLink{{0.9, 0.9}}; });
    std::vector<std::pair<int, int>> internal;
    for (const int id : {2, 3, 4}) {
        const CaptureGroup& group = groups[static_cast<std::size_t>(id)];
        internal.push_back({group.intEnter, group.intExit});
    }
    // 9 from 2 to 3, 4 to 4 (of 13); 9 from 3 to 2, 1 to 4; 2 from 4 to 2 (of 11), 1 to 3
    EXPECT_EQ(internal, (std::vector<std::pair<int, int>>{{11, 13}, {10, 10}, {5, 3}}));
}

// Three vehicles with 1.25 persons each bring 4, who leave in 3.2.
TEST(InternalCapture, MayTakeAllTripsThatThereAre) {
    CaptureGroups groups;
    groups[2] = {.trips = {3, 0, 3}, .occupancy = 1.25};
    groups[3].trips = {20, 20, 0};
    BalanceInternalCapture(groups, [](GroupPair) { return CaptureLink{{1, 1}}; });
    EXPECT_EQ(groups[2].intExit, 3);
    EXPECT_EQ(groups[3].intEnter, 4);
}

TEST_F(TripEngine, NotesAndDrivewaysHoldBackWhatTheyBelongTo) {
    OpenSample();
    Answer({mrOk, mrOk});
    dm.DoRemovePhase(Phase("Shops"));
    dm.DoRemoveAlternative(MixedUse().alt);
    EXPECT_THAT(prompts.asked,
                testing::ElementsAre(
                    "This phase has driveways or notes of its own. Delete them first.",
                    "Transaction to delete alternative failed. Error : It has notes. Delete them "
                    "first."));
    EXPECT_EQ(dm.DoResultPhaseQuery(MixedUse(), kEvening).PhaseTotDataSet.added.total, 554);
    EXPECT_FALSE(dm.FHasChanged);
    const Id driveway = dm.Int("SELECT min(DrivewayID) FROM Driveway");
    const Id later = dm.DoInsertPhaseRecord(MixedUse().alt, "Later", Today());
    dm.DoInsertDrivewayPctRecord(MixedUse().alt, later, driveway, kEvening, 30, 40);
    dm.DoRemovePhase(later); // with its shares of other phases' driveways
    EXPECT_EQ(Phase("Later"), 0);

    dm.DoDeleteLandUse(LandUse("Market Hall")); // with its note
    dm.DoRemoveAlternative(MixedUse().alt);
    for (const char* table :
         {"Driveway", "DrivewayPct", "Distance", "Occupancy", "rlLandUsePassBy"})
        EXPECT_EQ(Count(table), 0) << table;
    EXPECT_EQ(Count("rlRate"), 3);
}

TEST_F(TripEngine, CopiesKeepRatesAndGetFreeNames) {
    OpenSample();
    const Id project = dm.FProject.ProjectID;
    dm.DoCopyAlternative("Alternative 4", project, MixedUse().alt);
    EXPECT_TRUE(dm.FHasChanged);
    EXPECT_EQ(dm.DoGetUniqueAlternativeName(project), "Alternative 5");
    const Scope copy{ResultLevel::Alternative, Alternative("Alternative 4")};
    EXPECT_EQ(dm.DoTimePeriodResultQuery(copy)[2].trips, (TripCount{834, 362, 472}));
    EXPECT_EQ(dm.DoTimePeriodResultQuery(copy)[2].PassBy, 151);
    EXPECT_EQ(dm.DoResultPhaseQuery(copy, kEvening).PhaseTotDataSet.added.total, 554);
    const Id homes = dm.Int("SELECT PhaseID FROM HarbekData_Phase WHERE AlternativeID = ? AND "
                            "PhaseName = 'Homes'",
                            copy.alt);
    const Rows driveways = dm.qryDriveways(copy.alt, homes, kEvening, {554, 221, 333});
    ASSERT_EQ(driveways.size(), 2u);
    EXPECT_EQ(driveways[0].Int("Enter"), 139); // 63 % of 221
    EXPECT_EQ(driveways[1].Int("Enter"), 82);
    dm.DoCopyLandUse(LandUse("Market Hall"));
    EXPECT_EQ(dm.DoGetLandUseName(dm.DoCopyLandUse(LandUse("Market Hall"))), "SHOPPING 2");

    Answer({mrOk});
    EXPECT_EQ(dm.DoAddLandUse(Phase("Shops"), "MARKET HALL", 1), -1);
    EXPECT_THAT(prompts.asked.back(), HasSubstr("Addition of land use was unsuccessful!  UNIQUE"));
}

TEST_F(TripEngine, FaultyCatalogueLinesAreNamedAndLeftOut) {
    catalogue.Append("HarbekData_PassBy.csv", "2,4,820,3,4,0;3,\n3,4,999,3,4,0.3,\n1000000,4,820,3,"
                                              "4,0.3,\n4,4\r\n\"5\",4,820,2,,0.5,3\r\n");
    Answer({mrOk});
    SqlConnection other;
    TdmData loaded(other, prompts, catalogue.path);
    for (const char* line : {"3: PassBy can't be", "4: FOREIGN KEY", "5: the id", "6: 2 cells"})
        EXPECT_THAT(prompts.asked.at(0),
                    HasSubstr(std::string("HarbekData_PassBy.csv, line ") + line));
    EXPECT_EQ(loaded.Text("SELECT group_concat(PassByID) FROM HarbekData_PassBy"), "1,5");
    EXPECT_EQ(loaded.DoInsertPassByRecord({820, kUserVersion, kEvening, 0.3}), 1000000);
    EXPECT_GT(loaded.Int("SELECT count(*) FROM vw_DropDowns WHERE Code = 710"), 0);
}

TEST_F(TripEngine, ASpreadsheetsCatalogueKeepsItsDecimalsAndLetters) {
    std::string file = FileContent(catalogue.path / "HarbekData_PassBy.csv");
    std::ranges::replace(file, ',', ';');
    PutFile(catalogue.path / "HarbekData_PassBy.csv", file + "2;4;820;2;;0,35;\r\n");
    catalogue.Append("luUnit.csv", FromDisplay("900,100 m² Fläche,2,1\n") + "901,Pokój ł,0,1\n");
    SqlConnection other;
    TdmData loaded(other, prompts, catalogue.path);
    EXPECT_EQ(loaded.Text("SELECT PassBy FROM HarbekData_PassBy WHERE PassByID = 2"), "0.35");
    EXPECT_EQ(loaded.DoGetUnitName(900) + loaded.DoGetUnitName(901), "100 m² FlächePokój ł");
}

TEST_F(TripEngine, NoFiguresAreShippedUnderAnEditionsName) {
    SqlConnection other;
    TdmData shipped(other, prompts, ShippedCatalogue());
    DoXMLReadProject(shipped, SampleProject());
    EXPECT_EQ(shipped.Int("SELECT count(*) FROM vw_Rate WHERE VersionStd"), 0);
    EXPECT_EQ(shipped.Int("SELECT count(*) FROM vw_PassBy WHERE VersionSource <> 'Example'"), 0);
    EXPECT_EQ(shipped.Int("SELECT count(*) FROM vw_InternalCapture WHERE SourceName <> 'Custom'"),
              0);
}
