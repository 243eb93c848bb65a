// A link coloured by what was measured on it, in seven levels of congestion.
#include "MapMeasures.h"
#include "PonNodestUnit.h"
#include "SimLinkUnit.h"

namespace quillon {

namespace {

// 0 for a lane that has nothing to show
int LaneLevel(const TIntvlStatInfo& lane, eMapDisplay display, bool metric) {
    const double served = lane.mServedVehsNumber, waited = lane.mIntvlWaitToEnterDelay;
    if (lane.mIntvlTime == 0) return 0;
    const MeasureScale& scale = MeasureOf(display).Scale(metric);
    const auto perVehicle = [&](double sum) {
        return served > 0 ? RisingLevel(scale, sum / served) : 0;
    };
    switch (display) {
    case mdDelay: return perVehicle((lane.mIntvlMaxSpeedDelay + waited) / 10);
    case mdStopDelay: return perVehicle((lane.mIntvlStopDelay + waited) / 10);
    case mdStops: return perVehicle(10 * lane.stops);
    case mdSpeed:
        return metric ? FallingLevel(scale, lane.mIntvlDist / lane.mIntvlTime * 36000 / 100000, 200)
                      : FallingLevel(scale,
                                     lane.mIntvlDist / (lane.mIntvlTime - waited) * 36000 / 52800,
                                     100);
    case mdFuel:
        if (lane.fuel == 0) return 0;
        return FallingLevel(scale,
                            metric ? lane.mIntvlDist * kFuelAGallon / (lane.fuel * 100000 * 3.78)
                                   : lane.mIntvlDist * kFuelAGallon / (lane.fuel * 52800),
                            100);
    default: return 0;
    }
}

class LinkMeasures {
public:
    LinkMeasures(const TLink& link, SIM_Scene& scene, int interval, bool print)
        : link(link), road(link.road), scene(scene), interval(interval),
          colours(road.Terrain().settings.congestionColours[print]),
          bandLength(link.sim.motion.QUEUE_GAP_DIST) {}

    void Draw(eMapDisplay display) const {
        if (display == mdBackLog) return DrawBackLog();
        for (int lane = 0; lane < link.mLinkLanesNumberAtExit; ++lane) {
            const TIntvlStatInfo& record = link.mLanesStatInfo[lane]->GetInterval(interval);
            if (display == mdQueue)
                DrawBlocking(lane, record);
            else if (display == mdQueueLength)
                DrawQueues(lane, record);
            else if (const int level = LaneLevel(record, display, road.Terrain().NetIsMetric()))
                road.MakeLaneShape(scene, lane, colours[level]);
        }
    }

private:
    // Across one lane, ending so far upstream of its end
    void DrawBand(int lane, double upstreamEdge, int length, int level) const {
        constexpr double kFarthest = 1e7; // a damaged history may hold anything
        if (upstreamEdge >= 0 && upstreamEdge < kFarthest)
            road.AddLaneSpanToScene(scene, lane, lane, colours[level], length,
                                    Round(upstreamEdge) - length);
    }

    void DrawBlocking(int lane, const TIntvlStatInfo& record) const {
        const auto draw = [&](int blocked, int place) {
            const int level = RisingLevel(MeasureOf(mdQueue).Scale(false),
                                          MulDiv(blocked, 100, record.mIntvlStatInfoTimeCounted));
            if (blocked >= 1 && level > 1) DrawBand(lane, place, bandLength, level);
        };
        draw(record.storeBlock, record.storeDist);
        draw(record.upBlock, record.linkDist);
    }

    void DrawQueues(int lane, const TIntvlStatInfo& record) const {
        if (record.sumQueue120 < 1) return;
        const double periods = record.numQueue120, mean = record.sumQueue120 / periods;
        const double deviation =
            std::sqrt(std::max(record.sumQueueSq120 / periods - mean * mean, 0.0));
        DrawBand(lane, mean, bandLength / 3, 2);
        DrawBand(lane, mean + 1.65 * deviation, bandLength / 3, 4); // the 95th percentile
        if (record.maxQueue >= 1) DrawBand(lane, record.maxQueue, bandLength / 3, 6);
    }

    // Where the vehicles wait to enter
    void DrawBackLog() const {
        TStatInfo all;
        for (const auto& movement : link.mDirectionsStatInfo)
            if (movement) all.AddStatInfo(*movement, true, 0);
        const int waiting = Round(all.GetInterval(interval).mWaitingToEnterVehsNumber);
        if (waiting < 1) return;
        const ::TNode* upstream = road.UpstreamNode();
        const int place = upstream && upstream->kind != DrawnKind::Plain ? road.mLinkLength / 2
                                                                         : road.mLinkLength;
        road.AddLaneSpanToScene(scene, road.mLeftStorageLanesNum,
                                road.mLeftStorageLanesNum + road.mLinkMainLanesNumber - 1,
                                colours[RisingLevel(MeasureOf(mdBackLog).Scale(false), waiting)],
                                bandLength, place);
    }

    const TLink& link;
    const ::TLink& road;
    SIM_Scene& scene;
    const int interval;
    const IndexedArray<Colour, 1, kMeasureLevels>& colours;
    const int bandLength;
};

} // namespace

void TLink::DrawLinkStatics(SIM_Scene& scene, eMapDisplay display, int interval, bool print) const {
    LinkMeasures(*this, scene, interval, print).Draw(display);
}

} // namespace quillon
