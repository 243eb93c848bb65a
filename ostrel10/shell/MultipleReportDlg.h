#pragma once
#include "OstrelDoc.h"
#include "Report.h"
#include "SuiteDialog.h"

class QCheckBox;
class QComboBox;
class QLineEdit;
class QListWidget;

namespace ostrel {

// Chooses one report and the intersections that it covers. "Save" stores the header, the footer and
// the page numbering in the study.
class MultipleReportDlg : public SuiteDialog {
public:
    MultipleReportDlg(COstrelDoc& document, QWidget* owner);

    void OnSave();
    void accept() override;

    std::unique_ptr<Report> selectedReport;           // both after "Run Report"
    std::vector<Intersection*> selectedIntersections; // the first of the list where none was chosen

private:
    void FillLists();
    bool TextsFit();

    COstrelDoc& document;
    QListWidget* intersectionList;
    QComboBox* reportList;
    QLineEdit *header, *footer;
    QCheckBox* pageNumber;
};

} // namespace ostrel
