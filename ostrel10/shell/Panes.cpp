#include "Panes.h"

namespace ostrel {
namespace {

struct EmptyPane : DocView {
    using DocView::DocView;
    void OnUpdate(IDocView*, int) override {}
};

} // namespace

DocView* MakeWarrantPage(std::string_view, COstrelDoc& document, QWidget* parent) {
    return new EmptyPane(document, parent);
}
std::vector<std::pair<QString, DocView*>> MakeDataViews(COstrelDoc&, QWidget*) {
    return {};
}
DocView* MakeIntersectionView(COstrelDoc& document, QWidget* parent) {
    return new EmptyPane(document, parent);
}
void OnAddIntersection(COstrelDoc&, QWidget*) {}
void OnEditIntersection(COstrelDoc&, QWidget*) {}
void OnDeleteIntersection(COstrelDoc&, QWidget*) {}
void OnImportLayout(COstrelDoc&, QWidget*) {}
void OnImportVolumes(COstrelDoc&, QWidget*) {}
void OnImportCombined(COstrelDoc&, QWidget*) {}
void OnImportVolFiles(COstrelDoc&, QWidget*) {}
void OnExportCombined(COstrelDoc&, QWidget*) {}

} // namespace ostrel
