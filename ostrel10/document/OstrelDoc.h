#pragma once
#include "DocView.h"
#include "UndoManager.h"
#include "WarrantRuleSet.h"
#include <filesystem>
#include <QTimer>

namespace ostrel {

// The open study and its current intersection. Every change of the study asks for an analysis,
// which takes one warrant in each idle turn of the window's thread and ends by updating the views.
// Its files are StudyFiles' business.
class COstrelDoc : public QObject {
public:
    COstrelDoc(); // with an empty study
    ~COstrelDoc() override;

    Study* GetStudy() const { return study.get(); } // never null
    // Another study in place of this one, with its standard and its first intersection, and nothing
    // to undo.
    void Adopt(std::shared_ptr<Study> opened);

    // one of the study's, or null
    Intersection* GetCurrentIntersection() const { return currentIntersection; }
    // evaluates it, updates the other views
    void SetCurrentIntersection(IDocView* sender, Intersection* intersection);
    bool IntersectionIdExists(int32_t id) const { return study->FindIntersection(id) != nullptr; }
    int32_t NextFreeIntersectionId() const;

    void OnModelChanged(); // runs by itself after every event of the study; call it after changes
                           // that fired none
    // Both nest. While either is on, changes are not answered; the end of a batch answers them
    // once.
    void SetBatchEdit(bool on);
    void SetUpdatesSuspended(bool on);

    bool IsModified() const { return modified; }
    void SetModifiedFlag(bool isModified = true);
    const std::string& GetTitle() const { return title; } // its file, or "Untitled"; UTF-8
    std::filesystem::path GetFolder() const {             // empty without a file
        return std::filesystem::path(title).parent_path();
    }
    void SetTitle(std::string newTitle);

    void AddView(IDocView& view) { views.push_back(&view); }
    void RemoveView(IDocView& view) { std::erase(views, &view); }
    void UpdateAllViews(IDocView* sender, int hint);
    IMainFrame& Frame() const { return *frame; }
    void SetFrame(IMainFrame* mainFrame) { frame = mainFrame ? mainFrame : &noFrame; }

    void FinishAnalysis(); // now, for who can't wait for idle time

    bool needsAnalysis = false, analysisRunning = false;

private:
    void OnIdle();
    bool HasCurrentIntersectionInStudy() const;
    void Evaluate(Warrant warrant);

    std::shared_ptr<Study> study;
    Subscription studyChanges;
    Intersection* currentIntersection = nullptr;
    int updatesSuspended = 0, batchEdit = 0;
    bool modified = false, dataErrorShown = false;
    std::string title = "Untitled";
    std::vector<IDocView*> views;
    IMainFrame noFrame, *frame = &noFrame;
    QTimer idle;
    size_t nextWarrant = 0;
};

// One edit of the user's: one step to undo and one analysis, however many changes it makes.
class BatchEdit {
public:
    explicit BatchEdit(COstrelDoc& document);
    ~BatchEdit();
    BatchEdit(const BatchEdit&) = delete;
    BatchEdit& operator=(const BatchEdit&) = delete;

private:
    COstrelDoc& document;
};

} // namespace ostrel
