#pragma once
#include "IntegerGeometry.h"

class SIM_Scene;

// What the maps on the screen share.

int Tenfold(double value); // the drawn network counts in tenths of the network's unit

void PaintWhatFits(const SIM_Scene& scene, const WorldInfo& world); // on the world's device

// Painting measures the items of a scene that it meets for the first time; after this, several
// threads may paint it.
void MeasureScene(const SIM_Scene& scene, PaintDevice& device);
