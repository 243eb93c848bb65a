#include "PonNetworkUnit.h"
#include "PonNodeUnit.h"
#include <exception>
#include <utility>

NetTrans::NetTrans(TCNetwork& network, bool undo)
    : net(&network), exceptions(std::uncaught_exceptions()) {
    net->BeginTrans(undo);
    epoch = net->TransEpoch();
}

NetTrans::NetTrans(NetTrans&& other) noexcept
    : net(std::exchange(other.net, nullptr)), epoch(other.epoch), exceptions(other.exceptions) {}

NetTrans::~NetTrans() noexcept(false) {
    if (std::uncaught_exceptions() > exceptions)
        cancel();
    else
        end();
}

bool NetTrans::isOpen() const {
    return net && net->TransEpoch() == epoch;
}

void NetTrans::end(EFlags how) {
    if (!isOpen()) return;
    std::exchange(net, nullptr)->EndTrans(how);
}

void NetTrans::cancel() {
    if (!isOpen()) return;
    std::exchange(net, nullptr)->AbandonTrans();
}

NodeEdit::NodeEdit(TCNode& edited, ChangeEnumsSet flags)
    : node(edited), changes(flags), trans(edited.GetNodeNet()) {
    node.SaveForUndo();
}

NodeEdit::~NodeEdit() noexcept(false) {
    node.AddToNodeCurrentChanges(changes);
}
