#include "NodeTraffic.h"
#include "PonImageFileUnit.h"
#include "PonSignalUnit.h"

namespace {

constexpr int kPedestriansPlace = 5; // among the approaches: never a leg

bool TakesTurns(const TNode& node) {
    return node.kind == DrawnKind::Unsignalised || node.kind == DrawnKind::Circle;
}

} // namespace

void PathGaps::Clear() {
    for (auto* table : {&mPathPercCleared, &mPathVehGapTimes})
        for (auto& movements : *table) movements.fill(100);
}

void PathGaps::UpdateNodePathTime(int approach, int movement, int gapTime) {
    int32_t& smallest = mPathVehGapTimes[approach][movement];
    smallest = std::min(smallest, gapTime);
}

void PathGaps::UpdatePathPercCleared(int approach, int movement, int percent) {
    int32_t& smallest = mPathPercCleared[approach][movement];
    smallest = std::min(smallest, percent);
}

NodeTraffic::NodeTraffic(TNode& node, const TrafficClasses& classes) : mNode(node), mCircleVehList(classes.makeVehicleList()) {
    for (int d = 1; d <= 9; ++d)
        if (const TLink* link = node.GetLink(d)) mLinks[d] = std::make_unique<LinkTraffic>(*link, classes);
}

TSignalController* NodeTraffic::Controller() const {
    return mNode.kind == DrawnKind::Signalised ? static_cast<const TSignalized&>(mNode).OwnController() : nullptr;
}

// ---- time ----

void NodeTraffic::ClearGapTimes() {
    mCircleVehList->Clear();
    mGaps.Clear();
    ForEachLink([this](LinkTraffic& link) {
        if (mNode.kind != DrawnKind::Plain) link.mPedestrians.SetPedestrianReadiness();
        link.ClearVehicleLists();
    });
}

void NodeTraffic::ClearPeds() {
    pedWaiting5 = false;
    ForEachLink([](LinkTraffic& link) { link.mPedestrians.ClearPeds(); });
}

void NodeTraffic::SetNodeTime(int32_t time) {
    mCurApproachToApprove = 1;
    mNode.SetNodeTime(time);
}

void NodeTraffic::BeginInterval(bool clear) {
    if (TSignalController* controller = Controller()) controller->BeginInterval(clear);
}
void NodeTraffic::EndInterval() {
    if (TSignalController* controller = Controller()) controller->EndInterval();
}

std::vector<PedestrianFigure> NodeTraffic::NodePaintDynamic(int interpolation, int z) const {
    std::vector<PedestrianFigure> figures;
    if (z != mNode.mNodeElevation) return figures;
    ForEachLink([&](const LinkTraffic& link) {
        if (!link.mLink.mLinkApproach->GetApproachFlag(AF_HIDE_LINK))
            std::ranges::copy(link.mPedestrians.LinkPaintDynamic(interpolation), std::back_inserter(figures));
    });
    return figures;
}

// ---- history ----

void NodeTraffic::WriteNodeHistoryRecord(TTrafHistoryManager& history, bool for3d) {
    if (const TSignalController* controller = Controller()) controller->WriteControllerHistoryRecord(history, for3d);
    if (TakesTurns(mNode) && !for3d)
        history.AddRecord(
            SIM_UnsigNodeRecord{.node = Narrow<int16_t>(mNode.mNodeId), .approach = Narrow<uint8_t>(mCurApproachToApprove)});
    AddToHistory2(history, for3d);
    if (mNode.kind != DrawnKind::Signalised || !for3d) return;
    const auto sink = [&history](const void* bytes, int count) { history.AddRecord0(bytes, count); };
    DImageHistory lamps(sink, mNode.Terrain().settings.visible.items);
    static_cast<const TSignalized&>(mNode).DrawNodeSignalsBoxesBulbs(lamps);
}

void NodeTraffic::AddToHistory2(TTrafHistoryManager& history, bool for3d) {
    if (mNode.IsIntersection() && pedWaiting5 && !for3d) {
        SIM_PedestrianRecord record{.node = Narrow<int16_t>(mNode.mNodeId), .link = kPedestriansPlace};
        record.pedPosns[SIM_READY_PED][SIM_LEFT_TO_RIGHT] = 1;
        history.AddRecord(record);
    }
    ForEachLink([&](LinkTraffic& link) { link.mPedestrians.WriteLinkHistoryRecord(history, for3d); });
}

void NodeTraffic::ReadNodeHistoryRecord(SIM_HistoryRecordType tag, std::span<const uint8_t> bytes) {
    if (mNode.kind == DrawnKind::Signalised)
        if (const auto& controller = static_cast<const TSignalized&>(mNode).mSignalController)
            controller->ReadControllerHistoryRecord(tag, bytes);
    if (SIM_UnsigNodeRecord record; tag == SIM_UNSIG_NODE_RECORD && TakesTurns(mNode) && TakeRecord(bytes, record)) {
        if (record.approach < 1 || record.approach > 9) ThrowRangeError("approach of a node record");
        mCurApproachToApprove = record.approach;
    }
    if (SIM_PedestrianRecord record; tag == SIM_PED_LINK_RECORD && TakeRecord(bytes, record)) {
        if (record.link == kPedestriansPlace) {
            pedWaiting5 = record.pedPosns[SIM_READY_PED][SIM_LEFT_TO_RIGHT] != 0;
            return;
        }
        if (!mLinks[record.link]) ThrowRangeError("link of a pedestrian record");
        mLinks[record.link]->mPedestrians.ReadLinkHistoryRecord(record);
    }
}

// ---- statistics ----

void NodeTraffic::WriteStats(std::ostream& file) const {
    if (const TSignalController* controller = Controller()) controller->WriteStats(file);
    ForEachLink([&](const LinkTraffic& link) { link.WriteStats(file); });
}

void NodeTraffic::ReadStats(std::istream& file, int run) {
    if (TSignalController* controller = Controller()) controller->ReadStats(file, run);
    ForEachLink([&](LinkTraffic& link) { link.ReadStats(file, run); });
}

void NodeTraffic::averageRuns(int runs) {
    if (TSignalController* controller = Controller()) controller->AverageRuns(runs);
    ForEachLink([&](LinkTraffic& link) { link.AverageRuns(runs); });
}

void NodeTraffic::WriteLinkInfos(std::ostream& file) const {
    ForEachLink([&](const LinkTraffic& link) { link.WriteLinkInfos(file); });
}
