#include "PonWaitLoaderUnit.h"
#include "CommonExceptionsUnit.h"
#include "PonWaitLoaderOpaqueForm.h"
#include <QEventLoop>
#include <QPointer>
#include <QScopeGuard>
#include <QTimer>

TWaitLoader& TWaitLoader::GetInstance() {
    static TWaitLoader loader;
    return loader;
}

void TWaitLoader::WaitForProcedure(const std::function<void()>& procedure, QWidget& parentForm,
                                   QWidget& mainForm, const std::string&) {
    constexpr int kPatience = 1000; // milliseconds
    if (IsWaiting) throw TPonError("Cannot have multiple instances of TWaitLoader");
    const QPointer<QWidget> locked(&mainForm), focus(mainForm.focusWidget());
    const QPointer<TfrmOpaqueWaitWindow> FrmOpaqueForm(new TfrmOpaqueWaitWindow(parentForm));
    const auto cleanUp = qScopeGuard([&] {
        delete FrmOpaqueForm.data();
        if (locked) locked->setEnabled(true);
        if (focus) focus->setFocus();
        IsWaiting = FTaskRunning = false;
    });
    IsWaiting = FTaskRunning = true;
    mainForm.setEnabled(false);
    QTimer::singleShot(kPatience, FrmOpaqueForm.data(), &TfrmOpaqueWaitWindow::ShowInMiddle);

    QEventLoop waiting;
    FTask = std::async(std::launch::async, [&] {
        const auto wake = qScopeGuard([&] {
            FTaskRunning = false;
            QMetaObject::invokeMethod(&waiting, &QEventLoop::quit, Qt::QueuedConnection);
        });
        procedure();
    });
    waiting.exec();
    std::exchange(FTask, {}).get();
}

void TWaitLoader::WaitForTask() const {
    if (FTask.valid()) FTask.wait();
}
