#pragma once

class TCNetwork;

namespace quillon {

// The viewer's older scenery and tours don't tell their units. They are those that the network had
// when this was called first: before its units change, or with its first 3D recording.
void KeepUnitsOfOlderScenes(const TCNetwork& net);

} // namespace quillon
