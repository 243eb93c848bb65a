#include "../tests/support/CountedIntersection.h"
#include "WarrantRuleSet.h"
#include <benchmark/benchmark.h>

using namespace ostrel;

// Eight approaches with every kind of count for a whole day.
static std::shared_ptr<Intersection> BusyDay(int32_t perQuarter) {
    const auto site = MakeCrossroads();
    const std::vector<int32_t> day(96, perQuarter), few(96, 2);
    for (Approach& approach : site->approaches) {
        approach.include.Set(1);
        approach.thruLanes.Set(1);
        approach.crossingRailMovements.Set(kThrough);
        for (const int32_t movement : kMovements) {
            CountQuarters(approach.vehicleVolumes, 0, day, movement);
            CountQuarters(approach.weekendVehicleVolumes, 0, day, movement);
        }
        for (auto* list : {&approach.pedVolumes, &approach.bicycleVolumes, &approach.trainVolumes})
            CountQuarters(*list, 0, few);
        for (Time begin = 0; begin < kDay; begin += kQuarterHour) {
            approach.delays.Add(std::make_shared<Delay>(begin, begin + kQuarterHour, 0.4), false);
            approach.gaps1.Add(std::make_shared<Gap>(begin, begin + kQuarterHour, 9), false);
        }
    }
    return site;
}

// Within 20 ms. Light traffic costs the most: no hour counts, and the all-way stop has to try every
// other warrant.
static void AllWarrantsOfADay(benchmark::State& state) {
    const auto site = BusyDay(static_cast<int32_t>(state.range(1)));
    const auto rules = MakeRuleSet(static_cast<int32_t>(state.range(0)));
    for (auto _ : state) rules->EvaluateAll(site.get());
}
BENCHMARK(AllWarrantsOfADay)
    ->ArgsProduct({{kFederal2003, kCalifornia2012, kFederal2009}, {4, 40}})
    ->ArgNames({"standard", "count"})
    ->Unit(benchmark::kMillisecond);
