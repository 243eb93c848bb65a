#pragma once
#include "ApproachInfoGrid.h"
#include "HTMLViewer.h"
#include "TimeGrid.h"

namespace ostrel {

// One of the program's pages, its inputs and grids bound to the document's current intersection.
// What an input edits follows from its name alone (BoundPage.cpp has the tables), so a page binds a
// property by having an input of that name.
class BoundPage : private IPageControls, public HTMLViewer {
public:
    BoundPage(COstrelDoc& document, const char* page, QWidget* parent = nullptr);

    void Refresh(int hint); // keeps a text that is being typed, unless the intersection is another
    ApproachInfoGrid* Approaches() { return approachGrid.get(); } // null on a page without one

private:
    QWidget* CreateGrid(QWidget* page) override;
    QWidget* CreateChart(QWidget* page) override;
    void BindInputs();
    void BindGrids();

    COstrelDoc& study;
    std::unique_ptr<ApproachInfoGrid> approachGrid;
    std::vector<std::unique_ptr<TimeGrid>> timeGrids;
    std::map<std::string, QString> shownTexts; // of the text boxes, as last filled or stored
};

} // namespace ostrel
