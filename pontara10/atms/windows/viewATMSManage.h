#pragma once
#include "ExchangeView.h"
#include "MVVMDefinitions.h"

class QCheckBox;
class QLineEdit;
class QTreeWidget;
class QTreeWidgetItem;

// The folders that the user has subscribed to, with all their files.
class TviewModelATMSManage : public ExchangeViewModel {
public:
    void Init() override;
    void SubscribeToBucket(const std::string& aBucketId);
    void UnsubscribeFromBucket(const std::string& aBucketID);

    std::vector<std::vector<ExchangeFile>> mtBucketsAndFiles; // folder by folder
    std::string fStatus;
};

class TviewATMSManageForm : public ExchangeView {
public:
    TviewATMSManageForm();
    void NotifyEvent() override;

protected:
    void CloseClick() override;

private:
    TviewModelATMSManage& vm() const { return static_cast<TviewModelATMSManage&>(*GetViewModel()); }
    void BuildFoldersPage();
    void BuildSettingsPage();
    void AddFolder(const ExchangeFolder& folder, const std::vector<ExchangeFile>& files);
    const ExchangeFolder& FolderOf(QTreeWidgetItem& row) const;
    const ExchangeFile* SelectedFile() const; // null unless it can be imported
    void SetButtons();
    void FolderExpanded(QTreeWidgetItem& row);
    void Unsubscribe(ExchangeFolder folder);
    void OpenWizard(eViewId wizard, const ViewParameter& file);
    void ToggleSettings();

    QTreeWidget* cxgManageFolders;
    QLabel* StatusLabel;
    QLineEdit *ExchangeFolderGuidEdit, *FullNameEdit;
    QCheckBox* NotificationToggleSwitch;
    QPushButton *exportButton, *importButton;
};
