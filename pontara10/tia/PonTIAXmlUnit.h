#pragma once
#include <string>
#include <vector>

class TdmTIA;

// The current TIA as the XML text that a network file carries (docs/traffic-impact.md).

// The lines are plain ASCII and the same under every locale.
std::vector<std::string> WriteProjectToXML(TdmTIA& dmTIA);

// Adds what the text holds to the current TIA, developments and routes under new ids, and sums up
// its volumes. A record that can't be read is left out with all that refers to it, and the activity
// log says so; nothing is thrown.
void ReadProjectFromXML(TdmTIA& dmTIA, const std::vector<std::string>& lines);
