#include "sections/TrafficResponsive.h"

namespace feyland {
namespace {

constexpr const char* kGroupNames[kDetectorGroups] = {"cyc1", "cyc2", "off1", "off2", "spl1",
                                                      "spl2", "que1", "occ1", "nArt1"};
constexpr int kHighestOutput = 510;

enum DataType : uint8_t { kVolume = 1, kOccupancy, kVolumeAndOccupancy };
enum OutputSelect : uint8_t { kAverage = 1, kHighest };

int ValueOf(const SensorSample& sample, uint8_t dataType) {
    switch (dataType) {
    case kVolume: return sample.sensorNormVolume;
    case kOccupancy: return sample.sensorOccWeighted;
    case kVolumeAndOccupancy: return sample.sensorNormVolume + sample.sensorOccWeighted;
    default: return 0;
    }
}

// Where the group's rule can't be applied, its last fresh sensor stands for it.
int OutputOfGroup(Station& s, int section, int group) {
    const DetectorGroupRecord& rule = s.db.detectorGroup[section][group];
    int count = 0, sum = 0, highest = 0, last = 0;
    for (const SensorCell& cell : s.db.groupSensors[section][group]) {
        if (cell.sensor == 0 || cell.sensor > kSensors ||
            !s.work.sensors.freshness[cell.sensor - 1].sensorFresh)
            continue;
        last = ValueOf(s.work.sensors.sample[cell.sensor - 1], rule.detectorGroupDataType);
        ++count;
        sum += last;
        highest = std::max(highest, last);
    }
    if (count < rule.detectorGroupMinSamples || count < rule.detectorGroupMinSensors) {
        s.SyslogSend(kLogNotice, "<%d>Insufficient samples for section %d detGroup %d", section,
                     group);
        return last;
    }
    if (rule.detectorGroupOutputSelect == kAverage) return count ? sum / count : 0;
    if (rule.detectorGroupOutputSelect == kHighest) return highest;
    s.SyslogSend(kLogError, "<%d>Output Select incorrect for section %d detGroup %d (%d)", section,
                 group, rule.detectorGroupOutputSelect);
    return last;
}

} // namespace

void ComputeGroupOutputs(Station& s, int section) {
    for (int group = 0; group < kDetectorGroups; ++group) {
        const DetectorGroupRecord& rule = s.db.detectorGroup[section][group];
        GroupOutput& stored = s.work.sensors.groupOutputs[section][group];
        const int output = OutputOfGroup(s, section, group), old = stored.smoothed;
        const bool surge = rule.detectorGroupUpdatePredictor &&
                           output >= old * rule.detectorGroupUpdatePredictor / 100;
        if (surge) s.work.sections.control[section].algorithmRequest = 1;
        const int smoothed =
            surge ? output : old + (output - old) * rule.detectorGroupSmoothFactor / 100;
        stored.output = uint16_t(std::min(output, kHighestOutput));
        stored.smoothed = uint16_t(std::clamp(smoothed, 0, kHighestOutput));
        s.SyslogSend(kLogInfo, "<%d>Sect %d OutGrp %s: Outputvalue is %d, Outputsmoothed is %d",
                     section, kGroupNames[group], stored.output, stored.smoothed);
    }
}

} // namespace feyland
