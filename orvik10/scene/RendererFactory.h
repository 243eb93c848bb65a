#pragma once
#include "StreetRenderers.h"
#include <unordered_map>

namespace orvik {

// Chooses each object's renderer and owns them all. What has no state of its own is shared;
// vehicles and pedestrians keep theirs by id, circles by name.
class RendererFactory : public IRendererSource {
public:
    explicit RendererFactory(Scene& drawnIn) : scene(drawnIn) {}

    IRenderer* CreateRenderer(SimObjectBase& object) override;
    void Clear(); // when no object is left that has a renderer from here

private:
    template <typename Key> using Renderers = std::unordered_map<Key, std::unique_ptr<Renderer>>;
    template <typename Kind, typename Key> Renderer& Kept(Renderers<Key>& kept, const Key& key);
    Renderer& Choose(SimObjectBase& object);

    Scene& scene;
    Renderers<int> vehicles, pedestrians;
    Renderers<std::string> circles;
    std::vector<std::unique_ptr<Renderer>> single;
    Renderer plain{scene};
    LineRenderer lines{scene};
    PolyLineRenderer polyLines{scene};
    PolyRenderer polygons{scene};
    SignalRenderer arrows{scene};
    QuadRenderer quads{scene};
    BingCopyrightRenderer notices{scene};
};

} // namespace orvik
