#include "QuickAccessBar.h"
#include <QContextMenuEvent>
#include <QMenu>
#include <QPainter>

namespace {

class BarArrow : public QAbstractButton {
public:
    BarArrow(QWidget* parent, const RibbonScheme& scheme)
        : QAbstractButton(parent), scheme(scheme) {
        setFocusPolicy(Qt::NoFocus);
        setToolTip("<b>Customize Quick Access Toolbar</b>");
        setAccessibleName("Customize Quick Access Toolbar");
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        if (underMouse()) painter.fillRect(rect().adjusted(0, 2, 0, -2), scheme.accentHover);
        painter.setPen(QPen(scheme.onAccent, 1.3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        const QPointF c = QRectF(rect()).center();
        painter.drawLine(c + QPointF(-3, -3.5), c + QPointF(3, -3.5));
        painter.drawPolyline(QPolygonF{c + QPointF(-3, 0), c + QPointF(0, 3), c + QPointF(3, 0)});
    }

private:
    const RibbonScheme& scheme;
};

} // namespace

QuickAccessBar::QuickAccessBar(const RibbonScheme& colours, QWidget* parent)
    : QWidget(parent), scheme(colours.OnBand()), arrow(new BarArrow(this, scheme)) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    connect(arrow, &QAbstractButton::clicked, this,
            [this] { OpenMenu(arrow->mapToGlobal(QPoint(0, arrow->height()))); });
}

void QuickAccessBar::Add(RibbonItem* item, bool shown) {
    entries.push_back(
        {item, new RibbonButton(item, RibbonButton::PictureOnly, scheme, this), shown});
    updateGeometry();
    Arrange();
}

int QuickAccessBar::FullWidth() const {
    int width = kArrow;
    for (const Entry& entry : entries)
        if (entry.shown) width += entry.button->WidthAs(RibbonButton::PictureOnly);
    return width;
}

void QuickAccessBar::Arrange() {
    int left = 0;
    const int room = width() - kArrow;
    for (const Entry& entry : entries) {
        const int wide = entry.button->WidthAs(RibbonButton::PictureOnly);
        const bool fits = entry.shown && left + wide <= room;
        entry.button->setVisible(fits);
        if (!fits) continue;
        entry.button->setGeometry(left, (height() - RibbonButton::kSmallHeight) / 2, wide,
                                  RibbonButton::kSmallHeight);
        left += wide;
    }
    arrow->setGeometry(left, 0, kArrow, height());
}

void QuickAccessBar::OpenMenu(QPoint at) {
    QMenu menu(this);
    menu.setToolTipsVisible(true);
    for (const Entry& entry : entries) // what had no room can still be used
        if (entry.shown && entry.button->isHidden()) menu.addAction(entry.item);
    if (!menu.isEmpty()) menu.addSeparator();
    QMenu* choice = menu.isEmpty() ? &menu : menu.addMenu("Customize Quick Access Toolbar");
    for (Entry& entry : entries) {
        QAction* show = choice->addAction(entry.item->Caption().replace('&', "&&"));
        show->setCheckable(true);
        show->setChecked(entry.shown);
        connect(show, &QAction::toggled, this, [this, &entry](bool on) {
            entry.shown = on;
            updateGeometry();
            Arrange();
            Q_EMIT ShownItemsChanged();
        });
    }
    TellAfterPopup(*arrow, menu);
    menu.exec(at);
}

QStringList QuickAccessBar::ShownItems() const {
    QStringList names;
    for (const Entry& entry : entries)
        if (entry.shown) names << entry.item->objectName();
    return names;
}

void QuickAccessBar::SetShownItems(const QStringList& names) {
    for (Entry& entry : entries) entry.shown = names.contains(entry.item->objectName());
    updateGeometry();
    Arrange();
}

void QuickAccessBar::SetScheme(const RibbonScheme& value) {
    scheme = value.OnBand();
    for (const Entry& entry : entries) entry.button->SetScheme(scheme);
    arrow->update();
}

std::vector<RibbonButton*> QuickAccessBar::Buttons() const {
    std::vector<RibbonButton*> buttons;
    for (const Entry& entry : entries)
        if (!entry.button->isHidden()) buttons.push_back(entry.button);
    return buttons;
}

void QuickAccessBar::resizeEvent(QResizeEvent*) {
    Arrange();
}

bool QuickAccessBar::event(QEvent* event) {
    if (event->type() == QEvent::LayoutRequest) Arrange();
    return QWidget::event(event);
}

void QuickAccessBar::contextMenuEvent(QContextMenuEvent* event) {
    if (!MayCustomize || MayCustomize()) OpenMenu(event->globalPos());
}
