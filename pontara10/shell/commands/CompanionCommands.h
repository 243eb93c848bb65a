#pragma once

class TfrmPontaraMain;

// Hand the network to the simulation's window, and its volumes to the warrant program.
void ConnectCompanionCommands(TfrmPontaraMain& main);
