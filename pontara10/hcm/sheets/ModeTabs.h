#pragma once
#include "PonChildForm.h"
#include <QTabBar>

class ApproachToolBar;
class QSpacerItem;

// The tabs beside the approach buttons that lead from the sheet for cars to those for pedestrians
// and bicycles. Every sheet has its own, and they stay on its mode.
class ModeTabs : public QTabBar {
public:
    struct Mode {
        const char* caption;
        eChildWindow kind;
    };
    ModeTabs(IMainWindow& main, ApproachToolBar& owner, const std::vector<Mode>& modes,
             eChildWindow own);

    // the tabs stay where they stand in a sheet that has buttons for as many legs
    void HideApproachButtons(int legs);

    std::function<bool()> MayLeave; // says why not

private:
    ApproachToolBar& bar;
    QSpacerItem* gap; // before the tabs
};

std::vector<ModeTabs::Mode> SignalModes(bool of6th);
std::vector<ModeTabs::Mode> TwoWayModes(bool of6th);
