// What kind of head a lane needs, its lamps, the movements that it serves, and where it hangs.
#include "PonSignalsBoxUnit.h"
#include "PonNetworkTerrain.h"

namespace {

struct Lamp {
    SIM_SignalBulbType type;
    SIM_SignalBulbColorEnum colour;
};

constexpr Lamp kBallRed{BALL_BULB_TYPE, BULB_RED}, kBallYellow{BALL_BULB_TYPE, BULB_YELLOW},
    kBallGreen{BALL_BULB_TYPE, BULB_GREEN};

struct HeadKind {
    const char* name;
    std::array<Lamp, 6> lamps; // from top to bottom
    int count;
};

constexpr HeadKind kHeads[] = {
    {"Empty", {}, 0},
    {"Protect", {kBallRed, kBallYellow, kBallGreen}, 3},
    {"Through", {kBallRed, kBallYellow, kBallGreen}, 3},
    {"Perm L",
     {{{PERM_LEFT_BULB_TYPE, BULB_RED},
       {PERM_LEFT_BULB_TYPE, BULB_YELLOW},
       {PERM_LEFT_BULB_TYPE, BULB_GREEN}}},
     3},
    {"Prot L", {{kBallRed, {LEFT_BULB_TYPE, BULB_YELLOW}, {LEFT_BULB_TYPE, BULB_GREEN}}}, 3},
    {"Pr L T",
     {{kBallRed,
       kBallYellow,
       kBallGreen,
       {LEFT_BULB_TYPE, BULB_YELLOW},
       {LEFT_BULB_TYPE, BULB_GREEN}}},
     5},
    {"T Pm L", {{kBallRed, kBallYellow, kBallGreen, {PERM_LEFT_BULB_TYPE, BULB_GREEN}}}, 4},
    {"Pr Pm L",
     {{{PERM_LEFT_BULB_TYPE, BULB_RED},
       {PERM_LEFT_BULB_TYPE, BULB_YELLOW},
       {PERM_LEFT_BULB_TYPE, BULB_GREEN},
       {LEFT_BULB_TYPE, BULB_YELLOW},
       {LEFT_BULB_TYPE, BULB_GREEN},
       {FYA_LEFT_BULB_TYPE, BULB_GREEN}}},
     6},
    {"FYA L",
     {{kBallRed,
       {FYA_LEFT_BULB_TYPE, BULB_YELLOW},
       {LEFT_BULB_TYPE, BULB_YELLOW},
       {LEFT_BULB_TYPE, BULB_GREEN}}},
     4},
    {"Perm R",
     {{{PERM_RIGHT_BULB_TYPE, BULB_RED},
       {PERM_RIGHT_BULB_TYPE, BULB_YELLOW},
       {PERM_RIGHT_BULB_TYPE, BULB_GREEN}}},
     3},
    {"Prot R", {{kBallRed, {RIGHT_BULB_TYPE, BULB_YELLOW}, {RIGHT_BULB_TYPE, BULB_GREEN}}}, 3},
    {"Pr R T",
     {{kBallRed,
       kBallYellow,
       kBallGreen,
       {RIGHT_BULB_TYPE, BULB_YELLOW},
       {RIGHT_BULB_TYPE, BULB_GREEN}}},
     5},
    {"T Pm R", {{kBallRed, kBallYellow, kBallGreen, {PERM_RIGHT_BULB_TYPE, BULB_GREEN}}}, 4},
    {"Pr Pm R",
     {{{PERM_RIGHT_BULB_TYPE, BULB_RED},
       {PERM_RIGHT_BULB_TYPE, BULB_YELLOW},
       {PERM_RIGHT_BULB_TYPE, BULB_GREEN},
       {RIGHT_BULB_TYPE, BULB_YELLOW},
       {RIGHT_BULB_TYPE, BULB_GREEN}}},
     5},
    {"FYA R",
     {{kBallRed,
       {FYA_RIGHT_BULB_TYPE, BULB_YELLOW},
       {RIGHT_BULB_TYPE, BULB_YELLOW},
       {RIGHT_BULB_TYPE, BULB_GREEN}}},
     4},
    {"Last", {}, 0},
};
static_assert(std::size(kHeads) == LAST_BOX_TYPE + 1);

SIM_SignalsBoxType HeadFor(const IndexedArray<bool, 0, kBulbTypes - 1>& needs) {
    const bool left = needs[LEFT_BULB_TYPE], right = needs[RIGHT_BULB_TYPE];
    if (needs[BALL_BULB_TYPE]) {
        if (left) return PROT_THRU_PROT_LEFT_BOX_TYPE;
        if (right) return PROT_THRU_PROT_RIGHT_BOX_TYPE;
        if (needs[PERM_LEFT_BULB_TYPE] || needs[FYA_LEFT_BULB_TYPE])
            return PROT_THRU_PERM_LEFT_BOX_TYPE;
        return needs[FYA_RIGHT_BULB_TYPE] ? PROT_THRU_PERM_RIGHT_BOX_TYPE : PROTECTED_BOX_TYPE;
    }
    if (needs[THRU_BULB_TYPE]) {
        if (left) return PROT_THRU_PROT_LEFT_BOX_TYPE;
        return right ? PROT_THRU_PROT_RIGHT_BOX_TYPE : THRU_BOX_TYPE;
    }
    if (left) {
        if (needs[FYA_LEFT_BULB_TYPE]) return FYA_LEFT_BOX_TYPE;
        return needs[PERM_LEFT_BULB_TYPE] ? PROT_PERM_LEFT_BOX_TYPE : PROTECTED_LEFT_BOX_TYPE;
    }
    if (right) {
        if (needs[FYA_RIGHT_BULB_TYPE]) return FYA_RIGHT_BOX_TYPE;
        return needs[PERM_RIGHT_BULB_TYPE] ? PROT_PERM_RIGHT_BOX_TYPE : PROTECTED_RIGHT_BOX_TYPE;
    }
    if (needs[PERM_LEFT_BULB_TYPE]) return PERMITED_LEFT_BOX_TYPE;
    return needs[PERM_RIGHT_BULB_TYPE] ? PERMITED_RIGHT_BOX_TYPE : EMPTY_BOX_TYPE;
}

// A permitted disc is a lamp of the through lane's head unless the turn has a signal of its own.
constexpr bool IsPermitted(SIM_SignalBulbType type) {
    return type == PERM_LEFT_BULB_TYPE || type == PERM_RIGHT_BULB_TYPE;
}

// Tip, one wing, shaft, the other wing: tenths of the arrow's size, forward is negative.
constexpr std::array<std::pair<double, double>, 9> kArrow{
    {{-5, 0}, {0, 5}, {1.4, 3.6}, {-1.2, 1}, {5, 1}, {5, -1}, {-1.2, -1}, {1.4, -3.6}, {0, -5}}};

int Part(int size, double tenths) {
    return Round(size * tenths / 10);
}

} // namespace

