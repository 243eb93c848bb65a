#include "PonBingInteractionFrm.h"
#include "BackgroundPlacing.h"
#include "PonNetworkUnit.h"
#include "Prompts.h"
#include "StoredText.h"
#include <QApplication>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

constexpr int kTooManyMissing = 508, kMostReductions = 6;

TileArea Reduced(TileArea area, int levels) {
    area.zoom = std::max(area.zoom - levels, MapTile::kCoarsest);
    return area;
}

} // namespace

TileArea AreaOf(const BingRegion& region) {
    return {region.corner1, region.corner2, region.zoom};
}

void SaveRegion(TCNetwork& net, int id, const TileArea& area, const std::string& mName) {
    BingRegion region{.corner1 = area.Pin1,
                      .corner2 = area.Pin2,
                      .zoom = static_cast<int16_t>(area.zoom),
                      .used = true};
    region.name = mName;
    net.BingRegions[id] = region;
}

void RemoveTileObjects(TCNetwork& net) {
    SIM_BackObjList& list = net.mNetBackObjList;
    for (int i = list.Count() - 1; i >= 0; --i)
        if (list.GetBackObj(i).IsBing()) list.Remove(i);
    for (int i = 0; i < list.Count(); ++i) list.GetBackObj(i).mBackObjID = i;
}

TfrmBing::TfrmBing(QWidget* owner, TCNetwork& network)
    : SuiteDialog(owner, "Downloading Bing Map Images"), net(network),
      lblHeading(new QLabel("Region")), ggBar(new QProgressBar) {
    setWindowModality(Qt::ApplicationModal);
    lblHeading->setTextFormat(Qt::PlainText);
    ggBar->setMinimumWidth(340);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(lblHeading);
    rows->addWidget(ggBar);
    rows->addWidget(CommandButton("Abort Download",
                                  "Stop, and drop the regions that are being fetched",
                                  [this] { reject(); }),
                    0, Qt::AlignRight);
}

void TfrmBing::reject() {
    bAborted = true;
}

std::string TfrmBing::DownloadAllRegions() {
    std::vector<int> shown;
    for (int id = 0; id < std::ssize(net.BingRegions.items); ++id)
        if (net.BingRegions[id].used && !net.BingRegions[id].hidden) shown.push_back(id);

    lblHeading->setText("Evaluating Bing Regions");
    const auto missingAt = [&](int reduction) {
        int64_t missing = 0;
        for (const int id : shown)
            missing += CountMissingTiles(Reduced(AreaOf(net.BingRegions[id]), reduction));
        return missing;
    };
    int reduction = 0;
    while (reduction < kMostReductions && missingAt(reduction) >= kTooManyMissing) ++reduction;

    const std::string result = DownloadRegions(shown, reduction);
    if (bAborted) {
        for (BingRegion& region : net.BingRegions) region.used = false;
        RemoveTileObjects(net);
    }
    return result;
}

std::string TfrmBing::DownloadSingleRegion(int id) {
    if (!net.BingRegions[id].used) return "";
    const std::string result = DownloadRegions({id}, 0);
    if (bAborted) net.BingRegions[id].used = false;
    return result;
}

std::string TfrmBing::DownloadRegions(const std::vector<int>& ids, int reduction) {
    bAborted = false;
    CurTile = NumTiles = 0;
    for (const int id : ids)
        NumTiles += CountTiles(Reduced(AreaOf(net.BingRegions[id]), reduction));
    lblHeading->setText("Checking connection to Bing Maps");

    std::string result;
    for (const int id : ids) {
        const BingRegion region = net.BingRegions[id];
        const TileArea area = Reduced(AreaOf(region), reduction);
        const std::string error = DownloadRegionTiles(area, region.name);
        if (bAborted) break;
        if (!error.empty() && error != result) Prompts().Message({"Error : " + error, mtError});
        if (!error.empty()) result = error;
        RegisterBingTiles(TileList(area), region.hidden);
    }
    hide();
    return bAborted ? kAborted : result;
}

std::string TfrmBing::DownloadRegionTiles(const TileArea& area, const std::string& name) {
    TileDownload download;
    if (const std::string refusal = download.StartDownload(area); !refusal.empty()) return refusal;
    lblHeading->setText(ShownText(name));
    while (!download.GetFinished() && !bAborted) {
        ggBar->setValue(static_cast<int>((CurTile + download.GetTilesDone()) * 100 / NumTiles));
        show();
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    CurTile += download.GetTilesDone();
    return download.Error();
}

void TfrmBing::RegisterBingTiles(const std::vector<ListedTile>& tiles, bool hidden) {
    lblHeading->setText("Registering Bing Tiles");
    const GeoReference reference{net.saveBingAnchorLatLon, net.saveBingAnchorPoint,
                                 net.mIsMetric != 0};
    for (const auto& [tile, file, cached] : tiles) {
        const QSize pixels = cached ? PictureSize(file) : QSize();
        if (pixels.isEmpty()) continue;
        TBackObj& object = net.mNetBackObjList.GetOrAddBackObj(file);
        PlaceTile(object, pixels, tile.NorthWest(), tile.SouthEast(), reference);
        object.mBackObjHide = hidden;
        object.mBackObjID = net.mNetBackObjList.Count() - 1;
    }
}
