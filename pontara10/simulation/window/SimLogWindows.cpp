#include "SimLogWindows.h"
#include "CommonExceptionsUnit.h"
#include "StoredText.h"

namespace quillon {

SimLogWindows::~SimLogWindows() {
    FreeSimActivityLog();
    delete mErrorList;
}

void SimLogWindows::Log(const std::string& kind, const std::string& message) {
    if (!mActivityLog) {
        mActivityLog = new TfrmSimErrLogWnd(mOwner);
        // "Save As" does nothing here: the simulation never changes the network.
        QObject::connect(
            mActivityLog, &TErrLogWnd::QuitRequested, mActivityLog, [this] { Guarded(OnQuit); },
            Qt::QueuedConnection);
    }
    mActivityLog->show();
    mActivityLog->AddErr(kind, message);
}

TErrorMemoWnd& SimLogWindows::OpenErrorList() {
    if (mErrorList) return *mErrorList;
    mErrorList = new TErrorMemoWnd(mOwner);
    QObject::connect(mErrorList, &TErrorMemoWnd::Closed, mErrorList,
                     [this] { mErrorList.clear(); }); // it frees itself
    return *mErrorList;
}

void SimLogWindows::BeginErrorList(const std::string& title, const std::string& topLabel) {
    TErrorMemoWnd& list = OpenErrorList();
    list.setWindowTitle(ShownText(title));
    list.Clear();
    list.SetTopLabel(topLabel);
}

void SimLogWindows::SetErrorSorting(Sorting sorting) {
    if (mErrorList) mErrorList->ShowSorting(sorting == Sorting::Enabled);
}

void SimLogWindows::AddToErrorList(const std::string& type, int /*code*/, int node,
                                   const std::string& text) {
    OpenErrorList().Add(type, node, text);
}

void SimLogWindows::CloseErrorList() {
    if (mErrorList) mErrorList->close();
}

} // namespace quillon
