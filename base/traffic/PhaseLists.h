#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Lists of phases as users type them: -1 is "Free" and ends the list, 0 is no phase.
std::string PhaseListToStr(std::span<const int32_t> values, std::string_view separator);
void StrToPhaseList(std::string_view text, std::span<int32_t> values);

constexpr int kPedColumnId = 10, kHoldColumnId = 11; // the last two columns of a timing grid
constexpr bool IsHoldColumnId(int column) {
    return column != kPedColumnId;
}
