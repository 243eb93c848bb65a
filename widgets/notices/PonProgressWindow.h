#pragma once
#include "Progress.h"
#include "SuiteDialog.h"
#include <QLabel>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>

// Shows long work that runs on the main thread and is asked by it whether to go on. Its owner takes
// no input meanwhile.
class TProgressWindow : public SuiteDialog, public IProgress {
    Q_OBJECT
public:
    explicit TProgressWindow(QWidget* owner);
    ~TProgressWindow() override;

    void SetTitle(const std::string& title) override;
    void SetLabel(int line, const std::string& text) override;
    void SetTopProgressBar(const TProgressInfo& info) override;
    void SetBottomProgressBar(const TProgressInfo& info) override;
    void SetPercent(int top, int bottom) override;
    void SetNumberOfProgressBarsShown(int count) override;
    void HideCancelButton() override;
    bool CheckForCancel() override;

    int frmResult = 0; // 2 after "Cancel"
    QLabel* Labels[4];
    QProgressBar *Gauge1, *Gauge2;
    QPushButton* btnCancel;

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void Step();
    QPointer<QWidget> focused; // in the owner's window, which loses it as long as it is disabled
};
