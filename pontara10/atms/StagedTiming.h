#pragma once
#include "ATMSStaging.h"

class TSNetwork;

enum TIntegrationResultMessageType { irmError, irmWarning, irmDetail };

struct TIntegrationResult {
    std::string sMessage;
    TIntegrationResultMessageType MessageType = irmError;
};
using IntegrationResults = std::vector<TIntegrationResult>;
bool HasErrors(const IntegrationResults& results);

// Whether a controller's timing is whole and fits a node; nothing is changed.
IntegrationResults CheckStagedTiming(const TATMSStaging& staging, const TCNetwork& net, int node);

// Gives it to a signal that it was found to fit, in one step.
void ApplyStagedTiming(const TATMSStaging& staging, TSNetwork& net, int node, int controllerId);

// The timing as a user is shown it: rows of texts, the first of each its label.
// A flag's cell holds one of the two marks.
constexpr const char *kFlagSet = "[x]", *kFlagClear = "[ ]";
using PreviewTable = std::vector<std::vector<std::string>>;
PreviewTable RingAndBarrierTable(const TATMSStaging& staging); // a heading, then rings A to D
PreviewTable PhaseTable(const TATMSStaging& staging);          // a column for each phase
std::vector<std::string> NodeInfoLines(const TATMSStaging& staging);
