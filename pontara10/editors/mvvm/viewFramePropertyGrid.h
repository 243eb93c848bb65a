#pragma once
#include "PonPropUnit.h"
#include "viewModelBaseGrid.h"
#include <set>

class IMainWindow;

// Shows a grid view-model as a property sheet whose rows fold: grid row n is the view-model's
// column n, grid column n + 1 its record n. It follows the view-model's table by itself; an edit
// goes to the column's OnSetData.
class TFramePropertyGrid : public TPropSheet {
public:
    TFramePropertyGrid(IMainWindow& main, QWidget* parent);

    void InitFrame(TviewModelBaseGrid* aviewModelBaseGrid); // not owned; null leaves the table
                                                            // alone while it is rebuilt
    void DoBuildGridFieldList();                            // all folded
    void InitUI() { setFocus(); }
    void SetParentFormSizeToMatchGrid(); // for one approach; the grid fills its parent but for what
                                         // stands above it

    bool HasChildren(int row) const;
    void SetExpanded(int row, bool expanded);
    void DoToggleUTurnVisibility();
    bool KeyDown(uint16_t key, Shift shift) override;

protected:
    void PaintCell(QPainter& canvas, int col, int row, const QRect& place,
                   TGridDrawState state) override;
    void GetCellLook(int col, int row, TCellLook& look) override;

private:
    TGridColumn& ColumnAt(int row) const {
        return fviewModelBaseGrid->fGridController.fColumnList.at(row);
    }
    const TGridRow& RecordAt(int col) const;
    bool IsRecord(int col) const;
    TRowInfo InfoOf(int row) const;
    std::vector<std::string> ChoicesOf(int col, int row) const;
    void ShowDataset();
    void Commit(int col, int row, const GridValue& value, bool aDefault);
    void Entered(int col, int row, int value, const std::string& text);
    void grHCM6thSettingsClick(int col, int row);

    IMainWindow& Main;
    TviewModelBaseGrid* fviewModelBaseGrid = nullptr;
    std::set<std::string> expandedRows; // by name
    int fills = 0;                      // an edit is followed by one refill
};
