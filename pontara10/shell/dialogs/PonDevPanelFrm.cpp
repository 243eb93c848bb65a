#include "PonDevPanelFrm.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "PonMainFrm.h"
#include "PonNodeSUnit.h"
#include "Prompts.h"
#include "Serializer.h"
#include "SqlConnection.h"
#include "StoredText.h"
#include <QtWidgets>

namespace {

constexpr const char* kShippedAccessCode = "NxrnecnCT";

using Group = const TSLaneGroup&;
using Figures = std::vector<std::pair<const char*, double (*)(Group)>>;

template <int scenario> double Volume(Group g) {
    return g.adjVols[scenario];
}
template <auto field> double Field(Group g) {
    return g.*field;
}
template <SIM_ProtPermPhaseType use> double TurnFactor(Group g) {
    return 1e-6 * OverridableValue(g.mFfLT1000[use]) * OverridableValue(g.mFfRT1000);
}

const Figures kVolumes = {{"10thPercentile", Volume<1>},
                          {"30thPercentile", Volume<2>},
                          {"50thPercentile", Volume<3>},
                          {"70thPercentile", Volume<4>},
                          {"90thPercentile", Volume<5>}};
const Figures kSaturation = {
    {"FinalSatFlow", [](Group g) -> double { return g.GetSatFlowRatePerm(); }},
    {"BaseSatFLow", Field<&TSLaneGroup::mIdealFlow>},
    {"NumberOfLanes", Field<&TSLaneGroup::mLaneGroupLanesNumber>},
    {"AdjFactorForLaneWidth", Field<&TSLaneGroup::mLaneWidthFactor>},
    {"AdjFactorForHeavyVeh", Field<&TSLaneGroup::mHeavyVehFactor>},
    {"AdjFactorForApproachGrade", Field<&TSLaneGroup::mApproachGradeFactor>},
    {"AdjFactorForParkingActivity", Field<&TSLaneGroup::mParkingFactor>},
    {"AdjFactorForBlockingEffectBuses", Field<&TSLaneGroup::mBusBlockingFactor>},
    {"AdjFactorForAreaType", Field<&TSLaneGroup::mAreaTypeFactor>},
    {"AdjFactorForLaneUtilization", [](Group g) { return g.GetLaneUtilFactor(); }},
    {"AdjFactorForLeftTurnsPROT", TurnFactor<SIM_PROTECTED>},
    {"AdjFactorForLeftTurnsPERM", TurnFactor<SIM_PERMITTED>},
    {"AdjFactorForRightTurns", [](Group g) { return TurnFactor<SIM_PROTECTED>(g) * g.FRPB; }},
    {"AdjFactorForPedForLeft", [](Group g) -> double { return g.FLPB; }},
    {"AdjFactorForPedBikeForRight", [](Group g) -> double { return g.FRPB; }}};

void ShowRows(QTableWidget& table, const QStringList& headers,
              const std::vector<QStringList>& rows) {
    table.setEditTriggers(QAbstractItemView::NoEditTriggers);
    table.setColumnCount(static_cast<int>(headers.size()));
    table.setHorizontalHeaderLabels(headers);
    table.setRowCount(static_cast<int>(rows.size()));
    for (int row = 0; row < table.rowCount(); ++row)
        for (int column = 0; column < table.columnCount(); ++column)
            table.setItem(row, column, new QTableWidgetItem(rows[row][column]));
    table.resizeColumnsToContents();
}

void ShowFigures(QTableWidget& table, const Figures& figures, const TSSignal* signal) {
    QStringList headers{"LaneGroup"};
    for (const auto& [name, of] : figures) headers << name;
    std::vector<QStringList> rows;
    if (signal)
        ForEachLaneGroup(*signal, [&](Group group) {
            rows.push_back({ShownText(group.GetMovementString(group.mLaneGroupDirection))});
            for (const auto& [name, of] : figures) rows.back() << QString::number(of(group));
        });
    ShowRows(table, headers, rows);
}

#define FIELD(name) DescribeField<TCApproach, &TCApproach::name>(#name)
constexpr FieldDescription kApproachFields[] = {FIELD(mApproachName),
                                                FIELD(mAppDestinNodeId),
                                                FIELD(mApproachId),
                                                FIELD(mAppSourceNodeId),
                                                FIELD(mReverseApproachId),
                                                FIELD(mApproachSpeed),
                                                FIELD(PercMidBlock),
                                                FIELD(mGrade),
                                                FIELD(mInputApproachLanesNumberPlus1),
                                                FIELD(appHeadway),
                                                FIELD(RightRadius),
                                                FIELD(mRightTurnAddedLanesNumber),
                                                FIELD(mInputLinkOffset),
                                                FIELD(CWWidth),
                                                FIELD(TWLTL),
                                                FIELD(mApproachFlags),
                                                FIELD(mConflictingCircleLanesDiff),
                                                FIELD(mPedVolumeCrossingLeg),
                                                FIELD(mNewApproachLanesNumber)};
#undef FIELD
constexpr ClassDescription kApproachClass{"TCApproach", kApproachFields};

// Controls in a row, above those that fill the page.
QWidget* Page(std::initializer_list<QWidget*> controls, std::initializer_list<QWidget*> contents) {
    auto* page = new QWidget;
    auto* rows = new QVBoxLayout(page);
    auto* row = new QHBoxLayout;
    for (QWidget* control : controls) row->addWidget(control);
    row->addStretch();
    rows->addLayout(row);
    for (QWidget* content : contents) rows->addWidget(content, 1);
    rows->addStretch();
    return page;
}

} // namespace

