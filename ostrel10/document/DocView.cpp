#include "DocView.h"
#include "OstrelDoc.h"

namespace ostrel {

DocView::DocView(COstrelDoc& document, QWidget* parent)
    : QWidget(parent), document(document), documentAlive(&document) {
    document.AddView(*this);
}

DocView::~DocView() {
    if (documentAlive) document.RemoveView(*this);
}

} // namespace ostrel
