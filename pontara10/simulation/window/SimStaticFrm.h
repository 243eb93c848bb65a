#pragma once
#include "StaticLegend.h"
#include "SuiteDialog.h"

class QComboBox;
class QListWidget;

namespace quillon {

class SimSchedule;

// "Select Static Information To Display": the measure that colours the lanes, and the interval that
// it is taken from.
class TStaticWnd : public SuiteDialog {
public:
    TStaticWnd(QWidget* owner, const SimSchedule& schedule);
    bool Show(StaticGraphic& graphic); // false: cancelled, and left as it was

    QListWidget* const MOEList;
    QComboBox* const IntervalCombo;
};

} // namespace quillon
