#pragma once
#include "MapLabels.h"
#include "PonChildForm.h"
#include <span>

// What the map can write is said here once, but for the figures themselves: a row has the command
// that shows them, their name on printouts, and the cell that a double click on one of them opens.

struct LabelCommand { // see CommandInfo
    const char *name, *caption, *picture;
    const char *key = "", *hint = "";
};

// The first of the settings that the place has: signals, signs and roundabouts have different ones.
// Where its sheet does not show the figure, it is the setting on which it depends, or a result, so
// that nothing is overwritten.
struct LabelCell {
    eChildWindow sheet = cwNone;         // a double click opens nothing
    std::vector<std::string> settings{}; // by how the labels of their rows begin
};

template <typename Figure> struct LabelRow {
    Figure figure;
    LabelCommand command;
    const char* printed = "";
    LabelCell cell{};
};

std::span<const LabelRow<eGridInfo>> LabelRows();   // at intersections and links
std::span<const LabelRow<eTextType>> DiagramRows(); // at lanes and movements

// By the number in a file, which may stand for none of them: then that of nothing.
const LabelRow<eGridInfo>& LabelRowOf(int figure);
const LabelRow<eTextType>& DiagramRowOf(int figure);
