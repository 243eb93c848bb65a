#include "Controls.h"
#include "EntryNotice.h"
#include "GLVector.h"
#include "NumberInput.h"
#include "NumberTexts.h"
#include "PictureStore.h"
#include "RibbonScheme.h"
#include "TypingPlace.h"
#include <QApplication>
#include <QKeyEvent>
#include <QPainter>

namespace orvik {

static constexpr int kDecimals = 2; // of sizes and heights

SIM_Panel::SIM_Panel(QSize size, QWidget* parent) : QWidget(parent), designedSize(size) {
    QPalette colours = palette();
    colours.setColor(QPalette::Window, kPanelColour);
    setPalette(colours);
    setAutoFillBackground(true);
    QFont small = font();
    small.setPixelSize(11);
    setFont(small);
    setFocusPolicy(Qt::ClickFocus);
    resize(size);
    setEnabled(false);
}

QLabel* SIM_Panel::AddLabel(const QRect& place, Qt::Alignment alignment, const QString& text) {
    auto* label = new QLabel(text, this);
    label->setGeometry(place);
    label->setAlignment(alignment & Qt::AlignTop ? alignment : alignment | Qt::AlignVCenter);
    return label;
}

void SIM_Panel::mouseReleaseEvent(QMouseEvent* event) {
    const auto* caption = qobject_cast<QLabel*>(childAt(event->position().toPoint()));
    if (auto* button = qobject_cast<QAbstractButton*>(caption ? caption->buddy() : nullptr))
        button->click();
}

BitmapButton::BitmapButton(QWidget* panel, const QRect& place, const QString& tip, QString picture,
                           QString pictureOfState1)
    : QAbstractButton(panel), pictures{std::move(picture), std::move(pictureOfState1)} {
    setGeometry(place);
    setAttribute(Qt::WA_Hover);
    setFocusPolicy(Qt::TabFocus);
    SetTooltipText(tip);
    connect(this, &QAbstractButton::pressed, [this] { MouseDown.Fire(); });
    connect(this, &QAbstractButton::released, [this] { MouseUp.Fire(); });
    connect(this, &QAbstractButton::clicked, [this] {
        SetState(1 - state);
        Toggled.Fire(state);
        Clicked.Fire();
    });
}

void BitmapButton::SetState(int value) {
    state = value;
    update();
}

void BitmapButton::SetTooltipText(const QString& text) {
    setToolTip(text);
    setAccessibleName(text);
}

void BitmapButton::paintEvent(QPaintEvent*) {
    static const RibbonScheme scheme = RibbonScheme::Blue();
    const bool on = state == 1 && !pictures[1].isEmpty() && isEnabled();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    if (on || (isEnabled() && (isDown() || underMouse() || hasFocus()))) {
        painter.setPen(scheme.downLine);
        painter.setBrush(on || isDown() ? scheme.down : scheme.page);
        painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 3, 3);
    }
    painter.setOpacity(isEnabled() ? 1 : 0.3);
    const int margin = height() / 10;
    Picture(pictures[on], scheme.icons)
        .paint(&painter, rect().adjusted(margin, margin, -margin, -margin));
}

SIM_Edit::SIM_Edit(QWidget* panel, const QRect& place, const QString& tip) : QLineEdit(panel) {
    setGeometry(place);
    KeepOneValueIn(*this);
    setToolTip(tip);
    setStyleSheet("QLineEdit{padding:0;min-height:0;border:1px solid #b4bcc4}");
}

double SIM_Edit::Number() const {
    const auto typed = TypedNumber(text(), kDecimals);
    return typed ? Plausible(LeadingNumber(*typed)) : given;
}

void SIM_Edit::SetNumber(double value) {
    given = value;
    if (hasFocus() && isModified()) return; // the user is typing another number
    setText(ShownNumber(value, kDecimals));
    hasFocus() ? selectAll() : setCursorPosition(0); // what is typed next takes its place
}

bool SIM_Edit::Commit() {
    const bool typed = isModified(), isTaken = !typed || TypedNumber(text(), kDecimals).has_value();
    if (!isTaken) TellRefused(*this, text());
    const double number = Number();
    setModified(false);
    if (typed) SetNumber(number);
    setModified(typed && isTaken);
    Committed.Fire();
    return isTaken;
}

void SIM_Edit::keyPressEvent(QKeyEvent* event) {
    constexpr int kMostTyped = 6;
    const bool typed = !event->text().isEmpty() && event->text().front().isPrint();
    if (typed && text().size() - selectionLength() >= kMostTyped) return QApplication::beep();
    const bool ends = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (ends && Commit()) parentWidget()->setFocus(); // the panel passes the keys on to the scene
    QLineEdit::keyPressEvent(event);
}

void SIM_Edit::focusOutEvent(QFocusEvent* event) {
    QLineEdit::focusOutEvent(event);
    if (ChangesBox(*event)) Commit();
}

Slider::Slider(QWidget* panel, const QRect& place, const QString& tip)
    : QSlider(Qt::Horizontal, panel) {
    setGeometry(place);
    setToolTip(tip);
    setTickPosition(TicksBelow);
    QPalette colours;
    colours.setColor(QPalette::Highlight, RibbonScheme::Blue().icons.accent);
    setPalette(colours);
    setFocusPolicy(Qt::TabFocus);
    connect(this, &QSlider::actionTriggered, [this] { PositionChanged.Fire(sliderPosition()); });
}

} // namespace orvik
