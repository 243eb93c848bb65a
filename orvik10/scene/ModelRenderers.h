#pragma once
#include "Renderer.h"

namespace orvik {

// A model that can be picked and selected.
class PickableRenderer : public Renderer {
public:
    PickableRenderer(Scene& drawnIn, std::atomic<unsigned>& madeSoFar);
    void Draw(DrawPass pass) override;
    SimObjectBase* HitTest(int x, int y) override;

protected:
    virtual Model* Place() = 0; // multiplies the matrix; null when there is nothing to draw
};

// One for each vehicle id: its model and selection last from slice to slice.
class VehicleRenderer : public PickableRenderer {
public:
    explicit VehicleRenderer(Scene& drawnIn);
    void LoadModel() override;
    const VehicleModel* GetModel() const { return model; }

private:
    Model* Place() override;

    VehicleModel* model = nullptr;
    int vehicleClass = 0; // for which it was chosen; a borrowed model is of another one
};

class SceneryRenderer : public PickableRenderer {
public:
    explicit SceneryRenderer(Scene& drawnIn);
    void Bind(SimObjectBase* object) override;
    Model* GetModel() const { return model.get(); }

private:
    Model* Place() override;

    std::shared_ptr<Model> model;
};
Model* LoadedModelOf(Scenery& object); // null when the catalogue lacks it or can't read it

class PedRenderer : public RendererOf<Pedestrian> {
public:
    using RendererOf::RendererOf;
    void Bind(SimObjectBase* object) override;

private:
    void DrawObject(Pedestrian& pedestrian) override;

    PedModel* model = nullptr;
};

} // namespace orvik
