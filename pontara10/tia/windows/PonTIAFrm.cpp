#include "PonTIAFrm.h"
#include "CommonExceptionsUnit.h"
#include "PictureStore.h"
#include "PonMainWindow.h"
#include "PonProgressWindow.h"
#include "PonTIADevelopmentFrm.h"
#include "PonTIAIntegrationDM.h"
#include "PonTIAIntegrityThreadUnit.h"
#include "Prompts.h"
#include "WaitCursor.h"
#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QShortcut>
#include <QToolBar>
#include <QToolButton>

namespace {

class TfrmTIAInfo : public SuiteDialog {
public:
    explicit TfrmTIAInfo(const std::vector<std::string>& lines)
        : SuiteDialog(nullptr, "TIA Integrity Information") {
        auto* lbInfo = new QListWidget;
        lbInfo->setSelectionMode(QAbstractItemView::NoSelection);
        lbInfo->setWordWrap(true);
        for (const std::string& line : lines) lbInfo->addItem(QString::fromStdString(line));
        auto* rows = new QVBoxLayout(this);
        rows->addWidget(lbInfo);
        rows->addWidget(OkCancelButtons("OK", ""));
        resize(620, 320);
    }
};

} // namespace

TfrmTIA::TfrmTIA(IMainWindow& main, TrafficImpactStudy& trafficImpact)
    : SuiteDialog(nullptr, Qt::Window), TIAWorkspace(trafficImpact.dmTIA, *main.FLoadedNetwork),
      MapPanel1(new TMapPanel6), Main(main), study(trafficImpact),
      scenariosShownAtOpening(FNet.bScenarioInclude), mapArea(new QWidget) {
    mapSettings.LoadColors();
    auto* rows = new QVBoxLayout(this);
    auto* mapAlone = new QVBoxLayout(mapArea);
    for (QBoxLayout* layout : {rows, mapAlone}) {
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(0);
    }
    rows->addWidget(BuildToolBar());
    rows->addWidget(mapArea, 1);
    mapAlone->addWidget(MapPanel1);
    pnlHarbek = new TripGenerationPane(mapArea, *this);
    pnlOrigin = new SitePointsPane(mapArea, *this);
    pnlRouting = new RoutingPane(mapArea, *this);
    pnlTripDist = new TripDistributionPane(mapArea, *this);
    pnlTripAssn = new TripAssignmentPane(mapArea, *this);
    new QShortcut(Qt::CTRL | Qt::Key_F2, pnlHarbek, [this] { pnlHarbek->btnOK->click(); });
    setMinimumSize(805, 500);
    resize(1280, 800);
    ConnectMap();

    dmTIA.PossMove = DoBuildMovementTable(FNet);
    DoLoadDevelopmentList(0);
    DoEnableButtons();
}

TfrmTIA::~TfrmTIA() {
    MapPanel1->OnZoomMap = nullptr;
    delete mapArea; // the panes use the workspace to their end
    dmTIA.PossMove = {};
}

void TfrmTIA::CheckIntegrity() {
    const std::vector<std::string> lines = ::CheckIntegrity(dmTIA, FNet);
    DoEnableButtons();
    if (!lines.empty()) TfrmTIAInfo(lines).exec();
}

// ---- tool bar ----

QAction* TfrmTIA::AddTool(QToolBar& bar, const char* picture, const QString& caption,
                          const QString& hint, std::function<void()> command) {
    QAction* tool = bar.addAction(Picture(picture), caption, this,
                                  [this, command = std::move(command)] { Command(command); });
    tool->setToolTip(hint);
    return tool;
}

QToolBar* TfrmTIA::BuildToolBar() {
    auto* bar = new QToolBar;
    bar->setIconSize({24, 24});
    bar->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    bar->setStyleSheet("QToolBar{background:white;border:0;border-bottom:1px solid "
                       "#d3d8dd;padding:3px;spacing:2px}");
    dxDevelopments =
        AddTool(*bar, "traffic-impact", "Manage Developments",
                "Add, Delete, and Modify Developments", [this] { dxDevelopmentsClick(); });
    dxTGBarBtn = AddTool(*bar, "trip-generation", "Trip Generation", "Input Trip Volumes",
                         [this] { pnlHarbek->Open(); });
    dxODBarButton = AddTool(*bar, "origins-driveways", "Origins / Driveways",
                            "Define Origin and Destination Points", [this] { pnlOrigin->Open(); });
    bar->addSeparator();
    dxRoutingBarButton = AddTool(*bar, "routing", "Routing", "View or Update Routes",
                                 [this] { pnlRouting->Open(); });
    dxVolDistBarButton =
        AddTool(*bar, "trip-distribution", "Trip Distribution",
                "View or Adjust Distribution Percentages", [this] { pnlTripDist->Open(); });
    dxTripAssignBarButton =
        AddTool(*bar, "trip-assignment", "Trip Assignment",
                "View Volume Assignments, Set Future Scenarios, and Choose Developments to Analyze",
                [this] { pnlTripAssn->Open(); });
    bar->addSeparator();
    bar->addWidget(cboDevelopment = new QComboBox);
    cboDevelopment->setFixedWidth(154);
    cboDevelopment->setToolTip("The development that the panes show");
    connect(cboDevelopment, &QComboBox::activated, this,
            [this] { Command([this] { DoChangeDevelopment(); }); });
    bar->addSeparator();
    btnSaveClose = AddTool(*bar, "save", "Save and Close", "Put the trips on the network and close",
                           [this] { btnSaveCloseClick(); });
    bar->addSeparator();
    AddMapTools(*bar);
    return bar;
}

