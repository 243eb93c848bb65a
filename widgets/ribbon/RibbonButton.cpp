#include "RibbonButton.h"
#include <QCoreApplication>
#include <QHelpEvent>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QToolTip>

namespace {

constexpr int kArrowWidth = 14, kLargePicture = 32, kSmallPicture = 16, kMargin = 5;

class PopupWatch : public QObject {
public:
    PopupWatch(QWidget& button, QWidget& popup) : QObject(&popup), button(&button) {
        popup.installEventFilter(this);
    }
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() != QEvent::Hide) return false;
        deleteLater();
        if (!button || button->rect().contains(button->mapFromGlobal(QCursor::pos()))) return false;
        QEvent leave(QEvent::Leave);
        QCoreApplication::sendEvent(button, &leave);
        button->update();
        return false;
    }

private:
    const QPointer<QWidget> button;
};

} // namespace

void TellAfterPopup(QWidget& button, QWidget& popup) {
    new PopupWatch(button, popup);
}

RibbonButton::RibbonButton(RibbonItem* ribbonItem, Look firstLook, const RibbonScheme& colours,
                           QWidget* parent)
    : QAbstractButton(parent), item(ribbonItem), look(firstLook), scheme(colours) {
    setFocusPolicy(Qt::NoFocus); // the working window keeps the focus, and with it its keys
    setObjectName(item->objectName());
    connect(item, &QAction::changed, this, &RibbonButton::Follow);
    connect(this, &QAbstractButton::clicked, this, [this] {
        if (item) item->trigger();
    });
    Follow();
}

void RibbonButton::Follow() {
    if (!item) return;
    const bool renamed = std::exchange(caption, item->Caption()) != item->Caption();
    setAccessibleName(caption);
    setToolTip(item->ToolTip());
    setEnabled(item->isEnabled());
    if (itemVisible != item->isVisible() || renamed) {
        itemVisible = item->isVisible();
        setVisible(*itemVisible);
        updateGeometry();
        if (parentWidget())
            QCoreApplication::postEvent(parentWidget(), new QEvent(QEvent::LayoutRequest));
    }
    update();
}

void RibbonButton::SetLook(Look value) {
    look = value;
    update();
}

void RibbonButton::SetScheme(const RibbonScheme& value) {
    scheme = value;
    update();
}

QStringList RibbonButton::Lines() const {
    QStringList best{caption};
    int bestWidth = fontMetrics().horizontalAdvance(caption);
    for (qsizetype at = caption.indexOf(' '); at >= 0; at = caption.indexOf(' ', at + 1)) {
        const QStringList lines{caption.left(at), caption.mid(at + 1)};
        const int width = std::max(fontMetrics().horizontalAdvance(lines[0]),
                                   fontMetrics().horizontalAdvance(lines[1]));
        if (width < bestWidth) {
            best = lines;
            bestWidth = width;
        }
    }
    return best;
}

int RibbonButton::WidthAs(Look value) const {
    const bool drops = item && item->Drop() != RibbonItem::NoDropDown;
    if (value == PictureOnly) return kSmallPicture + 2 * kMargin + (drops ? kArrowWidth - 2 : 0);
    if (value == Small)
        return kMargin + kSmallPicture + 5 + fontMetrics().horizontalAdvance(caption) + kMargin +
               1 + (drops ? kArrowWidth - 2 : 0);
    int width = kLargePicture;
    const QStringList lines = Lines();
    for (const QString& line : lines)
        width = std::max(width, fontMetrics().horizontalAdvance(line));
    if (drops && lines.size() == 2)
        width = std::max(width, fontMetrics().horizontalAdvance(lines[1]) + kArrowWidth);
    return std::max(width + 2 * kMargin + 2, 46);
}

QSize RibbonButton::sizeHint() const {
    return {WidthAs(look), look == Large ? kLargeHeight : kSmallHeight};
}

QRect RibbonButton::ArrowPart() const {
    if (!item || item->Drop() == RibbonItem::NoDropDown) return {};
    if (item->Drop() == RibbonItem::WholeButton) return rect();
    if (look == Large) return rect().adjusted(0, kLargePicture + 6, 0, 0);
    return rect().adjusted(width() - kArrowWidth, 0, 0, 0);
}

