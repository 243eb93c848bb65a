#include "SettingsEdit.h"
#include <cstring>

SettingsEdit::SettingsEdit(TCNetwork& network)
    : net(network), before(network), textsBefore(TextsOf(network)), trans(network) {}

SettingsEdit::~SettingsEdit() noexcept(false) {
    const NetworkBlock& now = net;
    if (std::memcmp(&now, &before, sizeof now) != 0 || TextsOf(net) != textsBefore)
        net.AddToNetworkCurChanges(NET_CHANGED_NET_SETTINGS);
}
