#include "CTabSDIFrameWnd.h"
#include "CommonExceptionsUnit.h"
#include <QStackedWidget>
#include <QTabBar>
#include <QVBoxLayout>

namespace ostrel {

CTabSDIFrameWnd::CTabSDIFrameWnd(QWidget* parent)
    : QWidget(parent), tabs(new QTabBar), views(new QStackedWidget) {
    tabs->setShape(QTabBar::RoundedSouth);
    tabs->setExpanding(false);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(views, 1);
    rows->addWidget(tabs);
    connect(tabs, &QTabBar::currentChanged, this,
            [this] { Guarded([this] { OnTabSelChange(); }); });
}

bool CTabSDIFrameWnd::AddTab(const QString& label, const QString& tooltip, QWidget* view) {
    if (views->indexOf(view) < 0) views->addWidget(view);
    tabViews.emplace_back(view);
    const int index = tabs->addTab(label);
    tabs->setTabToolTip(index, tooltip);
    return SelectTab(index);
}

void CTabSDIFrameWnd::RemoveTab(int index) {
    if (index < 0 || index >= TabCount()) return;
    tabViews.erase(tabViews.begin() + index);
    tabs->removeTab(index);
}

bool CTabSDIFrameWnd::SelectTab(int index) {
    if (index < 0 || index >= TabCount()) return false;
    tabs->setCurrentIndex(index);
    return true;
}

void CTabSDIFrameWnd::OnTabSelChange() {
    if (QWidget* view = GetActiveView()) views->setCurrentWidget(view);
    // A view that comes back gives the keys to whoever had them last, who may be hidden by now.
    if (const QWidget* keys = window()->focusWidget(); keys && !keys->isVisibleTo(window()))
        setFocus();
}

void CTabSDIFrameWnd::EnableTabStrip(bool enable) {
    tabs->setEnabled(enable);
}

void CTabSDIFrameWnd::EnableTab(int index, bool enable) {
    tabs->setTabEnabled(index, enable);
}

int CTabSDIFrameWnd::TabCount() const {
    return static_cast<int>(tabViews.size());
}

int CTabSDIFrameWnd::CurrentTab() const {
    return tabs->currentIndex();
}

int CTabSDIFrameWnd::FindTab(const QString& label) const {
    for (int index = 0; index < TabCount(); ++index)
        if (tabs->tabText(index) == label) return index;
    return -1;
}

QWidget* CTabSDIFrameWnd::GetActiveView() const {
    const int index = CurrentTab();
    return index >= 0 && index < TabCount() ? tabViews[index].data() : nullptr;
}

} // namespace ostrel
