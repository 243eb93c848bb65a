// Lane groups: the setter behind every edit.
#include "PonLaneGroupSUnit.h"
#include "PonNodeSUnit.h"
#include <algorithm>
#include <variant>

namespace {

constexpr int kAny = std::numeric_limits<int32_t>::min(),
              kNoLimit = std::numeric_limits<int32_t>::max();

// Settings that are stored as they come, but for their limits.
struct PlainItem {
    eLGItem item;
    std::variant<int16_t LaneGroupBlock::*, int32_t LaneGroupBlock::*, uint8_t LaneGroupBlock::*>
        field;
    int lowest, highest;
    eNodeChange change;
};
constexpr PlainItem kPlainItems[] = {
    {itVolume, &LaneGroupBlock::mLaneGroupVolume, 0, 32000, dirVol},
    {itPhf, &LaneGroupBlock::mPeakHourFactor, 25, 100, dirVol},
    {itGrowth, &LaneGroupBlock::growthFactor, 0, 1000, dirVol},
    {itBusStops, &LaneGroupBlock::mBusStops, kAny, kNoLimit, dirLane},
    {itPeds, &LaneGroupBlock::mLaneGroupConflictPeds, kAny, kNoLimit, dirLane},
    {itBikes, &LaneGroupBlock::mLGConflictingBicycles, kAny, kNoLimit, dirLane},
    {itIsParking, &LaneGroupBlock::mIsParking, kAny, kNoLimit, dirLane},
    {itNumParking, &LaneGroupBlock::mParkingNumber, kAny, kNoLimit, dirLane},
    {itHeavyVehicles, &LaneGroupBlock::mHeavyVehicles, kAny, kNoLimit, dirLane},
    {IT_LANE_GROUP_LANES, &LaneGroupBlock::mLaneGroupLanesNumber, kAny, kNoLimit, dirLane},
    {itLaneWidth, &LaneGroupBlock::mLaneWidth, 1, kWidestLane, dirLane},
    {IT_SHARED, &LaneGroupBlock::mIsSharedBySettings, kAny, kNoLimit, dirLane},
    {itTurnSpeed, &LaneGroupBlock::mTurnSpeed, 3, kNoLimit, dirAct},
    {itAlignment, &LaneGroupBlock::mLaneGroupAlignment, kAny, kNoLimit, dirLane},
    {itGridlock, &LaneGroupBlock::mEnterBlockedIntersection, kAny, kNoLimit, dirLane},
    {itSwitchPhase, &LaneGroupBlock::mLGSwitchPhase, kAny, kNoLimit, dirLane},
};

// Computed until the user enters a value, and again after kBackToComputed.
struct OverridableItem {
    eLGItem item;
    SIM_Overridable& (*field)(LaneGroupBlock&);
    eNodeChange change;
    int afterReset = 0; // until the next recalculation
};
constexpr OverridableItem kOverridableItems[] = {
    {itLaneUtil, [](LaneGroupBlock& b) -> SIM_Overridable& { return b.mLaneUtilFactorOv; }, dirVol,
     1},
    {itPercShared, [](LaneGroupBlock& b) -> SIM_Overridable& { return b.FPercShared; }, dirVol},
    {itProtRT, [](LaneGroupBlock& b) -> SIM_Overridable& { return b.mFfRT1000; }, dirLane},
    {itProtLT, [](LaneGroupBlock& b) -> SIM_Overridable& { return b.mFfLT1000[SIM_PROTECTED]; },
     dirLane},
    {itPermLT, [](LaneGroupBlock& b) -> SIM_Overridable& { return b.mFfLT1000[SIM_PERMITTED]; },
     dirLane},
    {itPermSat, [](LaneGroupBlock& b) -> SIM_Overridable& { return b.mSatFlowRatePerm; }, dirLane},
    {itProtSat, [](LaneGroupBlock& b) -> SIM_Overridable& { return b.mSatFlowRateProt; }, dirLane},
    {itRTORSat, [](LaneGroupBlock& b) -> SIM_Overridable& { return b.mSatFlowRateRTOR; }, dirLane},
    {itHeadwayFact, [](LaneGroupBlock& b) -> SIM_Overridable& { return b.mFheadwayFact; }, dirLane},
    {itTC, [](LaneGroupBlock& b) -> SIM_Overridable& { return b.FTC; }, dirVol},
    {itTF, [](LaneGroupBlock& b) -> SIM_Overridable& { return b.FTF; }, dirVol},
};

const HeadwayFields* FindHeadway(eLGItem item) {
    for (const HcmEdition* e : kHcmEditions)
        for (const HeadwayFields* headway : {&e->criticalHeadway, &e->criticalHeadwayStage1,
                                             &e->criticalHeadwayStage2, &e->followUpHeadway})
            if (headway->item == item) return headway;
    return nullptr;
}

constexpr int ClampHeadway10(int headway10) {
    return std::clamp(headway10, 20, 100);
}

// A field of a detector, in values of the form detector x 10000 + field.
struct DetectorItem {
    eLGItem item;
    int16_t DetectorRecord::*field;
    bool movesDetection; // the group's detection zone follows
};
constexpr DetectorItem kDetectorItems[] = {
    {itDetectPosition, &DetectorRecord::mDetectorPosition, true},
    {itDetectSize, &DetectorRecord::mDetectorSize, true},
    {itDetectFlags, &DetectorRecord::mDetectorType, true},
    {itExtend, &DetectorRecord::mDetectorExtendTicks, false},
    {itDelay, &DetectorRecord::Delay, false},
    {itQueue, &DetectorRecord::queue, true},
};

template <typename Items> auto Find(const Items& items, eLGItem item) {
    const auto found = std::find_if(std::begin(items), std::end(items),
                                    [item](const auto& i) { return i.item == item; });
    return found == std::end(items) ? nullptr : &*found;
}

// One edit. What it changes is recorded for undo before, and told to the node afterwards.
class LaneGroupEdit {
public:
    LaneGroupEdit(TSLaneGroup& edited, int newValue) : group(edited), value(newValue) {}

