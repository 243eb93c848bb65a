#include "CountTable.h"
#include "StartWindows.h"
#include <benchmark/benchmark.h>
#include <QApplication>

// What a user feels while scrolling through 2,000 x 200 cells: a step and the painting that
// follows. 16 ms is one frame.

namespace {

CountTable& Table() {
    StartWindows();
    static auto* table = new CountTable; // lives as long as the program
    table->resize(1500, 950);
    table->show();
    table->SetTopRow(kFixed);
    table->SetLeftCol(kFixed);
    QApplication::processEvents();
    return *table;
}

template <typename Step> void Measure(benchmark::State& state, Step step) {
    CountTable& table = Table();
    int i = 0;
    for (auto _ : state) {
        step(table, i++);
        QApplication::processEvents();
    }
}

void OneLineDown(benchmark::State& state) {
    Measure(state, [](CountTable& table, int i) { table.SetTopRow(kFixed + i % 1900); });
}
void OneColumnRight(benchmark::State& state) {
    Measure(state, [](CountTable& table, int i) { table.SetLeftCol(kFixed + i % 160); });
}
void ThumbDragged(benchmark::State& state) { // everything is painted anew
    Measure(state, [](CountTable& table, int i) { table.SetTopRow(kFixed + i * 61 % 1900); });
}

BENCHMARK(OneLineDown)->Unit(benchmark::kMillisecond);
BENCHMARK(OneColumnRight)->Unit(benchmark::kMillisecond);
BENCHMARK(ThumbDragged)->Unit(benchmark::kMillisecond);

} // namespace
