#pragma once
#include "RibbonButton.h"
#include <QStringList>

// Small buttons that are always in reach. The user chooses among the items that the program offers;
// what does not fit waits behind the arrow at the end.
class QuickAccessBar : public QWidget {
    Q_OBJECT
public:
    QuickAccessBar(const RibbonScheme& scheme, QWidget* parent);

    void Add(RibbonItem* item, bool shown);
    QStringList ShownItems() const;
    void SetShownItems(const QStringList& names);
    void SetScheme(const RibbonScheme& value);
    std::vector<RibbonButton*> Buttons() const;
    int FullWidth() const;
    std::function<bool()> MayCustomize; // by a right click; empty: always

    QSize sizeHint() const override { return {FullWidth(), 28}; }
    QSize minimumSizeHint() const override { return {kArrow, 28}; }

Q_SIGNALS:
    void ShownItemsChanged();

protected:
    void resizeEvent(QResizeEvent* event) override;
    bool event(QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    static constexpr int kArrow = 16;
    struct Entry {
        RibbonItem* item;
        RibbonButton* button;
        bool shown;
    };
    void Arrange();
    void OpenMenu(QPoint at);

    std::vector<Entry> entries;
    RibbonScheme scheme;
    QAbstractButton* arrow;
};
