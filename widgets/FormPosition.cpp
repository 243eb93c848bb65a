#include "FormPosition.h"
#include "IniFile.h"
#include "SuiteApplication.h"
#include <QApplication>
#include <QScreen>
#include <QWidget>

namespace {
enum State { Normal, Minimized, Maximized };
} // namespace

void SaveFormPosition(const QWidget& window, const std::string& section) {
    const State state = window.isMinimized() ? Minimized : window.isMaximized() ? Maximized : Normal;
    IniFile& settings = ProgramSettings();
    IniFile::Batch batch(settings);
    settings.WriteInteger(section, "State", state);
    if (state != Normal) return;
    settings.WriteInteger(section, "X", window.x());
    settings.WriteInteger(section, "Y", window.y());
    settings.WriteInteger(section, "W", window.width());
    settings.WriteInteger(section, "H", window.height());
}

// One axis: a window that sticks out moves back, one that is larger than the desktop shrinks.
static void Keep(int& position, int& length, int desktop) {
    if (position + length > desktop) position = desktop - length;
    if (position >= 0) return;
    position = 0;
    length = std::min(length, desktop);
}

void LoadFormPosition(QWidget& window, const std::string& section, FirstSize first) {
    const IniFile& settings = ProgramSettings();
    const int state = settings.ReadInteger(section, "State", first == FirstSize::Maximized ? Maximized : Normal);
    if (state == Maximized) window.setWindowState(Qt::WindowMaximized);
    if (state == Minimized) window.setWindowState(Qt::WindowMinimized);
    if (state != Normal) return;
    int x = settings.ReadInteger(section, "X", window.x()), width = settings.ReadInteger(section, "W", window.width());
    int y = settings.ReadInteger(section, "Y", window.y()), height = settings.ReadInteger(section, "H", window.height());
    const QSize desktop = QApplication::primaryScreen()->virtualSize();
    Keep(x, width, desktop.width());
    Keep(y, height, desktop.height());
    window.setGeometry(x, y, width, height);
}
