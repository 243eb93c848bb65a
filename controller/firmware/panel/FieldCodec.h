#pragma once
#include "panel/PanelTables.h"
#include <array>

// Between a stored value, the digits that show it, and the digits that were typed for it.
namespace firmware {

using ValueDigits = std::array<uint8_t, 10>; // the least significant first; of a choice or a row of
                                             // them, the choices

struct PendingValue {
    uint8_t pendingValue[16], pendingLength;
};

ValueDigits PanelLoadDigits(const PanelItem& item, const uint8_t* stored);
// the first typed digit first, here and below
ValueDigits PanelStoreKeyDigits(const PanelItem& item, ConstBytes typed);
PanelText FieldText(const PanelItem& item, const ValueDigits& valueDigits);

constexpr int kEntryLevel = 3; // the lowest access level that may change a setting
enum class EntryVerdict { Rejected, Accepted, AccessRefused };
EntryVerdict PanelCheckEntry(const PanelItem& item, ConstBytes typed, int accessLevel);
// of an accepted entry
PendingValue PanelStoreEntry(const PanelItem& item, ConstBytes typed, const uint8_t* stored);

// Both fill the whole text, from the right, with the value's lowest digits.
void FormatDecimalBlank(uint16_t value, std::span<char> text);
void FormatHex(uint16_t value, std::span<char> text);

} // namespace firmware
