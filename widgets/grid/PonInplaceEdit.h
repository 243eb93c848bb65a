#pragma once
#include "KeyCodes.h"
#include <QLineEdit>

class TCustomGrid2;

// The text editor that a grid shows over its current cell. Keys that leave the text go to the grid.
class TInplaceEdit2 : public QLineEdit {
public:
    explicit TInplaceEdit2(TCustomGrid2& grid);
    // with the mask and the limit that the grid gives
    void LoadEditorContents(const std::string& text);
    void Deselect();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    bool BelongsToGrid(uint16_t key, Shift shift) const;
    bool Refused(const QKeyEvent& event, uint16_t key);

    TCustomGrid2& FGrid;
};
