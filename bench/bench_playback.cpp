// The 3D viewer without a screen, at 1280 x 720.
#include "Folders.h"
#include "RecordingWriter.h"
#include "RendererFactory.h"
#include "SafeFileWriter.h"
#include "ScenePainter.h"
#include "StringTable.h"
#include "TemporaryFolder.h"
#include <benchmark/benchmark.h>
#include <random>

namespace {

using namespace orvik;

// The sample with its town and shadows, from where its settings look
struct Sample {
    Sample() {
        const std::filesystem::path programs = ProgramFolder() / "../bin",
                                    stem = programs / "Sample Files/Harbor Rush Hour";
        surface->MakeCurrent(kSize);
        scene.Create();
        scene.Resize(kSize);
        scene.SetUnits(false);
        scene.models.ReadCatalogueFile(programs / "models/standard.mod");
        history.Open(stem.string() + ".s3d");
        (*history.GetBackground())[Background::Ground].Add(
            std::make_unique<Terrain>(history.GetExtents()));
        for (const std::string& line : Lines(ReadWholeFile(stem.string() + ".s3x"))) Apply(line);
        painter.show.shadows = true;
        Show(history.GetStartTime());
    }
    void Apply(const std::string& line) {
        StringTable keys;
        keys.Parse(line);
        if (keys.HasKey("xlookat"))
            scene.camera.SetView(GLVector::FromWorld(keys.GetVector("position")),
                                 GLVector::FromWorld(keys.GetVector("lookat")));
        if (!keys.HasKey("file")) return;
        auto& object = static_cast<Scenery&>(
            scenery.Add(std::make_unique<Scenery>(keys.GetString("file"), false)));
        object.mPosition = GLVector::FromWorld(keys.GetVector("trans"));
    }
    void Show(int time) {
        history.SetTime(gPlaybackTime = time);
        painter.Paint(history, *history.AcquireCurrentSlice(), scenery);
        surface->Present();
    }
    int Duration() const { return history.GetEndTime() - history.GetStartTime(); }

    static constexpr QSize kSize{1280, 720};
    std::unique_ptr<GlSurface> surface = MakeSurfaceWithoutScreen();
    GlNamePool names;
    Scene scene;
    RendererFactory renderers{scene};
    ScenePainter painter{scene, renderers};
    HistoryManager history{&renderers};
    TimeSlice scenery{&renderers};
};

void PlayingTheSample(benchmark::State& state) { // within 40 ms
    Sample sample;
    int played = 0;
    for (auto _ : state)
        sample.Show(sample.history.GetStartTime() + (played += 40) % sample.Duration());
}
BENCHMARK(PlayingTheSample)->Unit(benchmark::kMillisecond)->UseRealTime()->MinTime(3);

void Jumping(benchmark::State& state) { // within 100 ms
    Sample sample;
    std::minstd_rand random(1);
    for (auto _ : state)
        sample.Show(sample.history.GetStartTime() + int(random() % sample.Duration()));
}
BENCHMARK(Jumping)->Unit(benchmark::kMillisecond)->UseRealTime()->MinTime(2);

double ResidentMegabytes() {
    double pages = 0;
    std::ifstream("/proc/self/statm") >> pages >> pages;
    return pages * 4 / 1024;
}

// the memory at the end is that of the beginning
void ReadingBeyondTwoGiB(benchmark::State& state) {
    constexpr int kVehicles = 2000, kSlices = 8800;
    const TemporaryFolder folder;
    std::string traffic;
    for (int id = 1; id <= kVehicles; ++id) traffic += records::Eastbound(id, id * 200, 20);
    records::Write(folder / "long.s3d", "", kSlices, [&](int) { return traffic; });
    Scene scene;
    RendererFactory renderers(scene);
    HistoryManager history(&renderers);
    if (!history.Open(folder / "long.s3d")) return state.SkipWithError(history.Error().c_str());
    for (auto _ : state)
        for (int slice = 0; slice < kSlices; ++slice) {
            history.SetSliceTime(slice, 0);
            if (history.AcquireCurrentSlice()->ObjectCount() != kVehicles)
                return state.SkipWithError("A slice is not whole");
            for (int step = 0; step < 5; ++step) history.PrefetchStep();
            if (slice == 200) state.counters["MB early"] = ResidentMegabytes();
        }
    state.counters["MB at the end"] = ResidentMegabytes();
}
BENCHMARK(ReadingBeyondTwoGiB)->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
