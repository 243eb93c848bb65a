#pragma once
#include "Intersection.h"

namespace ostrel {

struct IntersectionType {
    NodeType type;
    const char *text, *picture;
};
constexpr IntersectionType kIntersectionTypes[] = {
    {kSignalized, "Signalized", "control-signal"},
    {kUnsignalized, "Unsignalized", "control-stop"},
    {kRoundabout, "Roundabout", "control-roundabout"}};

} // namespace ostrel
