#include "NetworkGenerator.h"
#include "PonNodeUnit.h"
#include <benchmark/benchmark.h>
#include <malloc.h>

// 2,000 signals with four full legs each: opens and saves in less than 250 ms, and takes less than
// four times the file's size in memory.

namespace {

namespace fs = std::filesystem;

class NetworkFile : public benchmark::Fixture {
public:
    void SetUp(const benchmark::State&) override {
        fs::create_directories(folder);
        MakeGridNetwork(net, 40, 50);
        net.SaveFile(file);
    }
    void TearDown(const benchmark::State&) override {
        net.clear();
        fs::remove_all(folder);
    }

    TCNetwork net;
    fs::path folder = fs::temp_directory_path() / "bench.network", file = folder / "grid.pon";
};

BENCHMARK_F(NetworkFile, Open)(benchmark::State& state) {
    TCNetwork read;
    const auto before = ::mallinfo2();
    for (auto _ : state) read.LoadFile(file);
    const auto after = ::mallinfo2();
    const double bytes = static_cast<double>(after.uordblks + after.hblkhd) -
                         static_cast<double>(before.uordblks + before.hblkhd);
    state.counters["file MB"] = static_cast<double>(fs::file_size(file)) / 1e6;
    state.counters["memory / file"] = bytes / static_cast<double>(fs::file_size(file));
}

BENCHMARK_F(NetworkFile, Save)(benchmark::State& state) {
    for (auto _ : state) net.SaveFile(file);
}

} // namespace
