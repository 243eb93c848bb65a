#include "RibbonScheme.h"

static RibbonScheme Scheme(QColor accent, QColor accentHover, QColor down, QColor downLine,
                           QColor iconAccent, QColor iconSoft) {
    RibbonScheme s;
    s.accent = accent;
    s.onAccent = Qt::white;
    s.accentHover = accentHover;
    s.page = QColor(0xf7, 0xf8, 0xf9);
    s.line = QColor(0xd9, 0xdd, 0xe1);
    s.text = QColor(0x25, 0x2d, 0x35);
    s.muted = QColor(0x6b, 0x76, 0x80);
    s.hover = QColor(0xe6, 0xec, 0xea);
    s.pressed = QColor(0xd3, 0xdd, 0xda);
    s.down = down;
    s.downLine = downLine;
    s.icons = {QColor(0x3f, 0x4d, 0x5a), iconAccent, iconSoft};
    s.iconsOnAccent = {Qt::white, Qt::white, accentHover};
    return s;
}

RibbonScheme RibbonScheme::OnBand() const {
    RibbonScheme scheme = *this;
    scheme.icons = iconsOnAccent;
    scheme.hover = scheme.pressed = scheme.down = scheme.downLine = accentHover;
    scheme.text = scheme.muted = onAccent;
    return scheme;
}

RibbonScheme RibbonScheme::Green() {
    return Scheme({0x16, 0x6f, 0x49}, {0x2a, 0x86, 0x5e}, {0xcd, 0xe8, 0xda}, {0x7f, 0xbf, 0xa0},
                  {0x17, 0x8f, 0x58}, {0xda, 0xe6, 0xe2});
}

RibbonScheme RibbonScheme::Blue() {
    return Scheme({0x1f, 0x5a, 0x94}, {0x35, 0x71, 0xac}, {0xcf, 0xe1, 0xf3}, {0x86, 0xb0, 0xd9},
                  {0x22, 0x74, 0xc2}, {0xdb, 0xe5, 0xef});
}
