#pragma once
#include "BaseForm.h"
#include "ProjectFiles.h"
#include "Reports.h"
#include "ResultView.h"
#include <QMainWindow>

namespace harbek {

// The program's one window: the project's particulars above its tree and the results of the
// selected node.
class TfrmMain : public QMainWindow {
public:
    explicit TfrmMain(TdmData& module); // which must outlive it
    ~TfrmMain() override;

    bool SaveWork(); // asks what to save before the program ends; false: its user has cancelled
    // of the command line, without the program's name
    void Start(const std::vector<std::string>& arguments);
    std::unique_ptr<QMenu> MenuOf(const TreeNode& node); // the tree's pop-up menu

    ProjectFiles files;
    ProjectTree* Tree;
    ResultView* results;

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    using Command = std::function<void()>;

    // ---- Main.cpp: the frame and what it shows ----
    QWidget* ProjectPanel();
    QWidget* TreePanel();
    void MakeStatusBar();
    QPushButton* Button(const QString& caption, const QString& hint, const Command& command);
    void DoSetupForm();
    void DoUpdateForm();
    void DoUpdateProject();
    void TreeChange();
    // selects the first of these that is there
    void Rebuild(int openLevels, std::initializer_list<TreeNode> wanted);
    void Recompute();

    // ---- Main_Commands.cpp ----
    void MakeFileMenu();
    void MakeOptionsMenu();
    void MakeReportsMenu();
    void MakeHelpMenu();
    QAction* AddItem(QMenu* menu, const QString& caption, const Command& command,
                     const QString& hint = {});
    void ListRecentFiles(QMenu* menu, QAction* before);

    void ConfigureAlternatives();
    void ConfigurePhases();
    void AddLandUse();
    void EditLandUse(const TreeNode& node);
    void CopyLandUse(TreeNode node);
    void DeleteLandUse(const TreeNode& node);
    void EditPassBy(Id landUse);
    void EditNotes(NotePlace about);

    void Report(const std::function<TripReport(TfrmReports&)>& prepare) {
        ShowReport(this, dmData, prepare);
    }
    void SummaryReports(ResultLevel scope);
    void CaptureReport(const Scope& scope);
    void DrivewayReport(Scope scope);
    void TimeReport(const TreeNode& node);
    Scope CurrentAlternative() const {
        return {ResultLevel::Alternative, dmData.FProject.CurrentAlt};
    }

    TdmData& dmData;
    FormHabits habits;
    std::array<QLabel*, 6> particulars{};
    QLabel *statusAlternative = PlainLabel(), *statusPhase = PlainLabel();
    QList<QAction*> recentItems, projectItems; // the latter need an open project
};

} // namespace harbek
