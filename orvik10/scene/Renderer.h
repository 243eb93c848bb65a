#pragma once
#include "Scene.h"

namespace orvik {

// Draws nothing; the base of all that do.
class Renderer : public IRenderer {
public:
    explicit Renderer(Scene& drawnIn) : scene(drawnIn) {}
    void Draw(DrawPass) override {}
    SimObjectBase* HitTest(int, int) override { return nullptr; }

protected:
    Scene& scene;
};

// For one kind of object, which can't be picked.
template <typename Object> class RendererOf : public Renderer {
public:
    using Renderer::Renderer;
    void Draw(DrawPass pass) final {
        if (bound && pass != DrawPass::Picking) DrawObject(static_cast<Object&>(*bound));
    }

protected:
    virtual void DrawObject(Object& object) = 0;
};

} // namespace orvik