    void Apply(eLGItem item) {
        if (const auto* overridable = Find(kOverridableItems, item))
            return SetOverridableItem(*overridable);
        if (const auto* headway = FindHeadway(item)) return SetHeadway(*headway);
        switch (item) {
        case itIdealFlow:
            if (value == kBackToComputed) value = group.LaneGroupNet().mBaseSaturationFlowRate;
            Store(group.mIdealFlow, value, dirLane);
            return;
        case itLostAdjust: return SetLostTimeAdjust();
        case itHCM2010PlatoonRatio:
            return SetPlatoonRatio(group.mHCM2010BlockageTimeOrPlatoonRatio);
        case itHCM6thPlatoonRatio: return SetPlatoonRatio(group.mHCM6thBlockageTimeOrPlatoonRatio);
        case itHCM2010RTORVolume: return SetTurnsOnRed(group.mHCM2010RTORVolume);
        case itHCM6thRTORVolume: return SetTurnsOnRed(group.mHCM6thRTORVolume);
        default: break;
        }
        if (value == kBackToComputed) return; // the others have no computed value
        if (const auto* plain = Find(kPlainItems, item)) return SetPlain(*plain);
        if (const auto* detector = Find(kDetectorItems, item)) return SetDetector(*detector);
        SetOther(item);
    }

private:
    void SaveForUndo() { group.GetNode().SaveForUndo(); }
    void Changed(ChangeEnumsSet changes) { group.GetNode().AddToNodeCurrentChanges(changes); }

    template <typename Field> bool Store(Field& field, int wanted, ChangeEnumsSet changes) {
        if (field == wanted) return false;
        const Field stored = Narrow<Field>(wanted);
        Put(field, stored, changes);
        return true;
    }
    template <typename Field, typename Value>
    void Put(Field& field, Value stored, ChangeEnumsSet changes) {
        SaveForUndo();
        field = stored;
        Changed(changes);
    }

