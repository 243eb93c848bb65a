#include "ProgramWindows.h"
#include "ActivityLog.h"
#include "CommonExceptionsFrm.h"
#include "NumberTexts.h"
#include "PonErrorLogFrm.h"
#include "PonErrorMemoFrm.h"
#include <QApplication>
#include <QThread>

struct ProgramWindows::Impl {
    QPointer<QWidget> main;
    WindowPrompts prompts;
    IPrompts* formerPrompts = nullptr;
    ActivityLogSink formerSink;
    QPointer<TErrLogWnd> log;
    QObject thread; // lines of other threads reach the window through it
    bool showingException = false;

    explicit Impl(QWidget* window) : main(window), prompts(window) {}
};

ProgramWindows::ProgramWindows(QWidget* mainWindow) : impl(std::make_unique<Impl>(mainWindow)) {
    impl->formerPrompts = SetPrompts(&impl->prompts);
    TErrorMemoWnd::SetOwner(mainWindow);
    SetBeep([] { QApplication::beep(); });

    impl->formerSink =
        SetActivityLogSink([this](const std::string& category, const std::string& text) {
            const auto add = [this, category, text] {
                ActivityLog().show();
                ActivityLog().AddErr(category, text);
            };
            if (QThread::currentThread() == impl->thread.thread())
                add();
            else
                QMetaObject::invokeMethod(&impl->thread, add, Qt::QueuedConnection);
        });
    SetExceptionWindow([this](const TPontaraException& exception, TExceptionLevel level) {
        if (std::exchange(impl->showingException, true)) return;
        bool leave = false;
        {
            TfrmExceptionForm form(exception, level, QApplication::activeWindow());
            QObject::connect(&form, &TfrmExceptionForm::ExitRequested, [&] { leave = true; });
            form.exec();
        }
        impl->showingException = false;
        if (leave && onExit) onExit();
    });
}

ProgramWindows::~ProgramWindows() {
    SetPrompts(impl->formerPrompts);
    SetActivityLogSink(impl->formerSink);
    SetExceptionWindow({});
    SetBeep({});
    delete impl->log;
}

TErrLogWnd& ProgramWindows::ActivityLog() {
    if (!impl->log) {
        impl->log = new TErrLogWnd(impl->main);
        QObject::connect(impl->log, &TErrLogWnd::SaveAsRequested, [this] {
            if (onSaveAs) Guarded(onSaveAs);
        });
        QObject::connect(impl->log, &TErrLogWnd::QuitRequested, [this] {
            if (onQuit) Guarded(onQuit);
        });
    }
    return *impl->log;
}
