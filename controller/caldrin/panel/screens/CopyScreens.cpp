#include "panel/screens/Screens.h"
#include "timing/plan/NumberedEntry.h"

// One record's whole program onto another.
namespace caldrin {
namespace {

enum CopyKind : uint8_t { kCopyPhase, kCopyDetector, kCopyDayPlan };

bool OpenCopy(PanelEngine& panel, CopyKind kind) {
    FrontPanelState& copy = Of(panel).work.panel;
    copy.copyFrom = copy.copyTo = 0;
    copy.copyKind = kind;
    return true;
}

void CopyWithin(auto& table, const FrontPanelState& copy) {
    if (std::max(copy.copyFrom, copy.copyTo) <= std::size(table))
        table[copy.copyTo - 1] = table[copy.copyFrom - 1];
}

// The phase keeps its place among the others: the items of "Ring,Start".
void CopyPhase(PhaseRecord (&phases)[kPhases], const FrontPanelState& copy) {
    PhaseRecord* phase = NumberedEntry(phases, copy.copyTo);
    if (!phase) return;
    const PhaseRecord before = *phase;
    CopyWithin(phases, copy);
    phase->phaseStartup = before.phaseStartup;
    phase->phaseRing = before.phaseRing;
    Copy(phase->phaseConcurrency, before.phaseConcurrency);
}

void CopyProgramRecords(Controller& c) {
    const FrontPanelState& copy = c.work.panel;
    switch (copy.copyKind) {
    case kCopyPhase: CopyPhase(c.db.phase, copy); break;
    case kCopyDayPlan: CopyWithin(c.db.dayPlan, copy); break;
    case kCopyDetector:
        CopyWithin(c.db.vehicleDetector, copy);
        CopyWithin(c.db.enhancedDetector, copy);
    }
}

bool StoreCopySource(PanelEngine& panel) {
    panel.PanelCommitPending();
    Of(panel).work.panel.copyTo = 0;
    panel.RequestTone(Tone::KeyTaken);
    panel.RequestPaint(Paint::Screen);
    return true;
}

bool TakeTarget(PanelEngine& panel) { // false: there is nothing to copy yet
    panel.PanelCommitPending();
    return Of(panel).work.panel.copyFrom && Of(panel).work.panel.copyTo;
}

bool StoreCopyTarget(PanelEngine& panel) {
    if (!TakeTarget(panel)) return false;
    CopyProgramRecords(Of(panel));
    panel.NoteChange();
    return true;
}

bool CopyRecordReset(PanelEngine& panel) {
    return StoreCopySource(panel);
}

bool CopyRecordHandler(PanelEngine& panel) {
    if (!TakeTarget(panel)) return false;
    CopyWithin(Of(panel).db.master.systemDetectorTable, Of(panel).work.panel);
    panel.NoteChange();
    return true;
}

bool ClearCopyNumbers(PanelEngine& panel) {
    return OpenCopy(panel, {});
}

Screen CopyScreen(const char* title, int records, Routine storeSource = StoreCopySource,
                  Routine storeTarget = StoreCopyTarget) {
    return Lines(title, {Line("   From #:  @     To #:  @",
                              {Number(WORK(panel.copyFrom), records, 1).After(storeSource),
                               Number(WORK(panel.copyTo), records, 1).After(storeTarget)})});
}

} // namespace

bool OpenPhaseCopy(PanelEngine& panel) {
    return OpenCopy(panel, kCopyPhase);
}

bool OpenDetectorCopy(PanelEngine& panel) {
    return OpenCopy(panel, kCopyDetector);
}

bool OpenDayPlanCopy(PanelEngine& panel) {
    return OpenCopy(panel, kCopyDayPlan);
}

void AddCopyScreens(Screens& screens) {
    screens[171] = CopyScreen("Copy Phase Program", kPhases);
    screens[172] = CopyScreen("Copy Vehicle Detector Program", kDetectors);
    screens[173] =
        CopyScreen("Copy DayPlan Program", std::extent_v<decltype(ControllerDatabase::dayPlan)>);
    screens[188] = CopyScreen("Copy System Detector Data", kSystemDetectors, CopyRecordReset,
                              CopyRecordHandler)
                       .OnEntry(ClearCopyNumbers);
}

} // namespace caldrin
