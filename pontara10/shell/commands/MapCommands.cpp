#include "MapCommands.h"
#include "PonBackgroundFrm.h"
#include "PonIntersectionSelectFrm.h"
#include "PonMainFrm.h"

void TransformMap(TfrmPontaraMain& main) {
    if (IMapWindow* map = main.Map()) map->TranslateClick(!main.Item("dxbTransformMap")->Down());
}

void DeleteSelected(TfrmPontaraMain& main) {
    IMapWindow* map = main.Map();
    if (!map) return;
    TIntegerValuesList several;
    main.DoCopyIntList(several);
    if (main.DoGetCurrentI() > 0 && main.DoGetCurrentD() > 0)
        map->mDeleteLinkButtonClick();
    else if (main.DoGetCurrentI() > 0 || several.Len() > 1)
        map->mDeleteNodeButtonClick();
}

void SelectIntersection(TfrmPontaraMain& main) {
    std::string arterial, zone;
    main.DoGetCurrentArt(arterial, zone);
    const int node = main.DoGetCurrentD() > 0 ? 0 : main.DoGetCurrentI();
    TIntSel(&main, *main.FLoadedNetwork).Show(main, node, zone, arterial);
}

void SelectBackground(TfrmPontaraMain& main) {
    TBackgroundWnd(&main, *main.FLoadedNetwork).Show();
}
