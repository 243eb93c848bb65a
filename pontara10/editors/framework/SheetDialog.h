#pragma once
#include "SheetRow.h"
#include "SuiteDialog.h"

// The base of the dialogs that hold a property sheet. Their cells have a network and a column, and
// no node unless CellOf gives one. What is being typed is stored before a button acts and before
// the dialog closes; F12 reverts nothing.
class SheetDialog : public SuiteDialog {
public:
    SheetDialog(QWidget* owner, const QString& title, TSNetwork& network);

    TPropSheet& GetPropSheet() const { return *prop; }
    void done(int result) override;

protected:
    virtual std::vector<TColInfo> Columns() const = 0; // both asked at every refill
    virtual SheetRows Rows() const = 0;
    virtual SheetCell CellOf(int col) const;
    void FillSheet(); // the dialog calls it once; an edit and a button are followed by it
    QPushButton* SheetButton(const QString& caption, const QString& tip,
                             std::function<void()> command);
    void keyPressEvent(QKeyEvent* event) override;

    TSNetwork& net;
    TPropSheet* prop;

private:
    void PostChange(int col, int row, const Entry& entry);
    SheetRows rows;
};