void RibbonButton::PaintBack(QPainter& painter) const {
    const bool down = item->isChecked();
    // A dialog that opens from a menu above it takes the mouse away without its leaving.
    const bool hot = isEnabled() && underMouse() && rect().contains(mapFromGlobal(QCursor::pos()));
    // a command of the menu may be at work after it has closed
    const bool open = menuOpen && item->menu() && item->menu()->isVisible();
    if (!down && !hot && !open) return;
    QColor fill = down ? scheme.down : scheme.hover;
    if (isDown() || open) fill = scheme.pressed;
    const QRectF frame = QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5);
    painter.setPen(down ? scheme.downLine : fill.darker(106));
    painter.setBrush(fill);
    painter.drawRoundedRect(frame, 3, 3);
    if (item->Drop() != RibbonItem::Split || !hot) return;
    painter.setPen(scheme.downLine);
    const QRect part = ArrowPart();
    if (look == Large)
        painter.drawLine(part.left() + 4, part.top(), part.right() - 4, part.top());
    else
        painter.drawLine(part.left(), part.top() + 4, part.left(), part.bottom() - 4);
}

void RibbonButton::PaintArrow(QPainter& painter, QPoint centre) const {
    QPen pen(isEnabled() ? scheme.text : scheme.muted, 1.3, Qt::SolidLine, Qt::RoundCap,
             Qt::RoundJoin);
    painter.setPen(pen);
    painter.setBrush(Qt::NoBrush);
    const QPointF c = centre;
    painter.drawPolyline(
        QPolygonF{c + QPointF(-3, -1.5), c + QPointF(0, 1.5), c + QPointF(3, -1.5)});
}

void RibbonButton::paintEvent(QPaintEvent*) {
    if (!item) return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    PaintBack(painter);

    const QIcon picture = Picture(item->PictureName(), scheme.icons);
    const QIcon::Mode mode = isEnabled() ? QIcon::Normal : QIcon::Disabled;
    QColor ink = scheme.text;
    if (!isEnabled()) ink.setAlphaF(0.42f);
    const bool drops = item->Drop() != RibbonItem::NoDropDown;

    if (look == Large) {
        picture.paint(&painter,
                      QRect((width() - kLargePicture) / 2, 4, kLargePicture, kLargePicture),
                      Qt::AlignCenter, mode);
        const QStringList lines = Lines();
        int top = 4 + kLargePicture + 3;
        // two lines of any font, with the feet of their letters
        const int lineHeight = std::min(fontMetrics().height() - 1, (height() - top) / 2);
        painter.setPen(ink);
        for (qsizetype i = 0; i < lines.size(); ++i, top += lineHeight) {
            const bool withArrow = drops && i == 1;
            painter.setPen(ink);
            painter.drawText(QRect(0, top, width() - (withArrow ? kArrowWidth - 2 : 0), lineHeight),
                             Qt::AlignCenter | Qt::TextDontClip, lines[i]);
            if (withArrow) {
                const int textWidth = fontMetrics().horizontalAdvance(lines[i]);
                PaintArrow(painter, {(width() - kArrowWidth + 2 + textWidth) / 2 + 7,
                                     top + lineHeight / 2 + 1});
            }
        }
        if (drops && lines.size() == 1) PaintArrow(painter, {width() / 2, top + lineHeight / 2});
        return;
    }
    picture.paint(&painter,
                  QRect(kMargin, (height() - kSmallPicture) / 2, kSmallPicture, kSmallPicture),
                  Qt::AlignCenter, mode);
    if (look == Small) {
        painter.setPen(ink);
        painter.drawText(rect().adjusted(kMargin + kSmallPicture + 5, 0, 0, 0),
                         Qt::AlignLeft | Qt::AlignVCenter, caption);
    }
    if (drops) PaintArrow(painter, {width() - kArrowWidth / 2 - 1, height() / 2 + 1});
}

void RibbonButton::OpenMenu() {
    if (!item || !item->menu() || !item->isEnabled()) return;
    menuOpen = true;
    update();
    item->menu()->setToolTipsVisible(true);
    TellAfterPopup(*this, *item->menu());
    item->menu()->exec(mapToGlobal(QPoint(0, height() + 1)));
    menuOpen = false;
    update();
}

void RibbonButton::Press() {
    if (!item || !item->isEnabled()) return;
    if (item->Drop() == RibbonItem::WholeButton)
        OpenMenu();
    else
        item->trigger();
}

void RibbonButton::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton && ArrowPart().contains(event->pos()))
        OpenMenu();
    else
        QAbstractButton::mousePressEvent(event);
}

bool RibbonButton::event(QEvent* event) {
    if (event->type() == QEvent::Enter || event->type() == QEvent::Leave) update();
    if (event->type() == QEvent::ToolTip) { // below the button, where it hides no neighbour
        if (item) QToolTip::showText(mapToGlobal(QPoint(0, height() + 2)), item->ToolTip(), this);
        return true;
    }
    return QAbstractButton::event(event);
}
