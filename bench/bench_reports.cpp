// "Lanes, Volumes, Timings" of 500 signals: as a PDF file within 10 s; a page of its preview within
// 200 ms, also near the end.
#include "NetworkGenerator.h"
#include "PonNetworkSUnit.h"
#include "PonReportUnit.h"
#include "Printer.h"
#include "ScriptedPrompts.h"
#include "StartWindows.h"
#include "TemporaryFolder.h"
#include <benchmark/benchmark.h>

namespace {

struct Town {
    Town() {
        StartWindows();
        NetTrans building(net, false);
        MakeGridNetwork(net, 20, 25);
        building.end();
        ChosenPrinter().name.clear();
        ChosenPrinter().askedFor = true;
    }

    IEditorHost host;
    IReportHost reportHost;
    TSNetwork net{host};
    TReportInfo selection{net};
};

void PrintAsPdf(benchmark::State& state) {
    Town town;
    const TemporaryFolder folder;
    for (auto _ : state) {
        const ScriptedPrompts prompts{{.files = {folder / "report.pdf"}}};
        TReportWriter writer(town.selection, town.net, town.reportHost);
        writer.DoRunReport();
        state.counters["pages"] = writer.DoCurOutputPage();
    }
}
BENCHMARK(PrintAsPdf)->Unit(benchmark::kSecond)->Iterations(1);

void TurnPageNearTheEnd(benchmark::State& state) {
    Town town;
    TReportWriter writer(town.selection, town.net, town.reportHost);
    writer.DoSetPreview(true);
    QImage image(1224, 1584, QImage::Format_RGB32); // a letter at 150 %
    const auto show = [&](int page) {
        image.fill(Qt::white);
        QPainter canvas(&image);
        canvas.setWindow(QRect({0, 0}, ChosenPrinter().Dots()));
        writer.DoSetPreviewPage(page);
        writer.DoRunReport({}, &canvas);
    };
    show(9999);
    int page = writer.DoCurOutputPage();
    for (auto _ : state) show(--page);
}
BENCHMARK(TurnPageNearTheEnd)->Unit(benchmark::kMillisecond)->Iterations(30);

} // namespace
