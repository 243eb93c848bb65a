#include "CodePageText.h"
#include "IniFile.h"
#include "NetworkFileFormats.h"
#include "PonBufferedFile.h"
#include "PonDetectTemplUnit.h"
#include "PonDXFColors.h"
#include "PonDXFUnit.h"
#include "PonNetworkUnit.h"
#include "PonNodeUnit.h"
#include "RecordFinder.h"
#include <algorithm>

namespace {

// The version that a file's header stands for, until the network's record says it; 0 for no network
// file.
int16_t HeaderVersion(const std::string& header) {
    const auto* format = std::ranges::find_if(
        kFileFormats, [&](const FormatInfo& one) { return header == one.header; });
    if (format != kFileFormats.end()) return format->version;
    return header == kOldestHeader ? 40 : 0;
}

} // namespace

TCNetwork::LoadResult TCNetwork::LoadFile(const std::filesystem::path& name) {
    if (name.empty()) return LoadResult::Failed;
    const std::string shownName = FromDisplay(name.string());
    std::error_code ignored;
    if (!std::filesystem::exists(name, ignored)) {
        mHost->Warn("File '" + shownName + "' does not exist.");
        return LoadResult::Failed;
    }
    const BusyHost busy(*mHost, "Loading File");
    DBufferedFile file;
    if (file.OpenRead(name) != 0) {
        mHost->Warn("File '" + shownName + "' can't be opened or read.");
        return LoadResult::Failed;
    }
    std::string header;
    file.ReadString(header);
    const int16_t version = HeaderVersion(header);
    if (version == 0) {
        mHost->Log("Load", "Unrecognized File Format " + shownName);
        return LoadResult::Failed;
    }

    mHost->FreeViews();
    clear();
    mNetworkFileVersion = version;
    RecordReader reader{*this, file, nullptr, 0};
    try {
        ReadObjects(reader);
        const int recordsEnd = file.Tell();
        ReadTail(file);
        NetworkFileName = name;
        const auto tiles = IsQuillon() ? MapTiles::Keep : MapTiles::Skip;
        if (mNetworkFileVersion >= 70)
            mNetBackObjList.ReadFromSTX(CreateNetIniFileObject(), kBackgroundSection, *mHost,
                                        tiles);
        AttachOldBitmap();
        DetachOldDrawing(file, recordsEnd);
        UpgradeSettings();
        RepairNodes(reader);
        RepairLinks(reader);
    } catch (const std::exception& problem) {
        mHost->Log("Load", problem.what());
        clear();
        mHost->Warn("File Read Error " + shownName);
        return LoadResult::Failed;
    }
    mHost->FetchMapTiles(*this);
    mNetworkIsChanged = false;
    bToBackup = true;
    bLoadRecalcNeededUnused = true;
    bMOEsCalcedUnused = false;
    if (reader.dropped == 0 && !file.Failed()) return LoadResult::Loaded;
    mHost->Warn("File '" + shownName + "' is damaged. What could be read of it is shown.");
    return LoadResult::Damaged;
}

// ---- the records ----

void TCNetwork::ReadNetworkRecord(RecordReader& reader, int size) {
    TBaseClass::CreateFromFile(reader, size);
    reader.file.ReadString(FileDesc);
    reader.file.ReadString(analyst);
    reader.file.ReadString(altern);
    TSShowOptions = sTSSetOpts::FromBits(TSShowOptions).Without(ShowBand).ToBits();
    if (TSPercent >= tsMax) TSPercent = ts50;
    RepairSettings();
}

void TCNetwork::ReadObjects(RecordReader& reader) {
    RecordFinder records(reader);
    RecordHeader header;
    bool ownTemplates = false;
    while (records.Next(header)) {
        if (header.type == OT_END_FILE) return;
        if (header.type == OT_NET) {
            ReadNetworkRecord(reader, header.size);
            continue;
        }
        if (header.type == OT_DETECT_TEMPLATE && !std::exchange(ownTemplates, true))
            detectTemplates.clear();
        try {
            std::unique_ptr<TBaseClass> object = Make(static_cast<eObjType>(header.type));
            TBaseClass& created = *object;
            created.CreateFromFile(reader, header.size);
            if (records.IsCutShort())
                reader.Drop("a record that the file's end cuts short");
            else
                created.Install(std::move(object), reader);
        } catch (const TPonError& problem) {
            reader.Drop("a record with a wrong value, " + problem.Message);
        }
    }
    reader.Drop("what should follow up to the end of the records");
}

