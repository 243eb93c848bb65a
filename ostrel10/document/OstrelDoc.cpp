#include "OstrelDoc.h"
#include "CommonExceptionsUnit.h"
#include "Prompts.h"

namespace ostrel {

COstrelDoc::COstrelDoc() {
    connect(&idle, &QTimer::timeout, this, [this] { Guarded([this] { OnIdle(); }); });
    Adopt(std::make_shared<Study>());
}

COstrelDoc::~COstrelDoc() {
    GetWarrantRuleSet().SetIntersection(nullptr);
    GetUndoManager().Clear();
}

void COstrelDoc::Adopt(std::shared_ptr<Study> opened) {
    // lives until no view shows it
    const std::shared_ptr<Study> former = std::exchange(study, std::move(opened));
    studyChanges = study->Subscribe([this] { OnModelChanged(); });
    currentIntersection = nullptr;
    dataErrorShown = false;
    SetWarrantRuleSetMode(study->MUTCDMode.value);
    frame->OnSyncStandard();
    SetCurrentIntersection(nullptr, study->intersections.GetAt(0));
    GetUndoManager().Clear();
    frame->OnDocumentStateChanged();
}

void COstrelDoc::SetCurrentIntersection(IDocView* sender, Intersection* intersection) {
    currentIntersection = intersection;
    GetWarrantRuleSet().SetIntersection(intersection);
    frame->UpdateTabs();
    for (const WarrantRow& row : WarrantRows()) Evaluate(row.warrant);
    UpdateAllViews(sender, kNewIntersection);
    frame->OnDocumentStateChanged();
}

// Only a study file can leave a flag unset. Its user hears of it once, and can then set it in the
// approach grid.
void COstrelDoc::Evaluate(Warrant warrant) {
    if (!currentIntersection || !Includes(*currentIntersection, warrant)) return;
    try {
        GetWarrantRuleSet().Evaluate(warrant);
    } catch (const PropertyException& error) {
        if (!std::exchange(dataErrorShown, true))
            QTimer::singleShot(0, this, [text = error.Message] {
                Prompts().Message({.text = text, .type = mtError});
            });
    }
}

void COstrelDoc::UpdateAllViews(IDocView* sender, int hint) {
    for (IDocView* view : std::vector(views)) {
        if (view == sender || !std::ranges::count(views, view)) continue;
        try {
            view->OnUpdate(sender, hint);
        } catch (const PropertyException&) {
        } // the evaluation has told of it; the other views still have to follow
    }
}

int32_t COstrelDoc::NextFreeIntersectionId() const {
    int32_t free = 1;
    for (const int32_t id : study->GetSortedIntersectionIds())
        if (id == free) ++free;
    return free;
}

bool COstrelDoc::HasCurrentIntersectionInStudy() const {
    return study->intersections.FindIf(
        [this](const Intersection& each) { return &each == currentIntersection; });
}

void COstrelDoc::OnModelChanged() {
    if (updatesSuspended || batchEdit) return;
    const bool otherStandard = study->MUTCDMode.Differs(GetWarrantRuleSetMode());
    if (otherStandard) {
        SetWarrantRuleSetMode(study->MUTCDMode.value);
        frame->OnSyncStandard();
    }
    Intersection* shown =
        HasCurrentIntersectionInStudy() ? currentIntersection : study->intersections.GetAt(0);
    if (otherStandard || shown != currentIntersection)
        SetCurrentIntersection(nullptr, shown);
    else
        frame->UpdateTabs();
    needsAnalysis = true;
    idle.start();
    SetModifiedFlag();
}

void COstrelDoc::SetBatchEdit(bool on) {
    batchEdit = std::max(0, batchEdit + (on ? 1 : -1));
    if (!on) OnModelChanged();
}

void COstrelDoc::SetUpdatesSuspended(bool on) {
    updatesSuspended = std::max(0, updatesSuspended + (on ? 1 : -1));
}

void COstrelDoc::SetModifiedFlag(bool isModified) {
    modified = isModified;
    frame->OnDocumentStateChanged();
}

void COstrelDoc::SetTitle(std::string newTitle) {
    title = std::move(newTitle);
    frame->OnDocumentStateChanged();
}

void COstrelDoc::OnIdle() {
    if (!analysisRunning || nextWarrant == WarrantRows().size()) {
        if (!std::exchange(needsAnalysis, false)) {
            idle.stop();
            if (!std::exchange(analysisRunning, false)) return;
            frame->OnAnalysisFinished();
            return UpdateAllViews(nullptr, kResultsReady);
        }
        nextWarrant = 0;
        analysisRunning = true;
        frame->OnAnalysisStarted();
    }
    GetWarrantRuleSet().SetIntersection(currentIntersection);
    Evaluate(WarrantRows()[nextWarrant++].warrant);
    frame->OnAnalysisStep();
}

void COstrelDoc::FinishAnalysis() {
    while (needsAnalysis || analysisRunning) OnIdle();
}

BatchEdit::BatchEdit(COstrelDoc& document) : document(document) {
    document.SetBatchEdit(true);
    GetUndoManager().BeginGroup();
}

BatchEdit::~BatchEdit() {
    GetUndoManager().EndGroup();
    Guarded([this] { document.SetBatchEdit(false); });
}

} // namespace ostrel
