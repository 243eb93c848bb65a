#include "PartedScene.h"
#include "PonCanvasUnit.h"
#include <algorithm>
#include <utility>

void PartedScene::KeepAs(const PartKey& key) {
    Part drawn{key,
               MeasuredList(std::exchange(mSceneBackgroundList, {})),
               MeasuredList(std::exchange(mSceneItemsList, {})),
               {},
               false};
    drawn.hasExtent = FindListExtent(drawn.items.list, drawn.extent);
    const auto place = std::ranges::lower_bound(parts, key, {}, &Part::key);
    if (place != parts.end() && place->key == key) {
        *place = std::move(drawn);
        ++replaced;
    } else if (drawn.items.list.mFirstListItem || drawn.background.list.mFirstListItem) {
        parts.insert(place, std::move(drawn));
    }
}

bool PartedScene::FindSceneExtent(RectInfo& ri) const {
    ri = EmptyBox();
    bool found = false;
    for (const Part& part : parts) {
        if (!part.hasExtent) continue;
        Widen(ri, part.extent.p1);
        Widen(ri, part.extent.p2);
        found = true;
    }
    if (!found) ri = {};
    return found;
}

void PartedScene::MeasuredList::Paint(SIM_Canvas& canvas) const {
    if (list.mFirstListItem && canvas.IsVisible(std::array{box.p1, box.p2}))
        stretches.Paint(list, canvas);
}

void PartedScene::PaintScene(const WorldInfo& wi, PaintDevice& tcan, RasterOp rop,
                             Colour bkErase) const {
    SIM_Canvas canvas(wi, tcan);
    canvas.SetROP2(rop, bkErase);
    for (const Part& part : parts) part.background.Paint(canvas);
    for (const Part& part : parts) part.items.Paint(canvas);
    canvas.ThrowFailure();
}
