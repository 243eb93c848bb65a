#include "ColourSchemes.h"
#include "Controls.h"

namespace orvik {

RibbonScheme RibbonSchemeOf(const ColourScheme& scheme) {
    RibbonScheme colours = RibbonScheme::Blue();
    colours.accent = QColor(scheme.band);
    colours.iconsOnAccent.soft = colours.accentHover = colours.accent.lighter(125);
    colours.page = QColor(kPanelColour);
    return colours;
}

} // namespace orvik
