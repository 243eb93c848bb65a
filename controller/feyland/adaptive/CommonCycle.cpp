#include "adaptive/SectionMaster.h"
#include <climits>

namespace feyland {
namespace {

constexpr int kSplitAllowance = 7; // seconds of a split that are not used green
constexpr int kWidestSearch = 9;   // seconds to either side

struct Bounds {
    int lowest = 0, highest = INT_MAX;

    void Narrow(const Bounds& other) {
        *this = {std::max(lowest, other.lowest), std::min(highest, other.highest)};
    }
    bool Reversed() const { return lowest > highest; }
    int Limit(int value) const { return std::clamp(value, lowest, highest); }
};

Bounds GreenBandBounds(Ssl ssl, int coordPhase) {
    if (coordPhase == 0) return {0, 0};
    const int minSplit = ssl.record.minSplit[coordPhase - 1],
              maxSplit = ssl.config.maxSplit[coordPhase - 1];
    const int minBand = ssl.config.minGreenBand, maxBand = ssl.config.maxGreenBand;
    const int lowest = minSplit < minBand && minBand <= maxSplit ? minBand : minSplit;
    return {std::max(lowest, SplitForOtherRing(ssl, coordPhase - 1, ssl.record.minSplit)),
            minSplit <= maxBand && maxBand < maxSplit ? maxBand : maxSplit};
}

void WorkOutDemandedSplits(Ssl ssl) {
    Clear(ssl.record.demandSplit);
    for (int phase = 0; phase < kSslPhases; ++phase) {
        if (ssl.record.minSplit[phase] == 0) continue; // not used, whatever its limits say
        const int saturation = ssl.config.targetSaturation[phase];
        const int demand =
            (saturation ? ssl.record.smoothedGreenUtil[phase] * 100 / saturation : 0) +
            kSplitAllowance;
        ssl.record.demandSplit[phase] = std::max(
            uint8_t(std::min<int>(demand, ssl.config.maxSplit[phase])), ssl.record.minSplit[phase]);
    }
}

int DemandedBand(Ssl ssl, int coordPhase) {
    if (coordPhase == 0) return 0;
    const auto& demand = ssl.record.demandSplit;
    return std::max<int>(demand[coordPhase - 1], SplitForOtherRing(ssl, coordPhase - 1, demand));
}

int DemandCycle(Ssl ssl, int coordPhase, int greenBand) {
    if (coordPhase == 0) return 0;
    uint8_t splits[kSslPhases];
    Copy(splits, ssl.record.demandSplit);
    if (greenBand) splits[coordPhase - 1] = uint8_t(greenBand);
    return std::min<int>(CycleOfSplits(splits), ssl.config.maxCycleTime);
}

// The busiest SSL sets green band and cycle; then the nearest pair is sought that every SSL can
// serve.
class CommonCycleSearch {
public:
    CommonCycleSearch(SectionMaster& master, OffsetSteps steps)
        : master(master), steps(steps), progression(master.context.mode == kProgression) {}

    bool Run(PlanRecord& plan) {
        for (const Ssl ssl : master.Listed()) {
            bandBounds.Narrow(GreenBandBounds(ssl, CoordPhase(ssl)));
            cycleBounds.Narrow({SG_SL_MinCycle(ssl), SG_SL_MaxCycle(ssl)});
        }
        if (bandBounds.Reversed())
            return Fail(
                kGreenBandReversed,
                "SG_SM_CalcCycleLengthAndGreenBand: minGreenBand and maxGreenBand reversed");
        if (cycleBounds.Reversed())
            return Fail(kCycleBoundsReversed,
                        "SG_SM_CalcCycleLengthAndGreenBand: minCycle larger than maxCycle");
        for (const Ssl ssl : master.Listed()) WorkOutDemandedSplits(ssl);
        TakeLargestBand();
        TakeLargestCycle();
        for (const Ssl ssl : master.Listed())
            if (CoordPhase(ssl) == 0)
                return Fail(kNoCoordinatedPhase,
                            "SG_SM_CalcCycleLengthAndGreenBand: ssl did not have a coord phase",
                            ssl.record.sslIndex);
        if (!progression) best.band = 0;
        if (!Search()) return false;
        if (progression && (best.band == 0 || best.cycle == 0))
            return Fail(kNoProgression,
                        "SG_SM_CalcCycleLengthAndGreenBand: no progression solution found");
        if (best.cycle == 0)
            return Fail(kNoBalance,
                        "SG_SM_CalcCycleLengthAndGreenBand: no balanced solution found");
        plan.cycleLength = uint8_t(best.cycle);
        plan.greenBand = uint8_t(best.band);
        return true;
    }

private:
    struct Candidate {
        int cycle = 0, band = 0;
    };

