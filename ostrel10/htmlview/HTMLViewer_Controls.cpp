#include "CodePageText.h"
#include "CommonExceptionsUnit.h"
#include "HTMLText.h"
#include "HTMLViewer.h"
#include "SmallControls.h"
#include "StoredText.h"
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QFocusEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollBar>

namespace ostrel {

using Type = HTMLInput::Type;

static bool IsTextBox(Type type) {
    return type == Type::Text || type == Type::Password || type == Type::TextArea;
}

// ---- making and placing ----

QWidget* HTMLViewer::MakeWindow(const HTMLInput& input) {
    QWidget* page = viewport();
    switch (input.type) {
    case Type::Grid: return pageControls ? pageControls->CreateGrid(page) : nullptr;
    case Type::Chart: return pageControls ? pageControls->CreateChart(page) : nullptr;
    case Type::Literal: return new CTransparentStatic(page, input.value);
    case Type::Button: return new QPushButton(QString(input.value).replace("&", "&&"), page);
    case Type::CheckBox: return new CColorCtrl<QCheckBox>(Qt::transparent, page);
    case Type::Radio: {
        auto* radio = new CColorCtrl<QRadioButton>(Qt::transparent, page);
        if (std::exchange(lastRadioName, input.name) != input.name || !radioGroup)
            radioGroup = new QButtonGroup(radio);
        radioGroup->addButton(radio);
        return radio;
    }
    case Type::List: {
        auto* list = new QComboBox(page);
        for (const auto& [text, value] : input.options)
            list->addItem(text, value.isEmpty() ? text : value);
        list->setCurrentIndex(input.selected);
        return list;
    }
    case Type::TextArea: {
        auto* area = new QPlainTextEdit(input.value, page);
        area->setTabChangesFocus(true);
        return area;
    }
    default:
        auto* edit = new QLineEdit(input.value, page);
        if (input.type == Type::Password) edit->setEchoMode(QLineEdit::Password);
        if (input.maxLength > 0) edit->setMaxLength(input.maxLength);
        return edit;
    }
}

QWidget* HTMLViewer::CreateControl(const HTMLInput& input) {
    QWidget* window = MakeWindow(input);
    if (!window) return nullptr;
    controlTable.push_back({window, input});
    window->setObjectName(ShownText(input.name));
    if (input.type != Type::Grid && input.type != Type::Chart) window->setFont(input.font);
    window->resize(input.size);
    window->setVisible(input.type != Type::Hidden);
    window->installEventFilter(this);
    if (auto* button = qobject_cast<QAbstractButton*>(window)) {
        button->setChecked(input.checked);
        connect(button, &QAbstractButton::clicked, this, [this, button] { Notify(button); });
    }
    return window;
}

void HTMLViewer::PlaceControls() {
    ForEachItem(document.Items(), [offset = Offset()](const HTMLItem& item) {
        QWidget* control = item.controlWindow;
        if (!control) return;
        control->move(QPoint(item.x, item.y) - offset);
        if (item.isGrid)
            control->resize(item.maxWidth > 0 ? std::min(item.width, item.maxWidth) : item.width,
                            control->height());
    });
}

void HTMLViewer::DestroyControls() {
    for (const Control& control :
         std::exchange(controlTable, {})) { // they have no names any more, so they stay silent
        if (!control.window) continue;
        control.window->setObjectName({});
        control.window->hide();
        control.window->deleteLater();
    }
    formTable.clear();
    radioGroup.clear();
}

// ---- by name ----

QWidget* HTMLViewer::FindControlWindow(std::string_view name) const {
    const auto found = std::ranges::find_if(
        controlTable, [name](const Control& control) { return control.input.name == name; });
    return found == controlTable.end() ? nullptr : found->window.data();
}

std::string HTMLViewer::GetControlName(const QWidget* window) const {
    for (const Control& control : controlTable)
        if (control.window == window) return control.input.name;
    return {};
}

QString HTMLViewer::GetControlText(const QWidget* window) const {
    if (const auto* area = qobject_cast<const QPlainTextEdit*>(window)) return area->toPlainText();
    if (const auto* list = qobject_cast<const QComboBox*>(window))
        return list->currentData().toString();
    for (const Control& control : controlTable)
        if (control.window == window && qobject_cast<const QAbstractButton*>(window))
            return control.input.value;
    return window ? window->property("text").toString() : QString();
}

void HTMLViewer::SetControlText(std::string_view name, const QString& text) {
    QWidget* window = FindControlWindow(name);
    if (!window || GetControlText(window) == text) return; // the caret stays
    window->setProperty(qobject_cast<QPlainTextEdit*>(window) ? "plainText" : "text", text);
}

void HTMLViewer::SetCheck(std::string_view name, bool checked) {
    if (auto* button = FindControl<QAbstractButton>(name)) button->setChecked(checked);
}

void HTMLViewer::EnableControl(std::string_view name, bool enable) {
    for (const auto& [window, input] :
         std::vector(controlTable)) // a copy: losing the focus may reload the page
        if (window && input.name == name) window->setEnabled(enable);
}

// ---- events ----

void HTMLViewer::Subscribe(const std::string& name, std::function<void(QWidget*)> handler) {
    inputEvents[name] = std::move(handler);
}

void HTMLViewer::Notify(QWidget* control) {
    const auto found = inputEvents.find(GetControlName(control));
    if (found != inputEvents.end())
        Guarded([handler = found->second, control] { handler(control); });
}

void HTMLViewer::CommitFocusedEdit() {
    const auto focused = std::ranges::find(controlTable, window()->focusWidget(),
                                           [](const Control& c) { return c.window.data(); });
    if (focused != controlTable.end() && focused->window && IsTextBox(focused->input.type))
        Notify(focused->window);
}

bool HTMLViewer::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::FocusOut && event->type() != QEvent::FocusIn)
        return QAbstractScrollArea::eventFilter(watched, event);
    const auto control = std::ranges::find(
        controlTable, watched, [](const Control& c) -> QObject* { return c.window.data(); });
    if (control == controlTable.end()) return false;
    const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
    if (event->type() == QEvent::FocusOut) {
        if (IsTextBox(control->input.type)) Notify(control->window);
    } else if (reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason) {
        ScrollIntoView(control->window->geometry());
    }
    return false;
}

