#pragma once
#include "TIAPane.h"
#include <QRadioButton>

// Origins and driveways are picked on the map among the external nodes; a second click deletes one.
// Routes are found anew when the pane closes with others than it opened with.
class SitePointsPane : public TIAPane {
public:
    SitePointsPane(QWidget* over, TIAWorkspace& workspace);

    void DrawOverMap(TIAMapPainter& painter) override;
    RouteList HighlightedNodes() const override;
    void NodeClicked(int node) override;
    void spdOriginDeleteClick(); // the selected rows

    QRadioButton *rdoOrigins, *rdoDriveways;
    SqlGrid *dbgOrigins, *dbgDriveways;

private:
    void Load() override;
    bool Store() override;

    SiteKind Kind() const {
        return rdoOrigins->isChecked() ? SiteKind::Origin : SiteKind::Driveway;
    }
    SqlGrid& Grid() const { return Kind() == SiteKind::Origin ? *dbgOrigins : *dbgDriveways; }
    SqlGrid* AddGrid(SiteKind kind);
    void ShowKind();
    std::vector<SitePoint> Points(SiteKind kind) const {
        return work.dmTIA.SitePoints(kind, work.FCurDev.ID);
    }
    std::vector<SitePoint> SelectedPoints() const;
    std::vector<int> RowIds() const;
    void DoSnapshotOriginsDriveways();
    void DeleteIfConfirmed(const std::vector<SitePoint>& points, const std::string& question);
    void DeleteKeyPressed();

    std::vector<int> rowsAtOpening; // of the origins, then of the driveways
};
