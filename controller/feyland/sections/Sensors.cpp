#include "sections/Sections.h"
#include "sections/TrafficResponsive.h"

namespace feyland {
namespace {

constexpr int kFullOccupancy = 200; // half percent

void FMSsensorFresh(SensorFreshness& freshness, bool fresh) {
    freshness.sensorFresh = fresh;
    freshness.sensorStaleCount = fresh ? 0 : uint8_t(std::min(freshness.sensorStaleCount + 1, 255));
}

// By one or two, in either direction, counting round.
bool FollowsInSequence(int sequence, int last) {
    const int64_t distance = std::abs(int64_t(sequence) - last);
    return distance == 1 || distance == 2 || distance == 254 || distance == 255;
}

bool HasExpectedPeriod(Station& s, int sensor) {
    const int intersection = s.db.sensor[sensor].sensorSourceIntersection,
              section = SectionOf(s, intersection - 1);
    if (section == kNoSection) return false;
    const int expected = s.db.ssmVolOccPeriod[section],
              reported = s.work.sensors.sample[sensor].sensorPeriod;
    if (reported != expected)
        s.SyslogSend(kLogNotice, "<%d>A Int %d sensor %d period mismatch (%d != %d)!", intersection,
                     sensor + 1, expected, reported);
    return reported == expected;
}

// False: the sample gives no figures.
bool Normalise(Station& s, int sensor) {
    const SensorRecord& source = s.db.sensor[sensor];
    SensorSample& sample = s.work.sensors.sample[sensor];
    sample.sensorNormVolume = 0;
    if (sample.sensorOccupancy > kFullOccupancy) {
        sample.sensorStatus = sample.sensorOccupancy;
        sample.sensorOccPercent = sample.sensorOccWeighted = 0;
        return false;
    }
    sample.sensorStatus = kSampleAccepted;
    const int divisor = source.sensorSourceVolumeFactor * sample.sensorPeriod;
    if (divisor == 0) {
        s.SyslogSend(kLogNotice, "<%d>VolumeFactor %d or VOPeriod %d is zero!",
                     source.sensorSourceVolumeFactor, sample.sensorPeriod);
        return false;
    }
    const int volume = sample.sensorVolume * 3600 / divisor;
    if (volume > 255)
        s.SyslogSend(kLogNotice, "<%d>Normalized Volume exceeded: Int=%d Sen=%d Vol=%d!",
                     source.sensorSourceIntersection, sensor, volume);
    sample.sensorNormVolume = uint8_t(std::min(volume, 255));
    sample.sensorOccPercent = sample.sensorOccupancy / 2;
    sample.sensorOccWeighted =
        uint8_t(sample.sensorOccPercent * source.sensorSourceOccWeighting / 100);
    return true;
}

} // namespace

void ResetSensorSamples(Station& s) {
    for (SensorSample& sample : s.work.sensors.sample)
        sample = {.sensorStatus = kNoUsableSample, .sensorUpdate = sample.sensorUpdate};
}

void MissSensorSamples(Station& s, int intersection) {
    for (int sensor = 0; sensor < kSensors; ++sensor) {
        if (s.db.sensor[sensor].sensorSourceIntersection != intersection + 1) continue;
        s.work.sensors.sample[sensor].sensorStatus = kNoUsableSample;
        FMSsensorFresh(s.work.sensors.freshness[sensor], false);
    }
}

void FMSsensorUpdate(Station& s) {
    for (int sensor = 0; sensor < kSensors; ++sensor) {
        const SensorRecord& source = s.db.sensor[sensor];
        SensorSample& sample = s.work.sensors.sample[sensor];
        SensorFreshness& freshness = s.work.sensors.freshness[sensor];
        if (source.sensorSourceDetNumber == 0) sample.sensorStatus = kNoUsableSample;
        if (source.sensorSourceDetNumber == 0 || source.sensorSourceIntersection == 0) continue;
        const int last = std::exchange(freshness.sensorLastSequence, sample.sensorSequence);
        if (sample.sensorSequence == last) continue;
        sample.sensorStatus = kNoUsableSample;
        FMSsensorFresh(freshness, FollowsInSequence(sample.sensorSequence, last) &&
                                      HasExpectedPeriod(s, sensor) && Normalise(s, sensor));
    }
}

} // namespace feyland
