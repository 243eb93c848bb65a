#include "PrintFonts.h"
#include "StoredText.h"
#include <QFontDialog>

QFont StoredFont(const std::string& name, int points, int style) {
    QFont font(ShownText(name));
    font.setPointSize(std::max(points, 1));
    font.setBold(style & fsBold);
    font.setItalic(style & fsItalic);
    font.setUnderline(style & fsUnderline);
    font.setStrikeOut(style & fsStrikeOut);
    return font;
}

int StyleBitsOf(const QFont& font) {
    return font.bold() * fsBold + font.italic() * fsItalic + font.underline() * fsUnderline +
           font.strikeOut() * fsStrikeOut;
}

QString FontCaption(const QFont& font) {
    return font.family() + (font.bold() ? " Bold" : "") + (font.italic() ? " Italic" : "") + " " +
           QString::number(font.pointSize());
}

bool ChooseFont(QWidget* owner, QFont& font) {
    // The dialog lists what is installed: a stored font may be another one's stand-in there.
    const QString installed = QFontInfo(font).family();
    QFont offered = font;
    offered.setFamilies({installed});
    bool accepted = false;
    QFont chosen = QFontDialog::getFont(&accepted, offered, owner, "Font");
    if (!accepted) return false;
    if (chosen.family() == installed) chosen.setFamilies({font.family()});
    font = chosen;
    return true;
}
