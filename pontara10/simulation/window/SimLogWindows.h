#pragma once
#include "PonErrorLogFrm.h"
#include "PonErrorMemoFrm.h"
#include "SimLog.h"
#include <functional>

namespace quillon {

using TfrmSimErrLogWnd = TErrLogWnd;

// The simulation's activity log and error list: the editor's kinds of window, but windows of its
// own, each made when it is first needed. The simulation's window derives its host from this and
// adds status line, questions and view.
class SimLogWindows : public ISimHost {
public:
    explicit SimLogWindows(QWidget* owner) : mOwner(owner) {}
    ~SimLogWindows() override;

    void Log(const std::string& kind, const std::string& message) override;
    void FreeSimActivityLog() { delete mActivityLog; }
    TfrmSimErrLogWnd* ActivityLog() const { return mActivityLog; } // null before the first entry

    void BeginErrorList(const std::string& title, const std::string& topLabel) override;
    void SetErrorSorting(Sorting sorting) override;
    void AddToErrorList(const std::string& type, int code, int node,
                        const std::string& text) override;
    bool ErrorListIsEmpty() const override { return !mErrorList || mErrorList->Lines().isEmpty(); }
    void CloseErrorList() override;
    TErrorMemoWnd* ErrorList() const { return mErrorList; } // null while it is closed

    std::function<void()> OnQuit = [] {}; // the log's button

private:
    TErrorMemoWnd& OpenErrorList();

    QWidget* const mOwner;
    QPointer<TfrmSimErrLogWnd> mActivityLog;
    QPointer<TErrorMemoWnd> mErrorList;
};

} // namespace quillon
