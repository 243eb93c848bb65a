#pragma once
#include "OstrelDoc.h"

class QTreeWidget;

namespace ostrel {

// The list of the study's intersections. A click makes one current, a click on a title sorts.
class IntersectionView : public DocView {
public:
    explicit IntersectionView(COstrelDoc& document, QWidget* parent = nullptr);
    void OnUpdate(IDocView*, int) override { FillList(); }

private:
    void FillList();
    void OnGridSelChanged();

    QTreeWidget* list;
};

// The commands, each one step to undo.
void OnAddIntersection(COstrelDoc& document, QWidget* owner);
void OnEditIntersection(COstrelDoc& document, QWidget* owner);
void OnDeleteIntersection(COstrelDoc& document, QWidget* owner);

} // namespace ostrel
