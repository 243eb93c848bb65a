// FUZZ_SECONDS=60 FUZZ_SEED=1 fuzz_whole_way   spoils values inside the valid records of the
// samples and goes a user's whole way with each file: open, paint, results on the map, sheets,
// time-space diagram, reports, traffic impact, error check, edit, save, open again. No error window
// may come. Each file gets its share of the sheets and reports.
#include "ActivityLog.h"
#include "CommonExceptionsUnit.h"
#include "MapLabels.h"
#include "PonCombinedFileUnit.h"
#include "PonErrorCheckUnit.h"
#include "PonMainFrm.h"
#include "PonMapFrm.h"
#include "PonReportUnit.h"
#include "PonTIAFrm.h"
#include "PonTIAReportFrm.h"
#include "PonTimeSpaceDiagramFrm.h"
#include "SpoiltRecords.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include "TrafficImpactCommands.h"
#include <gtest/gtest.h>
#include <QApplication>
#include <random>

namespace {

// Numbers of a data file
std::vector<Spoil> ChooseCells(const std::string& file, unsigned seed) {
    std::mt19937 random(seed);
    const char* values[] = {"0",      "-1",      "1",          "9",  "33",        "999",  "32767",
                            "-32768", "4450000", "2147483647", "*0", "*99999999", "0.001"};
    // the last first, so that the others stay in their places
    std::map<std::size_t, Spoil, std::greater<>> spoils;
    for (std::size_t count = 10 + random() % 60; spoils.size() < count;) {
        const std::size_t at = file.find(',', random() % file.size()) + 1,
                          line = file.rfind('\n', at) + 1;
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
        window.setFixedSize(640, 440); // painting takes most of the time
    }

    // The first error window on the way; empty for none.
    std::string Go(std::string file, std::span<const Spoil> spoils, unsigned seed) {
        for (const Spoil& spoil : spoils) file.replace(spoil.at, spoil.length, spoil.bytes);
        const std::filesystem::path spoilt =
            folder / (file.starts_with('[') ? "spoilt.csv" : "spoilt.pon");
        Step("new", [&] { net.ClearUpdate(); });
        PutFile(spoilt, file);
        error.clear();
        random.seed(seed);
        Step("open", [&] { window.OpenNetworkFile(spoilt); });
        Step("whole map", [&] { MapWnd->ZoomAllClick(); });
        for (const eGridInfo label :
             {giICU, giAverageDelay, static_cast<eGridInfo>(seed % (giHCM6thIntDelay + 1))})
            Step("labels " + std::to_string(label), [&] { window.GridInfoBtn(label); });
        Step("diagrams", [&] {
            NetTrans trans(net, false);
            net.mMapDiagramType = static_cast<eTextType>(seed % (ttHCM6thVC + 1));
            net.AddToNetworkCurChanges(NET_CHANGED_MAP_SETTINGS);
            trans.end();
        });
        for (int visit = 0; visit < 3; ++visit) Visit(1 + Pick(kIntersections));
        ShowTimeSpace(1 + Pick(kIntersections));
        WriteReports();
        if (net.mTIALines) StudyTrafficImpact();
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
        for (std::size_t chunk = (spoils.size() + 1) / 2; chunk > 0;
             chunk = chunk == 1 ? 0 : (chunk + 1) / 2)
            for (std::size_t from = 0; from < spoils.size() && spoils.size() > 1;) {
                std::vector<Spoil> fewer = spoils;
                fewer.erase(fewer.begin() + from,
                            fewer.begin() + std::min(from + chunk, fewer.size()));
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

    // The sample with a development whose traffic crosses all of it.
    std::string WithStudy(const std::filesystem::path& network) {
        net.OpenFile(network, true);
        TrafficImpactStudy& study = window.TrafficImpact()->study;
        TdmTIA& tables = study.dmTIA;
        tables.InsTIA(1, "study.tia");
        tables.PossMove = DoBuildMovementTable(net);
        TDevelopment development;
        development.Name = "Mall";
        tables.dmTIADevelopment.DoDevelopmentInsert(development);
        const int id = tables.dmTIADevelopment.FCurrentDevelopment.ID;
        DevelopmentTrips trips(tables, net, id);
        std::vector<int> ends;
        for (TCNode* node : net.Nodes())
            if (!node->IsIntersectionOrBend()) ends.push_back(node->mNodeId);
        for (const int node : {ends.front(), ends[1], ends.back()})
            trips.AddSitePoint(SiteKind::Origin, node);
        trips.AddSitePoint(SiteKind::Driveway, ends[ends.size() / 2]);
        tables.InsManualTG(id, TripGeneration::Of(130, 100, 30));
        IProgress silent;
        trips.DoCalcRoutes(silent);
        trips.DoCalcDistribution();
        CalcMovementVolumes(tables, net);
        study.SaveTIAFile(net);
        net.WriteTIAVolumeStructure(true);
        net.SaveFile(folder / "studied.pon", TCNetwork::SaveMode::Copy);
        return FileContent(folder / "studied.pon");
    }

    std::map<std::string, int> reached; // how often each window and report

private:
    static constexpr int kIntersections = 12; // that both samples have

    int Pick(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }

    template <typename Action> void Step(const std::string& name, Action action) {
        step = name;
        if (error.empty() || name == "new") Guarded(action);
    }

    void Open(eChildWindow kind, int node) {
        Step("window " + std::to_string(kind), [&] {
            window.DoSetCurrentI(node);
            window.DoOpenPropertyForm(kind, node, 0, true, fvFullScreen);
            if (Pick(4) == 0) QApplication::processEvents(); // paints
            ++reached["window " + std::to_string(window.DoGetCurFormType())];
        });
    }

    // As the user gets there: by the edition's button, and from its first sheet to those of the
    // other modes.
    void OpenHcmSheets(int node) {
        const auto request = static_cast<HCMRequest>(Pick(3));
        HCMSheet sheet;
        Step("HCM button", [&] { sheet = HCMSheetFor(*net.NetNode(node), request); });
        if (sheet.kind == cwNone || !sheet.obstacle.empty()) return;
        Open(sheet.kind, node);
        const bool bicycles = Pick(2) == 0;
        if (sheet.kind == cwHCM2010AutoForm)
            Open(bicycles ? cwHCM2010BicycleForm : cwHCM2010PedForm, node);
        if (sheet.kind == cwHCM6thAutoForm)
            Open(bicycles ? cwHCM6thBicycleForm : cwHCM6thPedForm, node);
        if (sheet.kind == cwHCM2010TWSCForm) Open(cwHCM2010TWSCPedForm, node);
        if (sheet.kind == cwHCM6thTWSCForm) Open(cwHCM6thTWSCPedForm, node);
    }

    void Visit(int id) {
        constexpr eChildWindow kSheets[] = {cwLane,     cwVolume,           cwTiming,
                                            cwPhase,    cwSimulate,         cwDetector,
                                            cwNodeEdit, cwVirtualController};
        if (!net.NetNode(id)) return;
        Step("near map", [&] {
            MapWnd->MapPanel1->DoZoomScale(4);
            MapWnd->ZoomToInt(id);
        });
        for (int sheet = 0; sheet < 2; ++sheet) Open(kSheets[Pick(std::size(kSheets))], id);
        OpenHcmSheets(id);
        if (TCLaneGroup* group = net.NetNode(id)->GetLG(4, LN_THRU))
            Step("edit", [&] { group->SetData(333, itVolume); });
        Step("back to the map",
             [&] { window.DoOpenPropertyForm(cwMap, id, 0, true, fvSidePanel); });
    }

    void ShowTimeSpace(int node) {
        Open(cwTimeSpace, node);
        if (auto* diagram = dynamic_cast<TTimeSpaceWnd*>(window.GetCurrentChildForm()))
            Step("time-space diagram", [&] {
                const auto options =
                    sTSSetOpts::FromBits(static_cast<uint16_t>(Pick(1 << legendOff)));
                diagram->SetShowOptions(options + sTSSetOpts{ShowUp, ShowDown});
                diagram->SetPercentile(
                    static_cast<eTSPercent>(Pick(options.Has(ShowBand) ? tsMax + 1 : tsMax)));
                QApplication::processEvents();
            });
        Step("back to the map",
             [&] { window.DoOpenPropertyForm(cwMap, node, 0, true, fvSidePanel); });
    }

    // Some as text, and the first page of another with its pictures.
    void WriteReports() {
        IReportHost host;
        TReportInfo selection(net);
        const auto choose = [&](int count) {
            selection.FReportTypeSet = {};
            for (int i = 0; i < count; ++i) {
                const auto report = static_cast<TReportType>(Pick(kReportTypes));
                selection.FReportTypeSet += report;
                ++reached["report " + std::to_string(report)];
            }
            return "reports " + std::to_string(selection.FReportTypeSet.ToBits());
        };
        Step(choose(1), [&] {
            QImage page(170, 220, QImage::Format_RGB32);
            QPainter painter(&page);
            TReportWriter writer(selection, net, host);
            writer.DoSetPreview(true);
            writer.DoRunReport({}, &painter);
        });
        Step(choose(5),
             [&] { TReportWriter(selection, net, host).DoRunReport(folder / "report.txt"); });
    }

    void StudyTrafficImpact() {
        TrafficImpactStudy& study = window.TrafficImpact()->study;
        Step("traffic impact", [&] {
            TfrmTIA tia(window, study);
            tia.show();
            if (tia.FCurDev.ID != 0) tia.DoCalcRoutes();
            const std::pair<QAction*, TIAPane*> panes[] = {
                {tia.dxTGBarBtn, tia.pnlHarbek},
                {tia.dxODBarButton, tia.pnlOrigin},
                {tia.dxRoutingBarButton, tia.pnlRouting},
                {tia.dxVolDistBarButton, tia.pnlTripDist},
                {tia.dxTripAssignBarButton, tia.pnlTripAssn}};
            for (const auto& [button, pane] : panes) {
                button->trigger();
                if (pane->isVisible()) pane->btnOK->click();
            }
            tia.btnSaveClose->trigger();
            ++reached["traffic impact"];
        });
        Step("traffic impact reports", [&] {
            TfrmTIAReport report(nullptr, study.dmTIA, net, {});
            report.DrivewayPages({});
            report.ImpactedPages({});
        });
    }

    std::mt19937 random;
    TemporaryFolder folder;
    std::string step, error;
    TfrmPontaraMain window;
    TSNetwork& net = *window.FLoadedNetwork;
};

TEST_F(WholeWay, NoErrorWindowComes) {
    const std::filesystem::path harbor = SampleFile("Harbor Boulevard.pon");
    const std::string plain = FileContent(harbor),
                      downtown = FileContent(SampleFile("Downtown.pon"));
    const std::string dataFile = AsDataFile(harbor), studied = WithStudy(harbor);
    const std::string* files[] = {&plain, &downtown, &dataFile, &plain,
                                  &plain, &dataFile, &studied};
    const std::time_t end = std::time(nullptr) + qEnvironmentVariableIntValue("FUZZ_SECONDS");
    const auto first = static_cast<unsigned>(qEnvironmentVariableIntValue("FUZZ_SEED"));
    std::set<std::string> seen;
    unsigned seed = first;
    do {
        std::cout << "seed " << seed << std::endl; // the last one, should the program end here
        const std::string& file = *files[seed % std::size(files)];
        const std::vector<Spoil> spoils =
            &file == &dataFile ? ChooseCells(file, seed) : ChooseSpoils(file, seed);
        if (const std::string problem = Go(file, spoils, seed); !problem.empty()) {
            ADD_FAILURE() << problem;
            if (seen.insert(problem.substr(problem.find(':'))).second) Explain(file, spoils, seed);
        }
        ++seed;
    } while (std::time(nullptr) < end);
    std::cout << seed - first << " files reached";
    for (const auto& [place, times] : reached) std::cout << "; " << place << ": " << times;
    std::cout << std::endl;
}

} // namespace
