#include "PonVehPathsUnit.h"
#include "PonNodeSUnit.h"
#include <algorithm>
#include <optional>

// ---- one line ----

void TVehPath::SetPoint(int i, int time, int position) {
    Times100[i] = time;
    Posits[i] = position;
}

void TVehPath::AddPoint(int time, int position) {
    SetPoint(numPoints, time, position);
    ++numPoints;
}

void TVehPath::AddStop(int from, int to, int position) {
    if (numPoints >= kMostPoints - 1) {
        const auto size = [this](int stop) {
            return int64_t{Times100[stop + 1] - Times100[stop]} * (Posits[stop - 1] - Posits[stop]);
        };
        const int least = std::ranges::min({1, 3, 5, 7}, {}, size);
        if (int64_t{to - from} * (Posits[numPoints - 1] - position) < size(least)) {
            Times100[numPoints - 1] = to;
            return;
        }
        Times100[least - 1] = Times100[least + 1];
        numPoints -= 2;
        for (int i = least; i < numPoints; ++i) SetPoint(i, Times100[i + 2], Posits[i + 2]);
    }
    AddPoint(from, position);
    AddPoint(to, position);
}

void TVehPath::ShiftForTravelTime(int travelTime, int linkLength) {
    for (int i = 0; i < numPoints; ++i) Times100[i] -= MulDiv(Posits[i], travelTime, linkLength);
}

// ---- vehicles ----

namespace {

constexpr int kNoFlow = 3; // vehicles an hour, or fewer

int DrawnLength(const TCApproach& approach) {
    return std::clamp(approach.InputApproachLinkDistance(), 50, 32000);
}

int TravelTime100(const TCApproach& approach) {
    return 10 * OverridableValue(approach.FTravelTime);
}

int Headway100(int rate) {
    return std::max(MulDiv(3600, 100, rate), 1);
}

// What arrives at the end of a link and what may leave, over the cycles of its two ends.
struct LinkFlows {
    LinkFlows(TCNetwork& net, TCApproach& approach, int movement) {
        const int s = TrafficScenarioOf(net.TSPercent);
        const TSSignal* signal = AsSignal(net.NetNode(approach.mAppDestinNodeId));
        const TSLaneGroup* group = signal && signal->SPlan()
                                       ? SLaneGroup(*signal, approach.mApproachId, movement)
                                       : nullptr;
        if (signal && !group) return;
        volume = group ? group->mLGTotalVolume : approach.LinkVol();
        if (volume <= 0) return;
        lanes = std::max<int>(
            group ? group->mLaneGroupLanesNumber
                  : approach.Node().GetLinkMainLanesNumber(approach.mApproachId, false),
            1);
        if (group && net.TSPercent != tsMax) {
            group->MakeGreenArrayAct(green, s, MIN_RECALL);
            if (green.FindFlowPatternTotalVolume() > 0) downCycle10 = signal->SPlan()->actCycles[s];
        }
        FindArrivals(net, approach, group ? movement : 0, s);
        FindRepeatCycle();
    }

    void FindArrivals(TCNetwork& net, TCApproach& approach, int movement, int s) {
        constexpr int kAnyCycle = 600;
        TInpFlow inputs(net);
        bool upActuated = false;
        inputs.FindInputs(net, 0, approach, movement);
        const TSSignal* source = AsSignal(inputs.FindMax(net, upActuated));
        if (source && !(upActuated && net.TSPercent == tsMax))
            upCycle10 = source->SPlan()->actCycles[s];
        if (inputs.IsDouble(upCycle10, s, kFlowPasses)) upCycle10 *= 2;
        inputs.FilterInputs(net, upCycle10, upActuated, s);
        if (upCycle10 <= 0) upCycle10 = downCycle10 > 0 ? downCycle10 : kAnyCycle;
        inputs.GetArrivalFlow(volume, s, upCycle10, arrivals, false, true, kFlowPasses);
    }

