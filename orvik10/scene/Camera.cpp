#include "Camera.h"

namespace orvik {

static GLVector Inclined(const GLVector& level, double degrees) {
    return level * std::cos(degrees / kDegreesPerRadian) +
           GLVector{0, std::sin(degrees / kDegreesPerRadian), 0};
}

void Camera::SetView(const GLVector& newEye, const GLVector& newLookAt) {
    eye = newEye;
    lookAt = newLookAt;
    SaveView();
}

GLVector Camera::Forward() const {
    const GLVector level = (lookAt - eye).Level();
    return level.Length() > 0 ? level.Normalized() : GLVector{0, 0, -1};
}

void Camera::SaveView() {
    savedEye = eye;
    savedLookAt = lookAt;
}

void Camera::RestoreView() {
    eye = savedEye;
    lookAt = savedLookAt;
}

void Camera::SetHeading(double degrees) {
    const GLVector offset = eye - lookAt;
    eye = lookAt + GLVector::Towards(degrees) * offset.Level().Length() + GLVector{0, offset.y, 0};
}

void Camera::SetPitch(double degrees) {
    const GLVector level = (eye - lookAt).Level();
    eye = lookAt + Inclined(level.Length() > 0 ? level.Normalized() : GLVector{1, 0, 0}, degrees) *
                       Distance();
}

// Neither so near nor so far that the direction would be lost.
void Camera::ScaleDistance(double factor) {
    const double distance = Distance() * factor;
    if (distance > 1e-3 && distance < kFarthestCoordinate) eye = lookAt + (eye - lookAt) * factor;
}

void Camera::Move(const GLVector& way) {
    eye += way;
    lookAt += way;
}

void Camera::PlaceAbove(const GLVector& position, double height, double heading, double pitch) {
    constexpr double kSight = 1000;
    eye = position + GLVector{0, height, 0};
    lookAt = eye + Inclined(GLVector::Towards(heading), pitch) * kSight;
}

} // namespace orvik
