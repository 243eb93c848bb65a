#pragma once
#include "PonPropForm.h"

// Traffic volumes of an intersection's movements and what adjusts them.
class TVolumeWnd : public TPropForm {
public:
    explicit TVolumeWnd(IMainWindow& main);
    eChildWindow PropFormType() const override { return cwVolume; }

protected:
    SheetRows Rows() const override;
};
