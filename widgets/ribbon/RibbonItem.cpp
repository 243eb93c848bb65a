#include "RibbonItem.h"
#include "PictureStore.h"
#include <QRegularExpression>

RibbonItem::RibbonItem(const QString& name, const QString& caption, const QString& picture,
                       QObject* parent)
    : QAction(caption, parent), ownPicture(picture) {
    setObjectName(name);
    SetPicture(picture);
    setMenuRole(QAction::NoRole);
}

QString RibbonItem::Caption() const {
    static const QRegularExpression mark("&(.)");
    return text().section('\t', 0, 0).replace(mark, "\\1");
}

void RibbonItem::SetPicture(const QString& name) {
    picture = name;
    setIcon(Picture(name));
}

void RibbonItem::SetHint(const QString& text) {
    hint = text;
    setToolTip(ToolTip());
}

void RibbonItem::SetKeyName(const QString& name) {
    keyName = name;
    setText(text().section('\t', 0, 0) + '\t' + name);
    setToolTip(ToolTip());
}

QString RibbonItem::ToolTip() const {
    QString title = Caption();
    const QString key =
        shortcut().isEmpty() ? keyName : shortcut().toString(QKeySequence::NativeText);
    if (!key.isEmpty() && !title.endsWith('(' + key + ')')) title += " (" + key + ')';
    if (hint.isEmpty()) return "<b>" + title.toHtmlEscaped() + "</b>";
    return "<b>" + title.toHtmlEscaped() + "</b><br>" + hint.toHtmlEscaped().replace('\n', "<br>");
}

void RibbonItem::SetMenu(QMenu* menu, DropDown how) {
    drop = how;
    setMenu(menu);
}

void RibbonItem::ShowItem(RibbonItem* item) {
    lastItem = item;
    SetPicture(item ? item->PictureName() : ownPicture);
    SetDown(item && item->Down());
}
