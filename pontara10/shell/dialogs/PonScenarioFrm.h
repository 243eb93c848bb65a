#pragma once
#include "SuiteDialog.h"
#include <map>

class TCNetwork;
class QLineEdit;

// The scenario that a network stands for: what reports print in their headers.
class TScenarioWnd : public SuiteDialog {
    Q_OBJECT
public:
    explicit TScenarioWnd(QWidget* owner = nullptr);

    void Show(TCNetwork& network); // the whole command

    // What Show does around the modal dialog
    void Fill(const TCNetwork& network);
    void Store(TCNetwork& network) const;

    QLineEdit *description, *date, *time, *planId, *analyst, *alternative;

private:
    bool IsEdited(const QLineEdit* box) const;

    std::map<const QLineEdit*, QString> shown; // by Fill
};
