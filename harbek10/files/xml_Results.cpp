#include "xml.h"
#include <algorithm>
#include <span>

namespace harbek {
namespace {

using trips::TripResults;

TripResults::Scope Computed(TdmData& data, const SqlRow& listed, const Scope& scope) {
    TripResults::Scope result{listed.Int("ID"), listed.Text("Name"), DateIn(listed.Text("Date"))};
    for (const TimePeriod& time : data.TimePeriodsOf(scope)) {
        result.periods.push_back(time.name);
        if (time.period != kWholeDay)
            result.volumes.push_back(
                {time.name, data.DoResultPhaseQuery(scope, time).PhaseTotDataSet});
    }
    return result;
}

std::vector<TripResults::LandUse> LandUsesOfPhase(TdmData& data, Id phase) {
    std::vector<TripResults::LandUse> landUses;
    for (const SqlRow& row : data.DoCreateLandUseList(phase)) {
        landUses.push_back(
            {.id = row.Int("ID"), .name = row.Text("Name"), .size = row.Real("Size")});
        const Rows rated = data.DoGetLandUseInformation(row.Int("ID"));
        if (rated.empty()) continue;
        landUses.back().ite = static_cast<int>(rated.front().Int("Code"));
        landUses.back().units = rated.front().Text("UnitName");
    }
    return landUses;
}

// of the first phases
std::vector<TripResults::LandUse> LandUsesOf(const TripResults::Alternative& alternative,
                                             std::size_t phases) {
    std::vector<TripResults::LandUse> landUses;
    for (const TripResults::Scope& phase : std::span(alternative.phases).first(phases))
        landUses.insert(landUses.end(), phase.landUses.begin(), phase.landUses.end());
    std::ranges::sort(landUses, {}, &TripResults::LandUse::id);
    return landUses;
}

void AddPhases(TdmData& data, TripResults::Alternative& alternative) {
    const Rows phases = data.DoCreatePhaseList(alternative.id);
    for (const SqlRow& phase : phases) {
        alternative.phases.push_back(
            Computed(data, phase, {ResultLevel::Phase, alternative.id, phase.Int("ID")}));
        alternative.phases.back().landUses = LandUsesOfPhase(data, phase.Int("ID"));
    }
    for (std::size_t i = 1; i + 1 < phases.size(); ++i) {
        TripResults::Scope through = Computed(
            data, phases[i], {ResultLevel::ThroughPhase, alternative.id, phases[i].Int("ID")});
        through.id = 0;
        through.name = "Through Phase: " + through.name;
        through.landUses = LandUsesOf(alternative, i + 1);
        alternative.throughPhases.push_back(through);
    }
}

void AddLandUseTrips(TdmData& data, TripResults::Alternative& alternative) {
    const auto landUses = LandUsesOf(alternative, alternative.phases.size());
    for (const TimePeriod& time : data.DoSetupTimePeriodListAlt(alternative.id)) {
        if (time.period == kWholeDay) continue;
        TripResults::PeriodTrips period{time.name};
        for (const auto& landUse : landUses)
            period.landUses.push_back({landUse.id, data.DoCalcTrips(landUse.id, time)});
        alternative.landUseTrips.push_back(period);
    }
}

} // namespace

TripResults CollectTripResults(TdmData& data) {
    TripResults results{data.FProject.Name, data.FProject.Description};
    for (const SqlRow& row : data.DoCreateAlternativeList(data.FProject.ProjectID)) {
        TripResults::Alternative alternative{
            Computed(data, row, {ResultLevel::Alternative, row.Int("ID")})};
        AddPhases(data, alternative);
        AddLandUseTrips(data, alternative);
        results.alternatives.push_back(alternative);
    }
    return results;
}

} // namespace harbek
