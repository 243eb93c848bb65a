// Where the arms stand, which heads they carry, and finding and marking them on the map.
#include "PonSignalUnit.h"

namespace {

// The first of these that the lane serves
DirectionEnum FirstOf(SIM_DirectionEnumSet movements, std::initializer_list<DirectionEnum> order) {
    for (const DirectionEnum movement : order)
        if (movements.Has(movement)) return movement;
    return LN_NONE;
}

} // namespace

bool TSignalized::HasSignalizedPorkchop(int approach) const {
    const TLink* link = GetLink(approach);
    return link && link->mBuiltOutgoingRTIsland && link->mLinkApproach->mRightChannelType == 4;
}

// ---- heads ----

LaneBulbs TSignalized::GetLaneBulbs(int d, SIM_DirectionEnumSet movements) const {
    const TCApproach& approach = *GetLink(d)->mLinkApproach;
    const auto& signal = static_cast<const TCSignal&>(*mTCNode);
    const auto hasPhase = [&](DirectionEnum movement, SIM_ProtPermPhaseType type) {
        const TCLaneGroup* group = approach.GetLaneGroup(movement);
        return group && group->PhaseId(type, 0) != 0;
    };
    LaneBulbs lane;
    lane.turnTypes.fill(PROHIB_TURN_TYPE);
    const auto need = [&](SIM_SignalBulbType bulb, DirectionEnum movement) {
        lane.enabled[bulb] = true;
        lane.directions[bulb] = movement;
        lane.turnTypes[bulb] = signal.GetLaneGroupTurnType(d, movement);
    };

    if (movements.Has(LN_THRU) && hasPhase(LN_THRU, SIM_PROTECTED)) need(BALL_BULB_TYPE, LN_THRU);
    const DirectionEnum left = FirstOf(movements, {LN_LEFT_TURN, LN_LEFT_TURN_2, LN_U_TURN});
    if (left != LN_NONE) {
        const int turnType = signal.GetLaneGroupTurnType(d, left);
        if (hasPhase(left, SIM_PROTECTED)) {
            need(LEFT_BULB_TYPE, left);
            if (turnType == SPLIT_TURN_TYPE) need(BALL_BULB_TYPE, LN_THRU);
        }
        if (hasPhase(left, SIM_PERMITTED))
            need(turnType == L_FLASH_YELLOW_ARROW_TURN_TYPE ? FYA_LEFT_BULB_TYPE
                                                            : PERM_LEFT_BULB_TYPE,
                 left);
    }
    const DirectionEnum right = FirstOf(movements, {LN_RIGHT_TURN, LN_RIGHT_TURN_2});
    const TCLaneGroup* group = approach.GetLaneGroup(right);
    if (!group) return lane;
    if (hasPhase(right, SIM_PROTECTED)) need(RIGHT_BULB_TYPE, right);
    lane.noRightTurnOnRed = group->mNoRTOR != 0;
    const bool phaseable = approach.IsPhaseable(right);
    if (phaseable && !hasPhase(right, SIM_PERMITTED)) return lane;
    const bool flashing =
        phaseable && signal.GetLaneGroupTurnType(d, right) == R_FLASH_YELLOW_ARROW_TURN_TYPE;
    need(flashing ? FYA_RIGHT_BULB_TYPE : PERM_RIGHT_BULB_TYPE, right);
    return lane;
}

void TSignalized::UpdateNodeSignalsBoxes() {
    for (int d = 1; d <= 9; ++d) {
        mSignalsBoxesArms[d].reset();
        mPorkchopSignalsBoxesArms[d].reset();
        const TLink* link = GetLink(d);
        if (!link || link->mLinkLanesNumberAtExit == 0) continue;
        const auto rightest =
            static_cast<DirectionEnum>(link->mLinkApproach->FindRightestDirection());
        const bool island = HasSignalizedPorkchop(d);
        const int lanes = link->mNotRTOnlyLanesNumber;
        LineInfo leftLane, rightLane;
        link->GetLaneExitLine(0, leftLane);
        link->GetLaneExitLine(link->mLinkLanesNumberAtExit - 1, rightLane);
        mSignalsBoxesArms[d] = std::make_unique<SIM_SignalsBoxesArm>(mTerrain, GetSignalArmLine(d),
                                                                     leftLane, rightLane);
        for (int lane = 0; lane < lanes; ++lane) {
            if (!link->mLanes[lane]) continue;
            SIM_DirectionEnumSet movements = link->mLanes[lane]->mLaneDirectionsSet;
            if (island && link->LaneIsPorkchop(lane)) movements -= rightest;
            LineInfo line;
            link->GetLaneExitLine(lane, line);
            mSignalsBoxesArms[d]->CreateSignalsBoxByBulbs(lane, line, GetLaneBulbs(d, movements));
        }
        if (island) AddIslandHeads(d, rightest);
    }
    InitVirtualControllerSignalHeads();
}

void TSignalized::AddIslandHeads(int d, DirectionEnum movement) {
    const TLink& link = *GetLink(d);
    for (int lane = 0; lane < link.mLinkLanesNumberAtExit; ++lane) {
        if (!link.LaneIsPorkchop(lane)) continue;
        const LineInfo line = link.GetPorkchopLaneExitLine(lane);
        if (!mPorkchopSignalsBoxesArms[d]) {
            LineInfo across = link.FindPorkchopCrossLine();
            across = LineBetween(StationToPoint(across, {-20 * mTerrain.adjust, 0}), across.p2);
            mPorkchopSignalsBoxesArms[d] =
                std::make_unique<SIM_SignalsBoxesArm>(mTerrain, across, line, line);
        }
        LaneBulbs bulbs = GetLaneBulbs(d, movement);
        bulbs.noRightTurnOnRed = true;
        mPorkchopSignalsBoxesArms[d]->CreateSignalsBoxByBulbs(lane, line, bulbs);
    }
}

