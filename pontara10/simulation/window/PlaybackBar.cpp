#include "PlaybackBar.h"
#include "ClockText.h"
#include "PictureStore.h"
#include "RibbonScheme.h"
#include "SimUnits.h"
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QSlider>
#include <QStyle>
#include <QToolButton>

namespace quillon {

namespace {

constexpr std::pair<const char*, int> kSpeeds[] = {
    {"-8x", 12},   {"-4x", 25}, {"-2x", 50}, {"-1x", 100}, {"-1/2x", 200}, {"Stop", 0},
    {"1/2x", 200}, {"1", 100},  {"2", 50},   {"4", 25},    {"8", 12}};

// Steps between two marks of the track, for a run of so many ticks
int TickSpacing(int32_t span) {
    constexpr std::pair<int32_t, int> kSpacings[] = {
        {1200, 20}, {3000, 60}, {6000, 120}, {18000, 240}, {36000, 600}};
    for (const auto& [longest, spacing] : kSpacings)
        if (span <= longest) return spacing;
    return 1200;
}

QIcon Icon(const char* name) {
    return Picture(name, RibbonScheme::Blue().icons);
}

// A click goes straight to its place.
class TimeTrack : public QSlider {
public:
    TimeTrack() : QSlider(Qt::Horizontal) {
        QPalette colours;
        colours.setColor(QPalette::Highlight, RibbonScheme::Blue().icons.accent);
        setPalette(colours);
    }

protected:
    void mousePressEvent(QMouseEvent* event) override {
        const int handle = style()->pixelMetric(QStyle::PM_SliderLength, nullptr, this);
        if (event->button() == Qt::LeftButton)
            setValue(QStyle::sliderValueFromPosition(minimum(), maximum(),
                                                     event->position().toPoint().x() - handle / 2,
                                                     width() - handle));
        QSlider::mousePressEvent(event);
    }
};

} // namespace

int PlaybackBar::MillisecondsATick(int index) {
    return kSpeeds[index].second;
}

PlaybackBar::PlaybackBar()
    : TimeCtl(new TimeTrack), MinTime(new QLabel), MaxTime(new QLabel), TimeDisplay(new QLabel),
      cboSpeed(new QComboBox), runSelector(new QComboBox) {
    TimeCtl->setTickPosition(QSlider::TicksBelow);
    TimeCtl->setToolTip("Go to a time of the run");
    for (QLabel* label : {MinTime, MaxTime}) {
        label->setFixedWidth(fontMetrics().horizontalAdvance("00:00AA"));
        label->setAlignment(Qt::AlignCenter);
    }
    QFont clock = font();
    clock.setBold(true);
    clock.setPointSizeF(clock.pointSizeF() * 1.2);
    TimeDisplay->setFont(clock);
    TimeDisplay->setFixedWidth(QFontMetrics(clock).horizontalAdvance("00:00:00AA"));
    TimeDisplay->setAlignment(Qt::AlignCenter);
    for (const auto& speed : kSpeeds) cboSpeed->addItem(speed.first);
    cboSpeed->setMaxVisibleItems(cboSpeed->count());
    cboSpeed->setToolTip("Speed of playback (1, 2, 4, 8; backwards with Shift; 0 stops)");
    runSelector->setToolTip("Which of several recorded runs is played");
    runSelector->setMinimumContentsLength(3);
    for (QWidget* control : std::initializer_list<QWidget*>{TimeCtl, cboSpeed, runSelector})
        control->setFocusPolicy(Qt::NoFocus);

    auto* track = new QHBoxLayout;
    track->setSpacing(2);
    track->addWidget(MinTime);
    track->addWidget(TimeCtl, 1);
    track->addWidget(MaxTime);
    auto* controls = new QHBoxLayout;
    controls->setSpacing(0);
    controls->addWidget(Button("skip-back", "Skip to the Beginning of Recording", onRewind));
    controls->addWidget(Button("frame-back", "Frame Reverse", onFrameBack));
    controls->addWidget(dxbPlayPause = Button("resume", "Play / Pause", onPlayPause));
    controls->addWidget(Button("frame-forward", "Frame Advance", onFrameForward));
    controls->addWidget(Button("skip-forward", "Skip to the End of Recording", onFastForward));
    for (QWidget* control : std::initializer_list<QWidget*>{
             cboSpeed, TimeDisplay, new QLabel("Run Number"), runSelector}) {
        controls->addSpacing(8);
        controls->addWidget(control);
    }
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(4, 2, 4, 2);
    rows->setSpacing(2);
    rows->addLayout(track);
    rows->addLayout(controls);

    connect(TimeCtl, &QSlider::valueChanged, this,
            [this](int step) { onSeek((step - TimeCtl->minimum()) * kTicksPerSlice); });
    connect(cboSpeed, &QComboBox::activated, this, [this](int index) { onSpeed(index); });
    connect(runSelector, &QComboBox::activated, this,
            [this](int index) { onRun(runSelector->itemText(index).toInt()); });
    ShowSpeed(kStop);
}

QToolButton* PlaybackBar::Button(const char* picture, const char* hint,
                                 const std::function<void()>& event) {
    auto* button = new QToolButton;
    button->setIcon(Icon(picture));
    button->setIconSize({22, 22});
    button->setToolTip(hint);
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    button->setAutoRepeat(&event == &onFrameBack || &event == &onFrameForward);
    connect(button, &QToolButton::clicked, this, [&event] { event(); });
    return button;
}

void PlaybackBar::ShowTime(const Times& times) {
    const QSignalBlocker timeCtlUpdating(TimeCtl);
    TimeCtl->setRange(times.start / kTicksPerSlice, times.finish / kTicksPerSlice);
    if (!TimeCtl->isSliderDown()) TimeCtl->setValue(times.now / kTicksPerSlice);
    TimeCtl->setTickInterval(TickSpacing(times.finish - times.start));
    MinTime->setText(ClockText(times.start, "h:mmA/P"));
    MaxTime->setText(ClockText(times.finish, "h:mmA/P"));
    TimeDisplay->setText(ClockText(times.now, "h:mm:ssA/P"));
}

void PlaybackBar::ShowSpeed(int index) {
    cboSpeed->setCurrentIndex(index);
    SetPlayButton(index != kStop);
}

void PlaybackBar::SetPlayButton(bool playing) {
    if (std::exchange(FPlaying, playing) != playing)
        dxbPlayPause->setIcon(Icon(playing ? "pause" : "resume"));
}

void PlaybackBar::ShowRuns(std::span<const int> runs, int current) {
    runSelector->clear();
    runSelector->addItem("");
    for (const int run : runs) runSelector->addItem(QString::number(run));
    runSelector->setCurrentIndex(std::max(runSelector->findText(QString::number(current)), 0));
}

} // namespace quillon
