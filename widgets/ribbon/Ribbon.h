#pragma once
#include "QuickAccessBar.h"
#include "RibbonGroup.h"
#include <QHBoxLayout>
#include <QStackedWidget>

// The groups of one tab, side by side. When the window gets narrow the groups give way from the
// right.
class RibbonPage : public QWidget {
    Q_OBJECT
public:
    RibbonPage(const QString& caption, const RibbonScheme& scheme, QWidget* parent);

    RibbonGroup* AddGroup(const QString& caption);
    const std::vector<RibbonGroup*>& Groups() const { return groups; }
    const QString& Caption() const { return caption; }
    void SetScheme(const RibbonScheme& value);
    QSize minimumSizeHint() const override { return {0, RibbonGroup::kHeight}; }
    QSize sizeHint() const override { return minimumSizeHint(); }

protected:
    void resizeEvent(QResizeEvent* event) override;
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void Fit();

    QString caption;
    RibbonScheme scheme;
    std::vector<RibbonGroup*> groups;
};

// The tabs with their pages, the File button, the quick access bar and a place for widgets beside
// the tabs. Tabs can be added and removed while the program runs.
class Ribbon : public QWidget {
    Q_OBJECT
public:
    explicit Ribbon(const RibbonScheme& scheme = RibbonScheme::Green(), QWidget* parent = nullptr);

    RibbonPage* AddTab(const QString& caption, int position = -1);
    void RemoveTab(RibbonPage* page);
    RibbonPage* ActiveTab() const;
    void SetActiveTab(RibbonPage* page);
    const std::vector<RibbonPage*>& Tabs() const { return pages; }

    // opens a backstage page or a menu
    void SetFileButton(const QString& caption, std::function<void()> open);
    void SetFileButton(const QString& caption, QMenu* menu);
    QuickAccessBar& QuickBar() { return *quickBar; }
    void AddBesideTabs(QWidget* widget);

    const RibbonScheme& Scheme() const { return scheme; }
    void SetScheme(const RibbonScheme& value);

    // What the user arranged: the owner stores it, or doesn't.
    QString Layout() const;
    void SetLayout(const QString& layout);
    void SetMinimized(bool value);

    // Every widget that a key tip can stand on: tabs and quick bar first, the buttons of the page
    // after a tab was chosen.
    std::vector<QAbstractButton*> BandButtons() const;
    std::vector<QAbstractButton*> PageButtons() const;

Q_SIGNALS:
    void LayoutChanged();

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    RibbonScheme scheme;
    std::vector<RibbonPage*> pages;
    std::vector<QAbstractButton*> tabs;
    QAbstractButton* fileButton = nullptr;
    QHBoxLayout *band, *tabRow, *beside;
    QStackedWidget* stack;
    QuickAccessBar* quickBar;
    bool minimized = false;
};
