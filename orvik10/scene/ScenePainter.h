#pragma once
#include "HistoryManager.h"
#include "Scene.h"

namespace orvik {

struct DisplayFlags {
    bool vehicles = true, scenery = true, signs = true, terrain = true, roads = true,
         shadows = false;
};

// The passes of one picture, in their order. What lies flat is painted layer over layer without a
// depth test, so that nothing flickers; the streets are kept in display lists.
class ScenePainter {
public:
    ScenePainter(Scene& drawnIn, IRendererSource& renderers)
        : scene(drawnIn), noticeList(&renderers) {}

    // Between the passes the recording reads ahead.
    void Paint(HistoryManager& history, const TimeSlice& slice, const TimeSlice& scenery);
    void DeleteDisplayLists(); // before the recording is closed

    DisplayFlags show;
    bool groundIsMapTiles = false;

private:
    struct Group {
        Background::List list;
        const char* texture = nullptr;
        bool castsShadow = false;
    };
    static const Group kFlatGroups[], kRaisedGroups[];

    void DrawGround(const Background& streets);
    void DrawFlatStreets(const Background& streets);
    void DrawRaisedStreets(const Background& streets);
    void DrawDisplayList(const Background& streets, const Group& group);

    Scene& scene;
    std::array<DisplayList, Background::ListCount> lists;
    DisplayList hairlines;
    TimeSlice noticeList;
};

} // namespace orvik
