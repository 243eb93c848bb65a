#pragma once
#include "BaseForm.h"
#include "ReportDefinitions.h"

class QButtonGroup;
class QCheckBox;
class QListWidget;

namespace harbek {

// "Report Configuration": composes a trip generation summary of up to four times, and keeps such
// choices under names.
class TfrmCustReport : public TBaseForm {
public:
    // The dialog begins with the project's current alternative and phase.
    TfrmCustReport(QWidget* owner, TdmData& module, ResultLevel scope = ResultLevel::Alternative);

    struct TimeRow {
        QCheckBox* use;
        NameBox *day, *period;
    };
    std::array<TimeRow, 4> timeRows;
    QListWidget *lbStd, *lbCust;
    QButtonGroup* scopes; // the buttons' ids are the result levels
    NameBox *cbAlternative = new NameBox, *cbPhase = new NameBox;
    QLineEdit* edName = TextBox(75);
    QPushButton *btnClear, *btnSave, *btnRemove, *btnReport;

private:
    QWidget* ListsPane();
    QWidget* ChoicePane();
    QLayout* TimeRows();
    void DoPopulatePhases();
    void DoPopulateList();
    void ShowDefinition(const ReportDefinition& definition);
    ReportDefinition DoFillArrays() const;
    void lbStdClick();
    void lbCustClick();
    void btnSaveClick();
    void btnRemoveClick();
    void btnReportClick();

    CustomReports stored{HarbekSettings()};
    NamedList customNames; // as lbCust lists them
};

} // namespace harbek
