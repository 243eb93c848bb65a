#include "RibbonGroup.h"
#include <QCoreApplication>
#include <QEvent>
#include <QFrame>
#include <QPainter>
#include <QScreen>

namespace {

constexpr int kSide = 5, kTop = 4, kGap = 1;

// The small button at a group's lower right corner that opens the dialog behind the group.
class Launcher : public QAbstractButton {
public:
    Launcher(RibbonItem* item, const RibbonScheme& scheme, QWidget* parent)
        : QAbstractButton(parent), scheme(scheme) {
        setFocusPolicy(Qt::NoFocus);
        setToolTip(item->ToolTip());
        setAccessibleName(item->Caption());
        setFixedSize(15, 15);
        connect(this, &QAbstractButton::clicked, item, &QAction::trigger);
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        if (underMouse()) {
            painter.setPen(Qt::NoPen);
            painter.setBrush(scheme.pressed);
            painter.drawRoundedRect(rect(), 2, 2);
        }
        painter.setPen(QPen(scheme.muted, 1));
        painter.translate(0.5, 0.5);
        painter.drawPolyline(QPolygonF{QPointF(3, 8), QPointF(3, 3), QPointF(8, 3)});
        painter.drawLine(QPointF(6, 6), QPointF(11, 11));
        painter.drawPolyline(QPolygonF{QPointF(11, 7), QPointF(11, 11), QPointF(7, 11)});
    }

private:
    RibbonScheme scheme;
};

} // namespace

RibbonGroup::RibbonGroup(const QString& text, const RibbonScheme& colours, QWidget* parent)
    : QWidget(parent), caption(text), scheme(colours), body(new QWidget(this)),
      collapsedItem(new RibbonItem(text, QString(text).replace('&', "&&"), {}, this)),
      collapsedButton(new RibbonButton(collapsedItem, RibbonButton::Large, scheme, this)) {
    setFixedHeight(kHeight);
    body->installEventFilter(this);
    collapsedButton->hide();
    connect(collapsedItem, &QAction::triggered, this, &RibbonGroup::OpenCollapsed);
}

RibbonButton* RibbonGroup::Add(RibbonItem* item, RibbonButton::Look look) {
    auto* button = new RibbonButton(item, look, scheme, body);
    entries.push_back({button, button, look});
    if (collapsedItem->PictureName().isEmpty()) collapsedItem->SetPicture(item->PictureName());
    connect(item, &QAction::triggered, this, [this] {
        if (popup) popup->close();
    });
    return button;
}

void RibbonGroup::AddWidget(QWidget* widget, bool fullHeight) {
    widget->setParent(body);
    widget->show();
    entries.push_back({widget, nullptr, fullHeight ? RibbonButton::Large : RibbonButton::Small});
}

void RibbonGroup::SetLauncher(RibbonItem* item) {
    launcher = new Launcher(item, scheme, this);
}

void RibbonGroup::SetScheme(const RibbonScheme& value) {
    scheme = value;
    for (const Entry& entry : entries)
        if (entry.button) entry.button->SetScheme(scheme);
    collapsedButton->SetScheme(scheme);
    update();
}

bool RibbonGroup::Empty() const {
    return std::none_of(entries.begin(), entries.end(),
                        [](const Entry& e) { return !e.widget->isHidden(); });
}

std::vector<RibbonButton*> RibbonGroup::Buttons() const {
    if (level == Collapsed) return {collapsedButton};
    std::vector<RibbonButton*> buttons;
    for (const Entry& entry : entries)
        if (entry.button && !entry.button->isHidden()) buttons.push_back(entry.button);
    return buttons;
}

int RibbonGroup::CaptionWidth() const {
    QFont small = font();
    small.setPointSizeF(font().pointSizeF() * 0.9);
    return QFontMetrics(small).horizontalAdvance(caption) + 2 * kSide + (launcher ? 18 : 0);
}

