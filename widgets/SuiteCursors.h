#pragma once
#include <QCursor>

// Mouse pointers of the suite's own, by the numbers under which windows ask for them.
enum SuiteCursorNumber {
    crSplit = 3,     // a bar between two arrows: the end of a split
    crOffset = 5,    // to the left and right: an offset
    crVertical = 6,  // up and down: a band of the time-space diagram
    crSwap = 7,      // two opposite arrows: leading and lagging change places
    crLocation = 8,  // a pin on the map
    crDrawLink = 21, // a cross with the beginning of a street
    crPickNode = 22  // a cross with an intersection
};
QCursor SuiteCursor(int number); // the arrow for any other number
