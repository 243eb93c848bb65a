#pragma once
#include "PonColorSelFrm.h"

// A button that shows a colour and picks another one.
class ColourSwatch : public QWidget {
public:
    explicit ColourSwatch(QWidget* parent = nullptr, TGridOrdering ordering = go8x6);
    Colour Value() const { return colour; }
    void SetValue(Colour value);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Pick();
    TGridOrdering ordering;
    Colour colour = 0;
};