std::vector<RibbonGroup::Place> RibbonGroup::LayOut(Level at, int& width) const {
    std::vector<Place> places;
    int left = 0, row = 0, columnWidth = 0;
    bool hadLarge = false;
    const auto closeColumn = [&] {
        if (row > 0) left += columnWidth + kGap;
        row = columnWidth = 0;
    };
    for (const Entry& entry : entries) {
        if (entry.widget->isHidden()) continue;
        RibbonButton::Look look = entry.look;
        if (entry.button && look == RibbonButton::Large && at >= Brief) {
            const bool staysLarge = at == Brief && !hadLarge;
            hadLarge = true;
            if (!staysLarge) look = RibbonButton::Small;
        }
        if (entry.button && look == RibbonButton::Small && at >= Compact)
            look = RibbonButton::PictureOnly;
        const int wide =
            entry.button ? entry.button->WidthAs(look) : entry.widget->sizeHint().width();
        if (look == RibbonButton::Large) {
            closeColumn();
            places.push_back({&entry, look, QRect(left, 0, wide, RibbonButton::kLargeHeight)});
            left += wide + kGap;
            continue;
        }
        places.push_back(
            {&entry, look,
             QRect(left, row * RibbonButton::kSmallHeight, wide, RibbonButton::kSmallHeight)});
        columnWidth = std::max(columnWidth, wide);
        if (++row == 3) closeColumn();
    }
    closeColumn();
    width = std::max(0, left - kGap);
    return places;
}

int RibbonGroup::WidthAt(Level at) const {
    int width = 0;
    if (at == Collapsed) return collapsedButton->WidthAs(RibbonButton::Large) + 2 * kSide;
    LayOut(at, width);
    return std::max(width + 2 * kSide, CaptionWidth());
}

void RibbonGroup::Arrange(Level at) {
    int width = 0;
    for (const Place& place : LayOut(at, width)) {
        if (place.entry->button) place.entry->button->SetLook(place.look);
        place.entry->widget->setGeometry(place.rect);
    }
    body->resize(width, RibbonButton::kLargeHeight);
}

void RibbonGroup::SetLevel(Level value) {
    level = value;
    const int width = WidthAt(level);
    setFixedWidth(width);
    collapsedButton->setGeometry(kSide, kTop, width - 2 * kSide, RibbonButton::kLargeHeight);
    collapsedButton->setVisible(level == Collapsed);
    if (!popup) {
        body->setVisible(level != Collapsed);
        Arrange(level);
        body->move((width - body->width()) / 2, kTop);
    }
    if (launcher) {
        launcher->move(width - 20, height() - kCaptionHeight);
        launcher->setVisible(level != Collapsed);
    }
    update();
}

void RibbonGroup::OpenCollapsed() {
    auto* frame = new QFrame(this, Qt::Popup);
    frame->setAttribute(Qt::WA_DeleteOnClose);
    frame->setStyleSheet(QString("QFrame{background:%1;border:1px solid %2}")
                             .arg(scheme.page.name(), scheme.line.name()));
    popup = frame;
    body->setParent(frame);
    Arrange(Full);
    body->move(6, 6);
    body->show();
    frame->resize(body->width() + 12, body->height() + 12);
    const QRect screenArea = screen()->availableGeometry();
    QPoint at = mapToGlobal(QPoint(0, height()));
    at.setX(std::max(screenArea.left(), std::min(at.x(), screenArea.right() - frame->width())));
    frame->move(at);
    frame->installEventFilter(this);
    TellAfterPopup(*collapsedButton, *frame);
    frame->show();
}

bool RibbonGroup::eventFilter(QObject* watched, QEvent* event) {
    // the buttons come home before the popup is deleted
    if (watched == popup && event->type() == QEvent::Hide) {
        body->setParent(this);
        popup = nullptr;
        SetLevel(level);
    }
    if (watched == body && event->type() == QEvent::LayoutRequest && parentWidget())
        QCoreApplication::postEvent(parentWidget(), new QEvent(QEvent::LayoutRequest));
    return QWidget::eventFilter(watched, event);
}

bool RibbonGroup::event(QEvent* event) {
    if (event->type() == QEvent::FontChange && parentWidget())
        QCoreApplication::postEvent(parentWidget(), new QEvent(QEvent::LayoutRequest));
    return QWidget::event(event);
}

void RibbonGroup::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setPen(scheme.line);
    painter.drawLine(width() - 1, 6, width() - 1, height() - 8);
    if (level == Collapsed) return;
    QFont small = font();
    small.setPointSizeF(font().pointSizeF() * 0.9);
    painter.setFont(small);
    painter.setPen(scheme.muted);
    painter.drawText(
        QRect(0, height() - kCaptionHeight - 2, width() - (launcher ? 18 : 1), kCaptionHeight),
        Qt::AlignCenter, caption);
}
