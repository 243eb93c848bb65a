#pragma once
#include "OstrelDoc.h"
#include "ProgramMessages.h"
#include "ReportPrinter.h"
#include "StudyFiles.h"
#include <QMainWindow>

class QComboBox;
class QLabel;
class QProgressBar;

namespace ostrel {

class TabFrame;

// The main window: the list of intersections beside the tab frame. Other programs find it by
// "Ostrel 10", with which its caption always begins.
class CMainFrame : public QMainWindow, public IMainFrame {
public:
    CMainFrame();
    ~CMainFrame() override;

    COstrelDoc& Document() { return document; }
    StudyFiles& Files() { return files; }
    TabFrame& Tabs() { return *tabFrame; }
    QAction* Command(const char* name) const; // by the name of its handler: "OnFileNew"

    // the main program's network; 0 when it was not opened
    int OnOpenCombinedFile(const std::string& file);
    void OnTimer();  // the autosave
    void KeepWork(); // for the next start, with what is being typed

    void PrintReport(std::string_view stem) override { printer->PrintReport(stem); }
    void ShowTabByLabel(std::string_view label) override;
    void UpdateTabs() override;
    void OnSyncStandard() override;
    void OnDocumentStateChanged() override;
    void OnAnalysisStarted() override;
    void OnAnalysisStep() override;
    void OnAnalysisFinished() override;

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    void OnCreateClient();
    void CreateStatusBar();
    void UpdateFrameTitle();
    void StartProgress(const QString& text, int steps);
    int OnProgramMessage(const ProgramMessage& message);
    void OpenWhenNoDialogShows(const std::string& file);

    // MainFrame_Commands.cpp
    struct CommandRow;
    std::vector<CommandRow> CommandRows();
    void CreateCommands();
    void CreateMenus();
    void CreateToolBar();
    void UpdateCommands();
    void UpdateRecentFiles();
    void OnStandardChanged();
    void OnMultipleReports();
    void OnNextPane();

    COstrelDoc document;
    StudyFiles files{document};
    ProgramWindow address;
    QWidget* intersectionView = nullptr;
    TabFrame* tabFrame = nullptr;
    std::unique_ptr<ReportPrinter> printer;
    QToolBar* toolBar = nullptr;
    QComboBox* standardCombo = nullptr;
    QLabel* statusText = nullptr;
    QProgressBar* progressBar = nullptr;
    std::vector<QAction*> recentFiles;
    std::vector<std::pair<QAction*, std::function<bool()>>> enablings;
    QTimer autosave;
};

} // namespace ostrel
