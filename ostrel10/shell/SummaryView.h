#pragma once
#include "OstrelDoc.h"

namespace ostrel {

class CColorTabCtrl;
class StatusView;
class TabHeading;

// The first tab: the current intersection's status and all its data, in tabs of their own.
class SummaryView : public DocView {
public:
    explicit SummaryView(COstrelDoc& document, QWidget* parent = nullptr);

    void OnUpdate(IDocView* sender, int hint) override;
    void OnFilePrint() override; // the report of the tab in front

    CColorTabCtrl* const tabs;
    StatusView* const statusView;

private:
    void OnStatusLink(const std::string& link);

    TabHeading* heading;
    Subscription links;
};

} // namespace ostrel
