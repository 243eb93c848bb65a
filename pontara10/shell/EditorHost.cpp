#include "EditorHost.h"
#include "ActivityLog.h"
#include "PonMainFrm.h"
#include "Prompts.h"
#include <QApplication>

void EditorHost::Log(const std::string& category, const std::string& text) {
    AddToActivityLog(category, text);
}

void EditorHost::Status(const std::string& text) {
    if (text.empty())
        main.DoClearStatus();
    else
        main.DoSetStatus(text, clBlack);
}

void EditorHost::Busy(bool busy) {
    if (busy)
        QApplication::setOverrideCursor(Qt::WaitCursor);
    else
        QApplication::restoreOverrideCursor();
}

void EditorHost::Warn(const std::string& text) {
    Prompts().Message({text, mtWarning});
}

bool EditorHost::Ask(const std::string& key, const std::string& text) {
    return DontAskMessageDlg(text, mtWarning, mbOK | mbCancel, key) == mrOk;
}

bool EditorHost::Confirm(const std::string& text) {
    return Prompts().Message({text, mtConfirmation, mbYes | mbNo}) == mrYes;
}

bool EditorHost::IsLoaded(const TCNetwork& network) const {
    return &network == main.FLoadedNetwork;
}

int EditorHost::CurrentNode() const {
    return main.DoGetCurrentI();
}

int EditorHost::CurrentApproach() const {
    return main.DoGetCurrentD();
}

void EditorHost::UpdateUI() {
    main.DoUpdateUI();
}
