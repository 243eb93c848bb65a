#include "LinkPedestrians.h"
#include "PonNetworkTerrain.h"

namespace {

constexpr int kTypes[] = {SIM_FIRST_PED, SIM_LAST_PED, SIM_READY_PED};
constexpr int kDirections[] = {SIM_LEFT_TO_RIGHT, SIM_RIGHT_TO_LEFT};

} // namespace

void LinkPedestrians::SetPedestrianReadiness() {
    for (const int direction : kDirections) mPedestrianIsReady[direction] = mPedestrianRemainLife[SIM_READY_PED][direction] > 0;
}

LinkPedestrians::ClearTimes LinkPedestrians::GetPedEnterExitLaneTime(int direction, int type, int lane, bool reverseLink,
                                                                     bool checkStart) const {
    const int remains = mPedestrianRemainLife[type][direction];
    if (remains == 0) return {};
    const int enter = (reverseLink ? mPedEnterReverceLaneTime : mPedEnterLaneTime)[lane];
    const int exit = (reverseLink ? mPedExitReverceLaneTime : mPedExitLaneTime)[lane];
    // The tables count from the curb of their own lanes, which is where the right-to-left walk begins on the link's side.
    const bool fromOwnCurb = reverseLink == (direction == SIM_LEFT_TO_RIGHT);
    ClearTimes times{remains - exit, remains - enter};
    if (fromOwnCurb) times = {remains - (mPedestrianWalkDuration - enter), remains + exit - mPedestrianWalkDuration};
    if (type != SIM_READY_PED || checkStart) return times;
    if (!mPedestrianIsWaiting[direction]) return {};
    times.exit += 100; // may start a little later
    return times;
}

// ---- figures ----

double LinkPedestrians::PathStation(int twentieths) const {
    const double length = mLink.mPedestrianPathLength;
    return std::clamp(length * twentieths / (20.0 * mPedestrianWalkDuration), 0.0, length);
}

// Stations are what remains of the way; each direction keeps to its own side.
PedestrianFigure LinkPedestrians::Figure(int direction, double from, double to, bool stands) const {
    const LineInfo path = LineBetween(mLink.mPedestrianPnts[0], mLink.mPedestrianPnts[1]);
    const bool metric = mLink.Terrain().NetIsMetric();
    const int side = mLink.Terrain().Sizes().PedestrianFigureOffset * (direction == SIM_RIGHT_TO_LEFT ? -1 : 1);
    if (direction == SIM_LEFT_TO_RIGHT) {
        from = mLink.mPedestrianPathLength - from;
        to = mLink.mPedestrianPathLength - to;
    }
    if (stands) to = from + 3 * side;
    PedestrianFigure figure{.frame = std::abs(Round(to) / (metric ? 30 : 10)) % 6, .stands = stands};
    StationToPointF(path, {from, double(side)}, figure.from);
    StationToPointF(path, {to, double(side)}, figure.to);
    return figure;
}

PedestrianFigure LinkPedestrians::GetPedestrianFigure(int type, int direction, int interpolation) const {
    const double at = PathStation(20 * mPedestrianRemainLife[type][direction] - interpolation + 100);
    return Figure(direction, at, at, true);
}

PedestrianFigure LinkPedestrians::GetPedestrianFigure3D(int type, int direction) const {
    const int remains = 20 * mPedestrianRemainLife[type][direction];
    const double before = PathStation(remains + 100), now = PathStation(remains);
    return Figure(direction, before, now, type == SIM_READY_PED || before == now);
}

std::vector<PedestrianFigure> LinkPedestrians::LinkPaintDynamic(int interpolation) const {
    std::vector<PedestrianFigure> figures;
    for (const int type : kTypes)
        for (const int direction : kDirections)
            if (mPedestrianRemainLife[type][direction] > 0)
                figures.push_back(GetPedestrianFigure(type, direction, interpolation));
    return figures;
}

// ---- history ----

void LinkPedestrians::WriteLinkHistoryRecord(TTrafHistoryManager& history, bool for3d) {
    if (for3d) return Write3DRecords(history);
    SIM_PedestrianRecord record{.node = Narrow<int16_t>(mLink.mLinkNodeId), .link = Narrow<uint8_t>(mLink.mLinkApproachId)};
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
        for (const int direction : kDirections) mPedestrianRemainLife[type][direction] = record.pedPosns[type][direction];
}

// Who waits and then walks first keeps one id; who walks behind has another.
int LinkPedestrians::TakeId(int type, int direction, TTrafHistoryManager& history) {
    int32_t &shared = mLinkPedestrianIndex[0][direction], &last = mLinkPedestrianIndex[1][direction];
    int32_t& own = type == SIM_LAST_PED ? last : shared;
    if (own == -1 && (type == SIM_LAST_PED || last == -1)) own = ++history.mCurrentPedId;
    return own;
}

void LinkPedestrians::Write3DRecords(TTrafHistoryManager& history) {
    const TCNetwork& net = mLink.Terrain().GetNet();
    const int walkingSpeed = Round(net.mPedSpeed * (net.mIsMetric ? 100 : 10));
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
            history.AddRecord(
                TPedInfo{.id = TakeId(type, direction, history),
                         .node = Narrow<int16_t>(mLink.mLinkNodeId),
                         .speed = Narrow<int16_t>(figure.stands ? 0 : walkingSpeed),
                         .frame = static_cast<int16_t>(figure.frame),
                         .pts = {{figure.from.x, figure.from.y, figure.from.z}, {figure.to.x, figure.to.y, figure.to.z}}});
        }
}
