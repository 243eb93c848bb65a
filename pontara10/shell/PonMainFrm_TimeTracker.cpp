// The clock of the time tracker with its buttons, beside the tabs.
#include "PonMainFrm.h"
#include "RibbonButton.h"

void TfrmPontaraMain::BuildTimeTracker() {
    const RibbonScheme scheme = ribbon->Scheme().OnBand();
    for (const char* name : {"dxbRecordTimeTracker", "dxbResumeTimeTracker", "dxbPauseTimeTracker"})
        ribbon->AddBesideTabs(new RibbonButton(Item(name), RibbonButton::PictureOnly, scheme));
    dxbTimeTrackerLabel = new QLabel("0:0:0 / 0:0:0");
    dxbTimeTrackerLabel->setToolTip("Time since the file was opened / total time on this file");
    dxbTimeTrackerLabel->setStyleSheet("color:" + scheme.text.name());
    // else it jumps
    dxbTimeTrackerLabel->setMinimumWidth(fontMetrics().horizontalAdvance("000:00:00 / 000:00:00"));
    dxbTimeTrackerLabel->setAlignment(Qt::AlignCenter);
    ribbon->AddBesideTabs(dxbTimeTrackerLabel);

    Item("dxbTimeTracker")->SetDown(!timeTracker.GetIsGlobalDisabled());

    connect(&tmrTimeTracker, &QTimer::timeout, this, [this] { ShowTrackedTime(); });
    tmrTimeTracker.start(1000);
    DoDisableTimeTrackerButtons(false, true);
}

void TfrmPontaraMain::RecordTimeTracker() {
    if (!timeTracker.DoOpenTimeTracker(NetworkFile())) return;
    network.mTimeTrackerAvailable = true;
    network.FTimeTrackerDisabled = 0;
    DoDisableTimeTrackerButtons(true, true);
}

void TfrmPontaraMain::ResumeTimeTracker() {
    timeTracker.DoResumeTimeTracker();
    DoDisableTimeTrackerButtons(timeTracker.IsTracking(), true);
}

void TfrmPontaraMain::PauseTimeTracker() {
    timeTracker.DoPauseTimeTracker();
    DoDisableTimeTrackerButtons(timeTracker.IsTracking(), true);
}

void TfrmPontaraMain::SwitchTimeTracker() {
    timeTracker.SetIsGlobalDisabled(!Item("dxbTimeTracker")->Down());
    DoDisableTimeTrackerButtons(timeTracker.IsTracking(), true);
}

void TfrmPontaraMain::ShowTrackedTime() {
    if (dxbTimeTrackerLabel->isHidden()) return;
    // its journal could not be written
    if (!timeTracker.IsTracking()) return DoDisableTimeTrackerButtons(false, true);
    dxbTimeTrackerLabel->setText(QString::fromStdString(timeTracker.DoSessionTimeToStr() + " / " +
                                                        timeTracker.DoTotalTimeToStr()));
}

// While the file's journal runs there are the clock and its two buttons, else the button that
// starts the journal; nothing of it when the user has turned the tracker off for all files.
void TfrmPontaraMain::DoDisableTimeTrackerButtons(bool fileTracking, bool /*global*/) {
    const bool disabled = timeTracker.GetIsGlobalDisabled();
    for (const char* name : {"dxbResumeTimeTracker", "dxbPauseTimeTracker"}) {
        Item(name)->setVisible(fileTracking && !disabled);
        Item(name)->setEnabled(fileTracking);
    }
    Item("dxbResumeTimeTracker")->SetDown(fileTracking && !timeTracker.IsPaused());
    Item("dxbPauseTimeTracker")->SetDown(fileTracking && timeTracker.IsPaused());
    Item("dxbRecordTimeTracker")->setVisible(!fileTracking && !disabled);
    Item("dxbRecordTimeTracker")->setEnabled(!fileTracking && !NetworkFile().empty());
    dxbTimeTrackerLabel->setVisible(fileTracking && !disabled);
    ShowTrackedTime();
}

// For a network that has been opened; without a file for a new one.
void TfrmPontaraMain::InitTimeTracker(const std::filesystem::path& file, bool readOnly) {
    timeTracker.DoCloseTimeTracker();
    network.mTimeTrackerAvailable = false;
    if (!timeTracker.GetIsGlobalDisabled() && !file.empty() && !readOnly &&
        !network.FTimeTrackerDisabled) {
        // the question's network
        setWindowTitle(QString::fromStdString(CaptionFor(NetworkFile(), network.SDWIsLocked())));
        network.mTimeTrackerAvailable = true;
        network.DisableTimeTracker(!timeTracker.DoOpenTimeTracker(file));
    }
    DoDisableTimeTrackerButtons(timeTracker.IsTracking(), true);
}

// The journal goes on beside the new file without a question; a file that had none may start one
// now.
void TfrmPontaraMain::RenameTimeTracker(const std::filesystem::path& file) {
    if (timeTracker.DoRenameTimeTracker(file)) return DoDisableTimeTrackerButtons(true, true);
    network.DisableTimeTracker(true);
    InitTimeTracker(file, false);
}
