#pragma once
#include <memory>
#include <QFont>
#include <QRect>

class QPainter;
class TCTimePlan;
class TSPhase;
class TSTimePlan;

// The splits and phases of a plan: a band for each ring, time running over one cycle from the start
// of its first phase.
//
//      | ->  Ø1   | ->  Ø2 (R)        ‖ ^  Ø3 ...     icons of the movements served, and the phase
//      [10 s  |y|r][35 s        |y|r] ‖ [12 s ...     green, yellow, all-red; ‖ is a barrier
//
// It only draws and tells what lies where; SplitPicBox shows it on the screen and edits through it.
class TSplitPic {
public:
    explicit TSplitPic(const QFont& font);

    void SetTimePlan(TSTimePlan* plan); // may be null; a plan that ends is forgotten
    TSTimePlan* Plan() const;

    int GetRingHeight(bool multi) const; // multi: the plan runs several signals
    int Height() const;

    enum class Greens { Coloured, White };
    enum class Medium { Screen, Paper }; // on the screen the outer lines fall outside
    void PaintSplitPic(QPainter& canvas, int width, Greens greens = Greens::Coloured,
                       Medium medium = Medium::Screen) const;

    // Places in a picture of this width; 0 for none. Times are tenths of a second from the left
    // edge.
    int TimeAt(int x, int width) const;
    int NodeAtPoint(QPoint at, int width) const;
    int PhaseAtPoint(QPoint at, int width) const;
    int PhaseEndingAt(QPoint at, int width) const; // within two seconds

private:
    friend class SplitPainting;
    int StartOf(const TSPhase& phase) const;
    int EndOf(int phase) const; // not wrapped
    bool IsMulti() const;

    QFont font;
    int fntHei;
    std::weak_ptr<TCTimePlan> timeplan;
};

struct PhaseIconPlace {
    int left, top;
    int width = 0; // the icon stands in its middle; 0: at the left
};
enum class PedAndHold { Skip, Draw };

// The arrows of the movements that a phase serves at a node (0: the first that it serves), 24 x 24;
// else the pedestrian or hold symbol where that is asked for. False when there is nothing to draw.
bool DrawPhaseIcon(const TCTimePlan& plan, int node, int phase, QPainter& canvas,
                   PhaseIconPlace place, PedAndHold others);
