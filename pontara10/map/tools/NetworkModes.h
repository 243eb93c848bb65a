#pragma once
#include "MapModes.h"

class MoveNode;
class TMapWnd;

// The modes in which the mouse changes the network.
MapModes NetworkModes(TMapWnd& map, const std::shared_ptr<MoveNode>& moveNode);
