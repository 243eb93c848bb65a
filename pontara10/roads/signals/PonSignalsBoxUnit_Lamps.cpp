// Which lamps of a head are lit, what they tell a movement, and how they are drawn.
#include "PonImageFileUnit.h"
#include "PonNetworkTerrain.h"
#include "PonSignalsBoxUnit.h"

namespace {

using Signals = SIM_TrafficSignalEnumSet;
constexpr Signals kProtGreen{PROT_GREEN_TRAFFIC_SIGNAL}, kProtYellow{PROT_YELLOW_TRAFFIC_SIGNAL};
constexpr Signals kPermGreen{PERM_GREEN_TRAFFIC_SIGNAL}, kPermYellow{PERM_YELLOW_TRAFFIC_SIGNAL};
constexpr Signals kReds{PROT_RED_TRAFFIC_SIGNAL, PERM_RED_TRAFFIC_SIGNAL};

// The lamps 1 red, 2 yellow, 3 green
int LampFor(Signals shown, Signals green, Signals yellow) {
    if (shown.HasAny(green)) return 3;
    return shown.HasAny(yellow) ? 2 : 1;
}
// In a head whose arrows are the lamps 4 and 5; 6 for a dark arrow
int ArrowFor(Signals shown) {
    if (shown.HasAny(kProtGreen)) return 5;
    return shown.HasAny(kProtYellow) ? 4 : 6;
}
// In a head with a flashing yellow arrow: the lamps 1 red, 2 flashing, 3 yellow, 4 green
int FlashingHeadLampFor(Signals shown) {
    if (shown.HasAny(kProtGreen)) return 4;
    if (shown.HasAny(kProtYellow)) return 3;
    return shown.HasAny(kPermGreen + kPermYellow) ? 2 : 1;
}

constexpr Colour kLit[] = {0x0000FF, 0x00FFFF, 0x00FF00, 0},
                 kUnlit[] = {0x000040, 0x004040, 0x004000, 0};
constexpr Colour kGreenArrow = 0x59B200, kAmberArrow = 0x0DACFE;

bool IsFlashing(SIM_SignalBulbType type) {
    return type == FYA_LEFT_BULB_TYPE || type == FYA_RIGHT_BULB_TYPE;
}
bool IsDisc(SIM_SignalBulbType type) {
    return type == BALL_BULB_TYPE || type == PERM_LEFT_BULB_TYPE || type == PERM_RIGHT_BULB_TYPE;
}

} // namespace

// ---- lighting ----

int SIM_SignalsBox::LightOnly(int bulb) {
    for (int i = 1; i <= 3; ++i) Light(i, i == bulb);
    return bulb;
}

bool SIM_SignalsBox::HasFlashingArrow(int approach, const SIM_SignalBoxDirections& directions,
                                      const TCTimePlan& plan) const {
    return mSignalsBoxType == PROT_PERM_LEFT_BOX_TYPE &&
           TCTimePlan::FlashingYellowArrowAllowed(directions[0]) &&
           plan.GetFlashingYellowArrow(approach, directions[0]);
}

int SIM_SignalsBox::LightBulbsByIndication(int approach, Signals prime, Signals second,
                                           const SIM_SignalBoxDirections& directions,
                                           const TCTimePlan& plan) {
    switch (mSignalsBoxType) {
    case PROTECTED_BOX_TYPE:
    case THRU_BOX_TYPE:
    case PROTECTED_LEFT_BOX_TYPE:
    case PROTECTED_RIGHT_BOX_TYPE: return LightOnly(LampFor(prime, kProtGreen, kProtYellow));
    case PERMITED_LEFT_BOX_TYPE:
    case PERMITED_RIGHT_BOX_TYPE: return LightOnly(LampFor(prime, kPermGreen, kPermYellow));
    case PROT_THRU_PROT_LEFT_BOX_TYPE:
    case PROT_THRU_PROT_RIGHT_BOX_TYPE: {
        LightOnly(LampFor(second, kProtGreen + kPermGreen, kProtYellow + kPermYellow));
        const int arrow = ArrowFor(prime);
        Light(4, arrow == 4);
        Light(5, arrow == 5);
        return arrow;
    }
    case PROT_THRU_PERM_LEFT_BOX_TYPE:
    case PROT_THRU_PERM_RIGHT_BOX_TYPE: {
        LightOnly(LampFor(prime, kProtGreen, kProtYellow));
        const bool turns = second.HasAny(kPermGreen + kPermYellow);
        Light(4, turns);
        return turns ? 4 : 6;
    }
    case FYA_LEFT_BOX_TYPE:
    case FYA_RIGHT_BOX_TYPE: {
        const int lamp = FlashingHeadLampFor(prime);
        for (int i = 1; i <= 4; ++i) Light(i, i == lamp);
        return lamp;
    }
    case PROT_PERM_LEFT_BOX_TYPE:
    case PROT_PERM_RIGHT_BOX_TYPE:
        return LightProtectedPermitted(prime, HasFlashingArrow(approach, directions, plan));
    default: return 0;
    }
}

