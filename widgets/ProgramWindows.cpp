#include "ProgramWindows.h"
#include "ActivityLog.h"
#include "CommonExceptionsFrm.h"
#include "NumberTexts.h"
#include "PonErrorLogFrm.h"
#include "PonErrorMemoFrm.h"
#include <csignal>
#include <QApplication>
#include <QScopedValueRollback>
#include <QSessionManager>
#include <QSocketNotifier>
#include <QThread>
#include <sys/eventfd.h>
#include <unistd.h>

namespace {

// Keeps the work where the program is ended from outside.
class EndWatch : public QObject {
public:
    explicit EndWatch(std::function<void()> keep) : keepWork(std::move(keep)) {
        signalled = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
        connect(new QSocketNotifier(signalled, QSocketNotifier::Read, this),
                &QSocketNotifier::activated, this, &EndWatch::End);
        for (const int number : kSignals) // but for those that its user wants ignored, as by nohup
            if (std::signal(number, OnSignal) == SIG_IGN) std::signal(number, SIG_IGN);
        connect(qApp, &QGuiApplication::commitDataRequest, this, keepWork);
        qApp->installEventFilter(this);
    }
    ~EndWatch() override {
        for (const int number : kSignals) std::signal(number, SIG_DFL);
        close(signalled);
    }

    const std::function<void()> keepWork;

private:
    static constexpr int kSignals[] = {SIGTERM, SIGHUP, SIGINT};
    static inline int signalled = -1;

    // May be called in the middle of anything. A second signal ends also a program that is stuck.
    static void OnSignal(int number) {
        const int error = errno;
        eventfd_write(signalled, 1);
        std::signal(number, SIG_DFL);
        errno = error;
    }

    // An open question has no answer, so nothing goes on from it.
    void End() {
        keepWork();
        std::signal(SIGTERM, SIG_DFL);
        std::raise(SIGTERM);
    }

    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Quit && event->spontaneous()) End(); // the session is over
        return false;
    }
};

// The question comes while the session still asks its programs: once it has told them to end, it
// waits for no answer.
class LogoutQuestion : public QObject {
public:
    explicit LogoutQuestion(std::function<bool()> saveWork) {
        connect(qApp, &QGuiApplication::commitDataRequest, this,
                [this, saveWork = std::move(saveWork)](QSessionManager& session) {
                    if (!session.allowsInteraction()) return;
                    if (saveWork())
                        qApp->installEventFilter(this);
                    else
                        session.cancel();
                });
    }

private:
    // After the answer the session ends the program without another question. Where the user goes
    // on working, as after a mere checkpoint, the next end is asked about again.
    bool eventFilter(QObject*, QEvent* event) override {
        const bool ends = event->type() == QEvent::Quit && event->spontaneous();
        if (ends) QApplication::exit();
        if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
            qApp->removeEventFilter(this);
        return ends;
    }
};

} // namespace

struct ProgramWindows::Impl {
    QPointer<QWidget> main;
    WindowPrompts prompts;
    IPrompts* formerPrompts = nullptr;
    ActivityLogSink formerSink;
    QPointer<TErrLogWnd> log;
    QObject thread; // lines of other threads reach the window through it
    bool showingException = false;
    std::optional<EndWatch> endWatch;
    std::optional<LogoutQuestion> logoutQuestion;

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
        if (leave && impl->endWatch) {
            impl->endWatch->keepWork();
            QApplication::exit(1);
        } else if (leave && onQuit) {
            onQuit();
        }
    });
}

ProgramWindows::~ProgramWindows() {
    SetPrompts(impl->formerPrompts);
    SetActivityLogSink(impl->formerSink);
    SetExceptionWindow({});
    SetBeep({});
    delete impl->log;
}

void ProgramWindows::KeepWorkBy(std::function<void()> keepWork) {
    impl->endWatch.emplace([this, keepWork = std::move(keepWork)] {
        const UnattendedThread nobodyAnswers;
        const QScopedValueRollback nobodyReads(impl->showingException, true);
        Guarded(keepWork);
    });
}

void ProgramWindows::SaveWorkBy(std::function<bool()> saveWork) {
    impl->logoutQuestion.emplace(std::move(saveWork));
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
