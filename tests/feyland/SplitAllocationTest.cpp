#include "adaptive/SplitAllocation.h"
#include <gtest/gtest.h>

namespace feyland {
namespace {

using Splits = std::vector<int>;

// Phases 1, 2 and 4 need 10, 20 and 10 s, and demand 20, 30 and 14 s. The figures were worked
// second by second.
struct ThreePhases {
    SslRecord record{.minSplit = {10, 20, 0, 10}, .demandSplit = {20, 30, 0, 14}};
    SslConfig config{.maxSplit = {60, 60, 60, 60, 60, 60, 60, 60},
                     .rateLimit = {4, 4, 4, 4},
                     .maxCycleTime = 200,
                     .maxGreenBand = 40,
                     .minGreenBand = 22,
                     .coordPhase = {6, 2}};
};

TEST(SplitAllocation, GivesEverySecondToThePhaseThatNeedsItMost) {
    const auto asItIs = [](ThreePhases&) {};
    const struct {
        const char* what;
        void (*edit)(ThreePhases&);
        SplitRequest request;
        Splits splits; // none: refused
    } cases[] = {
        {"equal shortfalls: the ring's first",
         asItIs,
         {46, 2, 0, kBalanced},
         {15, 21, 0, 10, 0, 0, 0, 0}},
        {"the other barrier's turn", asItIs, {48, 2, 0, kBalanced}, {15, 22, 0, 11, 0, 0, 0, 0}},
        {"spare time by least excess", asItIs, {71, 2, 0, kBalanced}, {22, 33, 0, 16, 0, 0, 0, 0}},
        {"slack takes it",
         [](ThreePhases& p) { p.config.options[3] = 1; },
         {71, 2, 0, kBalanced},
         {21, 31, 0, 19, 0, 0, 0, 0}},
        {"a full barrier passes",
         [](ThreePhases& p) { p.config.maxSplit[3] = 12; },
         {64, 2, 0, kBalanced},
         {21, 31, 0, 12, 0, 0, 0, 0}},
        {"green band", asItIs, {60, 2, 25, kProgression}, {21, 25, 0, 14, 0, 0, 0, 0}},
        {"critical movement", asItIs, {52, 2, 0, kCriticalMovement}, {12, 30, 0, 10, 0, 0, 0, 0}},
        {"critical movement alone in its ring",
         [](ThreePhases& p) {
             p.record = {.minSplit = {0, 20, 0, 10, 15, 10}, .demandSplit = {0, 21, 0, 14, 15, 10}};
         },
         {40, 2, 0, kCriticalMovement},
         {0, 25, 0, 15, 15, 10, 0, 0}},
        {"rate limit",
         [](ThreePhases& p) {
             p.record.sentPattern = {.splits = {14, 36, 0, 14}};
         },
         {64, 2, 0, kBalanced},
         {18, 32, 0, 14, 0, 0, 0, 0}},
        {"the second ring is filled up",
         [](ThreePhases& p) {
             p.record = {.minSplit = {10, 20, 0, 10, 15, 10},
                         .demandSplit = {20, 30, 0, 14, 18, 20}};
         },
         {40, 2, 0, kBalanced},
         {10, 20, 0, 10, 15, 15, 0, 0}},
        {"below the minimums", asItIs, {39, 2, 0, kBalanced}, {}},
        {"no room for the band", asItIs, {44, 2, 25, kProgression}, {}},
        {"more than the phases in use hold", asItIs, {181, 2, 0, kBalanced}, {}},
        {"band too narrow", asItIs, {60, 2, 21, kProgression}, {}},
        {"phase on no path", asItIs, {60, 4, 0, kBalanced}, {}},
        {"phase beyond the eighth",
         [](ThreePhases& p) { p.config.coordPhase[2] = 16; },
         {60, 16, 25, kProgression},
         {}},
        {"no phases", [](ThreePhases& p) { Clear(p.record.minSplit); }, {60, 2, 0, kBalanced}, {}},
    };
    for (const auto& each : cases) {
        ThreePhases phases;
        each.edit(phases);
        const bool fits = SG_SL_CalcSplits({phases.record, phases.config}, each.request);
        EXPECT_EQ(fits ? Splits(phases.record.calcSplits, phases.record.calcSplits + 8) : Splits(),
                  each.splits)
            << each.what;
    }
}

} // namespace
} // namespace feyland
