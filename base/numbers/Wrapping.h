#pragma once
#include <cstdint>

// What comes round again: times within a cycle, and angles.
constexpr int32_t ModCycle(int32_t v, int32_t c) {
    if (c <= 0) return 0;
    if (v < 0) v += c;
    if (0 <= v && v < c) return v; // nearly always, and without a slow division
    const int32_t rest = v % c;
    return rest < 0 ? rest + c : rest;
}
constexpr int32_t ModCycleNonZero(int32_t v, int32_t c) {
    if (c <= 0) return 0;
    const int32_t rest = ModCycle(v, c);
    return rest == 0 ? c : rest;
}
constexpr bool CyclesCompatible(int32_t a, int32_t b) {
    return a == b || a == int64_t{2} * b || int64_t{2} * a == b;
}
double DegToRad(double degrees);
void Mod(double& angle);   // radians into [0, 2 pi)
void ModPM(double& angle); // radians into (-pi, pi]
