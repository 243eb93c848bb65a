#include "WheelNotch.h"
#include <cstdlib>
#include <QWheelEvent>
#include <utility>

static struct {
    const QObject* over = nullptr; // only compared: it may be gone
    int sum = 0;
} turn;

int WheelNotch(const QWheelEvent& event, const QObject& over) {
    const int step = event.angleDelta().y();
    const bool isSideways = std::abs(event.angleDelta().x()) > std::abs(step);
    if (step == 0 || isSideways) return 0;
    const bool goesOn = turn.over == &over && (turn.sum < 0) == (step < 0);
    turn = {&over, goesOn ? turn.sum + step : step};
    if (std::abs(turn.sum) < QWheelEvent::DefaultDeltasPerStep) return 0;
    return std::exchange(turn.sum, 0) < 0 ? -1 : 1;
}

void EndWheelTurn() {
    turn.sum = 0;
}
