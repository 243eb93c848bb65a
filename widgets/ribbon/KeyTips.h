#pragma once
#include "Ribbon.h"
#include <QLabel>

// Lets the ribbon be used from the keyboard: Alt shows a letter on every tab, a tab's letter shows
// those of its buttons, a button's letter presses it. Esc steps back.
class KeyTips : public QObject {
    Q_OBJECT
public:
    explicit KeyTips(Ribbon& ribbon); // belongs to it

    bool Active() const { return !tips.empty(); }

    // One or two letters for each caption, taken from it where they are free; none begins with
    // another.
    static QStringList Letters(const QStringList& captions);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Tip {
        QPointer<QAbstractButton> button;
        QString letters;
        QLabel* badge;
    };
    void Show(const std::vector<QAbstractButton*>& buttons);
    void ShowFor(const QKeyEvent& key);
    void Hide();
    bool KeyPressed(const QKeyEvent& key);
    void Choose(QAbstractButton* button);

    Ribbon& ribbon;
    std::vector<Tip> tips;
    QString typed;
    bool altAlone = false, onPage = false;
};
