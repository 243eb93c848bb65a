#pragma once
#include <cstdint>

class QListWidget;

// The selected ones among a list's first 32 items, as bits.
void SetListBoxSelectionMask(QListWidget& list, uint32_t mask);
uint32_t GetListBoxSelectionMask(const QListWidget& list);
