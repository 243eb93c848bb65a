#include "ColourSwatch.h"
#include "CommonColorPickerFrm.h"
#include "CommonExceptionsUnit.h"
#include "QPainterDevice.h"
#include <QKeyEvent>
#include <QPainter>

ColourSwatch::ColourSwatch(std::optional<TGridOrdering> grid) : ordering(grid) {
    setFixedSize(44, 20);
    setFocusPolicy(Qt::TabFocus);
    setCursor(Qt::PointingHandCursor);
    setToolTip("Choose another colour");
}

void ColourSwatch::SetValue(Colour value) {
    colour = value;
    update();
}

void ColourSwatch::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setPen(hasFocus() ? palette().color(QPalette::Highlight)
                              : palette().color(QPalette::Mid));
    painter.setBrush(QPainterDevice::ToColor(colour));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

void ColourSwatch::mouseReleaseEvent(QMouseEvent*) {
    Pick();
}

void ColourSwatch::keyPressEvent(QKeyEvent* event) {
    event->key() == Qt::Key_Space ? Pick() : QWidget::keyPressEvent(event);
}

void ColourSwatch::Pick() {
    Guarded([this] {
        if (ordering)
            TColorSel(this).Show(*this, *ordering);
        else
            SetValue(TfrmColorPicker::PickColor(colour, mapToGlobal(QPoint(width(), 0))));
    });
}