const char* SignalsBoxTypeName(SIM_SignalsBoxType type) {
    return type <= LAST_BOX_TYPE ? kHeads[type].name : "";
}

void SIM_SignalsBox::SetSignalBoxByBulbs(const LaneBulbs& lane) {
    mSignalsBoxType = HeadFor(lane.enabled);
    const HeadKind& head = kHeads[mSignalsBoxType];
    mBulbsNumber = head.count;
    for (int i = 0; i < head.count; ++i)
        mBulbs[i + 1] = {head.lamps[static_cast<std::size_t>(i)].type,
                         head.lamps[static_cast<std::size_t>(i)].colour};
    mToDrawBox = mBulbsNumber > 0;
    mNoRightTurnOnRed = lane.noRightTurnOnRed;
    SetDirections(lane);
}

void SIM_SignalsBox::SetDirections(const LaneBulbs& lane) {
    SIM_SignalBoxDirections& serves = mBoxDirections;
    serves.fill(LN_NONE);
    mPermitLeftTurnOnThru = true;
    mToDrawPermitBulbs = false;
    const auto of = [&](SIM_SignalBulbType bulb) { return lane.directions[bulb]; };
    const auto needs = [&](SIM_SignalBulbType bulb) { return lane.enabled[bulb]; };
    const DirectionEnum through =
        of(BALL_BULB_TYPE) == LN_NONE ? of(THRU_BULB_TYPE) : of(BALL_BULB_TYPE);
    const auto withLefts = [&](int place, DirectionEnum direction) {
        serves[place] = direction;
        if (direction == LN_LEFT_TURN || direction == LN_LEFT_TURN_2) serves[3] = LN_U_TURN;
        if (direction == LN_LEFT_TURN) serves[4] = LN_LEFT_TURN_2;
    };
    const auto withRight = [&](int place, DirectionEnum direction) {
        serves[place] = direction;
        if (direction == LN_RIGHT_TURN) serves[5] = LN_RIGHT_TURN_2;
    };
    const auto ownSignal = [&](SIM_SignalBulbType bulb) {
        return lane.turnTypes[bulb] != PERM_TURN_TYPE;
    };

    switch (mSignalsBoxType) {
    case PROTECTED_BOX_TYPE:
        serves[0] = through;
        if (needs(PERM_LEFT_BULB_TYPE))
            withLefts(1, of(PERM_LEFT_BULB_TYPE));
        else
            mPermitLeftTurnOnThru = false;
        break;
    case THRU_BOX_TYPE: serves[0] = of(THRU_BULB_TYPE); break;
    case PERMITED_LEFT_BOX_TYPE:
        withLefts(0, of(PERM_LEFT_BULB_TYPE));
        mToDrawPermitBulbs = ownSignal(PERM_LEFT_BULB_TYPE);
        break;
    case PROTECTED_LEFT_BOX_TYPE:
    case FYA_LEFT_BOX_TYPE: withLefts(0, of(LEFT_BULB_TYPE)); break;
    case PROT_THRU_PROT_LEFT_BOX_TYPE:
        withLefts(0, of(LEFT_BULB_TYPE));
        serves[1] = through;
        mPermitLeftTurnOnThru = needs(PERM_LEFT_BULB_TYPE);
        break;
    case PROT_THRU_PERM_LEFT_BOX_TYPE:
        serves[0] = of(BALL_BULB_TYPE);
        mToDrawPermitBulbs = needs(PERM_LEFT_BULB_TYPE) && ownSignal(PERM_LEFT_BULB_TYPE);
        withLefts(1, of(needs(PERM_LEFT_BULB_TYPE) ? PERM_LEFT_BULB_TYPE : FYA_LEFT_BULB_TYPE));
        break;
    case PROT_PERM_LEFT_BOX_TYPE:
        withLefts(0, of(LEFT_BULB_TYPE));
        mToDrawPermitBulbs = true;
        break;
    case PERMITED_RIGHT_BOX_TYPE:
        withRight(0, of(PERM_RIGHT_BULB_TYPE));
        serves[1] = through;
        mToDrawPermitBulbs = ownSignal(PERM_RIGHT_BULB_TYPE);
        return;
    case PROTECTED_RIGHT_BOX_TYPE:
    case FYA_RIGHT_BOX_TYPE: withRight(0, of(RIGHT_BULB_TYPE)); return;
    case PROT_THRU_PROT_RIGHT_BOX_TYPE:
        withRight(0, of(RIGHT_BULB_TYPE));
        serves[1] = through;
        if (needs(PERM_LEFT_BULB_TYPE)) withLefts(2, of(PERM_LEFT_BULB_TYPE));
        return;
    case PROT_THRU_PERM_RIGHT_BOX_TYPE:
        serves[0] = of(BALL_BULB_TYPE);
        mToDrawPermitBulbs = needs(PERM_RIGHT_BULB_TYPE) && ownSignal(PERM_RIGHT_BULB_TYPE);
        withRight(1, of(needs(PERM_RIGHT_BULB_TYPE) ? PERM_RIGHT_BULB_TYPE : FYA_RIGHT_BULB_TYPE));
        return;
    case PROT_PERM_RIGHT_BOX_TYPE:
        withRight(0, of(RIGHT_BULB_TYPE));
        mToDrawPermitBulbs = true;
        return;
    default: return;
    }
    // a right turn from the same lane
    if (needs(PERM_RIGHT_BULB_TYPE)) withRight(2, of(PERM_RIGHT_BULB_TYPE));
}

