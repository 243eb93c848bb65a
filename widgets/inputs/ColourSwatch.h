#pragma once
#include "PonColorSelFrm.h"
#include <optional>

// A button that shows a colour and picks another one: any colour, or one of a grid's.
class ColourSwatch : public QWidget {
public:
    explicit ColourSwatch(std::optional<TGridOrdering> grid = {});
    Colour Value() const { return colour; }
    void SetValue(Colour value);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Pick();
    const std::optional<TGridOrdering> ordering;
    Colour colour = 0;
};
