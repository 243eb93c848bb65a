#include "Wrapping.h"
#include "ActivityLog.h"
#include <cmath>
#include <numbers>

namespace {

constexpr double kPi = std::numbers::pi;

// Radians beyond this are the result of a fault; wrapping them step by step would take forever.
bool IsSaneAngle(double& angle, const char* category) {
    if (std::abs(angle) <= 1000 * kPi) return true;
    AddToActivityLog(category, "Angle exceeds pi*1000");
    angle = 0;
    return false;
}

} // namespace

double DegToRad(double degrees) {
    return degrees * kPi / 180;
}

void Mod(double& angle) {
    if (!IsSaneAngle(angle, "Mod")) return;
    while (angle < 0) angle += 2 * kPi;
    while (angle >= 2 * kPi) angle -= 2 * kPi;
}

void ModPM(double& angle) {
    if (!IsSaneAngle(angle, "ModPM")) return;
    while (angle <= -kPi) angle += 2 * kPi;
    while (angle > kPi) angle -= 2 * kPi;
}
