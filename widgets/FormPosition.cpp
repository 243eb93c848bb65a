#include "FormPosition.h"
#include "IniFile.h"
#include "ScreenPlace.h"
#include "SuiteApplication.h"
#include <QScreen>
#include <QWidget>

namespace {
enum State { Normal, Unknown, Maximized }; // earlier versions stored 1 for a minimised window
} // namespace

void SaveFormPosition(const QWidget& window, const std::string& section) {
    const State state = window.isMaximized() ? Maximized : Normal; // also while it is minimised
    IniFile& settings = ProgramSettings();
    IniFile::Batch batch(settings);
    settings.WriteInteger(section, "State", state);
    if (state != Normal) return;
    // Without the frame, whose size is not known when the place is given back.
    settings.WriteInteger(section, "X", window.geometry().x());
    settings.WriteInteger(section, "Y", window.geometry().y());
    settings.WriteInteger(section, "W", window.width());
    settings.WriteInteger(section, "H", window.height());
}

void LoadFormPosition(QWidget& window, const std::string& section, FirstSize first) {
    const IniFile& settings = ProgramSettings();
    int state = settings.ReadInteger(section, "State", Unknown);
    if (state == Unknown) state = first == FirstSize::Maximized ? Maximized : Normal;
    if (state == Maximized) window.setWindowState(Qt::WindowMaximized);
    if (state != Normal) return;
    const QRect made = window.geometry();
    QRect place(settings.ReadInteger(section, "X", made.x()),
                settings.ReadInteger(section, "Y", made.y()),
                settings.ReadInteger(section, "W", made.width()),
                settings.ReadInteger(section, "H", made.height()));
    const bool neverPlaced = place == made && !window.testAttribute(Qt::WA_Moved);
    if (neverPlaced) place.moveCenter(window.screen()->availableGeometry().center());
    PlaceOnDesktop(window, place);
}
