#include "viewATMSManage.h"
#include "CommonExceptionsUnit.h"
#include "MVVMControllerUnit.h"
#include "PictureStore.h"
#include "Prompts.h"
#include "StoredText.h"
#include "WaitCursor.h"
#include <QtWidgets>

namespace {
enum Page { kFoldersPage, kSettingsPage };
enum Column { kName, kDate, kMark, kColumns };
constexpr const char* kNewMark = "message-information";
} // namespace

void TviewModelATMSManage::Init() {
    UpdateBucketsTable();
    mtBucketsAndFiles.clear();
    for (const ExchangeFolder& folder : mtBuckets) mtBucketsAndFiles.push_back(Exchange().GetFiles(folder.BucketGUID));
    UpdateView();
}

void TviewModelATMSManage::SubscribeToBucket(const std::string& aBucketId) {
    const WaitCursor wait;
    fStatus = Exchange().SubscribeToBucket(aBucketId) ? "Successfully subscribed to the exchange folder."
                                                      : "Could not subscribe to the exchange folder " + aBucketId + ".";
    Init();
}

void TviewModelATMSManage::UnsubscribeFromBucket(const std::string& aBucketID) {
    const WaitCursor wait;
    fStatus = Exchange().UnsubscribeFromBucket(aBucketID) ? "Successfully unsubscribed from the exchange folder."
                                                          : "Could not unsubscribe from the exchange folder";
    Init();
}

// ---- the view ----

TviewATMSManageForm::TviewATMSManageForm() : ExchangeView("Manage Exchange Folders") {
    AddTitleButton("network-settings", "Settings", [this] { ToggleSettings(); });
    BuildFoldersPage();
    BuildSettingsPage();
}

void TviewATMSManageForm::BuildFoldersPage() {
    cxgManageFolders = new QTreeWidget;
    cxgManageFolders->setColumnCount(kColumns);
    cxgManageFolders->setHeaderHidden(true);
    cxgManageFolders->setWordWrap(true);
    cxgManageFolders->header()->setStretchLastSection(false);
    cxgManageFolders->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    cxgManageFolders->header()->setSectionResizeMode(kName, QHeaderView::Stretch);
    connect(cxgManageFolders, &QTreeWidget::currentItemChanged, this, [this] { SetButtons(); });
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
    wizards->addWidget(
        exportButton = Button("Export to Folder", "Put an intersection's timing there", [this] { OpenWizard(vATMSExport, {}); }));
    wizards->addWidget(importButton = Button("Import File", "Take its timing over",
                                             [this] { OpenWizard(vATMSImport, SelectedFile()->FileGUID); }));

    QBoxLayout& page = AddPage();
    page.addWidget(
        Text("You are subscribed to the following Exchange Folders. Select an Exchange Folder to view contents or upload an "
             "intersection.\n\nItems in gray were uploaded by Pontara and cannot be imported. Items in bold have not yet "
             "been imported."));
    page.addWidget(cxgManageFolders, 1);
    page.addWidget(StatusLabel = Text());
    page.addLayout(subscribing);
    page.addLayout(wizards);
}

void TviewATMSManageForm::BuildSettingsPage() {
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
    QBoxLayout& page = AddPage("Tellura Integration Settings");
    page.addLayout(fields);
    page.addWidget(Button("OK", "Back to the folders", [this] { ToggleSettings(); }), 0, Qt::AlignRight);
    page.addStretch();
}

void TviewATMSManageForm::NotifyEvent() {
    const QSignalBlocker refilling(cxgManageFolders);
    cxgManageFolders->clear();
    for (std::size_t i = 0; i < vm().mtBuckets.size(); ++i) AddFolder(vm().mtBuckets[i], vm().mtBucketsAndFiles[i]);
    StatusLabel->setText(ShownText(vm().fStatus));
    SetButtons();
    Appear();
}

