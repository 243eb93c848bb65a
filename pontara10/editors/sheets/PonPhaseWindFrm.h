#pragma once
#include "PonPropForm.h"

// The phases of a signal's plan, a column each: their times, and how long they run in calm and in
// busy cycles.
class TPhaseWnd : public TPropForm {
public:
    explicit TPhaseWnd(IMainWindow& main);
    eChildWindow PropFormType() const override { return cwPhase; }
    void UpdateUI() override;
    void UpdateData() override;

protected:
    void Calculate() override;
    void SetupColumns(eChildWindow propType) override;
    SheetCell CellOf(int col) const override;
    SheetRows Rows() const override;
    void Filled() override;
    bool AllowsEdit(int row) override;
    void PaintPic(QPainter& canvas, const QRect& place, int picture) override;
};
