#pragma once
#include "GLVector.h"

namespace orvik {

// An eye and the point that it looks at, in scene coordinates. Heading and pitch say where the eye
// stands, seen from that point.
class Camera {
public:
    GLVector eye{1000, 0, 0}, lookAt;

    void SetView(const GLVector& newEye, const GLVector& newLookAt); // and saves it
    void SaveView();
    void RestoreView();

    double Distance() const { return (eye - lookAt).Length(); }
    double Heading() const { return (eye - lookAt).Heading(); }
    double Pitch() const { return (eye - lookAt).Elevation(); }
    GLVector Sight() const { return (lookAt - eye).Normalized(); }
    GLVector Forward() const; // on the ground; north for one who looks straight down
    GLVector Right() const { return {-Forward().z, 0, Forward().x}; }
    GLVector Up() const { return Right().Cross(Sight()); } // in the picture

    // These move the eye alone.
    void SetHeading(double degrees);
    void SetPitch(double degrees);
    void ScaleDistance(double factor);

    void Move(const GLVector& way);
    void MoveLookAtTo(const GLVector& point) { Move(point - lookAt); }
    void PlaceAbove(const GLVector& position, double height, double heading, double pitch);

private:
    GLVector savedEye = eye, savedLookAt = lookAt;
};

} // namespace orvik
