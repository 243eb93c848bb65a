#include "timing/detectors/Detectors.h"

// Speeds from the moments at which a vehicle enters and leaves one detector, or two in a row.
namespace caldrin {

namespace {

constexpr int kCountersEach = 50, kShortestOccupancy = 81, kLongestOccupancy = 3409;
enum Edge : uint8_t { kUpOn = 1, kUpOff = 2, kDownOn = 4 };

struct Reading {
    bool on, changed;
    uint16_t stamp;
};

Reading Read(const Working& work, int detector, uint16_t& lastStamp) {
    const DetectorInput& input = work.io.detectorInputs[detector - 1];
    return {input.state != 0, std::exchange(lastStamp, input.stamp) != input.stamp, input.stamp};
}

// km/h over decimetres, or mph over tenths of a foot
int SpeedOver(const Working& work, int length, int time) {
    return work.now.unit.displayUnits & 1 ? length * 360 / time : length * 750 / time / 11;
}

void Measure(const Working& work, const SpeedTrapRecord& trap, SpeedTrapStatus& status) {
    const auto mean = [](uint16_t a, uint16_t b) {
        return (a + b + 1) / 2;
    }; // of two differences of stamps, which wrap
    const int zone = trap.speedTrapZoneLength, travel = mean(status.downOnTime - status.upOnTime,
                                                             status.downOffTime - status.upOffTime);
    status.travelTime = travel;
    status.newSample = 1;
    status.sampleError = travel == 0;
    if (travel == 0) return;
    const int occupied =
        mean(status.upOffTime - status.upOnTime, status.downOffTime - status.downOnTime);
    status.occupancyTime = occupied;
    status.feetPerSecond = uint16_t(zone * 1000 / travel);
    status.speed = uint8_t(SpeedOver(work, zone, travel));
    status.vehicleLength =
        uint8_t((zone * occupied / travel - trap.speedTrapLoopCarLength + 5) / 10);
}

void FollowPassage(const Working& work, const SpeedTrapRecord& trap, SpeedTrapStatus& status) {
    const Reading up = Read(work, trap.speedTrapUpDetector, status.lastUpStamp),
                  down = Read(work, trap.speedTrapDownDetector, status.lastDownStamp);
    if (up.changed && up.on) {
        status.upOnTime = up.stamp;
        status.upOffTime = status.downOnTime = status.downOffTime = 0;
        status.sequenceFlags = kUpOn;
    }
    if (!status.sequenceFlags) return;
    if (up.changed && !up.on) status.upOffTime = up.stamp, status.sequenceFlags |= kUpOff;
    if (down.changed && down.on) status.downOnTime = down.stamp, status.sequenceFlags |= kDownOn;
    if (!down.changed || down.on) return;
    status.downOffTime = down.stamp;
    if (std::exchange(status.sequenceFlags, 0) == (kUpOn | kUpOff | kDownOn))
        Measure(work, trap, status);
}

// Answers the speed of a vehicle that has just left, when its time on the detector is plausible.
std::optional<int> FollowOccupancy(const Working& work, const SpeedTrapRecord& trap, int detector,
                                   SpeedTrapStatus& status) {
    const Reading reading = Read(work, detector, status.lastUpStamp);
    if (reading.on && reading.changed) status.upOnTime = reading.stamp;
    if (reading.on) return {};
    const int entered = std::exchange(status.upOnTime, 0), occupied = reading.stamp - entered;
    if (!reading.changed || entered == 0 || occupied < kShortestOccupancy ||
        occupied > kLongestOccupancy)
        return {};
    const int speed =
        SpeedOver(work, trap.speedTrapZoneLength + trap.speedTrapLoopCarLength, occupied);
    status.speed = uint8_t(speed);
    status.vehicleLength = uint8_t((trap.speedTrapLoopCarLength + 5) / 10);
    return speed;
}

} // namespace

void ResetSpeedTraps(SpeedTrapState& traps) {
    Clear(traps.trap);
    Clear(traps.histogram);
    Clear(traps.smoothedSpeed);
}

void UpdateSpeedTraps(Controller& c) {
    SpeedTrapState& traps = c.work.detectors.speedTraps;
    traps.activeTraps = traps.countersInUse = 0;
    for (unsigned t = 0; t < std::size(traps.trap); ++t) {
        const SpeedTrapRecord& trap = c.db.speedTrap[t];
        SpeedTrapStatus& status = traps.trap[t];
        status.newSample = status.sampleError = status.detectorFault = 0;
        const int up = trap.speedTrapUpDetector, down = trap.speedTrapDownDetector;
        const bool measurable = up && down
                                    ? trap.speedTrapZoneLength && trap.speedTrapLoopCarLength
                                    : trap.speedTrapZoneLength || trap.speedTrapLoopCarLength;
        if (!(up || down) || !measurable || std::max(up, down) > kDetectors) continue;
        for (const int detector : {up, down})
            if (detector)
                status.detectorFault |= c.work.detectors.status[detector - 1].alarms ||
                                        c.work.detectors.status[detector - 1].reportedFaults;
        if (status.detectorFault) continue;

        if (up && down) {
            FollowPassage(c.work, trap, status);
        } else if (const auto speed = FollowOccupancy(c.work, trap, std::max(up, down), status);
                   speed && *speed < 2 * kCountersEach) {
            ++traps.histogram[traps.countersInUse + *speed / 2];
            traps.smoothedSpeed[t] = uint8_t((traps.smoothedSpeed[t] * 230 + *speed * 26) / 256);
        }
        traps.activeTraps |= 1 << t;
        traps.countersInUse += kCountersEach;
    }
}

} // namespace caldrin
