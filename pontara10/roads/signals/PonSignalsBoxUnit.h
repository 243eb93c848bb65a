#pragma once
#include "EnumSet.h"
#include "IntegerGeometry.h"
#include "PonDirections.h"
#include "PonDXFUnit.h"
#include "TurnTypes.h"

class SIM_NetworkTerrain;
class TCTimePlan;

// The lamps that a lane may need, by the movements that it serves. A ball and the permitted lamps
// are discs, the others arrows. FYA is the flashing yellow arrow.
enum SIM_SignalBulbType : uint8_t {
    BALL_BULB_TYPE,
    PERM_LEFT_BULB_TYPE,
    FYA_LEFT_BULB_TYPE,
    LEFT_BULB_TYPE,
    THRU_BULB_TYPE,
    PERM_RIGHT_BULB_TYPE,
    FYA_RIGHT_BULB_TYPE,
    RIGHT_BULB_TYPE,
};
constexpr int kBulbTypes = 8;

enum SIM_SignalBulbColorEnum : uint8_t { BULB_RED, BULB_YELLOW, BULB_GREEN, BULB_BLACK };

enum SIM_SignalsBoxType : uint8_t {
    EMPTY_BOX_TYPE,
    PROTECTED_BOX_TYPE,
    THRU_BOX_TYPE,
    PERMITED_LEFT_BOX_TYPE,
    PROTECTED_LEFT_BOX_TYPE,
    PROT_THRU_PROT_LEFT_BOX_TYPE,
    PROT_THRU_PERM_LEFT_BOX_TYPE,
    PROT_PERM_LEFT_BOX_TYPE,
    FYA_LEFT_BOX_TYPE,
    PERMITED_RIGHT_BOX_TYPE,
    PROTECTED_RIGHT_BOX_TYPE,
    PROT_THRU_PROT_RIGHT_BOX_TYPE,
    PROT_THRU_PERM_RIGHT_BOX_TYPE,
    PROT_PERM_RIGHT_BOX_TYPE,
    FYA_RIGHT_BOX_TYPE,
    LAST_BOX_TYPE,
};
const char* SignalsBoxTypeName(SIM_SignalsBoxType type);

// What a signal shows to one movement.
enum SIM_TrafficSignalEnum : uint8_t {
    NA_TRAFFIC_SIGNAL,
    PROT_GREEN_TRAFFIC_SIGNAL,
    PROT_YELLOW_TRAFFIC_SIGNAL,
    PROT_RED_TRAFFIC_SIGNAL,
    PERM_GREEN_TRAFFIC_SIGNAL,
    PERM_YELLOW_TRAFFIC_SIGNAL,
    PERM_RED_TRAFFIC_SIGNAL,
    STOP_TRAFFIC_SIGNAL, // red, and a turn is allowed after a stop
};
using SIM_TrafficSignalEnumSet = EnumSet<SIM_TrafficSignalEnum, uint8_t>;

// The lamps that one lane needs.
struct LaneBulbs {
    IndexedArray<bool, 0, kBulbTypes - 1> enabled{};
    IndexedArray<DirectionEnum, 0, kBulbTypes - 1> directions{};
    IndexedArray<int, 0, kBulbTypes - 1> turnTypes{}; // of that movement
    bool noRightTurnOnRed = false;
};

using SIM_SignalBoxDirections = IndexedArray<DirectionEnum, 0, 5>;
using ArrowPoints = std::array<PointInfo, 9>; // 0 is the tip

struct SIM_SignalBulb {
    SIM_SignalBulbType mBulbType = BALL_BULB_TYPE;
    SIM_SignalBulbColorEnum mBulbColor = BULB_BLACK;
    bool mIsLighted = false;
    ArrowPoints mBulbPoints{}; // of a disc: its centre and a point straight in front of it
};

// A signal head over one lane: up to six lamps from top to bottom. On the map it is seen from
// above, as a square beside the arm with the lamp that is lit.
class SIM_SignalsBox {
public:
    explicit SIM_SignalsBox(const SIM_NetworkTerrain& terrain) : mTerrain(terrain) {}

