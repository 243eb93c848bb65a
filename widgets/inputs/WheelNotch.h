#pragma once

class QObject;
class QWheelEvent;

// A touch pad turns the wheel in many small steps, where a mouse sends whole notches. Sums up those
// that go one way over one thing: 1 for a notch away from the user, -1 for one towards him, else 0.
int WheelNotch(const QWheelEvent& event, const QObject& over);
void EndWheelTurn(); // the next step belongs to another notch
