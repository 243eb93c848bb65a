#pragma once
#include "CTabSDIFrameWnd.h"
#include "OstrelDoc.h"
#include <map>

namespace ostrel {

class SummaryView;

// The right half of the main window: the summary, and a tab for each warrant that the standard has
// and the intersection includes.
class TabFrame : public CTabSDIFrameWnd {
public:
    explicit TabFrame(COstrelDoc& document, QWidget* parent = nullptr);

    void UpdateTabs(); // the tab of a warrant that is no longer included stays, greyed
    void RemoveWarrantTabs();
    void ShowTabByLabel(const QString& label) { SelectTab(FindTab(label)); }

    SummaryView* GetSummaryView() const { return summaryView; }
    DocView* PageOf(const std::string& stem) const; // also one without a tab now; null for none
    DocView* ViewInFront() const { return static_cast<DocView*>(GetActiveView()); }

private:
    void EnsureTab(const WarrantRow& warrant);
    void DisableTabByLabel(const QString& label);
    void RemoveTabByLabel(const QString& label);

    COstrelDoc& document;
    SummaryView* summaryView;
    std::map<std::string, DocView*> pages;
};

} // namespace ostrel
