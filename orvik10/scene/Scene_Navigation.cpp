#include "ModelRenderers.h"
#include "Scene.h"

namespace orvik {

namespace {

constexpr double kDegreesPerUnit = 0.2, kFineDegreesPerUnit = 0.02, kSteepest = 89.9;
constexpr double kLeastChange = 0.01; // of a size or altitude that the user enters

// What is far away moves in longer steps.
double Step(double amount, double distance) {
    return amount * (0.002 * distance + 0.05);
}

double ZoomFactor(double amount) {
    return 1 + 0.005 * amount;
}

// Metres or feet of a length in the recording's units
double ShownPerUnit() {
    return gMetricRecording ? 0.01 : 0.1;
}

double ShownPerModelUnit() {
    return ShownPerUnit() * GetDisplayUnitFactor();
}

} // namespace

PlayMode TourModeToPlayMode(int code) {
    switch (code) {
    case 1: return RideMode;
    case 2: return TrackMode;
    default: return SceneMode;
    }
}

int PlayModeToTourMode(PlayMode mode) {
    switch (mode) {
    case RideMode: return 1;
    case TrackMode: return 2;
    default: return 0;
    }
}

void Scene::SetUnits(bool metric) {
    unitsDivisor = metric ? 1 : double(3.048f);
}

void Scene::Initialize(const PointInfo& middle, const GLVector& lookAt, const GLVector& eye) {
    overview = GLVector::FromFilePosition(middle);
    camera.SetView(eye, lookAt);
}

void Scene::Pan(const GLVector& direction, double amount) {
    if (mode == SceneMode) camera.Move(direction * Step(amount, camera.Distance()));
}

void Scene::TurnLeft(double amount) {
    if (mode == SceneMode) camera.SetHeading(camera.Heading() + kDegreesPerUnit * amount);
}

// Within two degrees of the ground and of the plumb line the steps are fine. The slack keeps an eye
// that was set to the very limit from being taken as just short of it.
constexpr double kFineZone = 2, kSlack = 1e-6;

void Scene::TiltUp(double amount) {
    if (mode == RideMode) return;
    const double pitch = camera.Pitch();
    const double lowered = pitch > kFineZone + kSlack
                               ? std::max(pitch - kDegreesPerUnit * amount, kFineZone)
                               : pitch - kFineDegreesPerUnit * amount;
    camera.SetPitch(std::clamp(lowered, 0.0, kSteepest));
}

void Scene::TiltDown(double amount) {
    if (mode == RideMode) return;
    const double pitch = camera.Pitch(), limit = 90 - kFineZone;
    const double raised = pitch < limit - kSlack ? std::min(pitch + kDegreesPerUnit * amount, limit)
                                                 : pitch + kFineDegreesPerUnit * amount;
    camera.SetPitch(std::clamp(raised, -kSteepest, kSteepest));
}

void Scene::ZoomIn(double amount) {
    if (mode != RideMode && ZoomFactor(amount) > 0) camera.ScaleDistance(1 / ZoomFactor(amount));
}

void Scene::ZoomOut(double amount) {
    if (mode != RideMode) camera.ScaleDistance(ZoomFactor(amount));
}

void Scene::ResetView() {
    camera.SetView(overview + GLVector{0, DefaultViewHeight(), 1}, overview);
}

void Scene::SaveView() {
    if (mode == SceneMode) camera.SaveView();
}

void Scene::RestoreView() {
    if (mode != SceneMode) return;
    camera.RestoreView();
    SelectVehicle(nullptr);
}

void Scene::SetViewDistance(double extent, double zoom) {
    const double heading = camera.Heading();
    if (zoom * camera.Distance() > 0) camera.ScaleDistance(5 * extent / (zoom * camera.Distance()));
    camera.SetHeading(heading + 180);
}

Vehicle* Scene::FollowedVehicle() const {
    return followed ? static_cast<Vehicle*>(followed->Bound()) : nullptr;
}

void Scene::SetSceneMode() {
    mode = SceneMode;
    if (camera.Pitch() < 0) camera.SetPitch(-camera.Pitch());
}

void Scene::SetRideMode() {
    if (!followed) return;
    if (mode == TrackMode) {
        trackDistance = (camera.eye - camera.lookAt).Level().Length();
        trackHeight = camera.eye.y - camera.lookAt.y;
    }
    mode = RideMode;
    PlaceRideCamera();
}

void Scene::PlaceRideCamera() {
    constexpr double kRideHeight = 150;
    if (const Vehicle* vehicle = FollowedVehicle())
        camera.PlaceAbove(vehicle->GetPosition(), kRideHeight / unitsDivisor,
                          vehicle->GetHeadingAt(), vehicle->GetPitchAt());
}

void Scene::SetTrackMode() {
    if (!followed) return;
    mode = TrackMode;
    PlaceTrackCamera();
}

void Scene::PlaceTrackCamera() {
    if (const Vehicle* vehicle = FollowedVehicle()) {
        camera.lookAt = vehicle->GetPosition();
        camera.eye = camera.lookAt - GLVector::Towards(vehicle->GetHeadingAt()) * trackDistance +
                     GLVector{0, trackHeight, 0};
    }
}

void Scene::UpdateFollowCamera(const TimeSlice& slice) {
    if (!followed) return;
    const auto own = std::ranges::find(slice, followed, &SimObjectBase::renderer);
    followed->Bind(own == slice.end() ? nullptr : own->get());
    if (mode == RideMode) PlaceRideCamera();
    if (mode == TrackMode) UpdateTrackCamera();
}

// Behind the vehicle, at whatever distance and elevation the user has chosen
void Scene::UpdateTrackCamera() {
    if (const Vehicle* vehicle = FollowedVehicle()) {
        camera.MoveLookAtTo(vehicle->GetPosition());
        camera.SetHeading(vehicle->GetHeadingAt() + 180);
    }
}

void Scene::SetCameraState(const TimeSlice& slice, const GLVector& eye, const GLVector& lookAt,
                           int vehicleId, PlayMode wanted) {
    mode = SceneMode; // or the selection would place the camera in the former mode
    if (vehicleId == -1) SelectVehicle(nullptr);
    SelectVehicleById(slice, vehicleId);
    UpdateFollowCamera(slice);
    camera.eye = eye;
    camera.lookAt = lookAt;
    if (wanted == RideMode) SetRideMode();
    // at the distance and elevation that were filmed
    if (wanted == TrackMode && followed) mode = TrackMode;
    if (mode == SceneMode) SetSceneMode();
}

void Scene::ResetFollowOffsets() {
    trackDistance = trackHeight = 1500;
    if (mode != SceneMode && !followed) SetSceneMode();
    if (mode == TrackMode) SetTrackMode();
    if (mode == RideMode) SetRideMode();
}

void Scene::SelectVehicle(IRenderer* renderer) {
    if (renderer && selectedObject) std::exchange(selectedObject, nullptr)->SetSelected(false);
    if (followed) followed->SetSelected(false);
    followed = renderer;
    if (followed) followed->SetSelected(true);
    ResetFollowOffsets();
}

void Scene::SelectVehicleById(const TimeSlice& slice, int id) {
    for (const auto& object : slice)
        if (object->type == 'V' && object->renderer &&
            static_cast<const Vehicle&>(*object).info.id == id) {
            object->renderer->Bind(object.get());
            return SelectVehicle(object->renderer);
        }
}

void Scene::SelectObject(Scenery* object) {
    if (object && followed) std::exchange(followed, nullptr)->SetSelected(false);
    if (selectedObject) selectedObject->SetSelected(false);
    selectedObject = object;
    if (object) object->SetSelected(true);
    if (object && camera.eye.y == camera.lookAt.y && camera.Distance() > 0)
        camera.lookAt =
            camera.eye + (camera.lookAt - camera.eye) *
                             ((object->mPosition - camera.eye).Length() / camera.Distance());
    ResetFollowOffsets();
}

void Scene::MoveObject(const GLVector& direction, double amount) {
    if (!selectedObject) return;
    GLVector& position = selectedObject->mPosition;
    position += direction * Step(amount, (position - camera.eye).Length());
}

void Scene::DragObject(QPointF pixels) {
    if (!selectedObject) return;
    GLVector& position = selectedObject->mPosition;
    const GLVector seen = position - camera.eye;
    const double pixel = PixelSize(seen.Dot(camera.Sight()));
    const GLVector aside = camera.Right() * (pixels.x() * pixel),
                   aim = seen + aside - camera.Up() * (pixels.y() * pixel);
    // Where the line of sight hardly meets its level, up and down on the screen say nothing.
    constexpr double kFurthest = 4;
    const double reach = aim.y != 0 ? seen.y / aim.y : 0;
    position += reach > 1 / kFurthest && reach < kFurthest ? aim * reach - seen : aside;
}

void Scene::RotateObjectLeft(double amount) {
    if (selectedObject) selectedObject->mRotation.y += kDegreesPerUnit * amount;
}

double Scene::GrowthFactor(double amount) const {
    return amount * (5e-6 * (selectedObject->mPosition - camera.eye).Length() + 5e-6) + 1;
}

void Scene::GrowObject(double amount) {
    if (selectedObject) selectedObject->mScale = selectedObject->mScale * GrowthFactor(amount);
}

void Scene::ShrinkObject(double amount) {
    if (selectedObject) selectedObject->mScale = selectedObject->mScale / GrowthFactor(amount);
}

const Model* Scene::SelectedModel() const {
    return selectedObject ? LoadedModelOf(*selectedObject) : nullptr;
}

std::optional<GLVector> Scene::GetObjectSize() const {
    const Model* model = SelectedModel();
    if (!model) return std::nullopt;
    const GLVector& scale = selectedObject->mScale;
    return GLVector{model->size.x * scale.x, model->size.y * scale.y, model->size.z * scale.z} *
           ShownPerModelUnit();
}

double Scene::GetObjectAltitude() const {
    return SelectedModel() ? selectedObject->mPosition.y * ShownPerUnit() : 0;
}

bool Scene::SetObjectSize(const GLVector& size) {
    const auto present = GetObjectSize();
    if (!present) return false;
    const GLVector change = size - *present;
    if (std::max({std::abs(change.x), std::abs(change.y), std::abs(change.z)}) < kLeastChange)
        return false;
    for (int axis = 0; axis < 3; ++axis)
        if (const double own = SelectedModel()->size[axis]; own > 0)
            selectedObject->mScale[axis] = size[axis] / (ShownPerModelUnit() * own);
    return true;
}

bool Scene::SetObjectAltitude(double altitude) {
    if (!SelectedModel() || std::abs(altitude - GetObjectAltitude()) < kLeastChange) return false;
    selectedObject->mPosition.y = altitude / ShownPerUnit();
    return true;
}

} // namespace orvik
