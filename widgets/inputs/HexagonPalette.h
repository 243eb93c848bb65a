#pragma once
#include <functional>
#include <QWidget>
#include <vector>

// A honeycomb of colours, white in its middle and full at its rim, over a row of greys. Mouse and
// arrow keys choose a cell.
class HexagonPalette : public QWidget {
public:
    explicit HexagonPalette(QWidget* parent = nullptr);

    QColor SelectedColor() const { return selected; }
    // any colour; a cell is marked if it has just this one
    void SetSelectedColor(const QColor& colour);
    void SetIntensity(int value); // 0 to 255: how bright the honeycomb is; its chosen cell follows
    QSize sizeHint() const override { return {260, 262}; }

    std::function<void()> OnChange; // by the user

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool event(QEvent* event) override;

private:
    struct Cell {
        QPointF place; // from the middle, in widths of a cell
        QColor colour; // at full intensity
        bool grey;
    };
    QColor ColourOf(const Cell& cell) const;
    QTransform ToPixels() const;
    int CellAt(QPointF place) const; // -1 for none
    void Choose(int cell);

    std::vector<Cell> cells;
    QColor selected = Qt::white;
    int current = -1, intensity = 255;
};