void HTMLViewer::ScrollIntoView(const QRect& box) {
    const int beyond = std::min(box.top(), std::max(box.bottom() + 1 - viewport()->height(), 0));
    verticalScrollBar()->setValue(Offset().y() + beyond);
}

// ---- forms ----

int HTMLViewer::AddForm(const std::string& action, const std::string& method) {
    formTable.push_back({action, method});
    return static_cast<int>(formTable.size()) - 1;
}

void HTMLViewer::SubmitForm(int form) {
    if (form < 0 || form >= static_cast<int>(formTable.size())) return;
    std::string data;
    for (const auto& [window, input] : controlTable) {
        const auto* button = qobject_cast<QAbstractButton*>(window);
        if (!window || input.form != form || (button && !button->isChecked())) continue;
        data += (data.empty() ? "" : "&") + input.name + "=" +
                UrlEncode(StoredText(GetControlText(window)));
    }
    const auto [action, method] = formTable[form];
    if (SameText(method, "get")) {
        const char separator = action.find('?') == std::string::npos ? '?' : '&';
        return Navigate(data.empty() ? action : action + separator + data);
    }
    if (const auto reply = PostForm(action, data)) Show(action, *reply, action);
}

std::optional<QByteArray> HTMLViewer::PostForm(const std::string& url, const std::string& data) {
    const auto progress = [this](qint64 read, qint64 total) {
        ShowStatus(QString::asprintf("Reading %d of %s", static_cast<int>(read),
                                     total < 0 ? "" : std::to_string(total).c_str()));
    };
    return fetcher.Wait({url, {}, QByteArray::fromStdString(data), progress}).body;
}

} // namespace ostrel
