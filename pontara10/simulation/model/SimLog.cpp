#include "SimLog.h"
#include "PonApproachIds.h"
#include "PonNetworkUnit.h"

namespace quillon {

ISimHost& SilentSimHost() {
    static ISimHost host;
    return host;
}

void AddToSimActivityLog(const TCNetwork& net, const std::string& kind,
                         const std::string& message) {
    net.Host().Log(kind, message);
}

void LogSimPhaseError(const TCNetwork& net, const std::string& kind, const std::string& message,
                      int node, int phase) {
    constexpr char kPhaseSign = '\xD8';
    AddToSimActivityLog(
        net, kind, message + " Node #" + std::to_string(node) + kPhaseSign + std::to_string(phase));
}

void LogSimMovementError(const TCNetwork& net, const std::string& kind, const std::string& message,
                         int node, int movement, int approach) {
    AddToSimActivityLog(net, kind,
                        message + " Node #" + std::to_string(node) + " " +
                            MovementName(approach, movement));
}

} // namespace quillon
