#pragma once

class TfrmPontaraMain;

// The dialogs beside the sheets.
void EditNetworkSettings(TfrmPontaraMain& main);
void EditPhaseTemplates(TfrmPontaraMain& main);
void EditDetectorTemplates(TfrmPontaraMain& main);
void EditRingsAndBarriers(TfrmPontaraMain& main);
void EditClusters(TfrmPontaraMain& main);
