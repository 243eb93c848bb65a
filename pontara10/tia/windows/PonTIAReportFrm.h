#pragma once
#include "HeaderMacros.h"
#include "PonReportFormat.h"
#include "ReportRun.h"

class QWidget;
class TSNetwork;
class TdmTIA;

// The two reports of the traffic impact analysis, on its included developments. The page texts
// still hold their macros; the eighth gives way to the page number. The head of each page says when
// the study is out of sync.
class TfrmTIAReport {
public:
    TfrmTIAReport(QWidget* owner, TdmTIA& tables, TSNetwork& network, HeaderVariables variables);

    void DoDrivewayReport(bool print, const PageTexts& texts); // false: preview
    void DoImpactedReport(bool print, const PageTexts& texts);

    // the routes to and from each driveway with their shares and trips
    ReportRun DrivewayPages(const PageTexts& texts);
    ReportRun ImpactedPages(const PageTexts& texts); // the intersections on the routes

    QString CheckForHeaderMacros(const QString& text, const QString& title) const;

private:
    ReportRun Pages(const char* layout, ReportData data, const QString& title,
                    const PageTexts& texts) const;
    void PrintOrShow(bool print, ReportRun pages, const QString& title) const;

    QWidget* const owner;
    TdmTIA& dmTIA;
    TSNetwork& Net;
    const HeaderVariables variables;
};
