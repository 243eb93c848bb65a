#pragma once
#include "CGridCtrl.h"
#include "OstrelDoc.h"

namespace ostrel {

// A value as cells and boxes show it, with the region's decimal sign.
QString ShownValue(const PropertyBase& property, int decimals = 2);

// Shows one side of the document's current intersection in a grid control, and writes the user's
// edits back, each command as one step to undo. The control belongs to its window, and outlives
// this object.
class SIM_Grid {
public:
    // a cell that is still being typed in ends unheard
    virtual ~SIM_Grid() { grid.InOneStep = nullptr; }
    SIM_Grid(const SIM_Grid&) = delete;
    SIM_Grid& operator=(const SIM_Grid&) = delete;

    virtual void ClearCells();
    virtual bool Update(const Intersection* intersection) = 0; // false for none
    // the cell's text; -1: refused
    virtual int SetValue(Intersection& intersection, int row, int col) = 0;

protected:
    SIM_Grid(CGridCtrl& control, COstrelDoc& document);
    int Refuse(const std::string& why); // told once the step has ended; answers -1

    CGridCtrl& grid;
    COstrelDoc& document;

private:
    std::string refusal; // the first of the step
    int refusals = 0;
};

} // namespace ostrel
