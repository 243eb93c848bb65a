#pragma once
#include "panel/TimingView.h"

// What the ring, overlap and coordination status screens print.
namespace caldrin {

// Rings count from 0. View 1 shows inhibited phases as "I", and only the calls that can be served.
RingStatusRows BuildRingStatusRows(const TimingView& view, int statusRingA, int statusRingB,
                                   int statusView);
OverlapStatusCells BuildOverlapStatus(const TimingView& view, int overlapPage);
CoordDiagnosticTexts BuildCoordDiagnostic(const TimingView& view);
// or why the unit runs free; eight characters
std::string_view TransitionText(const TimingView& view);

} // namespace caldrin
