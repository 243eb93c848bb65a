#include "TabFrame.h"
#include "SummaryView.h"
#include "WarrantPageView.h"
#include <QTabBar>

namespace ostrel {

TabFrame::TabFrame(COstrelDoc& document, QWidget* parent)
    : CTabSDIFrameWnd(parent), document(document), summaryView(new SummaryView(document, this)) {
    AddTab("Summary", "Intersection Summary", summaryView);
    for (const WarrantPage& page : WarrantPages())
        (pages[page.report] = new WarrantPageView(document, page, this))->hide();
    UpdateTabs();
}

void TabFrame::UpdateTabs() {
    const Intersection* intersection = document.GetCurrentIntersection();
    EnableTabStrip(intersection != nullptr);
    if (!intersection) return void(SelectTab(0));
    for (const WarrantRow& row : WarrantRows()) {
        if (!GetWarrantRuleSet().Has(row.warrant))
            RemoveTabByLabel(row.label);
        else if (Includes(*intersection, row.warrant))
            EnsureTab(row);
        else
            DisableTabByLabel(row.label);
    }
}

DocView* TabFrame::PageOf(const std::string& stem) const {
    const auto found = pages.find(stem);
    return found == pages.end() ? nullptr : found->second;
}

// A tab that comes late still takes its place among the others: those behind it come anew.
void TabFrame::EnsureTab(const WarrantRow& warrant) {
    if (!PageOf(StemOf(warrant))) return;
    if (const int index = FindTab(warrant.label); index >= 0) return EnableTab(index, true);
    const QString inFront = tabs->tabText(CurrentTab());
    const QSignalBlocker noPageIsShownMeanwhile(tabs);
    std::vector<std::pair<const WarrantRow*, bool>> added = {{&warrant, true}};
    for (const WarrantRow& later : WarrantRows().subspan(&warrant - WarrantRows().data() + 1))
        if (const int index = FindTab(later.label); index >= 0) {
            added.emplace_back(&later, tabs->isTabEnabled(index));
            RemoveTab(index);
        }
    for (const auto& [each, enabled] : added) {
        AddTab(each->label, each->tooltip, PageOf(StemOf(*each)));
        EnableTab(TabCount() - 1, enabled);
    }
    ShowTabByLabel(inFront);
}

void TabFrame::DisableTabByLabel(const QString& label) {
    const int index = FindTab(label);
    if (index == CurrentTab()) SelectTab(0);
    if (index >= 0) EnableTab(index, false);
}

void TabFrame::RemoveTabByLabel(const QString& label) {
    if (FindTab(label) == CurrentTab()) SelectTab(0);
    RemoveTab(FindTab(label));
}

void TabFrame::RemoveWarrantTabs() {
    for (const WarrantRow& row : WarrantRows()) RemoveTabByLabel(row.label);
}

} // namespace ostrel