void OpenTestPanel(TfrmPontaraMain& main) {
    const QString code =
        ShownText(Settings().ReadString("TestPanel", "AccessCode", kShippedAccessCode));
    if (code.isEmpty() || QInputDialog::getText(&main, "Enter Password", "Enter Password",
                                                QLineEdit::Password) != code)
        return;
    if (!main.CurrentNode()) {
        Prompts().Message({"Please open an intersection property window."});
        return;
    }
    auto* panel = dynamic_cast<TDevPanelFrm*>(main.findChild<QDialog*>("DevPanel"));
    if (!panel) panel = new TDevPanelFrm(&main, *main.FLoadedNetwork, main.Database().conSqlite);
    panel->InitData(main.DoGetCurrentI());
    panel->show();
}

TDevPanelFrm::TDevPanelFrm(QWidget* owner, TCNetwork& network, SqlConnection& database)
    : SuiteDialog(owner), oNetwork(network), currentNode(new QLabel), lastRefresh(new QLabel),
      memTblVolumePercentile(new QTableWidget), memTblSatFlowBreakout(new QTableWidget),
      buckets(new QListWidget) {
    setObjectName("DevPanel");
    auto* tabs = new QTabWidget;
    tabs->addTab(BuildVolumesTab(), "Percentile Volumes");
    tabs->addTab(Page({}, {memTblSatFlowBreakout}), "Saturated Flow Breakout");
    tabs->addTab(BuildApproachTab(), "Approach Data");
    tabs->addTab(BuildSqlTab(database), "SQlite");
    tabs->addTab(Page({new QPushButton("Set IsSettingUp = True")}, {}), "Aux");
    tabs->addTab(BuildExchangeTab(), "ATMS Integration");
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->addWidget(Page(
        {CommandButton("Get Selected Node", "Read its figures again",
                       [this] { InitData(iNodeID); }),
         CommandButton("     Previous Node", "The next lower number", [this] { StepNode(-1); }),
         CommandButton("     Next Node", "The next higher number", [this] { StepNode(1); }),
         currentNode, lastRefresh},
        {tabs}));
    resize(900, 560);
}

void TDevPanelFrm::InitData(int NodeID) {
    TCNode* oNode = oNetwork.NetNode(iNodeID = NodeID);
    setWindowTitle(oNode ? "Pontara Test Panel" : "Pontara Test Panel - No Node Selected");
    ShowFigures(*memTblVolumePercentile, kVolumes, AsSignal(oNode));
    ShowFigures(*memTblSatFlowBreakout, kSaturation, AsSignal(oNode));
    if (!oNode) return;
    currentNode->setText("Current Node: " + QString::number(NodeID));
    lastRefresh->setText(
        ShownText("Last Refresh: " + FormatDateTime("mm/dd/yyyy hh:nn:ss", Now())));
}

void TDevPanelFrm::StepNode(int step) {
    if (!oNetwork.NetNode(iNodeID)) return;
    int id = iNodeID;
    do id = (id - 1 + step + kMaxNodeId) % kMaxNodeId + 1;
    while (!oNetwork.NetNode(id));
    InitData(id);
}