    void SetSignalBoxByBulbs(const LaneBulbs& lane);
    void InitSignalBoxPoints(const LineInfo& arm, const LineInfo& lane);

    SIM_SignalsBoxType SignalsBoxType() const { return mSignalsBoxType; }
    const SIM_SignalBoxDirections& GetSignalsBoxDirections() const { return mBoxDirections; }

    // Both answer the lamp that decides, or 0, 6 or -1 when none does; the approach and the plan
    // say whether a left arrow flashes.
    int LightBulbsByIndication(int approach, SIM_TrafficSignalEnumSet prime,
                               SIM_TrafficSignalEnumSet second,
                               const SIM_SignalBoxDirections& directions, const TCTimePlan& plan);
    SIM_TrafficSignalEnum GetTrafficSignal(DirectionEnum direction) const;

    void DrawSignalBox(SIM_Scene& scene) const;
    void DrawSignalBoxBulbs(SIM_Scene& scene) const;

    // The movements that the head serves: 0 and 1 by its lamps, 2 a right turn past it, 3 and 4 the
    // sharper and softer lefts that go with the left turn, 5 the second right turn.
    SIM_SignalBoxDirections mBoxDirections{};
    IndexedArray<SIM_SignalBulb, 1, 6> mBulbs;
    int32_t mBulbsNumber = 0;
    bool mNoRightTurnOnRed = false;
    SIM_SignalsBoxType mSignalsBoxType = EMPTY_BOX_TYPE;
    bool mToDrawBox = false;
    bool mToDrawPermitBulbs = false;   // permitted lamps of their own, not the through lane's
    bool mPermitLeftTurnOnThru = true; // the left turn goes on the through lamps

    // From above
    int32_t mBulbRadius = 0;
    std::array<PointInfo, 4> mSignalBoxBottom{};
    LineInfo mSignalBoxLineInfo{};
    PointInfo mPermBulbCenter{};
    ArrowPoints mLeftArrow{}, mThruArrow{}, mRightArrow{};

    // In space
    int32_t mBulbRadius3D = 0;
    std::array<PointInfo, 4> mSignalBoxBottom3D{}, mSignalBoxTop3D{};

private:
    // A protected-permitted head with a flashing yellow arrow shows one arrow in place of its
    // lamps.
    enum class OneArrow : uint8_t { None, FlashYellow, SolidGreen, SolidYellow };
    struct Body { // size by size from above, one size high for each lamp
        std::array<PointInfo, 4> bottom{}, top{};
        LineInfo axis{}; // from the middle back along the lane
    };

    void Light(int bulb, bool on) { mBulbs[bulb].mIsLighted = on; }
    bool Lit(int bulb) const { return bulb <= mBulbsNumber && mBulbs[bulb].mIsLighted; }
    int LightOnly(int bulb); // of the first three
    int LightProtectedPermitted(SIM_TrafficSignalEnumSet shown, bool flashingArrow);
    bool HasFlashingArrow(int approach, const SIM_SignalBoxDirections& directions,
                          const TCTimePlan& plan) const;
    void SetDirections(const LaneBulbs& lane);

    bool IsDrawn(const SIM_SignalBulb& bulb) const;
    Body PlaceBody(const LineInfo& arm, LineInfo lane, int size, int bulbs) const;
    void PlaceInSpace(const LineInfo& arm, const LineInfo& lane, int bulbs);
    void PlaceFromAbove(const LineInfo& arm, const LineInfo& lane, int bulbs);
    void DrawBulbsInSpace(SIM_SceneFile& scene) const;
    void DrawBulbFromAbove(SIM_Scene& scene, const SIM_SignalBulb& bulb) const;
    void DrawArrow(SIM_Scene& scene, const ArrowPoints& arrow, Colour colour) const;
    PointInfo FromBoxTo(const ArrowPoints& arrow) const;

    const SIM_NetworkTerrain& mTerrain;
    OneArrow mOneArrow = OneArrow::None;
};
