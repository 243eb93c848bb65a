#pragma once
#include <string>

class TCApproach;
class TCNode;

// Edits that reach both ends of a link, or further; each is one step to undo.

void SetStreetName(TCApproach& approach, const std::string& name);
void SetLinkHidden(TCApproach& approach, bool hidden);

// Gives name and speed of this approach to the whole street, both ways.
void PropagateAlongArterial(TCNode& node, int approach);
