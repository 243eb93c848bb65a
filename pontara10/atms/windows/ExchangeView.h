#pragma once
#include "Event.h"
#include "modelATMSIntegration.h"
#include "viewBase.h"

class QBoxLayout;
class QHBoxLayout;
class QLabel;
class QListWidget;
class QPushButton;
class QStackedWidget;
class QToolButton;

// What the three views of the timing exchange share.

void RegisterExchangeViews(); // with the controller of overlay views

class ExchangeViewModel : public TViewModelBase {
public:
    TATMSIntegration& Exchange() const;
    const ExchangeFolder* CurrentFolder() const;

    std::vector<ExchangeFolder> mtBuckets;
    int currentFolder = 0;
    IntegrationResults mtValidation;

protected:
    void UpdateBucketsTable(); // the folder that was used last becomes current
    void FollowCurrentNode();  // of the map, or of a sheet, under the view
    void LogUse(const char* metric) const;

private:
    Subscription nodeChanges;
};

// A panel at the right side of the main window: a title with a close button, pages, and a row of
// buttons below them.
class ExchangeView : public TViewFormBase {
public:
    bool IsControllingWidth() override { return std::exchange(hasWidth, true); }

protected:
    explicit ExchangeView(const QString& title);

    QBoxLayout& AddPage(const QString& heading = {});
    QToolButton* AddTitleButton(const char* picture, const QString& hint,
                                std::function<void()> command);
    QPushButton* Button(const QString& caption, const QString& hint, std::function<void()> command);
    // bold, that many times the usual size
    static QLabel* Heading(const QString& text, double size);
    static QLabel* Text(const QString& text = {});
    QListWidget* FolderList();
    void ShowFolders(QListWidget& list) const;
    static QListWidget* MessageList();
    void ShowMessages(QListWidget& list) const;
    void ExchangeChanged(); // the main window looks for new files again
    void Appear();
    virtual void CloseClick();

    QStackedWidget* pc;
    QHBoxLayout* PnlNavigate;

private:
    ExchangeViewModel& Model() const { return static_cast<ExchangeViewModel&>(*GetViewModel()); }

    QHBoxLayout* titleRow;
    bool hasWidth = false;
};
