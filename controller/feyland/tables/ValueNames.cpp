#include "tables/ValueNames.h"
#include "panel/PanelTables.h"
#include <algorithm>

namespace feyland {
namespace {

unsigned HighestValue(ValueNameList list) {
    return unsigned(std::ranges::count(std::string_view(list), '|'));
}

} // namespace

std::string ValueName(ValueNameList list, unsigned value) {
    std::string name(firmware::ChoiceText(list, value));
    std::erase(name, ' ');
    return name;
}

std::string FormatValueNames(ValueNameList list) {
    std::string text;
    for (unsigned value = 0, highest = HighestValue(list); value <= highest; ++value)
        if (const std::string name = ValueName(list, value); !name.empty())
            text += value < highest ? name + "," : name;
    return text;
}

uint8_t MatchValueName(ValueNameList list, std::string_view text) {
    for (unsigned value = 0, highest = HighestValue(list); value <= highest; ++value)
        if (const std::string name = ValueName(list, value);
            !name.empty() && text.starts_with(name))
            return uint8_t(value);
    return 0;
}

} // namespace feyland
