#include "WarrantPageView.h"
#include "Chart.h"
#include "SmallControls.h"
#include "StoredText.h"
#include <QApplication>
#include <QClipboard>
#include <QGridLayout>
#include <QMenu>

namespace ostrel {

static CTransparentStatic* HeaderLine(QWidget* parent, int lineHeight) {
    auto* line = new CTransparentStatic(parent);
    line->setFont(PageFont("Arial", lineHeight));
    return line;
}

WarrantPageView::WarrantPageView(COstrelDoc& doc, const WarrantPage& shown, QWidget* parent)
    : DocView(doc, parent), page(shown), titleLine(HeaderLine(this, 18)), descriptionLine(HeaderLine(this, 22)),
      statusLine(HeaderLine(this, 22)), htmlView(new BoundPage(doc, page.page, this)) {
    ApplyControlColors(*this, {}, QColor(219, 228, 242));
    titleLine->setIndent(5);
    descriptionLine->setIndent(20);
    statusLine->setAlignment(Qt::AlignCenter);
    statusLine->setMinimumWidth(350);
    for (QWidget* line : {titleLine, descriptionLine}) line->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    auto* places = new QGridLayout(this);
    places->setContentsMargins(5, 8, 0, 0);
    places->setSpacing(5);
    places->addWidget(titleLine, 0, 0, 1, 2);
    places->addWidget(descriptionLine, 1, 0);
    places->addWidget(statusLine, 1, 1);
    places->addWidget(htmlView, 2, 0, 1, 2);
    places->setColumnStretch(0, 1);

    htmlView->Approaches().ShowOnly(page.approachRows);
    if (auto* chart = htmlView->FindControl<Chart>("volumesChart"))
        chartMenu = chart->OnRightClick.Subscribe([this](QPoint place) {
            QMenu menu;
            menu.addAction("Copy Chart");
            if (menu.exec(place)) OnCopyChart();
        });
}

QString WarrantPageView::StatusLine() const {
    return statusLine->text();
}

void WarrantPageView::OnUpdate(IDocView*, int hint) {
    if (waitingHint != kNewIntersection) waitingHint = hint;
    if (isVisible()) CatchUp();
}

void WarrantPageView::CatchUp() {
    const Intersection* intersection = document.GetCurrentIntersection();
    WarrantRuleSet& rules = GetWarrantRuleSet();
    if (!waitingHint || !page.IsIn(rules)) return;
    const int hint = *std::exchange(waitingHint, std::nullopt);
    const bool met = intersection && rules.IsMet(page.warrant);
    titleLine->setText(intersection ? QString("%1 - ").arg(intersection->id.value) + ShownText(intersection->GetName())
                                    : QString());
    descriptionLine->setText(intersection ? page.description : "");
    statusLine->setText(intersection ? rules.GetName() + QString(met ? "Warrant MET" : "Warrant NOT MET") : QString());
    statusLine->SetTextColor(met ? kMetColour : kNotMetColour);
    try {
        htmlView->Refresh(hint);
        if (intersection) page.showResults(*htmlView, rules, *intersection);
    } catch (const PropertyException&) {} // a flag is unset: the evaluation has told the user, who can set it in the grid
}

std::vector<QImage> WarrantPageView::ChartImages() {
    waitingHint = waitingHint.value_or(kResultsReady);
    CatchUp();
    std::vector<QImage> images;
    for (const char* name : {"volumesChart", "volumesChart2"})
        if (const auto* chart = htmlView->FindControl<Chart>(name)) images.push_back(chart->ToImage(800, 300, 2));
    return images;
}

void WarrantPageView::OnCopyChart() {
    if (const std::vector<QImage> images = ChartImages(); !images.empty()) QApplication::clipboard()->setImage(images.front());
}

} // namespace ostrel
