#pragma once
#include "CommonExceptionsUnit.h"
#include "SuiteDialog.h"
#include <QTimer>

class QLabel;
class QPlainTextEdit;
class QPushButton;

// "Unexpected Error": says that something went wrong, and unfolds to the details on demand.
class TfrmExceptionForm : public SuiteDialog {
    Q_OBJECT
public:
    TfrmExceptionForm(const TPontaraException& exception, TExceptionLevel level,
                      QWidget* parent = nullptr);

    void ToggleDetails();
    void CopyError() const;
    bool IsExpanded() const { return bWindowExpanded; }

Q_SIGNALS:
    void ExitRequested();

private:
    void Tick(); // one step of folding or unfolding

    QPlainTextEdit* details;
    QPushButton *ok, *exit, *copy, *more;
    QTimer timer;
    bool bWindowExpanded = false;
    int iFormIncrementAmount = 0; // pixels; grows, so that the motion speeds up
};