    void SetPlain(const PlainItem& item) {
        const int limited = std::clamp(value, item.lowest, item.highest);
        const bool changed = std::visit(
            [&](auto field) {
                using Field = std::remove_reference_t<decltype(group.*field)>;
                return Store(group.*field,
                             std::is_same_v<Field, uint8_t> ? limited & 0xFF : limited,
                             item.change);
            },
            item.field);
        if (!changed) return;
        if (item.item == IT_LANE_GROUP_LANES || item.item == IT_SHARED) Changed(dirSetPhases);
        if (item.item == itSwitchPhase) group.DetectTemplate = "";
    }

    void SetOverridableItem(const OverridableItem& item) {
        SIM_Overridable& field = item.field(group);
        if (value == kBackToComputed) {
            if (IsOverridden(field)) Put(field, OverridableRaw(item.afterReset), item.change);
        } else if (value >= 0 && value <= static_cast<int>(kOverridableValueMask) &&
                   value != OverridableValue(field)) {
            Put(field, MakeOverridden(value), item.change);
        }
    }

    void SetHeadway(const HeadwayFields& headway) {
        SaveForUndo();
        headway.seconds.set(group, value == kBackToComputed ? 0 : ClampHeadway10(value) / 10.0);
        group.*headway.byUser = value != kBackToComputed;
        Changed(dirLane);
    }

    void SetLostTimeAdjust() {
        if (!Store(group.mLostTimeAdjust, value == kBackToComputed ? 0 : std::clamp(value, -50, 30),
                   dirTiming))
            return;
        group.mStartUpLostTimeDiff =
            std::max(group.mStartUpLostTimeDiff, group.mLostTimeAdjust - kUsualStartUpLoss);
        group.lostTime10 = Narrow<int16_t>(group.GetLostTime10());
    }
    void SetStartUpLostTime() {
        if (!Store(group.mStartUpLostTimeDiff, std::clamp(value, 0, 100) - kUsualStartUpLoss,
                   dirTiming))
            return;
        group.mLostTimeAdjust =
            std::min(group.mLostTimeAdjust, group.mStartUpLostTimeDiff + kUsualStartUpLoss);
        group.lostTime10 = Narrow<int16_t>(group.GetLostTime10());
    }

    void SetPlatoonRatio(SIM_Overridable& field) {
        Put(field,
            value == kBackToComputed ? SIM_Overridable{}
                                     : MakeOverridden(std::clamp(value, 0, 200)),
            dirLane);
    }

    void SetTurnsOnRed(SIM_Overridable& field) {
        if (value < 1) {
            if (IsOverridden(field)) Put(field, SIM_Overridable{}, dirVol); // nobody, as at first
        } else if (value != OverridableValue(field)) {
            Put(field,
                MakeOverridden(std::clamp<int>(value, 0, std::max<int>(group.mPHFAdjustedVol, 0))),
                dirVol);
        }
    }

    // Users flip it: the value says what it was.
    void ToggleInfluence(uint8_t& influence, uint8_t& entered) {
        if (value != (influence != 0 ? 1 : 0)) return;
        Put(influence, influence == 0, dirLane);
        entered = true;
    }

    void SetAdjustedVolume() {
        if (value == group.GetVolSpec(VOL_ADJ_GROWTH)) return;
        const int plain = group.growthFactor < 1 ? value : MulDiv(value, 100, group.growthFactor);
        Put(group.mLaneGroupVolume, Narrow<int16_t>(plain), dirVol);
    }

    void SetTurnOnRedAllowed() {
        if (!Store(group.mNoRTOR, (value ^ 1) & 0xFF, dirLane) || !group.mNoRTOR) return;
        group.mHCM2010RTORVolume = group.mHCM6thRTORVolume = {};
    }

    // ---- detectors ----

    void SetDetector(const DetectorItem& item) {
        constexpr int kDetector = 10000;
        // a detector may reach beyond the stop bar
        const int below = item.item == itDetectPosition ? 100 : 0;
        if (value < -below) ThrowRangeError("detector");
        const int index = (value + below) / kDetector;
        DetectorRecord& detector = group.mLaneGroupDetects[index];
        if (!Store(detector.*item.field, value - index * kDetector, dirLane)) return;
        group.DetectTemplate = "";
        if (item.movesDetection) group.AdjustLeadTrailDetectPositions();
    }

