#pragma once
#include "MapLabels.h"
#include "PonChildForm.h"
#include <span>

// What the map can write is said here once, but for the figures themselves: a row has the command
// that shows them, their name on printouts, and the cell that a double click on one of them opens.

// A double click opens the first of these settings that its node has, as signals, signs and
// roundabouts have different ones. Where no sheet shows the figure, the setting is one on which the
// figure depends, or a result that can't be overwritten.
struct LabelCell {
    eChildWindow sheet = cwNone;         // cwNone: a double click opens nothing
    std::vector<std::string> settings{}; // how the labels of their rows in the sheet begin
};

template <typename Figure> struct LabelRow {
    Figure figure;
    const char *command, *caption, *picture, *key = ""; // as in CommandInfo
    const char* printed = "";
    LabelCell cell{};
    const char* hint = ""; // as in CommandInfo
};

std::span<const LabelRow<eGridInfo>> LabelRows();   // at intersections and links
std::span<const LabelRow<eTextType>> DiagramRows(); // at lanes and movements

// For the number in a network's file. One that stands for no figure gives the row of "nothing".
const LabelRow<eGridInfo>& LabelRowOf(int figure);
const LabelRow<eTextType>& DiagramRowOf(int figure);
