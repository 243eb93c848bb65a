#pragma once
#include <string>
#include <vector>

// A background as a network's side settings hold it:
// "BackInfo0=2;photo.jpg;left;top;right;bottom;...".
namespace BackInfo {

enum Field {
    Kind,
    File,
    Left,
    Top,
    Right,
    Bottom,
    PixelX,
    PixelY,
    Color,
    Hidden,
    Lat1,
    Lon1,
    Lat2,
    Lon2,
    FieldCount
};

// One text for each Field. A file's name may hold the separator: it is all that stands between the
// kind and the numbers at the end.
std::vector<std::string> SplitEntry(std::string text);

} // namespace BackInfo
