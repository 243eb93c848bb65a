#pragma once

class IProgress;
class TSNetwork;

// Divides the signals into systems that are worth coordinating, and gives each system a zone: the
// one that most of its signals have, or a new one. Signals belong together when they share a plan,
// or when the coordinatability factor of their link reaches the threshold; 0 joins all that are
// linked. One step to undo; a cancel leaves the zones as they were.
void PartitionNet(TSNetwork& net, int threshold, IProgress& progress);
