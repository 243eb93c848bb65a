#pragma once
#include <filesystem>
#include <shapefil.h>
#include <utility>
#include <vector>

// A shapefile with one line.
inline void WriteShapeFile(const std::filesystem::path& path,
                           const std::vector<std::pair<double, double>>& points) {
    std::vector<double> x, y;
    for (auto [px, py] : points) x.push_back(px), y.push_back(py);
    SHPHandle file = SHPCreate(path.c_str(), SHPT_ARC);
    SHPObject* shape =
        SHPCreateSimpleObject(SHPT_ARC, static_cast<int>(x.size()), x.data(), y.data(), nullptr);
    SHPWriteObject(file, -1, shape);
    SHPDestroyObject(shape);
    SHPClose(file);
}
