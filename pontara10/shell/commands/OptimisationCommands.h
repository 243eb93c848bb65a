#pragma once

class TfrmPontaraMain;

// Of the current signal
void OptimizeSplits(TfrmPontaraMain& main);
void OptimizeCycleLength(TfrmPontaraMain& main); // sets its natural cycle
void OptimizeOffset(TfrmPontaraMain& main);

// Of the network
void PartitionNetwork(TfrmPontaraMain& main);
void OptimizeNetworkCycle(TfrmPontaraMain& main);
void OptimizeNetworkOffsets(TfrmPontaraMain& main);
void AppendResults(TfrmPontaraMain& main); // to data files
