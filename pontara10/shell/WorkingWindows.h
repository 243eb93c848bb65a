#pragma once
#include "PonChildForm.h"
#include "PonReportInfoUnit.h"
#include <optional>
#include <span>

// What a window shows of the current intersection.
enum class Shows : uint8_t {
    Itself,     // it has its own way to choose, or shows all
    Approaches, // side by side over the whole panel, or one alone beside the map
    Node        // the intersection as a whole, or several
};

// Without it the nearest window that fits comes in its place.
enum class Needs : uint8_t {
    Nothing,
    Intersection,  // else the lane sheet
    Signal,        // an intersection that is none gets the timing sheet
    Roundabout,    // likewise
    StopControlled // likewise
};

// A working window is said here once. Its ribbon button has its key and caption in
// RibbonCommands.cpp.
struct WorkingWindow {
    eChildWindow kind;
    TChildForm* (*make)(IMainWindow& main);
    Shows shows = Shows::Itself;
    Needs needs = Needs::Nothing;
    const char* button = "";                         // pressed while the window is in front
    std::optional<TReportSet> report = std::nullopt; // that "Print Window" prints of it
};

std::span<const WorkingWindow> WorkingWindows();
const WorkingWindow* WorkingWindowOf(eChildWindow kind); // null for one that is inside another
