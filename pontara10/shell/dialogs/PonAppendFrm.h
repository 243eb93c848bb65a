#pragma once
#include "AppendedRun.h"
#include "SuiteDialog.h"

class QComboBox;
class QLineEdit;
class QRadioButton;
class ScopeBox;

// "Append To Files": adds the present measures of effectiveness, or the present timings, to files
// that collect runs.
class TfrmAppend : public SuiteDialog {
public:
    TfrmAppend(QWidget* owner, TCalcNetwork& network, TdmOpt& results, int node,
               const std::string& zone);

    void WriteMeasures();
    void WriteTimings();

    ScopeBox* scope;
    QRadioButton* oneIntersection;
    QComboBox *intersections, *summaryKind;
    QLineEdit *moeFile, *timingFile, *plan;

private:
    void FillScope(int node, const std::string& zone);
    QWidget* FileGroup(const char* title, QLineEdit* file, const char* label, QWidget* choice,
                       std::function<void()> browse, std::function<void()> write);
    RunScope Scope();

    TCalcNetwork& mNet;
    TdmOpt& dmOpt;
};
