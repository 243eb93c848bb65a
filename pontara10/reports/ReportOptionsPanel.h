#pragma once
#include "PonReportInfoUnit.h"
#include <QWidget>

class QListWidget;

// The lists from which the contents of one kind of report are chosen. Most kinds have none.
class ReportOptionsPanel : public QWidget {
public:
    ReportOptionsPanel();

    // rpt25: nothing
    void Show(const TReportInfo& info, TReportType type, const std::vector<std::string>& arterials);
    void Take(TReportInfo& info) const;

    QListWidget *IntRptLst, *MOERptLst, *DetailLst, *ArtList;

private:
    TReportType FCurPanelReportType = rpt25;
};
