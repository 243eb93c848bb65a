#include "RegionalFormats.h"
#include "TripFixture.h"
#include "XmlTree.h"
#include <random>
#include <regex>

using namespace harbek;
using testing::HasSubstr;

namespace {

struct DayFirstRegion {
    explicit DayFirstRegion(const char* shortDate) { SetRegional({shortDate}); }
    ~DayFirstRegion() { SetRegional({}); }
};

class TripFiles : public TripTest {
protected:
    std::filesystem::path SampleWith(const std::string& from, const std::string& to) {
        std::string text = FileContent(SampleProject());
        EXPECT_NE(text.find(from), std::string::npos) << from;
        PutFile(file, text.replace(text.find(from), from.size(), to));
        return file;
    }
    const std::filesystem::path file = folder / "project.hbf";
};

} // namespace

TEST_F(TripFiles, ReopenedInAnotherRegionAndSavedAgainNothingHasMoved) {
    const DayFirstRegion region("dd.MM.yyyy");
    SqlConnection other;
    TdmData fresh(other, prompts, ShippedCatalogue());
    DoXMLReadProject(fresh, SampleProject());
    DoXMLWriteProject(fresh, file);
    EXPECT_EQ(FileContent(file), FileContent(SampleProject()));
}

TEST_F(TripFiles, AnyNameComesBackAndNoneChangesAStatement) {
    const std::string odd = "'); DROP TABLE Note; -- \"< > & Żółć\"";
    NewProject();
    dm.FProject.Name = "  ";
    dm.FProject.Description = odd;
    dm.DoChangeAlternativeName(odd, dm.FProject.CurrentAlt);
    dm.DoUpdatePhase("", Today(), dm.FProject.CurrentPhase);
    dm.DoCreateNewVersionSource(odd);
    dm.DoCreateDefaultPassByValues(AddShops(odd.c_str(), 12.7, {2, 1.25}), 820, 4);
    dm.DoInsertNote({}, odd + "\n\n two\n", odd, Today(), "Project");
    DoXMLWriteProject(dm, file);
    DoXMLReadProject(dm, file);
    EXPECT_EQ(dm.FProject.Description, odd);
    EXPECT_EQ(dm.qryNote().at(0).Text("NoteText"), odd + "\n\n two\n");
    EXPECT_EQ(dm.DoCalcTrips(LandUse(odd.c_str()), kEvening).total, 20); // 1.25 x 12.7 x 1.25
    EXPECT_EQ(dm.DoGetPassByAmount(LandUse(odd.c_str()), kEvening), 0.25);
}

TEST_F(TripFiles, TheResultsSectionCoversEveryPhaseInTheOrderOfTheirDates) {
    OpenSample();
    const Id alt = MixedUse().alt,
             early = dm.DoInsertPhaseRecord(alt, "Clearing", EncodeDateTime({2030, 12, 1}));
    dm.DoAddLandUse(early, "No rates yet", 3);
    DoXMLWriteProject(dm, file);
    const auto read = trips::ReadTripResults(*ReadXmlFile(file)).value();
    EXPECT_EQ(read, CollectTripResults(dm));
    const auto& mixed = read.alternatives.at(0);
    EXPECT_EQ(mixed.volumes.at(1).totals.added, (TripCount{554, 221, 333}));
    EXPECT_EQ(mixed.phases.at(0).landUses.at(0).name, "No rates yet");
    EXPECT_EQ(mixed.throughPhases.at(0).volumes.size(), 2u); // the shops bring the Saturday
    EXPECT_EQ(mixed.throughPhases.at(1).name, "Through Phase: Shops");
    EXPECT_EQ(mixed.throughPhases.at(1).volumes.at(1).totals.added, (TripCount{454, 158, 296}));
    EXPECT_EQ(mixed.landUseTrips.at(1).landUses.size(), 5u);

    dm.DoUpdatePhase("Homes", EncodeDateTime({2032, 6, 1}), Phase("Homes")); // that of the shops
    const auto sameDay = CollectTripResults(dm).alternatives.at(0);
    EXPECT_EQ(sameDay.throughPhases.at(1).landUses, mixed.throughPhases.at(1).landUses);
}

