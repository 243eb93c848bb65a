// FUZZ_SECONDS=60 FUZZ_SEED=1 fuzz_simulation   spoils the network, the settings or the history of
// a sample, then records, plays, draws and drives on. It may be refused or stop with a message; it
// must not crash or hang.
#include "IniFile.h"
#include "Prompts.h"
#include "ScriptedPrompts.h"
#include "SimErrchkUnit.h"
#include "SimulationTest.h"
#include "SimVehTypesUnit.h"
#include "SpoiltRecords.h"

namespace quillon {

namespace {

struct Agreeing : ScriptedPrompts {
    Agreeing() : ScriptedPrompts({}) {}
    int Message(const MessagePrompt& prompt) override { return DefaultResult(prompt.buttons); }
};

class SpoiltRun : public SimulationRig {
public:
    explicit SpoiltRun(unsigned seed) : random(seed) {
        std::string network =
            FileContent(SampleFile(seed % 4 == 3 ? "Downtown.pon" : "Harbor Boulevard.pon"));
        if (seed % 3 == 0)
            for (const Spoil& spoil : ChooseSpoils(network, seed))
                network.replace(spoil.at, spoil.length, spoil.bytes);
        PutFile(File(".pon"), network);
        if (net.LoadSNetworkFile(File(".pon")) <= 0) return;
        if (!TQuillonErrorCheck(*this, "", Sorting::Disabled).CheckQuillonForErrors(net)) return;
        Open();
        Schedule(25, 8);
        if (seed % 3 == 1) SpoilSettings();
        scheduler.mToRecord3d = scheduler.mWriteVehTrajectoryFile = seed % 2;
        Record();
        if (seed % 3 == 2) SpoilHistory();
        Play();
    }

private:
    void SpoilSettings() {
        scheduler.gVehicleTypes->SaveDriverVehicles();
        const char* values[] = {"0",          "-1",          "1",     "7",   "33", "32767",
                                "2147483647", "-2147483648", "1e300", "nan", ""};
        IniFile settings(File(".sim"));
        IniFile::Batch batch(settings);
        for (const std::string& section : settings.ReadSections())
            for (const std::string& key : settings.ReadSection(section))
                if (random() % 6 == 0 && key != "InUse" && key != "Number" &&
                    key != "Duration") // which only take long
                    settings.WriteString(section, key, values[random() % std::size(values)]);
        batch.Finish();
        Open();
    }

    void SpoilHistory() {
        std::string bytes = FileContent(File(".hst"));
        THistoryInfo header;
        std::memcpy(&header, bytes.data(), sizeof header);
        const auto records = static_cast<std::size_t>(header.StatOffset - kHistoryRecordsOffset);
        for (int strike = 0; strike < 60; ++strike)
            bytes[kHistoryRecordsOffset + random() % records] =
                static_cast<char>(random() % 2 ? random() % 12 : random());
        Open();
        PutFile(File(".hst"), bytes);
    }

    void Play() {
        for (int slice = scheduler.mHistoryManager.GetNumSlices() - 2; slice >= 0; slice -= 2) {
            scheduler.SeekHistory(scheduler.mHistoryManager.SliceTimeById(slice));
            SIM_Scene scene;
            scheduler.DrawScene(scene, 50, false);
            scheduler.DrawStatics(scene, static_cast<eMapDisplay>(random() % 9), false, -1);
            scheduler.StartPlayAndRecordMode(100);
            LetPass(1000);
            scheduler.StopScheduler();
        }
    }

    std::mt19937 random;
};

} // namespace

TEST_F(SimulationTest, NothingSpoiltBreaksIt) {
    const Agreeing prompts;
    const std::time_t end = std::time(nullptr) + qEnvironmentVariableIntValue("FUZZ_SECONDS");
    auto seed = static_cast<unsigned>(qEnvironmentVariableIntValue("FUZZ_SEED"));
    do {
        std::cout << "seed " << seed << std::endl; // the last one, should the program end here
        try {
            const SpoiltRun run(seed++);
            for (const std::string& line : std::set(run.log.begin(), run.log.end()))
                std::cout << "    " << line << std::endl;
        } catch (const std::exception& error) {
            std::cout << "    raised: " << error.what() << std::endl;
        }
    } while (std::time(nullptr) < end);
}

} // namespace quillon
