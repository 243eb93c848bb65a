#pragma once
#include "DataSum.h"
#include "IndexedArray.h"
#include "SimRandom.h"
#include "SimUnits.h"
#include "SimVehShapesUnit.h"
#include <string>

class IniFile;
class TCNetwork;

namespace quillon {

constexpr int kDriverTypes = 10, kVehicleTypes = 10;

// Higher types are the bolder ones, as long as the user leaves them so.
struct TDriverTypeInfo {
    // between two changes of choice: seconds, percent
    int32_t AvgLaneChangeTime = 0, LaneChangeVariance = 0;
    int32_t gapFactor = 0, speedFactor = 0;  // percent
    int32_t greenReact = 0, yellowReact = 0; // ticks
    // hundredths of a second, at so many miles an hour
    int32_t headway0 = 0, headway20 = 0, headway50 = 0, headway80 = 0;
    int32_t MandFactor = 0, PositFactor = 0; // percent of an approach's lane-change distances
    int32_t DesiredAdvantage = 0, PositioningAdvantage = 0; // weighted vehicles
    double YellowDecel = 0, yieldDecel = 0;
    bool operator==(const TDriverTypeInfo&) const = default;
};

enum eVehicleFleet : int32_t { FLEET_CAR, FLEET_TRUCK, FLEET_BUS, FLEET_CARPOOL };
enum ePayment : int32_t { PAY_CASH = 1, PAY_EXACT_CHANGE, PAY_ELECTRONIC, PAY_VIOLATOR };

struct TVehTypeInfo {
    std::string name, shape;
    int32_t fleet = FLEET_CAR;
    int32_t occurance = 0; // relative, among the light or the heavy types
    int32_t length10 = 0, width10 = 0;
    int32_t occupancy10 = 0;
    int32_t discharge100 = 0;
    int32_t percETC = 0, percExact = 0, percViolator100 = 0;
    // 1 to 7: the row of accelerations, and the tables of fuel and emissions
    int32_t tableIndex = 1;
    IndexedArray<double, 0, 11> maxAccel{}; // ft/s² at 0, 10 ... 110 ft/s
    TVehicleShape vehShape;
};

// The drivers and vehicles of one network. What is loaded is held within bounds
// with which a run can compute.
class TVehicleTypes {
public:
    enum class Source { Network, Defaults }; // the network's side settings file, or "defaults.sim"

    // with the built-in types; the network outlives it
    explicit TVehicleTypes(const TCNetwork& net);

    void SetupConsts(); // for the network's units, then its types
    void LoadDriverVehicles(Source source);
    bool SaveDriverVehicles();                // false when the settings file can't be written
    void Assign(const TVehicleTypes& source); // drivers and vehicles, without shapes
    DataSum checkSum() const;
    std::string Behaviour() const; // all numbers that traffic depends on

    const std::string& GetName(int type) const { return vehTypes[type].name; }
    int GetSpeedFactor(int driver) const { return mDriverTypes[driver].speedFactor; }
    double GetYellowDecel(int driver) const { return mDriverTypes[driver].YellowDecel; }
    int GetVehLength(int type) const { return vehTypes[type].length10; }
    int GetVehWidth(int type) const { return vehTypes[type].width10; }
    bool IsHeavyType(int type) const {
        return vehTypes[type].fleet != FLEET_CAR && vehTypes[type].fleet != FLEET_CARPOOL;
    }
    inline double GetMaxSpeedAccel(int type, double speed) const;
    // Hundredths of a second; the factor is in percent, and 0 stands for 100.
    inline double HeadwayAtSpeed(int driver, int factor, double speed) const;

    struct Drawn {
        int driver, type;
    };
    Drawn RandomDriverAndVehType(eFleet fleet, SimRandom& random) const;
    ePayment RandomPayment(int type, SimRandom& random) const;

    int32_t MAX_VEH_LENGTH10 = 0; // the longest type with its gap at a standstill, and 1
    int32_t MIN_VEH_LENGTH10 = 0; // the shortest type
    IndexedArray<TDriverTypeInfo, 0, kDriverTypes - 1> mDriverTypes;
    IndexedArray<TVehTypeInfo, 0, kVehicleTypes - 1> vehTypes;
    IndexedArray<TVehicleShape, 0, 5> pedShapes; // the steps of a walk
    int32_t minGreenReact = 0, maxGreenReact = 0, minYellowReact = 0, maxYellowReact = 0;

private:
    inline double OwnHeadwayAtSpeed(const TDriverTypeInfo& type, double speed) const;
    void ReadTypes(const IniFile& file);
    void FindExtremes();
    void ReadVehShapes();
    void ReadAccelTable();

    const TCNetwork* mNet;
    bool mMetric = false;
};

inline double TVehicleTypes::GetMaxSpeedAccel(int type, double speed) const {
    const auto& points = vehTypes[type].maxAccel.items;
    const double place = (mMetric ? speed / 3 : speed) / 100;
    double accel = place <= 0 ? points.front() : points.back();
    if (place > 0 && place < 11) {
        const auto below = static_cast<size_t>(static_cast<int>(place));
        accel =
            points[below] + (place - static_cast<int>(place)) * (points[below + 1] - points[below]);
    }
    return mMetric ? accel * 3 : accel;
}

inline double TVehicleTypes::OwnHeadwayAtSpeed(const TDriverTypeInfo& type, double speed) const {
    const double slow = mMetric ? 833 : 294, fast = mMetric ? 2222 : 735,
                 top = mMetric ? 3611 : 1176;
    const auto between = [speed](double from, double to, int atFrom, int atTo) {
        return atFrom + (atTo - atFrom) * (speed - from) / (to - from);
    };
    if (speed <= 0) return type.headway0;
    if (speed <= slow) return between(0, slow, type.headway0, type.headway20);
    if (speed <= fast) return between(slow, fast, type.headway20, type.headway50);
    if (speed <= top) return between(fast, top, type.headway50, type.headway80);
    return type.headway80;
}

inline double TVehicleTypes::HeadwayAtSpeed(int driver, int factor, double speed) const {
    const double headway = OwnHeadwayAtSpeed(mDriverTypes[driver], speed);
    return factor > 0 && factor != 100 ? headway * factor / 100 : headway;
}

} // namespace quillon
