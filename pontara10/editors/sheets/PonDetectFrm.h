#pragma once
#include "PonPropForm.h"

// The vehicle detectors of a signal's lanes. The sheet has rows for as many detectors as its
// fullest column.
class TDetectorWnd : public TPropForm {
public:
    explicit TDetectorWnd(IMainWindow& main)
        : TPropForm(main, "TDetectorWnd", "DETECTOR SETTINGS") {}
    eChildWindow PropFormType() const override { return cwDetector; }
    void UpdateData() override;

protected:
    SheetRows Rows() const override;
    void ctlDblClick() override; // the template editor
};
