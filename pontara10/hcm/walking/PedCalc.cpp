#include "PedCalc.h"
#include "PonSignalUnit.h"
#include "SidewalkInputs.h"
#include <cmath>

namespace {

using Crosswalk = HCM2010_SIM_Crosswalk;

constexpr int kUsualCrosswalkWidth = 120, kUsualSidewalkWidth = 90; // tenths of a foot

double PerCycle(double hourly, double cycle) {
    return cycle * hourly / 3600;
}

double WalkSeconds(const Crosswalk& crosswalk) {
    return crosswalk.mEffectiveWalkTime / 10.0;
}

double PedestrianDelay(const Crosswalk& crosswalk, double cycle) {
    const double waiting = cycle - WalkSeconds(crosswalk);
    return waiting * waiting / (2 * cycle);
}

int ValueUnlessDefault(SIM_Overridable value, int computed) {
    return OverridableValue(value) == computed ? 0 : OverridableValue(value);
}

} // namespace

SidewalkUnits PedCalcBase::Units() const {
    return SidewalkUnits(isMetric);
}

// ---- letters ----

char PedCalcBase::CornerQualityOfService(double squareFeet) {
    constexpr double kBounds[] = {60, 40, 24, 15, 8};
    return static_cast<char>(
        'A' + std::ranges::count_if(kBounds, [=](double bound) { return squareFeet <= bound; }));
}

char PedCalcBase::PedCirculationAreaCode(double squareFeet) {
    return squareFeet > 0 ? CornerQualityOfService(squareFeet) : '-';
}

std::string PedCalcBase::PedComplianceCode(double delay) {
    return ComplianceCode(delay);
}

char PedCalcBase::PedCrosswalkLOS(double score) {
    return LetterOfScore(score, {2.00, 2.75, 3.50, 4.25, 5.00});
}

// ---- defaults ----

void PedCalcBase::SetDefaultAdjustedPedSpeed() {
    const int tenths = (mElderlyPedPercent <= 20 ? 40 : 33) - (mUpgradeSlopePercent >= 10 ? 3 : 0);
    mPedSpeed = OverridableRaw(Units().Length(tenths));
}

// Pedestrians walk with the through traffic that passes beside them: from their one side, or from
// the other where that would drive over them or nobody comes. Where neither has a green of its own,
// as at a T with a permitted left turn, they do as the simulated ones.
int PedCalcBase::CalculateCrosswalkPhase(const TSignalized* signal, int approach) {
    const TLink* link = signal ? signal->GetLink(approach) : nullptr;
    if (!link) return 0;
    const TCApproach& crossed = *link->mLinkApproach;
    const auto greenOf = [&](int leg) {
        const TCApproach& beside = *signal->GetLink(leg)->mLinkApproach;
        const TCLaneGroup* main = beside.GetLaneGroup(beside.FindMainDirection());
        return main ? std::max(main->PhaseId(SIM_PROTECTED, 0), 0) : 0;
    };
    const int usual = signal->NextCwApproachId(approach),
              other = signal->NextCcwApproachId(approach);
    const int green = greenOf(usual);
    if (green != 0 && !AreOneStreet(crossed, usual)) return green;
    const int otherGreen = AreOneStreet(crossed, other) ? 0 : greenOf(other);
    return otherGreen != 0 ? otherGreen : signal->FindLinkPedestrianPhase(approach);
}

int PedCalcBase::CalculateCrosswalkVehLanesNumber(const TLink* link) {
    if (!link) return 0;
    const TLink* leaving = link->GetReverseLink();
    return link->mNotRTOnlyLanesNumber +
           (leaving ? leaving->mLinkMainLanesNumber - leaving->mMergeRightAddedLanesNumber : 0);
}

int PedCalcBase::CalculateCrosswalkRightCornerArea(int approach) const {
    constexpr double kCutOffByCurb = 0.215; // of the square of its radius
    const HCM2010_SIM_Corner& corner = mCrosswalks[approach].mRightCorner;
    const double radius = corner.mCornerRadius;
    const double area =
        std::nearbyint(static_cast<double>(corner.mCornerSizeA) * corner.mCornerSizeB -
                       kCutOffByCurb * radius * radius);
    return Round(std::clamp<double>(isMetric ? area / 100 : area, 0, kOverridableValueMask));
}