    int CoordPhase(Ssl ssl) const { return ActivePath(master, ssl).coordPhase; }
    void Log(const char* text, int data, Ssl ssl) const {
        master.Log(
            text,
            {.data = uint32_t(data), .ssmIndex = master.section, .sslIndex = ssl.record.sslIndex});
    }
    bool Fail(SsmError error, const char* text = nullptr, int sslIndex = 0) {
        if (text) master.Log(text, {.ssmIndex = master.section, .sslIndex = sslIndex});
        master.Fail(error);
        return false;
    }

    void TakeLargestBand() {
        for (const Ssl ssl : master.Listed()) {
            const int demanded = DemandedBand(ssl, CoordPhase(ssl));
            const int band = bandBounds.Limit(demanded);
            Log("SG_SM_CalcCycleLengthAndGreenBand: ssl raw green band in data", demanded, ssl);
            Log("SG_SM_CalcCycleLengthAndGreenBand: ssl green band in data", band, ssl);
            if (band > best.band)
                Log("SG_SM_CalcCycleLengthAndGreenBand: new largest green band in data",
                    best.band = band, ssl);
        }
    }

    void TakeLargestCycle() {
        for (const Ssl ssl : master.Listed()) {
            const int demanded = DemandCycle(ssl, CoordPhase(ssl), progression ? best.band : 0);
            const int cycle = cycleBounds.Limit(demanded);
            Log("SG_SM_CalcCycleLengthAndGreenBand: ssl raw cycle length in data", demanded, ssl);
            Log("SG_SM_CalcCycleLengthAndGreenBand: ssl cycle length in data", cycle, ssl);
            if (cycle > best.cycle)
                Log("SG_SM_CalcCycleLengthAndGreenBand: new largest cycle in data",
                    best.cycle = cycle, ssl);
        }
    }

    // Finding nothing is no failure: `best` then stays as demanded.
    bool Search() {
        for (int width = 0; width <= kWidestSearch; ++width) {
            if (best.cycle < width) return Fail(kCycleSearchBelowZero);
            if (progression && best.band < width) return Fail(kBandSearchBelowZero);
            if (const auto found = NearestFeasible(width)) {
                best = *found;
                break;
            }
        }
        return true;
    }

    std::optional<Candidate> NearestFeasible(int width) const {
        const int bandWidth = progression ? width : 0;
        std::optional<Candidate> nearest;
        int lowestCost = INT_MAX;
        for (int longer = -width; longer <= width; ++longer)
            for (int wider = -bandWidth; wider <= bandWidth; ++wider) {
                const Candidate candidate{best.cycle + longer, best.band + wider};
                const int cost = longer * longer + wider * wider;
                if (Feasible(candidate) && cost < lowestCost)
                    nearest = candidate, lowestCost = cost;
            }
        return nearest;
    }

    bool Feasible(const Candidate& candidate) const {
        if (candidate.cycle < kShortestCycle || candidate.cycle > kLongestCycle) return false;
        return std::ranges::all_of(master.Listed(), [&](Ssl ssl) {
            const int step =
                steps == OffsetSteps::Used ? master.context.offsetStep[master.IndexOf(ssl)] : 0;
            return SG_SL_CalcSplits(ssl, {candidate.cycle + step, CoordPhase(ssl), candidate.band,
                                          master.context.mode});
        });
    }

    SectionMaster& master;
    const OffsetSteps steps;
    const bool progression;
    Bounds bandBounds, cycleBounds; // that hold for all SSLs
    Candidate best;
};

} // namespace

bool SG_SM_CalcCycleLengthAndGreenBand(SectionMaster& master, PlanRecord& plan, OffsetSteps steps) {
    return CommonCycleSearch(master, steps).Run(plan);
}

} // namespace feyland
