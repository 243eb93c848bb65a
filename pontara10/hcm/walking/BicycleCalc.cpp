#include "BicycleCalc.h"
#include "PonNodeSUnit.h"
#include "PonSignalUnit.h"
#include "SidewalkInputs.h"

namespace {

using BicycleLane = HCM2010_SIM_BicycleLane;

SidewalkUnits UnitsOf(const TLink& link) {
    return SidewalkUnits(link.mLinkApproach->ApproachNet().mIsMetric);
}

const TSLaneGroup* MainLaneGroup(const TLink* link) {
    return link ? static_cast<const TSLaneGroup*>(
                      link->mLinkApproach->GetLaneGroup(link->mLinkApproach->FindMainDirection()))
                : nullptr;
}

void ReadTraffic(BicycleLane& lane, const TSLaneGroup& main) {
    DelayInfo timing;
    main.CalcVCRatioAct(timing);
    lane.mBicycleEffGreenTime = Round(timing.gr10);
    lane.mVehTotalFlowRate = main.LaneGroupApproach().ApproachExitVolume(true);
    lane.mThroughLanesNumber = main.mLaneGroupLanesNumber;
}

double BicycleDelay(double flow, double capacity, double greenShare, double cycle) {
    if (greenShare >= 1) return 0;
    return 0.5 * cycle * (1 - greenShare) * (1 - greenShare) /
           (1 - std::min(flow / capacity, 1.0) * greenShare);
}

// The outside lane and all that a cyclist can use beside it, in feet.
template <class E> double OutsideWidth(const BicycleLane& lane, SidewalkUnits units) {
    constexpr double kLostAtCurb = 1.5;
    const double lanes = units.Feet(lane.mThroughLaneWidth) + units.Feet(lane.mBicycleLaneWidth);
    const double shoulder = std::max(
        units.Feet(lane.mPavedShoulderWidth) - (lane.mCurbIsPresent ? kLostAtCurb : 0), 0.0);
    if constexpr (E::is6th)
        return lanes + shoulder +
               (lane.mOnStreetParking ? 0 : units.Feet(lane.mStripedParkingWidth));
    return lanes + (lane.mOnStreetParking ? 0 : shoulder);
}

template <class E> double BicycleScore(const BicycleLane& lane, SidewalkUnits units) {
    const double forWidth = 0.0153 * units.Feet(OverridableValue(lane.mCrossStreetWidth)) -
                            0.2144 * OutsideWidth<E>(lane, units);
    const double forVolume =
        0.0066 * lane.mVehTotalFlowRate / (4 * std::max(lane.mThroughLanesNumber, 1));
    return 4.1324 + forWidth + forVolume;
}

} // namespace

template <class E> std::string BicycleCalc<E>::BicycleComplianceCode(double delay) {
    return ComplianceCode(delay);
}

template <class E> std::string BicycleCalc<E>::BicycleLOS(double score) {
    return {LetterOfScore(score, {1.5, 2.5, 3.5, 4.5, 5.5})};
}

template <class E>
int BicycleCalc<E>::GetCrossStreetWidth(const TSignalized* signal, int approach) {
    const TLink* own = signal ? signal->GetLink(approach) : nullptr;
    if (!own) return 0;
    const int usual = signal->NextCcwApproachId(approach);
    const int crossing =
        AreOneStreet(*own->mLinkApproach, usual) ? signal->NextCwApproachId(approach) : usual;
    return signal->GetLink(crossing)->GetStopBarLength();
}

template <class E> bool BicycleCalc<E>::ReadBikeParameters(const TSignalized* signal) {
    if (!signal) return false;
    const int saturationFlow = signal->mTCNode->mNodeBicyclesSaturationFlowRate;
    mBicyclesSaturationFlowRate = EnteredOr(saturationFlow, saturationFlow, kUsualSaturationFlow);
    for (const auto& link : signal->mNodeLinks) {
        if (!link) continue;
        ReadBikeLaneParameters(link.get());
        const int width = link->mLinkApproach->mBicycleCrossStreetWidth;
        mBicycleLanes[link->mLinkApproachId].mCrossStreetWidth =
            EnteredOr(width, UnitsOf(*link).Length(width),
                      GetCrossStreetWidth(signal, link->mLinkApproachId));
    }
    return true;
}