// ---- poles ----

namespace {

// A pole does not stand in the roadway of a channelised turn but behind its outer curb.
void KeepOffRoadway(PointInfo& pole, const TLink* turning, int clearance) {
    if (!turning || !turning->mBuiltOutgoingRTIsland) return;
    const LineInfo toCentre = LineBetween(pole, turning->mRTRadiusCenterPoint);
    const int curb = turning->mRTOutRightCurbRadius;
    if (toCentre.length <= curb || toCentre.length >= turning->mRTOutLeftCurbRadius) return;
    pole = StationToPoint(toCentre, {toCentre.length - std::max(0, curb - clearance), 0});
}

} // namespace

// Beside the stop bar of another leg, at best 40 ft beyond the node's near side and in line with
// the approach.
PointInfo TSignalized::FindPole(int d, const LineInfo& base) const {
    const int unit = mTerrain.adjust, clearance = 60 * unit;
    PointInfo best =
        StationToPoint(base, {base.length + 400 * unit, GetLink(d)->mLinkExitRightCurbeOffset});
    float bestScore = 1e8f;
    const auto consider = [&](const PointInfo& pole) {
        const StationInfo at = PointToStation(base, pole);
        if (at.station - base.length < 200 * unit) return;
        const double ahead = at.station - base.length - 400.0 * unit, aside = at.offset;
        const float score = static_cast<float>(ahead * ahead) + static_cast<float>(aside * aside);
        if (score >= bestScore) return;
        bestScore = score;
        best = pole;
    };
    for (int other = 1; other <= 9; ++other) {
        const TLink* link = GetLink(other);
        if (!link || other == d) continue;
        const LineInfo line = link->GetLinkDraftExitLine();
        const auto beside = [&](const PointInfo& end, int offset) {
            const StationInfo at = PointToStation(line, end);
            return StationToPoint(line, {at.station, at.offset + offset});
        };
        PointInfo right = beside(link->mStopR, clearance), left = beside(link->mStopL, -clearance);
        KeepOffRoadway(right, link, clearance);
        KeepOffRoadway(left, GetLink(mTCNode->FindNeighborApproachId(other, false)), clearance);
        consider(right);
        consider(left);
    }
    return best;
}

LineInfo TSignalized::GetSignalArmLine(int d) const {
    const TLink& link = *GetLink(d);
    LineInfo base = link.GetLinkDraftExitLine();
    OffsetLine(base, link.mLinkExitRightCurbeOffset / 2);
    PointInfo pole = FindPole(d, base);
    const StationInfo at = PointToStation(base, pole);
    const int half = mTerrain.settings.sizes[miSignalHeads] / 2;
    int offset = 0;
    if (std::abs(at.offset) < half) offset = at.offset >= 0 ? -half : half;
    PointInfo end = StationToPoint(base, {at.station, offset});
    pole.z = end.z = mNodePoint.z;
    return LineBetween(pole, end);
}

// ---- on the map ----

void TSignalized::DrawNodeSignalsArms(SIM_Scene& scene) const {
    ForEachArm([&](int d, const SIM_SignalsBoxesArm& arm) {
        if (!GetLink(d)->mLinkApproach->GetApproachFlag(AF_HIDE_LINK))
            arm.DrawSignalsBoxesArm(scene);
    });
}

void TSignalized::DrawNodeSignalsBoxesBulbs(SIM_Scene& scene) const {
    ForEachArm([&](int d, const SIM_SignalsBoxesArm& arm) {
        if (!GetLink(d)->mLinkApproach->GetApproachFlag(AF_HIDE_LINK))
            arm.DrawSignalsBoxesBulbs(scene);
    });
}

namespace {

// Where a lane's line meets the arm, along the arm
int LaneStation(const TLink& link, int lane, const LineInfo& arm) {
    LineInfo line;
    link.GetLaneExitLine(lane, line);
    return PointToStation(arm, line.p1).station;
}

} // namespace

void TSignalized::HighlightLinkSignal(int d, const WorldInfo& world) const {
    const TLink* link = GetLink(d);
    if (!link || link->mLinkLanesNumberAtExit == 0) return;
    const LineInfo arm = GetSignalArmLine(d);
    const auto mapPoint = [&](int lane) { // this mapping works in the network's units
        const PointInfo point = StationToPoint(arm, {LaneStation(*link, lane, arm), 0});
        return PointInfo{point.x / 10, point.y / 10, point.z};
    };
    PaintDevice& device = *world.mWorldOutputHandle;
    const PaintPen former = device.Pen();
    const int width =
        Round(double(world.mWorldToOutputMul) * mTerrain.settings.sizes[miSignalPoles] * 4 /
              (world.mWorldToOutputDiv * 10.0));
    device.SetPen({.colour = 0xFF0000, .width = width, .operation = RasterOp::NotXor});
    DrawWorldLine(world, LineBetween(mapPoint(0), mapPoint(link->mLinkLanesNumberAtExit - 1)));
    device.SetPen(former);
}

bool TSignalized::PointOnSignal(const PointInfo& point, int d) const {
    const TLink* link = GetLink(d);
    if (!link || link->mLinkLanesNumberAtExit == 0) return false;
    const LineInfo arm = GetSignalArmLine(d);
    const StationInfo at = PointToStation(arm, point);
    const int size = mTerrain.settings.sizes[miSignalPoles];
    if (at.offset > 2 * size || at.offset < -4 * size) return false;
    if (at.station > LaneStation(*link, 0, arm) + 2 * size && at.station > 0) return false;
    return at.station >= 0 ||
           at.station >= LaneStation(*link, link->mLinkLanesNumberAtExit - 1, arm) - 2 * size;
}
