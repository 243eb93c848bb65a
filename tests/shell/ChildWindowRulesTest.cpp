#include "ChildWindowRules.h"
#include "NetworkBuilder.h"
#include <gtest/gtest.h>

namespace {

enum Place { None = 0, Signal = 1, Stop = 2, Round = 3, Bend = 4 };

// Signal, stop sign, roundabout and a bend along one street from west to east; each has a leg to
// the west (4), and all but the last one to the east (6).
class ChildWindowRules : public testing::Test {
protected:
    ChildWindowRules() {
        NetworkBuilder build(net);
        build.External(9, -1000, 0);
        build.Signal(Signal, 0, 0);
        build.Stop(Stop, 1000, 0);
        build.Roundabout(Round, 2000, 0, 1, 40, 70);
        build.Bend(Bend, 3000, 0);
        build.Street("Main St", 30, {9, Signal, Stop, Round, Bend});
        build.Connect();
    }
    TCNetwork net;
};

struct Case {
    ChildRequest asked;
    TFormView view;
    ChildRequest opened;
    int column = 4; // the grid column before
    bool arterial = false;
};

TEST_F(ChildWindowRules, RequestsTurnIntoTheNearestWindowThatFits) {
    const Case cases[] = {
        {{cwTiming, Signal, 0}, fvFullScreen, {cwTiming, Signal, 0}},
        {{cwTiming, Bend, 0}, fvFullScreen, {cwLane, Bend, 0}},
        {{cwVolume, Bend, 0}, fvFullScreen, {cwLane, Bend, 0}},
        {{cwPhase, Stop, 0}, fvFullScreen, {cwTiming, Stop, 0}},
        {{cwPhase, Bend, 0}, fvFullScreen, {cwLane, Bend, 0}},
        {{cwDetector, Round, 0}, fvFullScreen, {cwTiming, Round, 0}},
        {{cwDXHCM6thAuto, Signal, 0}, fvFullScreen, {cwDXHCM6thAuto, Signal, 0}},
        {{cwHCM6thRoundaboutPropertyForm, Round, 0},
         fvFullScreen,
         {cwHCM6thRoundaboutPropertyForm, Round, 0}},
        {{cwHCM6thRoundaboutPropertyForm, Stop, 0}, fvFullScreen, {cwTiming, Stop, 0}},
        {{cwHCM2010TWSCForm, Stop, 0}, fvFullScreen, {cwHCM2010TWSCForm, Stop, 0}},
        {{cwHCM2010TWSCForm, Signal, 0}, fvFullScreen, {cwTiming, Signal, 0}},
        {{cwHCM2010AWSCForm, Bend, 0}, fvFullScreen, {cwLane, Bend, 0}},
        {{cwSimulate, Bend, 0}, fvFullScreen, {cwSimulate, Bend, 0}},
        // full screen shows every approach; the one that was asked for becomes the column
        {{cwLane, Signal, 6}, fvFullScreen, {cwLane, Signal, 0}},
        // the side panel shows one approach: that of the column when none is given
        {{cwLane, Signal, 0}, fvSidePanel, {cwLane, Signal, 4}},
        {{cwLane, Signal, 0}, fvSidePanel, {cwNodeEdit, Signal, 0}, 2},
        {{cwLane, Signal, 2}, fvSidePanel, {cwNodeEdit, Signal, 0}},
        {{cwNodeEdit, Signal, 0}, fvSidePanel, {cwNodeEdit, Signal, 0}},
        {{cwTimeSpace, None, 0}, fvFullScreen, {cwMap, None, 0}},
        {{cwTimeSpace, None, 0}, fvFullScreen, {cwTimeSpace, None, 0}, 4, true},
        {{cwTimeSpace, Bend, 0}, fvFullScreen, {cwMap, Bend, 0}},
        {{cwTimeSpace, Bend, 4}, fvFullScreen, {cwTimeSpace, Bend, 4}},
        {{cwTimeSpace, Signal, 0}, fvFullScreen, {cwTimeSpace, Signal, 0}},
    };
    for (const Case& c : cases) {
        int column = c.column;
        const ChildRequest opened =
            ValidateChildRequest(c.asked, {&net, c.arterial, c.view}, column);
        EXPECT_EQ(opened, c.opened)
            << "kind " << c.asked.kind << " for node " << c.asked.node << ", approach "
            << c.asked.approach << ": kind " << opened.kind << ", approach " << opened.approach;
        EXPECT_EQ(column,
                  c.view == fvFullScreen && c.asked.approach > 0 && IsApproachKind(c.asked.kind)
                      ? c.asked.approach
                      : c.column);
    }
}

} // namespace
