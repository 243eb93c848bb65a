#include "viewATMSManage.h"
#include "CommonExceptionsUnit.h"
#include "MVVMControllerUnit.h"
#include "PictureStore.h"
#include "Prompts.h"
#include "StoredText.h"
#include "WaitCursor.h"
#include <QTextDocument>
#include <QtWidgets>

namespace {

enum Column { kName, kDate, kMark, kColumns };
constexpr const char *kNewMark = "message-information", *kSeenMark = "new";
constexpr int kHasNewFiles = Qt::UserRole; // of a folder's name
constexpr int kShutHeight = 2;             // of the settings panel

// Draws the mark of new files behind a folder's name.
class FolderNameDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& cell) const override {
        constexpr int kGap = 35, kSide = 16;
        QStyledItemDelegate::paint(painter, option, cell);
        if (!cell.data(kHasNewFiles).toBool()) return;
        const int behindName = option.rect.left() +
                               option.fontMetrics.horizontalAdvance(cell.data().toString()) + kGap;
        const QPoint corner(std::min(behindName, option.rect.right() - kSide),
                            option.rect.center().y() - kSide / 2 + 1);
        Picture(kNewMark).paint(painter, QRect(corner, QSize(kSide, kSide)));
    }
};

} // namespace

void TviewModelATMSManage::Init() {
    UpdateTables();
    UpdateView();
}

void TviewModelATMSManage::UpdateTables() {
    UpdateBucketsTable();
    mtBucketsAndFiles.clear();
    fBucketsThatContainNewFiles.clear();
    for (const ExchangeFolder& folder : mtBuckets) {
        mtBucketsAndFiles.push_back(Exchange().GetFiles(folder.BucketGUID));
        if (std::ranges::count(mtBucketsAndFiles.back(), ExchangeFile::New, &ExchangeFile::status) >
            0)
            fBucketsThatContainNewFiles.insert(folder.BucketGUID);
    }
}

void TviewModelATMSManage::SubscribeToBucket(const std::string& aBucketId) {
    const WaitCursor wait;
    const bool done = Exchange().SubscribeToBucket(aBucketId);
    fStatus = done ? "Successfully subscribed to the exchange folder."
                   : "Could not subscribe to the exchange folder " + aBucketId + ".";
    if (done) UpdateTables();
    UpdateView();
}

void TviewModelATMSManage::UnsubscribeFromBucket(const std::string& aBucketID) {
    const WaitCursor wait;
    const bool done = Exchange().UnsubscribeFromBucket(aBucketID);
    fStatus = done ? "Successfully unsubscribed from the exchange folder."
                   : "Could not unsubscribe from the exchange folder";
    if (done) UpdateTables();
    UpdateView();
}

void TviewModelATMSManage::SetBucketFilesAsViewed(const std::string& aBucketGUID) {
    Exchange().SetFilesViewed(aBucketGUID);
    fBucketsThatContainNewFiles.erase(aBucketGUID);
}

// ---- the view ----

TviewATMSManageForm::TviewATMSManageForm() : ExchangeView("Manage Exchange Folders") {
    AddTitleButton("network-settings", "Settings", [this] { ToggleSettings(); });
    BuildFoldersPage();
    BuildSettingsPanel();
}

void TviewATMSManageForm::BuildFoldersPage() {
    cxgManageFolders = new QTreeWidget;
    cxgManageFolders->setColumnCount(kColumns);
    cxgManageFolders->setHeaderHidden(true);
    cxgManageFolders->setWordWrap(true);
    cxgManageFolders->setItemDelegateForColumn(kName, new FolderNameDelegate(this));
    cxgManageFolders->header()->setStretchLastSection(false);
    cxgManageFolders->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    cxgManageFolders->header()->setSectionResizeMode(kName, QHeaderView::Stretch);
    connect(cxgManageFolders, &QTreeWidget::itemSelectionChanged, this, [this] { SetButtons(); });
    connect(cxgManageFolders, &QTreeWidget::itemExpanded, this,
            [this](QTreeWidgetItem* row) { Guarded([&] { FolderExpanded(*row); }); });

    auto* subscribing = new QHBoxLayout;
    subscribing->addWidget(ExchangeFolderGuidEdit = new QLineEdit);
    ExchangeFolderGuidEdit->setToolTip("The key that the folder's owner has given you");
    subscribing->addWidget(Button("Subscribe to Folder", "See its files from now on", [this] {
        vm().SubscribeToBucket(StoredText(ExchangeFolderGuidEdit->text()));
        ExchangeChanged();
    }));
    auto* wizards = new QHBoxLayout;
    wizards->addWidget(exportButton =
                           Button("Export to Folder", "Put an intersection's timing there",
                                  [this] { OpenWizard(vATMSExport, {}); }));
    wizards->addWidget(importButton = Button("Import File", "Take its timing over", [this] {
                           OpenWizard(vATMSImport, SelectedFile()->FileGUID);
                       }));

    QBoxLayout& page = AddPage();
    page.addWidget(Text("You are subscribed to the following Exchange Folders. Select an Exchange "
                        "Folder to view contents or upload an "
                        "intersection.\n\nItems in gray were uploaded by Pontara and cannot be "
                        "imported. Items in bold have not yet "
                        "been imported."));
    page.addWidget(cxgManageFolders, 1);
    page.addWidget(StatusLabel = Text());
    page.addLayout(subscribing);
    page.addLayout(wizards);
}

