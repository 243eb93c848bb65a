#include "NetworkModes.h"
#include "LabelTools.h"
#include "LinkTools.h"
#include "NodeTools.h"

MapModes NetworkModes(TMapWnd& map, const std::shared_ptr<MoveNode>& moveNode) {
    using enum MapPointer;
    const auto pick = std::make_shared<PickNodeToMove>(map);
    const auto start = std::make_shared<StartLink>(map);
    const auto bend = [&](BendLink::Handle handle) {
        return std::make_shared<BendLink>(map, handle);
    };
    const char *const toMove = "Select Intersection To Move.",
                      *const toStart = "Select Location to start links.",
                      *const toBend = "Move point to change link curvature";
    return {
        {lsMove1, Move, toMove, pick},
        {lsMove1b, Move, toMove, pick},
        {lsMove2, Move, "Select New Location for intersection.", moveNode},
        {lsAddInt, Add, "Select Location for new intersection.", std::make_shared<AddNode>(map)},
        {lsAddLink, Add, toStart, start},
        {lsAddLinkb, Add, toStart, start},
        {lsAddLink2, Add, "", std::make_shared<AddLink>(map)}, // says the length
        {lsTrans1, Move, "Select base point for translation.", std::make_shared<TransformMap>(map)},
        {lsSetCurve1, AllWays, toBend, bend(BendLink::Handle::Near), Lasts::WhileSelected},
        {lsSetCurve2, AllWays, toBend, bend(BendLink::Handle::Far), Lasts::WhileSelected},
        {lsMoveStreetName, UpArrow, "Select New Location for Street Name.",
         std::make_shared<SlideStreetName>(map), Lasts::WhileSelected},
        {lsMoveVolDiagram, UpArrow, "Select New Location for Volume Diagram.",
         std::make_shared<SlideVolumeDiagram>(map), Lasts::WhileSelected},
    };
}
