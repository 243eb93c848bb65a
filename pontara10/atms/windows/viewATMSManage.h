#pragma once
#include "ExchangeView.h"
#include "MVVMDefinitions.h"
#include <set>

class QCheckBox;
class QLineEdit;
class QTimer;
class QTreeWidget;
class QTreeWidgetItem;

// The folders that the user has subscribed to, with all their files.
class TviewModelATMSManage : public ExchangeViewModel {
public:
    void Init() override;
    void SubscribeToBucket(const std::string& aBucketId);
    void UnsubscribeFromBucket(const std::string& aBucketID);
    void SetBucketFilesAsViewed(const std::string& aBucketGUID);

    std::vector<std::vector<ExchangeFile>> mtBucketsAndFiles; // folder by folder
    std::set<std::string> fBucketsThatContainNewFiles;
    std::string fStatus;

private:
    void UpdateTables();
};

class TviewATMSManageForm : public ExchangeView {
public:
    TviewATMSManageForm();
    void NotifyEvent() override;

protected:
    void CloseClick() override;
    void resizeEvent(QResizeEvent* event) override;

private:
    TviewModelATMSManage& vm() const { return static_cast<TviewModelATMSManage&>(*GetViewModel()); }
    void BuildFoldersPage();
    void BuildSettingsPanel();
    void AddFolder(const ExchangeFolder& folder, const std::vector<ExchangeFile>& files);
    const ExchangeFolder& FolderOf(QTreeWidgetItem& row) const;
    QTreeWidgetItem* SelectedRow() const;
    const ExchangeFile* SelectedFile() const; // null unless it can be imported
    void SetButtons();
    void FolderExpanded(QTreeWidgetItem& row);
    void Unsubscribe(ExchangeFolder folder);
    void OpenWizard(eViewId wizard, const ViewParameter& file);
    void ToggleSettings();
    void SlideSettings();
    void CloseSettings();

    QWidget* SettingsPanel; // slides down over the page
    QTimer* SettingsAnimationTimer;
    bool fExpandingSettingsPanel = false;
    QTreeWidget* cxgManageFolders;
    QLabel* StatusLabel;
    QLineEdit *ExchangeFolderGuidEdit, *FullNameEdit;
    QCheckBox* NotificationToggleSwitch;
    QPushButton *exportButton, *importButton;
};
