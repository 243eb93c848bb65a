#pragma once
#include "ExchangeView.h"

class QLineEdit;
class QPlainTextEdit;

// The export of the current intersection: a folder, a label and notes; then how it went.
class TviewModelATMSExport : public ExchangeViewModel {
public:
    enum eStep { stepSelectBucket, stepExport };

    void Init() override;
    void NodeIDChanged() override { Init(); }
    void StepTo(eStep aStep);

    eStep fStep = stepSelectBucket;
    std::string fPatternLabel, fNotes;

private:
    void ExportTimingData();
};

class TviewATMSExportForm : public ExchangeView {
public:
    TviewATMSExportForm();
    void NotifyEvent() override;

private:
    TviewModelATMSExport& vm() const { return static_cast<TviewModelATMSExport&>(*GetViewModel()); }

    QListWidget *cxgBuckets, *cxgValidate;
    QLineEdit* edTimingPlanID;
    QPlainTextEdit* memNotes;
    QLabel *lblNode, *lblNodeIntersection, *lblStatus, *lblSelectIntersection;
    QPushButton *lblBack, *lblExport;
};
