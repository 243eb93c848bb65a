#pragma once
#include "MapService.h"
#include <filesystem>
#include <vector>

// A rectangle of the world at one zoom.
struct TileArea {
    SIM_LatLon Pin1, Pin2;
    int zoom;
};

struct ListedTile {
    MapTile tile;
    std::filesystem::path file; // in the cache, without an extension
    bool cached;
};

std::filesystem::path TileCacheFolder();
int64_t CountTiles(const TileArea& area); // 0 for a zoom that there isn't
// none for an area with more tiles than a map can show
std::vector<ListedTile> TileList(const TileArea& area);
int64_t CountMissingTiles(const TileArea& area);
void EraseTiles(const TileArea& area); // from the cache
void ClearTileCache();

// Brings the tiles of an area that the cache lacks into it, a few at a time. Where the service has
// no tile there is none; any other failure ends the download.
class TileDownload {
public:
    // what keeps it from starting; empty for nothing
    std::string StartDownload(const TileArea& area);
    int GetTilesDone() const { return done; }
    bool GetFinished() const { return underWay == 0; }
    const std::string& Error() const { return error; }

private:
    void FetchNext();
    void Store(const ListedTile& tile, const MapService::Answer& answer);

    MapService service;
    std::vector<ListedTile> missing;
    int done = 0, lacking = 0, underWay = 0;
    std::string error;
};
