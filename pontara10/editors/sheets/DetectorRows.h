#pragma once
#include "SheetRow.h"

// The rows of one detector, as the detector sheet and the template editor have them.

constexpr int kMostDetectors = 5;
constexpr int kTemplateNameLength = 15;

// Whose detectors the columns are.
struct DetectorOwner {
    // detectors count from 1; null where the column has fewer
    std::function<const DetectorRecord*(Cell, int detector)> find;
    // Stores a field, which the lane group's setter knows as that item.
    std::function<void(Cell, int detector, int16_t DetectorRecord::*field, eLGItem item, int value)>
        store;
};

// Position, size, type, extend; for the first detector also queue and delay.
SheetRows DetectorRows(int detector, const DetectorOwner& owner);
constexpr int kDetectorExtendRow = 3; // its place among them

namespace rows {

SheetRow NumberOfDetectors(); // these two without `show` and `store`
SheetRow AddUpdateTemplate();

} // namespace rows
