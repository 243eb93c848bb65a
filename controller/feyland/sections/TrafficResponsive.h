#pragma once
#include "host/FmsInstance.h"

// From detectors to a section's algorithm pattern, in two ways:
//   sensors > nine detector groups > six channels > their levels > levels-to-output table
//   sensors > eight samples > the nearest of 24 signatures
namespace feyland {

// 1 is none too
enum SectionAlgorithm : uint8_t {
    kNoAlgorithm = 2,
    kThresholdAlgorithm,
    kSignatureAlgorithm,
    kAdaptiveAlgorithm
};

void ResetSensorSamples(Station& s);
// once a minute while the intersection is off-line: its last samples say nothing about now
void MissSensorSamples(Station& s, int intersection);
// once a second: judges and normalises the samples that have arrived
void FMSsensorUpdate(Station& s);
// once a second: runs both ways for each section whose period is over
void FMSalgorithmPeriod(Station& s);

void ComputeSectionOutputs(Station& s, int section);
void ComputeGroupOutputs(Station& s, int section);
void ComputeChannels(Station& s, int section);
int ThresholdLevel(Station& s, int section, Channel channel, int value); // 0-6
// which table chose: 0 none, 1 the levels, 4-6 a channel's own
uint8_t SelectAlgorithmPattern(Station& s, int section);
void MatchSignatures(Station& s, int section);

} // namespace feyland
