#include "SummaryView.h"
#include "CColorTabCtrl.h"
#include "DataViews.h"
#include "HTMLViewer.h"
#include "StatusView.h"
#include "TabHeading.h"
#include <QVBoxLayout>

namespace ostrel {

SummaryView::SummaryView(COstrelDoc& shown, QWidget* parent)
    : DocView(shown, parent), tabs(new CColorTabCtrl(this)),
      statusView(new StatusView(shown, tabs)), heading(new TabHeading(this)) {
    ApplyControlColors(*this, {}, TabHeading::kBackground);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(5, 5, 10, 3);
    rows->setSpacing(0);
    rows->addWidget(heading);
    rows->addWidget(tabs, 1);

    tabs->SetDrawMode(2);
    tabs->SetBkgndColor(TabHeading::kBackground);
    tabs->SetLookFlags(true, LOOK_FLAT | LOOK_COLOR);
    tabs->addTab(statusView, "Status");
    tabs->addTab(new SiteInfoView(document, tabs), "Site Information");
    tabs->addTab(new VehVolumesView(document, tabs), "Vehicle Volumes");
    tabs->addTab(new PedVolumesView(document, tabs), "Pedestrian Volumes");
    tabs->addTab(new GapsView(document, tabs), "Gaps");
    tabs->addTab(new DelaysView(document, tabs), "Delays");
    tabs->addTab(new BicycleVolumesView(document, tabs), "Bicycle Volumes");
    links = statusView->viewer->SubscribeCustomLink(
        [this](const std::string& link) { OnStatusLink(link); });
    OnUpdate(nullptr, kNewIntersection);
}

void SummaryView::OnUpdate(IDocView*, int) {
    const Intersection* intersection = document.GetCurrentIntersection();
    heading->Show(intersection, "Intersection Summary");
    if (!intersection) tabs->setCurrentIndex(0);
    tabs->setEnabled(intersection != nullptr);
}

void SummaryView::OnStatusLink(const std::string& link) {
    for (const WarrantRow& row : WarrantRows())
        if (link == row.link) document.Frame().ShowTabByLabel(row.label);
}

void SummaryView::OnFilePrint() {
    static_cast<DocView*>(tabs->currentWidget())->OnFilePrint();
}

} // namespace ostrel