// ---- what a damaged file may hold where others rely on it ----

// Values that no window accepts, and with which nothing can be calculated, give way to the
// defaults.
static void RepairValues(NetworkBlock& net, const NetworkBlock& defaults) {
#define KEEP_WITHIN(field, least, most)                                                            \
    if (!(net.field >= (least) && net.field <= (most)))                                            \
    net.field = defaults.field // packed: no references
#define KEEP_DIFFERENCE(field) KEEP_WITHIN(field, -1000, 1000)
    constexpr int kLastDay = 2'958'465; // of the year 9999
    KEEP_WITHIN(refCycle, 1, 10000);
    KEEP_WITHIN(mAnalysisPeriodMins, 1, 10000);
    KEEP_WITHIN(mVehLength, 1, 10000);
    KEEP_WITHIN(mPedSpeed, 0.01, 1000);
    KEEP_WITHIN(defCross, 0, 100000);
    KEEP_WITHIN(defTaper, 0, 100000);
    KEEP_WITHIN(defLostTimeAdjust, -1000, 1000);
    KEEP_WITHIN(dataDateDisp, -kLastDay, kLastDay);
    KEEP_WITHIN(FTIAFutureYears, -1000, 1000);
    KEEP_WITHIN(FTIAGrowthRate, -100, 1000);
    KEEP_DIFFERENCE(mHeavyVehLenCoeffAdd);
    KEEP_DIFFERENCE(mCriticalGapDiff);
    KEEP_DIFFERENCE(mFollowUpTimeDiff);
    KEEP_DIFFERENCE(mFollowUpTimeDiff_shared);
    KEEP_DIFFERENCE(mStopThresholdSpeedDiff);
    KEEP_DIFFERENCE(mCriticalMergeGapDiff);
    KEEP_DIFFERENCE(mHCM2010IterationNumberDiff);
    KEEP_DIFFERENCE(mHCM2010DecelerationRateDiff);
    KEEP_DIFFERENCE(mHCM2010AccelerationRateDiff);
    KEEP_DIFFERENCE(mHCM2010DistBetweenStoredVehDiff);
    KEEP_DIFFERENCE(mLeftTurnEquivalencyFactorDiff);
    KEEP_DIFFERENCE(mRightTurnEquivalencyFactorDiff);
    KEEP_DIFFERENCE(mHeavyVehEquivalencyFactorDiff);
    KEEP_DIFFERENCE(mHCM6thIterationNumberDiff);
    KEEP_DIFFERENCE(mHCM6thDecelerationRateDiff);
    KEEP_DIFFERENCE(mHCM6thAccelerationRateDiff);
    KEEP_DIFFERENCE(mHCM6thDistBetweenStoredVehDiff);
    KEEP_DIFFERENCE(mHCM6thLeftTurnEquivalencyFactorDiff);
    KEEP_DIFFERENCE(mHCM6thRightTurnEquivalencyFactorDiff);
    KEEP_DIFFERENCE(mHCM6thHeavyVehEquivalencyFactorDiff);
#undef KEEP_DIFFERENCE
#undef KEEP_WITHIN
    for (int32_t* place : {&net.mNetMinX, &net.mNetMaxX, &net.mNetMinY, &net.mNetMaxY,
                           &net.mNetworkScreenPoint.x, &net.mNetworkScreenPoint.y})
        *place = std::clamp(*place, -2 * kWorldLimit, 2 * kWorldLimit);
}

void TCNetwork::RepairSettings() {
    const TCNetwork defaults(*mClasses, *mHost);
    RepairValues(*this, defaults);
    mMaxNodeId = std::clamp(mMaxNodeId, 0, kMaxNodeId);
    if (mDefaultMainStreetOrientation < 0 || mDefaultMainStreetOrientation > 1)
        mDefaultMainStreetOrientation = 0;
    if (mDefaultControl > NTCIP_CONTROLLER_TYPE) mDefaultControl = PRETIMED_CONTROLLER_TYPE;
    if (DefRefTo > ref170) DefRefTo = refGreen;
    if (defRefPhase < 0 || defRefPhase % 100 > kMaxPhaseId || defRefPhase / 100 > kMaxPhaseId)
        defRefPhase = defaults.defRefPhase;
    for (int orientation = 0; orientation <= 1; ++orientation)
        for (int approach = 1; approach <= 9; ++approach)
            for (int movement = 0; movement <= 1; ++movement) {
                int32_t& phase = mTemplateMovementPhaseIds[orientation][approach][movement];
                if (phase < 0 || phase > kMaxPhaseId)
                    phase = defaults.mTemplateMovementPhaseIds[orientation][approach][movement];
            }
}

