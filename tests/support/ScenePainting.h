#pragma once
#include "PonDXFUnit.h"
#include "RecordingPaintDevice.h"

// What a scene draws on a device on which one world unit is one pixel, from (0, 0) at the lower
// left to (10000, 10000). The figures' points are given in world units again.
inline std::vector<RecordingPaintDevice::Figure> Painted(const SIM_Scene& scene) {
    RecordingPaintDevice device;
    scene.PaintScene({0, 10000, 10000, 0, 1, 1, nullptr, 0}, device, RasterOp::Copy, NoColour);
    for (auto& figure : device.figures)
        for (DevicePoint& point : figure.points) point.y = 10000 - point.y;
    return device.figures;
}
