#include "WarrantPageView.h"
#include "Chart.h"
#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QVBoxLayout>

namespace ostrel {

WarrantPageView::WarrantPageView(COstrelDoc& doc, const WarrantPage& shown, QWidget* parent)
    : DocView(doc, parent), page(shown), heading(new TabHeading(this)),
      htmlView(new BoundPage(doc, page.page, this)) {
    ApplyControlColors(*this, {}, TabHeading::kBackground);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(5, 5, 0, 0);
    rows->setSpacing(0);
    rows->addWidget(heading);
    rows->addWidget(htmlView, 1);

    if (auto* approaches = htmlView->Approaches()) approaches->ShowOnly(page.approachRows);
    if (auto* chart = htmlView->FindControl<Chart>("volumesChart"))
        chartMenu =
            chart->OnRightClick.Subscribe([this](QPoint place) { OnChartContextMenu(place); });
}

void WarrantPageView::OnChartContextMenu(QPoint place) {
    QMenu menu;
    menu.addAction("Copy Chart");
    if (menu.exec(place)) OnCopyChart();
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
    ShowVerdict(rules, intersection);
    heading->Show(intersection, page.description);
    try {
        htmlView->Refresh(hint);
        if (intersection) page.showResults(*htmlView, rules, *intersection);
        if (intersection && !intersection->HasMajorStreet()) ShowNoResults(*htmlView);
    } catch (const PropertyException&) {
    } // a flag is unset: the evaluation has told the user, who can set it in the grid
}

void WarrantPageView::ShowVerdict(const WarrantRuleSet& rules, const Intersection* intersection) {
    const bool judged = !intersection || intersection->HasMajorStreet(),
               met = rules.IsMet(page.warrant);
    const QString verdict = met ? "Warrant MET" : "Warrant NOT MET";
    const QColor colour = met ? kMetColour : kNotMetColour;
    heading->statusLine->SetTextColor(judged ? colour : kNoVerdictColour);
    heading->statusLine->setText(judged ? rules.GetName() + verdict
                                        : QString("N/A: %1").arg(kNoMajorStreet));
}

std::vector<QImage> WarrantPageView::ChartImages() {
    waitingHint = waitingHint.value_or(kResultsReady);
    CatchUp();
    std::vector<QImage> images;
    for (const char* name : {"volumesChart", "volumesChart2"})
        if (const auto* chart = htmlView->FindControl<Chart>(name))
            images.push_back(chart->ToImage(800, 300, 2));
    return images;
}

void WarrantPageView::OnCopyChart() {
    if (const std::vector<QImage> images = ChartImages(); !images.empty())
        QApplication::clipboard()->setImage(images.front());
}

} // namespace ostrel
