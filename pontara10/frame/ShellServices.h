#pragma once
#include <string>

struct LinkPlace {
    int node, approach;
};

enum class TimingExchange { Import, Export };

// What a working window asks of a library above its own: `Main.Services()`. The shell answers; here
// nothing happens. A new call upward is one more method here and its answer in
// shell/EditorServices.
class IShellServices {
public:
    virtual ~IShellServices() = default;

    // Shows how much the signals at the two ends of a link gain from a common timing; false when
    // nothing was shown.
    virtual bool ShowCoordinatability(LinkPlace /*link*/, bool /*naturalCycles*/) { return false; }

    // The wizard that exchanges the current signal's timings with the central system; `caller`
    // names who asks.
    virtual void ShowTimingExchange(TimingExchange /*way*/, const std::string& /*caller*/) {}
};
