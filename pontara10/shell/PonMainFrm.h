#pragma once
#include "Backstage.h"
#include "CommandBook.h"
#include "CommandRules.h"
#include "EditorHost.h"
#include "EditorServices.h"
#include "HCMSheets.h"
#include "MVVMControllerUnit.h"
#include "PonMainWindow.h"
#include "PonOptDM.h"
#include "PonTimeTrackerFrm.h"
#include "Progress.h"
#include "RecentDocuments.h"
#include "Ribbon.h"
#include "StatusPanel.h"
#include "TimingExchangeCommands.h"
#include <array>
#include <chrono>
#include <QTimer>

// The editor's main window. It owns the network that is being edited, shows one working window at a
// time in its panel and carries every command on its ribbon. Its code is divided by topic:
//   PonMainFrm.cpp              layout, start, title, idle work, closing
//   PonMainFrm_Windows.cpp      which working window is shown, for which node, and where
//   PonMainFrm_Selection.cpp    current node, approach, cell; several nodes; status bar
//   PonMainFrm_Ribbon.cpp       what each button may do and shows as pressed; keys
//   PonMainFrm_Display.cpp      what the map shows beside the network; view ports
//   PonMainFrm_Files.cpp        open, save, merge
//   PonMainFrm_TimeTracker.cpp  the clock beside the tabs
//   PonMainFrm_Commands.cpp     commands run; HCM sheets, user guide
class TfrmPontaraMain : public QWidget, public IMainWindow {
    Q_OBJECT
public:
    explicit TfrmPontaraMain(QWidget* parent = nullptr);
    ~TfrmPontaraMain() override;

    // Restores the window's place and shows the map; reports its steps, which are ten with those of
    // the caller.
    void Start(const std::string& file = {},
               const std::function<void(const TProgressInfo&)>& OnProgressCallback = {});
    void UpdateCaption();
    std::string NetworkFile() const; // empty for a new network

    IShellServices& Services() override { return services; }
    TimingExchangeCommands& Exchange() { return *timingExchange; }
    TdmMain& Database() { return dmMain; }
    // null while the window is being made
    class TrafficImpactCommands* TrafficImpact() const {
        return trafficImpact.get();
    }
    TdmOpt& OptResults() { return dmOpt; }

    // Commands are said in commands/RibbonCommands.cpp. What one keeps until its next use is made
    // at the first and goes with the window.
    void Run(const struct CommandInfo& command);
    template <typename Keeper> Keeper& Kept() {
        for (QObject* child : children())
            if (auto* kept = dynamic_cast<Keeper*>(child)) return *kept;
        return *new Keeper(this);
    }
    class TCNode* CurrentNode() const;
    class TSSignal* CurrentSignal() const; // the node itself, not one of its approaches

    // Working windows
    void DoOpenPropertyForm(eChildWindow kind, int node, int approach, bool saveFrame,
                            TFormView view) override;
    void DoShowPropForm(eChildWindow kind) override;
    void DoSetCurFormType(eChildWindow kind) override;
    eChildWindow DoGetCurFormType() const override { return FCurrentFormType; }
    eChildWindow DoGetUserFormType() const override { return FUserFormType; }
    TChildForm* ChildForm(eChildWindow kind) const override { return FChildForms[kind]; }
    TChildForm* GetCurrentChildForm() const { return FChildForms[FCurrentFormType]; }
    IMapWindow* Map() const; // null before the start
    void DoFrameSaveData() override;
    void DoHideChildWindows();
    void PlaceOverlayView(); // the view at the panel's right side, over the map

    // Selection
    int DoGetCurrentI() const override { return FFrameNodeId; }
    void DoSetCurrentI(int node) override { FFrameNodeId = node; }
    int DoGetCurrentD() const override { return FFrameApproachId; }
    void DoSetCurrentD(int approach) override { FFrameApproachId = approach; }
    TGridCell DoGetCurrentCell() const override { return cell; }
    void DoSetCurrentCell(const TGridCell& value) override { cell = value; }
    void DoGetCurrentArt(std::string& arterial, std::string& zone) const override;
    void DoGotoArt(const std::string& arterial, const std::string& zone) override;
    void DoToggleInt(int node) override;
    void DoSelectInts(const LineInfo& corners, bool add) override;
    void DoCopyIntList(TIntegerValuesList& nodes) const override {
        nodes.Assign(FSelectedNodeIdList);
    }
    bool DoNodeExists(int node) const override;
    std::string DoGetNetworkFileName() const override;
    std::string DoGetNetworkFilePath() const override;
    int DoFrameScaleFactor() const override;
    void DoUpdateUI() override;

    // Status bar and icons
    void DoSetStatus(const std::string& text, int32_t colour) override;
    void DoClearStatus() override;
    void DoShowCoords(const PointInfo& point) override;
    void DoClearCoords() override;
    void DoShowcapMin(bool overCapacity, bool belowMinimum, bool conflict) override;
    void DoCopyPic(const QRect& place, QPainter& canvas, int icon, bool centre,
                   QPainter::CompositionMode mode) override;
    void DoCopyPicColored(const QRect& place, QPainter& canvas, int icon, bool centre,
                          int32_t colour, QPainter::CompositionMode mode) override;

    // Ribbon and keys
    RibbonItem* Item(const std::string& name) const override { return commands.Item(name); }
    std::string KeyOf(const std::string& command) const override;
    void UpdateRibbonState();
    void FormKeyDown(uint16_t& key, Shift shift);
    void FormKeyUp(uint16_t& key, Shift shift);
    void FormKeyPress(char& character);