    void FindRepeatCycle() {
        if (upCycle10 == 2 * downCycle10) {
            green.DoubleCyc();
            downCycle10 = upCycle10;
        } else if (downCycle10 == 2 * upCycle10) {
            arrivals.DoubleCyc();
            upCycle10 = downCycle10;
        }
        repeat10 = downCycle10 <= 0 || downCycle10 == upCycle10 ? upCycle10 : 0;
    }

    int Surplus() const { return arrivals.FindAvarageFlowRate() - green.FindAvarageFlowRate(); }

    TFlowPattern arrivals;
    TGreenFlowPattern green;
    int volume = 0, lanes = 1;
    int upCycle10 = 0, downCycle10 = 0, repeat10 = 0; // 0 for none
};

// Single vehicles out of the flows, from one time to another. Times are hundredths of a second.
class Traffic {
public:
    Traffic(const LinkFlows& linkFlows, const TCApproach& approach, std::vector<TVehPath>& paths,
            int from, int to)
        : flows(linkFlows), vehicles(paths), dist(DrawnLength(approach)),
          headway(200 / flows.lanes),
          spacing(std::max(approach.Node().GetNodeNet().mVehLength / flows.lanes, 1)), start(from),
          end(to) {
        vehicles.clear();
    }

    void FillLink() {
        for (int position = spacing; position <= dist; position += spacing)
            vehicles.emplace_back().AddPoint(start, position);
    }

    void Arrive() {
        int due = 50; // percent of a headway until the next one comes
        for (int t = start; t < end;) {
            const int rate = flows.arrivals.GetFlowRateAtTime(t / 10);
            const int until =
                std::min(10 * flows.arrivals.NextIntervalHigherStartTime(t / 10), end);
            if (rate > kNoFlow) {
                const int gap = Headway100(rate);
                for (; t + MulDiv(gap, due, 100) < until; due = 100) {
                    t += MulDiv(gap, due, 100);
                    vehicles.emplace_back().AddPoint(t, dist);
                }
                due -= MulDiv(until - t, 100, gap);
            }
            t = until;
        }
    }

    void DriveOn() {
        for (size_t i = 0; i < vehicles.size(); ++i) {
            TVehPath& vehicle = vehicles[i];
            if (flows.downCycle10 > 0) {
                if (i > 0) QueueBehind(vehicle, vehicles[i - 1]);
                const int atLine = vehicle.LastTime();
                vehicle.AddStop(atLine, std::max(NextDeparture(atLine - headway), atLine), spacing);
            }
            vehicle.AddPoint(vehicle.LastTime(), 0);
        }
    }

    int CutAtEnd() { // answers how many have not left by then
        int cut = 0;
        for (TVehPath& vehicle : vehicles) {
            cut += vehicle.LastTime() >= end;
            for (int i = vehicle.numPoints - 2; i >= 0 && vehicle.Times100[i + 1] >= end; i -= 2) {
                vehicle.Times100[i] = end;
                vehicle.numPoints = i + 1;
            }
        }
        return cut;
    }

private:
    void QueueBehind(TVehPath& vehicle, const TVehPath& ahead) const {
        if (vehicle.Posits[0] == dist)
            vehicle.Times100[0] = std::max(vehicle.Times100[0], ahead.Times100[0] + headway);
        const int entered = vehicle.Times100[0];
        int now = entered;
        for (int k = 2; k < ahead.numPoints; k += 2) {
            const int movesOn = ahead.Times100[k] + headway, place = ahead.Posits[k] + spacing;
            if (entered >= movesOn) continue;
            if (place < dist)
                vehicle.AddStop(now, movesOn, place);
            else
                vehicle.SetPoint(0, movesOn, dist); // it waits to enter
            now = movesOn;
        }
    }