// ---- where it hangs ----

bool SIM_SignalsBox::IsDrawn(const SIM_SignalBulb& bulb) const {
    return mToDrawPermitBulbs || !IsPermitted(bulb.mBulbType);
}

void SIM_SignalsBox::InitSignalBoxPoints(const LineInfo& arm, const LineInfo& lane) {
    if (mBulbsNumber == 0) return;
    int drawn = 0;
    for (int i = 1; i <= mBulbsNumber; ++i) drawn += IsDrawn(mBulbs[i]);
    if (drawn == 0) {
        mToDrawBox = false;
        return;
    }
    PlaceInSpace(arm, lane, drawn);
    PlaceFromAbove(arm, lane, drawn);
}

//      traffic ->      3 ---- 0
//      ------ axis ----|--x   | arm
//                      2 ---- 1          the top's corners are numbered the other way round
SIM_SignalsBox::Body SIM_SignalsBox::PlaceBody(const LineInfo& arm, LineInfo lane, int size,
                                               int bulbs) const {
    lane.z1 = lane.z2 = arm.z1;
    CalcLineInfo(lane);
    const int station = PointToStation(lane, arm.p2).station;
    const int middle = station - Round((size + mTerrain.settings.sizes[miSignalPoles]) / 2.0);
    Body body;
    PointInfo from = StationToPoint(lane, {middle, 1}),
              to = StationToPoint(lane, {middle - 2 * size, 1});
    from.z += 250 * mTerrain.adjust;
    to.z += 250 * mTerrain.adjust;
    body.axis = LineBetween(from, to);
    const int left = -(size / 2), right = left + size;
    const StationInfo corners[] = {
        {station, left}, {station - size, left}, {station - size, right}, {station, right}};
    for (std::size_t i = 0; i < 4; ++i) {
        PointInfo& corner = body.bottom[i] = StationToPoint(lane, corners[i]);
        body.top[3 - i] = {corner.x, corner.y, corner.z + size / 2};
        corner.z -= size * bulbs - size / 2;
    }
    return body;
}

