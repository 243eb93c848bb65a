#pragma once
#include "Controls.h"

namespace orvik {

class TourPanel : public SIM_Panel {
public:
    explicit TourPanel(QWidget* parent = nullptr);

    void ResetButtons();
    void DisableButtons();
    void OnPlayStarted();
    void OnPlayStopped() { ResetButtons(); }
    void OnRecordStarted();
    void OnRecordStopped() { ResetButtons(); }
    // The pause button is in state 1 while the camera runs; these are named after what it then
    // offers.
    void OnPaused() { ShowFilming(true); }
    void OnResumed() { ShowFilming(false); }

    Event1<int> VideoRequested, RecordToggled, PauseToggled, PlayToggled;
    BitmapButton *const record, *const play, *const pause, *const video;

private:
    void ShowFilming(bool filming);
};

struct VehicleInfo {
    QString id, type, speed, acceleration;
    bool operator==(const VehicleInfo&) const = default;
};

class VehicleInfoPanel : public SIM_Panel {
public:
    explicit VehicleInfoPanel(QWidget* parent = nullptr);
    void SetVehicleInfo(const VehicleInfo& info);

    std::array<QLabel*, 4> values;
};

} // namespace orvik
