#pragma once
#include "HistoryFile.h"
#include "SceneRecords.h"
#include <filesystem>
#include <fstream>
#include <functional>

// The bytes of small recordings, made by hand.
namespace orvik::records {

template <typename Value> std::string Raw(const Value& value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

inline std::string Framed(char tag, const std::string& body) {
    return Raw(int16_t{tag}) + Raw(uint16_t(body.size())) + body;
}

inline std::string Area(int layer, const std::vector<PointInfo>& points, int32_t colour = -1) {
    std::string body = Raw(ScenePointsRecord{layer, colour, 0, int32_t(points.size()), 1});
    for (const PointInfo& point : points) body += Raw(point);
    return Framed('P', body);
}

inline std::string Rectangle(int layer, int left, int bottom, int right, int top, int z = 0,
                             int32_t colour = -1) {
    return Area(layer, {{left, bottom, z}, {right, bottom, z}, {right, top, z}, {left, top, z}},
                colour);
}

inline std::string LayerOf(int16_t number, int32_t colour) {
    return Framed('L', Raw(SceneLayerRecord{number, colour}) + Raw(int16_t{1}) + "x");
}

// On y = 0 towards the east, from x to x + way within the slice
inline std::string Eastbound(int id, double x, double way, uint8_t type = 1) {
    return Raw(TVehicle3D{.id = uint16_t(id),
                          .vehType = type,
                          .speed3d = 880,
                          .width = 60,
                          .length = 160,
                          .mVehFrontRearAxles = {{x + way + 80, 0, 0}, {x + way - 80, 0, 0}},
                          .mPrevFrontRearAxles = {{x + 80, 0, 0}, {x - 80, 0, 0}}});
}

constexpr int kSevenOClock = 25'200'000;

inline void Write(const std::filesystem::path& path, const std::string& streets, int slices,
                  const std::function<std::string(int)>& slice) {
    std::ofstream file(path, std::ios::binary);
    std::string table;
    file.seekp(kHistoryRecordsOffset);
    for (int index = 0; index < slices; ++index) {
        table += Raw(int64_t{file.tellp()});
        file << slice(index) << Framed('X', "") << '\5';
    }
    const int64_t end = file.tellp();
    file << streets << Framed('X', "");
    const THistoryInfo header{.QLVersion = kHistoryVersion,
                              .mHistoryBytesUsed = end,
                              .mHistInfoStartTime = kSevenOClock / 100,
                              .slicesStored = slices,
                              .StatOffset = end,
                              .LinkInfoOffset = end};
    file.seekp(0) << Raw(header) << table;
}

} // namespace orvik::records
