#include "TimingExchangeCommands.h"
#include "ExchangeView.h"
#include "MVVMControllerUnit.h"
#include "PonMainFrm.h"
#include "RibbonItem.h"

TimingExchangeCommands::TimingExchangeCommands(TfrmPontaraMain& window)
    : main(window),
      address(window.windowTitle().toStdString(), [this](const ProgramMessage& message) {
          if (message.number == kCheckExchangeMessage) StartCheck();
          return 0;
      }) {
    connect(&window, &QWidget::windowTitleChanged, this,
            [this](const QString& title) { address.SetTitle(title.toStdString()); });
    RegisterExchangeViews();
}

void TimingExchangeCommands::Open(TimingExchange way, const std::string& caller) {
    TMVVMController::GetInstance().CreateFormView(
        way == TimingExchange::Import ? vATMSImport : vATMSExport, main.ChildFormPanel, caller, {});
}

void TimingExchangeCommands::ManageFolders(const std::string& caller) {
    TMVVMController::GetInstance().CreateFormView(vATMSManage, main.ChildFormPanel, caller, {});
}

void TimingExchangeCommands::CheckIfAsked() {
    TMVVMController& views = TMVVMController::GetInstance();
    if (!views.FUIChangeSet.Has(mdlATMSIntegration)) return;
    views.RemoveFromUpdateUIChanges(mdlATMSIntegration);
    StartCheck();
}

void TimingExchangeCommands::StartCheck() {
    askedAgain = std::exchange(fInATMSNotificationThread, true);
    if (askedAgain) return; // the check under way may have missed it
    FATMSNotificationThread.emplace([this] {
        QMetaObject::invokeMethod(
            this, [this] { ATMSCheckDone(); }, Qt::QueuedConnection);
    });
}

void TimingExchangeCommands::ATMSCheckDone() {
    main.Item("dxbATMS")->SetPicture(
        FATMSNotificationThread->FNewFilesAvailable ? "central-system-news" : "central-system");
    fInATMSNotificationThread = false;
    if (askedAgain) StartCheck();
}
