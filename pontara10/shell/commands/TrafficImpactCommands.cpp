#include "TrafficImpactCommands.h"
#include "CommonExceptionsUnit.h"
#include "CommonMetricLogging.h"
#include "PonMainFrm.h"
#include "PonNodeUnit.h"
#include "PonTIAFrm.h"
#include "PonTIAIntegrityThreadUnit.h"
#include "Processes.h"
#include "ScreenPlace.h"
#include "WaitCursor.h"
#include <QScopedValueRollback>
#include <QScreen>

TrafficImpactCommands::TrafficImpactCommands(TfrmPontaraMain& window, StatusPanel& status)
    : study(window.Database().conSqlite), main(window), statusPanel(status) {
    pendingCheck.setSingleShot(true);
    pendingCheck.callOnTimeout([this] { Guarded([this] { Check(); }); });
    QObject::connect(&status, &StatusPanel::WarningDoubleClicked, &pendingCheck,
                     [this] { RequestTiaCheck(); });
}

void TrafficImpactCommands::RequestTiaCheck() {
    pendingCheck.start(0);
}

// Half an edit, of the network or of the study, is not judged; its end asks again.
void TrafficImpactCommands::Check() {
    TSNetwork& net = *main.FLoadedNetwork;
    if (isBeingEdited || net.GetTimesIn() > 0) return;
    if (!net.mTIALines) {
        if (study.HasText()) study.ReadStudy(net.mTIALines); // the network was emptied
        return statusPanel.pnlWarning->clear();
    }
    KeepVolumesCurrent();
    statusPanel.pnlWarning->setText(QString::fromStdString(CheckTIAIntegrity(study.dmTIA, net)));
}

void TrafficImpactCommands::KeepVolumesCurrent() {
    if (study.DiffersFrom(*main.FLoadedNetwork)) Recalculate();
}

void TrafficImpactCommands::StepTaken() {
    if (main.FLoadedNetwork->mTIALines) Recalculate();
}

void TrafficImpactCommands::Recalculate() {
    TSNetwork& net = *main.FLoadedNetwork;
    NetTrans trans(net, false);
    net.WriteTIAVolumeStructure(true);
    trans.end(efInUndo);
}

void TrafficImpactCommands::dxbTIAcClick() {
    LogUsageMetric(0, "OpenTIA", "TIA Opened", "None");
    TSNetwork& net = *main.FLoadedNetwork;
    if (study.dmTIA.GetTIA() == -1)
        study.dmTIA.InsTIA(
            ProcessId(),
            std::filesystem::path(net.NetworkFileName).replace_extension(".tia").string());
    bool saved = false;
    const bool closedItself = Guarded([&] { saved = ShowWindow(); });
    QApplication::setQuitOnLastWindowClosed(true);
    main.show();
    if (!closedItself) study.ReadStudy(net.mTIALines);

    RequestTiaCheck();
    if (!saved) return;
    const WaitCursor waiting;
    Recalculate();
}

// It takes the main window's place.
bool TrafficImpactCommands::ShowWindow() {
    const QScopedValueRollback editing(isBeingEdited, true);
    std::optional<WaitCursor> waiting(std::in_place);
    TfrmTIA window(main, study);
    waiting.reset();
    window.CheckIntegrity();
    // Its map is fitted at once; the desktop maximises it only later.
    PlaceOnDesktop(window, main.screen()->availableGeometry());
    window.setWindowState(Qt::WindowMaximized);
    QApplication::setQuitOnLastWindowClosed(false);
    // comes back where it stood, not where the desktop would put a new window
    main.setAttribute(Qt::WA_Moved);
    main.hide();
    return window.exec() == QDialog::Accepted;
}
