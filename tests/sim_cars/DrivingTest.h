#pragma once
#include "Junctions.h"
#include "SimulationTest.h"
#include "SimVehTypesUnit.h"

namespace quillon {

// An empty crossing of streets of 30 mph, on which a test puts vehicles by hand.
class DrivingTest : public SimulationTest {
protected:
    using Lanes = NetworkBuilder::Movement;
    static constexpr int kNode = junctions::kNode;

    // East and west are free, north and south stop.
    void BuildTwoWayStop(int throughLanes = 1,
                         const std::function<void(NetworkBuilder&)>& change = {}) {
        Build([&](NetworkBuilder& builder, TCNetwork& made) {
            builder.Stop(kNode, 5000, 5000);
            junctions::Streets(builder, made);
            for (const char* leg : {"NB", "SB"})
                builder.Leg(kNode, leg, {0, 0, true}, {1, 0}, {0, 0, true});
            for (const char* leg : {"EB", "WB"}) {
                builder.Leg(kNode, leg, {1, 0}, {throughLanes, 0}, {0, 0, true});
                builder.Control(kNode, leg, UNSIGNAL_FREE);
            }
            if (change) change(builder);
        });
    }

    struct Car {
        int lane;
        double beforeStopBar, speed;
        DirectionEnum turn = LN_THRU;
        int driver = 4, type = 0;
    };
    TVehicle& Put(TLink& link, const Car& car) {
        TVehicle& vehicle = *scheduler.addVehicle();
        const Distance at{link.DistanceToPathCurveEntry(car.lane, false, car.beforeStopBar)};
        vehicle.create(link, car.lane, Speed{0}, at, car.turn, FL_CAR);
        vehicle.mDriverType = car.driver;
        vehicle.mVehicleType = car.type;
        vehicle.mVehLength = Types().GetVehLength(car.type);
        vehicle.mVehSpeed = car.speed;
        vehicle.computeInternals();
        vehicle.AddToLink();
        return vehicle;
    }
    TVehicle& Put(const char* leg, const Car& car) { return Put(Link(kNode, leg), car); }

    // The ticks that it took; -1 when it didn't happen.
    int TickUntil(const std::function<bool()>& done, int most = 600) {
        for (int ticks = 0; ticks <= most; ++ticks, scheduler.SimulateTick())
            if (done()) return ticks;
        return -1;
    }
    void Tick(int ticks = 1) {
        while (ticks-- > 0) scheduler.SimulateTick();
    }
    static bool HasEntered(const TVehicle& vehicle) { return vehicle.mNodeId != kNode; }

    TVehicleTypes& Types() { return *scheduler.gVehicleTypes; }
};

} // namespace quillon
