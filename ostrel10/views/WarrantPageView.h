#pragma once
#include "TabHeading.h"
#include "WarrantPages.h"

namespace ostrel {

// A warrant's tab: intersection, warrant and result above its page. While it is hidden it only
// notes that it is out of date.
class WarrantPageView : public DocView {
public:
    WarrantPageView(COstrelDoc& document, const WarrantPage& page, QWidget* parent = nullptr);

    void OnUpdate(IDocView* sender, int hint) override;
    void OnFilePrint() override { document.Frame().PrintReport(page.report); }
    void OnCopyChart();
    std::vector<QImage> ChartImages() override; // 800 x 300, at twice the resolution

    BoundPage& Viewer() { return *htmlView; }

    const WarrantPage& page;
    TabHeading* const heading;

protected:
    void showEvent(QShowEvent*) override { CatchUp(); }

private:
    void CatchUp();
    void ShowVerdict(const WarrantRuleSet& rules, const Intersection* intersection);
    void OnChartContextMenu(QPoint place);

    BoundPage* htmlView;
    Subscription chartMenu;
    std::optional<int> waitingHint = kNewIntersection;
};

} // namespace ostrel
