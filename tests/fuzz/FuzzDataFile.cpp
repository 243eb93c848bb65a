// fuzz_data_file SECONDS SEED FILE...   damages these combined data files (CSV) cell by cell and
// line by line, opens them, saves what was read, and merges them into a network, which has to come
// back whole when the merge is undone.
#include "ActivityLog.h"
#include "NetworkBuilder.h"
#include "PonCombinedFileUnit.h"
#include "PonNetworkSUnit.h"
#include "TemporaryFolder.h"
#include <chrono>
#include <iostream>
#include <random>
#include <unistd.h>

namespace {

using Clock = std::chrono::steady_clock;

class QuietHost : public IEditorHost {
public:
    void Log(const std::string&, const std::string&) override {}
    void Warn(const std::string&) override {}
    bool IsLoaded(const TCNetwork& net) const override { return &net == loaded; }
    bool ReadDataFile(TSNetwork& net, const std::filesystem::path& file, bool merge) override {
        return TCombinedFile(net).ReadFile(file, merge);
    }
    bool WriteDataFile(TSNetwork& net, const std::filesystem::path& file) override {
        return TCombinedFile(net).writeFile(file);
    }
    const TCNetwork* loaded = nullptr;
};

class Damage {
public:
    explicit Damage(unsigned seed) : random(seed) {}

    std::string operator()(const std::string& text) {
        std::vector<std::string> lines;
        std::stringstream in(text);
        for (std::string line; std::getline(in, line);) lines.push_back(line);
        for (std::size_t times = Pick(4) == 0 ? Pick(300) + 1 : Pick(5) + 1;
             times > 0 && lines.size() > 3; --times)
            DamageOnce(lines);
        std::string damaged;
        for (const std::string& line : lines) damaged += line + '\n';
        return damaged;
    }

private:
    std::size_t Pick(std::size_t count) {
        return std::uniform_int_distribution<std::size_t>(0, count - 1)(random);
    }

    void DamageOnce(std::vector<std::string>& lines) {
        const std::size_t at = Pick(lines.size()), other = Pick(lines.size());
        switch (Pick(8)) {
        case 0: lines.erase(lines.begin() + static_cast<std::ptrdiff_t>(at)); break;
        case 1: lines.insert(lines.begin() + static_cast<std::ptrdiff_t>(at), lines[other]); break;
        case 2: std::swap(lines[at], lines[other]); break;
        default: DamageCell(lines[at]);
        }
    }
    void DamageCell(std::string& line) {
        constexpr const char* kValues[] = {
            "",      "0",         "-1",  "1",   "3",         "4",          "9999",
            "10000", "-5",        "32",  "33",  "99999999",  "*-5",        "*0",
            "*9999", "*99999999", "444", "17",  "214748364", "9999999999", "abc",
            "\"",    "\"1,2",     "1e9", "0.1", "32767",     "2",          "5"};
        std::vector<std::size_t> ends;
        for (std::size_t i = 0; i <= line.size(); ++i)
            if (i == line.size() || line[i] == ',') ends.push_back(i);
        const std::size_t cell = Pick(ends.size()), begin = cell == 0 ? 0 : ends[cell - 1] + 1;
        line.replace(begin, ends[cell] - begin, kValues[Pick(std::size(kValues))]);
    }

    std::mt19937 random;
};

std::string Bytes(TSNetwork& net, const TemporaryFolder& folder) {
    net.SaveFile(folder / "net.pon", TCNetwork::SaveMode::Copy);
    return FileContent(folder / "net.pon");
}

} // namespace

int main(int argc, char** argv) {
    if (argc < 4) {
        std::cerr << "fuzz_data_file SECONDS SEED FILE...\n";
        return 2;
    }
    SetActivityLogSink([](const std::string&, const std::string&) {});
    std::vector<std::string> files;
    for (int i = 3; i < argc; ++i) files.push_back(FileContent(argv[i]));
    const TemporaryFolder folder;
    const std::filesystem::path damaged =
        std::filesystem::temp_directory_path() / ("fuzz." + std::to_string(::getpid()) + ".csv");

    const Clock::time_point end = Clock::now() + std::chrono::seconds(std::stoi(argv[1]));
    unsigned seed = static_cast<unsigned>(std::stoul(argv[2]));
    std::chrono::milliseconds longest{};
    int runs = 0, opened = 0;
    for (; Clock::now() < end; ++seed, ++runs) {
        const std::string& whole = files[seed % files.size()];
        PutFile(damaged, Damage(seed)(whole)); // stays there when a run ends badly
        const Clock::time_point start = Clock::now();

        QuietHost host;
        TSNetwork net(host);
        host.loaded = &net;
        if (net.OpenFile(damaged) == TSNetwork::OpenResult::Opened) {
            ++opened;
            net.CalcNetMOEs(0);
            // Values below their limits rise to them when they are read for the first time.
            net.SaveFileEx(folder / "first.csv", false);
            net.OpenFile(folder / "first.csv");
            net.SaveFileEx(folder / "again.csv", false);
            net.OpenFile(folder / "again.csv");
            net.SaveFileEx(folder / "same.csv", false);
            if (FileContent(folder / "again.csv") != FileContent(folder / "same.csv")) {
                std::cerr << "seed " << seed << ": what was saved is not read as it was, see "
                          << damaged << "\n";
                return 1;
            }
            net.SaveFile(folder / "again.pon", TCNetwork::SaveMode::Copy);
            TCNetwork again;
            if (again.LoadFile(folder / "again.pon") != TCNetwork::LoadResult::Loaded) {
                std::cerr << "seed " << seed << ": what was saved is damaged, see " << damaged
                          << "\n";
                return 1;
            }
        }

        PutFile(folder / "whole.csv", whole);
        net.OpenFile(folder / "whole.csv");
        const std::string before = Bytes(net, folder);
        if (net.MergeDataFile(damaged)) {
            net.undoMang.PerformUndo();
            if (Bytes(net, folder) != before) {
                std::cerr << "seed " << seed << ": the merge is not undone, see " << damaged
                          << "\n";
                return 1;
            }
        }
        longest = std::max(
            longest, std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - start));
    }
    std::cout << runs << " files, " << opened << " opened; the longest took " << longest.count()
              << " ms; next seed " << seed << "\n";
    std::filesystem::remove(damaged);
}
