#include "CommonExceptionsUnit.h"
#include "CompanionPrograms.h"
#include "Processes.h"
#include "SimMainFrm.h"
#include <QApplication>

namespace quillon {

namespace {
// to this window: work a little; to the older viewer: let go of the history
constexpr int kIdleMessage = 1124;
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
    OpenNetworkFile(file, Update::QuickIfPossible);
    const bool seeded = scheduler.mHistoryManager.mHistoryManagerState.Has(HIST_STATE_SEEDED);
    if (scheduler.mFileIsReady && seeded && !scheduler.DataAvailable()) SyncPlayClick();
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
    // An empty one stands there as long as the network is open.
    const std::filesystem::path graphics = scheduler.m3DHistoryManager.PlaceOf(
        std::filesystem::path(network).replace_extension(".s3d"));
    if (std::error_code ignored;
        !exists(graphics, ignored) || scheduler.m3DHistoryManager.GetNumSlices() <= 1)
        return Log(
            "Orvik",
            "3D Graphics file not found. Select Animate->Create 3D Graphics File to generate.");

    const auto viewer = FindWindowByTitlePrefix("Orvik 10");
    if (!viewer) {
        if (StartProgram(CompanionProgram("Orvik10"), {graphics.string()}) == 0)
            Log("Orvik", "Trouble starting Orvik");
        return;
    }
    RaiseWindow(*viewer); // it may have something to ask first
    // it looks for the graphics beside that
    const std::filesystem::path named = graphics.parent_path() / network.filename();
    if (SendMessageTo(*viewer, kOpenNetworkMessage, named.string()).value_or(0) == 0)
        Log("Orvik", "Trouble starting Orvik");
}

} // namespace quillon
