#pragma once
#include "PaintDevice.h"
#include <QDialog>

class ColourSwatch;

enum TGridOrdering { go8x2, go8x6, go13x24, go25x48 };

// A small grid of colours that opens beside what is to be coloured and closes with the choice.
class TColorSel : public QDialog {
public:
    explicit TColorSel(QWidget* parent = nullptr);

    void SetGridOrdering(TGridOrdering ordering);
    // beside the swatch, which takes the choice; Accepted or Rejected
    int Show(ColourSwatch& shape, TGridOrdering ordering);
    // Places the grid's top left corner at a point of the screen. False leaves the colour as it is.
    bool Show2(Colour& colour, TGridOrdering ordering, const QPoint& at);

    Colour CellColour(int col, int row) const;
    void Preselect(Colour colour);
    QPoint CurrentCell() const { return {nCOl, nRow}; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    void MoveTo(int col, int row);
    QRect CellPlace(int col, int row) const;

    TGridOrdering GridOrdering = go8x6;
    int nMaxCol = 0, nMaxRow = 0, ColW = 0, RowH = 0;
    int nRow = 0, nCOl = 0;
};
