#pragma once
#include <QImage>
#include <QPointer>
#include <QWidget>
#include <string_view>
#include <vector>

namespace ostrel {

class COstrelDoc;

constexpr int kResultsReady = 0, kNewIntersection = 1; // the hints of an update

class IDocView {
public:
    virtual ~IDocView() = default;
    // Read the current intersection and the rule set anew; either may be another than before, and
    // the intersection none.
    virtual void OnUpdate(IDocView* sender, int hint) = 0;
};

// A pane of the main window. It is among the document's views while both live. The frame's commands
// reach the one in front.
class DocView : public QWidget, public IDocView {
public:
    explicit DocView(COstrelDoc& document, QWidget* parent = nullptr);
    ~DocView() override;

    virtual void OnFilePrint() {}
    // For the reports: the charts of the last update, in their order, also while the view is
    // hidden.
    virtual std::vector<QImage> ChartImages() { return {}; }

protected:
    COstrelDoc& document;

private:
    QPointer<QObject> documentAlive;
};

// A control other than a text box that takes the Edit menu's commands while it, or a child of it,
// has the focus. The frame makes each command one step to undo and one analysis.
class IEditTarget {
public:
    virtual ~IEditTarget() = default;
    virtual bool CanCut() const = 0;
    virtual bool CanCopy() const = 0;
    virtual bool CanPaste() const = 0;
    virtual void OnEditCut() = 0;
    virtual void OnEditCopy() = 0;
    virtual void OnEditPaste() = 0;
};

// What the document and its views ask of the main window. Without one nothing happens.
class IMainFrame {
public:
    virtual ~IMainFrame() = default;
    // Writes the report of that stem ("Warrant2", "RawVolumes4") for the current intersection, with
    // its charts, and shows it.
    virtual void PrintReport(std::string_view /*stem*/) {}
    virtual void ShowTabByLabel(std::string_view /*label*/) {}

    virtual void UpdateTabs() {}
    // another study or another standard: the list of standards and the warrant tabs follow
    virtual void OnSyncStandard() {}
    virtual void OnDocumentStateChanged() {} // its title, its modified mark or what can be undone
    virtual void OnAnalysisStarted() {}
    virtual void OnAnalysisStep() {}
    virtual void OnAnalysisFinished() {}
};

} // namespace ostrel