int SIM_SignalsBox::LightProtectedPermitted(Signals shown, bool flashingArrow) {
    mOneArrow = OneArrow::None;
    const bool green = shown.HasAny(kProtGreen), yellow = !green && shown.HasAny(kProtYellow);
    int state = 0;
    for (int i = 4; i <= mBulbsNumber; ++i) Light(i, false);
    if (green || yellow) {
        state = LightOnly(1);
        Light(green ? 5 : 4, true);
        if (flashingArrow) {
            mOneArrow = green ? OneArrow::SolidGreen : OneArrow::SolidYellow;
            state = green ? 5 : 4;
        }
    }
    if (shown.HasAny(kPermGreen)) {
        LightOnly(3);
        if (shown != kPermGreen || !flashingArrow) return 3;
        mOneArrow = OneArrow::FlashYellow;
        return 6;
    }
    if (shown.HasAny(kPermYellow) || shown.Without(kReds).Empty()) {
        mOneArrow = OneArrow::None;
        return LightOnly(shown.HasAny(kPermYellow) ? 2 : 1);
    }
    return state;
}

// ---- what a movement sees ----

SIM_TrafficSignalEnum SIM_SignalsBox::GetTrafficSignal(DirectionEnum direction) const {
    if (direction == LN_NONE || mBulbsNumber == 0) return NA_TRAFFIC_SIGNAL;
    const SIM_SignalBoxDirections& serves = mBoxDirections;
    const auto is = [&](std::initializer_list<int> places) {
        return std::ranges::any_of(places, [&](int place) { return serves[place] == direction; });
    };
    const auto byLamps = [&](std::initializer_list<std::pair<int, SIM_TrafficSignalEnum>> lamps) {
        for (const auto& [lamp, signal] : lamps)
            if (Lit(lamp)) return signal;
        return NA_TRAFFIC_SIGNAL;
    };
    const auto full = [&] {
        return byLamps({{1, PROT_RED_TRAFFIC_SIGNAL},
                        {2, PROT_YELLOW_TRAFFIC_SIGNAL},
                        {3, PROT_GREEN_TRAFFIC_SIGNAL}});
    };
    const auto permitted = [&] {
        return byLamps({{2, PERM_YELLOW_TRAFFIC_SIGNAL}, {3, PERM_GREEN_TRAFFIC_SIGNAL}});
    };
    const auto arrows = [&] {
        return byLamps({{4, PROT_YELLOW_TRAFFIC_SIGNAL}, {5, PROT_GREEN_TRAFFIC_SIGNAL}});
    };
    const auto leftOnThrough = [&](SIM_TrafficSignalEnum otherwise) {
        const SIM_TrafficSignalEnum signal =
            mPermitLeftTurnOnThru ? permitted() : NA_TRAFFIC_SIGNAL;
        return signal == NA_TRAFFIC_SIGNAL ? otherwise : signal;
    };
    // The rightmost turn may go on red after a stop.
    const auto turnsOnRed = [&](int place) {
        return !mNoRightTurnOnRed &&
               (serves[5] == direction || (serves[place] == direction && serves[5] == LN_NONE));
    };
    const auto rightOnRed = [&](SIM_TrafficSignalEnum forbidden) {
        if (mNoRightTurnOnRed) return forbidden;
        return turnsOnRed(0) ? STOP_TRAFFIC_SIGNAL : PERM_RED_TRAFFIC_SIGNAL;
    };
    const auto rightPastHead = [&](int yellow, int green) {
        if (!is({2, 5})) return NA_TRAFFIC_SIGNAL;
        return byLamps({{1, turnsOnRed(2) ? STOP_TRAFFIC_SIGNAL : PERM_RED_TRAFFIC_SIGNAL},
                        {yellow, PERM_YELLOW_TRAFFIC_SIGNAL},
                        {green, PERM_GREEN_TRAFFIC_SIGNAL}});
    };
    const auto fourthLamp = [&] {
        return Lit(4) ? PERM_GREEN_TRAFFIC_SIGNAL : PERM_RED_TRAFFIC_SIGNAL;
    };

    switch (mSignalsBoxType) {
    case PROTECTED_BOX_TYPE:
        if (is({0})) return full();
        return is({1, 3, 4}) ? leftOnThrough(PERM_RED_TRAFFIC_SIGNAL) : rightPastHead(2, 3);
    case THRU_BOX_TYPE: return is({0}) ? full() : rightPastHead(2, 3);
    case PROTECTED_LEFT_BOX_TYPE: return is({0, 3, 4}) ? full() : rightPastHead(2, 3);
    case PROTECTED_RIGHT_BOX_TYPE:
        if (!is({0, 5})) return NA_TRAFFIC_SIGNAL;
        return Lit(1) ? rightOnRed(PROT_RED_TRAFFIC_SIGNAL) : full();
    case PERMITED_LEFT_BOX_TYPE:
    case PERMITED_RIGHT_BOX_TYPE:
        if (is({0, 3, 4, 5})) {
            if (!Lit(1)) return permitted();
            return mSignalsBoxType == PERMITED_LEFT_BOX_TYPE ? PERM_RED_TRAFFIC_SIGNAL
                                                             : rightOnRed(PERM_RED_TRAFFIC_SIGNAL);
        }
        return is({1}) ? full() : rightPastHead(2, 3);
    case PROT_THRU_PROT_LEFT_BOX_TYPE:
        if (is({0, 3, 4}))
            return Lit(4) || Lit(5) ? arrows() : leftOnThrough(PERM_RED_TRAFFIC_SIGNAL);
        return is({1}) ? full() : rightPastHead(2, 3);
    case PROT_THRU_PROT_RIGHT_BOX_TYPE:
    case PROT_PERM_RIGHT_BOX_TYPE: {
        const bool withThrough = mSignalsBoxType == PROT_THRU_PROT_RIGHT_BOX_TYPE;
        if (is({0, 5})) {
            if (Lit(4) || Lit(5)) return arrows();
            if (!Lit(1)) return permitted();
            return rightOnRed(withThrough ? PERM_RED_TRAFFIC_SIGNAL : PROT_RED_TRAFFIC_SIGNAL);
        }
        if (!withThrough) return NA_TRAFFIC_SIGNAL;
        if (is({1})) return full();
        if (is({2, 3, 4}))
            return Lit(1) ? PROT_RED_TRAFFIC_SIGNAL : leftOnThrough(NA_TRAFFIC_SIGNAL);
        return NA_TRAFFIC_SIGNAL;
    }
    case PROT_PERM_LEFT_BOX_TYPE:
        if (!is({0, 3, 4})) return rightPastHead(2, 3);
        if (Lit(4) || Lit(5)) return arrows();
        return Lit(1) ? PROT_RED_TRAFFIC_SIGNAL : permitted();
    case PROT_THRU_PERM_LEFT_BOX_TYPE:
        if (is({0})) return full();
        return is({1, 3, 4}) ? fourthLamp() : rightPastHead(2, 3);
    case PROT_THRU_PERM_RIGHT_BOX_TYPE:
        if (is({0})) return full();
        return is({1, 5}) ? fourthLamp() : NA_TRAFFIC_SIGNAL;
    case FYA_LEFT_BOX_TYPE:
    case FYA_RIGHT_BOX_TYPE:
        if (mSignalsBoxType == FYA_LEFT_BOX_TYPE ? is({0, 3, 4}) : is({0, 5}))
            return byLamps(
                {{1, mSignalsBoxType == FYA_LEFT_BOX_TYPE ? PROT_RED_TRAFFIC_SIGNAL
                                                          : rightOnRed(PROT_RED_TRAFFIC_SIGNAL)},
                 {3, PROT_YELLOW_TRAFFIC_SIGNAL},
                 {4, PROT_GREEN_TRAFFIC_SIGNAL},
                 {2, PERM_GREEN_TRAFFIC_SIGNAL}});
        return mSignalsBoxType == FYA_LEFT_BOX_TYPE ? rightPastHead(3, 4) : NA_TRAFFIC_SIGNAL;
    default: return NA_TRAFFIC_SIGNAL;
    }
}

