#include "EditorWindows.h"
#include "PonNodeEditFrm.h"
#include "PonPhaseWindFrm.h"
#include "PonPropLaneFrm.h"
#include "PonTimingFrm.h"
#include "PonVolumeFrm.h"

void RegisterEditorWindows() {
    RegisterChildWindow<TPropLaneWnd>(cwLane);
    RegisterChildWindow<TVolumeWnd>(cwVolume);
    RegisterChildWindow<TTimingWnd>(cwTiming);
    RegisterChildWindow<TPhaseWnd>(cwPhase);
    RegisterChildWindow<TNodeEditWnd>(cwNodeEdit);
}
