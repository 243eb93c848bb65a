#include "NodeList.h"
#include "StoredText.h"
#include <QListWidget>

void FillNodeList(QListWidget& list, const TCNetwork& network, const NodeListKind& kind,
                  const std::string& zones, int chosen) {
    std::vector<NodeNameItem> items = network.NodeNamesList(false, kind.nodes, zones);
    if (!kind.byNumber)
        std::ranges::stable_sort(items, {},
                                 [](const NodeNameItem& item) { return LowerCase(item.text); });
    items.insert(items.begin(), {"(none)", 0});
    list.clear();
    for (const NodeNameItem& node : items) {
        auto* item = new QListWidgetItem(ShownText(node.text), &list);
        item->setData(Qt::UserRole, node.nodeId);
        if (node.nodeId == 0 || node.nodeId == chosen) list.setCurrentItem(item);
    }
}

int ChosenNode(const QListWidget& list) {
    return list.currentItem() ? list.currentItem()->data(Qt::UserRole).toInt() : 0;
}

void SelectBeginning(QListWidget& list, const QString& text) {
    const auto found = list.findItems(text, Qt::MatchStartsWith | Qt::MatchCaseSensitive);
    if (!found.isEmpty()) list.setCurrentItem(found.front());
}
