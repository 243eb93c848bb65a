#include "ExchangeView.h"
#include "CommonExceptionsUnit.h"
#include "CommonMetricLogging.h"
#include "MVVMControllerUnit.h"
#include "PictureStore.h"
#include "PonMapFrm.h"
#include "StoredText.h"
#include "viewATMSExport.h"
#include "viewATMSImport.h"
#include "viewATMSManage.h"
#include "viewFrameDrawerPanel.h"
#include <QtWidgets>

void RegisterExchangeViews() {
    TMVVMController& controller = TMVVMController::GetInstance();
    controller.RegisterModels({{.ModelID = mdlATMSIntegration,
                                .ModelClass = [] { return std::make_unique<TATMSIntegration>(); },
                                .ModelIDs = mdlNetwork}});
    controller.RegisterViewModels(
        {{vmATMSImport, [] { return std::make_unique<TviewModelATMSImport>(); },
          mdlATMSIntegration},
         {vmATMSExport, [] { return std::make_unique<TviewModelATMSExport>(); },
          mdlATMSIntegration},
         {vmATMSManage, [] { return std::make_unique<TviewModelATMSManage>(); },
          mdlATMSIntegration}});
    controller.RegisterViews({{vATMSImport, [] { return std::make_unique<TviewATMSImportForm>(); },
                               vmATMSImport, "ATMS Int."},
                              {vATMSExport, [] { return std::make_unique<TviewATMSExportForm>(); },
                               vmATMSExport, "ATMS Int."},
                              {vATMSManage, [] { return std::make_unique<TviewATMSManageForm>(); },
                               vmATMSManage, "ATMS Int."}});
}

// ---- the view-model ----

TATMSIntegration& ExchangeViewModel::Exchange() const {
    return dynamic_cast<TATMSIntegration&>(*GetModels().at(0));
}

const ExchangeFolder* ExchangeViewModel::CurrentFolder() const {
    return currentFolder >= 0 && currentFolder < std::ssize(mtBuckets) ? &mtBuckets[currentFolder]
                                                                       : nullptr;
}

void ExchangeViewModel::UpdateBucketsTable() {
    mtBuckets = Exchange().GetBuckets();
    const std::string last = Exchange().DefaultBucket();
    const auto used = std::ranges::find_if(
        mtBuckets, [&](const ExchangeFolder& folder) { return SameText(folder.BucketGUID, last); });
    currentFolder = used == mtBuckets.end() ? 0 : static_cast<int>(used - mtBuckets.begin());
}

void ExchangeViewModel::FollowCurrentNode() {
    int onMap = 0, inSheet = 0;
    for (QWidget* window : fViewParent->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        if (auto* map = dynamic_cast<TMapWnd*>(window)) {
            onMap = map->SelectedNodeID();
            nodeChanges = map->OnNodeID.Subscribe([this](int node) { ChangeNodeIDRequest(node); });
        } else if (const auto* sheet = dynamic_cast<IPropertySheet*>(window);
                   sheet && window->isVisible()) {
            inSheet = sheet->GetPropFormNodeId();
        }
    }
    fNodeID = std::max(onMap > 0 ? onMap : inSheet, 0);
}

void ExchangeViewModel::LogUse(const char* metric) const {
    const std::string* caller = std::get_if<std::string>(&FParam1);
    LogUsageMetric(0, metric, caller ? *caller : "", "None");
}

// ---- the view ----

QLabel* ExchangeView::Heading(const QString& text, double size) {
    auto* label = new QLabel(text);
    QFont font = label->font();
    font.setBold(true);
    font.setPointSizeF(QFontInfo(font).pointSizeF() * size);
    label->setFont(font);
    return label;
}

ExchangeView::ExchangeView(const QString& title)
    : pc(new QStackedWidget), PnlNavigate(new QHBoxLayout), titleRow(new QHBoxLayout) {
    titleRow->addWidget(Heading(title, 1.25), 1);
    AddTitleButton("close", "Close", [this] { CloseClick(); });
    auto* rows = new QVBoxLayout;
    rows->setContentsMargins(4, 8, 10, 10);
    rows->addLayout(titleRow);
    rows->addWidget(pc, 1);
    rows->addLayout(PnlNavigate);
    auto* sides = new QHBoxLayout(this);
    sides->setContentsMargins({});
    sides->setSizeConstraint(QLayout::SetNoConstraint); // the drawer slides it shut
    sides->addWidget(new TframeDrawerPanel(this));
    sides->addLayout(rows, 1);
}

QBoxLayout& ExchangeView::AddPage(const QString& heading) {
    auto* page = new QWidget;
    auto* rows = new QVBoxLayout(page);
    rows->setContentsMargins({});
    if (!heading.isEmpty()) rows->addWidget(Heading(heading, 1));
    pc->addWidget(page);
    return *rows;
}

QToolButton* ExchangeView::AddTitleButton(const char* picture, const QString& hint,
                                          std::function<void()> command) {
    auto* button = new QToolButton;
    button->setIcon(Picture(picture));
    button->setToolTip(hint);
    button->setAutoRaise(true);
    connect(button, &QToolButton::clicked, this, [command] { Guarded(command); });
    titleRow->insertWidget(1, button);
    return button;
}

QPushButton* ExchangeView::Button(const QString& caption, const QString& hint,
                                  std::function<void()> command) {
    auto* button = new QPushButton(caption);
    button->setToolTip(hint);
    connect(button, &QPushButton::clicked, this, [command] { Guarded(command); });
    return button;
}

QLabel* ExchangeView::Text(const QString& text) {
    auto* label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    return label;
}

QListWidget* ExchangeView::FolderList() {
    QListWidget* list = MessageList();
    list->setSelectionMode(QAbstractItemView::SingleSelection);
    connect(list, &QListWidget::currentRowChanged, this,
            [this](int row) { Model().currentFolder = row; });
    return list;
}

void ExchangeView::ShowFolders(QListWidget& list) const {
    const QSignalBlocker refilling(list);
    list.clear();
    for (const ExchangeFolder& folder : Model().mtBuckets)
        new QListWidgetItem(Picture("folder"), ShownText(folder.AgencyName), &list);
    list.setCurrentRow(Model().currentFolder);
}

QListWidget* ExchangeView::MessageList() {
    auto* list = new QListWidget;
    list->setSelectionMode(QAbstractItemView::NoSelection);
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list->setWordWrap(true);
    list->setSpacing(2);
    return list;
}

static QIcon MessageIcon(TIntegrationResultMessageType type) {
    if (type == irmDetail) return {};
    return Picture(type == irmError ? "message-error" : "message-warning");
}

void ExchangeView::ShowMessages(QListWidget& list) const {
    list.clear();
    for (const auto& [message, type] : Model().mtValidation)
        new QListWidgetItem(MessageIcon(type), ShownText(message), &list);
}

void ExchangeView::ExchangeChanged() {
    TMVVMController::GetInstance().AddToUpdateUIChanges(mdlATMSIntegration);
    if (UpdateUICallback) UpdateUICallback();
}

void ExchangeView::Appear() {
    show();
    raise();
}

void ExchangeView::CloseClick() {
    if (UpdateUICallback) UpdateUICallback();
    Release();
}