int PedCalcBase::CalculateEffectiveWalkTime(const TCTimePlan* plan, int approach) const {
    constexpr int kIntoFlashing = 40; // people still set out
    const Crosswalk& crosswalk = mCrosswalks[approach];
    const int id = crosswalk.mCrosswalkPhase;
    const TCPhase* phase =
        plan && id >= 1 && id <= kMaxPhaseId ? plan->GetCPhaseObject(id) : nullptr;
    if (!phase) return 0;
    switch (crosswalk.mCrosswalkControlType) {
    case ccActuated:
    case ccPretimed: return phase->mWalkTime + kIntoFlashing;
    case ccActuatedWithRest: return phase->GetGreen() - phase->mFlashDontWalkTime + kIntoFlashing;
    case ccNoSignal: return phase->GetGreen();
    default: return 0;
    }
}

// ---- reading ----

bool PedCalcBase::ReadPedParameters(const TSignalized* signal) {
    if (!signal) return false;
    const TCNode& node = *signal->mTCNode;
    isMetric = node.GetNodeNet().mIsMetric;
    mElderlyPedPercent = node.mCrosswalkElderlyPedPercent;
    mUpgradeSlopePercent = node.mCrosswalkUpgradeSlopePercent;
    SetDefaultAdjustedPedSpeed();
    if (node.mNodePedCrosswalkSpeed != 0)
        mPedSpeed = MakeOverridden(Units().Length(node.mNodePedCrosswalkSpeed));

    for (Crosswalk& crosswalk : mCrosswalks) crosswalk.mLeftCorner = nullptr;
    for (int approach = 1; approach <= 9; ++approach) {
        HCM2010_SIM_Corner& corner = mCrosswalks[approach].mRightCorner;
        corner.mRightApproachId = signal->NextCcwApproachId(approach);
        if (ReadCrosswalkParameters(signal, approach))
            mCrosswalks[corner.mRightApproachId].mLeftCorner = &corner;
    }
    return true;
}

SIM_Overridable PedCalcBase::ReadCrosswalkLength(const TSignalized& signal,
                                                 TCApproach& approach) const {
    const SidewalkUnits units(approach.ApproachNet().mIsMetric);
    if (approach.*edition.crosswalkWidthByUser)
        return MakeOverridden(
            units.Length(std::clamp(edition.crosswalkWidthInFeet.get(approach), 0.0F, 1e6F)));
    // What is stored follows the street as it is drawn now.
    const TLink* link = signal.GetLink(approach.mApproachId);
    const int length = link ? link->GetStopBarLength() : 0;
    edition.crosswalkWidthInFeet.set(approach, static_cast<float>(units.TenthsOfFoot(length)));
    return OverridableRaw(length);
}

void PedCalcBase::ReadCorner(const TCApproach& approach) {
    const SidewalkUnits units = Units();
    const auto sidewalk = [&](int stored) {
        return units.Length(stored != 0 ? stored : kUsualSidewalkWidth);
    };
    HCM2010_SIM_Corner& corner = mCrosswalks[approach.mApproachId].mRightCorner;
    corner.mSidewalkPedFlow = approach.mCrosswalkRightCornerSidewalkPedFlow;
    corner.mCornerSizeA = sidewalk(approach.mCrosswalkRightCornerSizeA);
    corner.mCornerSizeB = sidewalk(approach.mCrosswalkRightCornerSizeB);
    corner.mCornerRadius = units.Length(approach.mCrosswalkRightCornerRadius);
    const int area =
        static_cast<int>(std::min(approach.mCrosswalkRightCornerArea, kOverridableValueMask));
    corner.mCornerArea =
        EnteredOr(area, units.Area(area), CalculateCrosswalkRightCornerArea(approach.mApproachId));
}

