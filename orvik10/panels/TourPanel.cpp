#include "TourPanel.h"

namespace orvik {

static QRect Place(int number) {
    return {8 + 48 * number, 16, 32, 32};
}

TourPanel::TourPanel(QWidget* parent)
    : SIM_Panel({192, 65}, parent),
      record(new BitmapButton(this, Place(0), "", "tour-record", "tour-stop")),
      play(new BitmapButton(this, Place(1), "", "tour-play", "tour-stop")),
      pause(new BitmapButton(this, Place(2), "", "tour-pause", "tour-pause")),
      video(new BitmapButton(this, Place(3), "Generate digital video", "record-video")) {
    ResetButtons();
    Listen(play->Toggled, [this](int state) {
        if (state == 0) ResetButtons();
        PlayToggled.Fire(state);
    });
    Listen(record->Toggled, [this](int state) {
        state == 1 ? OnRecordStarted() : ResetButtons();
        RecordToggled.Fire(state);
    });
    Listen(pause->Toggled, [this](int state) { PauseToggled.Fire(state); });
    Listen(video->Clicked, [this] {
        DisableButtons();
        VideoRequested.Fire(1);
    });
}

void TourPanel::ResetButtons() {
    for (BitmapButton* button : {record, play, pause, video}) {
        button->setEnabled(button != pause);
        button->SetState(0);
    }
    play->SetTooltipText("Play tour");
    record->SetTooltipText("Record tour");
    ShowFilming(false);
}

void TourPanel::DisableButtons() {
    for (BitmapButton* button : {record, play, pause, video}) button->setEnabled(false);
}

void TourPanel::OnPlayStarted() {
    for (BitmapButton* button : {record, pause, video}) button->setEnabled(false);
    play->SetState(1);
    play->SetTooltipText("Stop tour");
}

void TourPanel::OnRecordStarted() {
    for (BitmapButton* button : {play, pause, video}) button->setEnabled(button == pause);
    record->SetState(1);
    record->SetTooltipText("End record tour");
}

void TourPanel::ShowFilming(bool filming) {
    pause->SetState(filming);
    pause->SetTooltipText(filming ? "Pause tour filming" : "Resume tour filming");
}

VehicleInfoPanel::VehicleInfoPanel(QWidget* parent) : SIM_Panel({150, 65}, parent) {
    for (int row = 0; const char* caption : {"id : ", "type : ", "speed : ", "accel : "}) {
        const int top = 2 + 15 * row;
        AddLabel(Edges(2, top, 49, top + 15), Qt::AlignRight, caption);
        values[row++] = AddLabel(Edges(55, top, 150, top + 15));
    }
    setEnabled(true);
}

void VehicleInfoPanel::SetVehicleInfo(const VehicleInfo& info) {
    for (int row = 0; const QString& text : {info.id, info.type, info.speed, info.acceleration})
        values[row++]->setText(text);
}

} // namespace orvik
