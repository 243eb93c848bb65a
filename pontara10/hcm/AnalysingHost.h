#pragma once
#include "AnalysedFigures.h"
#include "PonNetworkSUnit.h"

// The host of a network that has the analyses of the Highway Capacity Manual, and as yet no
// windows.
class AnalysingHost : public IEditorHost {
public:
    bool PerformUnsigCalc(TCUnsig& intersection) override;
    AnalysedFigures* Figures() override { return &figures; }

private:
    AnalysedFigures figures;
};
