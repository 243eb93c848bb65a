#pragma once
#include "SignalGridSheet.h"

// The control of an intersection by movement, and how well it works: phases and splits of a signal,
// signs of a stop or a roundabout.
class TTimingWnd : public SignalGridSheet {
public:
    explicit TTimingWnd(IMainWindow& main);
    eChildWindow PropFormType() const override { return cwTiming; }

protected:
    void Calculate() override;
    SheetRows Rows() const override;
    void Filled() override;

private:
    eUnsigType mStopType = uCircle; // as the analysis found it; uCircle where there is none
};
