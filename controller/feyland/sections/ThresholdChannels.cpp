#include "sections/TrafficResponsive.h"

namespace feyland {
namespace {

// None: the input names no group.
std::optional<int> OutputOf(const Station& s, int section, uint8_t input) {
    if (input < 1 || input > kDetectorGroups) return {};
    return s.work.sensors.groupOutputs[section][input - 1].output;
}

// A channel without a value has level 0.
void Store(Station& s, int section, Channel channel, std::optional<int> value) {
    ChannelOutputs& outputs = s.work.sensors.channelOutputs[section];
    outputs.value[channel] = uint8_t(value.value_or(0));
    outputs.level[channel] = value ? uint8_t(ThresholdLevel(s, section, channel, *value)) : 0;
}

// The heavier of two directions. Under the adaptive algorithm nothing feeds it.
void ComputeCycleChannel(Station& s, int section) {
    const ChannelInputs& inputs = s.db.channelInputs[section][kCycleChannel];
    s.SyslogSend(kLogNotice, "<%d>cycle calculations for channels 1&2 (%d,%d)", inputs.input1,
                 inputs.input2);
    if (inputs.input1 == 0 || inputs.input2 == 0) return;
    const auto first = OutputOf(s, section, inputs.input1),
               second = OutputOf(s, section, inputs.input2);
    if (!first || !second) return Store(s, section, kCycleChannel, {});
    s.SyslogSend(kLogNotice, "<%d>cycle calculations channel inputs 1&2 (%d,%d)", *first, *second);
    Store(s, section, kCycleChannel,
          s.db.algorithm[section].sectionAlgorithm == kAdaptiveAlgorithm
              ? 0
              : std::max(*first, *second));
}

// The first input's share of both, in percent; half where neither has traffic, as where both have a
// little.
std::optional<int> ShareOfFirstInput(Station& s, int section, Channel channel) {
    const ChannelInputs& inputs = s.db.channelInputs[section][channel];
    const auto first = OutputOf(s, section, inputs.input1),
               second = OutputOf(s, section, inputs.input2);
    if (!first || !second) return {};
    if (*first + *second != 0) return *first * 100 / (*first + *second);
    s.SyslogSend(kLogNotice, "<%d>Offset/Split calc resulted in division by zero (%d,%d)", *first,
                 *second);
    return 50;
}

} // namespace

int ThresholdLevel(Station& s, int section, Channel channel, int value) {
    int level = 0;
    for (const Threshold& threshold : s.db.thresholds[section][channel]) {
        if (threshold.lowerValue == 0) break;
        if (threshold.lowerValue >= threshold.inUpValue) {
            s.SyslogSend(kLogNotice,
                         "<%d>Parameter mismatch compare low is greater than high (%d,%d)",
                         threshold.lowerValue, threshold.inUpValue);
            break;
        }
        if (value <= threshold.inUpValue) break;
        ++level;
    }
    return level;
}

void ComputeChannels(Station& s, int section) {
    ComputeCycleChannel(s, section);
    for (const Channel channel : {kOffsetChannel, kSplitChannel})
        Store(s, section, channel, ShareOfFirstInput(s, section, channel));
    for (const Channel channel : {kQueueChannel, kOccupancyChannel, kNonArterialChannel})
        Store(s, section, channel,
              OutputOf(s, section, s.db.channelInputs[section][channel].input1));
}

} // namespace feyland
