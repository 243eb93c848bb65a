#include "ModeTabs.h"
#include "ApproachToolBar.h"
#include "CommonExceptionsUnit.h"
#include "PonMainWindow.h"
#include <QHBoxLayout>

ModeTabs::ModeTabs(IMainWindow& main, ApproachToolBar& bar, const std::vector<Mode>& modes, eChildWindow own) : QTabBar(&bar) {
    constexpr int kGap = 24;
    setDrawBase(false);
    setFocusPolicy(Qt::NoFocus);
    setUsesScrollButtons(false);
    for (const Mode& mode : modes) setTabToolTip(addTab(mode.caption), "Analysis in " + QString(mode.caption).trimmed());
    const auto ownTab = static_cast<int>(std::ranges::find(modes, own, &Mode::kind) - modes.begin());
    setCurrentIndex(ownTab);
    connect(this, &QTabBar::currentChanged, this, [this, &main, modes, ownTab](int tab) {
        if (tab == ownTab) return;
        setCurrentIndex(ownTab);
        Guarded([&] {
            if (!MayLeave || MayLeave()) main.DoShowPropForm(modes.at(tab).kind);
        });
    });
    auto* row = static_cast<QHBoxLayout*>(bar.layout());
    row->insertSpacing(row->count() - 1, kGap); // before its stretch
    row->insertWidget(row->count() - 1, this, 0, Qt::AlignBottom);
}

std::vector<ModeTabs::Mode> SignalModes(bool of6th) {
    return {{"    Auto Mode       ", of6th ? cwDXHCM6thAuto : cwHCM2010AutoForm},
            {"Pedestrian Mode", of6th ? cwHCM6thPedForm : cwHCM2010PedForm},
            {"  Bicycle Mode  ", of6th ? cwHCM6thBicycleForm : cwHCM2010BicycleForm}};
}

std::vector<ModeTabs::Mode> TwoWayModes(bool of6th) {
    return {{"Auto Mode", of6th ? cwHCM6thTWSCForm : cwHCM2010TWSCForm},
            {"Pedestrian Mode", of6th ? cwHCM6thTWSCPedForm : cwHCM2010TWSCPedForm}};
}
