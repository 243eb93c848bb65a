#include "SimNetworkUnit.h"
#include "CommonExceptionsUnit.h"
#include "IniFile.h"
#include "PonGrapHelpUnit.h"
#include "SimHelpers.h"
#include <cmath>

namespace quillon {

namespace {

template <typename Class> std::unique_ptr<TBaseClass> MakeObject() {
    return std::make_unique<Class>();
}

const ObjClasses& SimulationClasses() {
    static const ObjClasses classes = [] {
        ObjClasses own = StoredClasses();
        own.make[OT_LG] = MakeObject<TQuillonSLaneGroup>;
        own.make[OT_SIGNAL] = MakeObject<TQuillonSSignal>;
        own.make[OT_PHASE] = MakeObject<TQuillonSPhase>;
        own.make[OT_TIME_PLAN] = MakeObject<TQuillonSTimePlan>;
        // A recorded run depends on all of an approach but its last four reserved bytes. The fields
        // that came with the HCM's 6th edition don't make a running simulation begin anew.
        own.approachCheckSum[1].to -= 4;
        own.approachQuick[1].to = offsetof(ApproachBlock, mHCM6thBaySegmentLength);
        return own;
    }();
    return classes;
}

template <typename Action> void ForEachGroup(const TCNode& node, Action action) {
    for (const auto& approach : node.mApproachs)
        for (int movement = LN_U_TURN; approach && movement <= LN_RIGHT_TURN_2; ++movement)
            if (TCLaneGroup* group = approach->GetLaneGroup(movement))
                action(static_cast<TQuillonSLaneGroup&>(*group));
}

} // namespace

// ---- lane groups, approaches, nodes ----

void TQuillonSLaneGroup::SetData(int value, eLGItem item) {
    constexpr int kMost = std::numeric_limits<int16_t>::max();
    if (item == itPhf) mPeakHourFactor = Narrow<int16_t>(value);
    if (item != itVolume) return;
    const TCNetwork& net = LaneGroupNet();
    const double growth =
        std::pow(1 + net.FTIAGrowthRate / 100.0, std::floor(net.FTIAFutureYears + 0.5));
    const double volume = std::floor(growth * (double(value) + studyTrips) + 0.5);
    if (volume > kMost)
        LogSimMovementError(net, "Load",
                            "Future volume is limited to " + std::to_string(kMost) + ".",
                            mLaneGroupNodeId, mLaneGroupDirection, mLaneGroupApproachId);
    mLaneGroupVolume = static_cast<int16_t>(std::clamp<double>(volume, 0, kMost));
}

void TQuillonSLaneGroup::Assign(TCApproach& owner, const TCLaneGroup& source) {
    TCLaneGroup::Assign(owner, source);
    studyTrips = static_cast<const TQuillonSLaneGroup&>(source).studyTrips;
}

bool TQuillonSLaneGroup::AddStudy() {
    const int stored = mLaneGroupVolume;
    studyTrips = std::exchange(iTIADevelopmentVolume, 0);
    SetData(stored, itVolume);
    return mLaneGroupVolume != stored;
}

int GetAdjSpeed(const TCApproach& approach) {
    return approach.ApproachNet().mIsMetric ? MulDiv(approach.mApproachSpeed, 1000, 360)
                                            : MulDiv(approach.mApproachSpeed, 5280, 3600);
}

int GetArterialDirection(const TCNode& node, int approach, const std::string& arterial) {
    for (const int movement : {LN_RIGHT_TURN, LN_THRU, LN_LEFT_TURN})
        if (const TCLaneGroup* group = node.GetLG(approach, movement);
            group &&
            StreetNameMatches(node.GetApproachName(group->mDestinationApproachId), arterial))
            return movement;
    for (const int movement : {LN_THRU, LN_LEFT_TURN, LN_RIGHT_TURN})
        if (node.GetLG(approach, movement)) return movement;
    return 0;
}

DataSum TQuillonSSignal::CheckSum() const {
    return TCSignal::CheckSum() + GetSignalPlan()->CheckSum();
}

void BackStoreNode(TCNode& node) {
    if (!node.IsIntersection()) return;
    ForEachGroup(node, [](TCLaneGroup& group) {
        group.volumeBackStore = group.mLaneGroupVolume;
        group.phfBackStore = group.mPeakHourFactor;
    });
    if (TQuillonSTimePlan* plan = SignalPlan(node)) plan->BackStore();
}

void RestoreNodeBack(TCNode& node, Restore what) {
    if (!node.IsIntersection()) return;
    ForEachGroup(node, [](TCLaneGroup& group) {
        group.mLaneGroupVolume = static_cast<int16_t>(group.volumeBackStore);
        group.mPeakHourFactor = static_cast<int16_t>(group.phfBackStore);
    });
    if (TQuillonSTimePlan* plan = SignalPlan(node); plan && what == Restore::VolumesAndTimings)
        plan->RestoreBack();
}

// ---- the network ----

TSNetwork::TSNetwork(ISimHost& host) : TCNetwork(SimulationClasses(), host) {}

TSNetwork::~TSNetwork() {
    try {
        TSNetwork::clear();
    } catch (const std::exception& problem) {
        Host().Log("Error", UnpackException(problem.what()).Message);
    }
}

void TSNetwork::clear() {
    if (inputs) inputs->FlushHistory(*this);
    try {
        SaveView();
    } catch (std::exception& problem) { RaisePreparedException(problem, "TSNetwork.clear"); }
    TCNetwork::clear();
}

// With the editor's view of the time: once that has moved, the simulation's window follows it
// instead. A folder that can't be written only costs the view.
void TSNetwork::SaveView() const {
    const auto view = NetworkFileName.empty() ? std::nullopt : SimHost().ViewOf(*this);
    if (!view) return;
    IniFile settings = CreateNetIniFileObject();
    const IniFile::Batch batch(settings);
    settings.WriteInteger(kViewSection, "X", view->centre.x);
    settings.WriteInteger(kViewSection, "Y", view->centre.y);
    settings.WriteInteger(kViewSection, "SCALE", view->scale);
    settings.WriteInteger(kViewSection, "X0", mNetworkScreenPoint.x);
    settings.WriteInteger(kViewSection, "Y0", mNetworkScreenPoint.y);
    settings.WriteInteger(kViewSection, "SCALE0", mFeetPer4Points);
}

int TSNetwork::LoadSNetworkFile(const std::filesystem::path& name) {
    const bool loaded = LoadFile(name) != LoadResult::Failed;
    if (inputs) inputs->LoadMapSettings();
    if (!loaded) return 0;
    hasStudy = false;
    for (TCNode* node : Nodes())
        ForEachGroup(*node, [this](TQuillonSLaneGroup& group) { hasStudy |= group.AddStudy(); });
    BackStoreAll();
    return kLoaded;
}

void TSNetwork::CopyFrom(const TSNetwork& loaded) {
    Assign(loaded);
    NetworkFileName = loaded.NetworkFileName;
    hasStudy = loaded.hasStudy;
    BackStoreAll();
}

void TSNetwork::BackStoreAll() {
    for (TCNode* node : Nodes()) BackStoreNode(*node);
}

void TSNetwork::RestoreBack(bool first) {
    for (TCNode* node : Nodes())
        RestoreNodeBack(*node, first ? Restore::VolumesAndTimings : Restore::Volumes);
    if (first) SetCheckSum();
}

bool TSNetwork::AllowQuick(const TSNetwork& other) const {
    if (mIsMetric != other.mIsMetric) return false;
    for (int id = 1; id <= std::max(mMaxNodeId, other.mMaxNodeId); ++id) {
        const TCNode *own = NetNode(id), *twin = other.NetNode(id);
        if (!own != !twin || (own && !own->AllowQuick(*twin))) return false;
    }
    return true;
}

void TSNetwork::SetCheckSum() {
    // Colours, sizes of labels and the editor's view lie between these.
    constexpr ObjClasses::ByteRange kSettings[] = {
        {offsetof(NetworkBlock, mMaxNodeId), offsetof(NetworkBlock, mAttachedDXF)},
        {offsetof(NetworkBlock, minSplitThru), offsetof(NetworkBlock, mMapNodeInfoType)},
        {offsetof(NetworkBlock, pad12), offsetof(NetworkBlock, bLoadRecalcNeededUnused)}};
    static_assert(kSettings[0].to - kSettings[0].from == 59 &&
                  kSettings[1].to - kSettings[1].from == 218 &&
                  kSettings[2].to - kSettings[2].from == 14);

    DataSum sum = 6;
    for (const auto [from, to] : kSettings)
        sum += CheckSumBytes(Bytes().data() + from, static_cast<std::size_t>(to - from));
    for (TCNode* node : Nodes()) sum += node->CheckSum();
    if (inputs) sum += inputs->CheckSum();
    storedChkSum = seedChkSum = sum;
}

} // namespace quillon
