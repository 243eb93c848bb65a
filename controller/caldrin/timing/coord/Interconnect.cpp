#include "timing/coord/Coordination.h"

// A hard-wired interconnect names a pattern by a code on four plan lines and a pulse on one of
// three offset lines.
namespace caldrin {

constexpr int kPlanLineWeights[] = {4, 8, 1, 2}; // A to D
constexpr int kOffsetLines = 3;

static void SelectPattern(Controller& c) {
    CoordState& coord = c.work.coord;
    const uint8_t* input = c.work.io.input;
    coord.interconnectCode = 0;
    for (int line = 0; line < 4; ++line)
        coord.interconnectCode += input[kInPlan + line] ? kPlanLineWeights[line] : 0;
    for (uint8_t line = 0; line < kOffsetLines; ++line) {
        const uint8_t now = input[kInOffset + line];
        if (std::exchange(coord.offsetInputsSeen[line], now) == now || !now) continue;
        coord.interconnectOffset = line;
        coord.resyncRequest = 1;
        const auto& table = c.db.interconnectPatternTable;
        const auto* found = std::ranges::find_if(table, [&](const InterconnectPattern& entry) {
            return entry.offsetInput == line && entry.planCode == coord.interconnectCode;
        });
        coord.interconnectPattern = found == std::end(table) ? 0 : uint8_t(found - table + 1);
    }
}

static void ShowPattern(Controller& c) {
    CoordState& coord = c.work.coord;
    const PlanState& plan = c.work.plan;
    const bool bySystem = c.work.now.coordOptions.systemControlEnable && plan.systemPattern &&
                          plan.masterPatternTimer;
    const unsigned pattern = bySystem ? plan.systemPattern : plan.tbPattern;
    const bool listed = pattern >= 1 && pattern <= std::size(c.db.interconnectPatternTable);
    const InterconnectPattern shown =
        listed ? c.db.interconnectPatternTable[pattern - 1] : InterconnectPattern{};
    coord.outputOffset = shown.offsetInput;
    coord.outputCode = shown.planCode;
    for (int line = 0; line < kOffsetLines; ++line)
        c.work.io.output[kOutOffset + line] = listed && shown.offsetInput == line;
    for (int line = 0; line < 4; ++line)
        c.work.io.output[kOutTimePlan + line] = shown.planCode & kPlanLineWeights[line];
}

void UpdateExternalPlanSelect(Controller& c) {
    SelectPattern(c);
    ShowPattern(c);
}

} // namespace caldrin
