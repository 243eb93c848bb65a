#include "sections/TrafficResponsive.h"
#include "snmp/MessageNames.h"

namespace feyland {
namespace {

constexpr int kNoMatch = 65535; // a score
constexpr uint8_t kStaleSamplesOfFailedSensor = 2;

enum Scoring : uint8_t { kSquaredDifferences = 2, kDifferenceOfSums };

struct Sample {
    int value = 0;
    bool counts = false;
};
using Samples = std::array<Sample, kSamples>;

Samples SamplesOf(const Station& s, int section) {
    Samples samples;
    for (int at = 0; at < kSamples; ++at) {
        const int sensor = s.db.sampleSources[section][at].sensor;
        if (sensor >= kSensors) continue;
        const SensorSample& sample = s.work.sensors.sample[sensor];
        samples[at] = {sample.sensorNormVolume + sample.sensorOccPercent,
                       s.work.sensors.freshness[sensor].sensorStaleCount <
                           kStaleSamplesOfFailedSensor};
    }
    return samples;
}

int Expected(const Station& s, int section, int signature, int sample) {
    const SignatureValue& value = s.db.signatureValues[section][signature][sample];
    return value.volume + value.occupancy;
}

// The lower, the nearer.
int Score(const Station& s, int section, int signature, const Samples& samples) {
    int64_t sum = 0, squares = 0;
    for (int at = 0; at < kSamples; ++at) {
        if (!samples[at].counts) continue;
        const int64_t weight = s.db.signatureWeights[section][signature][at].weight;
        const int64_t difference =
            (Expected(s, section, signature, at) - samples[at].value) * weight;
        sum += difference;
        squares += difference * difference;
    }
    const auto limited = [](int64_t score) { return int(std::min<int64_t>(score, kNoMatch)); };
    switch (s.db.signatureTable[section][signature].algorithm) {
    case kSquaredDifferences: return limited(squares);
    case kDifferenceOfSums: return limited(std::abs(sum));
    default: return 0;
    }
}

template <class ValueOfSample> LogText<64> RowOf(ValueOfSample valueOf) {
    LogText<64> row;
    for (int at = 0, length = 0; at < kSamples; ++at)
        length += std::snprintf(row.text + length, sizeof row - length, "%4d", valueOf(at));
    return row;
}

void LogMismatch(Station& s, int section, const Samples& samples) {
    s.SyslogSend(kLogDebug, "<%d>Signature for this section did not match");
    s.SyslogSend(kLogDebug, "<%d>===============detectors================");
    s.SyslogSend(kLogDebug, "<%d><Samples    %s",
                 RowOf([&](int at) { return samples[at].value; }).text);
    for (int signature = 0; signature < kSignatures; ++signature)
        s.SyslogSend(kLogDebug, "<%d><Signatures %s <Signatures",
                     RowOf([&](int at) { return Expected(s, section, signature, at); }).text);
}

} // namespace

void MatchSignatures(Station& s, int section) {
    const Samples samples = SamplesOf(s, section);
    const auto count = int(std::ranges::count_if(samples, &Sample::counts));
    SignatureResult& result = s.work.sensors.signatureResult[section] = {};
    int bestScore = kNoMatch;
    for (int signature = 0; signature < kSignatures; ++signature) {
        const SignatureRecord& record = s.db.signatureTable[section][signature];
        if (count < record.minSamples) {
            s.SyslogSend(kLogNotice, "<%d>Not enough detectors (%d) for this section %d", count,
                         section);
        } else if (const int score = Score(s, section, signature, samples); score < bestScore) {
            bestScore = score;
            result = {record.patternOut, record.specFunctOut, uint8_t(record.number + 1)};
            s.SyslogSend(kLogInfo, "<%d>SIG pattern is %d", record.patternOut);
        }
    }
    if (bestScore == kNoMatch) return LogMismatch(s, section, samples);
    if (s.db.algorithm[section].sectionAlgorithm != kSignatureAlgorithm) return;
    s.work.sections.status[section].algorithmPattern = result.pattern;
    s.work.sections.status[section].algorithmSpecFunct = result.specFunct;
}

} // namespace feyland
