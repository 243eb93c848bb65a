// One step of dragging an offset in the time-space diagram of 20 signals, with its repainting:
// within 16 ms. Beside it, the whole picture, as after the release.
#include "FakeMainWindow.h"
#include "NetworkGenerator.h"
#include "PonNetworkSUnit.h"
#include "PonTimeSpaceDiagramFrm.h"
#include "StartWindows.h"
#include "TimeSpaceView.h"
#include <benchmark/benchmark.h>
#include <QApplication>
#include <QMouseEvent>

namespace {

struct Diagram {
    explicit Diagram(bool ofBands) {
        MakeGridNetwork(net, 1, 20);
        net.mTimeSpaceVertScale = 1200; // all rows are seen
        net.TSShowOptions =
            (sTSSetOpts{ShowUp, ShowDown, showLinksUp, showLinksDown, ShowBlock, ShowDelays} +
             (ofBands ? ShowBand : sTSSetOpts()))
                .ToBits();
        main.panel.resize(1920, 1040);
        main.panel.show();
        window.SetAlign(alClient);
        window.show();
        window.SetNodeApproachNetwork(30, 4, &net);
        QApplication::processEvents();
    }
    void Mouse(QEvent::Type type, int x) {
        const QPointF point = window.View().Layout().diagram.topLeft() +
                              QPoint(x, window.Rows().mTSRowInfoArray.at(10).mRowY + 4);
        QMouseEvent event(type, point, point, Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(&window.View(), &event);
        QApplication::processEvents();
    }

    IEditorHost host;
    TSNetwork net{host};
    FakeMainWindow main{net};
    TTimeSpaceWnd window{main};
};

void DragOffset(benchmark::State& state) {
    StartWindows();
    Diagram diagram(state.range(0) != 0);
    diagram.Mouse(QEvent::MouseButtonPress, 100);
    int x = 100;
    for (auto _ : state) diagram.Mouse(QEvent::MouseMove, x = x % 1000 + 4);
    diagram.Mouse(QEvent::MouseButtonRelease, x);
}
BENCHMARK(DragOffset)->ArgName("bands")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void PaintAll(benchmark::State& state) {
    StartWindows();
    Diagram diagram(state.range(0) != 0);
    for (auto _ : state) diagram.window.View().repaint();
}
BENCHMARK(PaintAll)->ArgName("bands")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

} // namespace
