#include "BaseForm.h"
#include "Folders.h"
#include "ScreenPlace.h"
#include <QtWidgets>

namespace harbek {
namespace {

bool InsideGrid(const QWidget* control) {
    for (const QWidget* around = control->parentWidget(); around; around = around->parentWidget())
        if (qobject_cast<const QTableView*>(around)) return true;
    return false;
}

// The controls of a window or of a part of it, in the order in which they were laid out.
void CollectControls(QWidget& part, QWidgetList& controls);

void CollectControls(const QLayout& layout, QWidgetList& controls) {
    for (int i = 0; i < layout.count(); ++i) {
        if (QWidget* part = layout.itemAt(i)->widget()) CollectControls(*part, controls);
        if (const QLayout* inner = layout.itemAt(i)->layout()) CollectControls(*inner, controls);
    }
}

void CollectControls(QWidget& part, QWidgetList& controls) {
    if (const auto* pages = qobject_cast<QTabWidget*>(&part)) {
        controls << pages->tabBar();
        for (int i = 0; i < pages->count(); ++i) CollectControls(*pages->widget(i), controls);
    } else if (const auto* panes = qobject_cast<QSplitter*>(&part)) {
        for (int i = 0; i < panes->count(); ++i) CollectControls(*panes->widget(i), controls);
    } else if (part.focusPolicy() != Qt::NoFocus) {
        controls << &part;
    } else if (part.layout()) {
        CollectControls(*part.layout(), controls);
    }
}

} // namespace

IniFile& HarbekSettings() {
    return Settings(kSettingsFile);
}

bool HintsShown() {
    return HarbekSettings().ReadBool("Settings", "Hints");
}

void ShowHints(bool shown) {
    HarbekSettings().WriteBool("Settings", "Hints", shown);
}

FormHabits::FormHabits(QWidget& form, const std::string& name)
    : window(form), section("Forms\\" + name) {
    window.setObjectName(name);
    qApp->installEventFilter(this);
}

FormHabits::~FormHabits() {
    if (!shown || window.isMaximized() || window.isMinimized()) return;
    const IniFile::Batch batch(HarbekSettings());
    HarbekSettings().WriteInteger(section, "Height", window.height());
    HarbekSettings().WriteInteger(section, "Width", window.width());
}

void FormHabits::RestoreSize() {
    const QSize stored(HarbekSettings().ReadInteger(section, "Width", window.width()),
                       HarbekSettings().ReadInteger(section, "Height", window.height()));
    if (stored == window.size()) return;
    const QSize size =
        stored.boundedTo(window.screen()->availableSize()).expandedTo(window.minimumSize());
    if (qobject_cast<QDialog*>(&window)) return window.resize(size); // then Qt places it
    PlaceOnDesktop(window,
                   QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, window.geometry()));
}

bool FormHabits::eventFilter(QObject* watched, QEvent* event) {
    const QEvent::Type type = event->type();
    if (type == QEvent::Show && watched == &window && !std::exchange(shown, true)) RestoreSize();
    if (type != QEvent::KeyPress && type != QEvent::ToolTip) return false;
    auto* control = qobject_cast<QWidget*>(watched);
    if (!control || control->window() != &window) return false;
    // a cut cell is always shown whole
    if (type == QEvent::ToolTip) return !HintsShown() && !InsideGrid(control);
    return KeyPress(*control, *static_cast<QKeyEvent*>(event));
}

bool FormHabits::KeyPress(QWidget& control, const QKeyEvent& key) {
    if (key.text() == "'") {
        QKeyEvent backQuote(QEvent::KeyPress, Qt::Key_QuoteLeft, Qt::NoModifier, "`");
        QApplication::sendEvent(&control, &backQuote);
        return true;
    }
    if ((key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter) ||
        !qobject_cast<QDialog*>(&window))
        return false;
    const QWidget* focused = window.focusWidget();
    if (qobject_cast<QPlainTextEdit*>(&control) || (focused && InsideGrid(focused))) return false;
    if (auto* button = qobject_cast<QPushButton*>(&control)) {
        button->click();
    } else {
        QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
        QApplication::sendEvent(&control, &tab);
    }
    return true;
}

TBaseForm::TBaseForm(QWidget* owner, TdmData& module, const std::string& name, const QString& title)
    : SuiteDialog(owner, title), dmData(module), habits(*this, name) {}

TBaseForm::~TBaseForm() {
    // they lose the focus after their handlers' end
    for (QObject* control : findChildren<QObject*>()) control->disconnect(this);
}

void TBaseForm::setVisible(bool visible) {
    if (visible && layout()) {
        if (testAttribute(Qt::WA_Resized)) resize(size().expandedTo(layout()->minimumSize()));
        QWidgetList controls;
        CollectControls(*layout(), controls);
        for (int i = 1; i < controls.size(); ++i) setTabOrder(controls[i - 1], controls[i]);
    }
    SuiteDialog::setVisible(visible);
}

QPushButton* TBaseForm::Button(const QString& caption, const QString& hint,
                               std::function<void()> command) {
    return CommandButton(caption, hint, [command = std::move(command)] { Perform(command); });
}

} // namespace harbek
