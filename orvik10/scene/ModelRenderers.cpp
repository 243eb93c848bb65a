#include "ModelRenderers.h"

namespace orvik {

namespace {

std::atomic<unsigned> vehicleRenderers = 0, sceneryRenderers = 0;

double RadiusOf(const Model& model) {
    return ((model.size.x + model.size.z) / 2 + model.size.y) * GetDisplayUnitFactor();
}

} // namespace

PickableRenderer::PickableRenderer(Scene& drawnIn, std::atomic<unsigned>& madeSoFar)
    : Renderer(drawnIn) {
    pickId = int(madeSoFar++ % 65535) + 1;
}

void PickableRenderer::Draw(DrawPass pass) {
    if (!bound) return;
    const PushedMatrix matrix;
    const bool boxed = pass == DrawPass::Picture && bound->IsSelected() && scene.selectionShown;
    ModelLook look = boxed ? ModelLook::Selected : ModelLook::Normal;
    if (pass == DrawPass::Picking) look = ModelLook::Plain;
    if (Model* model = Place()) model->Draw(look);
}

SimObjectBase* PickableRenderer::HitTest(int x, int y) {
    if (!bound) return nullptr;
    const PushedMatrix matrix;
    Model* model = Place();
    return model && model->HitTest(x, y) ? bound : nullptr;
}

VehicleRenderer::VehicleRenderer(Scene& drawnIn) : PickableRenderer(drawnIn, vehicleRenderers) {}

void VehicleRenderer::LoadModel() {
    if (!bound) return;
    const int wanted = static_cast<const Vehicle&>(*bound).VehicleClass();
    if (std::exchange(vehicleClass, wanted) != wanted || !model)
        model = scene.models.GetVehicleModel(wanted);
}

Model* VehicleRenderer::Place() {
    LoadModel();
    if (!model || (selected && !scene.followedVehicleDrawn)) return nullptr;
    const auto& vehicle = static_cast<const Vehicle&>(*bound);
    Translate(vehicle.GetPosition());
    glRotated(vehicle.GetHeadingAt(), 0, 1, 0);
    if (const double pitch = vehicle.GetPitchAt(); pitch != 0) glRotated(-pitch, 1, 0, 0);
    model->SetVehicleSize(vehicle.info.length, vehicle.info.width);
    return model;
}

SceneryRenderer::SceneryRenderer(Scene& drawnIn) : PickableRenderer(drawnIn, sceneryRenderers) {}

void SceneryRenderer::Bind(SimObjectBase* object) {
    bound = object;
    auto* scenery = static_cast<Scenery*>(object);
    if (!scenery) return;
    if (!model) model = scene.models.FindModel(scenery->mModelName, scenery->mIsModelFile);
    const GLVector& scale = scenery->mScale;
    if (model && model->EnsureLoaded())
        scenery->radius = RadiusOf(*model) * std::max({scale.x, scale.y, scale.z});
}

Model* SceneryRenderer::Place() {
    const auto& scenery = static_cast<const Scenery&>(*bound);
    Translate(scenery.mPosition);
    glRotated(scenery.mRotation.y, 0, 1, 0);
    if (scenery.mRotation.x != 0) glRotated(scenery.mRotation.x, 1, 0, 0);
    if (scenery.mRotation.z != 0) glRotated(scenery.mRotation.z, 0, 0, 1);
    Scale(scenery.mScale);
    return model.get();
}

Model* LoadedModelOf(Scenery& object) {
    auto* renderer = dynamic_cast<SceneryRenderer*>(object.renderer);
    if (!renderer) return nullptr;
    renderer->Bind(&object);
    return renderer->GetModel() && renderer->GetModel()->IsLoaded() ? renderer->GetModel()
                                                                    : nullptr;
}

void PedRenderer::Bind(SimObjectBase* object) {
    bound = object;
    if (!model) model = scene.models.GetNextPedModel();
    if (model && object) object->radius = RadiusOf(*model);
}

void PedRenderer::DrawObject(Pedestrian& pedestrian) {
    if (!model) return;
    const PushedMatrix matrix;
    Translate(pedestrian.GetPosition());
    glRotated(pedestrian.GetHeading(), 0, 1, 0);
    model->DrawDefault();
}

} // namespace orvik
