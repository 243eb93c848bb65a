#include "StationRig.h"
#include <gmock/gmock.h>

namespace feyland {
namespace {

using testing::ElementsAre;

// Section 2, with intersection 5 and its sensors 1-8.
struct TrafficResponse : testing::Test, StationRig {
    TrafficResponse() {
        LoadDefaults();
        s.db.intersectionSetup[4].intersectionSection = 2;
        s.db.algorithm[1].sectionAlgorithm = kThresholdAlgorithm;
        for (uint8_t sensor = 0; sensor < 8; ++sensor)
            s.db.sensor[sensor] = {5, uint8_t(sensor + 1), 10, 150};
    }
    void Reads(int sensor, uint8_t volume, uint8_t occupancy = 0) {
        sensors.sample[sensor - 1] = {.sensorNormVolume = volume,
                                      .sensorOccPercent = uint8_t(occupancy / 2),
                                      .sensorOccWeighted = occupancy};
        sensors.freshness[sensor - 1] = {.sensorFresh = 1};
    }

    SensorState& sensors = s.work.sensors;
    SectionStatus& status = s.work.sections.status[1];
};

TEST_F(TrafficResponse, ASampleCountsWhenItFollowsTheLastAndHasTheSectionsPeriod) {
    const struct {
        uint8_t sequence, period, volume, occupancy;
        std::vector<int> expected; // status, volume, percent, weighted, fresh, stale
    } samples[] = {
        {10, 60, 7, 30, {254, 0, 0, 0, 0, 1}},       {11, 60, 13, 101, {1, 78, 50, 75, 1, 0}},
        {11, 60, 1, 1, {1, 78, 50, 75, 1, 0}},       {14, 60, 1, 1, {254, 78, 50, 75, 0, 1}},
        {15, 30, 1, 1, {254, 78, 50, 75, 0, 2}},     {17, 60, 9, 212, {212, 0, 0, 0, 0, 3}},
        {16, 60, 43, 200, {1, 255, 100, 150, 1, 0}}, {255, 60, 1, 1, {254, 255, 100, 150, 0, 1}},
        {1, 60, 2, 7, {1, 12, 3, 4, 1, 0}},
    };
    SensorSample& sample = sensors.sample[2];
    for (const auto& each : samples) {
        sample.sensorSequence = each.sequence, sample.sensorPeriod = each.period;
        sample.sensorVolume = each.volume, sample.sensorOccupancy = each.occupancy;
        FMSsensorUpdate(s);
        EXPECT_EQ(
            (std::vector<int>{sample.sensorStatus, sample.sensorNormVolume, sample.sensorOccPercent,
                              sample.sensorOccWeighted, sensors.freshness[2].sensorFresh,
                              sensors.freshness[2].sensorStaleCount}),
            each.expected)
            << int(each.sequence);
    }
    EXPECT_EQ(log.Count("<13>A Int 5 sensor 3 period mismatch (60 != 30)!"), 1);
    EXPECT_EQ(log.Count("<13>Normalized Volume exceeded: Int=5 Sen=2 Vol=258!"), 1);
}

TEST_F(TrafficResponse, GroupsCombineTheirFreshSensors) {
    Reads(1, 10, 7), Reads(2, 31, 3), Reads(3, 20, 40), Reads(4, 200, 200);
    sensors.freshness[3].sensorFresh = 0;
    const DetectorGroupRecord rules[] = {{1, 2, 2, 1, 1, 25},
                                         {2, 2, 2, 1, 2, 25},
                                         {3, 1, 1, 2, 1, 100},
                                         {4, 1, 1, 3, 2, 10, 150},
                                         {5, 4, 1, 1, 2, 100}};
    const int smoothed[] = {99, 12, 40, 40, 40};
    for (int group = 0; group < 5; ++group) {
        s.db.detectorGroup[1][group] = rules[group];
        Copy(s.db.groupSensors[1][group], {{1}, {0}, {2}, {200}, {3}, {4}});
        sensors.groupOutputs[1][group].smoothed = smoothed[group];
    }
    ComputeGroupOutputs(s, 1);
    std::vector<int> outputs;
    for (const GroupOutput& group : std::span(sensors.groupOutputs[1], 5))
        outputs.insert(outputs.end(), {group.output, group.smoothed});
    EXPECT_THAT(outputs, ElementsAre(20, 80, 31, 16, 16, 16, 60, 60, 20, 20));
    EXPECT_EQ(log.Count("<13>Insufficient samples for section 1 detGroup 4"), 1);

    log.lines.clear(); // the fourth group has surged: one more run, well before the period ends
    for (int second = 0; second < 3; ++second) FMSalgorithmPeriod(s);
    EXPECT_EQ(log.Count("Sect 1 OutGrp cyc1"), 1);
}

TEST_F(TrafficResponse, LevelsChooseThePatternUnlessAQueueDoes) {
    for (int group = 0; const uint8_t volume : {21, 35, 30, 10, 9, 31, 20}) {
        Reads(group + 1, volume);
        s.db.groupSensors[1][group][0].sensor = uint8_t(group + 1);
        ++group;
    }
    for (auto& channel : s.db.thresholds[1])
        Copy(channel, {{20, 5}, {30, 25}, {34, 31}, {70, 60}, {72, 72}, {73, 71}});
    s.db.levelsToOutput[1][2][3][0] = {17, 0x21};
    s.db.levelsToOutput[1][5][1][4] = {9};
    s.db.queueLevels[1][0] = {.cycleLevel = 6, .splitLevel = 5, .offsetLevel = 2};
    const ChannelOutputs& channels = sensors.channelOutputs[1];
    ComputeSectionOutputs(s, 1);
    EXPECT_THAT(channels.value, ElementsAre(35, 75, 22, 20, 0, 0));
    EXPECT_THAT(channels.level, ElementsAre(3, 4, 1, 0, 0, 0));
    EXPECT_EQ(log.Count("<13>Parameter mismatch compare low is greater than high (72,72)"), 1);
    EXPECT_THAT((std::vector{status.algorithmPattern, status.algorithmSpecFunct,
                             channels.controlModeStatus}),
                ElementsAre(17, 0x21, 1));

    Reads(3, 0), Reads(4, 0);
    ComputeSectionOutputs(s, 1);
    EXPECT_EQ(channels.value[kOffsetChannel], 50);

    Reads(7, 21);
    ComputeSectionOutputs(s, 1);
    EXPECT_THAT((std::vector{status.algorithmPattern, channels.controlModeStatus}),
                ElementsAre(9, 4));
    s.db.queueLevels[1][0].splitLevel = 7;
    ComputeSectionOutputs(s, 1);
    EXPECT_EQ(status.algorithmPattern, 0);

    s.db.queueLevels[1][0].splitLevel = 5;
    ComputeSectionOutputs(s, 1);
    s.db.algorithm[1].sectionAlgorithm = kNoAlgorithm;
    FMSalgorithmPeriod(s);
    EXPECT_EQ(status.algorithmPattern, 0) << "switched off";
}

TEST_F(TrafficResponse, TheNearestSignatureWins) {
    s.db.algorithm[1].sectionAlgorithm = kSignatureAlgorithm;
    Reads(2, 40, 20), Reads(3, 25, 10), Reads(4, 200); // samples 50 and 30; the third has failed
    sensors.freshness[3].sensorStaleCount = 2;
    Copy(s.db.sampleSources[1], {{1}, {2}, {3}, {96}, {96}, {96}, {96}, {96}});
    for (int signature = 0; signature < kSignatures; ++signature) {
        s.db.signatureTable[1][signature].patternOut = uint8_t(signature + 11);
        Copy(s.db.signatureValues[1][signature], {{65535, 100}});
        Copy(s.db.signatureWeights[1][signature], {{3}, {2}, {100}});
    }
    Copy(s.db.signatureValues[1][4], {{44, 10}, {20, 5}}); // 12 and -10: squares 244, sum 2
    Copy(s.db.signatureValues[1][7], {{50, 1}, {30, 7}});  // 3 and 14: squares 205, sum 17
    MatchSignatures(s, 1);
    EXPECT_EQ(status.algorithmPattern, 18);
    s.db.signatureTable[1][4].algorithm = s.db.signatureTable[1][7].algorithm = 3;
    MatchSignatures(s, 1);
    EXPECT_EQ(sensors.signatureResult[1].signature, 5);

    sensors.freshness[1].sensorStaleCount = 2;
    MatchSignatures(s, 1);
    EXPECT_EQ(sensors.signatureResult[1].signature, 0);
    EXPECT_EQ(log.Count("<15><Signatures   54  25   0   0   0   0   0   0 <Signatures"), 1);
}

} // namespace
} // namespace feyland
