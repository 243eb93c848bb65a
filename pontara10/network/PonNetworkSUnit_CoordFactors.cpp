// Coordinatability: travel time or storage between two signals, how their traffic arrives, how much
// it is, and what a common cycle would cost them.
#include "LinkStorage.h"
#include "NumberTexts.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "PonReportRows.h"
#include "TrialTiming.h"
#include <algorithm>
#include <optional>
#include <utility>

namespace {

struct SignalEnd {
    TSSignal& signal;
    TSApproach& approach; // that comes from the other end
    TSTimePlan& Plan() const { return *signal.SPlan(); }
    std::string CrossStreet() const { return signal.GetApproachName(approach.CrossLink()); }
};

// A signal that runs alone at its natural cycle, as long as this lives.
class NaturalTiming {
public:
    explicit NaturalTiming(TSTimePlan& plan) : before(plan, TrialTiming::Departures::Change) {
        const auto locked = std::exchange(plan.mTimePlanIsLocked, 0);
        plan.UpdateTimePlanControllerType(false);
        plan.mTimePlanIsLocked = locked; // or else movements without a phase would get one
        plan.OptimizeSplits(plan.mNaturalCycle);
        plan.RecalcFloatDeparts();
    }

private:
    TrialTiming before;
};

class CoordFactor {
public:
    CoordFactor(SignalEnd first, SignalEnd second, SIM_ReportRows* rows)
        : here(first), there(second), report(rows) {}

    int Calculate() {
        if (report) {
            report->Clear();
            report->title = "Link: " + here.signal.GetApproachName(here.approach.mApproachId) +
                            ", " + here.CrossStreet() + " to " + there.CrossStreet();
            report->NoColumnHeader();
            report->AddCurRowFormat(lfNewSection);
        }
        Row("Variable", "Value", "Comments");
        const int travel = TravelPart(), storage = StoragePart(); // in the order of the report
        const int platoons = PlatoonPart(), volume = VolumePart(), cycle = CyclePart();
        const int factor = std::max(travel, storage) + cycle + volume + platoons;
        Row("CF, Coordinatability Factor", IntToAnsiStr(factor), Advice(factor));
        return factor;
    }

private:
    static const char* Advice(int factor) {
        if (factor > 70) return "Coordination definitely recommended";
        if (factor > 50) return "Coordination probably recommended";
        if (factor > 30) return "Coordination probably not recommended";
        return "Coordination definitely not recommended";
    }

    void Row(const std::string& name, const std::string& value,
             const std::string& comment = {}) const {
        if (report)
            report->AddRowString(name + "\t" + value + (comment.empty() ? "" : "\t" + comment));
    }
    int Part(const char* name, int value) const {
        Row(name, IntToAnsiStr(value));
        return value;
    }

    int TravelPart() const {
        constexpr int kNear = 40, kFar = 800; // tenths of a second
        int distance = 0;
        const int time = here.signal.GetTimeDistEx(here.approach.mApproachId, distance, false);
        const char* comment = "Travel Time okay For Coordination";
        if (time <= kNear) comment = "Distance small enough to require coordination";
        if (time > kFar) comment = "Travel Time too far for coordination";
        Row("Travel Time (s)", IntToAnsiStr(time / 10), comment);
        return Part("CF1", 100 - MulDiv(std::clamp(time, kNear, kFar) - kNear, 100, kFar - kNear));
    }

    int StoragePart() const {
        const double fullest = LinkStorageRatio(here.signal, here.approach.mApproachId);
        Row("Traffic / Storage Space", FixedToStr(Round(100 * fullest), 2),
            fullest > 0.8 ? "Traffic exceeds 80% of storage, coordination needed"
                          : "Storage Space is adequate");
        return Part("CF2", fullest <= 1 ? Round(100 * fullest) : 100);
    }

    static int PlatoonShare(const SignalEnd& end) {
        const int volume = end.approach.ApproachExitVolume(true);
        if (volume <= 0) return 1;
        TCNetwork& net = end.signal.GetNodeNet();
        TInpFlow inputs(net);
        bool actuated = false;
        inputs.FindInputs(net, 0, end.approach, 0);
        const TSSignal* upstream = AsSignal(inputs.FindMax(net, actuated));
        if (!upstream || !upstream->SPlan()) return 1;
        // over any other, platoons would count as even
        const int cycle = upstream->SPlan()->actCycles[SIM_50_TH_PERCENTILE];
        TFlowPattern arrivals;
        inputs.GetArrivalFlow(volume, SIM_50_TH_PERCENTILE, cycle, arrivals, false, true,
                              kFlowPasses);
        return arrivals.GetFlowPulseVariance();
    }

    int PlatoonPart() const {
        const int share = std::clamp(std::max(PlatoonShare(here), PlatoonShare(there)), 45, 100);
        const char* comment = "Traffic moderately platooned";
        if (share < 55) comment = "Traffic even across cycle, coordination not appropriate";
        if (share >= 80) comment = "Traffic heavily platooned, coordination is appropriate";
        Row("Proportion of Traffic In Platoon", FixedToStr(share, 2), comment);
        return Part("Ap, platoon adjustment", 10 - MulDiv(100 - share, 30, 55));
    }

    int VolumePart() const {
        const int volume =
            here.approach.ApproachExitVolume(true) + there.approach.ApproachExitVolume(true);
        const char* comment = "Moderate Volumes";
        if (volume < 500) comment = "Low Volumes, coordination is lower priority";
        if (volume >= 1000) comment = "High Volumes, coordination is high priority";
        Row("Main Street Volume (vph)", IntToAnsiStr(volume), comment);
        int adjustment = 20;
        if (volume < 1200)
            adjustment = MulDiv(10, volume - 700, 500);
        else if (volume < 2200)
            adjustment = MulDiv(5, volume - 200, 500);
        return Part("Av, volume adjustment", adjustment);
    }

