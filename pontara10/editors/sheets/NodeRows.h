#pragma once
#include "SheetRow.h"

class NodeSheet;

// Rows that several sheets of a node have. A sheet that words one otherwise, or refuses more,
// changes its copy. Those that take the sheet show what its nodes have in common, and must not
// outlive it.
namespace rows {

SheetRow NodeNumber(const NodeSheet& sheet);
SheetRow Zone(const NodeSheet& sheet);
SheetRows Coordinates(); // X, Y, Z
SheetRow Description();
SheetRow ControlType(const NodeSheet& sheet);
SheetRow CycleLength(const NodeSheet& sheet);
SheetRow LockTimings(const NodeSheet& sheet);
SheetRows CapacityUtilization(); // the ratio and its level of service
SheetRows Circle();              // radii, lanes, speed and colour of a roundabout

} // namespace rows

bool AtNode(Cell c); // a single one
// the value times the factor, rounded; "Error" in red from 9999 on
CellValue ErrorFrom9999(double value, int factor);