void TviewATMSManageForm::BuildSettingsPanel() {
    auto* fields = new QFormLayout;
    fields->addRow("Full Name", FullNameEdit = new QLineEdit);
    fields->addRow("Notifications", NotificationToggleSwitch = new QCheckBox);
    NotificationToggleSwitch->setToolTip("Mark the ribbon's button when there are new files");
    connect(NotificationToggleSwitch, &QCheckBox::clicked, this, [this](bool on) {
        Guarded([&] {
            vm().Exchange().SetNotificationsActive(on);
            ExchangeChanged();
        });
    });

    SettingsPanel = new QWidget(this);
    SettingsPanel->setAutoFillBackground(true);
    SettingsPanel->hide();
    auto* rows = new QVBoxLayout(SettingsPanel);
    rows->setContentsMargins({});
    rows->setSizeConstraint(QLayout::SetNoConstraint);
    rows->addWidget(Heading("Tellura Integration Settings", 1));
    rows->addLayout(fields);
    rows->addWidget(Button("OK", "Back to the folders", [this] { ToggleSettings(); }), 0,
                    Qt::AlignRight);
    rows->addStretch();

    SettingsAnimationTimer = new QTimer(this);
    SettingsAnimationTimer->setInterval(11);
    SettingsAnimationTimer->callOnTimeout(this, [this] { Guarded([this] { SlideSettings(); }); });
}

void TviewATMSManageForm::NotifyEvent() {
    const QSignalBlocker refilling(cxgManageFolders);
    cxgManageFolders->clear();
    for (std::size_t i = 0; i < vm().mtBuckets.size(); ++i)
        AddFolder(vm().mtBuckets[i], vm().mtBucketsAndFiles[i]);
    StatusLabel->setText(ShownText(vm().fStatus));
    SetButtons();
    Appear();
}

void TviewATMSManageForm::AddFolder(const ExchangeFolder& folder,
                                    const std::vector<ExchangeFile>& files) {
    auto* group = new QTreeWidgetItem(cxgManageFolders, {ShownText(folder.AgencyName)});
    group->setIcon(kName, Picture("folder"));
    group->setData(kName, kHasNewFiles,
                   vm().fBucketsThatContainNewFiles.contains(folder.BucketGUID));
    auto* place = new QWidget; // keeps the button's room while it is hidden
    auto* unsubscribe = new QToolButton(place);
    unsubscribe->setIcon(Picture("delete"));
    unsubscribe->setToolTip("Unsubscribe");
    unsubscribe->setAutoRaise(true);
    connect(unsubscribe, &QToolButton::clicked, this,
            [this, folder] { Guarded([&] { Unsubscribe(folder); }); });
    place->setFixedSize(unsubscribe->sizeHint());
    cxgManageFolders->setItemWidget(group, kMark, place);

    if (files.empty()) new QTreeWidgetItem(group, {"No files in bucket."});
    for (const ExchangeFile& file : files) {
        auto* row =
            new QTreeWidgetItem(group, {ShownText(file.Display() + "\nNote: " + file.NoteInfo),
                                        ShownText(DateToDisplayText(true, file.uploadedOn) +
                                                  FormatDateTime("\nhh:nn", file.uploadedOn))});
        row->setToolTip(kName, Qt::convertFromPlainText(row->text(kName)));
        if (file.status != ExchangeFile::Imported)
            row->setIcon(kMark, Picture(file.status == ExchangeFile::New ? kNewMark : kSeenMark));
        QFont look = font();
        look.setBold(!file.IsOwn() && file.status != ExchangeFile::Imported);
        row->setFont(kName, look);
        if (file.IsOwn())
            for (const int column : {kName, kDate}) row->setForeground(column, Qt::gray);
    }
}

