#pragma once
#include <functional>
#include <optional>
#include <QFrame>

class QLabel;

namespace quillon {

class TScheduler;

// "Simulating": how far the seeding or the recording has got. It lies in a corner of the map.
class TfrmSimStatusWnd : public QFrame {
public:
    explicit TfrmSimStatusWnd(QWidget* map);

    void Show(const std::string& cap, int32_t endTime);
    void UpdateWnd(TScheduler& scheduler);

    std::function<void()> onStop, onWhy;
    QLabel *captionPanel, *curTimeLbl, *EndTimeLbl;
    QLabel *EnteredLbl, *ExitedLbl, *ActiveLbl, *WaitingLbl, *EnteredMinLbl, *ExitedMinLbl,
        *StoppedLbl;

protected:
    void mousePressEvent(QMouseEvent*) override {} // not a click on the map below

private:
    std::optional<int32_t> minuteBegan;
};

void LogSeedReasons(const TScheduler& scheduler); // why it is recording

} // namespace quillon
