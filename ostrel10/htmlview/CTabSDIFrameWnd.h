#pragma once
#include <QPointer>
#include <QWidget>

class QStackedWidget;
class QTabBar;

namespace ostrel {

// Views of one document, one at a time, with a strip of tabs below them. The frame owns a view from
// its first AddTab on; a view whose tab is removed lives on, hidden, and may get a tab again.
class CTabSDIFrameWnd : public QWidget {
public:
    explicit CTabSDIFrameWnd(QWidget* parent = nullptr);

    // it becomes the current one
    bool AddTab(const QString& label, const QString& tooltip, QWidget* view);
    void RemoveTab(int index);
    bool SelectTab(int index); // false for a tab that there isn't
    void EnableTabStrip(bool enable);
    void EnableTab(int index, bool enable);

    int TabCount() const;
    int CurrentTab() const;
    int FindTab(const QString& label) const; // -1: none
    QWidget* GetActiveView() const;

protected:
    QTabBar* tabs;

private:
    void OnTabSelChange();

    QStackedWidget* views;
    std::vector<QPointer<QWidget>> tabViews;
};

} // namespace ostrel
