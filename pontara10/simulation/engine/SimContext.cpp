#include "SimContext.h"
#include "SimNetworkUnit.h"

namespace quillon {

void SimContext::Log(const std::string& kind, const std::string& message) const {
    AddToSimActivityLog(net, kind, message);
}

} // namespace quillon
