#pragma once
#include "Controls.h"
#include "ProjectTree.h"

class QStackedWidget;

namespace harbek {

// The main window's result area: a caption above the panel that suits a node of the tree.
class ResultView : public QWidget {
public:
    explicit ResultView(TdmData& module);

    void Clear();
    void Show(const TreeNode& shown); // stays empty when it throws
    void FillCaptureLists();          // after the project's source may have changed
    void KeepTime(TimeSlot time);     // goes back to that entry of the time list, if it is showing

    QLabel* pnlLabel = Heading();
    TimeBox* cbPeriod = new TimeBox;
    NameBox *cbICTime = new NameBox, *cbICSource = new NameBox;
    SqlGrid *tripsGrid = new SqlGrid, *totalsGrid = new SqlGrid, *summaryGrid = new SqlGrid,
            *landUseGrid = new SqlGrid, *ratesGrid = new SqlGrid, *timeGrid = new SqlGrid,
            *captureGrid = new SqlGrid;

private:
    enum Panel { NoPanel, TripsPanel, SummaryPanel, DetailPanel, TimesPanel, CapturePanel };

    void SetColumns();
    void MakePanels();
    void ShowTrips(const std::string& caption);
    void ShowTripsAt(TimeSlot time);
    void ShowLandUse();
    void ShowTimes(const std::string& caption);
    void ShowCapture(const std::string& caption);
    void ComputeCapture();
    void Present(Panel panel, const std::string& caption);

    TdmData& dmData;
    TreeNode node;
    QStackedWidget* panels;
    QWidget* periodRow = new QWidget;
};

} // namespace harbek
