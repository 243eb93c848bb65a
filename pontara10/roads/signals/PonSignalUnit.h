#pragma once
#include "PonSignalControllerUnit.h"
#include "PonSignalsBoxesUnit.h"
#include "PonUnsignalUnit.h"

// An intersection with signals: an arm for each approach, on the far side of the node, and a second
// one for the lanes of a channelised right turn that has its own signal.
class TSignalized : public TIntersection {
public:
    TSignalized(SIM_NetworkTerrain& terrain, int node)
        : TIntersection(terrain, node, DrawnKind::Signalised) {}

    void UpdateNode() override;
    void SetLinkPedestrians() override;
    void AddElevation() override;
    void SetNodeTime(int32_t time) override;
    bool PtOnSomething(const PointInfo& point, int& objType, int& id) const override;

    // Heads and arms, once the streets are laid out
    void UpdateNodeSignalsBoxes();
    void DrawNodeSignalsArms(SIM_Scene& scene) const;
    void DrawNodeSignalsBoxesBulbs(SIM_Scene& scene) const;
    LineInfo GetSignalArmLine(int approach) const; // from the pole's foot across the approach
    LaneBulbs GetLaneBulbs(int approach, SIM_DirectionEnumSet movements) const;
    bool HasSignalizedPorkchop(int approach) const;
    bool PointOnSignal(const PointInfo& point, int approach) const;
    // twice restores the picture
    void HighlightLinkSignal(int approach, const WorldInfo& world) const;

    // What the heads show to each movement, and for how many updates it has been the same
    void UpdateNodeTrafficSignals(bool advance);
    IndexedArray<IndexedArray<SIM_TrafficSignalEnum, 1, 6>, 1, 9> mNodeTrafficSignals{};
    IndexedArray<IndexedArray<int32_t, 1, 6>, 1, 9> mNodeSignalsDuration{};

    // Pedestrians who cross a leg walk with a phase of the plan.
    bool LinkPedestrianWalkSignal(int approach) const override;
    int FindLinkPedestrianPhase(int approach) const;

    std::shared_ptr<TSignalController> mSignalController; // of all nodes of the timing plan
    // only for the plan's first node, which speaks for all
    TSignalController* OwnController() const;
    VirtualControllerHeads* VirtualHeads() const {
        return mSignalController ? mSignalController->mVirtualHeads : nullptr;
    }
    IndexedArray<std::unique_ptr<SIM_SignalsBoxesArm>, 1, 9> mSignalsBoxesArms,
        mPorkchopSignalsBoxesArms;

private:
    void ChooseController();
    void SetControllerOverlaps();
    void InitVirtualControllerSignalHeads();
    void AddIslandHeads(int approach, DirectionEnum movement);
    PointInfo FindPole(int approach, const LineInfo& base) const;
    template <typename Action> void ForEachArm(Action action) const {
        for (int d = 1; d <= 9; ++d)
            for (const auto* arms : {&mSignalsBoxesArms, &mPorkchopSignalsBoxesArms})
                if (GetLink(d) && (*arms)[d]) action(d, *(*arms)[d]);
    }
};