    // What the map shows beside the network
    void InfoBtnClick(RibbonItem* item) override;
    void DiagramChange(RibbonItem* item) override;
    void SplitButtonClick(RibbonItem* item);
    void GridInfoBtn(eGridInfo info) override;
    void SetGridInfoBtns() override;
    void DoAddToViewport(const LineInfo& corners) override;
    void DoCheckViewportMenuStatus() override;
    void BringViewportToFront(int number);
    void BringViewportsToFront();

    // Files
    bool AskSaveChanges(bool force);
    void OpenNetworkDialog(bool combined, const std::filesystem::path& folder = {});
    void OpenNetworkFile(const std::filesystem::path& file);
    // Who only reads a network, and has changed nothing, gets what its owner has saved since. False
    // when that can't be read.
    bool FollowOwner();
    void NewNetwork();
    void ShowEmptyNetwork();
    void Save();
    void SaveAs(bool combined);
    void SavePart();
    void MergeNetwork();
    void MergeTemplate(const std::filesystem::path& file,
                       const std::function<sMergeOptions(int node)>& optionsFor);
    void MergeStoredTemplate(int number); // 1 to 6
    void DescribeStoredTemplates();
    void AskForTemplate();
    void DoWriteRecentFiles(const std::string& file) override;
    void DataFileWritten(const std::filesystem::path& file);
    void DoDisableTimeTrackerButtons(bool fileTracking, bool global) override;
    void InitTimeTracker(const std::filesystem::path& file, bool readOnly);
    void RecordTimeTracker(); // starts a journal for the file
    void ResumeTimeTracker();
    void PauseTimeTracker();
    void SwitchTimeTracker(); // on or off for all files

    // Intersection analyses by the Highway Capacity Manual
    void ShowHCMSheet(HCMRequest request);
    void SavetoHCS1Click();

    void ShowUserGuide();

protected:
    void closeEvent(QCloseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    // Layout and life
    void BuildRibbon();
    void OpenFirstNetwork(const std::string& file);
    void BuildBackstage();
    void BuildTimeTracker();
    void ShowTrackedTime();
    void RenameTimeTracker(const std::filesystem::path& file);
    void BuildNodeLabel();
    void FillRecentDocuments();
    void AppIdle();
    void AfterException();
    void SampleInstances();
    void LogUse() const;

    // Working windows
    TChildForm* CreateChildWindow(eChildWindow kind);
    void ShowInFront(eChildWindow kind);
    TViewFormBase* FocusedOverlayView() const;
    bool ShowOverlaySheet(const struct ChildRequest& request, eChildWindow formerUserKind);
    void ShowOtherKind(const ChildRequest& request);
    void ShowSameKind(const ChildRequest& request);
    void MakeCurrent(const ChildRequest& request);
    template <typename Role> Role* As(eChildWindow kind) const {
        return dynamic_cast<Role*>(FChildForms[kind]);
    }

    // Selection
    CommandContext ContextOfCommands() const;
    void BeginSelectingMore();
    void ClearMultiSelection();
    void ApplyMultiSelection();
    void UpdateNodeLabel();
    static constexpr int kNodeLabelWidth = 465,
                         kNodeLabelHeight = 23; // an overlay view lies below it, as wide

    bool LoadNetwork(const std::filesystem::path& file, bool readOnly = false);
    // His file has been saved since it was opened here: no answer in passing may replace that.
    bool IsBehindOwner() const;
    bool Store(bool underNewName);
    void SaveUnderName(const std::filesystem::path& file, TCNetwork::FileFormat format);
    void ShowDataFileRead(const std::filesystem::path& file);

    // Display
    void SyncSplitButton(RibbonItem* item);
    void ResetSplitButton(RibbonItem* button);
    RibbonItem* SplitButtonOf(const RibbonItem* item) const;

    void ConnectCommands();
    bool RunKey(const CommandInfo* command);

    TdmMain dmMain; // before and after everybody who works on it
    std::unique_ptr<TrafficImpactCommands> trafficImpact;
    EditorHost host{*this};
    TSNetwork network{host};
    TdmOpt dmOpt{dmMain, network};
    CommandBook commands;
    EditorServices services{*this};
    Ribbon* ribbon;
    StatusPanel* BottomPanel;
    Backstage* backstage;
    TfrmTimeTracker timeTracker{this};
    QLabel* dxbTimeTrackerLabel = nullptr;
    TRecentDocumentsController FRecentDocumentsController;
    QFrame* pnlNodeIntersection = nullptr;
    QLabel *pnlNode = nullptr, *pnlIntersection = nullptr;
    TMVVMController& MVVMOverlayController = TMVVMController::GetInstance();

    std::array<TChildForm*, cwKinds> FChildForms{}; // the panel owns them
    eChildWindow FCurrentFormType = cwNone;
    eChildWindow FUserFormType = cwLane;
    int FFrameNodeId = 0, FFrameApproachId = 0;
    TIntegerValuesList FSelectedNodeIdList;
    std::string FCurrentArt, FCurrentZne;
    TGridCell cell;
    std::map<int, QPointer<QWidget>> FViewPorts; // by their number

    std::optional<TimingExchangeCommands> timingExchange;
    QTimer Timer1, tmrTimeTracker, tmrConcurrentUserCheck;
    std::chrono::steady_clock::time_point dtDateTimeOpened = std::chrono::steady_clock::now();
    std::vector<std::string>
        slProcessTimeList; // when the number of running programs changed, and to what
};

// The window's title for a network file; the path is cut in its middle when it is long.
std::string CaptionFor(const std::string& file, bool heldForWriting);
