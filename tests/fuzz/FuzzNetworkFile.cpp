// fuzz_network_file SECONDS SEED FILE...   damages these network files at random, opens and uses
// what is left.
#include "ActivityLog.h"
#include "PonNodeUnit.h"
#include <chrono>
#include <fstream>
#include <iostream>
#include <iterator>
#include <random>
#include <sys/resource.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

class QuietHost : public INetworkHost {
    void Log(const std::string&, const std::string&) override {}
    void Warn(const std::string&) override {}
};

class Damage {
public:
    explicit Damage(unsigned seed) : random(seed) {}

    std::string operator()(std::string bytes) {
        for (std::size_t times = Pick(3) == 0 ? Pick(200) + 1 : Pick(4) + 1;
             times > 0 && bytes.size() > 32; --times)
            DamageOnce(bytes);
        return bytes;
    }

private:
    std::size_t Pick(std::size_t count) {
        return std::uniform_int_distribution<std::size_t>(0, count - 1)(random);
    }

    void DamageOnce(std::string& bytes) {
        const std::size_t at = Pick(bytes.size()),
                          length = std::min(bytes.size() - at,
                                            Pick(4) == 0 ? Pick(5000) + 1 : Pick(8) + 1);
        constexpr const char* kExtremes[] = {"\xFF\xFF", "\x7F\xFF", "\xFF\x7F",
                                             "\x01",     "\x80",     "\x0F\x27\x00\x00"};
        switch (Pick(6)) {
        case 0: bytes[at] = static_cast<char>(Pick(256)); break;
        case 1: bytes.replace(at, 1, 1, static_cast<char>(bytes[at] ^ (1 << Pick(8)))); break;
        case 2: {
            const std::string extreme = kExtremes[Pick(std::size(kExtremes))];
            bytes.replace(at, std::min(extreme.size(), bytes.size() - at), extreme);
            break;
        }
        case 3: bytes.erase(at, length); break;
        case 4: bytes.insert(Pick(bytes.size()), bytes.substr(at, length)); break;
        default:
            if (Pick(5) == 0) bytes.resize(at);
        }
    }

    std::mt19937 random;
};

// Whatever a file held, the operations that everybody calls must bear it. Errors of their own are
// fine.
template <typename Call> void Try(Call call) {
    try {
        call();
    } catch (const ArithmeticError&) {}
}

void Use(TCNetwork& net) {
    for (int id = 1; id <= kMaxNodeId; ++id) {
        TCNode* node = net.NetNode(id);
        if (!node) continue;
        Try([&] { node->CheckLinks(); });
        Try([&] { node->RecalcStage1(0); });
        for (int slot = 1; slot <= 9; ++slot) {
            int entry = 0, distance = 0;
            Try([&] { node->FindNextIntersection(slot, entry, false); });
            Try([&] { node->GetTimeDistEx(slot, distance, true); });
            Try([&] { node->GetLinkMainLanesNumber(slot, false); });
            for (int movement = 1; node->IsSignal() && movement <= 6; ++movement)
                Try([&] { static_cast<TCSignal*>(node)->GetLaneGroupTurnType(slot, movement); });
        }
        if (const TCTimePlan* plan = node->Plan()) {
            Try([&] { plan->GetTimePlanOffset(); });
            for (int phase = 1; phase <= kMaxPhaseId; ++phase) {
                int served = 0;
                Try([&] { plan->PhaseStr(phase, served); });
            }
        }
    }
    Try([&] { net.ListArterials(); });
    Try([&] { net.FindMaster(net.netCycle); });
    Try([&] { net.FindExts(); });
    TCNetwork copy(StoredClasses(), net.Host());
    Try([&] { copy.Assign(net); });
    Try([&] {
        for (TCNode* node : copy.Nodes()) node->ExchangeApproachesByAzimuth();
    });
}

} // namespace

int main(int argc, char** argv) {
    if (argc < 4) {
        std::cerr << "fuzz_network_file SECONDS SEED FILE...\n";
        return 2;
    }
    SetActivityLogSink([](const std::string&, const std::string&) {});
    std::vector<std::string> files;
    for (int i = 3; i < argc; ++i) {
        std::ifstream in(argv[i], std::ios::binary);
        files.emplace_back(std::istreambuf_iterator<char>(in), std::istreambuf_iterator<char>());
    }
    const fs::path folder = fs::temp_directory_path() / ("fuzz." + std::to_string(::getpid()));
    fs::create_directories(folder);
    const fs::path damaged = folder / "damaged.pon"; // stays there when a run ends badly

    QuietHost host;
    const Clock::time_point end = Clock::now() + std::chrono::seconds(std::stoi(argv[1]));
    unsigned seed = static_cast<unsigned>(std::stoul(argv[2]));
    std::chrono::milliseconds longest{};
    int runs = 0, opened = 0;
    for (; Clock::now() < end; ++seed, ++runs) {
        const std::string bytes = Damage(seed)(files[seed % files.size()]);
        std::ofstream(damaged, std::ios::binary) << bytes;
        const Clock::time_point start = Clock::now();
        TCNetwork net(StoredClasses(), host), again(StoredClasses(), host);
        if (net.LoadFile(damaged) == TCNetwork::LoadResult::Failed) continue;
        ++opened;
        Use(net);
        // What was read of it is a sound network again.
        const fs::path saved = folder / "saved.pon";
        if (net.SaveFile(saved) && again.LoadFile(saved) != TCNetwork::LoadResult::Loaded) {
            std::cerr << "seed " << seed << ": what was saved is damaged, see " << damaged << "\n";
            return 1;
        }
        longest = std::max(
            longest, std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - start));
    }
    rusage usage{};
    ::getrusage(RUSAGE_SELF, &usage);
    std::cout << runs << " files, " << opened << " opened; the longest took " << longest.count()
              << " ms, memory " << usage.ru_maxrss / 1024 << " MB; next seed " << seed << "\n";
    fs::remove_all(folder);
}
