#pragma once
#include "PonSignalUnit.h"
#include "SimIntersectionUnit.h"
#include "SimSignalControllerUnit.h"

namespace quillon {

constexpr SIM_TrafficSignalEnumSet kGreenSignals{PROT_GREEN_TRAFFIC_SIGNAL,
                                                 PERM_GREEN_TRAFFIC_SIGNAL};

// An intersection with signals. In each tick the controller's phases light the drawn node's heads,
// the heads say what every movement sees (`drawn.mNodeTrafficSignals`), and vehicles are approved
// by that: they obey lamps, never phases.
class TSignalized : public TIntersection {
public:
    TSignalized(SimContext& context, ::TSignalized& node);

    void UpdateNode() override;
    void SetNodeTime(int32_t t) override;
    void BeginInterval(bool bClear) override;
    void IncrementNodeTime() override;
    void EndInterval() override;

    void LightNodeSignalsBoxes(); // also before they are drawn in playback, where records set the
                                  // controller
    void UpdateNodeDetectors();   // calls the actuated controller for its pedestrians and the
                                  // vehicles on its detectors
    bool VehNoticesGreen(const TVehicle& veh, int approach, int direction) const override;
    bool LinkPedestrianWalkSignal(int link_id) const override {
        return drawn.LinkPedestrianWalkSignal(link_id);
    }

    bool PtOnSomething(const PointInfo& point, eObType& obType, int& id) const override;
    void GetSigStat(TActStat& state) const { mSignalController->GetSigStat(state, mNodeId); }

    void WriteNodeHistoryRecord(TTrafHistoryManager& hist, bool b3d) override;
    void ReadNodeHistoryRecord(SIM_HistoryRecordType tag, std::span<const uint8_t> ptr) override;
    void WriteStats(std::ostream& bf) const override;
    void ReadStats(std::istream& bf, int run) override;
    void WriteStatsTail(std::ostream& bf) const override;
    void ReadStatsTail(std::istream& bf, int run) override;
    void averageRuns(int runs) override;

    ::TSignalized& drawn;
    // the drawn node's, taken anew in UpdateNode
    std::shared_ptr<TSignalController> mSignalController;
    TActuatedController* mActuatedController = nullptr; // the same, unless it is pretimed

private:
    bool OwnsController() const { return mSignalController->OwningNode() == mNodeId; }
    void TakeController();

    // _Lights.cpp
    bool AskController(); // true when a phase shows something else than before
    void LightHeads();
    int LightLaneSignalsBox(int approach, SIM_SignalsBox& head) const;
    SIM_TrafficSignalEnumSet MovementSignalStatus(int approach, DirectionEnum direction) const;
    SIM_SignalIndicationEnum ListIndication(const SIM_PhaseIdsBlock& phases) const;
    void ShowLanesTheirLamps(const TLink& link) const;
    void ReadNodeTrafficSignals();

    // _Approve.cpp
    void ApproveSignalVehicles();

    struct PhaseLight {
        int phase;
        SIM_SignalIndicationEnum indication = INDICATION_NA;
        bool isNext = false;
    };
    struct LaneLight {
        std::optional<int> lamp; // that decides, of a lane with a head
    };
    // Heads are lit and read only when a phase has changed.
    std::vector<PhaseLight> mPhaseLights;
    IndexedArray<std::vector<LaneLight>, 1, 9> mLaneLights;
    bool mHeadsAreLit = false, mHeadsAreRead = false;
};

} // namespace quillon
