#include "SceneItemKinds.h"
#include <algorithm>
#include <iterator>

namespace {

template <typename Item> SIM_SceneListItem* Make(SIM_Scene& img) {
    return img.Make<Item>();
}
template <typename Text> SIM_SceneListItem* MakeText(SIM_Scene& img) {
    return img.Make<Text>(img);
}

constexpr SceneItemKind kinds[] = {
    {"LINE", 'l', Make<DLine>},         {"VERTEX", 'v', Make<DVertex>},
    {"POLYLINE", 'p', Make<DPolyline>}, {"LWPOLYLINE", 0, Make<DLWPolyline>},
    {"POLYGON", 'P', Make<DPolygon>},   {"ARC", 'a', Make<DArc>},
    {"CIRCLE", 'c', Make<DCircle>},     {"BEZIER", 'B', Make<DBezier>},
    {"SOLID", 's', Make<DSolid>},       {"TEXT", 't', MakeText<DText>},
    {"ATTRIB", '@', MakeText<DAttrib>}, {"ATTDEF", 'A', MakeText<DAttdef>},
    {"INSERT", 'i', Make<DInsert>},     {"BLOCK", 'b', Make<DBlock>},
    {"LAYER", 'L', Make<DLayer>},       {"STYLE", 'y', Make<DTextStyle>},
};

template <typename Key> const SceneItemKind* Find(Key key, Key SceneItemKind::*member) {
    const auto found = std::ranges::find(kinds, key, member);
    return found == std::end(kinds) ? nullptr : found;
}

} // namespace

const SceneItemKind* FindKind(std::string_view name) {
    return Find(name, &SceneItemKind::name);
}

const SceneItemKind* FindKind(char code) {
    return code ? Find(code, &SceneItemKind::code) : nullptr;
}
