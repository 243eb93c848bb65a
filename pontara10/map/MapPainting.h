#pragma once
#include "IntegerGeometry.h"
#include <functional>

class SIM_Scene;

// What the maps on the screen share.

int Tenfold(double value); // the drawn network counts in tenths of the network's unit

// Runs the numbered pieces of a job on this thread and on those of the program's pool that are free.
void InParallel(int pieces, std::function<void(int)> piece);

void PaintWhatFits(const SIM_Scene& scene, const WorldInfo& world); // on the world's device

// Painting measures the items of a scene that it meets for the first time; after this, several threads may paint it.
void MeasureScene(const SIM_Scene& scene, PaintDevice& device);
