#include "CompanionCommands.h"
#include "ActivityLog.h"
#include "CommonMetricLogging.h"
#include "CompanionPrograms.h"
#include "FileStamp.h"
#include "Folders.h"
#include "NetworkFiles.h"
#include "PonCombinedFileUnit.h"
#include "PonMainFrm.h"
#include "PonMapFrm.h"
#include "Processes.h"
#include "ProgramMessages.h"
#include "Prompts.h"
#include "SafeFileWriter.h"
#include "SimMainFrm.h"

namespace {

namespace fs = std::filesystem;

// The simulation's window has no parent, so that either of the two can be in front. It ends with
// the editor all the same.
class SimulationLauncher : public QObject {
public:
    explicit SimulationLauncher(TfrmPontaraMain* editor) : QObject(editor), main(*editor) {}
    ~SimulationLauncher() override { delete window; }

    void actionLoadQuillonExecute() {
        // The simulation reads the network's file. What somebody else has put there is not
        // simulated for the user's own network, only for one that he reads. Nor does it read a CSV
        // file: such a network has to be saved as another kind first.
        const auto hasToBeSaved = [this] {
            const TSNetwork& network = *main.FLoadedNetwork;
            return HasExtension(main.NetworkFile(), "csv") ||
                   (network.SDWIsLocked() && network.FileIsReplaced());
        };
        if (!main.FollowOwner() || !main.AskSaveChanges(hasToBeSaved()) || hasToBeSaved()) return;
        if (window && window->isVisible()) {
            window->ComeToFront();
            window->TakeOverFile(main.NetworkFile());
            return;
        }
        window = new quillon::TQL7FrameWnd;
        window->setAttribute(Qt::WA_DeleteOnClose);
        window->setAttribute(Qt::WA_QuitOnClose, false);
        window->isReadOnly = [this](const fs::path& file) {
            return file == main.NetworkFile() && !main.FLoadedNetwork->SDWIsLocked();
        };
        window->editorsMap = [this] {
            return dynamic_cast<TMapWnd&>(*main.Map()).MapPanel1->size();
        };
        window->Start(main.NetworkFile());
    }

private:
    TfrmPontaraMain& main;
    QPointer<quillon::TQL7FrameWnd> window;
};

// ---- warrants ----

constexpr const char* kOstrel = "Ostrel 10"; // begins the title of its window

void HandToOstrel(const WindowAddress& window, const fs::path& volumes) {
    RaiseWindow(window);
    if (SendMessageTo(window, kImportNetworkMessage, volumes.string()).value_or(0) == 0)
        AddToActivityLog(kOstrel, "Failure running Ostrel 10.");
}

const char* WhyItDidNotStart(const fs::path& program) {
    std::error_code ignored;
    if (!fs::exists(program.parent_path(), ignored))
        return "Error: The specified path was not found.";
    if (!fs::exists(program, ignored)) return "Error: The specified file was not found.";
    if ((fs::status(program, ignored).permissions() & fs::perms::owner_exec) == fs::perms::none)
        return "Error: The .EXE file is invalid (non-Win32 .EXE or error in .EXE image).";
    return "Failure starting Ostrel 10.";
}

void StartOstrel(const fs::path& volumes) {
    const fs::path program = CompanionProgram("Ostrel10");
    if (StartProgram(program) == 0) {
        AddToActivityLog(kOstrel, '"' + FromDisplay(program.string()) + '"');
        return AddToActivityLog(kOstrel, WhyItDidNotStart(program));
    }
    WhenWindowAppears(kOstrel, std::chrono::seconds(15),
                      [volumes](const std::optional<WindowAddress>& window) {
                          if (window) HandToOstrel(*window, volumes);
                      });
}

// The last hand-over's file may be replaced. Any other of that name is its user's own, such as a
// table of counts.
class HandOverFile {
public:
    explicit HandOverFile(fs::path file)
        : file(std::move(file)),
          key(std::to_string(std::hash<std::string>()(this->file.string()))) {}

    bool MayBeReplaced() const {
        std::error_code ignored;
        if (!fs::exists(file, ignored) || Settings().ReadString(kWritten, key) == Stamp())
            return true;
        return Prompts().Message(
                   {.text = FromDisplay(file.string()) +
                            " exists already.\nReplace it with the volumes for Ostrel?",
                    .type = mtConfirmation,
                    .buttons = mbYes | mbNo,
                    .defaultResult = mrNo}) == mrYes;
    }
    void Remember() const { Settings().WriteString(kWritten, key, Stamp()); }

private:
    static constexpr const char* kWritten = "Volumes for Ostrel";
    std::string Stamp() const {
        std::error_code ignored;
        return std::to_string(fs::file_size(file, ignored)) + ' ' +
               std::to_string(LastWritten(file).time_since_epoch().count());
    }
    const fs::path file;
    const std::string key;
};

// What Ostrel reads is what is open, so only a change is saved first. A network that was read from
// a table of counts gets a file of its own, since the volumes take the table's name.
bool IsReadyForOstrel(TfrmPontaraMain& main) {
    main.DoFrameSaveData();
    const TSNetwork& network = *main.FLoadedNetwork;
    if (!network.mNetworkIsChanged && HasExtension(network.NetworkFileName, "pon")) return true;
    if (network.mNetworkIsChanged &&
        DontAskMessageDlg("OK to Save File\nFile will be saved for use with Ostrel.", mtInformation,
                          mbOK | mbCancel, "SaveQL") != mrOk)
        return false;
    return main.AskSaveChanges(true) && !network.NetworkFileName.empty();
}

// Beside the network; for somebody else's, among the user's documents. Ostrel keeps its study where
// the volumes lie, so no temporary folder will do.
fs::path VolumesForOstrel(const fs::path& network) {
    const fs::path beside = fs::path(network).replace_extension(".csv");
    if (MayWrite(beside)) return beside;
    return GetDefaultDocumentsFolder() / beside.filename();
}

} // namespace

void OpenSimulation(TfrmPontaraMain& main) {
    main.Kept<SimulationLauncher>().actionLoadQuillonExecute();
}

void OpenWarrants(TfrmPontaraMain& main) {
    LogUsageMetric(0, "LaunchOstrel", "Click", "None");
    TSNetwork& network = *main.FLoadedNetwork;
    if (!IsReadyForOstrel(main)) return;
    const fs::path volumes = VolumesForOstrel(network.NetworkFileName);
    const HandOverFile file(volumes);
    if (volumes == network.NetworkFileName || !file.MayBeReplaced()) return;
    if (!TCombinedFile(network).writeFile(volumes)) {
        Prompts().Message({"Could not write to " + FromDisplay(volumes.string()) + ".", mtError});
        return;
    }
    file.Remember();
    if (const auto window = FindWindowByTitlePrefix(kOstrel))
        HandToOstrel(*window, volumes);
    else
        StartOstrel(volumes);
}
