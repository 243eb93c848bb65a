#include "SummaryView.h"
#include "CColorTabCtrl.h"
#include "DataViews.h"
#include "HTMLViewer.h"
#include "SmallControls.h"
#include "StatusView.h"
#include "StoredText.h"
#include "WarrantTabs.h"
#include <QVBoxLayout>

namespace ostrel {

SummaryView::SummaryView(COstrelDoc& shown, QWidget* parent)
    : DocView(shown, parent), tabs(new CColorTabCtrl(this)), statusView(new StatusView(shown, tabs)),
      titleLine(new CTransparentStatic(this, "Intersection Name")), descriptionLine(new CTransparentStatic(this, "Description")) {
    const QColor background(219, 228, 242);
    QPalette colours = palette();
    colours.setColor(QPalette::Window, background);
    setPalette(colours);
    setAutoFillBackground(true);

    titleLine->setFont(QFont("Arial", 12));
    titleLine->setFixedHeight(30);
    titleLine->setIndent(5);
    titleLine->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    descriptionLine->setFont(QFont("Arial", 14));
    descriptionLine->setFixedHeight(25);
    descriptionLine->setIndent(20);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(5, 5, 10, 3);
    rows->setSpacing(0);
    rows->addWidget(titleLine);
    rows->addWidget(descriptionLine);
    rows->addWidget(tabs, 1);

    tabs->SetDrawMode(2);
    tabs->SetBkgndColor(background);
    tabs->SetLookFlags(true, LOOK_FLAT | LOOK_COLOR);
    tabs->addTab(statusView, "Status");
    tabs->addTab(new SiteInfoView(document, tabs), "Site Information");
    tabs->addTab(new VehVolumesView(document, tabs), "Vehicle Volumes");
    tabs->addTab(new PedVolumesView(document, tabs), "Pedestrian Volumes");
    tabs->addTab(new GapsView(document, tabs), "Gaps");
    tabs->addTab(new DelaysView(document, tabs), "Delays");
    tabs->addTab(new BicycleVolumesView(document, tabs), "Bicycle Volumes");
    links = statusView->viewer->customLink.Subscribe([this](const std::string& link) { OnStatusLink(link); });
    OnUpdate(nullptr, kNewIntersection);
}

void SummaryView::OnUpdate(IDocView*, int) {
    const Intersection* intersection = document.GetCurrentIntersection();
    titleLine->setText(intersection ? ShownText(intersection->id.ToString() + " - " + intersection->GetName()) : "");
    descriptionLine->setText(intersection ? "Intersection Summary" : "");
    if (!intersection) tabs->setCurrentIndex(0);
    tabs->setEnabled(intersection != nullptr);
}

void SummaryView::OnStatusLink(const std::string& link) {
    for (const WarrantTab& tab : kWarrantTabs)
        if (link == tab.link) document.Frame().ShowTabByLabel(tab.label);
}

void SummaryView::OnFilePrint() {
    static_cast<DocView*>(tabs->currentWidget())->OnFilePrint();
}

} // namespace ostrel
