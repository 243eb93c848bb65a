#include "SimNetManagerUnit.h"
#include "LargePages.h"
#include "PonVirtualControllerUnit.h"
#include "SimNetworkUnit.h"
#include "SimSignalUnit.h"
#include "SimVehicleUnit.h"
#include "SimVehTypesUnit.h"

namespace quillon {

// Vehicles lie in memory in the order of their ids, in which every tick visits them. Room that was
// never used costs nothing.
class VehicleStore {
public:
    TVehicle* Make(SimContext& context, int id) {
        return std::construct_at(room.get() + id, context, id);
    }

private:
    struct Release {
        void operator()(TVehicle* memory) const { std::free(memory); }
    };
    const std::unique_ptr<TVehicle, Release> room{
        static_cast<TVehicle*>(AllocateLargePages(sizeof(TVehicle) * (kMaxVehicles + 1)))};
};

SIM_NetworkTerrain::SIM_NetworkTerrain(TSNetwork& network, TScheduler& scheduler,
                                       ISimWindow& window)
    : ::SIM_NetworkTerrain(network),
      gVehicleTypes(std::make_unique<TVehicleTypes>(network)), context{network, *this, scheduler,
                                                                       *gVehicleTypes, window},
      mVehicleStore(std::make_unique<VehicleStore>()) {}

SIM_NetworkTerrain::~SIM_NetworkTerrain() {
    ClearTerrain(0);
}

// ---- nodes ----

TLink* SIM_NetworkTerrain::Link(int node, int approach) const {
    const TNode* found = Node(node);
    return found ? found->GetLink(approach) : nullptr;
}

void SIM_NetworkTerrain::ClearTerrain(int32_t time) {
    ClearVehs();
    mLinksInOrder.clear();
    mSignalsInOrder.clear();
    mNodesInOrder.clear();
    for (auto& node : mNodeTraffic) node.reset();
    for (auto& node : mNodes) node.reset();
    SetNetworkTime(time);
}

void SIM_NetworkTerrain::MakeTerrainFromNetwork(bool bErrChk) {
    ClearTerrain(0);
    context.motion = MotionFor(NetIsMetric());
    gVehicleTypes->SetupConsts();
    LoadFuelTables();
    ::SIM_NetworkTerrain::MakeTerrainFromNetwork(bErrChk);
    MakeTraffic();
    UpdateTraffic();
    InitSignalHeads();
}

void SIM_NetworkTerrain::UpdateNetwork() {
    LoadFuelTables();
    for (TNode* node : Nodes()) node->road.UpdateReferences();
    for (TNode* node : Nodes()) node->road.UpdateNode();
    UpdateTraffic();
    bValidLinks = false; // the vehicles keep speeds of their routes
}

void SIM_NetworkTerrain::LoadFuelTables() {
    gFuelInfoManager.LoadInfo([this](const std::string& kind, const std::string& message) {
        context.Log(kind, message);
    });
}

void SIM_NetworkTerrain::MakeTraffic() {
    for (const auto& drawn : mNodes) {
        if (!drawn) continue;
        TNode& node = *(mNodeTraffic[drawn->mNodeId] = MakeNodeTraffic(context, *drawn));
        mNodesInOrder.push_back(&node);
        if (node.kind == DrawnKind::Signalised)
            mSignalsInOrder.push_back(static_cast<TSignalized*>(&node));
        std::ranges::copy(node.Links(), std::back_inserter(mLinksInOrder));
    }
}

void SIM_NetworkTerrain::UpdateTraffic() {
    for (TLink* link : Links()) link->Connect();
    for (TNode* node : Nodes()) node->JoinCrossing();
    for (TNode* node : Nodes()) node->UpdateNode();
}

void SIM_NetworkTerrain::GatherMemory() const {
    constexpr std::size_t kFewLinks = 200;
    if (Links().size() < kFewLinks) return;
    std::vector<const void*> objects;
    for (const TLink* link : Links()) {
        objects.insert(objects.end(), {link, &link->road, &link->app()});
        for (const auto& record : link->mDirectionsStatInfo[LN_THRU]->mIntvlStatInfoArray)
            if (record) objects.push_back(record.get());
    }
    AdviseLargePages(objects);
}

void SIM_NetworkTerrain::InitSignalHeads() {
    for (const TSignalized* signal : Signals()) {
        VirtualControllerHeads* heads = signal->drawn.VirtualHeads();
        if (heads && heads->mVirtualControllerNodeId == signal->mNodeId) heads->InitTOLVAR();
    }
}

void SIM_NetworkTerrain::UpdateNodesToNetworkTime() {
    for (TNode* node : Nodes()) node->SetNodeTime(NetworkTime());
}

// ---- vehicles ----

TVehicle* SIM_NetworkTerrain::addVehicle() {
    while (mFirstEmptySlot < kMaxVehicles && mNetworkVehArray[mFirstEmptySlot]) ++mFirstEmptySlot;
    return mNetworkVehArray[mFirstEmptySlot] ? nullptr : &VehicleInSlot(mFirstEmptySlot);
}

TVehicle& SIM_NetworkTerrain::VehicleInSlot(int id) {
    TVehicle*& vehicle = mNetworkVehArray[id];
    if (!vehicle) {
        vehicle = mVehicleStore->Make(context, id);
        mostVehs = std::max(mostVehs, id + 1);
    }
    return *vehicle;
}

void SIM_NetworkTerrain::FreeVehicle(int id) {
    if (!mNetworkVehArray[id]) return;
    std::destroy_at(std::exchange(mNetworkVehArray[id], nullptr));
    mFirstEmptySlot = std::min(mFirstEmptySlot, id);
}

void SIM_NetworkTerrain::ClearVehs() {
    for (int id = 1; id < mostVehs; ++id) FreeVehicle(id);
    mostVehs = 1;
    for (TNode* node : Nodes()) {
        node->ClearNodeLinksVehLists();
        node->ClearPeds();
        for (TLink* link : node->Links()) link->mPedestrians.ForgetIds();
    }
    bValidLinks = true;
}

void SIM_NetworkTerrain::RebuildLinkVehicleLists() {
    for (TNode* node : Nodes()) node->ClearNodeLinksVehLists();
    ForEachVehicle([](TVehicle& vehicle) {
        if (vehicle.mNodeId == 0) return;
        vehicle.AddToLink();
        vehicle.computeInternals();
    });
    bValidLinks = true;
}

SIM_NetworkTerrain::Hit SIM_NetworkTerrain::ObjectHitTest(const PointInfo& point,
                                                          int interplt) const {
    for (int id = 1; id < mostVehs; ++id)
        if (const TVehicle* vehicle = GetNetworkVehicle(id);
            vehicle && vehicle->PtOnVehicle(interplt, point))
            return {otVeh, id};
    for (const TNode* node : Nodes())
        if (Hit hit; node->PtOnSomething(point, hit.obType, hit.id)) return hit;
    return {};
}

// ---- statistics ----

void SIM_NetworkTerrain::WriteStats(std::ostream& file) const {
    for (const TNode* node : Nodes()) node->WriteStats(file);
}
void SIM_NetworkTerrain::ReadStats(std::istream& file, int run) {
    for (TNode* node : Nodes()) node->ReadStats(file, run);
}
void SIM_NetworkTerrain::WriteStatsTail(std::ostream& file) const {
    for (const TNode* node : Nodes()) node->WriteStatsTail(file);
}
void SIM_NetworkTerrain::ReadStatsTail(std::istream& file, int run) {
    for (TNode* node : Nodes()) node->ReadStatsTail(file, run);
}
void SIM_NetworkTerrain::WriteLinkInfos(std::ostream& file) const {
    for (const TNode* node : Nodes()) node->WriteLinkInfos(file);
}
void SIM_NetworkTerrain::averageRuns(int runs) {
    for (TNode* node : Nodes()) node->averageRuns(runs);
}

void SIM_NetworkTerrain::DrawStatics(SIM_Scene& scene, eMapDisplay display, bool bPrint,
                                     int ivDisplay) {
    std::vector<const TLink*> upwards(Links().begin(), Links().end()); // a bridge above its street
    std::ranges::stable_sort(upwards, {},
                             [](const TLink* link) { return link->road.mLinkElevation; });
    for (const TLink* link : upwards) link->DrawLinkStatics(scene, display, ivDisplay, bPrint);
}

} // namespace quillon
