#pragma once

class TfrmPontaraMain;

// The ribbon's tab "Optimize", and "Append".
void ConnectOptimisationCommands(TfrmPontaraMain& main);
