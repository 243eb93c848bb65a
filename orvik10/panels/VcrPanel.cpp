#include "VcrPanel.h"
#include <QPainter>
#include <QStyleOptionSlider>

namespace orvik {

constexpr int kStopPosition = 8, kSkipMillis = 500, kTickMillis = 100;

QString FormatTime(int milliseconds) {
    constexpr int kDay = 24 * 3600;
    const int seconds = (milliseconds / 1000 % kDay + kDay) % kDay, hours = seconds / 3600;
    return QString::asprintf("%d:%02d:%02d%c", (hours + 11) % 12 + 1, seconds / 60 % 60,
                             seconds % 60, hours > 11 ? 'P' : 'A');
}

static QColor ThumbColour(int position) {
    if (position < kStopPosition) return 0xE08A1E;
    return position > kStopPosition ? 0x178F58 : 0x8A949E;
}

void PlayBackSlider::paintEvent(QPaintEvent* event) {
    Slider::paintEvent(event);
    QStyleOptionSlider option;
    initStyleOption(&option);
    const QRectF thumb =
        style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(ThumbColour(value()));
    painter.drawEllipse(thumb.center(), 4, 4);
}

VcrPanel::VcrPanel(QWidget* parent)
    : SIM_Panel({500, 60}, parent), timeSlider(new Slider(this, Edges(2, 2, 169, 37), "Time")),
      speedSlider(new PlayBackSlider(this, Edges(199, 2, 337, 32), "Speed")),
      startTime(AddLabel(Edges(2, 37, 58, 55))),
      currentTime(AddLabel(Edges(58, 37, 114, 55), Qt::AlignHCenter)),
      endTime(AddLabel(Edges(114, 37, 169, 55), Qt::AlignRight)),
      speedLabel(AddLabel(Edges(337, 4, 359, 24), Qt::AlignRight)),
      play(new BitmapButton(this, Edges(256, 37, 280, 59), "Play", "playback-play",
                            "playback-stop")),
      repeat(new BitmapButton(this, Edges(172, 5, 194, 27), "Repeat", "playback-repeat",
                              "playback-repeat")),
      modes(new QComboBox(this)) {
    for (QLabel* limit : {startTime, endTime}) limit->setForegroundRole(QPalette::PlaceholderText);
    timeSlider->setSingleStep(kSkipMillis);
    speedSlider->setRange(0, 2 * kStopPosition);
    speedSlider->setValue(kStopPosition);
    speedSlider->setTickInterval(2);
    speedSlider->setPageStep(1);
    AddSkipButton(208, "Skip to start", "playback-start", [this] { return timeSlider->minimum(); });
    AddSkipButton(232, "Skip backward 500ms", "playback-back",
                  [this] { return timeSlider->value() - kSkipMillis; });
    AddSkipButton(280, "Skip forward 500ms", "playback-forward",
                  [this] { return timeSlider->value() + kSkipMillis; });
    AddSkipButton(304, "Skip to end", "playback-end", [this] { return timeSlider->maximum(); });
    AddLabel(Edges(377, 2, 427, 27), Qt::AlignLeft, "Mode");
    modes->setGeometry(Edges(377, 27, 477, 53));
    modes->setToolTip("Click a vehicle to ride in it or to track it");
    modes->setFocusPolicy(Qt::TabFocus);
    SetTimeRange(25200000, 26100000);
    SetPlayModes(7, 1);

    Listen(timeSlider->PositionChanged, [this](int time) { SelectTime(time); });
    Listen(speedSlider->PositionChanged,
           [this](int position) { SetPlaySpeed(position - kStopPosition); });
    Listen(repeat->Clicked, [this] { RepeatToggled.Fire(); });
    Listen(play->Toggled, [this](int state) {
        SetPlaySpeed(state);
        PlayToggled.Fire(state);
    });
    connect(modes, &QComboBox::activated, [this] { pendingMode = modes->currentData().toInt(); });
    startTimer(kTickMillis);
}

void VcrPanel::timerEvent(QTimerEvent*) {
    switch (std::exchange(pendingMode, 0)) {
    case 0: break;
    case 1: SceneModeSelected.Fire(); break;
    case 2: RideModeSelected.Fire(); break;
    default: TrackModeSelected.Fire();
    }
}

void VcrPanel::AddSkipButton(int left, const char* tip, const char* picture,
                             std::function<int()> target) {
    auto* button = new BitmapButton(this, Edges(left, 37, left + 24, 59), tip, picture);
    Listen(button->Clicked, [this, target] {
        SelectTime(std::clamp(target(), timeSlider->minimum(), timeSlider->maximum()));
    });
}

void VcrPanel::SelectTime(int time) {
    SetCurrentTime(time);
    TimeSelected.Fire(time);
}

void VcrPanel::SetTimeRange(int start, int end) {
    startTime->setText(FormatTime(start));
    endTime->setText(FormatTime(end));
    timeSlider->setRange(start, end);
    const int tenth = std::max((end - start) / 10, 1);
    timeSlider->setTickInterval(tenth);
    timeSlider->setPageStep(tenth);
    SetCurrentTime(start);
}

void VcrPanel::SetCurrentTime(int time) {
    if (!timeSlider->isSliderDown()) timeSlider->setValue(time);
    currentTime->setText(FormatTime(time));
}

void VcrPanel::SetPlaySpeed(int step) {
    speedSlider->setValue(step + kStopPosition);
    play->SetState(step != 0);
    play->SetTooltipText(step != 0 ? "Stop" : "Play");
    speedLabel->setText(step != 0 ? QString::asprintf("%dx", std::abs(step)) : "");
    const PLAYMODE moving = step < 0 ? Backward : Forward;
    SpeedChanged.Fire(step == 0 ? Stopped : moving, step);
}

void VcrPanel::ToggleRepeat() {
    repeat->SetState(Repeats() ? 0 : 1);
    RepeatToggled.Fire();
}

void VcrPanel::SetPlayModes(int flags, int current) {
    modes->clear();
    for (const auto& [bit, name] : {std::pair{1, "Scene"}, {2, "Ride"}, {4, "Track"}})
        if (flags & bit) modes->addItem(name, bit);
    modes->setCurrentIndex(std::max(modes->findData(current), 0));
}

} // namespace orvik
