#include "CColorTabCtrl.h"
#include "SmallControls.h"
#include <QPainter>
#include <QTabBar>

namespace ostrel {

class COwnerTabCtrl::Strip : public QTabBar {
public:
    explicit Strip(COwnerTabCtrl* owner) : QTabBar(owner), owner(*owner) {}

protected:
    void paintEvent(QPaintEvent* event) override {
        if (!owner.DrawsItsTabs()) return QTabBar::paintEvent(event);
        QPainter painter(this);
        const bool below = owner.tabPosition() == South;
        for (int tab = 0; tab < count(); ++tab) {
            const int lower = tab == currentIndex() ? 0 : 2; // the current tab stands out
            const QRect box = tabRect(tab).adjusted(0, below ? 0 : lower, 0, below ? -lower : 0);
            owner.DrawItem(painter, tab, box);
            owner.PaintTabBorder(painter, tab, box);
        }
    }

private:
    COwnerTabCtrl& owner;
};

COwnerTabCtrl::COwnerTabCtrl(QWidget* parent, int drawMode)
    : QTabWidget(parent), drawMode(drawMode) {
    setTabBar(new Strip(this));
}

bool COwnerTabCtrl::SetDrawMode(int mode) {
    if (mode < 0 || mode > 2) return false;
    drawMode = mode;
    update();
    return true;
}

void COwnerTabCtrl::SetBkgndColor(const QColor& colour) {
    bkgndColor = colour;
    update();
}

QColor COwnerTabCtrl::TabBackColor(bool) const {
    return Face();
}

QColor COwnerTabCtrl::TabTextColor(bool) const {
    return palette().color(QPalette::WindowText);
}

void COwnerTabCtrl::paintEvent(QPaintEvent* event) {
    const QRect band(0, tabBar()->y(), width(), tabBar()->height());
    QPainter(this).fillRect(band, Background());
    if (drawMode != 2) return QTabWidget::paintEvent(event);
    QPainter painter(this);
    PaintDisplayBorder(painter, tabPosition() == South ? rect().adjusted(0, 0, 0, -band.height())
                                                       : rect().adjusted(0, band.height(), 0, 0));
}

void CColorTabCtrl::SetLookFlags(bool enable, unsigned flags) {
    lookFlags = enable ? flags : 0;
    update();
}

QColor CColorTabCtrl::TabBackColor(bool selected) const {
    if (selected) return lookFlags & LOOK_SELECTION ? ScaleColorUp(Shade(), 1.4f) : Face();
    return (lookFlags & (LOOK_FLAT | LOOK_BACKTABS)) == LOOK_FLAT ? Background()
                                                                  : ScaleColorDown(Shade(), 0.9f);
}

QColor CColorTabCtrl::TabTextColor(bool selected) const {
    if (selected) return COwnerTabCtrl::TabTextColor(true);
    return ScaleColorDown(lookFlags & (LOOK_COLOR | LOOK_FLAT) ? Background() : Face(), 0.5f);
}

void CColorTabCtrl::DrawItem(QPainter& painter, int tab, const QRect& box) {
    const bool selected = tab == currentIndex(), below = tabPosition() == South;
    QLinearGradient fill(below ? box.bottomLeft() : box.topLeft(),
                         below ? box.topLeft() : box.bottomLeft());
    fill.setColorAt(0, TabBackColor(selected));
    if (lookFlags & LOOK_GRADIENT)
        fill.setColorAt(1, selected ? Face() : ScaleColorDown(Shade(), 0.6f));
    painter.fillRect(box, fill);
    QRect text = box;
    if (!tabIcon(tab).isNull()) {
        tabIcon(tab).paint(&painter, QRect(box.left() + 3, box.top(), 16, box.height()));
        text.setLeft(box.left() + 18);
    }
    painter.setPen(TabTextColor(selected));
    painter.drawText(text, Qt::AlignCenter, tabText(tab));
}

namespace {

struct Edges {
    QColor light, dark;
    explicit Edges(const QColor& face)
        : light(ScaleColorUp(face, 1.5f)), dark(ScaleColorDown(face, 0.75f)) {}
};

} // namespace

void CColorTabCtrl::PaintTabBorder(QPainter& painter, int tab, const QRect& box) {
    const bool selected = tab == currentIndex(), raised = selected || lookFlags & LOOK_BACKTABS;
    const Edges edges(TabBackColor(selected));
    painter.fillRect(box.left(), box.top(), 1, box.height(), raised ? edges.light : edges.dark);
    painter.fillRect(box.right(), box.top(), 1, box.height(), edges.dark);
    if (!raised) return;
    const bool below = tabPosition() == South;
    painter.fillRect(box.left(), below ? box.bottom() : box.top(), box.width(), 1,
                     below ? edges.dark : edges.light);
}

void CColorTabCtrl::PaintDisplayBorder(QPainter& painter, const QRect& box) {
    const Edges edges(TabBackColor(false));
    painter.setPen(edges.light);
    painter.drawPolyline(QPolygon({box.bottomLeft(), box.topLeft(), box.topRight()}));
    painter.setPen(edges.dark);
    painter.drawPolyline(QPolygon({box.bottomLeft(), box.bottomRight(), box.topRight()}));
}

} // namespace ostrel
