#include "RendererFactory.h"
#include "ModelRenderers.h"

namespace orvik {

template <typename Kind, typename Key>
Renderer& RendererFactory::Kept(Renderers<Key>& kept, const Key& key) {
    std::unique_ptr<Renderer>& renderer = kept[key];
    if (!renderer) renderer = std::make_unique<Kind>(scene);
    return *renderer;
}

Renderer& RendererFactory::Choose(SimObjectBase& object) {
    switch (object.type) {
    case 'C': return Kept<CircleRenderer>(circles, object.name);
    case 'D':
        return Kept<PedRenderer>(pedestrians, int{static_cast<const Pedestrian&>(object).info.id});
    case 'V':
        return Kept<VehicleRenderer>(vehicles, int{static_cast<const Vehicle&>(object).info.id});
    case 'O': return *single.emplace_back(std::make_unique<SceneryRenderer>(scene));
    case 't': return *single.emplace_back(std::make_unique<TerrainRenderer>(scene));
    case 'Q': return quads;
    case 'b': return notices;
    case 'l': return lines;
    case 'p': return polyLines;
    case 'P': break;
    default: return plain;
    }
    auto& polygon = static_cast<PolyBase&>(object);
    if (polygon.drawKind == PolyBase::DrawKind::SignalDisplay) {
        polygon.NormalizeArrow();
        return arrows;
    }
    if (polygon.info.layer == kRoadLayer) polygon.Reverse();
    return polygons;
}

IRenderer* RendererFactory::CreateRenderer(SimObjectBase& object) {
    Renderer& renderer = Choose(object);
    renderer.Prepare(object);
    return &renderer;
}

void RendererFactory::Clear() {
    vehicles.clear();
    pedestrians.clear();
    circles.clear();
    single.clear();
}

} // namespace orvik
