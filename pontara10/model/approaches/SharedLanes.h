#pragma once

class TCApproach;

// The movement whose lanes the others of an approach share: its main movement. Where nobody goes
// straight on, as at an exit ramp opposite an entrance, a turn with lanes.
int MovementWithSharedLanes(const TCApproach& approach);
