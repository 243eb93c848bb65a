#pragma once
#include <QAction>
#include <QMenu>
#include <QPointer>

// A command of a program, wherever it is shown: on the ribbon, the quick access bar, in a menu. Its
// object name is how the rest of the program addresses it.
class RibbonItem : public QAction {
    Q_OBJECT
public:
    RibbonItem(const QString& name, const QString& caption, const QString& picture = {},
               QObject* parent = nullptr);

    QString Caption() const; // without the marks of its text: no mnemonic, no key

    bool Down() const { return isChecked(); }
    void SetDown(bool down) { setChecked(down); }

    const QString& PictureName() const { return picture; }
    void SetPicture(const QString& name);

    // What the item does, below its name in the tooltip.
    void SetHint(const QString& text);
    // a key that the program routes itself; menu and tooltip name it
    void SetKeyName(const QString& name);
    QString ToolTip() const;

    // With a menu: the whole button opens it, or only its arrow while the button itself is a
    // command.
    enum DropDown : uint8_t { NoDropDown, WholeButton, Split };
    DropDown Drop() const { return menu() ? drop : NoDropDown; }
    void SetMenu(QMenu* menu, DropDown how);

    // A split button shows the item that was last chosen in its menu; without one it shows its own
    // picture.
    RibbonItem* LastItem() const { return lastItem; }
    // takes on the item's picture and down state; null clears the button
    void ShowItem(RibbonItem* item);

private:
    QString picture, hint, keyName;
    QString ownPicture;
    DropDown drop = NoDropDown;
    QPointer<RibbonItem> lastItem;
};