TEST_F(TripFiles, ADamagedProjectIsRefusedWithItsReasonAndTheOpenOneStays) {
    NewProject();
    AddShops("Mine", 200, {2});
    const std::array<const char*, 3> cases[] = {
        {"</HARBEK9.0>", "", "Line "},
        {"<UnitSize>236<", "<UnitSize>23b<",
         "Alternative1/Phase3/LandUse1/UnitSize is not a number"},
        {"<NumberNotes>2<", "<NumberNotes>3<", "Notes/NoteRecord3 is missing"},
        {"<TitleID>Apartments<", "<TitleID>Castles<",
         "[Castles], which the catalogue does not hold"},
        {"<RateID>1000000</RateID>\n      <AdjFactor>", "<RateID>77</RateID><AdjFactor>",
         "standard rate 77"},
        {"<LandUseID>2<", "<LandUseID>99<", "names nothing that the file holds"},
        {"<VersionStd>false<", "<VersionStd>true<", "A custom rate can't belong"},
        {"<ICTimeID>4<", "<ICTimeID>9<", "fki_InternalCapture_ICTimeID"},
        {"<Occupancy>1.4<", "<Occupancy>-1<", "at least 0.01"}};
    for (const auto& [from, to, reason] : cases) {
        EXPECT_THAT([&] { DoXMLReadProject(dm, SampleWith(from, to)); },
                    testing::ThrowsMessage<TPonError>(HasSubstr(reason)));
        EXPECT_EQ(dm.FProject.Name, "Test");
        EXPECT_TRUE(dm.FHasChanged && dm.FProject.FileName.empty());
        EXPECT_EQ(
            dm.DoResultPhaseQuery({ResultLevel::Alternative, dm.FProject.CurrentAlt}, kEvening)
                .PhaseTotDataSet.added.total,
            250);
        EXPECT_EQ(Count("Rate"), 3);
    }
}

TEST_F(TripFiles, SpoiltValuesAreRefusedOrSavedAgain) {
    const std::string sample = FileContent(SampleProject());
    const std::regex number(">[0-9.]+<");
    const std::vector<std::smatch> values(
        std::sregex_iterator(sample.begin(), sample.end(), number), {});
    const char* spoilt[] = {">0<", ">-1<", ">3<", ">2147483647<", ">1e300<", ">0.004<"};
    std::mt19937 random(1);
    for (int round = 0; round < 40; ++round) {
        const std::smatch& value = values[random() % values.size()];
        PutFile(file, std::string(sample).replace(value.position(), value.length(),
                                                  spoilt[random() % std::size(spoilt)]));
        prompts.answers = {{mrOk}};
        try {
            DoXMLReadProject(dm, file);
        } catch (const TPonError&) { continue; }
        EXPECT_NO_THROW(DoXMLWriteProject(dm, file))
            << value.prefix().str().substr(value.position() - 60);
    }
}

TEST_F(TripFiles, TripsBeyondCountingDoNotKeepTheWorkFromBeingSaved) {
    NewProject();
    AddShops("Vast", 99999999, {3, 50});
    Answer({mrOk});
    DoXMLWriteProject(dm, file);
    EXPECT_THAT(prompts.asked.at(0), HasSubstr("[Vast]"));
    EXPECT_FALSE(trips::ReadTripResults(*ReadXmlFile(file)));
    DoXMLReadProject(dm, file);
    EXPECT_NE(LandUse("Vast"), 0);
}

