#include "MovingObjects.h"
#include "TimeSlice.h"

namespace orvik {

namespace {

// These records are declared with their heads, which have been read already.
template <typename Record> void ReadBody(RecordStream& stream, Record& record) {
    stream.Read(reinterpret_cast<char*>(&record) + sizeof(TImageData),
                sizeof record - sizeof(TImageData));
}

GLVector PointAt(const void* record, std::size_t offset, int index) {
    double point[3];
    std::memcpy(point, static_cast<const char*>(record) + offset + index * sizeof point,
                sizeof point);
    return GLVector::FromFilePosition(Plausible(point[0]), Plausible(point[1]),
                                      Plausible(point[2]));
}

double PartOfSlice(const SimObjectBase& object) {
    return object.slice ? double(object.slice->GetOffset()) / kSliceMillis : 0;
}

} // namespace

double HeadingDifference(double from, double to) {
    const auto wrapped = [](double heading) { return heading - 360 * std::floor(heading / 360); };
    const double difference = wrapped(to) - wrapped(from);
    if (difference > 180) return difference - 360;
    return difference < -180 ? difference + 360 : difference;
}

void Pedestrian::Read(RecordStream& stream) {
    ReadBody(stream, info);
    start = PointAt(&info, offsetof(TPedInfo, pts), 0);
    end = PointAt(&info, offsetof(TPedInfo, pts), 1);
}

GLVector Pedestrian::GetPosition() const {
    return info.speed == 0 ? start : start + (end - start) * PartOfSlice(*this);
}

void Vehicle::Read(RecordStream& stream) {
    ReadBody(stream, info);
    const auto axles = [&](std::size_t offset) {
        return Axles{PointAt(&info, offset, 0), PointAt(&info, offset, 1)};
    };
    before = axles(offsetof(TVehicle3D, mPrevFrontRearAxles));
    now = axles(offsetof(TVehicle3D, mVehFrontRearAxles));
    startPosition = before.Middle();
    endPosition = now.Middle();
    startHeading = before.Direction().Heading();
    turn = HeadingDifference(startHeading, now.Direction().Heading());
    startPitch = before.Direction().Elevation();
    endPitch = now.Direction().Elevation();
    // to the right it runs straight through the slice
    if (turn > 1) control = ComputeTurnControlPoint();
}

// Where the old and the new line of travel cross, moved along the chord to its middle.
std::optional<GLVector> Vehicle::ComputeTurnControlPoint() const {
    const GLVector from = before.Direction().Level(), to = now.Direction().Level();
    const double crossing = from.Cross(to).y;
    if (crossing == 0) return std::nullopt;
    const GLVector corner = before.rear + from * ((now.rear - before.rear).Cross(to).y / crossing);
    if ((corner - startPosition).Dot(from) <= 0 || (endPosition - corner).Dot(to) <= 0)
        return std::nullopt;
    const GLVector along = GetDisplacement().Level().Normalized(),
                   middle = (startPosition + endPosition) / 2;
    const GLVector aside = (corner - middle).Level();
    return middle + aside - along * aside.Dot(along);
}

GLVector Vehicle::GetPosition() const {
    const double u = PartOfSlice(*this);
    if (!control) return startPosition + GetDisplacement() * u;
    return startPosition * ((1 - u) * (1 - u)) + *control * (2 * u * (1 - u)) +
           endPosition * (u * u);
}

void Vehicle::SetSelected(bool value) {
    if (renderer) renderer->SetSelected(value);
}

double Vehicle::GetHeadingAt() const {
    return startHeading + turn * PartOfSlice(*this);
}

double Vehicle::GetPitchAt() const {
    return startPitch + (endPitch - startPitch) * PartOfSlice(*this);
}

std::optional<std::array<GLVector, 3>> Vehicle::GetBodyFrame() const {
    if (before.front.y == 0 && before.rear.y == 0 && now.front.y == 0 && now.rear.y == 0)
        return std::nullopt;
    const GLVector at = GetPosition(), ahead = GLVector::Towards(GetHeadingAt());
    const double pitch = GetPitchAt() / kDegreesPerRadian;
    return std::array{at, at + GLVector{-ahead.z, 0, ahead.x},
                      at + ahead * std::cos(pitch) + GLVector{0, std::sin(pitch), 0}};
}

} // namespace orvik