    void SetDetectorCount() {
        if (value < 0 || value > 5) ThrowRangeError("number of detectors");
        if (value == group.mDetectsNumber) return;
        SaveForUndo();
        if (value > group.mDetectsNumber) group.clearDetectors(value);
        group.mDetectsNumber = value;
        group.AdjustLeadTrailDetectPositions();
        group.DetectTemplate = "";
        Changed(dirLane);
    }

    void SetDetectorTemplate() {
        if (value == 0) {
            if (!group.DetectTemplate.str().empty()) Put(group.DetectTemplate, "", dirLane);
            return;
        }
        const auto& templates = group.LaneGroupNet().detectTemplates;
        if (value < 1 || value > 100) ThrowRangeError("detector template");
        if (value > static_cast<int>(templates.size())) return;
        SaveForUndo();
        group.SetDetectsFromTemplate(templates[static_cast<size_t>(value - 1)].get());
        Changed(dirLane);
    }

    // The detection zone as older files give it, by its two ends.
    void SetDetectionFarEnd() {
        const int nearest = group.LaneGroupNet().mIsMetric ? 15 : 5;
        if (Store(group.mLeadingDetectorPositionPlusSize, value == 0 ? 0 : std::max(value, nearest),
                  dirLane)) {
            if (value == 0)
                group.mDetectsNumber = 0;
            else
                group.setDetectFromOld();
        }
        group.SetTravelTime();
    }
    void SetDetectionNearEnd() {
        if (Store(group.mTrailingDetectorPosition, value, dirLane)) group.setDetectFromOld();
        group.SetTravelTime();
    }

    void SetOther(eLGItem item) {
        switch (item) {
        case itHCM2010RightTurnInfluence:
            ToggleInfluence(group.mHCM2010RightTurnLaneInfluence,
                            group.mHCM2010RightTurnLaneInfluence_DidUserChange);
            break;
        case itHCM6thRightTurnInfluence:
            ToggleInfluence(group.mHCM6thRightTurnLaneInfluence,
                            group.mHCM6thRightTurnLaneInfluence_DidUserChange);
            break;
        case itDetectMax: SetDetectionFarEnd(); break;
        case itDetectLast: SetDetectionNearEnd(); break;
        case itAdjVol: SetAdjustedVolume(); break;
        case itRTOR: SetTurnOnRedAllowed(); break;
        case itNumDetects: SetDetectorCount(); break;
        case itExtendPhase:
            if (Store(group.mExtendPhaseIdsBlock[0], value, dirLane)) group.DetectTemplate = "";
            break;
        case itDetectTemplate: SetDetectorTemplate(); break;
        case itInitialQueue: Put(group.mInitialQueue, value % 1000, dirLane); break;
        case itUpstreamFilteringFactor:
            Put(group.mUpstreamFilteringFactor, value - 100, dirLane);
            break;
        case itStartUpLostTime: SetStartUpLostTime(); break;
        case itIdeal:
            Put(group.mIdealFlow, static_cast<int16_t>(std::clamp(value, 0, 3600)), {});
            break;
        case itHCM6thUnSigDelay: Put(group.mHCM6thIntUnsigDelayN, value, dirLane); break;
        default: break;
        }
    }

    static constexpr int kUsualStartUpLoss = 20;

    TSLaneGroup& group;
    int value;
};

} // namespace

void TSLaneGroup::SetData(int value, eLGItem item) {
    NetTrans trans(LaneGroupNet());
    const auto needsPhase = [this] { return LaneGroupApproach().IsPhaseable(mLaneGroupDirection); };
    const bool didNeedPhase = needsPhase();
    LaneGroupEdit(*this, value).Apply(item);
    // Locked timings also serve the first who turn from a lane of others. Any other plan does so
    // without this, and keeps its order.
    if (const TSTimePlan* plan = SPlan();
        plan && plan->mTimePlanIsLocked && needsPhase() != didNeedPhase)
        GetNode().AddToNodeCurrentChanges(dirSetPhases);
    trans.end();
}
