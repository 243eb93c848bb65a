#pragma once

class TSSignal;

// Numbers the phases of a signal as usual for a main street that runs east-west (1) or north-south
// (0). Phases that somebody has made are replaced only after a question.
void ApplyOrientationTemplate(TSSignal& node, int eastWest);
