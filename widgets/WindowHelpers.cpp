#include "WindowHelpers.h"
#include <algorithm>
#include <QListWidget>

namespace {
constexpr int kMaskedItems = 32;
}

void SetListBoxSelectionMask(QListWidget& list, uint32_t mask) {
    for (int i = 0; i < std::min(list.count(), kMaskedItems); ++i)
        list.item(i)->setSelected(mask >> i & 1);
}

uint32_t GetListBoxSelectionMask(const QListWidget& list) {
    uint32_t mask = 0;
    for (int i = 0; i < std::min(list.count(), kMaskedItems); ++i)
        mask |= uint32_t{list.item(i)->isSelected()} << i;
    return mask;
}
