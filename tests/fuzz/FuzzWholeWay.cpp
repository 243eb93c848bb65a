// FUZZ_SECONDS=60 FUZZ_SEED=1 fuzz_whole_way   spoils values inside the valid records of the samples and goes a user's whole way
// with each file: open, paint, results on the map, sheets, error check, edit, save, open again. No error window may come.
#include "ActivityLog.h"
#include "CommonExceptionsUnit.h"
#include "PonCombinedFileUnit.h"
#include "PonErrorCheckUnit.h"
#include "PonMainFrm.h"
#include "PonMapFrm.h"
#include "Prompts.h"
#include "SpoiltRecords.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <gtest/gtest.h>
#include <random>

namespace {

// Numbers of a data file
std::vector<Spoil> ChooseCells(const std::string& file, unsigned seed) {
    std::mt19937 random(seed);
    const char* values[] = {"0",      "-1",      "1",          "9",  "33",        "999",  "32767",
                            "-32768", "4450000", "2147483647", "*0", "*99999999", "0.001"};
    std::map<std::size_t, Spoil, std::greater<>> spoils; // the last first, so that the others stay in their places
    for (std::size_t count = 10 + random() % 60; spoils.size() < count;) {
        const std::size_t at = file.find(',', random() % file.size()) + 1, line = file.rfind('\n', at) + 1;
        const std::size_t length = file.find_first_not_of("0123456789.-", at) - at;
        if (at == 0 || length == 0 || length > 12) continue;
        const std::string value = values[random() % std::size(values)];
        spoils[at] = {at, length, value, file.substr(line, at - line) + " <- " + value};
    }
    std::vector<Spoil> list;
    for (const auto& [at, spoil] : spoils) list.push_back(spoil);
    return list;
}

struct NoFindings : TErrorCheckBase {
    void AddFinding(const std::string&, int, int, const std::string&) override {}
};

class WholeWay : public testing::Test {
protected:
    WholeWay() {
        SetActivityLogSink([](const std::string&, const std::string&) {});
        SetExceptionWindow([this](const TPontaraException& e, TExceptionLevel) {
            if (error.empty()) error = step + ": " + e.sExceptionMessage + " in " + e.sObjectMethod;
        });
        TfrmTimeTracker().SetIsGlobalDisabled(true);
        window.Start();
    }

    // The first error window on the way; empty for none.
    std::string Go(std::string file, std::span<const Spoil> spoils, unsigned seed) {
        for (const Spoil& spoil : spoils) file.replace(spoil.at, spoil.length, spoil.bytes);
        const std::filesystem::path spoilt = folder / (file.starts_with('[') ? "spoilt.csv" : "spoilt.pon");
        Step("new", [&] { net.ClearUpdate(); });
        PutFile(spoilt, file);
        error.clear();
        Step("open", [&] { window.OpenNetworkFile(spoilt); });
        Step("whole map", [&] { MapWnd->ZoomAllClick(); });
        for (const eGridInfo label : {giICU, giAverageDelay, static_cast<eGridInfo>(seed % (giHCM6thIntDelay + 1))})
            Step("labels " + std::to_string(label), [&] { window.GridInfoBtn(label); });
        Step("diagrams", [&] {
            NetTrans trans(net, false);
            net.mMapDiagramType = static_cast<eTextType>(seed % (ttHCM6thVC + 1));
            net.AddToNetworkCurChanges(NET_CHANGED_MAP_SETTINGS);
            trans.end();
        });
        for (int node = 1 + seed % 3; node <= 12; node += 3) Visit(node);
        Step("error check", [&] {
            NoFindings findings;
            TPontaraErrorCheck(findings).CheckPontaraForErrors(net, 0, "%any%");
        });
        Step("undo", [&] { net.undoMang.PerformUndo(); });
        Step("save", [&] { EXPECT_TRUE(net.SaveFileEx(folder / "saved.pon", false)); });
        Step("open again", [&] { net.OpenFile(folder / "saved.pon", true); });
        return error;
    }

    // Drops every spoilt value without which the error still comes.
    void Explain(const std::string& file, std::vector<Spoil> spoils, unsigned seed) {
        for (std::size_t chunk = (spoils.size() + 1) / 2; chunk > 0; chunk = chunk == 1 ? 0 : (chunk + 1) / 2)
            for (std::size_t from = 0; from < spoils.size() && spoils.size() > 1;) {
                std::vector<Spoil> fewer = spoils;
                fewer.erase(fewer.begin() + from, fewer.begin() + std::min(from + chunk, fewer.size()));
                if (!fewer.empty() && !Go(file, fewer, seed).empty())
                    spoils = fewer;
                else
                    from += chunk;
            }
        for (const Spoil& spoil : spoils) std::cout << "    " << spoil.description << std::endl;
    }

    std::string AsDataFile(const std::filesystem::path& network) {
        net.OpenFile(network, true);
        TCombinedFile(net).writeFile(folder / "whole.csv");
        return FileContent(folder / "whole.csv");
    }

private:
    template <typename Action> void Step(const std::string& name, Action action) {
        step = name;
        if (error.empty() || name == "new") Guarded(action);
    }

    void Visit(int id) {
        if (!net.NetNode(id)) return;
        Step("near map", [&] {
            MapWnd->MapPanel1->DoZoomScale(4);
            MapWnd->ZoomToInt(id);
        });
        for (int kind = cwLane; kind <= cwDetector; ++kind)
            Step("sheet " + std::to_string(kind),
                 [&] { window.DoOpenPropertyForm(static_cast<eChildWindow>(kind), id, 0, true, fvFullScreen); });
        Step("back to the map", [&] { window.DoOpenPropertyForm(cwMap, id, 0, true, fvSidePanel); });
        if (TCLaneGroup* group = net.NetNode(id)->GetLG(4, LN_THRU)) Step("edit", [&] { group->SetData(333, itVolume); });
    }

    TemporaryFolder folder;
    std::string step, error;
    TfrmPontaraMain window;
    TSNetwork& net = *window.FLoadedNetwork;
};

TEST_F(WholeWay, NoErrorWindowComes) {
    const std::string files[] = {FileContent(SampleFile("Harbor Boulevard.pon")), FileContent(SampleFile("Downtown.pon")),
                                 AsDataFile(SampleFile("Harbor Boulevard.pon"))};
    const std::time_t end = std::time(nullptr) + qEnvironmentVariableIntValue("FUZZ_SECONDS");
    std::set<std::string> seen;
    auto seed = static_cast<unsigned>(qEnvironmentVariableIntValue("FUZZ_SEED"));
    do {
        std::cout << "seed " << seed << std::endl; // the last one, should the program end here
        const std::string& file = files[seed % 5 < 3 ? seed % 5 : 0];
        const std::vector<Spoil> spoils = &file == &files[2] ? ChooseCells(file, seed) : ChooseSpoils(file, seed);
        if (const std::string problem = Go(file, spoils, seed); !problem.empty()) {
            ADD_FAILURE() << problem;
            if (seen.insert(problem).second) Explain(file, spoils, seed);
        }
        ++seed;
    } while (std::time(nullptr) < end);
}

} // namespace
