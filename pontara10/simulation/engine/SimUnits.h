#pragma once
#include <cstdint>

// The simulation measures lengths in tenths of a foot, or in centimetres in a metric network;
// speeds in those a second; accelerations as the speed gained in one tick; time in ticks of a tenth
// of a second. Lane 0 is the leftmost.
namespace quillon {

constexpr int kTicksPerSlice = 5; // of the history
constexpr int kTicksPerHour = 36000;
constexpr int kMaxVehicles = 64000; // ids from 1
constexpr int kMaxIntervals = 21;   // from 0
constexpr int kMaxRuns = 200;       // from 1

// The "lanes" of vehicles that wait for room on their link
constexpr int kWaitingTopLane = -1, kWaitingMidLane = -2;

enum eFleet : uint8_t { FL_CAR, FL_HV };

// For arguments that stand side by side and must not be swapped.
struct Speed {
    double value;
};
struct Distance {
    double value;
};

struct MotionConstants {
    double ACCEL_STEP, NORMAL_DECEL, FIRM_DECEL, HARD_DECEL, QUICK_ACCEL, MAX_DECEL;
    double MOVING_TARGET_SPEED; // a slower target is a point to stop at
    double CRAWL_SPEED;
    // a vehicle has stopped below the first and moves again above the second
    double STOP_SPEED, GO_SPEED;
    double LC_REFERENCE_SPEED;
    int STANDSTILL_GAP, MIN_LC_DIST, LANE_CHANGE_DIST_STEP, PATH_END_MARGIN, NEAR_STOPBAR_DIST,
        QUEUE_GAP_DIST;
    int gStopZoneDist, gVehicleLookDist;
    int PED_CURB_ALLOWANCE, PED_SIDE_OFFSET;

    static constexpr int LANE_CHANGE_TICKS = 15, MAX_GAP_TIME = 80;
};

constexpr MotionConstants kFeetMotion{2,  4,   6,   8,   10,  12,  20, 60,  100, 150, 400,
                                      50, 100, 600, 160, 400, 200, 30, 700, 160, 20};
constexpr MotionConstants kMetricMotion{6,   12,  18,   24,  30,   36,  60, 180,  300, 450, 1200,
                                        150, 300, 1800, 480, 1200, 600, 90, 2200, 480, 60};
constexpr const MotionConstants& MotionFor(bool metric) {
    return metric ? kMetricMotion : kFeetMotion;
}

} // namespace quillon
