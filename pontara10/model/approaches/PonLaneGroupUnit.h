#pragma once
#include "PonBaseUnit.h"
#include "PonNodeBlocks.h"

class TCApproach;
class TCDetectTemplate;
class TCNode;
class TCPhase;

// Blocks of up to four phases
void PhaseIdsBlockAdd(SIM_PhaseIdsBlock& block, int id); // unless present or full
void PhaseIdsBlockAddAll(SIM_PhaseIdsBlock& block, const SIM_PhaseIdsBlock& others);
void PhaseIdsBlockDelete(SIM_PhaseIdsBlock& block, int index);
bool PhaseIdsBlockContains(int id, const SIM_PhaseIdsBlock& block); // anywhere
bool PhaseIdsBlockHasId(const SIM_PhaseIdsBlock& block, int id);    // before the first empty entry
bool PhaseIdsBlockIsEmpty(const SIM_PhaseIdsBlock& block);
// 0 equal, 1 the same phases in another order, 2 none in common, 3 to 5 partly: see the function
int ComparePhaseIdsBlocks(const SIM_PhaseIdsBlock& first, const SIM_PhaseIdsBlock& second);

// One movement of an approach: its lanes, volumes, phases, saturation flow and detectors.
class TCLaneGroup : public TBaseClass, public LaneGroupBlock {
public:
    eObjType objectType() const override { return OT_LG; }
    std::span<std::byte> Block() override { return BytesOf<LaneGroupBlock>(*this); }
    void CreateB(TBaseClass* ownerApproach, int movement, TCNetwork& net) override;
    void CreateFromFile(RecordReader& reader, int size) override;
    void Install(std::unique_ptr<TBaseClass> self, RecordReader& reader) override;
    void clear() override;

    std::unique_ptr<TCLaneGroup> Duplicate(TCApproach& owner) const;
    virtual void Assign(TCApproach& owner, const TCLaneGroup& source);
    void MoveTo(TCApproach& owner);
    // -9999 puts back the computed value where there is one. The calculation side does the work.
    virtual void SetData(int /*value*/, eLGItem /*item*/) {}

    TCApproach& LaneGroupApproach() const { return *mLaneGroupApproach; }
    TCNode& GetNode() const;
    TCNetwork& LaneGroupNet() const { return *mLaneGroupNet; }
    DataSum CheckSum() const;
    bool AllowQuick(const TCLaneGroup& other) const;
    void UpdateToVer7();
    void RepairValues(); // see TCApproach
    void ConvertUnits(double speedFactor, double lengthFactor);

    // Phases
    const SIM_PhaseIdsBlock& ProtPhases() const { return mControlPhaseIds[SIM_PROTECTED]; }
    const SIM_PhaseIdsBlock& PermPhases() const { return mControlPhaseIds[SIM_PERMITTED]; }
    bool HasPhase(int phase, SIM_ProtPermPhaseType type) const;
    int PhaseId(SIM_ProtPermPhaseType type, int position) const {
        return mControlPhaseIds[type][position];
    }
    void SetPhaseId(int phase, SIM_ProtPermPhaseType type, int position) {
        mControlPhaseIds[type][position] = phase;
    }
    bool IsFree() const;
    bool PhaseBlockIsEmpty(SIM_ProtPermPhaseType type) const;
    int ComparePhaseBlocks(SIM_ProtPermPhaseType type, const TCLaneGroup& other,
                           SIM_ProtPermPhaseType otherType) const;
    bool HasSamePhaseIds(SIM_ProtPermPhaseType type, const TCLaneGroup& other,
                         SIM_ProtPermPhaseType otherType) const;
    SIM_PhaseIdsBlock PhaseBlockDifference(SIM_ProtPermPhaseType type, const TCLaneGroup& other,
                                           SIM_ProtPermPhaseType otherType) const;
    void SetPhases(const SIM_PhaseIdsBlock& prot, const SIM_PhaseIdsBlock& perm,
                   bool flashingYellowArrow);
    void SetExtendPhases();
    bool IsExtendDefault() const;
    void RemoveInactivePhases(const TCTimePlan& plan);

    bool PossibleTurnOnRed() const;
    void ChangeLaneGroupDirection(int movement);

    // Volumes, vehicles per hour
    int TotalAssignedLGVolume() const;
    int GetPeakHourFactor() const; // hundredths
    int GetVolSpec(sVolAdjusts adjustments) const;
    int GetLGVolSpec(sVolAdjusts adjustments) const;
    int laneGrpVolL(TCLaneGroup*& farthest) const;
    int laneGrpVolR(TCLaneGroup*& farthest) const;
    bool IsUnsigVolumeApplicable() const;

    // Saturation flow and lost time, tenths of a second
    int GetSatFlowRateProt() const {
        return static_cast<int>(mSatFlowRateProt.mDataAndFlag & kOverridableValueMask);
    }
    int GetSatFlowRatePerm() const {
        return static_cast<int>(mSatFlowRatePerm.mDataAndFlag & kOverridableValueMask);
    }
    int GetSatFlowRateRTOR() const {
        return static_cast<int>(mSatFlowRateRTOR.mDataAndFlag & kOverridableValueMask);
    }
    double GetLaneUtilFactor() const;
    void UpdateLaneUtilFactor();
    int CalcLaneUtilFactor() const; // hundredths
    double CalcLaneWidthFactor() const;
    double CalcHeavyVehFactor() const;
    double CalcApproachGradeFactor() const;
    double CalcParkingFactor() const;
    double CalcBusBlockingFactor() const;
    double CalcAreaTypeFactor() const;
    int GetYelRed() const;
    int GetLostTime10() const { return GetYelRed() + mLostTimeAdjust; }
    int GetExtEffGreenTimes() const { return 20 + mStartUpLostTimeDiff - mLostTimeAdjust; }

    // Detectors
    void clearDetectors(int count);
    void AdjustLeadTrailDetectPositions();
    void SetDetectsFromTemplate(const TCDetectTemplate* from);
    void SetTemplateDetects(TCDetectTemplate* to) const;
    void setDetectFromOld();
    void SetTravelTime();
    int MaxTravelTIme() const;
    int CrossTravelTIme() const;

    // Not stored
    int32_t volumeBackStore = 0, phfBackStore = 0;
    int32_t mReceivingLanes = 1; // of the link that the movement enters
    double mLaneWidthFactor = 1, mHeavyVehFactor = 1, mApproachGradeFactor = 1;
    double mParkingFactor = 1, mBusBlockingFactor = 1, mAreaTypeFactor = 1;

protected:
    TCApproach* mLaneGroupApproach = nullptr;
    TCNetwork* mLaneGroupNet = nullptr;
};
