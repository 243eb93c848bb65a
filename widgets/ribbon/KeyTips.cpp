#include "KeyTips.h"
#include <QApplication>
#include <QKeyEvent>

KeyTips::KeyTips(Ribbon& owner) : QObject(&owner), ribbon(owner) {
    qApp->installEventFilter(this);
}

QStringList KeyTips::Letters(const QStringList& captions) {
    // The first letter for a caption that is alone with it; the others share a first letter and
    // differ in the second.
    QStringList plain;
    for (const QString& caption : captions) {
        QString letters;
        for (const QChar c : caption.toUpper())
            if (c.isLetterOrNumber() && c.unicode() < 128) letters += c;
        plain << (letters.isEmpty() ? QString("X") : letters);
    }
    QStringList result;
    for (const QString& letters : plain) {
        const auto sharing = std::count_if(plain.begin(), plain.end(),
                                           [&](const QString& p) { return p[0] == letters[0]; });
        QString tip = letters.left(1);
        if (sharing > 1) {
            const QString candidates = letters.mid(1) + "123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
            const auto isFree = [&](const QChar second) { return !result.contains(tip + second); };
            tip += *std::find_if(candidates.begin(), candidates.end(), isFree);
        }
        result << tip;
    }
    return result;
}

// Not what the File page covers.
static bool IsInSight(const QAbstractButton& button) {
    const QWidget& window = *button.window();
    const QWidget* front = window.childAt(button.mapTo(&window, button.rect().center()));
    return button.isVisible() && (front == &button || button.isAncestorOf(front));
}

void KeyTips::Show(const std::vector<QAbstractButton*>& buttons) {
    Hide();
    std::vector<QAbstractButton*> usable;
    QStringList captions;
    for (QAbstractButton* button : buttons)
        if (IsInSight(*button) && button->isEnabled()) {
            usable.push_back(button);
            captions << button->accessibleName();
        }
    const QStringList letters = Letters(captions);
    QWidget* window = ribbon.window();
    for (std::size_t i = 0; i < usable.size(); ++i) {
        auto* badge = new QLabel(letters[static_cast<qsizetype>(i)], window);
        badge->setStyleSheet("background:#2b3138;color:white;border:1px solid "
                             "white;border-radius:2px;padding:0 3px");
        badge->adjustSize();
        const QPoint foot =
            usable[i]->mapTo(window, QPoint(usable[i]->width() / 2, usable[i]->height()));
        badge->move(std::max(0, foot.x() - badge->width() / 2), foot.y() - badge->height() * 2 / 3);
        badge->show();
        badge->raise();
        tips.push_back({usable[i], letters[static_cast<qsizetype>(i)], badge});
    }
}

// Alt held with a letter is the same as one after the other, where a tip begins with the letter.
void KeyTips::ShowFor(const QKeyEvent& key) {
    if (key.text().isEmpty() || !key.text()[0].isLetterOrNumber()) return;
    onPage = false;
    Show(ribbon.BandButtons());
    const QString letter = key.text().toUpper();
    if (std::ranges::none_of(tips, [&](const Tip& tip) { return tip.letters.startsWith(letter); }))
        Hide();
}

void KeyTips::Hide() {
    for (const Tip& tip : tips) delete tip.badge;
    tips.clear();
    typed.clear();
}

void KeyTips::Choose(QAbstractButton* button) {
    const bool isTab = !onPage && button->isCheckable() && !qobject_cast<RibbonButton*>(button);
    Hide();
    if (auto* command = qobject_cast<RibbonButton*>(button))
        command->Press();
    else
        button->click();
    if (!isTab) return;
    onPage = true;
    Show(ribbon.PageButtons());
}

bool KeyTips::KeyPressed(const QKeyEvent& key) {
    if (key.key() == Qt::Key_Escape) {
        const bool back = onPage;
        Hide();
        onPage = false;
        if (back) Show(ribbon.BandButtons());
        return true;
    }
    if (key.text().isEmpty() || !key.text()[0].isLetterOrNumber()) {
        Hide();
        return key.key() == Qt::Key_Alt;
    }
    const bool isFirstFigure = typed.isEmpty() && !onPage && key.text()[0].isDigit();
    typed += key.text().toUpper();
    for (const Tip& tip : tips)
        if (tip.letters == typed) {
            if (tip.button) Choose(tip.button);
            return true;
        }
    bool any = false;
    for (const Tip& tip : tips) {
        tip.badge->setVisible(tip.letters.startsWith(typed));
        any = any || tip.letters.startsWith(typed);
    }
    if (!any) Hide();
    return any || !isFirstFigure; // after an Alt that nobody pressed it belongs to a cell
}

bool KeyTips::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::WindowDeactivate) {
        altAlone = false;
        if (Active()) Hide();
        return false;
    }
    if ((event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) ||
        !ribbon.window()->isActiveWindow())
        return false;
    const auto* key = static_cast<QKeyEvent*>(event);
    if (event->type() == QEvent::KeyPress) {
        altAlone = key->key() == Qt::Key_Alt && !Active();
        if (key->modifiers() == Qt::AltModifier && !Active()) ShowFor(*key);
        return Active() && KeyPressed(*key);
    }
    if (key->key() != Qt::Key_Alt || !altAlone) return false;
    altAlone = onPage = false;
    Show(ribbon.BandButtons());
    return true;
}
