#pragma once
#include "HistoryRecords.h"
#include "SimObjects.h"
#include <optional>

// A slice says where these were at its start and are at its end; in between they follow the
// playback time.
namespace orvik {

using PEDINFO = TPedInfo;
using VEHICLEINFO = TVehicle3D;

double HeadingDifference(double from, double to); // the shorter way round: -180 to 180 degrees

class Pedestrian : public SimObject<PEDINFO, 'D'> {
public:
    void Read(RecordStream& stream) override;
    void MakeName() override { name = "D-" + std::to_string(info.id); }
    GLVector GetPosition() const override;
    // of the back: their models look along -z
    double GetHeading() const { return (start - end).Heading(); }

private:
    GLVector start, end;
};

class Vehicle : public SimObject<VEHICLEINFO, 'V'> {
public:
    void Read(RecordStream& stream) override;
    void MakeName() override { name = "V-" + std::to_string(info.id); }
    GLVector GetPosition() const override; // midway between the axles
    double GetRadius() const override { return (info.length + info.width) / 2.0; }
    void SetSelected(bool value) override; // kept by the renderer, from slice to slice
    bool IsSelected() const override { return renderer && renderer->IsSelected(); }

    int VehicleClass() const { return info.vehType - 1; }
    GLVector GetDisplacement() const { return endPosition - startPosition; }
    double GetHeadingAt() const;
    double GetPitchAt() const;
    // Its position, and the points one unit aside and one ahead; none while it drives on the ground
    std::optional<std::array<GLVector, 3>> GetBodyFrame() const;

private:
    struct Axles {
        GLVector front, rear;
        GLVector Middle() const { return (front + rear) / 2; }
        GLVector Direction() const { return front - rear; }
    };
    std::optional<GLVector> ComputeTurnControlPoint() const;

    Axles before, now;
    GLVector startPosition, endPosition;
    double startHeading = 0, turn = 0, startPitch = 0, endPitch = 0;
    std::optional<GLVector> control; // of the curve, while it is turning
};

} // namespace orvik
