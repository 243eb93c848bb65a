// The user's defaults for new networks, and networks between feet and metres.
#include "DrawnNetwork.h"
#include "Folders.h"
#include "PonDetectTemplUnit.h"
#include "PonNetworkSUnit.h"

namespace {

// clang-format off
#define SAME_IN_BOTH_UNITS(_) \
    _(netCycle) _(maxCycle) _(minCycle) _(incrCycle) _(yellowTime) _(allRedTime) _(DefLostTime10) _(mingreen) _(minSplit) \
    _(minSplitThru) _(DefRefTo) _(DefaultMaxExt10) _(DefaultMinExt10) _(DefaultTimeBefore) _(DefaultTimeToReduce) \
    _(DefaultWalk) _(DefaultDontWalk) _(mDefaultControl) _(mDefEnterBlockedIntersection) _(DefHV) _(mDefaultPeakHourFactor) \
    _(defgrowth) _(DefPeds) _(mBaseSaturationFlowRate) _(mUseBaseSatFlowRate) _(defNoRTOR) _(defPedPhases) _(defRefPhase) \
    _(defSwappable) _(mAnalysisPeriodMins) _(refCycle) _(defInhibit) _(defYield) _(bDefaultCBD) _(bDefaultAdjParking) \
    _(mFollowUpTimeDiff) _(mCriticalGapDiff) _(mStopThresholdSpeedDiff) _(mCriticalMergeGapDiff) _(mHeavyVehLenCoeffAdd) \
    _(mHCM2010IterationNumberDiff) _(mHCM2010DecelerationRateDiff) _(mHCM2010AccelerationRateDiff) \
    _(mHCM2010DistBetweenStoredVehDiff) _(mHCM6thIterationNumberDiff) _(mHCM6thDecelerationRateDiff) \
    _(mHCM6thAccelerationRateDiff) _(mHCM6thDistBetweenStoredVehDiff)
// clang-format on

double LengthFactor(bool toMetric) {
    return toMetric ? 3.047999902464003 : 0.328084;
}

void ConvertDetectorTemplates(TCNetwork& net, bool toMetric) {
    const auto converted = [toMetric](int length) {
        return Narrow<int16_t>(Round(length * LengthFactor(toMetric)));
    };
    for (const auto& layout : net.detectTemplates)
        for (DetectorRecord& detector : layout->Detects) {
            detector.mDetectorPosition = converted(detector.mDetectorPosition);
            detector.mDetectorSize = converted(detector.mDetectorSize);
        }
}

void TakeDefaults(TCNetwork& net, const TCNetwork& defaults) {
#define TAKE(field) net.field = defaults.field;
    SAME_IN_BOTH_UNITS(TAKE)
    if ((net.mIsMetric != 0) == (defaults.mIsMetric != 0)) {
        TAKE(mTravelSpeed)
        TAKE(mVehLength) TAKE(DefWidth) TAKE(defCross) TAKE(defTaper) TAKE(defSpeed) TAKE(mPedSpeed)
    }
#undef TAKE
    net.UpdateHeavyVehEquivalencyFactor(2.0f);
    net.mEmissionsImperialCO = 69.9;
    net.mEmissionsImperialNOX = 13.6;
    net.mEmissionsImperialVOC = 16.2;
    net.mEmissionsMetricCO = 18.6;
    net.mEmissionsMetricNOX = 3.59;
    net.mEmissionsMetricVOC = 4.29;
}

} // namespace

void TSNetwork::DefaultNetSets(const std::filesystem::path& file,
                               SIM_DefaultsCategorySet categories) {
    const std::filesystem::path source = file.empty() ? ProgramFolder() / "defaults.pon" : file;
    if (!NetworkFileName.empty() && NetworkFileName == source) {
        Host().Warn("The current net file path is Defaults file path . Defaults are not loaded");
        return;
    }
    TCNetwork defaults;
    std::error_code ignored;
    // users need not have defaults of their own
    const bool exists = std::filesystem::exists(source, ignored);
    const bool read = exists && defaults.LoadFile(source) != LoadResult::Failed;
    if (!read && (exists || !file.empty()) && !Editor().Confirm("Continue with basic defaults?"))
        return;
    if ((defaults.mIsMetric != 0) != (mIsMetric != 0))
        ConvertDetectorTemplates(defaults, mIsMetric != 0);

    NetTrans trans(*this);
    if (categories.Has(SIM_NET_DEFAULTS)) TakeDefaults(*this, defaults);
    if (categories.Has(SIM_DETECTOR_TEMPLATES)) {
        detectTemplates.clear();
        for (const auto& entry : defaults.detectTemplates)
            detectTemplates.push_back(entry->Duplicate(*this));
    }
    AddToNetworkCurChanges(NET_CHANGED_NET_SETTINGS);
    trans.end();
}

void TSNetwork::convertUnits(bool toMetric) {
    if ((mIsMetric != 0) == toMetric) return;
    const double length = LengthFactor(toMetric), speed = toMetric ? 1.6093470878864444 : 0.62137;
    NetTrans trans(*this);
    const NetworkState settingsBefore(*this, undoMang.map);
    NetworkImage nodesBefore;
    nodesBefore.Take(*this);
    const auto scale = [](auto& value, double factor) {
        value = Narrow<std::remove_reference_t<decltype(value)>>(Round(value * factor));
    };
    // Fields of the packed block may lie unaligned: read, convert, write back.
#define SCALE(field, factor)                                                                       \
    {                                                                                              \
        auto value = field;                                                                        \
        scale(value, factor);                                                                      \
        field = value;                                                                             \
    }
    try {
        mPedSpeed = toMetric ? mPedSpeed * 0.3 : mPedSpeed / 0.3;
        SCALE(mTimeSpaceVertScale, length)
        SCALE(mVehLength, length)
        SCALE(DefWidth, length)
        SCALE(htNames, length)
        SCALE(widLink, length)
        SCALE(mInrtersectionRadius, length)
        SCALE(radIntU, length)
        SCALE(defCross, length)
        SCALE(defTaper, length)
        SCALE(DefaultDetectMax, length)
        SCALE(DefaultDetectLast, length)
        SCALE(htDiagNames, length)
        SCALE(lenArrows, length)
        SCALE(mTravelSpeed, speed)
        for (int i = 0; i <= 2; ++i) SCALE(defSpeed[i], speed)
        mIsMetric = toMetric;
        ConvertDetectorTemplates(*this, toMetric);
        for (int id = 1; id <= mMaxNodeId; ++id)
            if (TCNode* node = NetNode(id)) {
                node->SaveForUndo();
                node->ConvertUnits(toMetric);
            }
        for (int id = 1; id <= mMaxNodeId; ++id)
            if (TCNode* node = NetNode(id))
                for (const auto& approach : node->mApproachs)
                    if (approach) approach->ConvertUnits(speed, length);
        UpdateBackgroundUnits(length);
        if (HasTileAnchor()) {
            SCALE(saveBingAnchorPoint.x, length)
            SCALE(saveBingAnchorPoint.y, length)
        }
        if (mDrawn) mDrawn->AsLastDrawn().settings.ConvertUnits(length);
    } catch (const ArithmeticError&) { // half a conversion is none
        settingsBefore.Restore(*this, undoMang.map);
        nodesBefore.PutBack(*this);
        throw;
    }
#undef SCALE
    // Rounded coordinates may turn a leg by a degree, past one that lies beside it.
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (TCNode* node = NetNode(id)) node->AddToNodeCurrentChanges({dirLane, dirSetLGs});
    AddToNetworkCurChanges(NET_CHANGED_UNITS);
    trans.end();
}
