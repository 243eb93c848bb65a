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
    main.On("actionATMSImport", [this] { Open(TimingExchange::Import, "Ribbon Bar"); });
    main.On("actionATMSExport", [this] { Open(TimingExchange::Export, "Ribbon Bar"); });
    main.On("actionATMSManage", [this] {
        TMVVMController::GetInstance().CreateFormView(vATMSManage, main.ChildFormPanel,
                                                      std::string("Ribbon Bar"), {});
    });
}

void TimingExchangeCommands::Open(TimingExchange way, const std::string& caller) {
    TMVVMController::GetInstance().CreateFormView(
        way == TimingExchange::Import ? vATMSImport : vATMSExport, main.ChildFormPanel, caller, {});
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
