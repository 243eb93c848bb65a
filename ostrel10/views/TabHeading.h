#pragma once
#include "Intersection.h"
#include "SmallControls.h"

namespace ostrel {

// The lines at the top of every tab, which stand still when the user goes from one tab to the next:
//
//     12 - Oak Road & Elm Avenue
//        Warrant 3: Peak Hour                  Federal 2009 Warrant MET
class TabHeading : public QWidget {
public:
    static constexpr QColor kBackground{219, 228, 242}; // of the whole tab

    explicit TabHeading(QWidget* parent);
    // without one all lines are empty
    void Show(const Intersection* intersection, const char* description);

    CTransparentStatic *const titleLine, *const descriptionLine, *const statusLine;
};

} // namespace ostrel
