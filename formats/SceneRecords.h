#pragma once
#include "PonPoints.h"
#include <cstddef>

// A drawing as a stream of records, in history files and in files of the 3D viewer. Each is a
// header and `size` bytes; 'X' ends the drawing. Layers and text styles are numbered in the order
// in which their records come.

enum class SceneRecordType : int16_t {
    Layer = 'L',
    Style = 'S',
    Circle = 'C',
    Line = 'l',
    Arc = 'A',
    Quad = 'Q',
    Polygon = 'P',
    Polyline = 'p',
    Text = 'T',
    Bezier = 'B',
    End = 'X',
};

#pragma pack(push, 1)

struct TImageData {
    SceneRecordType objectType;
    int16_t size;
};

// Texts follow their record's fields, each as a 16-bit length and its bytes.
struct SceneLayerRecord { // then the name
    static constexpr auto type = SceneRecordType::Layer;
    int16_t number;
    int32_t colour;
};
struct SceneStyleRecord { // then the name and the font's face
    static constexpr auto type = SceneRecordType::Style;
    int32_t height;
    uint8_t italic, bold;
};
struct SceneTextRecord { // then the text
    static constexpr auto type = SceneRecordType::Text;
    int32_t layer, colour, style, height, angle, alignment, background;
    PointInfo at;
};

struct SceneCircleRecord {
    static constexpr auto type = SceneRecordType::Circle;
    int32_t layer;
    PointInfo centre, second; // the disc faces from one to the other
    int32_t radius, width, fill;
};
struct SceneLineRecord {
    static constexpr auto type = SceneRecordType::Line;
    int32_t layer, colour, width;
    PointInfo points[2];
};
struct SceneArcRecord {
    static constexpr auto type = SceneRecordType::Arc;
    int32_t layer, colour, width, radius;
    PointInfo centre, points[2];
};
struct SceneQuadRecord {
    static constexpr auto type = SceneRecordType::Quad;
    int32_t layer, colour, unused;
    PointInfo corners[4]; // round the figure
};
struct SceneBezierRecord {
    static constexpr auto type = SceneRecordType::Bezier;
    int32_t layer, colour, width;
    PointInfo points[4];
};

// Polygons and polylines; their points follow.
struct ScenePointsRecord {
    int32_t layer, colour, width, count;
    uint8_t closed; // of a polyline
};

#pragma pack(pop)

static_assert(sizeof(TImageData) == 4 && sizeof(SceneLayerRecord) == 6 &&
              sizeof(SceneStyleRecord) == 6);
static_assert(sizeof(SceneTextRecord) == 40 && sizeof(SceneCircleRecord) == 40 &&
              sizeof(SceneLineRecord) == 36);
static_assert(sizeof(SceneArcRecord) == 52 && sizeof(SceneQuadRecord) == 60 &&
              sizeof(SceneBezierRecord) == 60);
static_assert(sizeof(ScenePointsRecord) == 17 && offsetof(ScenePointsRecord, closed) == 16);
