#include "SmallControls.h"
#include <QApplication>

namespace ostrel {

CTransparentStatic::CTransparentStatic(QWidget* parent, const QString& text)
    : QLabel(text, parent) {
    setTextFormat(Qt::PlainText);
    setForegroundRole(QPalette::WindowText); // on a page it would take that of a text box
}

void CTransparentStatic::SetTextColor(const QColor& colour) {
    QPalette colours = palette();
    colours.setColor(QPalette::WindowText,
                     colour.isValid() ? colour : QApplication::palette().windowText().color());
    setPalette(colours);
}

CThinSplitterWnd::CThinSplitterWnd(Qt::Orientation orientation, QWidget* parent)
    : QSplitter(orientation, parent) {
    setHandleWidth(5);
    setChildrenCollapsible(false);
}

void ApplyControlColors(QWidget& control, const QColor& text, const QColor& background) {
    QPalette colours = QApplication::palette(&control);
    if (text.isValid())
        for (const QPalette::ColorRole role :
             {QPalette::WindowText, QPalette::ButtonText, QPalette::Text})
            colours.setColor(role, text);
    const bool filled = background.isValid() && background.alpha() > 0;
    if (filled) colours.setColor(control.backgroundRole(), background);
    control.setPalette(colours);
    control.setAutoFillBackground(filled);
}

static QColor Scaled(const QColor& colour, double factor) {
    const auto channel = [factor](int value) {
        return static_cast<int>(std::min(value * factor, 255.0));
    };
    return {channel(colour.red()), channel(colour.green()), channel(colour.blue())};
}

QColor ScaleColorDown(const QColor& colour, float factor) {
    return Scaled(colour, std::clamp(factor, 0.0f, 1.0f));
}

QColor ScaleColorUp(const QColor& colour, float factor) {
    return Scaled(colour, std::max(factor, 1.0f));
}

} // namespace ostrel
