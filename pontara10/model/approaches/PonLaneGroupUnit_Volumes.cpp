// Volumes, saturation-flow factors and lost time of a lane group.
#include "PonNodeUnit.h"
#include <algorithm>

int TCLaneGroup::TotalAssignedLGVolume() const {
    int total = 0;
    for (const int volume : mAssignedSharedVolumes) total += volume;
    return total;
}

int TCLaneGroup::GetPeakHourFactor() const {
    return mLaneGroupNet->mAnalysisPeriodMins < 30 ? mPeakHourFactor : 100;
}

int TCLaneGroup::GetVolSpec(sVolAdjusts adjustments) const {
    const bool growth = adjustments.Has(VOL_ADJ_GROWTH), peak = adjustments.Has(VOL_ADJ_PHF);
    if (!growth && !peak) return mLaneGroupVolume;
    return MulDiv(mLaneGroupVolume, growth ? growthFactor : 100, peak ? GetPeakHourFactor() : 100);
}

int TCLaneGroup::GetLGVolSpec(sVolAdjusts adjustments) const {
    const bool growth = adjustments.Has(VOL_ADJ_GROWTH), peak = adjustments.Has(VOL_ADJ_PHF);
    if (growth && peak) return mLGTotalVolume;
    const int assigned = TotalAssignedLGVolume();
    if (assigned == 0) return 0;
    // The total carries both adjustments: each movement gives back those that were not asked for.
    double wanted = 0;
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
        const double volume = mAssignedSharedVolumes[movement];
        const TCLaneGroup* source = mLaneGroupApproach->GetLaneGroup(movement);
        if (volume <= 0 || !source) continue;
        const double peakHour = peak ? 100 : source->GetPeakHourFactor();
        const double grown = growth ? 100 : source->growthFactor;
        wanted += DivChk(volume * peakHour, grown);
    }
    return Round(mLGTotalVolume * wanted / assigned);
}

int TCLaneGroup::laneGrpVolL(TCLaneGroup*& farthest) const {
    int total = 0;
    for (int movement = mLaneGroupDirection - 1; movement >= LN_U_TURN; --movement)
        if (mAssignedSharedVolumes[movement] > 0) {
            total += mAssignedSharedVolumes[movement];
            farthest = mLaneGroupApproach->GetLaneGroup(movement);
        }
    return total;
}

int TCLaneGroup::laneGrpVolR(TCLaneGroup*& farthest) const {
    int total = 0;
    for (int movement = mLaneGroupDirection + 1; movement <= LN_RIGHT_TURN_2; ++movement)
        if (mAssignedSharedVolumes[movement] > 0) {
            total += mAssignedSharedVolumes[movement];
            farthest = mLaneGroupApproach->GetLaneGroup(movement);
        }
    return total;
}

bool TCLaneGroup::IsUnsigVolumeApplicable() const {
    const int channel = mLaneGroupApproach->mRightChannelType;
    return (mLaneGroupDirection == LN_RIGHT_TURN || mLaneGroupDirection == LN_RIGHT_TURN_2) &&
           channel >= 1 && channel <= 3;
}

// ---- saturation flow ----

double TCLaneGroup::GetLaneUtilFactor() const {
    return OverridableValue(mLaneUtilFactorOv) / 100.0;
}

void TCLaneGroup::UpdateLaneUtilFactor() {
    if (!IsOverridden(mLaneUtilFactorOv))
        mLaneUtilFactorOv = OverridableRaw(std::max(CalcLaneUtilFactor(), 1));
}

int TCLaneGroup::CalcLaneUtilFactor() const {
    const TCApproach& approach = *mLaneGroupApproach;
    int lanes = mLaneGroupLanesNumber;
    int movement = mLaneGroupDirection;
    // Lanes of the neighbours that share with the main movement count with this group's own.
    const auto addShared = [&](int step, bool countsAsThrough) {
        for (int next = mLaneGroupDirection + step; next >= LN_U_TURN && next <= LN_RIGHT_TURN_2;
             next += step) {
            const TCLaneGroup* group = approach.GetLaneGroup(next);
            if (!group || group->mLaneGroupLanesNumber == 0) continue;
            if (!approach.LaneGroupIsSharedWithMain(next)) return;
            lanes += group->mLaneGroupLanesNumber;
            if (countsAsThrough) movement = LN_THRU;
        }
    };
    if (mLaneGroupDirection <= LN_THRU) addShared(-1, true);
    if (mLaneGroupDirection >= LN_THRU) addShared(+1, false);
    const int prime = approach.FindPrimeDirection();
    if (approach.LaneGroupIsSharedWithMain(mLaneGroupDirection) && prime != mLaneGroupDirection)
        if (const TCLaneGroup* main = approach.GetLaneGroup(prime);
            main && main->mLaneGroupLanesNumber > 0) {
            lanes += main->mLaneGroupLanesNumber;
            movement = LN_THRU;
        }

    const int more = std::max(lanes, 1) - 1;
    if (movement >= LN_U_TURN && movement <= LN_LEFT_TURN) return 100 - 3 * more;
    if (movement == LN_THRU) return 100 - 5 * more + (more >= 2 ? 1 : 0);
    if (movement == LN_RIGHT_TURN || movement == LN_RIGHT_TURN_2) return 100 - 12 * more;
    return 100;
}

double TCLaneGroup::CalcLaneWidthFactor() const {
    return mLaneGroupNet->mIsMetric ? 1 + (mLaneWidth - 36) / 90.0 : 1 + (mLaneWidth - 12) / 30.0;
}

double TCLaneGroup::CalcHeavyVehFactor() const {
    if (mLaneGroupLanesNumber <= 0) return 1;
    double percent = mHeavyVehicles;
    if (mAssignedSharedVolumes[mLaneGroupDirection] != mLGTotalVolume) {
        double weighted = 0;
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
            if (const TCLaneGroup* source = mLaneGroupApproach->GetLaneGroup(movement);
                source && mAssignedSharedVolumes[movement] > 0)
                weighted += double(source->mHeavyVehicles) * mAssignedSharedVolumes[movement];
        percent = weighted > 0 ? weighted / TotalAssignedLGVolume() : 0;
    }
    return 100 / (100 + percent);
}

double TCLaneGroup::CalcApproachGradeFactor() const {
    return 1 - mLaneGroupApproach->mGrade / 200.0;
}

double TCLaneGroup::CalcParkingFactor() const {
    const double lanes = mLaneGroupLanesNumber;
    return mIsParking && lanes > 0 ? (lanes - 0.1 - 0.005 * mParkingNumber) / lanes : 1;
}

double TCLaneGroup::CalcBusBlockingFactor() const {
    const double lanes = mLaneGroupLanesNumber;
    return mBusStops > 0 && lanes > 0 ? (lanes - 0.004 * mBusStops) / lanes : 1;
}

double TCLaneGroup::CalcAreaTypeFactor() const {
    return GetNode().bCBD ? 0.9 : 1;
}

int TCLaneGroup::GetYelRed() const {
    constexpr int usual = 40;
    const TCTimePlan* plan = GetNode().Plan();
    if (!plan) return usual;
    for (const int phase : {ProtPhases()[0], PermPhases()[0]})
        if (phase > 0)
            if (const TCPhase* object = plan->GetCPhaseObject(phase))
                return object->PhaseYelPlusRedTime();
    return usual;
}
