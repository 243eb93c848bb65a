#include "EditorWindows.h"
#include "PonDetectFrm.h"
#include "PonNodeEditFrm.h"
#include "PonOverlapFrm.h"
#include "PonPhaseWindFrm.h"
#include "PonPropLaneFrm.h"
#include "PonSimulateFrm.h"
#include "PonTimingFrm.h"
#include "PonVirtualControllerFrm.h"
#include "PonVolumeFrm.h"

void RegisterEditorWindows() {
    RegisterChildWindow<TPropLaneWnd>(cwLane);
    RegisterChildWindow<TVolumeWnd>(cwVolume);
    RegisterChildWindow<TTimingWnd>(cwTiming);
    RegisterChildWindow<TPhaseWnd>(cwPhase);
    RegisterChildWindow<TNodeEditWnd>(cwNodeEdit);
    RegisterChildWindow<TSimulateWnd>(cwSimulate);
    RegisterChildWindow<TDetectorWnd>(cwDetector);
    RegisterChildWindow<TmVirtControllerForm>(cwVirtualController);
    RegisterChildWindow<TOverlapWnd>(cwOverlaps);
}
