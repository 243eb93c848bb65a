#include "SuiteStyle.h"
#include "RibbonScheme.h"
#include <QApplication>
#include <QDialogButtonBox>
#include <QFont>
#include <QIcon>
#include <QPalette>
#include <QProxyStyle>
#include <QStyleOptionSlider>

namespace {

class SuiteLook : public QProxyStyle {
public:
    SuiteLook() : QProxyStyle("Fusion") {}
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override {
        constexpr int kTooltipPause = 800; // milliseconds
        // OK before Cancel on every desktop
        if (hint == SH_DialogButtonLayout) return QDialogButtonBox::WinLayout;
        // KDE opens what is clicked, before several files can be chosen.
        if (hint == SH_ItemView_ActivateItemOnSingleClick) return false;
        return hint == SH_ToolTip_WakeUpDelay
                   ? kTooltipPause
                   : QProxyStyle::styleHint(hint, option, widget, result);
    }
    int pixelMetric(PixelMetric metric, const QStyleOption* option,
                    const QWidget* widget) const override {
        constexpr int kWindowMargin = 14, kInnerMargin = 10, kSpacing = 8;
        switch (metric) {
        case PM_LayoutLeftMargin:
        case PM_LayoutTopMargin:
        case PM_LayoutRightMargin:
        case PM_LayoutBottomMargin:
            return widget && widget->isWindow() ? kWindowMargin : kInnerMargin;
        case PM_LayoutHorizontalSpacing:
        case PM_LayoutVerticalSpacing: return kSpacing;
        default: return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                            QPainter* painter, const QWidget* widget) const override {
        const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (control != CC_ScrollBar || !bar)
            return QProxyStyle::drawComplexControl(control, option, painter, widget);
        // Fusion makes the handle lighter than its groove, which reads the wrong way round.
        const RibbonScheme scheme = RibbonScheme::Green();
        QStyleOptionSlider part = *bar;
        part.subControls.setFlag(SC_ScrollBarSlider, false);
        part.palette.setColor(QPalette::Button, scheme.page);
        QProxyStyle::drawComplexControl(control, &part, painter, widget);
        if (!bar->subControls.testFlag(SC_ScrollBarSlider)) return;
        part.subControls = SC_ScrollBarSlider;
        part.palette.setColor(QPalette::Button, scheme.line.darker(130));
        QProxyStyle::drawComplexControl(control, &part, painter, widget);
    }
};

struct Tone {
    QPalette::ColorRole role;
    QColor colour, disabled = colour;
};

// Each role is said outright: what an application leaves open its desktop fills in, and so does the
// style's own palette. That may be dark.
QPalette LightPalette(const RibbonScheme& scheme) {
    const QColor face(0xef, 0xef, 0xef), faint(0xbe, 0xbe, 0xbe);
    QPalette palette;
    for (const Tone& tone : {
             Tone{QPalette::Window, scheme.page},
             {QPalette::WindowText, scheme.text, faint},
             {QPalette::Base, Qt::white, face},
             {QPalette::AlternateBase, {0xf7, 0xf7, 0xf7}},
             {QPalette::Text, scheme.text, faint},
             {QPalette::PlaceholderText, {0, 0, 0, 0x80}},
             {QPalette::BrightText, Qt::white},
             {QPalette::Button, face},
             {QPalette::ButtonText, scheme.text, faint},
             {QPalette::Light, Qt::white},
             {QPalette::Midlight, {0xca, 0xca, 0xca}},
             {QPalette::Mid, {0xb8, 0xb8, 0xb8}},
             {QPalette::Dark, {0x9f, 0x9f, 0x9f}, faint},
             {QPalette::Shadow, {0x76, 0x76, 0x76}, {0xb1, 0xb1, 0xb1}},
             {QPalette::Highlight, scheme.icons.accent},
             {QPalette::HighlightedText, Qt::white},
             {QPalette::Link, Qt::blue},
             {QPalette::LinkVisited, Qt::magenta},
             {QPalette::ToolTipBase, {0xff, 0xff, 0xdc}},
             {QPalette::ToolTipText, Qt::black},
         }) {
        palette.setColor(tone.role, tone.colour);
        palette.setColor(QPalette::Disabled, tone.role, tone.disabled);
    }
    return palette;
}

} // namespace

void ApplySuiteStyle(QApplication& application) {
    QApplication::setStyle(new SuiteLook);
    const RibbonScheme scheme = RibbonScheme::Green();
    QApplication::setPalette(LightPalette(scheme));
    QIcon::setThemeName("hicolor"); // that of a dark desktop is white
    application.setStyleSheet(
        QString(
            "QDialogButtonBox{dialogbuttonbox-buttons-have-icons:0}"
            "QToolTip,#EntryNotice{background:#e6f7f7;color:%1;border:1px solid %2;padding:4px 6px}"
            "QMenu{background:white;border:1px solid %2;padding:3px}"
            "QMenu::item{padding:5px 26px 5px 8px;color:%1}"
            "QMenu::item:selected{background:%3}"
            "QMenu::item:disabled{color:%4}"
            "QMenu::icon{padding-left:6px}"
            "QMenu::icon:checked{background:%5;border:1px solid %6;border-radius:2px}"
            "QMenu::separator{height:1px;background:%2;margin:4px 8px}")
            .arg(scheme.text.name(), scheme.line.darker(112).name(), scheme.hover.name(),
                 scheme.muted.lighter(140).name(), scheme.down.name(), scheme.downLine.name()));

    // Last, since each change of the style brings the desktop's fonts back.
    QFont font;
    font.setFamilies({"Segoe UI", "Noto Sans", "Liberation Sans"});
    font.setPointSizeF(9.5);
    QApplication::setFont(font);
}
