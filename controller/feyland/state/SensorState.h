#pragma once
#include <cstdint>

// Detector data on their way to a pattern: sensors, detector groups, threshold channels,
// signatures. Indexed from 0.
namespace feyland {

// any other sensor status is a detector's fault code
constexpr uint8_t kSampleAccepted = 1, kNoUsableSample = 254;

struct SensorSample {
    uint8_t sensorSequence;
    uint16_t sensorPeriod;    // seconds
    uint8_t sensorVolume;     // vehicles in the period
    uint8_t sensorNormVolume; // vehicles an hour, divided by the sensor's volume factor
    uint8_t sensorOccupancy;  // half percent; above 200 a fault code
    uint8_t sensorOccPercent, sensorOccWeighted;
    uint8_t sensorStatus;
    uint8_t sensorUpdate; // due in its intersection's next detector request
};

struct SensorFreshness {
    uint8_t sensorFresh, sensorStaleCount;
    int32_t sensorLastSequence;
};

struct GroupOutput {
    uint16_t output, smoothed, spare;
};

enum Channel : uint8_t {
    kCycleChannel,
    kOffsetChannel,
    kSplitChannel,
    kQueueChannel,
    kOccupancyChannel,
    kNonArterialChannel
};

struct ChannelOutputs {
    uint8_t value[6], level[6]; // by Channel
    uint8_t controlModeStatus;  // what chose the pattern
};

struct SignatureResult {
    uint8_t pattern, specFunct, signature; // the signature from 1; all 0: no match
};

struct SensorState {
    SensorSample sample[96];
    SensorFreshness freshness[96];
    GroupOutput groupOutputs[3][9];
    ChannelOutputs channelOutputs[3];
    SignatureResult signatureResult[3];
};

} // namespace feyland
