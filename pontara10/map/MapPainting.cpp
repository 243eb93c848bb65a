#include "MapPainting.h"
#include "PonDXFUnit.h"
#include "PonModelTypes.h"
#include <cmath>

int Tenfold(double value) {
    return static_cast<int>(std::clamp(std::floor(value * 10 + 0.5), -1.05e9, 1.05e9));
}

void PaintWhatFits(const SIM_Scene& scene, const WorldInfo& world) {
    try {
        scene.PaintScene(world, *world.mWorldOutputHandle, RasterOp::Copy, NoColour);
    } catch (const ArithmeticError&) {
    } // an item reaches beyond all pixels; the others were painted
}

void MeasureScene(const SIM_Scene& scene, PaintDevice& device) {
    const int far = Tenfold(kWorldLimit);
    PaintWhatFits(scene, {far, far, far, far, 1, 1, &device, 0});
}
