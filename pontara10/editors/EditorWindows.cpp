#include "EditorWindows.h"
#include "PonPropLaneFrm.h"
#include "PonVolumeFrm.h"

void RegisterEditorWindows() {
    RegisterChildWindow<TPropLaneWnd>(cwLane);
    RegisterChildWindow<TVolumeWnd>(cwVolume);
}
