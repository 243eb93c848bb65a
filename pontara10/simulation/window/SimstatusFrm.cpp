#include "SimstatusFrm.h"
#include "ClockText.h"
#include "SimSchedulerUnit.h"
#include "StoredText.h"
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

namespace quillon {

namespace {

constexpr const char* kTimeFormat = "h:mm:ss A/P";
constexpr int32_t kMinute = 600;

constexpr std::pair<eSeedReason, const char*> kReasons[] = {
    {srNoFile, "Recording Reason: HST file not found."},
    {srFileCheckSum, "Recording Reason: Pontara file changed after recording."},
    {srVersion, "Recording Reason: Recorded with different build number."},
    {srNoStats, "Recording Reason: No statistics in history, maybe recording is partial."},
    {srSeedDirty, "Recording Reason: Dirty Seeding in history, file maybe changed."},
    {sr3dSeedDirty, "Recording Reason: 3d history file is missing or old."},
    {srTimeData, "Recording Reason: simulation uses PonTimingFrm data file."},
    {srFileChanged, "Recording Reason: Pontara file changed for quick simulation."}};

QLabel* AddValue(QFormLayout& rows, const char* caption) {
    auto* value = new QLabel;
    value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    value->setMinimumWidth(value->fontMetrics().horizontalAdvance("00:00:00 AA"));
    rows.addRow(caption, value);
    return value;
}

} // namespace

TfrmSimStatusWnd::TfrmSimStatusWnd(QWidget* map)
    : QFrame(map), captionPanel(new QLabel("Seeding Network")) {
    setAccessibleName("Simulating");
    setFrameShape(QFrame::StyledPanel);
    setAutoFillBackground(true);
    setCursor(Qt::ArrowCursor);
    QFont bold = font();
    bold.setBold(true);
    captionPanel->setFont(bold);

    auto* times = new QFormLayout;
    curTimeLbl = AddValue(*times, "Current Time:");
    EndTimeLbl = AddValue(*times, "Target Time:");
    auto* group = new QGroupBox("Vehicle Counts");
    auto* counts = new QFormLayout(group);
    EnteredLbl = AddValue(*counts, "Total Entered:");
    ExitedLbl = AddValue(*counts, "Total Exited:");
    ActiveLbl = AddValue(*counts, "In Network:");
    WaitingLbl = AddValue(*counts, "Denied Entry:");
    EnteredMinLbl = AddValue(*counts, "Entered Last Min:");
    ExitedMinLbl = AddValue(*counts, "Exited Last Min:");
    StoppedLbl = AddValue(*counts, "Stopped:");
    for (QFormLayout* form : {times, counts}) form->setVerticalSpacing(2);

    auto* buttons = new QHBoxLayout;
    const auto addButton = [&](const char* caption, const char* hint,
                               const std::function<void()>& event) {
        auto* button = new QPushButton(caption);
        button->setToolTip(hint);
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QPushButton::clicked, this, [&event] { event(); });
        buttons->addWidget(button);
        return button;
    };
    addButton("Stop", "Stop simulating (F2)", onStop);
    addButton("i", "Info about why recording is occurring.", onWhy)->setFixedWidth(32);

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(10, 8, 10, 10);
    rows->addWidget(captionPanel);
    rows->addLayout(times);
    rows->addWidget(group);
    rows->addLayout(buttons);
    rows->setSizeConstraint(QLayout::SetFixedSize);
    move(12, 12);
    hide();
}

void TfrmSimStatusWnd::Show(const std::string& cap, int32_t endTime) {
    captionPanel->setText(ShownText(cap));
    EndTimeLbl->setText(ClockText(endTime, kTimeFormat));
    EnteredMinLbl->clear();
    ExitedMinLbl->clear();
    minuteBegan.reset();
    show();
}

// It is called by the user's clock, at any time of the run: what was counted over more than a
// minute is shown as a minute's share.
void TfrmSimStatusWnd::UpdateWnd(TScheduler& scheduler) {
    const TCountInfo counts = scheduler.GetCountInfo();
    curTimeLbl->setText(ClockText(counts.curTime, kTimeFormat));
    ActiveLbl->setNum(counts.active);
    EnteredLbl->setNum(counts.entered);
    ExitedLbl->setNum(counts.exited);
    WaitingLbl->setNum(counts.mCountInfoWaiting);
    StoppedLbl->setNum(counts.stopped);
    if (!minuteBegan) minuteBegan = counts.curTime;
    const int32_t counted = counts.curTime - *minuteBegan;
    if (counted < kMinute) return;
    EnteredMinLbl->setNum(MulDiv(counts.enteredMin, kMinute, counted));
    ExitedMinLbl->setNum(MulDiv(counts.exitedMin, kMinute, counted));
    scheduler.NewMinCountInfo();
    minuteBegan = counts.curTime;
}

void LogSeedReasons(const TScheduler& scheduler) {
    for (const auto& [reason, line] : kReasons)
        if (scheduler.sdReason.Has(reason)) AddToSimActivityLog(scheduler.net, "", line);
}

} // namespace quillon
