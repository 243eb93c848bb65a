#pragma once
#include "Backstage.h"
#include "KeyTips.h"
#include "OptionsSheet.h"
#include "ProgramMessages.h"
#include "Quillon3DView.h"
#include "RecentPage.h"
#include <QStatusBar>

namespace orvik {

// The viewer's main window: the ribbon with its panels, the view and the status bar.
class MainFrame : public QWidget, private Listener {
public:
    MainFrame();
    ~MainFrame() override;

    void Start(const std::filesystem::path& file); // shows the window; the file may be empty
    bool OpenDocumentFile(const std::filesystem::path& file);
    int OnOpenFromSimulation(const ProgramMessage& message);
    bool SaveModified(); // asks what to save before the program ends; false: its user has cancelled

    void SetPanelsEnabled(bool enabled);
    void ShowOptions();
    void ApplyOptions(const FrameOptions& wanted);
    const FrameOptions& Options() const { return options; }
    void SetColorScheme(int index);

    RibbonItem* Command(const QString& name) const { return findChild<RibbonItem*>(name); }
    Quillon3DView& View() { return *view; }
    QString StatusText() const { return status->text(); }

    const Panels panels;

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    struct CommandInfo {
        const char *name, *caption, *picture;
        std::function<void()> action;
        std::function<bool()> enabled, ticked; // none: always, and never
        const char *shortcut = "", *hint = "";
    };

    RibbonItem* AddCommand(CommandInfo info);
    void CreateCommands();
    std::vector<CommandInfo> FileCommands();
    std::vector<CommandInfo> AnimateCommands();
    void UpdateCommands();
    void CreateRibbonBar();
    void CreateBackstage();
    void CreateClassicFileMenu();
    QWidget* CreateStatusBar();
    void OnFileOpen();
    void OnFilePrint();
    void FollowDocument();

    std::unique_ptr<Quillon3DView> view;
    SingleDocument files;
    ProgramWindow address;
    FrameOptions options;
    std::vector<CommandCategory> categories;
    std::vector<std::pair<RibbonItem*, CommandInfo>> commands;
    Ribbon* mRibbonBar;
    RibbonPage* customTab = nullptr;
    KeyTips* keyTips = nullptr;
    Backstage* backstage;
    RecentPage* recentPage;
    QMenu* classicMenu;
    QLabel* status;
};

} // namespace orvik