void TviewATMSManageForm::AddFolder(const ExchangeFolder& folder, const std::vector<ExchangeFile>& files) {
    auto* group = new QTreeWidgetItem(cxgManageFolders, {ShownText(folder.AgencyName)});
    group->setIcon(kName, Picture(std::ranges::count(files, ExchangeFile::New, &ExchangeFile::status) > 0 ? kNewMark : "folder"));
    auto* unsubscribe = new QToolButton;
    unsubscribe->setIcon(Picture("delete"));
    unsubscribe->setToolTip("Unsubscribe");
    unsubscribe->setAutoRaise(true);
    connect(unsubscribe, &QToolButton::clicked, this, [this, folder] { Guarded([&] { Unsubscribe(folder); }); });
    cxgManageFolders->setItemWidget(group, kMark, unsubscribe);

    if (files.empty()) new QTreeWidgetItem(group, {"No files in bucket."});
    for (const ExchangeFile& file : files) {
        auto* row = new QTreeWidgetItem(
            group, {ShownText(file.Display() + "\nNote: " + file.NoteInfo),
                    ShownText(DateToDisplayText(true, file.uploadedOn) + FormatDateTime("\nhh:nn", file.uploadedOn))});
        row->setToolTip(kName, row->text(kName).toHtmlEscaped());
        if (file.status == ExchangeFile::New) row->setIcon(kMark, Picture(kNewMark));
        QFont look = font();
        look.setBold(!file.IsOwn() && file.status != ExchangeFile::Imported);
        row->setFont(kName, look);
        if (file.IsOwn())
            for (const int column : {kName, kDate}) row->setForeground(column, Qt::gray);
    }
}

const ExchangeFolder& TviewATMSManageForm::FolderOf(QTreeWidgetItem& row) const {
    return vm().mtBuckets.at(cxgManageFolders->indexOfTopLevelItem(row.parent() ? row.parent() : &row));
}

const ExchangeFile* TviewATMSManageForm::SelectedFile() const {
    QTreeWidgetItem* row = cxgManageFolders->currentItem();
    if (!row || !row->parent()) return nullptr;
    const std::vector<ExchangeFile>& files = vm().mtBucketsAndFiles.at(cxgManageFolders->indexOfTopLevelItem(row->parent()));
    const ExchangeFile* file = files.empty() ? nullptr : &files.at(row->parent()->indexOfChild(row));
    return file && !file->IsOwn() ? file : nullptr;
}

void TviewATMSManageForm::SetButtons() {
    exportButton->setEnabled(cxgManageFolders->currentItem());
    importButton->setEnabled(SelectedFile());
}

void TviewATMSManageForm::FolderExpanded(QTreeWidgetItem& row) {
    vm().Exchange().SetFilesViewed(FolderOf(row).BucketGUID);
    row.setIcon(kName, Picture("folder"));
    ExchangeChanged();
}

void TviewATMSManageForm::Unsubscribe(ExchangeFolder folder) {
    if (Prompts().Message({"Unsubscribe from folder \"" + folder.AgencyName + "\"?", mtConfirmation, mbYes | mbNo}) != mrYes)
        return;
    vm().UnsubscribeFromBucket(folder.BucketGUID);
    ExchangeChanged();
}

void TviewATMSManageForm::OpenWizard(eViewId wizard, const ViewParameter& file) {
    vm().Exchange().SetDefaultBucket(FolderOf(*cxgManageFolders->currentItem()).BucketGUID);
    StatusLabel->clear();
    TMVVMController::GetInstance().CreateFormView(wizard, parentWidget(), std::string("Manage Exchange Folders"), file);
}

void TviewATMSManageForm::ToggleSettings() {
    TATMSIntegration& exchange = vm().Exchange();
    const bool opening = pc->currentIndex() == kFoldersPage;
    if (opening) {
        FullNameEdit->setText(ShownText(exchange.GetDefaultFullName()));
        NotificationToggleSwitch->setChecked(exchange.GetNotificationsActive());
    } else if (const std::string name = StoredText(FullNameEdit->text()); name != exchange.GetDefaultFullName()) {
        exchange.SetDefaultFullName(name);
    }
    pc->setCurrentIndex(opening ? kSettingsPage : kFoldersPage);
}

void TviewATMSManageForm::CloseClick() {
    pc->currentIndex() == kSettingsPage ? ToggleSettings() : ExchangeView::CloseClick();
}