void TCNetwork::RepairNodes(RecordReader& reader) {
    int highest = 0;
    for (TCNode* node : Nodes()) {
        highest = node->mNodeId;
        if (node->IsSignal() && !node->Plan()) {
            reader.Drop("the timing plan of node " + std::to_string(node->mNodeId));
            static_cast<TCSignal&>(*node).MakeOwnPlan();
        }
        try {
            if (mNetworkFileVersion <= 70) node->UpdatetoVer7();
        } catch (const ArithmeticError& problem) {
            reader.Drop("what version 7 needs of node " + std::to_string(node->mNodeId) + ", " +
                        problem.Message);
        }
    }
    mMaxNodeId = std::max(mMaxNodeId, highest);
}

namespace {

// The node at which a street begins whose number at this end is spoilt: it still names this end.
int FindSource(const TCNetwork& net, const TCNode& node, int slot) {
    for (TCNode* other : net.Nodes())
        for (int d = 1; other != &node && d <= 9; ++d)
            if (other->GetAdjacentNodeId(d) == node.mNodeId &&
                other->GetReverseApproachId(d) == slot &&
                node.FindApproachIdFromNode(other->mNodeId) == 0)
                return other->mNodeId;
    return 0;
}

// A number that no node has and no street asks for; 0 when there is none.
int UnaskedNodeId(const TCNetwork& net) {
    std::vector<bool> asked(kMaxNodeId + 1);
    for (TCNode* node : net.Nodes())
        for (int d = 1; d <= 9; ++d)
            asked[static_cast<std::size_t>(node->GetAdjacentNodeId(d))] = true;
    for (int id = 1; id <= kMaxNodeId; ++id)
        if (!asked[static_cast<std::size_t>(id)] && !net.NetNode(id)) return id;
    return 0;
}

// Where the far node stood is lost with it; the leg still knows its length and, roughly, its
// direction.
void GiveEnd(TCNode& node, int slot, int endId) {
    TCApproach& leg = *node.GetApproach(slot);
    const int east = (slot - 1) % 3 - 1, north = (slot - 1) / 3 - 1; // slots lie as on a keypad
    const int shortest = 100 * node.GetNodeNet().MetricCoeff();
    const double step = std::clamp(leg.InputApproachLinkDistance(), shortest, 500 * shortest) /
                        std::hypot(east, north);
    TCNode& end = node.GetNodeNet().Build(OT_NODE, endId);
    end.mCNodePoint = {node.mCNodePoint.x + Round(east * step),
                       node.mCNodePoint.y + Round(north * step), node.mCNodePoint.z};
    LimitToWorld(end.mCNodePoint);
    leg.mApproachIsCurved = false;
    if (endId != leg.mAppSourceNodeId) node.ChangeAdjacentNode(leg.mAppSourceNodeId, endId);
    end.AddApproachFromNode(node.mNodeId, 0, false);
    end.GetApproach(end.FindApproachIdFromNode(node.mNodeId))->mApproachName = leg.mApproachName;
}

// A leg whose far node was lost keeps its lanes, volumes and phases, and with them its intersection
// stays what it was.
void EndLooseLegs(TCNetwork& net, RecordReader& reader) {
    std::vector<std::pair<TCNode*, int>> loose;
    for (TCNode* node : net.Nodes())
        for (int d = 1; d <= 9; ++d)
            if (const int far = node->GetAdjacentNodeId(d);
                far != 0 && !net.NetNode(far) && node->FindApproachIdFromNode(far) == d)
                loose.emplace_back(node, d);
    for (const auto& [node, slot] : loose) {
        const int far = node->GetAdjacentNodeId(slot);
        reader.Drop("an end of the street from node " + std::to_string(far) + " to node " +
                    std::to_string(node->mNodeId));
        if (const int source = FindSource(net, *node, slot))
            node->ChangeAdjacentNode(far, source);
        else if (const int endId = net.NetNode(far) ? UnaskedNodeId(net) : far)
            GiveEnd(*node, slot, endId);
    }
}

} // namespace

