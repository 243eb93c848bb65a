#pragma once
#include "FloatGeometry.h"
#include "PaintDevice.h"
#include <array>
#include <iosfwd>
#include <string>
#include <vector>

class SIM_Scene;

namespace quillon {

// The next line of a comma-separated file as its trimmed fields, at least one. RangeError for more
// than maxFields.
std::vector<std::string> ReadCsvLineFields(std::istream& file, int maxFields);

// Where and how a vehicle is drawn.
struct TDrawInfo {
    bool bVisible = false;
    LineInfoF li{};                    // from the rear axle to the front axle
    std::array<PointInfoF, 4> pts{};   // corners of the body
    int32_t frntSta = 0, bkSta = 0;    // its ends along the line
    Colour color = 0, signalColor = 0; // of its body and of its turn signals
    int32_t id = 0;
    bool bLeft = false, bRight = false, bBreak = false;
};

struct VehicleSize {
    int length, width;
};

// Where a pedestrian is drawn. One who walks has come from `from`, one who stands there looks at
// `to`.
struct PedestrianFigure {
    PointInfoF from, to;
    int frame = 0; // of six steps
    bool stands = false;
};

// A vehicle or a pedestrian's step from above: polygons and lamps, x back from the front and y from
// the left side. A value without an owner; whoever draws it says how large.
class TVehicleShape {
public:
    TVehicleShape() { Clear(); }
    void Clear();                          // a rounded box with all its lamps
    void ReadFromFile(std::istream& file); // one body of cars.dat; RangeError when it has more
                                           // parts than there is room for

    // Into the scene's current layer
    void Draw(SIM_Scene& scene, const TDrawInfo& drawInfo, VehicleSize size, bool bFlash) const;
    void DrawPed(SIM_Scene& scene, const PedestrianFigure& figure, int size, Colour colour) const;

    struct Point {
        int32_t x = 0, y = 0, round = 0; // the radius of its corner
    };
    struct Outline {
        int32_t first = 0, count = 0; // in mPoints
        Colour colour = -1;           // -1: the vehicle's own
    };
    enum Lamp { kLeftSignal, kRightSignal, kBrakeLight };

    int32_t width = 0, length = 0;
    std::vector<Outline> mShapes;
    std::array<std::vector<Outline>, 3> mLamps;
    std::array<Point, 100> mPoints{};
};

} // namespace quillon