    // A saturation headway of green after t; after a red, half a one.
    int NextDeparture(int t) {
        const int givenUp = end + 5 * 10 * flows.downCycle10;
        do {
            if (t >= greenUntil) {
                greenRate = flows.green.GetFlowRateAtTime(t / 10);
                greenUntil = 10 * flows.green.NextIntervalHigherStartTime(t / 10);
            }
            if (greenRate <= kNoFlow) {
                leaves = 50;
            } else if (const int gap = Headway100(greenRate), needed = MulDiv(gap, leaves, 100);
                       t + needed <= greenUntil) {
                leaves = 100;
                return t + needed;
            } else {
                leaves = std::min(leaves - MulDiv(greenUntil - t, 100, gap), 99);
            }
            t = greenUntil;
        } while (t <= givenUp);
        return t;
    }

    const LinkFlows& flows;
    std::vector<TVehPath>& vehicles;
    const int dist, headway, spacing, start, end;
    int greenRate = 0, greenUntil = INT32_MIN; // of the interval last looked up
    int leaves = 50;                           // percent of a headway until the next one can
};

} // namespace

void TPathList::CreatePaths(TCApproach& approach, int movement, int maxTime) {
    constexpr int kMostDrawn = 900; // vehicles an hour
    PathList.clear();
    const LinkFlows flows(net, approach, movement);
    if (flows.volume <= 0) return;
    const int travelTime = TravelTime100(approach);
    const bool stops = flows.downCycle10 > 0;
    const bool oversaturated =
        stops && sTSSetOpts::FromBits(net.TSShowOptions).Has(ShowSuper) && flows.Surplus() > 0;
    dist = DrawnLength(approach);
    VehsPerLine = flows.volume <= kMostDrawn ? 1 : flows.volume / kMostDrawn + 1;
    RepeatCycle10 = oversaturated ? 0 : flows.repeat10;

    const auto generate = [&](int start10) { // answers how many are left over at the period's end
        Traffic traffic(flows, approach, PathList, 10 * start10,
                        RepeatCycle10 > 0 ? 10 * (start10 + RepeatCycle10)
                                          : 10 * maxTime + travelTime);
        if (oversaturated) traffic.FillLink();
        traffic.Arrive();
        traffic.DriveOn();
        return stops && RepeatCycle10 > 0 ? traffic.CutAtEnd() : 0;
    };
    if (oversaturated) {
        generate(flows.green.FindBeginPulse() - flows.downCycle10);
    } else if (!stops || RepeatCycle10 == 0) {
        generate(-flows.downCycle10);
    } else if (const int left = generate(flows.green.FindEndPulse());
               left > 0 && left > flows.Surplus() / 10 + 1) {
        // The period should begin when nobody waits: perhaps that is after the other green.
        if (const int second = flows.green.Find2ndEndPulse(); second >= 0) generate(second);
    }
    for (TVehPath& vehicle : PathList) vehicle.ShiftForTravelTime(travelTime, dist);
    const auto firstShown = std::ranges::find_if(
        PathList, [](const TVehPath& vehicle) { return vehicle.LastTime() >= 0; });
    FirstIn = RepeatCycle10 > 0 ? 0 : static_cast<int>(firstShown - PathList.begin());
}

// ---- bands ----

void TPathList::CreateBandwidthPaths(const TCApproach& approach, const TFlowPattern& band,
                                     BandKind kind) {
    PathList.clear();
    VehsPerLine = 1;
    FirstIn = 0;
    RepeatCycle10 = band.mFlowCycle;
    dist = DrawnLength(approach);
    const int count = band.mFlowCycle > 0 ? band.mFlowIntervalsNumber : 0;
    for (int i = 0; i < count; ++i) {
        const auto [start, rate] = band.mFlowIntervals[i];
        const bool begins = rate != 0;
        if (begins == (band.mFlowIntervals[(i + count - 1) % count].rate != 0)) continue;
        TVehPath& edge = PathList.emplace_back();
        edge.AddPoint(10 * start, dist);
        edge.AddPoint(10 * start, 0);
        edge.ShiftForTravelTime(TravelTime100(approach), dist);
        // the arterial's band lies inside the link's
        edge.xadj = begins == (kind == BandKind::Arterial) ? 1 : -1;
    }
}
