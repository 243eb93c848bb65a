#pragma once
#include "ExchangeView.h"

class QCalendarWidget;
class QTableWidget;

// The import: a folder, a file, a time, an intersection; what is wrong; a preview; done. Another
// node begins it anew.
class TviewModelATMSImport : public ExchangeViewModel {
public:
    enum eStep {
        stepSelectBucket,
        stepSelectFile,
        stepSelectDate,
        stepSelectIntersection,
        stepValidate,
        stepPreview,
        stepImport,
        stepClose
    };

    void Init() override;
    void NodeIDChanged() override;
    void RequestNextStep();
    void RequestPriorStep();

    bool CanGoOn() const;
    std::string NextLabel() const; // empty where there is no way on
    std::string PreviousLabel() const;
    std::string StepLabel() const;
    std::string GetNodeLabelCaption() const;
    std::vector<std::string> NodeInfoBlock() const;

    eStep fStep = stepSelectBucket;
    std::vector<ExchangeFile> mtFiles; // that can be imported
    int currentFile = 0;
    TDateTime fSelectedDate = 0, fSelectedTime = 0;
    std::string fImportResult;

private:
    void UpdateFilesTable(); // the file that the wizard was opened for becomes current
    void SetCurrentBucketFileAsViewed();

    std::string fDefaultFileGuid;
};

class TviewATMSImportForm : public ExchangeView {
public:
    TviewATMSImportForm();
    void NotifyEvent() override;

private:
    TviewModelATMSImport& vm() const { return static_cast<TviewModelATMSImport&>(*GetViewModel()); }
    void BuildChoicePages();
    void BuildDatePage();
    void BuildResultPages();
    void lblNextClick();
    void ShowFiles();
    void ShowPreview();

    QListWidget *cxgBuckets, *cxgFiles, *cxgValidate;
    QCalendarWidget* DatePicker;
    class TimeEdit* TimePicker;
    QLabel *lblValidateNodeLabel, *lblPreviewNodeLabel, *lblMainMessage, *memNodeBlock, *memFinal,
        *lblStep;
    QTableWidget *cxgRingAndBarrier, *cxvTiming;
    QPushButton *lblBack, *lblNext;
};
