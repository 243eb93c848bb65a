#include "ActivityLog.h"
#include "CommonExceptionsUnit.h"
#include "CommonMetricLogging.h"
#include "HelpPages.h"
#include "PonErrorMemoFrm.h"
#include "PonHCSUnit.h"
#include "PonMainFrm.h"
#include "RibbonCommands.h"

void TfrmPontaraMain::ConnectCommands() {
    for (const CommandInfo& command : Commands())
        connect(Item(command.name), &QAction::triggered, this, [this, &command] { Run(command); });
    connect(Item("dxbTemplates")->menu(), &QMenu::aboutToShow, this,
            [this] { Guarded([this] { DescribeStoredTemplates(); }); });
}

void TfrmPontaraMain::Run(const CommandInfo& command) {
    Guarded([&] {
        if (command.traits.Has(Trait::SaveFirst)) DoFrameSaveData();
        if (command.run) command.run(*this);
    });
    UpdateRibbonState(); // a click has toggled the button; what it shows is the state
}

void TfrmPontaraMain::ShowHCMSheet(HCMRequest request) {
    if (request == HCMRequest::HCM6th) LogUsageMetric(0, "OpenHCM6th", "", "None");
    DoFrameSaveData();
    TCNode* node = CurrentNode();
    if (!node) return;
    const HCMSheet sheet = HCMSheetFor(*node, request);
    if (!sheet.obstacle.empty()) return AddToActivityLog(sheet.category, sheet.obstacle);
    try {
        if (sheet.kind != cwNone) DoShowPropForm(sheet.kind);
    } catch (std::exception& error) {
        if (request != HCMRequest::HCM6th || sheet.kind != cwHCM6thTWSCForm) throw;
        RaisePreparedException(error,
                               "DoShowPropForm(cwHCM6thTWSCForm) in actionLoadHCM6thExecute");
    }
}

void TfrmPontaraMain::SavetoHCS1Click() {
    DoFrameSaveData();
    const TCNode* node = CurrentNode();
    if (FSelectedNodeIdList.Len() <= 1 &&
        !(node && node->IsIntersection() && FFrameApproachId == 0))
        return AddToActivityLog("HCS",
                                "To export to HCS, first select one or more intersection(s).");
    const auto errorList = [](const std::string& title) {
        return std::make_unique<TWindowErrorCheck>(title, true, "");
    };
    THCS(network, errorList).DoHCS(FFrameNodeId, FSelectedNodeIdList);
}

void TfrmPontaraMain::ShowUserGuide() {
    DoFrameSaveData();
    OpenUserGuide();
}
