#pragma once
#include "Counts.h"
#include "SuiteDialog.h"

class TimeEdit;

namespace ostrel {

// Asks for the time of day whose volumes are exported, in whole quarter hours.
class VolumeTimeDlg : public SuiteDialog {
public:
    explicit VolumeTimeDlg(QWidget* owner);
    Time GetBeginTime() const { return chosenBegin; }
    Time GetEndTime() const { return chosenEnd; } // up to kDay
    void accept() override;

private:
    TimeEdit* Picker(Time& chosen);
    Time chosenBegin = 0, chosenEnd = 0;
};

} // namespace ostrel
