#pragma once
#include "SuiteDialog.h"
#include <atomic>
#include <QProgressBar>

namespace orvik {

// Stays over the corner of the main window while a video is made.
class ProgressDialog : public SuiteDialog {
public:
    explicit ProgressDialog(QWidget* owner);

    void Start(int total);
    void Advance(int units);
    void Cancel() { cancelled = true; }
    bool IsCancelled() const { return cancelled; } // for any thread
    void done(int result) override;

    QProgressBar* const bar;

protected:
    void showEvent(QShowEvent* event) override;

private:
    std::atomic<bool> cancelled = false;
    int64_t count = 0;
    int unitsPerStep = 1;
};

} // namespace orvik
