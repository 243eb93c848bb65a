#pragma once
#include "IntegerGeometry.h"
#include <atomic>
#include <filesystem>
#include <functional>
#include <map>
#include <QImage>
#include <QPainter>
#include <set>

class SIM_BackObjList;
struct TBackObj;

// What lies under a drawn network: aerial pictures, and drawings and shapefiles above them. They
// are read when they first come into view and kept; a picture is kept no finer than the view needs
// it, and a very large one no finer than the memory bears.
class Backgrounds {
public:
    // Reads what the world window shows. What is too large is hidden, and the user told. `status`
    // shows what is being read.
    void Prepare(SIM_BackObjList& list, const WorldInfo& world, const std::filesystem::path& folder,
                 bool metric, const std::function<void(const std::string&)>& status);
    // Several threads may paint at once. The world needs no device.
    void Paint(const SIM_BackObjList& list, const WorldInfo& world, QPainter& painter) const;

private:
    struct Picture {
        QImage image;
        QSize fullSize;
        int reduction = 0; // that the view needs: 1, 2, 4 or 8; 0: not read
        // a tile may be fetched again, a picture compressed
        std::filesystem::file_time_type written;
    };
    void HideBeyondLimit(SIM_BackObjList& list, const std::filesystem::path& folder) const;
    void ReadPicture(TBackObj& object, const std::filesystem::path& file, int reduction);
    void PaintPicture(const TBackObj& object, const WorldInfo& world, QPainter& painter) const;

    std::map<std::filesystem::path, Picture> pictures; // by the name that the network has for them
    mutable std::atomic<bool> failed = false;
};