// A street has two ends. One without the other, or one that leads nowhere, would break whoever
// follows it.
void TCNetwork::RepairLinks(RecordReader& reader) {
    constexpr int kMostLegs = 8;
    EndLooseLegs(*this, reader);
    for (TCNode* node : Nodes())
        for (int d = 1; d <= 9; ++d) {
            const int id = node->mNodeId, far = node->GetAdjacentNodeId(d);
            if (far == 0) continue;
            TCNode* other = NetNode(far);
            const bool sound = other && far != id && node->FindApproachIdFromNode(far) == d;
            if (sound && other->FindApproachIdFromNode(id) != 0) continue;
            reader.Drop("an end of the street from node " + std::to_string(far) + " to node " +
                        std::to_string(id));
            if (sound && other->NumberOfNotNilApproaches() < kMostLegs)
                other->AddApproachFromNode(id, 0, false);
            else
                node->RemoveApproach(d);
        }
    // An intersection of no kind has no results of its own to give.
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (const TCNode* node = NetNode(id);
            node && node->IsIntersection() && !node->IsSignal() && !node->IsUnsig())
            Rebuild(node->NumberOfNotNilApproaches() < 3 ? OT_NODE : OT_UNSIG, id);
}

// ---- older versions ----

void TCNetwork::AttachOldBitmap() {
    if (!mAttachedBitmapOld) return;
    mAttachedBitmapOld = false;
    if (bmpPixelScale == 0) return;
    const double scale = static_cast<double>(bmpWorldScale) / bmpPixelScale;
    mNetBackObjList.GetOrAddBackObj(ToDisplay(BitmapFilename()))
        .SetBackObjBitmap(bmpPtWorld.x - bmpPtPixels.x * scale,
                          bmpPtWorld.y - bmpPtPixels.y * scale, bmpPtWorld.x, bmpPtWorld.y, scale,
                          -scale);
}

namespace {

// A name beside the network's file that nothing has yet.
std::filesystem::path FreeDrawingName(const std::filesystem::path& network) {
    std::filesystem::path name = std::filesystem::path(network).replace_extension(".dxf");
    for (int number = 2; std::filesystem::exists(name); ++number)
        name.replace_filename(network.stem().string() + " " + std::to_string(number) + ".dxf");
    return name;
}

} // namespace

// Files of version 6 could carry a drawing; it becomes a file of its own.
void TCNetwork::DetachOldDrawing(DBufferedFile& file, int recordsEnd) {
    if (!mAttachedDXF && !mAttachedDXFOld) return;
    mAttachedDXF = mAttachedDXFOld = false;
    const std::filesystem::path name = FreeDrawingName(NetworkFileName);
    const std::string shownName = FromDisplay(name.string());
    if (!mHost->Ask("dxfsave",
                    "DXF Image embedded in Version 6 file will be written to file " + shownName))
        return;

    // It stands behind the records; where lines of text or an empty one come first, behind those.
    const int textEnd = file.Tell();
    char first = 0;
    file.Seek(recordsEnd);
    file.Read(&first, 1);
    file.Seek(mTIALines || mReservedLines || first == '\r' || first == '\n' ? textEnd : recordsEnd);
    const auto scene = std::make_shared<SIM_BackScene>();
    mHost->Status("Loading embedded DXF");
    scene->ReadScene(file);
    mHost->Status("Saving DXF to file.");
    if (scene->DXFOut(name, MetDec()) != 0) {
        mHost->Warn("File Write Error " + shownName);
        return;
    }
    TBackObj& drawing = mNetBackObjList.GetOrAddBackObj(name);
    drawing.mBackObjScene = scene;
    drawing.ExtendBackObjToBackScene();
}

void TCNetwork::UpgradeSettings() {
    const int version = mNetworkFileVersion;
    if (version < 50) {
        mPedSpeed = mIsMetric ? 1.2 : 4.0;
        dataDate = dataDateFrom = dataDateTo = -1;
    }
    if (version < 62) {
        crNames = DXFColorToRGB(aclNamesOld);
        crLink = DXFColorToRGB(aclLinkOld);
        crDiag = DXFColorToRGB(aclDiagOld);
        if (mAnalysisPeriodMins == 0) mAnalysisPeriodMins = 15;
        if (refCycle == 0) refCycle = 120;
        TSShowOptions |= sTSSetOpts{ShowBlock, tsPrintColor}.ToBits();
        defInhibit = true;
    }
    if (version < 70) {
        defLostTimeAdjust = 0;
        defCross = 16 * MetricCoeff();
        defTaper = 25 * MetricCoeff();
        mDefEnterBlockedIntersection = 0;
    }
    if (version < 72 || !AreMOEsValid()) ResetEmissionFactors();
    ResetDisplaySizes();
}
