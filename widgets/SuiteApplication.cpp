#include "SuiteApplication.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "ListPlace.h"
#include "MenuLetters.h"
#include "PictureStore.h"
#include "SuiteStyle.h"
#include "SystemRegion.h"
#include "TextBoxes.h"
#include "TypingPlace.h"
#include <csignal>
#include <QLocale>

static ProgramIdentity& Identity() {
    static ProgramIdentity identity;
    return identity;
}

const ProgramIdentity& ThisProgram() {
    return Identity();
}

void SetThisProgram(ProgramIdentity program) {
    Identity() = std::move(program);
}

IniFile& ProgramSettings() {
    return Settings(ThisProgram().settingsFile);
}

namespace {

// The Wayland plugin never hears that the session ends, and raises no window that is called. So X11
// comes first, unless the user has chosen. The choice is gone once the application stands: programs
// that it starts have their own.
class X11First {
public:
    X11First() {
        if (isOurs) qputenv(kPlatform, "xcb;wayland");
    }
    ~X11First() {
        if (isOurs) qunsetenv(kPlatform);
    }
    X11First(const X11First&) = delete;
    X11First& operator=(const X11First&) = delete;

private:
    static constexpr const char* kPlatform = "QT_QPA_PLATFORM";
    const bool isOurs = qEnvironmentVariableIsEmpty(kPlatform);
};

// Many desktops hand all keys to an input method, which gives them back a moment later: in a busy
// program one digit could pass another. Qt composes accents itself, so only who writes other
// letters needs one, if only for names of files, or Vietnamese, whose accents are typed as letters.
// Programs that this one starts have theirs.
class KeysInOrder {
public:
    explicit KeysInOrder(TextStore texts) {
        const QLocale desktop = QLocale::system();
        const QLocale::Script letters = desktop.script(); // any: no language is set
        const bool areWestern =
            (letters == QLocale::LatinScript || letters == QLocale::AnyScript) &&
            desktop.language() != QLocale::Vietnamese;
        if (texts != TextStore::WesternLetters || !areWestern) return;
        for (const char* name : {"QT_IM_MODULE", "QT_IM_MODULES"}) {
            if (qEnvironmentVariableIsSet(name)) methods.emplace_back(name, qgetenv(name));
            qunsetenv(name);
        }
    }
    ~KeysInOrder() {
        for (const auto& [name, method] : methods) qputenv(name, method);
    }
    KeysInOrder(const KeysInOrder&) = delete;
    KeysInOrder& operator=(const KeysInOrder&) = delete;

private:
    std::vector<std::pair<const char*, QByteArray>> methods;
};

} // namespace

SuiteApplication::SuiteApplication(int& argc, char** argv, ProgramIdentity program)
    : QApplication((X11First(), KeysInOrder(program.texts), argc), argv) {
    std::signal(SIGXFSZ, SIG_IGN); // a file at its size limit is a write that fails, not the end
    SetThisProgram(std::move(program));
    setApplicationDisplayName("");
    setApplicationName(QString::fromStdString(ThisProgram().title));
    AdoptSystemRegion();
    ApplySuiteStyle(*this);
    WatchTextBoxes(*this);
    KeepTypingInPlace(*this);
    KeepListsInPlace(*this);
    OpenMenusByLetters(*this);
    setWindowIcon(Picture(ThisProgram().icon.c_str()));
}

bool SuiteApplication::notify(QObject* receiver, QEvent* event) {
    bool answer = false;
    Guarded([&] { answer = QApplication::notify(receiver, event); });
    // Qt paints only the window itself when the desktop changes its colours, and so over its map.
    if (event->type() == QEvent::ThemeChange)
        for (QWidget* widget : allWidgets()) widget->update();
    return answer;
}
