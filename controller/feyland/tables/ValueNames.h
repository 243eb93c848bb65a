#pragma once
#include <string>
#include <string_view>

// The names of the values of enumerated fields, which the files and the front panel share.
namespace feyland {

// The names of the values from 0, between bars; a value may have none. Blanks align the panel's
// columns: files drop them.
using ValueNameList = const char*;

constexpr ValueNameList kSwitchNames = "OFF|ON ";
constexpr ValueNameList kFlagNames = ".|X";
constexpr ValueNameList kEnableNames = "|Dis|Ena";
constexpr ValueNameList kOverrideNames = "|Dis|Ena|EnO";
constexpr ValueNameList kAdaptiveModeNames = "Dis|Tod|Pro|Bal|Dta|CrM";
constexpr ValueNameList kPortNames = "ASYNC1|ASYNC2|ASYNC3|ASYNC4|ENET0 |";
constexpr ValueNameList kTransportNames = "|T2NPN|UDPIP|PMPIP";
constexpr ValueNameList kDetectorGroupNames =
    "CycleSelect1|CycleSelect2|OffsetSelect1|OffsetSelect2|SplitSelect1|SplitSelect2|"
    "QueueSelect1|OccupancySelect1|NonArterialSelect1";
constexpr ValueNameList kPresetNames =
    "NO ACTION    |FULL-CLEAR   |FULL-MASTER|FULL-ADAPT |SML-OBJECTS|STD-OBJECTS";

std::string ValueName(ValueNameList list, unsigned value); // empty when it has none
// "Dis,Ena": a comma after every name but the highest value's
std::string FormatValueNames(ValueNameList list);
// the first value whose name begins the text, else 0
uint8_t MatchValueName(ValueNameList list, std::string_view text);

} // namespace feyland
