#pragma once
#include <QLabel>
#include <QSplitter>

namespace ostrel {

// A text without a background of its own: the pages' header lines and their status texts.
class CTransparentStatic : public QLabel {
public:
    explicit CTransparentStatic(QWidget* parent = nullptr, const QString& text = {});
    void SetTextColor(const QColor& colour); // an invalid one is the usual
};

class CThinSplitterWnd : public QSplitter {
public:
    explicit CThinSplitterWnd(Qt::Orientation orientation = Qt::Horizontal,
                              QWidget* parent = nullptr);
};

// Gives a button its owner's colours. An invalid colour is the usual one; a transparent background
// shows the page.
void ApplyControlColors(QWidget& control, const QColor& text, const QColor& background);

template <typename Control> class CColorCtrl : public Control {
public:
    explicit CColorCtrl(const QColor& background, QWidget* parent = nullptr) : Control(parent) {
        ApplyControlColors(*this, {}, background);
    }
};

// Each channel times the factor, truncated. Down takes factors from 0 to 1, up from 1 on.
QColor ScaleColorDown(const QColor& colour, float factor);
QColor ScaleColorUp(const QColor& colour, float factor);

} // namespace ostrel
