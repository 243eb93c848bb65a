#pragma once
#include "DateEdit.h"
#include "PonTIADevelopmentDM.h"
#include "SuiteDialog.h"
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>

// Makes, describes and deletes the developments of the TIA. Its caller takes over the one that is
// selected at the end.
class TfrmTIADeveloment : public SuiteDialog {
public:
    enum TEditState { esNew, esEdit, esReadOnly };

    TfrmTIADeveloment(QWidget* AOwner, TdmTIADevelopment& developments, int aDefaultDevID);
    int SelectedDevID() const { return cboDevelopment->currentData().toInt(); } // 0 for none

    QComboBox* cboDevelopment;
    QPushButton *btnNew, *btnEdit, *btnCancel, *btnSave, *btnDelete, *btnDone;
    QLineEdit *edtDev, *edtDesc, *edtOwner, *edtDesigner, *edtEngineer, *edtBuilder, *edtAnalyst;
    DateEdit *dtpADate, *dtpODate;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QLayout* BuildBar();
    QWidget* BuildInputs();
    void ShowDevelopment(const TDevelopment& development);
    void DoFillDevelopmentCombo(int aDevID); // -1 selects the first
    void DoRefreshEditState();
    void cboDevelopmentChange();
    void btnNewClick();
    void btnEditClick();
    void btnCancelClick();
    void btnSaveClick();
    void btnDeleteClick();

    TdmTIADevelopment& dmTIADevelopment;
    TEditState FEditState = esReadOnly;
    QWidget* inputs;
};
