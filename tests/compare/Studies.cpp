// compare_studies TRIPS.hbf WARRANTS.swn   prints the trips of a project, the warrants of a study,
// and the greens of emulated controllers
#include "ControllerRig.h"
#include "CsvExport.h"
#include "Folders.h"
#include "Prompts.h"
#include "WarrantRuleSet.h"
#include "xml.h"
#include <iostream>
#include <random>
#include <utility>

namespace {

void PrintTrips(const std::filesystem::path& project) {
    using namespace harbek;
    SqlConnection database;
    TdmData data(database, Prompts(), ProgramFolder() / "Catalogue");
    DoXMLReadProject(data, project);
    for (const SqlRow& alternative : data.Query("SELECT * FROM HarbekData_Alternative"))
        for (const Id day : {kWeekday, kSaturday, kSunday})
            for (Id period = 1; period <= 9; ++period) {
                const Id id = static_cast<Id>(alternative.Int("AlternativeID"));
                std::istringstream lines(TripsAsCsv(data, id, {day, period}));
                for (std::string line; std::getline(lines, line);)
                    std::cout << "trips\t" << alternative.Text("AlternativeName") << '\t' << day
                              << '\t' << period << '\t' << line << '\n';
            }
}

void PrintWarrants(const std::filesystem::path& file) {
    using namespace ostrel;
    const std::shared_ptr<Study> study = LoadStudy(file);
    for (const StandardName& standard : kStandardNames) {
        const auto rules = MakeRuleSet(standard.mode);
        for (const int32_t id : study->GetSortedIntersectionIds()) {
            const Intersection& intersection = *study->FindIntersection(id);
            rules->EvaluateAll(&intersection);
            for (int warrant = 0; warrant <= int(Warrant::AllWayStop); ++warrant)
                std::cout << "warrants\t" << warrant + 1 << '\t' << standard.name << '\t' << id
                          << '\t' << rules->IsMet(static_cast<Warrant>(warrant)) << '\n';
        }
    }
}

// Plans of eight phases with the reference phases and orders that people program, with light and
// with full traffic.
void PrintGreens(unsigned seed) {
    std::mt19937 dice(seed);
    const auto between = [&dice](int least, int most) {
        return std::uniform_int_distribution(least, most)(dice);
    };
    constexpr std::array<uint8_t, 2> kReferences[] = {{2, 6}, {4, 8}, {2, 2}, {6, 6}};
    const auto references = kReferences[seed % std::size(kReferences)];
    const int first = between(30, 60), second = between(30, 60), cycle = first + second;
    caldrin::ControllerRig rig;
    rig.Start([&](caldrin::ControllerDatabase& db) {
        db.coordModes = {.coordOperationalMode = 1,
                         .coordCorrectionMode = 2,
                         .coordMaximumMode = 4,
                         .coordForceMode = 3};
        db.pattern[0] = {uint16_t(cycle), uint16_t(between(0, cycle - 1)), 1, 1};
        for (const int left : {1, 3, 5, 7}) {
            const int length = left == 1 || left == 5 ? first : second,
                      split = between(13, length - 13);
            db.split[0].phase[left - 1] = {uint16_t(split), 1, false};
            db.split[0].phase[left] = {uint16_t(length - split), 1,
                                       std::ranges::count(references, left + 1) > 0};
            if (between(0, 2)) continue;
            uint8_t* order = &db.sequence[0].sequenceData[left / 5][(left - 1) % 4];
            std::swap(order[0], order[1]);
        }
    });
    const int calls = between(0, 2);
    std::array<bool, 9> shown{};
    for (int second10 = 0; second10 < 6 * cycle; ++second10) {
        for (int phase = 1; phase <= 8; ++phase)
            rig.Detector(8 * (phase - 1) + 1, calls == 2 || (calls == 1 && between(0, 99) < 3));
        rig.Seconds(1);
        for (int phase = 1; phase <= 8; ++phase)
            if (const bool green = rig.Channel(phase) == 4;
                std::exchange(shown[phase], green) != green)
                std::cout << "controller\t" << (green ? "green begins" : "green ends") << "\tplan "
                          << seed << "\tphase " << phase << "\tat " << second10 << '\n';
    }
}

} // namespace

int main(int count, char** arguments) {
    if (count != 3) return 2;
    SetProgramFolder(std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../../bin");
    PrintTrips(arguments[1]);
    PrintWarrants(arguments[2]);
    constexpr unsigned kPlans = 40;
    for (unsigned seed = 1; seed <= kPlans; ++seed) PrintGreens(seed);
}
