#include "SimNetManagerUnit.h"
#include "SimNodestUnit.h"
#include "SimVehicleUnit.h"
#include "SimVehTypesUnit.h"

// A vehicle on the map. Its axles lie a fifth of its length from its ends, and both follow the
// lane.
namespace quillon {

namespace {

enum VehicleColourScheme { kOneColour, kByTurn, kByDriver, kByVehicleType };
constexpr int kTurnSignalColour = 11; // among the vehicles' colours

// A point that moves back along a vehicle's lane, its node path and the lane before that
struct LanePlace {
    const TLink* link;
    int position;
    double lateral;
    int nodePath;

    int LaneId() const { return static_cast<int>(lateral); }
    const TNodePathCurve* Path() const {
        const bool exists = link->HasLane(LaneId()) && nodePath >= 0 &&
                            nodePath < link->Lane(LaneId()).mLaneEntryCurvesNumber;
        return exists ? link->Lane(LaneId()).mLaneEntryNodePaths[nodePath].get() : nullptr;
    }

    void MoveBackOverUpCurve(int distance) {
        position -= distance;
        const TNodePathCurve* path = Path();
        if (!path) {
            if (nodePath >= 0) link->sim.Log("Assert", "origCurveProblem");
            nodePath = -1;
            return;
        }
        if (position >= std::max(0, -path->mNodePathExitToLaneEntry) -
                            std::max(0, path->mSourceLaneExitToDestLaneEntry))
            return;
        *this = {link->sim.gSimTerrain.Link(path->mPathNodeId, path->mSourceApproachId),
                 position + path->mSourceLaneEntryToDestLaneEntry, double(path->mSourceLaneId), -1};
    }

