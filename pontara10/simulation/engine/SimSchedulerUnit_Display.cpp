// What the window shows of the traffic.
#include "CommonExceptionsUnit.h"
#include "SideRun.h"
#include "SimSignalUnit.h"
#include "SimVehicleUnit.h"

namespace quillon {

namespace {

constexpr uint32_t kFlashPeriod = 700; // milliseconds, while the simulated clock stands or races
constexpr Colour kLayerColour = 7;

} // namespace

void TScheduler::PaintDynamic(int intrp) {
    if (!mFileIsReady) return;
    mLastPaintTicks = window.TickCount();
    m_interplt = std::clamp(intrp, 0, 100);
    if (window.ShowsMap()) {
        auto scene = std::make_unique<SIM_Scene>();
        DrawScene(*scene, m_interplt, false);
        window.UpdatePaintMap(std::move(scene));
    }
    window.DisplayPlayTime(NetworkTime());
    window.UpdateChildren();
}

void TScheduler::DrawScene(SIM_Scene& scene, int interplt, bool bPrint) {
    try {
        SetupLayers(scene, bPrint);
        const bool atRest = GetSpd() == 5;
        const bool flash = (atRest ? window.TickCount() / kFlashPeriod
                                   : static_cast<uint32_t>(NetworkTime() / kTicksPerSlice)) %
                               2 ==
                           0;
        const MapSight sight = bPrint ? MapSight{} : window.Sight();
        const auto addLayer = [&](const char* name) {
            return static_cast<DLayer*>(scene.CreateAddLayer(name, kLayerColour).item);
        };
        DLayer *signalsLayer = addLayer("signals"), *vehiclesLayer = addLayer("vehicles");
        const SceneRef labels = scene.CreateAddStyle("Names", 40, "Arial", false, false);

        for (const int z : mElevationsList) {
            // covers the traffic below
            if (z != kNoElevation) MakeNetworkSceneAtElevation(scene, z, bPrint);
            scene.SetLayer(signalsLayer);
            for (const TNode* node : Nodes()) node->NodePaintDynamic(scene, interplt, bPrint, z);
            scene.SetLayer(vehiclesLayer);
            if (settings.vehicleColourScheme != kHiddenVehicles)
                ForEachVehicle([&](const TVehicle& vehicle) {
                    vehicle.draw(scene, labels, interplt, bPrint, z, flash, sight);
                });
            scene.SetLayer(signalsLayer);
            for (const TSignalized* signal : Signals())
                signal->drawn.DrawNodeSignalsBoxesBulbs(scene);
        }
        ClearLayers();
    } catch (std::exception& error) {
        ClearLayers();
        RaisePreparedException(error, "TScheduler.DrawScene");
    }
}

std::unique_ptr<SIM_Scene> TScheduler::MakeSchedulerScene() {
    auto scene = std::make_unique<SIM_Scene>();
    MakeNetworkScene(*scene, false);
    return scene;
}

void TScheduler::MouseDown(const PointInfo& point) {
    const auto [type, id] = ObjectHitTest(point, m_interplt);
    if ((type != otVeh && type != otAct) || window.IsChild(type, id, true)) return;
    window.AddInfoLine(type, id);
    if (type == otVeh) PaintDynamic(100); // with its label
}

TCountInfo TScheduler::GetCountInfo() {
    if (!mSideRuns.empty() && mSideRuns.front()->Run() == mCurRunIndex)
        return mSideRuns.front()->Counts();
    TCountInfo& counts = mSchedulerCountInfo;
    counts.curTime = NetworkTime();
    counts.active = counts.stopped = 0;
    ForEachVehicle([&](const TVehicle& vehicle) {
        if (!vehicle.IsOnLane()) return;
        ++counts.active;
        if (vehicle.mVehSpeed < context.motion.STOP_SPEED) ++counts.stopped;
    });
    return counts;
}

} // namespace quillon