bool PedCalcBase::ReadCrosswalkParameters(const TSignalized* signal, int approachId) {
    const TLink* link = signal ? signal->GetLink(approachId) : nullptr;
    if (!link) return false;
    TCApproach& approach = *link->mLinkApproach;
    isMetric = approach.ApproachNet().mIsMetric;
    const SidewalkUnits units = Units();
    Crosswalk& crosswalk = mCrosswalks[approachId];
    crosswalk.mCrosswalkIsClosed = approach.GetApproachFlag(AF_CROSSWALK_IS_CLOSED);
    crosswalk.mCrosswalkLength = ReadCrosswalkLength(*signal, approach);
    crosswalk.mCrosswalkWidth = units.Length(
        approach.mCrosswalkWidth != 0 ? approach.mCrosswalkWidth : kUsualCrosswalkWidth);
    const int lanes = approach.mCrosswalkVehLanesNumber;
    crosswalk.mCrossVehLanesNumber =
        EnteredOr(lanes, lanes, CalculateCrosswalkVehLanesNumber(link));
    crosswalk.mRTIslandsNumber = approach.mCrosswalkRTIslandsNumber;
    crosswalk.mCrosswalkControlType = approach.mCrosswalkControlType;
    crosswalk.mCrosswalkPhase = approach.mCrosswalkPhase != 0
                                    ? approach.mCrosswalkPhase
                                    : CalculateCrosswalkPhase(signal, approachId);
    crosswalk.mEffectiveWalkTime = CalculateEffectiveWalkTime(approach.Node().Plan(), approachId);
    crosswalk.mWaitingAreas = {{approach.mCrosswalkLeftCornerLeavingPedFlow,
                                approach.mCrosswalkRightCornerLeavingPedFlow}};
    crosswalk.mWalkExitPermLTurnVehFlow = approach.mCrosswalkExitPermLTurnVehFlow;
    crosswalk.mWalkExitPermRTurnVehFlow = approach.mCrosswalkExitPermRTurnVehFlow;
    crosswalk.mWalkEnterRTORVehFlow = approach.mCrosswalkEnterRTORVehFlow;
    const int speed = approach.m85thPercentileSpeed;
    crosswalk.mVeh85thPercentileSpeed =
        EnteredOr(speed, units.Speed(speed), approach.mApproachSpeed);
    ReadCorner(approach);
    return true;
}

// ---- writing ----

void PedCalcBase::WritePedParameters(TCNode* node) const {
    if (!node) return;
    const SidewalkInputWriter writer(*node);
    const SidewalkUnits units(node->GetNodeNet().mIsMetric);
    writer.Store(*node, &NodeBlock::mNodePedCrosswalkSpeed,
                 IsOverridden(mPedSpeed) ? units.StoredLength(OverridableValue(mPedSpeed)) : 0);
    writer.Store(*node, &NodeBlock::mCrosswalkElderlyPedPercent, mElderlyPedPercent);
    writer.Store(*node, &NodeBlock::mCrosswalkUpgradeSlopePercent, mUpgradeSlopePercent);
}

