#pragma once

class TfrmPontaraMain;

// The programs beside the editor, which take the network over.
void OpenSimulation(TfrmPontaraMain& main);
void OpenWarrants(TfrmPontaraMain& main);