TEST_F(TripFiles, CaptureRatesOfOneProjectDoNotStayForTheNext) {
    dm.DoInsertCustomICRate({1, 5}, 2, {0.5, 0.5});
    NewProject();
    EXPECT_EQ(dm.DoGetICRates(kCustomSource, 2, {1, 5}).exit, 0);
}

TEST_F(TripFiles, OtherTripsThanTheProjectWasSavedWithAreTold) {
    NewProject();
    AddShops("Corner", 64, {2}); // 1.25 each in the evening
    DoXMLWriteProject(dm, file);
    const auto rate = [](const char* title, const char* id, const char* average) {
        return std::string("2,4,") + title + ",,10,5,3,6," + id + ",,12,,51,60," + average + ",";
    };
    for (const auto& [theirs, told] : {std::pair{rate("310", "7", "1.25"), false}, // the same trips
                                       {rate("310", "7", "0.6"), true}}) {
        const MadeUpCatalogue colleagues;
        std::string rates = FileContent(colleagues.path / "Rate.csv");
        const std::string ours = rate("820", "2", "1.25");
        PutFile(colleagues.path / "Rate.csv", rates.replace(rates.find(ours), ours.size(), theirs));
        SqlConnection other;
        TdmData fresh(other, prompts, colleagues.path);
        if (told) Answer({mrOk});
        DoXMLReadProject(fresh, file);
        EXPECT_EQ(prompts.asked.size(), told ? 1u : 0u);
    }
    EXPECT_THAT(prompts.asked.at(0), HasSubstr("\nAlternative 1\n"));
}

TEST_F(TripFiles, OnlyPassBySharesThatAProjectUsesReplaceTheUsersOwn) {
    NewProject();
    const auto share = [this](Id title) {
        return dm
            .Query("SELECT PassBy FROM HarbekData_PassBy WHERE TitleID = ? AND VersionID = ?",
                   title, kUserVersion)
            .at(0)
            .Real(0);
    };
    const Id used = dm.DoInsertPassByRecord({820, kUserVersion, kEvening, 0.30});
    dm.DoInsertPassByRecord({310, kUserVersion, kEvening, 0.30});
    dm.DoInsertLandUsePassByRecord(AddShops("Corner", 64, {2}), used);
    DoXMLWriteProject(dm, file);
    for (const Id title : {820, 310})
        dm.DoInsertPassByRecord({title, kUserVersion, kEvening, 0.36});
    DoXMLReadProject(dm, file);
    EXPECT_EQ(std::pair(share(820), share(310)), std::pair(0.30, 0.36));
}

TEST_F(TripFiles, CustomRatesTravelWholeOrNotAtAll) {
    OpenSample();
    DoXMLExportCustomRates(dm, file);
    const std::string exported = FileContent(file);
    SqlConnection other;
    TdmData fresh(other, prompts, ShippedCatalogue());
    PutFile(folder / "bad.hbx",
            std::regex_replace(exported, std::regex("<PassBy>0.15"), "<PassBy>"));
    EXPECT_THROW(DoXMLImportCustomRates(fresh, folder / "bad.hbx"), XmlError);
    EXPECT_EQ(fresh.Int("SELECT count(*) FROM Rate"), 0);
    for (int twice = 0; twice < 2; ++twice) DoXMLImportCustomRates(fresh, file);
    DoXMLExportCustomRates(fresh, file);
    EXPECT_EQ(FileContent(file),
              std::regex_replace(exported, std::regex("<VersionID>5<"), "<VersionID>4<"));
}

TEST(TripDates, OlderFormsAreRead) {
    const DayFirstRegion region("dd/MM/yyyy");
    for (const char* text : {"2012-03-25", "25/03/2012", "25/3/2012 14:30:00", "03/25/2012"})
        EXPECT_EQ(IsoDate(DoGetDate(text)), "2012-03-25") << text;
    for (const char* text : {"13/13/2012", "25.03.2012", ""})
        EXPECT_GE(DoGetDate(text), Today() - 1) << text;
}
