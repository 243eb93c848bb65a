// Panning over an aerial picture of 100 million pixels: a whole view in under 30 ms, close by and
// from afar.
#include "Backgrounds.h"
#include "PonBackObj.h"
#include "TemporaryFolder.h"
#include <benchmark/benchmark.h>

static void PanOverLargePicture(benchmark::State& state) {
    constexpr int kSide = 10'000, kWidth = 1600, kHeight = 900;
    const TemporaryFolder folder;
    QImage picture(kSide, kSide, QImage::Format_RGB32);
    picture.fill(Qt::darkGreen);
    picture.save(QString::fromStdString(folder / "air.jpg"));
    SIM_BackObjList list;
    list.GetOrAddBackObj(folder / "air.jpg").SetBackObjBitmap(0, kSide, kSide, 0, 1, 1);

    const int scale = static_cast<int>(state.range(0)); // feet for four pixels
    Backgrounds backgrounds;
    QImage screen(kWidth, kHeight, QImage::Format_RGB32);
    int left = 0;
    const auto pan = [&] {
        left = (left + 13) % 1000;
        const WorldInfo view{left, kSide, left + kWidth * scale / 4, kSide - kHeight * scale / 4,
                             4,    scale};
        QPainter painter(&screen);
        backgrounds.Prepare(list, view, folder.path, false, [](const std::string&) {});
        backgrounds.Paint(list, view, painter);
    };
    pan(); // reads it
    for (auto _ : state) pan();
}
BENCHMARK(PanOverLargePicture)
    ->Arg(3)
    ->Arg(7)
    ->Arg(22)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(40);