// ---- drawing ----

void SIM_SignalsBox::DrawSignalBox(SIM_Scene& scene) const {
    if (!mToDrawBox) return;
    const SceneRef layer = mTerrain.mLayers[miSignalHeads];
    if (!scene.AsSceneFile()) {
        scene.AddPolygon(layer, LayerColour, mSignalBoxBottom, 4);
        return;
    }
    const auto &top = mSignalBoxTop3D, &bottom = mSignalBoxBottom3D;
    const std::array<PointInfo, 4> faces[] = {top,
                                              bottom,
                                              {top[0], bottom[3], bottom[2], top[1]},
                                              {top[3], bottom[0], bottom[3], top[0]},
                                              {top[2], bottom[1], bottom[0], top[3]},
                                              {top[1], bottom[2], bottom[1], top[2]}};
    for (const auto& face : faces) scene.AddPolygon(layer, LayerColour, face, 4);
}

void SIM_SignalsBox::DrawSignalBoxBulbs(SIM_Scene& scene) const {
    if (!mToDrawBox) return;
    if (SIM_SceneFile* file = scene.AsSceneFile()) return DrawBulbsInSpace(*file);
    if (mOneArrow != OneArrow::None) {
        if (mOneArrow == OneArrow::FlashYellow && !mTerrain.IsFlashTime()) return;
        const PointInfo step = FromBoxTo(mLeftArrow);
        ArrowPoints inBox = mLeftArrow;
        for (PointInfo& point : inBox) point = {point.x - step.x, point.y - step.y, point.z};
        return DrawArrow(scene, inBox,
                         mOneArrow == OneArrow::SolidGreen ? kGreenArrow : kAmberArrow);
    }
    for (int i = 1; i <= mBulbsNumber; ++i)
        if (mBulbs[i].mIsLighted && IsDrawn(mBulbs[i])) DrawBulbFromAbove(scene, mBulbs[i]);
}