const ExchangeFolder& TviewATMSManageForm::FolderOf(QTreeWidgetItem& row) const {
    return vm().mtBuckets.at(
        cxgManageFolders->indexOfTopLevelItem(row.parent() ? row.parent() : &row));
}

QTreeWidgetItem* TviewATMSManageForm::SelectedRow() const {
    return cxgManageFolders->selectedItems().value(0);
}

const ExchangeFile* TviewATMSManageForm::SelectedFile() const {
    QTreeWidgetItem* row = SelectedRow();
    if (!row || !row->parent()) return nullptr;
    const std::vector<ExchangeFile>& files =
        vm().mtBucketsAndFiles.at(cxgManageFolders->indexOfTopLevelItem(row->parent()));
    const ExchangeFile* file =
        files.empty() ? nullptr : &files.at(row->parent()->indexOfChild(row));
    return file && !file->IsOwn() ? file : nullptr;
}

void TviewATMSManageForm::SetButtons() {
    for (int i = 0; i < cxgManageFolders->topLevelItemCount(); ++i) {
        QTreeWidgetItem* group = cxgManageFolders->topLevelItem(i);
        cxgManageFolders->itemWidget(group, kMark)
            ->findChild<QToolButton*>()
            ->setVisible(group->isSelected());
    }
    exportButton->setEnabled(SelectedRow());
    importButton->setEnabled(SelectedFile());
}

void TviewATMSManageForm::FolderExpanded(QTreeWidgetItem& row) {
    vm().SetBucketFilesAsViewed(FolderOf(row).BucketGUID);
    row.setData(kName, kHasNewFiles, false);
    ExchangeChanged();
}

void TviewATMSManageForm::Unsubscribe(ExchangeFolder folder) {
    if (Prompts().Message({"Unsubscribe from folder \"" + folder.AgencyName + "\"?", mtConfirmation,
                           mbYes | mbNo}) != mrYes)
        return;
    vm().UnsubscribeFromBucket(folder.BucketGUID);
    ExchangeChanged();
}

void TviewATMSManageForm::OpenWizard(eViewId wizard, const ViewParameter& file) {
    vm().Exchange().SetDefaultBucket(FolderOf(*SelectedRow()).BucketGUID);
    StatusLabel->clear();
    TMVVMController::GetInstance().CreateFormView(wizard, parentWidget(),
                                                  std::string("Manage Exchange Folders"), file);
}

// ---- the settings ----

void TviewATMSManageForm::ToggleSettings() {
    fExpandingSettingsPanel = SettingsPanel->isHidden();
    if (fExpandingSettingsPanel) {
        FullNameEdit->setText(ShownText(vm().Exchange().GetDefaultFullName()));
        NotificationToggleSwitch->setChecked(vm().Exchange().GetNotificationsActive());
        SettingsPanel->setGeometry(pc->x(), pc->y(), pc->width(), kShutHeight);
        SettingsPanel->show();
        SettingsPanel->raise();
        FullNameEdit->setFocus();
        pc->setEnabled(false);
    }
    SettingsAnimationTimer->start();
}

void TviewATMSManageForm::SlideSettings() {
    const int now = SettingsPanel->height();
    const int next = fExpandingSettingsPanel ? std::min(now * 3 / 2, pc->height())
                                             : std::max(now * 2 / 3, kShutHeight);
    SettingsPanel->resize(pc->width(), next);
    if (next != now) return;
    SettingsAnimationTimer->stop();
    if (!fExpandingSettingsPanel) CloseSettings();
}

void TviewATMSManageForm::CloseSettings() {
    SettingsPanel->hide();
    pc->setEnabled(true);
    if (const std::string name = StoredText(FullNameEdit->text());
        name != vm().Exchange().GetDefaultFullName())
        vm().Exchange().SetDefaultFullName(name);
}

void TviewATMSManageForm::resizeEvent(QResizeEvent* event) {
    ExchangeView::resizeEvent(event);
    if (fExpandingSettingsPanel) SettingsPanel->setGeometry(pc->geometry());
}

void TviewATMSManageForm::CloseClick() {
    SettingsPanel->isHidden() ? ExchangeView::CloseClick() : ToggleSettings();
}
