#include "ScenePainter.h"
#include "StreetRenderers.h"

namespace orvik {

using enum Background::List;

const ScenePainter::Group ScenePainter::kFlatGroups[] = {
    {FlatRoads, "road.jpg"}, {FlatIslands, "grass.jpg"}, {FlatMarkings}, {GroundCircles}};
const ScenePainter::Group ScenePainter::kRaisedGroups[] = {{RaisedRoads, "road.jpg", true},
                                                           {SlabFaces, "concrete.jpg", true},
                                                           {Other},
                                                           {SignalBoxes, nullptr, true},
                                                           {Poles, nullptr, true},
                                                           {RaisedCircles},
                                                           {GroundAreas, nullptr, true}};

void ScenePainter::Paint(HistoryManager& history, const TimeSlice& slice,
                         const TimeSlice& scenery) {
    const Background& streets = *history.GetBackground();
    scene.BeginFrame();
    history.PrefetchStep();

    glDisable(GL_DEPTH_TEST);
    if (show.terrain) DrawGround(streets);
    if (show.roads) DrawFlatStreets(streets);
    glEnable(GL_DEPTH_TEST);
    history.PrefetchStep();

    if (show.shadows && show.signs)
        scene.DrawStaticShadows([&] {
            for (const Group& group : kRaisedGroups)
                if (group.castsShadow) DrawDisplayList(streets, group);
        });
    if (show.signs) DrawRaisedStreets(streets);
    history.PrefetchStep();

    for (const auto& [list, shown] : {std::pair{&scenery, show.scenery}, {&slice, show.vehicles}}) {
        if (shown && show.shadows) scene.DrawShadows(*list);
        if (shown) scene.DrawObjects(*list);
        history.PrefetchStep();
    }
}

void ScenePainter::DrawGround(const Background& streets) {
    scene.DrawTextured(streets[Ground], nullptr);
    if (!groundIsMapTiles) return;
    if (noticeList.ObjectCount() == 0) {
        SimObjectBase& notice =
            noticeList.Add(std::make_unique<SIM_BingCopyright>(streets.GetTerrainBounds()));
        notice.MakeName();
        notice.AssignKey();
    }
    scene.DrawTextured(noticeList, nullptr);
}

void ScenePainter::DrawFlatStreets(const Background& streets) {
    for (const Group& group : kFlatGroups) DrawDisplayList(streets, group);
    const PushedAttributes former(GL_ENABLE_BIT);
    glDisable(GL_TEXTURE_2D);
    glDisable(GL_LIGHTING);
    glEnable(GL_BLEND);
    hairlines.Call([&] {
        for (const Background::List list : {FlatMarkings, Other}) DrawHairlines(streets[list]);
    });
}

// A bridge's markings are drawn a little nearer than they lie.
void ScenePainter::DrawRaisedStreets(const Background& streets) {
    const PushedAttributes former(GL_ENABLE_BIT);
    glPolygonOffset(-1, -2);
    for (const Group& group : kRaisedGroups) {
        (group.list == Other ? glEnable : glDisable)(GL_POLYGON_OFFSET_FILL);
        DrawDisplayList(streets, group);
    }
}

void ScenePainter::DrawDisplayList(const Background& streets, const Group& group) {
    if (streets[group.list].ObjectCount() == 0) return;
    lists[group.list].Call([&] {
        scene.DrawTextured(streets[group.list],
                           group.texture ? &scene.models.StockTexture(group.texture) : nullptr);
    });
}

void ScenePainter::DeleteDisplayLists() {
    for (DisplayList& list : lists) list.Delete();
    hairlines.Delete();
    noticeList.Clear();
}

} // namespace orvik