void TfrmTIA::Command(const std::function<void()>& command) {
    Guarded(command);
    Guarded([this] {
        DoEnableButtons();
        DoDrawMap();
    });
}

TIAPane* TfrmTIA::OpenPane() const {
    for (TIAPane* pane : std::initializer_list<TIAPane*>{pnlHarbek, pnlOrigin, pnlRouting,
                                                         pnlTripDist, pnlTripAssn})
        if (!pane->isHidden()) return pane;
    return nullptr;
}

void TfrmTIA::DoEnableButtons() {
    const bool noPane = !OpenPane(), chosen = noPane && FCurDev.ID > 0;
    cboDevelopment->setEnabled(noPane);
    dxDevelopments->setEnabled(noPane);
    for (QAction* tool : {dxTGBarBtn, dxODBarButton}) tool->setEnabled(chosen);
    const bool complete = chosen && dmTIA.GetIsOriginDrivewayValidRecs(FCurDev.ID);
    for (QAction* tool : {dxRoutingBarButton, dxVolDistBarButton, dxTripAssignBarButton})
        tool->setEnabled(complete);
    if (noPane && !cboDevelopment->hasFocus()) MapPanel1->setFocus();
    MapPanel1SetStatus();
}

// ---- developments ----

void TfrmTIA::DoLoadDevelopmentList(int DevID) {
    cboDevelopment->clear();
    for (const TDevelopment& development : dmTIA.dmTIADevelopment.Developments()) {
        cboDevelopment->addItem(QString::fromStdString(development.Name), development.ID);
        if (development.ID == DevID) cboDevelopment->setCurrentIndex(cboDevelopment->count() - 1);
    }
    DoChangeDevelopment();
}

// The panes read what they show when they open.
void TfrmTIA::DoChangeDevelopment() {
    FCurDev = dmTIA.dmTIADevelopment.GetDev(cboDevelopment->currentData().toInt());
    DoSetCaption(cboDevelopment->currentText());
}

void TfrmTIA::DoSetCaption(const QString& development) {
    setWindowTitle("Pontara 10 - Traffic Impact Analysis : " + development);
}

void TfrmTIA::dxDevelopmentsClick() {
    TfrmTIADeveloment dialog(this, dmTIA.dmTIADevelopment, FCurDev.ID);
    const int titleBar = geometry().top() - frameGeometry().top();
    dialog.setGeometry({mapArea->mapToGlobal(QPoint(1, 1 + titleBar)), dialog.size()});
    dialog.exec();
    DoLoadDevelopmentList(dialog.SelectedDevID());
}

void TfrmTIA::DoCalcRoutes() {
    std::string changes;
    {
        const WaitCursor waiting;
        TProgressWindow FProgressWindow(this);
        FProgressWindow.HideCancelButton();
        FProgressWindow.SetTitle("TIA");
        FProgressWindow.SetLabel(1, "Calculating Routes...");
        FProgressWindow.SetNumberOfProgressBarsShown(1);
        FProgressWindow.show();
        for (const std::string& line : Trips().DoCalcRoutes(FProgressWindow))
            changes += (changes.empty() ? "" : "\n") + line;
    }
    if (!changes.empty()) Tell(changes);
}

// ---- closing ----

// What an open pane shows is saved too. After an error the window stays, and with it the user's
// work.
void TfrmTIA::btnSaveCloseClick() {
    if (TIAPane* pane = OpenPane(); pane && !pane->Finish()) return;
    DoCalcVolumesToBeSentBackToPontara();
    accept();
}

void TfrmTIA::DoCalcVolumesToBeSentBackToPontara() {
    const WaitCursor waiting;
    CalcMovementVolumes(dmTIA, FNet);
    study.SaveTIAFile(FNet);
}

void TfrmTIA::reject() {
    Command([this] {
        const int answer = AskToSave("Do you want to save your TIA data before exiting?");
        if (answer == mrCancel) return;
        if (answer == mrYes) return btnSaveCloseClick();
        SuiteDialog::reject(); // first: an edit that loses the focus still stores what it holds
        DoReloadTIAFile();
    });
}

void TfrmTIA::DoReloadTIAFile() {
    study.ReadStudy(FNet.mTIALines);
    FNet.bScenarioInclude = scenariosShownAtOpening;
}
