#include "PonATMSNotificationThread.h"
#include "modelATMSIntegration.h"

static bool NewFilesAvailable() noexcept {
    try {
        TATMSIntegration exchange;
        return exchange.Init(false) && exchange.GetNotificationsActive() &&
               exchange.GetNewFilesAvailable();
    } catch (const std::exception&) { return false; }
}

TATMSNotificationThread::TATMSNotificationThread(std::function<void()> onEnd)
    : thread([this, onEnd = std::move(onEnd)] {
          FNewFilesAvailable = NewFilesAvailable();
          onEnd();
      }) {}
