#pragma once
#include "KeyCodes.h"
#include <QComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>

class TPropSheet;

// The controls that a property sheet shows over its current cell. Keys that leave the cell go to
// the sheet.

class TInplaceEditD : public QLineEdit {
public:
    explicit TInplaceEditD(TPropSheet& grid);
    void Load(const QString& text, Qt::Alignment alignment, const QColor& colour);
    void Deselect();

    bool bOverride = false; // typed and calculated values differ in colour, while typing too
    QString calcedVal;      // the calculated value; empty when it was overridden before

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    bool focusNextPrevChild(bool) override { return false; }

private:
    bool LeavesCell(uint16_t key, Shift shift) const;
    void ShowColour(const QColor& colour);
    TPropSheet& Grid;
};

class TInplaceMemo : public QPlainTextEdit {
public:
    explicit TInplaceMemo(TPropSheet& grid);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool) override { return false; }

private:
    TPropSheet& Grid;
};

// A drop-down list; its entries are texts, or drawn by the sheet's owner.
class TInplaceCombo : public QComboBox {
public:
    TInplaceCombo(TPropSheet& grid, bool ownerDrawn);
    void SetChoices(const QStringList& choices);
    void DrawItem(QPainter& canvas, int index, const QRect& place, bool selected) const;
    int ArrowWidth() const;

    void showPopup() override;
    void hidePopup() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override; // the keys of the open list
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    bool focusNextPrevChild(bool) override { return false; }

private:
    bool TakesCharacter(const QKeyEvent& event);
    std::optional<int> ChoiceAfter(int choice, char character);
    TPropSheet& Grid;
    bool ownerDrawn;
    bool listWasOpen = false;
    std::string typed;     // from the last digit on
    int chosenInList = -1; // by the keys, while it is open
};

// Around the cell in which the user is, with or without a control.
void PaintCursorFrame(QPainter& canvas, const QRect& cell, const QPalette& palette);