void SIM_SignalsBox::DrawBulbsInSpace(SIM_SceneFile& scene) const {
    const SceneRef layer(miSignalHeads);
    for (int i = 1; i <= mBulbsNumber; ++i) {
        const SIM_SignalBulb& bulb = mBulbs[i];
        if (!IsDrawn(bulb)) continue;
        const bool lit = bulb.mIsLighted && (!IsFlashing(bulb.mBulbType) || mTerrain.IsFlashTime());
        const Colour colour = (lit ? kLit : kUnlit)[bulb.mBulbColor];
        if (IsDisc(bulb.mBulbType))
            scene.AddCircle3D(layer, bulb.mBulbPoints[0], bulb.mBulbPoints[1], mBulbRadius3D, 0,
                              colour);
        else
            scene.AddPolygon(layer, colour, bulb.mBulbPoints,
                             static_cast<int>(bulb.mBulbPoints.size()));
    }
}

void SIM_SignalsBox::DrawBulbFromAbove(SIM_Scene& scene, const SIM_SignalBulb& bulb) const {
    const Colour colour = kLit[bulb.mBulbColor];
    const SceneRef layer = mTerrain.mLayers[miSignalHeads];
    if (IsDisc(bulb.mBulbType)) {
        const PointInfo& centre =
            bulb.mBulbType == BALL_BULB_TYPE ? mSignalBoxLineInfo.p1 : mPermBulbCenter;
        scene.AddCircle(layer, centre, mBulbRadius, 0, colour);
        return;
    }
    if (IsFlashing(bulb.mBulbType) && !mTerrain.IsFlashTime()) return;
    const bool left = bulb.mBulbType == LEFT_BULB_TYPE || bulb.mBulbType == FYA_LEFT_BULB_TYPE;
    const ArrowPoints& turn = left ? mLeftArrow : mRightArrow;
    const ArrowPoints& arrow = bulb.mBulbType == THRU_BULB_TYPE ? mThruArrow : turn;
    if (mSignalsBoxType == PROT_PERM_LEFT_BOX_TYPE || mSignalsBoxType == PROT_PERM_RIGHT_BOX_TYPE) {
        // The arrow stands in a box of its own behind the first.
        const PointInfo step = FromBoxTo(arrow);
        std::array<PointInfo, 4> box = mSignalBoxBottom;
        for (PointInfo& corner : box) corner = {corner.x + step.x, corner.y + step.y, corner.z};
        scene.AddPolygon(layer, LayerColour, box, 4);
    }
    DrawArrow(scene, arrow, colour);
}

void SIM_SignalsBox::DrawArrow(SIM_Scene& scene, const ArrowPoints& p, Colour colour) const {
    const SceneRef layer = mTerrain.mLayers[miSignalHeads];
    scene.AddPolygon(layer, colour, std::array{p[0], p[1], p[2], p[3]}, 4);
    scene.AddPolygon(layer, colour, std::array{p[0], p[3], p[4], p[5], p[6]}, 5);
    scene.AddPolygon(layer, colour, std::array{p[0], p[6], p[7], p[8]}, 4);
}

PointInfo SIM_SignalsBox::FromBoxTo(const ArrowPoints& arrow) const {
    const PointInfo &tip = arrow[0], &tail = arrow[4], &otherTail = arrow[5];
    const PointInfo &a = mSignalBoxBottom[0], &c = mSignalBoxBottom[2];
    return {tip.x / 2 + (tail.x / 4 + otherTail.x / 4) - (a.x / 2 + c.x / 2),
            tip.y / 2 + (tail.y / 4 + otherTail.y / 4) - (a.y / 2 + c.y / 2), 0};
}