template <class E> void BicycleCalc<E>::ReadBikeLaneParameters(const TLink* link) {
    const TSLaneGroup* main = MainLaneGroup(link);
    if (!main) return;
    const TCApproach& approach = *link->mLinkApproach;
    const SidewalkUnits units = UnitsOf(*link);
    BicycleLane& lane = mBicycleLanes[link->mLinkApproachId];
    ReadTraffic(lane, *main);
    lane.mThroughLaneWidth = main->mLaneWidth * 10;
    lane.mBicycleFlowRate = approach.mBicycleFlowRate;
    lane.mBicycleLaneWidth = units.Length(approach.mBicycleLaneWidth);
    if constexpr (E::is6th) lane.mStripedParkingWidth = units.Length(approach.mStripedParkingWidth);
    lane.mPavedShoulderWidth = units.Length(approach.mBicyclePavedShoulderWidth);
    lane.mCurbIsPresent = approach.GetApproachFlag(AF_CURBE_IS_PRESENT);
    lane.mOnStreetParking = approach.GetApproachFlag(AF_BIKE_VEHICLE_PARKED);
}

template <class E> void BicycleCalc<E>::WriteBikeLaneParameters(const TLink* link) const {
    if (!link) return;
    TCApproach& approach = *link->mLinkApproach;
    const BicycleLane& lane = mBicycleLanes[link->mLinkApproachId];
    const SidewalkInputWriter writer(approach.Node());
    const auto storeWidth = [&](auto field, int width) {
        writer.Store(approach, field, UnitsOf(*link).StoredLength(width));
    };
    writer.Store(approach, &ApproachBlock::mBicycleFlowRate, lane.mBicycleFlowRate);
    storeWidth(&ApproachBlock::mBicycleLaneWidth, lane.mBicycleLaneWidth);
    if constexpr (E::is6th)
        storeWidth(&ApproachBlock::mStripedParkingWidth, lane.mStripedParkingWidth);
    storeWidth(&ApproachBlock::mBicyclePavedShoulderWidth, lane.mPavedShoulderWidth);
    writer.Store(approach, AF_CURBE_IS_PRESENT, lane.mCurbIsPresent);
    writer.Store(approach, AF_BIKE_VEHICLE_PARKED, lane.mOnStreetParking);
    storeWidth(&ApproachBlock::mBicycleCrossStreetWidth,
               IsOverridden(lane.mCrossStreetWidth) ? OverridableValue(lane.mCrossStreetWidth) : 0);
}

template <class E> void BicycleCalc<E>::ClearBikeResults(const TSignalized* signal) {
    if (!signal) return;
    for (BicycleLane& lane : mBicycleLanes) {
        lane.mBicycleDelay = lane.mBicycleLOSScore = 0;
        lane.mBicycleLaneCapacity = 0;
        lane.mBicycleCompliance = lane.mBicycleLOS = "";
    }
}

template <class E> bool BicycleCalc<E>::Calculate(const TSignalized* signal) {
    ClearBikeResults(signal);
    const TSTimePlan* plan = signal ? AsSignal(signal->mTCNode)->SPlan() : nullptr;
    const double cycle = plan ? plan->GetAvarageActCycle() / 10.0 : 0; // as the greens are averages
    if (cycle <= 0) return false;
    for (const auto& link : signal->mNodeLinks) {
        const TSLaneGroup* main = MainLaneGroup(link.get());
        if (!main) continue;
        BicycleLane& lane = mBicycleLanes[link->mLinkApproachId];
        ReadTraffic(lane, *main);
        const double greenShare = lane.mBicycleEffGreenTime / 10.0 / cycle;
        const double capacity = OverridableValue(mBicyclesSaturationFlowRate) * greenShare;
        lane.mBicycleLaneCapacity = Round(capacity);
        if (capacity == 0) continue;
        const double delay = BicycleDelay(lane.mBicycleFlowRate, capacity, greenShare, cycle);
        lane.mBicycleDelay = static_cast<float>(delay);
        lane.mBicycleCompliance = BicycleComplianceCode(delay);
        const double score = BicycleScore<E>(lane, UnitsOf(*link));
        lane.mBicycleLOSScore = static_cast<float>(score);
        lane.mBicycleLOS = BicycleLOS(score);
    }
    return true;
}

template class BicycleCalc<Hcm2010>;
template class BicycleCalc<Hcm6th>;
