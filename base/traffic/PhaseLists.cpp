#include "PhaseLists.h"
#include "NumberTexts.h"
#include <algorithm>

std::string PhaseListToStr(std::span<const int32_t> values, std::string_view separator) {
    std::string text;
    for (std::size_t i = 0; i < values.size(); ++i) {
        const int32_t phase = values[i];
        if (phase < 1 && phase != -1) continue;
        if (i > 0) text += separator;
        text += phase == -1 ? "Free" : std::to_string(phase);
        if (phase == -1) break;
    }
    return text;
}

void StrToPhaseList(std::string_view text, std::span<int32_t> values) {
    std::fill(values.begin(), values.end(), 0);
    std::string rest(text), token;
    for (std::size_t filled = 0; !rest.empty() && filled < values.size();) {
        NextToken(rest, token, " +,");
        const bool free = token.starts_with('F') || token.starts_with('f');
        const int32_t phase = free ? -1 : StrToIntLoose(token);
        if (free || (phase >= 1 && phase <= 32)) values[filled++] = phase;
    }
}
