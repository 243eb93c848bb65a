#pragma once
#include "SheetRow.h"

// Rows that several sheets of movements have. A sheet that words one otherwise changes its copy.
namespace rows {

SheetRow Lanes(); // "Lanes and Sharing (#RL)": row 1 wherever it stands
SheetRow TrafficVolume();
SheetRow FutureVolume();
SheetRow GrowthFactor();
SheetRow SpeedLimit();
SheetRow LaneWidth();
SheetRow StorageLength();
SheetRow StorageLanes();
SheetRow RightTurnChannelized();
SheetRow CurbRadius();
SheetRow MedianWidth();
SheetRow TwoWayLeftTurnLane();

} // namespace rows

bool AtStorageBay(Cell c); // a movement that has a bay of some length
int StorageSideOf(Cell c); // SIM_LEFT or SIM_RIGHT
RowStore StoreBySide(eAprItem left, eAprItem right);