bool PedCalcBase::WriteCrosswalkParameters(const TSignalized* signal, int approachId) const {
    const TLink* link = signal ? signal->GetLink(approachId) : nullptr;
    if (!link) return false;
    TCApproach& approach = *link->mLinkApproach;
    const Crosswalk& crosswalk = mCrosswalks[approachId];
    const HCM2010_SIM_Corner& corner = crosswalk.mRightCorner;
    const SidewalkUnits units(approach.ApproachNet().mIsMetric);
    const SidewalkInputWriter writer(approach.Node());
    const auto store = [&](auto field, int value) { writer.Store(approach, field, value); };

    store(AF_CROSSWALK_IS_CLOSED, crosswalk.mCrosswalkIsClosed);
    store(&ApproachBlock::mCrosswalkWidth, units.StoredLength(crosswalk.mCrosswalkWidth));
    store(
        &ApproachBlock::mCrosswalkVehLanesNumber,
        ValueUnlessDefault(crosswalk.mCrossVehLanesNumber, CalculateCrosswalkVehLanesNumber(link)));
    store(&ApproachBlock::mCrosswalkRTIslandsNumber, crosswalk.mRTIslandsNumber);
    store(&ApproachBlock::mCrosswalkControlType, crosswalk.mCrosswalkControlType);
    const int usualPhase = CalculateCrosswalkPhase(signal, approachId);
    store(&ApproachBlock::mCrosswalkPhase,
          crosswalk.mCrosswalkPhase == usualPhase ? 0 : crosswalk.mCrosswalkPhase);
    store(&ApproachBlock::mCrosswalkLeftCornerLeavingPedFlow, crosswalk.mWaitingAreas[SIM_LEFT]);
    store(&ApproachBlock::mCrosswalkRightCornerLeavingPedFlow, crosswalk.mWaitingAreas[SIM_RIGHT]);
    store(&ApproachBlock::mCrosswalkRightCornerSidewalkPedFlow, corner.mSidewalkPedFlow);
    store(&ApproachBlock::mCrosswalkRightCornerSizeA, units.StoredLength(corner.mCornerSizeA));
    store(&ApproachBlock::mCrosswalkRightCornerSizeB, units.StoredLength(corner.mCornerSizeB));
    store(&ApproachBlock::mCrosswalkRightCornerRadius, units.StoredLength(corner.mCornerRadius));
    const int area =
        ValueUnlessDefault(corner.mCornerArea, CalculateCrosswalkRightCornerArea(approachId));
    store(&ApproachBlock::mCrosswalkRightCornerArea, units.StoredArea(area));
    store(&ApproachBlock::mCrosswalkExitPermLTurnVehFlow, crosswalk.mWalkExitPermLTurnVehFlow);
    store(&ApproachBlock::mCrosswalkExitPermRTurnVehFlow, crosswalk.mWalkExitPermRTurnVehFlow);
    store(&ApproachBlock::mCrosswalkEnterRTORVehFlow, crosswalk.mWalkEnterRTORVehFlow);
    store(
        &ApproachBlock::m85thPercentileSpeed,
        units.Mph(ValueUnlessDefault(crosswalk.mVeh85thPercentileSpeed, approach.mApproachSpeed)));
    return true;
}

// ---- the calculation: feet and seconds ----

void PedCalcBase::ClearPedResults(const TSignalized* signal) {
    if (!signal) return;
    for (Crosswalk& crosswalk : mCrosswalks) {
        crosswalk.mPedCirculationArea = crosswalk.mPedestrianDelay =
            crosswalk.mPedestrianCrosswalkScore = 0;
        crosswalk.mPedCirculationAreaCode = crosswalk.mPedestrianCrosswalkLOS = '-';
        crosswalk.mPedestrianComplianceCode = "-";
        crosswalk.mRightCorner.mCornerCirculationAreaPerPed = 0;
        crosswalk.mRightCorner.mCornerQualityOfService = '-';
    }
}

void PedCalcBase::CalculateCorner(Crosswalk& crosswalk, double cycle) const {
    constexpr double kStandingRoom = 5.0, kSecondsInCorner = 4.0;
    HCM2010_SIM_Corner& corner = crosswalk.mRightCorner;
    // person-seconds a cycle; persons an hour
    double waiting = 0, passing = corner.mSidewalkPedFlow;
    const auto add = [&](const Crosswalk& from, SIM_SideEnum thisCorner) {
        waiting += PerCycle(from.mWaitingAreas[thisCorner], cycle) * PedestrianDelay(from, cycle);
        passing += from.mWaitingAreas[SIM_LEFT] + from.mWaitingAreas[SIM_RIGHT];
    };
    add(crosswalk, SIM_RIGHT);
    if (corner.mRightApproachId >= 1) add(mCrosswalks[corner.mRightApproachId], SIM_LEFT);
    if (passing == 0) return;
    const double timeSpace = std::max(
        cycle * Units().SquareFeet(OverridableValue(corner.mCornerArea)) - kStandingRoom * waiting,
        0.0);
    const double area = timeSpace / (kSecondsInCorner * PerCycle(passing, cycle));
    corner.mCornerCirculationAreaPerPed = Units().AreaShown(area);
    corner.mCornerQualityOfService = CornerQualityOfService(area);
}

