#pragma once
#include "PonATMSNotificationThread.h"
#include "ProgramMessages.h"
#include "ShellServices.h"
#include <optional>
#include <QObject>

class TfrmPontaraMain;

// The main window's three commands of the timing exchange, and the mark on their button while there
// are files that the user has not seen. Asking for those may take a while, so another thread does
// it.
class TimingExchangeCommands : public QObject {
public:
    explicit TimingExchangeCommands(TfrmPontaraMain& window); // ends after a check under way has

    void Open(TimingExchange way, const std::string& caller);
    void ManageFolders(const std::string& caller);
    void CheckIfAsked(); // when a view has said that the exchange changed

private:
    void StartCheck();
    void ATMSCheckDone();

    TfrmPontaraMain& main;
    ProgramWindow address; // at which other programs ask for a check
    bool fInATMSNotificationThread = false, askedAgain = false;
    std::optional<TATMSNotificationThread> FATMSNotificationThread;
};
