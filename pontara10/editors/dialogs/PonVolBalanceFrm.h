#pragma once
#include "SheetDialog.h"

class TSApproach;

// Where the traffic of one link comes from and goes to: a pair of rows, volume and weight, for
// midblock and for each movement into the link; a column for each movement out of it, and one for
// what leaves it midblock. Each edit is stored at once.
class TVolumeBalance : public SheetDialog {
public:
    TVolumeBalance(QWidget* owner, TSNetwork& network, TSApproach& link);
    void Show(); // after a remark that this is seldom needed

protected:
    std::vector<TColInfo> Columns() const override;
    SheetRows Rows() const override;
    SheetCell CellOf(int col) const override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    TSApproach& Link() const;
    bool IsShown(const TCLaneGroup& movement) const;
    std::vector<TCLaneGroup*> Destinations() const;
    std::vector<TCLaneGroup*> Sources() const;
    void DefaultClick();

    const int Locali, LocalD; // the node and its approach where the link ends
    bool mToAddUTurns = false;
};
