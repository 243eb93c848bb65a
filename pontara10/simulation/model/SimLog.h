#pragma once
#include "PonNetworkHost.h"
#include "PonPoints.h"
#include "SimNames.h"

// How the simulation tells its user things. It has an activity log and an error list of its own,
// apart from the editor's.
namespace quillon {

enum class Sorting { Disabled, Enabled };

// What the simulation's network needs of its window; `Log` is the simulation's activity log. The
// defaults work without one.
class ISimHost : public INetworkHost {
public:
    // The error list. Each check begins it anew; it is shown with its first line.
    virtual void BeginErrorList(const std::string& /*title*/, const std::string& /*topLabel*/) {}
    virtual void SetErrorSorting(Sorting) {}
    virtual void AddToErrorList(const std::string& /*type*/, int /*code*/, int /*node*/,
                                const std::string& /*text*/) {}
    virtual bool ErrorListIsEmpty() const { return true; }
    virtual void CloseErrorList() {}

    struct MapView {
        PointInfo2D centre; // tenths of the network's unit
        int32_t scale;
    };
    // Where the window looks at this network; nothing for one that it doesn't show.
    virtual std::optional<MapView> ViewOf(const TCNetwork&) const { return {}; }
};

ISimHost& SilentSimHost();

void AddToSimActivityLog(const TCNetwork& net, const std::string& kind, const std::string& message);
void LogSimPhaseError(const TCNetwork& net, const std::string& kind, const std::string& message,
                      int node, int phase);
void LogSimMovementError(const TCNetwork& net, const std::string& kind, const std::string& message,
                         int node, int movement, int approach);

} // namespace quillon
