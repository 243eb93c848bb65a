#include "PonNetworkHost.h"
#include "ActivityLog.h"

void INetworkHost::Log(const std::string& category, const std::string& text) {
    AddToActivityLog(category, text);
}

INetworkHost& SilentHost() {
    static INetworkHost host;
    return host;
}