void SIM_SignalsBox::PlaceInSpace(const LineInfo& arm, const LineInfo& lane, int bulbs) {
    const int size = mTerrain.settings.sizes[miSignalHeads];
    const Body body = PlaceBody(arm, lane, size, bulbs);
    mSignalBoxBottom3D = body.bottom;
    mSignalBoxTop3D = body.top;

    const int step = (body.top[0].z - body.bottom[0].z) / bulbs;
    const int length = Round(0.85 * size), front = size / 2;
    mBulbRadius3D = length / 2;
    int height = body.top[0].z - step / 2;
    const auto at = [&](int station, int offset, int z) {
        PointInfo point = StationToPoint(body.axis, {station, offset});
        point.z = z;
        return point;
    };
    for (int i = 1; i <= mBulbsNumber; ++i) {
        SIM_SignalBulb& bulb = mBulbs[i];
        if (!IsDrawn(bulb)) continue;
        for (std::size_t j = 0; j < kArrow.size(); ++j) {
            const int ahead = Part(length, kArrow[j].first), aside = Part(length, kArrow[j].second);
            switch (bulb.mBulbType) {
            case THRU_BULB_TYPE: bulb.mBulbPoints[j] = at(front + 2, -aside, height - ahead); break;
            case RIGHT_BULB_TYPE:
            case FYA_RIGHT_BULB_TYPE:
                bulb.mBulbPoints[j] = at(front + 2, ahead, height - aside);
                break;
            case LEFT_BULB_TYPE:
            case FYA_LEFT_BULB_TYPE:
                bulb.mBulbPoints[j] = at(front + 2, -ahead, height + aside);
                break;
            default: bulb.mBulbPoints[j] = at(j == 0 ? front + 1 : 3 * size, 0, height);
            }
        }
        height -= step;
    }
}

void SIM_SignalsBox::PlaceFromAbove(const LineInfo& arm, const LineInfo& lane, int bulbs) {
    const int size = 4 * mTerrain.settings.sizes[miSignalHeads]; // large enough to be seen
    const Body body = PlaceBody(arm, lane, size, bulbs);
    mSignalBoxBottom = body.bottom;
    mSignalBoxLineInfo = body.axis;
    const int length = Round(0.85 * size);
    mBulbRadius = length / 2;

    // Two lamps may show at once: a turn's arrow then stands behind the ball.
    const SIM_SignalsBoxType type = mSignalsBoxType;
    const auto isOneOf = [type](std::initializer_list<SIM_SignalsBoxType> types) {
        return std::ranges::count(types, type) > 0;
    };
    const bool permittedInBox = isOneOf({PROT_PERM_LEFT_BOX_TYPE, PROT_PERM_RIGHT_BOX_TYPE,
                                         PERMITED_LEFT_BOX_TYPE, PERMITED_RIGHT_BOX_TYPE});
    const int left = isOneOf({PROT_THRU_PROT_LEFT_BOX_TYPE, PROT_THRU_PERM_LEFT_BOX_TYPE,
                              PROT_PERM_LEFT_BOX_TYPE})
                         ? size
                         : 0;
    const int right = isOneOf({PROT_THRU_PROT_RIGHT_BOX_TYPE, PROT_THRU_PERM_RIGHT_BOX_TYPE,
                               PROT_PERM_RIGHT_BOX_TYPE})
                          ? size
                          : 0;
    mPermBulbCenter = StationToPoint(body.axis, {permittedInBox ? 0 : size, 0});
    for (std::size_t j = 0; j < kArrow.size(); ++j) {
        const int ahead = Part(length, kArrow[j].first), aside = Part(length, kArrow[j].second);
        mLeftArrow[j] = StationToPoint(body.axis, {left - aside, -ahead});
        mThruArrow[j] = StationToPoint(body.axis, {ahead, -aside});
        mRightArrow[j] = StationToPoint(body.axis, {right + aside, ahead});
    }
}
