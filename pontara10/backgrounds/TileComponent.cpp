#include "TileComponent.h"
#include "CodePageText.h"
#include "Folders.h"
#include "SafeFileWriter.h"

namespace fs = std::filesystem;

namespace {
constexpr int kMostTiles = 20'000, kRequestsAtOnce = 4;
constexpr const char* kKeptInCache = "0074AA2800";
} // namespace

fs::path TileCacheFolder() {
    return ProgramDataPath("Cache");
}

int64_t CountTiles(const TileArea& area) {
    if (area.zoom < MapTile::kCoarsest || area.zoom > MapTile::kFinest) return 0;
    const QRect numbers = TilesBetween(area.Pin1, area.Pin2, area.zoom);
    return int64_t{numbers.width()} * numbers.height();
}

std::vector<ListedTile> TileList(const TileArea& area) {
    std::vector<ListedTile> list;
    if (const int64_t count = CountTiles(area); count == 0 || count > kMostTiles) return list;
    const fs::path folder = TileCacheFolder();
    const QRect numbers = TilesBetween(area.Pin1, area.Pin2, area.zoom);
    for (int y = numbers.top(); y <= numbers.bottom(); ++y)
        for (int x = numbers.left(); x <= numbers.right(); ++x) {
            const MapTile tile{x, y, area.zoom};
            const fs::path file = folder / tile.QuadKey().toStdString();
            std::error_code ignored;
            list.push_back({tile, file, fs::is_regular_file(file, ignored)});
        }
    return list;
}

int64_t CountMissingTiles(const TileArea& area) {
    return CountTiles(area) - std::ranges::count(TileList(area), true, &ListedTile::cached);
}

void EraseTiles(const TileArea& area) {
    std::error_code ignored;
    for (const ListedTile& tile : TileList(area)) fs::remove(tile.file, ignored);
}

void ClearTileCache() {
    std::error_code ignored;
    for (const fs::directory_entry& entry : fs::directory_iterator(TileCacheFolder(), ignored))
        if (entry.is_regular_file(ignored) && !entry.path().has_extension() &&
            entry.path().filename() != kKeptInCache)
            fs::remove(entry, ignored);
}

std::string TileDownload::StartDownload(const TileArea& area) {
    if (CountTiles(area) > kMostTiles) return "The region is too large for its zoom level.";
    missing = TileList(area);
    done = static_cast<int>(
        std::erase_if(missing, [](const ListedTile& tile) { return tile.cached; }));
    if (missing.empty()) return "";
    if (!MapService::HasTiles()) return MapService::kNoAddress;
    std::error_code ignored; // the first tile tells
    fs::create_directories(TileCacheFolder(), ignored);
    for (int i = 0; i < kRequestsAtOnce; ++i) FetchNext();
    return "";
}

void TileDownload::FetchNext() {
    if (missing.empty()) return;
    const ListedTile next = missing.back();
    missing.pop_back();
    ++underWay;
    service.FetchTile(next.tile, Imagery::Aerial,
                      [this, next](const MapService::Answer& answer) { Store(next, answer); });
}

void TileDownload::Store(const ListedTile& tile, const MapService::Answer& answer) {
    if (!error.empty()) return;
    --underWay;
    if (answer.isLacking)
        ++lacking;
    else
        error = answer.error.empty()
                    ? FromDisplay(ReplaceFile(tile.file, answer.content.toStdString()))
                    : answer.error;
    if (error.empty()) {
        ++done;
        FetchNext();
        if (GetFinished() && lacking == done) error = answer.error; // a wrong address, most likely
    } else {
        service.CancelAll();
        underWay = 0;
    }
}
