#pragma once
#include "PonTIAIntegrationDM.h"
#include <QTimer>

class StatusPanel;
class TfrmPontaraMain;

// The traffic impact analysis of the loaded network in the main window: its command, and the
// warning that edits have outdated it.
class TrafficImpactCommands {
public:
    TrafficImpactCommands(TfrmPontaraMain& window, StatusPanel& status);

    void dxbTIAcClick();
    void RequestTiaCheck();    // it runs when the present event has been dealt with, once for all
                               // requests until then
    void KeepVolumesCurrent(); // gives every lane group the study's volume again; no step to undo
    void StepTaken(); // back or forth: its results may be older than the study, which has no steps

    TrafficImpactStudy study;

private:
    void Recalculate();
    void Check();
    bool ShowWindow(); // whether the study was saved

    TfrmPontaraMain& main;
    StatusPanel& statusPanel;
    QTimer pendingCheck;
    bool isBeingEdited = false;
};
