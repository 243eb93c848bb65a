#include "TabHeading.h"
#include "HTMLItem.h"
#include "StoredText.h"
#include <QGridLayout>

namespace ostrel {

static CTransparentStatic* Line(QWidget* parent, const QString& text, int lineHeight, int indent) {
    auto* line = new CTransparentStatic(parent, text);
    line->setFont(PageFont("Arial", lineHeight));
    line->setIndent(indent);
    return line;
}

TabHeading::TabHeading(QWidget* parent)
    : QWidget(parent), titleLine(Line(this, "Intersection Name", 18, 5)),
      descriptionLine(Line(this, "Description", 22, 20)), statusLine(Line(this, "", 22, 0)) {
    setFixedHeight(55);
    statusLine->setAlignment(Qt::AlignCenter);
    statusLine->setMinimumWidth(350);
    for (QWidget* line : {titleLine, descriptionLine})
        line->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    auto* places = new QGridLayout(this);
    places->setContentsMargins(0, 0, 0, 3);
    places->setSpacing(0);
    places->addWidget(titleLine, 0, 0, 1, 2);
    places->addWidget(descriptionLine, 1, 0);
    places->addWidget(statusLine, 1, 1);
    places->setColumnStretch(0, 1);
}

void TabHeading::Show(const Intersection* intersection, const char* description) {
    titleLine->setText(
        intersection ? ShownText(intersection->id.ToString() + " - " + intersection->GetName())
                     : QString());
    descriptionLine->setText(intersection ? description : "");
    if (!intersection) statusLine->clear();
}

} // namespace ostrel
