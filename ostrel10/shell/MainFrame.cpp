#include "MainFrame.h"
#include "Brindle.h"
#include "CommonExceptionsUnit.h"
#include "FormPosition.h"
#include "HTMLViewer.h"
#include "IntersectionView.h"
#include "LockKeyPanes.h"
#include "SmallControls.h"
#include "StatusView.h"
#include "StoredText.h"
#include "SummaryView.h"
#include "TabFrame.h"
#include "TextBoxes.h"
#include <QApplication>
#include <QCloseEvent>
#include <QComboBox>
#include <QProgressBar>
#include <QStatusBar>

namespace ostrel {
namespace {
constexpr const char *kCaption = "Ostrel 10", *kIdleText = "Ready", *kPlace = "MainFrame";
constexpr int kAutosaveMilliseconds = 120000;
} // namespace

CMainFrame::CMainFrame()
    : address(kCaption,
              [this](const ProgramMessage& message) { return OnProgramMessage(message); }) {
    OnCreateClient();
    CreateStatusBar();
    CreateCommands();
    CreateToolBar();
    CreateMenus();
    document.SetFrame(this);
    OnSyncStandard();
    OnDocumentStateChanged();

    address.onRaise = [this] {
        setWindowState(windowState() & ~Qt::WindowMinimized);
        raise();
        activateWindow();
    };
    connect(&autosave, &QTimer::timeout, this, [this] { Guarded([this] { OnTimer(); }); });
    autosave.start(kAutosaveMilliseconds);
    LoadFormPosition(*this, kPlace);
}

CMainFrame::~CMainFrame() {
    disconnect(qApp, nullptr, this, nullptr);
    document.SetFrame(nullptr);
    delete takeCentralWidget(); // the views end before their document
}

void CMainFrame::OnCreateClient() {
    resize(1280, 820);
    auto* splitter = new CThinSplitterWnd;
    intersectionView = new IntersectionView(document, splitter);
    tabFrame = new TabFrame(document, splitter);
    splitter->setStretchFactor(1, 1);
    splitter->setChildrenCollapsible(false);
    splitter->setSizes({width() / 5, width() - width() / 5});
    setCentralWidget(splitter);
    printer = std::make_unique<ReportPrinter>(document, *tabFrame);
}

void CMainFrame::CreateStatusBar() {
    statusText = new QLabel(kIdleText);
    progressBar = new QProgressBar;
    progressBar->setTextVisible(false);
    progressBar->setFixedSize(200, statusText->sizeHint().height() - 2);
    statusBar()->addWidget(statusText);
    statusBar()->addWidget(progressBar);
    statusBar()->addPermanentWidget(new LockKeyPanes);
    progressBar->hide();
}

// ---- what the document asks ----

void CMainFrame::ShowTabByLabel(std::string_view label) {
    tabFrame->ShowTabByLabel(ShownText(label));
}

void CMainFrame::UpdateTabs() {
    tabFrame->UpdateTabs();
}

void CMainFrame::OnSyncStandard() {
    standardCombo->setCurrentIndex(std::max(0, standardCombo->findData(GetWarrantRuleSetMode())));
    const QWidget* keys = focusWidget();
    tabFrame->RemoveWarrantTabs();
    if (focusWidget() != keys) intersectionView->setFocus(); // else the next box of another page
}

void CMainFrame::OnDocumentStateChanged() {
    UpdateFrameTitle();
    UpdateCommands();
}

void CMainFrame::UpdateFrameTitle() {
    const std::string caption = kCaption + (" - " + document.GetTitle());
    if (caption == windowTitle().toStdString()) return;
    setWindowTitle(QString::fromStdString(caption));
    address.SetTitle(caption);
}

void CMainFrame::StartProgress(const QString& text, int steps) {
    statusText->setText(text);
    progressBar->setRange(0, std::max(steps, 1));
    progressBar->setValue(0);
    progressBar->show();
}

void CMainFrame::OnAnalysisStarted() {
    StartProgress("Analyzing", static_cast<int>(WarrantRows().size()));
}

void CMainFrame::OnAnalysisStep() {
    progressBar->setValue(progressBar->value() + 1);
}

void CMainFrame::OnAnalysisFinished() {
    progressBar->hide();
    statusText->setText(kIdleText);
}

// ---- other programs, time and the end ----

int CMainFrame::OnProgramMessage(const ProgramMessage& message) {
    if (message.number != kImportNetworkMessage) return 0;
    if (!QApplication::activeModalWidget()) return OnOpenCombinedFile(message.text);
    OpenWhenNoDialogShows(message.text); // the dialog may be at work on the open study
    return 1;
}

void CMainFrame::OpenWhenNoDialogShows(const std::string& file) {
    QTimer::singleShot(250, this, [this, file] {
        if (QApplication::activeModalWidget())
            OpenWhenNoDialogShows(file);
        else
            OnOpenCombinedFile(file);
    });
}

int CMainFrame::OnOpenCombinedFile(const std::string& file) {
    bool settled = false;
    Guarded([&] {
        StoreWhatIsTyped(*this);
        settled = files.TakeOver(file);
    });
    return settled;
}

void CMainFrame::OnTimer() {
    // long notes are worth keeping before they are done
    tabFrame->GetSummaryView()->statusView->viewer->CommitFocusedEdit();
    files.AutosaveStudy();
}

void CMainFrame::KeepWork() {
    Guarded([this] { StoreWhatIsTyped(*this); }); // the study is saved even if this fails
    files.AutosaveStudy();
    files.AwaitAutosave();
}

void CMainFrame::closeEvent(QCloseEvent* event) {
    event->ignore();
    Guarded([&] {
        StoreWhatIsTyped(*this);
        if (!files.SaveModified()) return;
        autosave.stop();
        files.OnCloseDocument();
        CloseBrindle();
        SaveFormPosition(*this, kPlace);
        event->accept();
    });
}

} // namespace ostrel
