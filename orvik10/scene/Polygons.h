#pragma once
#include "GLVector.h"
#include <span>
#include <vector>

namespace orvik {

// Of the side from which the corners run counter-clockwise; as long as twice the area.
GLVector AreaNormal(std::span<const GLVector> corners);

// Three corners for each triangle, in the polygon's own sense. It may be concave; where it crosses
// itself, the rest is a fan.
std::vector<GLVector> Triangulate(std::vector<GLVector> corners);

} // namespace orvik
