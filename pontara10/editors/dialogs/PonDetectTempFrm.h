#pragma once
#include "SheetDialog.h"

// The network's detector templates, a column each. Edits act at once; all of them together are one
// step to undo.
class TDetectTempWnd : public SheetDialog {
public:
    TDetectTempWnd(QWidget* owner, TSNetwork& network);
    void Show();

protected:
    std::vector<TColInfo> Columns() const override;
    SheetRows Rows() const override;

private:
    int Current() const; // the template of the cursor, -1 without any
    void NewClick();
    void CopyClick();
    void DeleteClick();
    void UpdateOneClick();
};
