#pragma once
#include "PonNetworkUnit.h"

// An edit of what belongs to the network and to none of its nodes, in one step. Where all is in the
// end as it was, nothing counts as changed.
class SettingsEdit {
public:
    explicit SettingsEdit(TCNetwork& network);
    ~SettingsEdit() noexcept(false); // the recalculation may fail
    SettingsEdit(const SettingsEdit&) = delete;
    SettingsEdit& operator=(const SettingsEdit&) = delete;

private:
    using Texts = std::array<std::string, 3>;
    static Texts TextsOf(const TCNetwork& net) { return {net.FileDesc, net.altern, net.analyst}; }

    TCNetwork& net;
    const NetworkBlock before;
    const Texts textsBefore;
    NetTrans trans;
};
