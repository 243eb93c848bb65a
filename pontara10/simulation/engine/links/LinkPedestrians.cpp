#include "LinkPedestrians.h"
#include "PonNodestUnit.h"
#include "SimHistoryUnit.h"
#include "SimNetManagerUnit.h"
#include "SimVehTypesUnit.h"

namespace quillon {

namespace {

constexpr int kTypes[] = {SIM_FIRST_PED, SIM_LAST_PED, SIM_READY_PED};
constexpr int kDirections[] = {SIM_LEFT_TO_RIGHT, SIM_RIGHT_TO_LEFT};
constexpr int kLaneMargin = 10;       // a lane is held a second before and after
constexpr int kPedestrianColour = 12; // among the vehicles' colours

} // namespace

LinkPedestrians::LinkPedestrians(SimContext& sim, const ::TLink& link) : mSim(sim), mLink(link) {
    ForgetIds();
}

// ---- walking ----

double LinkPedestrians::PED_WALK_SPEED() const {
    const TCNetwork& net = mLink.Terrain().GetNet();
    const double typed = net.mPedSpeed, slowest = net.mIsMetric ? 0.1 : 0.3;
    return (typed > slowest ? std::min(typed, 100.0) : slowest) * (net.mIsMetric ? 100 : 10);
}

void LinkPedestrians::SetPedestrianTimes() {
    const int length = mLink.mPedestrianPathLength, allowance = mSim.motion.PED_CURB_ALLOWANCE;
    mPedestrianWalkDuration = std::max(Round(length / PED_WALK_SPEED() * 10), 1);
    const int span = mLink.mCurbToCurb + allowance / 2;
    const auto ticksTo = [&](int fromCurb) {
        return Round(MulDiv(fromCurb, length, span) * 10.0 / PED_WALK_SPEED());
    };

    // From a curb inwards. The other direction has no bays at this end.
    const auto cross = [&](const ::TLink& link, int curbLane, PedTime& enter, PedTime& exit) {
        int fromCurb = allowance / 4;
        for (int lane = link.mLinkLanesNumberAtExit - 1; lane >= 0; --lane) {
            if (&link != &mLink && link.mLanes[lane]->mLaneStorageLength != 0) continue;
            enter[lane] = lane == curbLane ? 0 : ticksTo(fromCurb) - kLaneMargin;
            fromCurb += link.mLanes[lane]->mWidth;
            exit[lane] = ticksTo(fromCurb) + kLaneMargin;
        }
    };
    cross(mLink, mLink.mLinkLanesNumberAtExit - 1, mPedEnterLaneTime, mPedExitLaneTime);
    if (const ::TLink* reverse = mLink.GetReverseLink())
        cross(*reverse, reverse->mLinkLanesNumberAtExit - reverse->mRightStorageLanesNum - 1,
              mPedEnterReverceLaneTime, mPedExitReverceLaneTime);
}

void LinkPedestrians::Step() {
    auto& [first, last, ready] = mPedestrianRemainLife.items;
    for (const int direction : kDirections) {
        const bool mayWalk = ready[direction] > 0 &&
                             mLink.mOwnerTObject->LinkPedestrianWalkSignal(mLink.mLinkApproachId);
        mPedestrianIsWaiting[direction] =
            mayWalk && !mPedestrianIsReady[direction] && !mPedestrianYields[direction];
        if (mayWalk && mPedestrianIsReady[direction]) {
            if (first[direction] == 0)
                first[direction] = ready[direction];
            else if (last[direction] == 0) // else he joins those two
                last[direction] = ready[direction];
            ready[direction] = 0;
        }
        if (first[direction] > 0) --first[direction];
        if (last[direction] > 0) --last[direction];
    }
    if (mLink.mLinkPedestrianNumber <= 0) return;
    int32_t& comes = ready[mSim.gSimTerrain.NetworkTime() & 1]; // the directions take turns
    if (comes == 0 && mSim.random.random36000() < mLink.mLinkPedestrianNumber)
        comes = mPedestrianWalkDuration;
}

bool LinkPedestrians::newPedApproved() const {
    return std::ranges::max(mPedestrianRemainLife[SIM_FIRST_PED]) >= mPedestrianWalkDuration;
}

bool LinkPedestrians::ConflictingWithPedestrian(int tVehMin, int tVehMax, int lane, bool bReceive,
                                                bool bCheckNew) const {
    for (int type = SIM_FIRST_PED; type <= (bCheckNew ? SIM_READY_PED : SIM_LAST_PED); ++type)
        for (const int direction : kDirections) {
            const ClearTimes times =
                GetPedEnterExitLaneTime(direction, type, lane, bReceive, false);
            if (times != ClearTimes{} && tVehMin < times.exit && times.entry < tVehMax) return true;
        }
    return false;
}

void LinkPedestrians::SetPedestrianReadiness() {
    mPedestrianYields = {};
    for (const int direction : kDirections)
        mPedestrianIsReady[direction] = mPedestrianRemainLife[SIM_READY_PED][direction] > 0;
}

LinkPedestrians::ClearTimes LinkPedestrians::GetPedEnterExitLaneTime(int direction, int type,
                                                                     int lane, bool reverseLink,
                                                                     bool checkStart) const {
    const int remains = mPedestrianRemainLife[type][direction];
    if (remains == 0) return {};
    const int enter = (reverseLink ? mPedEnterReverceLaneTime : mPedEnterLaneTime)[lane];
    const int exit = (reverseLink ? mPedExitReverceLaneTime : mPedExitLaneTime)[lane];
    // The tables count from the curb of their own lanes, which is where the right-to-left walk
    // begins on the link's side.
    const bool fromOwnCurb = reverseLink == (direction == SIM_LEFT_TO_RIGHT);
    ClearTimes times{remains - exit, remains - enter};
    if (fromOwnCurb)
        times = {remains - (mPedestrianWalkDuration - enter),
                 remains + exit - mPedestrianWalkDuration};
    if (type != SIM_READY_PED || checkStart) return times;
    if (!mPedestrianIsWaiting[direction]) return {};
    times.exit += 100; // may start a little later
    return times;
}

// ---- figures ----

double LinkPedestrians::PathStation(double twentieths) const {
    const double length = mLink.mPedestrianPathLength;
    return std::clamp(length * twentieths / (20.0 * mPedestrianWalkDuration), 0.0, length);
}

// Stations are what remains of the way; each direction keeps to its own side.
PedestrianFigure LinkPedestrians::Figure(int direction, double from, double to, bool stands) const {
    const LineInfo path = LineBetween(mLink.mPedestrianPnts[0], mLink.mPedestrianPnts[1]);
    const bool metric = mLink.Terrain().NetIsMetric();
    const int side =
        mLink.Terrain().Sizes().PedestrianFigureOffset * (direction == SIM_RIGHT_TO_LEFT ? -1 : 1);
    if (direction == SIM_LEFT_TO_RIGHT) {
        from = mLink.mPedestrianPathLength - from;
        to = mLink.mPedestrianPathLength - to;
    }
    if (stands) to = from + 3 * side;
    PedestrianFigure figure{.frame = std::abs(Round(to) / (metric ? 30 : 10)) % 6,
                            .stands = stands};
    StationToPointF(path, {from, double(side)}, figure.from);
    StationToPointF(path, {to, double(side)}, figure.to);
    return figure;
}

PedestrianFigure LinkPedestrians::GetPedestrianFigure(int type, int direction,
                                                      int interpolation) const {
    const double at =
        PathStation(20.0 * mPedestrianRemainLife[type][direction] - interpolation + 100);
    return Figure(direction, at, at, true);
}

PedestrianFigure LinkPedestrians::GetPedestrianFigure3D(int type, int direction) const {
    const double remains = 20.0 * mPedestrianRemainLife[type][direction];
    const double before = PathStation(remains + 100), now = PathStation(remains);
    return Figure(direction, before, now, type == SIM_READY_PED || before == now);
}

std::vector<PedestrianFigure> LinkPedestrians::Figures(int interpolation) const {
    std::vector<PedestrianFigure> figures;
    for (const int type : kTypes)
        for (const int direction : kDirections)
            if (mPedestrianRemainLife[type][direction] > 0)
                figures.push_back(GetPedestrianFigure(type, direction, interpolation));
    return figures;
}

void LinkPedestrians::LinkPaintDynamic(SIM_Scene& scene, int interpolation, bool print) const {
    const MapSettings& settings = mSim.gSimTerrain.settings;
    if (settings.vehicleColourScheme == kHiddenVehicles) return;
    for (const PedestrianFigure& figure : Figures(interpolation))
        mSim.gVehicleTypes.pedShapes[figure.frame].DrawPed(
            scene, figure, mSim.motion.PED_SIDE_OFFSET,
            settings.vehicleColours[print][kPedestrianColour]);
}

// ---- history ----

void LinkPedestrians::WriteLinkHistoryRecord(TTrafHistoryManager& history, bool for3d) {
    if (for3d) return Write3DRecords(history);
    SIM_PedestrianRecord record{.node = Narrow<int16_t>(mLink.mLinkNodeId),
                                .link = Narrow<uint8_t>(mLink.mLinkApproachId)};
    bool anybody = false;
    for (const int type : kTypes)
        for (const int direction : kDirections) {
            const int remains = mPedestrianRemainLife[type][direction];
            record.pedPosns[type][direction] = static_cast<uint16_t>(remains);
            anybody = anybody || remains != 0;
        }
    if (anybody) history.AddRecord(record);
}

void LinkPedestrians::ReadLinkHistoryRecord(const SIM_PedestrianRecord& record) {
    for (const int type : kTypes)
        for (const int direction : kDirections)
            mPedestrianRemainLife[type][direction] = record.pedPosns[type][direction];
}

// Who waits and then walks first keeps one id; who walks behind has another.
int LinkPedestrians::TakeId(int type, int direction, TTrafHistoryManager& history) {
    int32_t &shared = mLinkPedestrianIndex[0][direction],
            &last = mLinkPedestrianIndex[1][direction];
    int32_t& own = type == SIM_LAST_PED ? last : shared;
    if (own == -1 && (type == SIM_LAST_PED || last == -1)) own = ++history.mCurrentPedId;
    return own;
}

void LinkPedestrians::Write3DRecords(TTrafHistoryManager& history) {
    const int walkingSpeed = Round(PED_WALK_SPEED());
    for (const int type : kTypes)
        for (const int direction : kDirections) {
            const auto gone = [&](int who) { return mPedestrianRemainLife[who][direction] < 1; };
            if (gone(type)) {
                if (type == SIM_LAST_PED)
                    mLinkPedestrianIndex[1][direction] = -1;
                else if (gone(SIM_FIRST_PED) && gone(SIM_READY_PED))
                    mLinkPedestrianIndex[0][direction] = -1;
                continue;
            }
            const PedestrianFigure figure = GetPedestrianFigure3D(type, direction);
            history.AddRecord(TPedInfo{.id = TakeId(type, direction, history),
                                       .node = Narrow<int16_t>(mLink.mLinkNodeId),
                                       .speed = Narrow<int16_t>(figure.stands ? 0 : walkingSpeed),
                                       .frame = static_cast<int16_t>(figure.frame),
                                       .pts = {{figure.from.x, figure.from.y, figure.from.z},
                                               {figure.to.x, figure.to.y, figure.to.z}}});
        }
}

} // namespace quillon