QWidget* TDevPanelFrm::BuildVolumesTab() {
    const auto recalculate = [this] {
        if (const TSSignal* signal = AsSignal(oNetwork.NetNode(iNodeID)))
            ForEachLaneGroup(*signal, [&](TSLaneGroup& group) {
                group.PercentileVolumes(signal->Plan()->mTimePlanCycle);
            });
        InitData(iNodeID);
    };
    return Page({CommandButton("ReCalc Percentile Volumes", "At the plan's cycle", recalculate)},
                {memTblVolumePercentile});
}

QWidget* TDevPanelFrm::BuildApproachTab() {
    constexpr int kNorthbound = 2;
    auto* text = new QPlainTextEdit;
    const auto load = [=, this] {
        TCNode* node = oNetwork.NetNode(iNodeID);
        TCApproach* approach = node ? node->GetApproach(kNorthbound) : nullptr;
        text->setPlainText(approach
                               ? QString::fromStdString(
                                     TJSONSerializer(approach, kApproachClass).DoSerializeObject())
                               : QString());
    };
    return Page({CommandButton("Load Approach JSON", "Of the northbound approach", load)}, {text});
}

QWidget* TDevPanelFrm::BuildSqlTab(SqlConnection& database) {
    auto* sql = new QPlainTextEdit;
    auto* execute = new QCheckBox("ExecSQL");
    auto* result = new QLabel;
    auto* table = new QTableWidget;
    const auto run = [=, &database] {
        try {
            const std::string statement = sql->toPlainText().toStdString();
            if (execute->isChecked())
                return result->setText("Rows Affected: " +
                                       QString::number(database.Run(statement)));
            QStringList headers;
            std::vector<QStringList> rows;
            for (const SqlRow& row : database.Query(statement)) {
                rows.emplace_back();
                for (int i = 0; i < row.Count(); ++i)
                    rows.back() << QString::fromStdString(row.Text(i));
                while (headers.size() < row.Count())
                    headers << QString::fromStdString(row.Name(static_cast<int>(headers.size())));
            }
            ShowRows(*table, headers, rows);
            result->setText("Query Succeeded.");
        } catch (const SqlError& e) { result->setText(e.what()); }
    };
    return Page({CommandButton("Run Query", "On the program's own database", run), execute, result},
                {sql, table});
}

std::string TDevPanelFrm::SelectedBucket() const {
    return buckets->currentItem() ? StoredText(buckets->currentItem()->text()) : "";
}

void TDevPanelFrm::FillBuckets() {
    buckets->clear();
    for (const ExchangeFolder& folder : exchange->GetBuckets())
        buckets->addItem(ShownText(folder.BucketGUID));
}

QWidget* TDevPanelFrm::BuildExchangeTab() {
    auto *key = new QLineEdit, *clientId = new QLineEdit("6866");
    auto *files = new QListWidget, *notifications = new QListWidget;
    const auto subscribe = [=, this] {
        exchange->SubscribeToBucket(StoredText(key->text())) ? FillBuckets()
                                                             : key->setStyleSheet("color: red");
    };
    const auto unsubscribe = [this] {
        if (exchange->UnsubscribeFromBucket(SelectedBucket())) FillBuckets();
    };
    const auto viewFiles = [=, this] {
        files->clear();
        for (const ExchangeFile& file : exchange->GetFiles(SelectedBucket()))
            files->addItem(ShownText(file.FileGUID));
    };
    connect(key, &QLineEdit::textEdited, this, [key] { key->setStyleSheet({}); });
    connect(buckets, &QListWidget::itemClicked, this, [viewFiles] { Guarded(viewFiles); });
    QWidget* controls =
        Page({clientId, key, CommandButton("Subscribe", "With this key", subscribe),
              CommandButton("Unsubscribe", "From the selected folder", unsubscribe),
              CommandButton("View Files", "Of the selected folder", viewFiles),
              CommandButton("Refresh", "The list of files", viewFiles), new QPushButton("Upload"),
              new QPushButton("Download"),
              CommandButton("Clear", "The notifications", [=] { notifications->clear(); })},
             {buckets, files, notifications});
    QWidget* page = Page({CommandButton("Init DLL", "Connect to the exchange",
                                        [=, this] {
                                            exchange = std::make_unique<TATMSIntegration>();
                                            exchange->Init(true);
                                            FillBuckets();
                                            controls->show();
                                        })},
                         {controls});
    controls->hide();
    return page;
}
