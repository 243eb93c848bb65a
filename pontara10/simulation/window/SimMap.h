#pragma once
#include "Backgrounds.h"
#include "ISimWindow.h"
#include "PonMapPanelUnit.h"
#include "StaticLegend.h"

class SIM_Scene;

namespace quillon {

class TScheduler;

// The picture on the simulation's map panel, whose world counts in tenths of the network's unit.
// Backgrounds and streets are painted only when the view changes; each moment of the traffic, or a
// static graphic, is laid over a copy of them.
class SimMap {
public:
    SimMap(TMapPanel6& panel, TScheduler& scheduler); // both outlive it
    ~SimMap();

    // What is shown; nothing is painted yet.
    void Clear();
    void RenewStreets();
    void ShowTraffic(std::unique_ptr<SIM_Scene> traffic); // in place of a static graphic, too
    void ShowStatics(StaticGraphic wanted);               // mdNormal: the traffic again
    const StaticGraphic& Graphic() const { return graphic; }

    MapSight Sight() const;
    void RedrawBackground();
    void ComposeMap();

    // For the screen or for paper; whether map tiles are among them.
    bool PaintBackgrounds(Backgrounds& read, const WorldInfo& world, QPainter& painter) const;

private:
    enum class Layer { Streets, AboveStreets };
    void PaintInBands(const SIM_Scene& scene, Layer layer);

    TMapPanel6& panel;
    TScheduler& scheduler;
    // streets, traffic, static graphic
    std::unique_ptr<SIM_Scene> mSchedulerScene, mVehiclesScene, mTerrainScene;
    StaticGraphic graphic;
    Backgrounds backgrounds;
    QImage mMapBackgroundImage;
};

} // namespace quillon
