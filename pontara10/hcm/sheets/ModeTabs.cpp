#include "ModeTabs.h"
#include "ApproachToolBar.h"
#include "CommonExceptionsUnit.h"
#include "PonMainWindow.h"
#include <QHBoxLayout>
#include <QToolButton>

namespace {
constexpr int kGap = 24;
}

ModeTabs::ModeTabs(IMainWindow& main, ApproachToolBar& owner, const std::vector<Mode>& modes,
                   eChildWindow own)
    : QTabBar(&owner), bar(owner), gap(new QSpacerItem(kGap, 0, QSizePolicy::Fixed)) {
    setDrawBase(false);
    setFocusPolicy(Qt::NoFocus);
    setUsesScrollButtons(false);
    for (const Mode& mode : modes)
        setTabToolTip(addTab(mode.caption), "Analysis in " + QString(mode.caption).trimmed());
    const auto ownTab =
        static_cast<int>(std::ranges::find(modes, own, &Mode::kind) - modes.begin());
    setCurrentIndex(ownTab);
    connect(this, &QTabBar::currentChanged, this, [this, &main, modes, ownTab](int tab) {
        if (tab == ownTab) return;
        setCurrentIndex(ownTab);
        Guarded([&] {
            if (!MayLeave || MayLeave()) main.DoShowPropForm(modes.at(tab).kind);
        });
    });
    auto* row = static_cast<QHBoxLayout*>(bar.layout());
    row->insertSpacerItem(row->count() - 1, gap); // before its stretch
    row->insertWidget(row->count() - 1, this, 0, Qt::AlignBottom);
}

void ModeTabs::HideApproachButtons(int legs) {
    bar.ShowApproaches([](int) { return false; }, 0);
    QToolButton& fullScreen = bar.Button(0);
    fullScreen.hide();
    gap->changeSize(kGap + (legs + 1) * (fullScreen.width() + bar.layout()->spacing()), 0,
                    QSizePolicy::Fixed);
    bar.layout()->invalidate();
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
