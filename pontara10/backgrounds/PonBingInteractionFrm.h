#pragma once
#include "SuiteDialog.h"
#include "TileComponent.h"

class QLabel;
class QProgressBar;
class TCNetwork;
struct BingRegion;

TileArea AreaOf(const BingRegion& region);
// shown and in use
void SaveRegion(TCNetwork& net, int id, const TileArea& area, const std::string& mName);
void RemoveTileObjects(TCNetwork& net); // and numbers the other backgrounds anew

// Turns the regions of a network into background pictures: fetches the tiles that the cache lacks,
// and places all of them by the network's reference point. It shows itself while it fetches, and
// nothing else takes input meanwhile.
//
// Both runs answer the last error, which the user has seen, or "Aborted": then their regions are no
// longer in use.
class TfrmBing : public SuiteDialog {
public:
    static constexpr const char* kAborted = "Aborted";

    TfrmBing(QWidget* owner, TCNetwork& net);

    // those that are shown; more coarsely if very many tiles are missing
    std::string DownloadAllRegions();
    std::string DownloadSingleRegion(int id);
    void reject() override;

private:
    std::string DownloadRegions(const std::vector<int>& ids, int reduction);
    std::string DownloadRegionTiles(const TileArea& area, const std::string& name);
    void RegisterBingTiles(const std::vector<ListedTile>& tiles, bool hidden);

    TCNetwork& net;
    QLabel* lblHeading;
    QProgressBar* ggBar;
    bool bAborted = false;
    int64_t CurTile = 0, NumTiles = 0; // of the regions that are done, and of all
};