void PedCalcBase::CalculateCirculation(Crosswalk& crosswalk, double cycle) const {
    constexpr double kSweptByVehicle = 40, kStartUp = 3.2, kNarrow = 10;
    const SidewalkUnits units = Units();
    const double speed = units.Feet(OverridableValue(mPedSpeed)), walk = WalkSeconds(crosswalk);
    const double length = units.Feet(OverridableValue(crosswalk.mCrosswalkLength)),
                 width = units.Feet(crosswalk.mCrosswalkWidth);
    if (speed <= 0) return;
    const double turning =
        PerCycle(crosswalk.mWalkExitPermLTurnVehFlow + crosswalk.mWalkExitPermRTurnVehFlow, cycle);
    double timeSpace = walk * length * width - kSweptByVehicle * turning * width;
    if (timeSpace <= 0) timeSpace = 0.1;
    double occupancy = 0;
    for (const int flow : crosswalk.mWaitingAreas) {
        const double pedestrians = PerCycle(flow, cycle),
                     platoon = (cycle - walk) * pedestrians / cycle;
        occupancy += (length / speed + kStartUp +
                      (width > kNarrow ? 2.7 * platoon / width : 0.27 * platoon)) *
                     pedestrians;
    }
    if (occupancy <= 0) return;
    crosswalk.mPedCirculationArea = units.AreaShown(timeSpace / occupancy);
    crosswalk.mPedCirculationAreaCode = PedCirculationAreaCode(timeSpace / occupancy);
}

void PedCalcBase::CalculateScore(Crosswalk& crosswalk, double cycle, const TLink& link) const {
    const double delay = PedestrianDelay(crosswalk, cycle);
    crosswalk.mPedestrianDelay = static_cast<float>(delay);
    crosswalk.mPedestrianComplianceCode = PedComplianceCode(delay);
    const int lanes = OverridableValue(crosswalk.mCrossVehLanesNumber);
    if (lanes <= 0) return;
    const TLink* leaving = link.GetReverseLink();
    const int traffic = link.mLinkApproach->ApproachExitVolume(true) +
                        (leaving ? leaving->mLinkApproach->ApproachEntryVolume(true) : 0);
    const double laneVolume = 0.25 * traffic / lanes; // in a quarter of an hour

    const double forWidth = 0.681 * std::pow(lanes, 0.514);
    const double forVolume =
        0.00569 * (crosswalk.mWalkEnterRTORVehFlow + crosswalk.mWalkExitPermLTurnVehFlow) / 4 -
        crosswalk.mRTIslandsNumber * (0.0027 * laneVolume - 0.1946);
    const double forSpeed =
        0.00013 * laneVolume * Units().Mph(OverridableValue(crosswalk.mVeh85thPercentileSpeed));
    const double forDelay = delay > 0 ? 0.0401 * std::log(delay) : 0;
    const double score = 0.5997 + forWidth + forVolume + forSpeed + forDelay;
    crosswalk.mPedestrianCrosswalkScore = static_cast<float>(score);
    crosswalk.mPedestrianCrosswalkLOS = PedCrosswalkLOS(score);
}

bool PedCalcBase::Calculate(const TSignalized* signal) {
    ClearPedResults(signal);
    if (!ReadPedParameters(signal)) return false;
    const TCTimePlan* plan = signal->mTCNode->Plan();
    const int cycle = plan ? Round(plan->mTimePlanCycle / 10.0) : 0;
    if (cycle <= 0) return false;
    for (const auto& link : signal->mNodeLinks) {
        if (!link) continue;
        Crosswalk& crosswalk = mCrosswalks[link->mLinkApproachId];
        if (crosswalk.mCrosswalkIsClosed) return false;
        CalculateCorner(crosswalk, cycle);
        CalculateCirculation(crosswalk, cycle);
        CalculateScore(crosswalk, cycle, *link);
    }
    return true;
}
