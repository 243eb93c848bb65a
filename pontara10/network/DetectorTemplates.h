#pragma once
#include <string>

class TCLaneGroup;
class TCNetwork;

// Edits of a network's detector templates, which count from 0. What is refused goes to the activity
// log and changes nothing. The caller holds the transaction and flags the change, except where lane
// groups change.

void RenameDetectorTemplate(TCNetwork& net, int index, const std::string& name);
bool InsertDetectorTemplate(TCNetwork& net, int index); // an empty one, before that place
bool CopyDetectorTemplate(TCNetwork& net, int index);   // the copy stands behind it
void DeleteDetectorTemplate(TCNetwork& net, int index); // lane groups keep its name

// The lane groups of signals take their detectors anew from the template that they name, in one
// step; an empty name is every template.
void UpdateDetectorsFromTemplate(TCNetwork& net, const std::string& name);

// The lane group's detectors become a template, new or replaced, and the lane group names it.
void SaveDetectorsAsTemplate(TCLaneGroup& group, const std::string& name);
