#include "viewATMSExport.h"
#include "StoredText.h"
#include <QtWidgets>

using enum TviewModelATMSExport::eStep;

void TviewModelATMSExport::Init() {
    fPatternLabel = Exchange().GetPatternLabelFromNetwork();
    UpdateBucketsTable();
    FollowCurrentNode();
    UpdateView();
}

void TviewModelATMSExport::ExportTimingData() {
    mtValidation =
        Exchange().UploadIntersection(fNodeID, fPatternLabel, fNotes, CurrentFolder()->BucketGUID);
    LogUse("ATMSIntegrationExported");
}

void TviewModelATMSExport::StepTo(eStep aStep) {
    if (aStep == stepExport) ExportTimingData();
    fStep = aStep;
    UpdateView();
}

TviewATMSExportForm::TviewATMSExportForm()
    : ExchangeView("Tellura Export"), edTimingPlanID(new QLineEdit), memNotes(new QPlainTextEdit) {
    connect(edTimingPlanID, &QLineEdit::textEdited, this,
            [this](const QString& text) { vm().fPatternLabel = StoredText(text); });
    connect(memNotes, &QPlainTextEdit::textChanged, this,
            [this] { vm().fNotes = StoredText(memNotes->toPlainText()); });
    memNotes->setTabChangesFocus(true);
    memNotes->setMaximumHeight(100);
    auto* fields = new QFormLayout;
    fields->addRow("Timing Plan ID", edTimingPlanID);
    fields->addRow("Notes", memNotes);

    QBoxLayout& tsSelectBucket = AddPage("Select Exchange Folder");
    tsSelectBucket.addWidget(cxgBuckets = FolderList(), 1);
    tsSelectBucket.addWidget(Text("You are subscribed to the above Exchange Folders. Select one to "
                                  "export signal timing data to Tellura.   "));
    tsSelectBucket.addLayout(fields);
    tsSelectBucket.addWidget(lblNode = Text());
    QBoxLayout& tsComplete = AddPage();
    tsComplete.addWidget(lblNodeIntersection = Text());
    tsComplete.addWidget(lblStatus = Text());
    tsComplete.addWidget(cxgValidate = MessageList());

    PnlNavigate->addWidget(lblBack =
                               Button("Back: Select Intersection to Export ", "To the step before",
                                      [this] { vm().StepTo(stepSelectBucket); }));
    PnlNavigate->addWidget(lblSelectIntersection = new QLabel("Please select an intersection"));
    PnlNavigate->addStretch();
    PnlNavigate->addWidget(lblExport =
                               Button("Next: Export Timing Data", "Put the timing into the folder",
                                      [this] { vm().StepTo(stepExport); }));
}

void TviewATMSExportForm::NotifyEvent() {
    const TviewModelATMSExport& model = vm();
    const bool choosing = model.fStep == stepSelectBucket;
    if (choosing) {
        ShowFolders(*cxgBuckets);
        edTimingPlanID->setText(ShownText(model.fPatternLabel));
        memNotes->setPlainText(ShownText(model.fNotes));
        lblNode->setText(ShownText(model.Exchange().GetNodeIntersectionLabel(model.fNodeID)));
    } else {
        lblNodeIntersection->setText(lblNode->text());
        lblStatus->setText(HasErrors(model.mtValidation) ? "Validation failed."
                                                         : "Signal Timings Exported Successfully.");
        ShowMessages(*cxgValidate);
    }
    pc->setCurrentIndex(model.fStep);
    lblBack->setVisible(!choosing);
    lblSelectIntersection->setVisible(choosing && model.fNodeID <= 0);
    lblExport->setVisible(choosing);
    lblExport->setStyleSheet(model.fNodeID > 0 ? "QPushButton{color:#217346}" : "");
    lblExport->setEnabled(model.fNodeID > 0 && model.CurrentFolder());
    Appear();
}
