#pragma once
#include "host/Routines.h"

// Steps of the field input and output tasks.
namespace caldrin {

void UpdatePhaseStatusOutputs(Working& work);
bool StopTimeIsIgnored(const Working& work);
void ComputeChannelOutputs(Controller& c);

void EvaluateIoLogic(Controller& c);     // after the pins have been read
void ApplyIoLogicOutputs(Controller& c); // after the channels have been set
void ClearIoLogicState(FieldIoState& io);

constexpr int kFieldIoModule = 9; // in the log

} // namespace caldrin