    static int RunningCycle(const TSTimePlan& plan) {
        if (!plan.TimePlanControlTypeIsActuated()) return plan.mTimePlanCycle;
        int sum = 0;
        for (int scenario = 1; scenario <= kScenarios; ++scenario) {
            int start = 0;
            sum += plan.actCycles[scenario] - plan.GetDwellTime(scenario, start);
        }
        return MulDiv(sum, 1, kScenarios);
    }

    int CyclePart() const {
        const int first = RunningCycle(here.Plan()), second = RunningCycle(there.Plan());
        const int common = std::max(here.Plan().mTimePlanCycle, there.Plan().mTimePlanCycle);
        const auto increase = [common](int cycle) {
            return (cycle > common / 2 ? common : common / 2) - cycle;
        };
        const int both = increase(first) + increase(second);
        Row("Cycle Length", TenthsToStr(first), "at " + here.CrossStreet());
        Row("Cycle Length", TenthsToStr(second), "at " + there.CrossStreet());
        Row("Combined Cycle Length", TenthsToStr(common));
        const char* comment = both >= 200 ? "Moderate increase in cycle length" : "";
        if (both >= 400) comment = "Large increase in cycle length";
        Row("Cycle Length Increase", TenthsToStr(both), comment);
        return Part("Ac, Cycle Adjustment", std::max(-both / 20, -30));
    }

    SignalEnd here, there;
    SIM_ReportRows* report;
};

struct LinkEnds {
    SignalEnd here, there;
};

std::optional<LinkEnds> EndsOfLink(const TCNetwork& net, int node, int approach) {
    TSSignal* signal = AsSignal(net.NetNode(node));
    int entry = 0;
    TSSignal* next =
        signal ? AsSignal(net.NetNode(signal->FindNextIntersection(approach, entry, false)))
               : nullptr;
    if (!next || !signal->SPlan() || !next->SPlan()) return {};
    return LinkEnds{{*signal, *SApproach(*signal, approach)}, {*next, *SApproach(*next, entry)}};
}

} // namespace

void TSNetwork::UpdateApproachCoordFactor(int node, int approach, sHereOrThere natural,
                                          SIM_ReportRows* report) {
    const auto link = EndsOfLink(*this, node, approach);
    if (!link) return;
    const auto& [here, there] = *link;
    NetTrans trans(*this, false);
    int factor = 0;
    {
        std::optional<NaturalTiming> naturalHere, naturalThere;
        if (natural.Has(SIM_USE_THIS_NODE)) naturalHere.emplace(here.Plan());
        if (natural.Has(SIM_USE_NEXT_NODE) && &here.Plan() != &there.Plan())
            naturalThere.emplace(there.Plan());
        factor = CoordFactor(here, there, report).Calculate();
    }
    here.approach.mApproachCoordFactor = there.approach.mApproachCoordFactor = factor;
    here.Plan().FindPhaseLgLists();
    there.Plan().FindPhaseLgLists();
    trans.end({efNoRecalc, efInUndo});
}

void TSNetwork::UpdateNodeApproachesCoordFactors(const std::string& zones) {
    for (int id = 1; id <= mMaxNodeId; ++id) {
        const TSSignal* signal = AsSignal(NetNode(id));
        if (!signal) continue;
        ForEachApproach(*signal, [&](TSApproach& approach) {
            int entry = 0;
            const int next = signal->FindNextIntersection(approach.mApproachId, entry, false);
            if (next == 0)
                approach.mApproachCoordFactor = 0;
            else if (next > id && (NodeInZone(id, zones) || NodeInZone(next, zones)))
                UpdateApproachCoordFactor(id, approach.mApproachId, {});
        });
    }
}

// Trying natural cycles takes long, so links that no edit has reached keep their factors.
void TSNetwork::AddCoordFactorLabels(SIM_Scene& scene, SceneRef layer, SceneRef style,
                                     bool natural) {
    CalcNetMOEs(0);
    CalcNatCycs(0);
    std::vector<LinkEnds> links; // a direct one from its lower end only
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (const TSSignal* signal = AsSignal(NetNode(id)))
            ForEachApproach(*signal, [&](const TSApproach& approach) {
                const int adjacent = signal->GetAdjacentNodeId(approach.mApproachId);
                if (id > adjacent && AsSignal(NetNode(adjacent))) return;
                if (const auto link = EndsOfLink(*this, id, approach.mApproachId))
                    links.push_back(*link);
            });
    const sHereOrThere timing =
        natural ? sHereOrThere{SIM_USE_THIS_NODE, SIM_USE_NEXT_NODE} : sHereOrThere{};
    std::size_t left = links.size();
    for (const auto& [here, there] : links) {
        auto& [factor, ofNaturalCycles, read] = here.approach.mShownCoordFactor;
        if (ofNaturalCycles != natural || read.IsOutdated(mResultChanges)) {
            Host().Status("Calculating CFs," + std::to_string(left) + " Left");
            const NodeReader reader(read, mResultChanges);
            UpdateApproachCoordFactor(here.signal.mNodeId, here.approach.mApproachId, timing);
            factor = here.approach.mApproachCoordFactor;
            ofNaturalCycles = natural;
        }
        --left;
        here.approach.mApproachCoordFactor = there.approach.mApproachCoordFactor = factor;
        AddLinkInfoLabel(scene, layer, style, here.approach, IntToAnsiStr(factor), false);
    }
}
