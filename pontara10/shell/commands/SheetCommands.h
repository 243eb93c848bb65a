#pragma once

class TfrmPontaraMain;

// The dialogs beside the sheets: network settings, templates of phases and detectors, rings and
// barriers, clusters.
void ConnectSheetCommands(TfrmPontaraMain& main);
