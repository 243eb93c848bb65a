#include "TripResults.h"
#include "XmlTree.h"
#include <gmock/gmock.h>

using namespace trips;

namespace {

const std::string kDay = "Weekday Average Daily Trips", kPeak = "Weekday PM Peak Hour of Generator";

TripResults ThreePhases() {
    const auto scope = [](int id, const std::string& name, int trips) {
        const PhaseTotals totals{
            {trips, 60, trips - 60}, {9, 5, 4}, {14, 7, 7}, {trips - 23, 48, trips - 71}};
        return TripResults::Scope{
            id, name, EncodeDateTime({2030 + id, 3, 4}), {kDay, kPeak}, {}, {{kPeak, totals}}};
    };
    TripResults::Alternative north{scope(4, "North & \"new\"", 400)};
    north.phases = {scope(7, "First", 110), scope(5, "Second", 130), scope(6, "Third", 160)};
    north.phases[0].landUses = {{21, 820, "Shops", 12.75, "1000 sq ft"}};
    north.throughPhases = {scope(0, "Through Phase: Second", 240)};
    north.landUseTrips = {{kPeak, {{21, {110, 60, 50}}}}};
    return {"Quay", "By the water", {north}};
}

XmlElement Written() {
    XmlElement root("HARBEK9.0");
    WriteTripResults(ThreePhases(), root);
    return root;
}

XmlElement& Half(XmlElement& root, const char* half) {
    return *root.Find("TIA")->Find(half)->Find("Alternative1");
}

} // namespace

TEST(TripResults, ComeBackAsTheyWereWritten) {
    EXPECT_EQ(ReadTripResults(*ParseXml(WriteXml(Written()))), ThreePhases());
    EXPECT_EQ(ReadTripResults(XmlElement("HARBEK9.0")), std::nullopt);
}

TEST(TripResults, OlderFilesWithOtherOrdersDatesAndEmptyEntriesSayTheSame) {
    XmlElement root = Written();
    XmlElement &structure = Half(root, "Project"), &volume = Half(root, "Volume");
    structure.SetAttribute("CompDate", "3/4/2034 2:30:00 PM");
    structure.Find("UpTo2")->SetAttribute("CompDate", "47546,5");
    structure.Find("Phase1")->Find("LandUse1")->SetAttribute("Size", "12,75");
    std::swap(volume.Find("Phase1")->name, volume.Find("Phase3")->name);
    XmlElement& time = *volume.Find("LandUse")->Find("Time1");
    time.Add("LandUse2").attributes = time.Find("LandUse1")->attributes;
    time.Find("LandUse1")->SetAttribute("ID", "0");
    EXPECT_EQ(ReadTripResults(root), ThreePhases());
}

TEST(TripResults, DamageIsNamedByItsPlace) {
    XmlElement root = Written();
    Half(root, "Volume").Find("Time1")->Find("PassBy")->SetAttribute("Exit", "7x");
    EXPECT_THAT([&] { ReadTripResults(root); }, testing::ThrowsMessage<XmlError>(testing::HasSubstr(
                                                    "Volume/Alternative1/Time1/PassBy/@Exit")));
}
