#pragma once
#include "OstrelDoc.h"

namespace ostrel {

class HTMLViewer;

// Each warrant of the standard with its include box and its result, and the intersection's notes.
class StatusView : public DocView {
public:
    explicit StatusView(COstrelDoc& document, QWidget* parent = nullptr);

    void OnUpdate(IDocView* sender, int hint) override;
    void OnFilePrint() override;

    HTMLViewer* const viewer;

private:
    void OnNotesChanged();
    void ShowPage(const std::string& page);

    std::string shownPage;
    const Intersection* shownIntersection = nullptr; // only ever compared
};

} // namespace ostrel
