#pragma once
#include "RibbonItem.h"
#include "RibbonScheme.h"
#include <QAbstractButton>
#include <QPointer>
#include <QStackedWidget>
#include <QVBoxLayout>

// The page behind a ribbon's File button. It lies over the whole window: commands and pages in a
// column on the left, the chosen page beside it.
class Backstage : public QWidget {
    Q_OBJECT
public:
    Backstage(const RibbonScheme& scheme, QWidget* window);

    void AddCommand(RibbonItem* item);
    void AddPage(const QString& caption, QWidget* page);
    void AddSeparator();
    void Open(); // shows the first page
    void SetScheme(const RibbonScheme& value);

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QAbstractButton* AddEntry(const QString& caption);
    void ShowPage(int index);
    void MoveFocus(int step);
    bool HoldsFocus() const;

    RibbonScheme scheme;
    QVBoxLayout* entries;
    QStackedWidget* pages;
    std::vector<QAbstractButton*> buttons, pageButtons; // all of the column, and those of pages
    QPointer<QWidget> formerFocus;
};
