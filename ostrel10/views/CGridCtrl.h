#pragma once
#include "DocView.h"
#include "PonStringGridUnit.h"
#include <optional>

class QLineEdit;

namespace ostrel {

// The grid in which counts and approaches are typed, pasted and cleared. Every cell's value is its
// text: a check box holds "1", "0" or "-1" (unset), a picture list the number of its picture.
class CGridCtrl : public TStringGrid2, public IEditTarget {
public:
    // a title among the cells can't be selected
    enum class CellKind { Text, Check, PictureList, Title };

    static constexpr QColor kTitleLines{200, 205, 210};

    explicit CGridCtrl(QWidget* parent = nullptr);

    void SetEditable(bool on);
    // on a page, which would otherwise stop scrolling under the mouse
    void SetWheelNeedsFocus(bool on) { wheelNeedsFocus = on; }
    bool Enter(int row, int col, const std::string& text); // as the user does; false: refused
    void EndEdit();
    void DeleteSelection();

    bool CanCut() const override { return editable; }
    bool CanCopy() const override { return true; }
    bool CanPaste() const override;
    void OnEditCut() override;
    void OnEditCopy() override;
    // lines of fields between tabs or commas, from the selection's corner on
    void OnEditPaste() override;

    std::function<CellKind(int row, int col)> KindOfCell;
    std::function<std::vector<int>(int row, int col)> Choices; // of a picture list
    std::function<void(QPainter&, const QRect&, int picture)> DrawPicture;
    // the new text is in the cell; below 0 puts the old one back
    std::function<int(int row, int col)> OnEndEdit;
    std::function<int(int row, int col)> OnDelete; // 0 and above empties the cell
    bool holdsCounts = false;                      // a pasted "-" or "n/a" then empties its cell
    // the cell that is typed in or moved to, in the viewport: a page around the grid may hide it
    std::function<void(const QRect& cell)> OnScrollIntoView;
    // runs all changes of one command of the user's
    std::function<void(const std::function<void()>& changes)> InOneStep;

    bool KeyDown(uint16_t key, Shift shift) override;
    void MouseDown(QMouseEvent& event) override;

protected:
    void PaintCell(QPainter& canvas, int col, int row, const QRect& place,
                   TGridDrawState state) override;
    void GetSelectedLook(TCellLook& look) const override;
    bool CanSelectCell(int col, int row) override { return KindOf(row, col) != CellKind::Title; }
    bool IsTabStopCell(int col, int row) override { return CanSelectCell(col, row); }
    // Tab leads from cell to cell, and out of the table behind the last and before the first.
    bool focusNextPrevChild(bool next) override;
    void ScrollIntoView(TGridCoord cell) override;
    void TopLeftMovedNotify(const TGridLayout&) override { EndEdit(); }
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    CellKind KindOf(int row, int col) const {
        return KindOfCell ? KindOfCell(row, col) : CellKind::Text;
    }
    std::vector<int> ShownRows(int first, int last) const;
    std::vector<int> ShownCols(int row, int first, int last) const;
    bool Store(int row, int col, const std::string& text);
    void Clear(int row, int col);
    void Activate(const QString& typed = {});
    void ChoosePicture();
    bool EditorKey(const QKeyEvent& event);

    QLineEdit* editor;
    std::optional<TGridCoord> edited;
    bool editable = true, wheelNeedsFocus = false;
};

} // namespace ostrel
