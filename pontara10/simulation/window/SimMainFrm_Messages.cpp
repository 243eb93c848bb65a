#include "CommonExceptionsUnit.h"
#include "CompanionPrograms.h"
#include "Processes.h"
#include "Prompts.h"
#include "SafeFileWriter.h"
#include "SimMainFrm.h"
#include <QApplication>

namespace quillon {

namespace {
// to this window: work a little; to the older viewer: let go of the history
constexpr int kIdleMessage = 1124;

std::optional<THistoryInfo> RecordingIn(const std::filesystem::path& graphics) {
    try {
        std::ifstream file(graphics, std::ios::binary);
        if (const THistoryInfo header = ReadHistoryHeader(file); header.slicesStored > 1)
            return header;
    } catch (const EInOutError&) {} // there is no such file
    return std::nullopt;
}

} // namespace

int TQL7FrameWnd::AnswerMessage(const ProgramMessage& message) {
    bool done = false;
    Guarded([&] {
        if (message.number == kOpenNetworkMessage) done = TakeOverFile(message.text);
        if (message.number == kIdleMessage) AppIdle();
    });
    return done;
}

bool TQL7FrameWnd::TakeOverFile(const std::filesystem::path& file) {
    if (holds > 0 || QApplication::activeModalWidget()) {
        QApplication::beep();
        return false;
    }
    const Hold hold(*this);
    ComeToFront();
    if (reportsAwaitUser && IsOpen(file)) return true; // he gets them first
    if (IsUpToDate(file)) return true;
    if (scheduler.bRecordingMultiple && !IsOpen(file) &&
        Prompts().Message({.text = "Several runs of another network are being recorded.\n"
                                   "Stop them and simulate this one?",
                           .type = mtConfirmation,
                           .buttons = mbYes | mbNo,
                           .defaultResult = mrNo}) != mrYes)
        return true;
    OpenNetworkFile(file, Update::QuickIfPossible);
    const THistoryManager& history = scheduler.mHistoryManager;
    const bool hasOnlyBegun =
        history.mHistoryManagerState.Has(HIST_STATE_SEEDED) && history.GetNumSlices() == 1;
    if (scheduler.mFileIsReady && hasOnlyBegun) SyncPlayClick();
    return true;
}

void TQL7FrameWnd::StopDazUzor() {
    if (const auto viewer = FindWindowByTitlePrefix("DazUzor"))
        SendMessageTo(*viewer, kIdleMessage, "");
}

void TQL7FrameWnd::DazUzorClick() {
    if (scheduler.IsSeedingOrRecording()) return Log("Orvik", "Wait for recording to finish.");
    scheduler.StopScheduler();
    const std::filesystem::path network = mQuillonFrameNet.NetworkFileName;
    if (network.empty())
        return Log("Quillon", "Please create a simulation before launching Orvik.");
    const int run = scheduler.OpenRunIndex();
    const std::filesystem::path graphics = scheduler.m3DHistoryManager.PlaceOf(
        scheduler.m3DHistoryManager.MakeHistoryFileName(network, run));
    const std::optional<THistoryInfo> recording = RecordingIn(graphics);
    if (!recording)
        return Log("Orvik",
                   "3D Graphics file not found. Switch on \"Record 3D File\" and record the "
                   "simulation to generate it.");
    const bool isOld = !recording->HasSum(mQuillonFrameNet.GetCheckSum()) || IsSavedAnew() ||
                       !scheduler.HasSettingsOf(*recording);
    const int32_t lastSlice =
        recording->mHistInfoStartTime + kTicksPerSlice * (recording->slicesStored - 1);
    if (isOld || lastSlice < scheduler.GetEndHistTime())
        Log("Orvik",
            std::string("The 3D recording ") +
                (isOld ? "is of a former state of the network" : "ends before the simulation") +
                ". Switch on \"Record 3D File\" and record the simulation to renew it.");

    // It looks for the aerial picture's place beside them.
    if (graphics.parent_path() != network.parent_path()) {
        const std::filesystem::path beside = graphics.parent_path() / network.filename(),
                                    settings = TCNetwork::SideSettingsPath(beside);
        std::error_code ignored;
        std::filesystem::remove(settings, ignored);
        if (MakeNewFile(settings)) mQuillonFrameNet.SaveSideSettings(beside);
    }

    const auto viewer = FindWindowByTitlePrefix("Orvik 10");
    if (!viewer) {
        if (StartProgram(CompanionProgram("Orvik10"), {graphics.string()}) == 0)
            Log("Orvik", "Trouble starting Orvik");
        return;
    }
    RaiseWindow(*viewer); // it may have something to ask first
    // it looks for the graphics beside a network
    const std::filesystem::path named =
        run == 0 ? graphics.parent_path() / network.filename() : graphics;
    if (SendMessageTo(*viewer, kOpenNetworkMessage, named.string()).value_or(0) == 0)
        Log("Orvik", "Trouble starting Orvik");
}

} // namespace quillon