    PointInfoF FindPoint(PointInfoF& direction) const {
        PointInfoF point;
        link->road.FindPoint(position, LaneId(), lateral - LaneId(), nodePath, point, direction);
        return point;
    }
};

// In a sharp turn the axles come closer than the vehicle allows: it keeps its length, along the
// mean of their directions.
void StretchInCurve(LineInfoF& line, const PointInfoF& atRear, const PointInfoF& atFront,
                    int halfWheelbase) {
    const double rear = std::hypot(atRear.x, atRear.y), front = std::hypot(atFront.x, atFront.y);
    if (2 * halfWheelbase <= line.length || rear == 0 || front == 0) return;
    const double alongX = (atRear.x / rear + atFront.x / front) * halfWheelbase / 2;
    const double alongY = (atRear.y / rear + atFront.y / front) * halfWheelbase / 2;
    const double middleX = (line.p1.x + line.p2.x) / 2, middleY = (line.p1.y + line.p2.y) / 2;
    line.p1 = {middleX - alongX, middleY - alongY, line.p1.z};
    line.p2 = {middleX + alongX, middleY + alongY, line.p2.z};
    CalcLineInfoF(line);
}

PointInfoF PointAt(const LineInfoF& line, double station, double offset) {
    PointInfoF point;
    LineFStationToPointF(line, {station, offset}, point);
    return point;
}

} // namespace

bool TVehicle::CanBeDrawn(int interplt) const {
    return IsOnLane() && (interplt >= 100 || !JustEntered());
}

TVehicle::VehLine TVehicle::GetVehLine(int interplt) const {
    if (!CanBeDrawn(interplt)) return {};
    VehLine result{.colourClass = mRoute.mDirections[1]};
    LanePlace place{&Link(), Round(mVehLinkDistance), Lateral(), mVehNodePathId};
    const auto between = [interplt](double from, double to) {
        return (to - from) * interplt / 100 + from;
    };
    if (interplt < 100 && mNodeId != mPrev.mNodeId && mCurNodePath) {
        const int linkToLink = mCurNodePath->mSourceLaneEntryToDestLaneEntry;
        place.position =
            Round(between(mPrev.mVehLinkDistance, linkToLink + mVehLinkDistance)) - linkToLink;
    } else if (interplt < 100) {
        const bool sameLink = mNodeId == mPrev.mNodeId;
        const double reached = sameLink
                                   ? mVehLinkDistance
                                   : mPrev.mVehLinkDistance + (mVehSpeed + mPrev.mVehSpeed) / 4;
        place = {sameLink ? &Link() : FindLink(mPrev.mNodeId, mPrev.mLinkId),
                 Round(between(mPrev.mVehLinkDistance, reached)),
                 mPrev.mLaneId + mPrev.mVehLaneOffset, mPrev.mVehNodePathId};
        if (sameLink && place.lateral != Lateral())
            place = {place.link, place.position, between(place.lateral, Lateral()), -1};
        result.colourClass = mPrevRouteDirection;
    }

    PointInfoF atFront, atRear;
    place.MoveBackOverUpCurve(mVehLength / 5);
    result.line.p2 = place.FindPoint(atFront);
    place.MoveBackOverUpCurve(mVehLength - 2 * mVehLength / 5);
    result.line.p1 = place.FindPoint(atRear);
    CalcLineInfoF(result.line);
    StretchInCurve(result.line, atRear, atFront, 3 * mVehLength / 10);
    return result;
}

static int ColourNumber(const TVehicle& v, int scheme, int turn) {
    switch (scheme) {
    case kOneColour: return 2;
    case kByTurn: return turn;
    case kByDriver: return v.mDriverType + 1;
    case kByVehicleType: return v.mVehicleType + 1;
    default: return v.mPayment;
    }
}

TDrawInfo TVehicle::GetDrawInfo(int interplt, bool prn) const {
    if (!CanBeDrawn(interplt)) return {};
    const auto [line, turn] = GetVehLine(interplt);
    const MapSettings& settings = sim.gSimTerrain.settings;
    const int colour = ColourNumber(*this, settings.vehicleColourScheme, turn);
    const int back = -mVehLength / 5, front = Round(line.length - back);
    const double left = -types.GetVehWidth(mVehicleType) / 2.0;
    return {.bVisible = true,
            .li = line,
            .pts = {PointAt(line, front, left), PointAt(line, back, left),
                    PointAt(line, front, -left), PointAt(line, back, -left)},
            .frntSta = front,
            .bkSta = back,
            .color = settings.vehicleColours[prn][colour],
            .signalColor = settings.vehicleColours[prn][kTurnSignalColour],
            .id = mVehicleId,
            .bLeft = settings.turnSignals && mVehFlags.Has(VF_LEFT_SIG),
            .bRight = settings.turnSignals && mVehFlags.Has(VF_RIGHT_SIG),
            .bBreak = settings.turnSignals && mVehFlags.Has(VF_BREAK)};
}

// That of the highest road which it has been on within the last second
static int DrawnElevation(const TVehicle& v) {
    int level = v.Link().road.mLinkElevation;
    const int rearBefore = Round(v.mVehLinkDistance - v.mVehSpeed) - v.mVehLength;
    if (rearBefore >= 0 &&
        !(v.CurNodePath() && rearBefore < -v.CurNodePath()->mNodePathExitToLaneEntry))
        return level;
    if (const ::TNode* upstream = v.Link().road.UpstreamNode())
        level = std::max(level, upstream->mNodeElevation);
    return v.CurNodePath() ? std::max(level, v.PathSource().road.mLinkElevation) : level;
}

void TVehicle::draw(SIM_Scene& image, SceneRef sty, int interplt, bool prn, int z, bool bFlash,
                    const MapSight& sight) const {
    constexpr int kNarrowestShape = 4; // pixels; in fewer only its colour can be told
    if (!CanBeDrawn(interplt) || z != DrawnElevation(*this)) return;
    const TDrawInfo info = GetDrawInfo(interplt, prn);
    const TVehTypeInfo& type = types.vehTypes[mVehicleType];
    if (!sight.Holds(info.li.p1.x, info.li.p1.y, 2 * mVehLength)) return;
    if (type.width10 >= kNarrowestShape * sight.unitsAPixel) {
        type.vehShape.Draw(image, info, {.length = type.length10, .width = type.width10}, bFlash);
    } else {
        const PointInfo box[] = {RoundPointF(info.pts[0]), RoundPointF(info.pts[1]),
                                 RoundPointF(info.pts[3]), RoundPointF(info.pts[2])};
        image.AddPolygon({}, info.color, box, 4);
    }
    if (!sim.window.IsChild(otVeh, mVehicleId, false)) return;

    // Its number stands beside the road, with a line to it.
    const int size = sim.gSimTerrain.settings.sizes[miNodeNumbers],
              curb = Link().road.mLinkExitRightCurbeOffset;
    const auto beside = [&](int offset) {
        return RoundPointF(PointAt(info.li, info.li.length / 2, offset));
    };
    image.AddLine({}, info.color, 0, beside(curb), beside(2 * (type.width10 / 4)));
    PointInfo label = beside(curb + size / 4);
    label.y -= size / 4;
    // against which its colour was chosen
    image.AddText({}, sty, info.color, label, 0, std::to_string(mVehicleId), size / 2, 1,
                  sim.gSimTerrain.settings.colours[prn][miTraveledWay]);
}

bool TVehicle::PtOnVehicle(int interplt, const PointInfo& pt) const {
    const LineInfoF line = GetVehLine(interplt).line;
    if (line.length == 0) return false;
    const StationInfoF at = LineFPointToStation(line, PointToPointF(pt));
    const int overhang = mVehLength / 4, halfWidth = types.GetVehWidth(mVehicleType) / 2 + 1;
    return at.station >= -overhang && at.station <= line.length + overhang &&
           std::abs(at.offset) <= halfWidth;
}

// ---- information ----

TVehicle::LanePair TVehicle::LanesFromTo() const {
    if (mVehLaneOffset <= 0) return {mLaneId, mLaneId};
    return mLaneChangeTime10 < 0 ? LanePair{mLaneId + 1, mLaneId} : LanePair{mLaneId, mLaneId + 1};
}

static double DistanceToStopLine(const TVehicle& v) {
    const TLink& link = v.Link();
    if (v.mLaneId < 0) return link.mInputLinkLength - v.mVehLinkDistance;
    const TLink* beyond =
        link.mBuiltOutgoingRTIsland
            ? v.sim.gSimTerrain.Link(link.road.mRTIDestNodeId, link.road.mRTIDestApproachId)
            : nullptr;
    if (beyond && v.mRoute.mDirections[1] == link.app().FindRightestDirection())
        return link.DistanceToPathCurveEntry(v.mLaneId, true, v.mVehLinkDistance) +
               beyond->road.mRTICurveLength - std::abs(beyond->road.mRTINodePathExitToLaneEntry) +
               beyond->road.mRTIRTLaneStopFromLaneEntry;
    if (v.IsOnIsland()) return v.mIslandPath->mRTLaneStopFromLaneEntry - v.mVehLinkDistance;
    return link.DistanceToPathCurveEntry(v.mLaneId, false, v.mVehLinkDistance);
}

TVehStat TVehicle::GetVehStat() const {
    const LanePair lanes = LanesFromTo();
    return {.bApproved = {RouteStepIsApproved(0), RouteStepIsApproved(1), RouteStepIsApproved(2),
                          RouteStepIsApproved(3)},
            .dist = mNodeId != 0 ? double(Round(DistanceToStopLine(*this) / 10)) : 0,
            .driverType = mDriverType + 1,
            .vehType = mVehicleType,
            .payment = mPayment,
            .lane = lanes.from,
            .mDestLane = lanes.to,
            .node = mNodeId,
            .upNode = mNodeId != 0 ? Link().app().mAppSourceNodeId : 0,
            .mVehSpeed = mVehSpeed,
            .mVehAccel = mPrev.mNodeId != 0 ? (mVehSpeed - mPrev.mVehSpeed) / kTicksPerSlice : 0,
            .mVehFlags = mVehFlags,
            .turns_array = mRoute.mDirections};
}

} // namespace quillon
