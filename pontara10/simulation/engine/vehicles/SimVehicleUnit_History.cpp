#include "PonApproachIds.h"
#include "SimHistoryUnit.h"
#include "SimNetManagerUnit.h"
#include "SimVehicleUnit.h"
#include "SimVehTypesUnit.h"
#include "Wrapping.h"

// What a recorded run keeps of a vehicle.
namespace quillon {

void TVehicle::SaveCurVehPositionToPrevious() {
    mPrev = *this;
    mPrevRouteDirection = mRoute.mDirections[1];
    mRouteNeighborVehs[1] = {}; // others may ask for its leaders before it has looked again, and
                                // one may be gone by then
}

void TVehicle::WriteVehHistoryRecord(TTrafHistoryManager& hist) const {
    if ((mPrev.mNodeId == 0) != (mNodeId == 0))
        hist.AddRecord(SIM_VehIdRecord{
            .tag = mNodeId == 0 ? SIM_VEH_REMOVE_RECORD : SIM_VEH_START_RECORD, .id = mVehicleId});
    if (mNodeId == 0) return;

    SIM_VehLinkRecord link{.id = mVehicleId,
                           .createTime = mVehCreateTime,
                           .typeCode = Narrow<int16_t>(mVehicleType * 10 + mDriverType),
                           .node = mNodeId,
                           .link = Narrow<uint8_t>(mLinkId),
                           .lastLink = Narrow<uint8_t>(mLastLinkId),
                           .payment = Narrow<uint8_t>(mPayment)};
    std::ranges::copy(mRoute.mDirections, link.directions);
    hist.AddRecord(link);
    hist.AddRecord(
        SIM_VehPositionRecord{.id = mVehicleId,
                              .distance = mVehLinkDistance,
                              .lanePosition = Lateral(),
                              .speed = mVehSpeed,
                              .destLanesChoice = Narrow<uint8_t>(mRoute.mDestLanesChoiceIndex),
                              .nodePath = mVehNodePathId,
                              .greenReact = mGreenReact,
                              .sneakWaitRedTime = Narrow<int8_t>(mSneakWaitRedTimeCounter),
                              .laneChangeTime = mLaneChangeTime10,
                              .flags = mVehFlags.ToBits()});
}

bool TVehicle::ReadVehHistoryRecord(SIM_HistoryRecordType tag, std::span<const uint8_t> ptr) {
    if (SIM_VehLinkRecord record; tag == SIM_VEH_LINK_RECORD)
        return TakeRecord(ptr, record) && TakeLinkRecord(record);
    if (SIM_VehPositionRecord record; tag == SIM_VEH_POSITION_RECORD)
        return TakeRecord(ptr, record) && TakePositionRecord(record);
    return true;
}

bool TVehicle::TakeLinkRecord(const SIM_VehLinkRecord& record) {
    TLink* link = FindLink(record.node, record.link);
    const bool known = record.typeCode >= 0 && record.typeCode < kVehicleTypes * 10 &&
                       record.payment >= PAY_CASH && record.payment <= PAY_VIOLATOR &&
                       IsApproachId(record.lastLink) &&
                       std::ranges::all_of(record.directions, [](int direction) {
                           return direction > LN_NONE && direction <= LN_NA;
                       });
    if (!link || !known) return false;

    mRoute.mLinks = {};
    mRoute.mLinks[1] = link;
    mNodeId = record.node;
    mLinkId = record.link;
    mLastLinkId = record.lastLink;
    mLastNodeId = link->app().mAppSourceNodeId;
    mVehCreateTime = record.createTime;
    for (int step = 1; step <= kRouteSteps; ++step)
        mRoute.mDirections[step] = static_cast<DirectionEnum>(record.directions[step - 1]);
    mLastDir = mRoute.mDirections[1];
    mDriverType = record.typeCode % 10;
    mVehicleType = record.typeCode / 10;
    mPayment = record.payment;
    mVehLength = types.GetVehLength(mVehicleType);
    mLaneId = kWaitingTopLane; // until its position follows
    mVehLaneOffset = mLaneChangeTime10 = 0;
    TakeNodePath(-1, *link);
    return true;
}

bool TVehicle::TakePositionRecord(const SIM_VehPositionRecord& record) {
    constexpr double fastest = 16000; // twice this still fits the 3D record
    const double lateral = record.lanePosition, changing = record.laneChangeTime;
    if (mNodeId == 0 || !(std::abs(record.distance) <= kFarthest) ||
        !(std::abs(record.speed) <= fastest))
        return false;
    const TLink& link = Link();
    if (!(lateral >= kWaitingMidLane && lateral <= link.mLinkLanesNumberAtExit - 1)) return false;
    const int lane = static_cast<int>(lateral);
    const bool betweenLanes = lateral != lane;
    if (betweenLanes != (changing != 0) || (betweenLanes && lateral < 0) ||
        !(std::abs(changing) <= 2 * motion.LANE_CHANGE_TICKS))
        return false;

    mVehLinkDistance = record.distance;
    mVehSpeed = mMaxVehSpeed = record.speed;
    mLaneId = mLastLaneId = lane;
    mVehLaneOffset = lateral - lane;
    mLaneChangeTime10 = changing;
    mRoute.mDestLanesChoiceIndex = record.destLanesChoice;
    mGreenReact = record.greenReact;
    mSneakWaitRedTimeCounter = record.sneakWaitRedTime;
    mVehFlags = sVehFlags::FromBits(record.flags);
    if (static_cast<int32_t>(record.flags) > 1 << VF_25) mNewVehFlags = mVehFlags;

    const TLink* last = FindLink(mLastNodeId, mLastLinkId);
    const bool turned = last && last->HasLane(lane) && IsTurn(mLastDir);
    mLastMinDestLaneId = turned ? last->Lane(lane).mMinDestLaneId[mLastDir] : -1;
    mLastMaxDestLaneId = turned ? last->Lane(lane).mMaxDestLaneId[mLastDir] : -1;
    TakeNodePath(record.nodePath, link);
    return mVehNodePathId == record.nodePath;
}

bool TVehicle::GetVehicle3DRecord(TVehicle3D& record) const {
    const TDrawInfo now = GetDrawInfo(100, false);
    if (!now.bVisible) return false;
    const LineInfoF& line = now.li;
    const LineInfoF before = CanBeDrawn(0) ? GetVehLine(0).line : line;
    const LanePair lanes = LanesFromTo();
    record = {.id = mVehicleId,
              .vehType = Narrow<uint8_t>(mVehicleType + 1),
              .driverType = Narrow<uint8_t>(mDriverType + 1),
              .payment = Narrow<uint8_t>(mPayment),
              .node = mNodeId,
              .upNode = Narrow<int16_t>(Link().app().mAppSourceNodeId),
              .speed3d = Narrow<int16_t>(Round(mVehSpeed)),
              .accel10 = Narrow<int16_t>(
                  mPrev.mNodeId != 0 ? Round((mVehSpeed - mPrev.mVehSpeed) * 2) : 0),
              .width = Narrow<int16_t>(types.GetVehWidth(mVehicleType)),
              .length = Narrow<int16_t>(types.GetVehLength(mVehicleType)),
              .lane = Narrow<uint8_t>(lanes.from),
              .destLane = Narrow<uint8_t>(lanes.to),
              .flags = mVehFlags.ToBits(),
              .color = static_cast<int32_t>(now.color),
              .mVehFrontRearAxles = {{line.p2.x, line.p2.y, line.p2.z},
                                     {line.p1.x, line.p1.y, line.p1.z}},
              .mPrevFrontRearAxles = {{before.p2.x, before.p2.y, before.p2.z},
                                      {before.p1.x, before.p1.y, before.p1.z}}};
    return true;
}

static float InFeetOrMetres(const TVehicle& v, double value) {
    return static_cast<float>(value / (v.sim.gSimTerrain.NetIsMetric() ? 100 : 10));
}
float TVehicle::GetUnitVehLength() const {
    return InFeetOrMetres(*this, types.GetVehLength(mVehicleType));
}
float TVehicle::GetUnitVehWidth() const {
    return InFeetOrMetres(*this, types.GetVehWidth(mVehicleType));
}
float TVehicle::GetUnitVehSpeed() const {
    return InFeetOrMetres(*this, mVehSpeed);
}
float TVehicle::GetUnitVehAccel() const {
    if (JustEntered()) return 0;
    const int ticks = ModCycleNonZero(sim.gSimTerrain.NetworkTime(), kTicksPerSlice);
    return InFeetOrMetres(*this, (mVehSpeed - mPrev.mVehSpeed) * 10 / ticks);
}

} // namespace quillon
