#pragma once
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include "xml.h"
#include <gmock/gmock.h>

namespace trips {
inline void PrintTo(const TripCount& trips, std::ostream* out) {
    *out << trips.total << " = " << trips.enter << " in + " << trips.exit << " out";
}
} // namespace trips

namespace harbek {

constexpr TimeSlot kEvening{kWeekday, kPmStreet};
constexpr const char* kMadeUpManual = "Made-up Manual";

inline std::filesystem::path ShippedCatalogue() {
    return SourceFolder() / "resources/harbek10/catalogue";
}
inline std::filesystem::path SampleProject() {
    return SourceFolder() / "resources/harbek10/Quayside.hbf";
}

// The shipped catalogue and a made-up standard version (4) with rates for shops: two for the
// evening, as sub-tables give them.
struct MadeUpCatalogue : TemporaryFolder {
    MadeUpCatalogue() {
        std::filesystem::copy(ShippedCatalogue(), path);
        Append("luVersion.csv", "4,MADE,Made-up Manual,1\n");
        Append("Rate.csv", "1,4,820,,10,5,3,,2,,7,,50,50,31.5,,,,,,,,0,,,,\n"
                           "2,4,820,,10,5,3,6,2,,12,,51,60,1.25,,,,,,,,1,0.8,2,0.92,-1.5\n"
                           "3,4,820,,10,5,3,6,2,,3,,40,60,2.75,,,,,,,,1,,,,\n");
        Append("HarbekData_PassBy.csv", "1,4,820,3,6,0.25,\n");
    }
    void Append(const char* file, const std::string& lines) const {
        PutFile(path / file, FileContent(path / file) + lines);
    }
};

class TripTest : public testing::Test {
protected:
    void OpenSample() { DoXMLReadProject(dm, SampleProject()); }
    void NewProject() { dm.DoAddProjectFile({.DataVersionName = kMadeUpManual, .Name = "Test"}); }
    Id Alternative(const char* name) {
        return dm.Int("SELECT AlternativeID FROM HarbekData_Alternative WHERE AlternativeName = ?",
                      name);
    }
    Id Phase(const char* name) {
        return dm.Int("SELECT PhaseID FROM HarbekData_Phase WHERE PhaseName = ?", name);
    }
    Id LandUse(const char* name) {
        return dm.Int("SELECT LandUseID FROM HarbekData_LandUse WHERE LandUseName = ?", name);
    }
    Id Count(const std::string& table) { return dm.Int("SELECT count(*) FROM " + table); }
    Scope MixedUse() { return {ResultLevel::Alternative, Alternative("Mixed Use")}; }
    Id AddShops(const char* name, double size, const RateChoice& rate) {
        const Id id = dm.DoAddLandUse(dm.FProject.CurrentPhase, name, size);
        dm.ChooseRates(id, {rate});
        return id;
    }
    void Answer(std::initializer_list<int> results) {
        for (const int result : results) prompts.answers.push_back({result});
    }

    ScriptedPrompts prompts{};
    MadeUpCatalogue catalogue;
    TemporaryFolder folder;
    SqlConnection database;
    TdmData dm{database, prompts, catalogue.path};
};

} // namespace harbek
