#include "SuiteStyle.h"
#include "RibbonScheme.h"
#include <QApplication>
#include <QDialogButtonBox>
#include <QFont>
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

// The style's own colours, each said outright: what an application leaves open its desktop fills
// in, and that may be dark.
QPalette OwnPalette() {
    const QPalette own = QApplication::style()->standardPalette();
    QPalette palette;
    for (const QPalette::ColorGroup group :
         {QPalette::Active, QPalette::Inactive, QPalette::Disabled})
        for (int role = 0; role < QPalette::NColorRoles; ++role)
            palette.setBrush(group, static_cast<QPalette::ColorRole>(role),
                             own.brush(group, static_cast<QPalette::ColorRole>(role)));
    return palette;
}

} // namespace

void ApplySuiteStyle(QApplication& application) {
    QApplication::setStyle(new SuiteLook);
    QFont font;
    font.setFamilies({"Segoe UI", "Noto Sans", "Liberation Sans"});
    font.setPointSizeF(9.5);
    QApplication::setFont(font);

    const RibbonScheme scheme = RibbonScheme::Green();
    QPalette palette = OwnPalette();
    palette.setColor(QPalette::Window, scheme.page);
    for (const QPalette::ColorGroup group : {QPalette::Active, QPalette::Inactive})
        for (const QPalette::ColorRole role :
             {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
            palette.setColor(group, role, scheme.text);
    palette.setColor(QPalette::Highlight, scheme.icons.accent);
    palette.setColor(QPalette::HighlightedText, Qt::white);
    QApplication::setPalette(palette);
    application.setStyleSheet(
        QString("QDialogButtonBox{dialogbuttonbox-buttons-have-icons:0}"
                "QToolTip{background:#e6f7f7;color:%1;border:1px solid %2;padding:4px 6px}"
                "QMenu{background:white;border:1px solid %2;padding:3px}"
                "QMenu::item{padding:5px 26px 5px 8px;color:%1}"
                "QMenu::item:selected{background:%3}"
                "QMenu::item:disabled{color:%4}"
                "QMenu::icon{padding-left:6px}"
                "QMenu::icon:checked{background:%5;border:1px solid %6;border-radius:2px}"
                "QMenu::separator{height:1px;background:%2;margin:4px 8px}")
            .arg(scheme.text.name(), scheme.line.darker(112).name(), scheme.hover.name(),
                 scheme.muted.lighter(140).name(), scheme.down.name(), scheme.downLine.name()));
}
