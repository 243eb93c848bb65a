#pragma once
#include "BoundPage.h"
#include <span>

namespace ostrel {

// What tells one warrant's tab from another's.
struct WarrantPage {
    Warrant warrant;
    const char *report, *page, *description;
    std::vector<ApproachRow> approachRows;
    // status texts and charts
    void (*showResults)(HTMLViewer& page, WarrantRuleSet& rules, const Intersection& intersection);
    bool (*isForm)(const WarrantRuleSet& rules) = nullptr; // of a warrant that has two forms

    bool IsIn(const WarrantRuleSet& rules) const {
        return rules.Has(warrant) && (!isForm || isForm(rules));
    }
};

std::span<const WarrantPage> WarrantPages(); // in the order of their tabs

void ShowNoResults(HTMLViewer& page); // greys the status texts: there is no verdict

inline const QColor kMetColour(0, 100, 0), kNotMetColour(255, 0, 0),
    kNoVerdictColour(110, 110, 110);

} // namespace ostrel
