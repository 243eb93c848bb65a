#pragma once
#include "panel/PanelTables.h"
#include <array>
#include <optional>

// Between a stored value, the digits that show it, and the digits that were typed for it.
namespace firmware {

using ValueDigits = std::array<uint8_t, 10>; // the least significant first; of a choice or a row of them, the choices

struct PendingValue {
    uint8_t pendingValue[16], pendingLength;
};

ValueDigits PanelLoadDigits(const PanelItem& item, const uint8_t* stored);
ValueDigits PanelStoreKeyDigits(const PanelItem& item, ConstBytes typed);
PanelText FieldText(const PanelItem& item, const ValueDigits& digits);

bool PanelCheckEntry(const PanelItem& item, ConstBytes typed);                                // the first typed digit first
PendingValue PanelStoreEntry(const PanelItem& item, ConstBytes typed, const uint8_t* stored); // of an accepted entry

} // namespace firmware
