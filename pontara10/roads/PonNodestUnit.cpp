#include "PonNodestUnit.h"
#include "PonApproachIds.h"
#include "PonCurveUnit.h"
#include "PonSignalUnit.h"
#include <tuple>

namespace {

// Legs counter-clockwise, twice, so that a scan can run on past the end; the pedestrians' slot
// comes last.
constexpr int kCounterClockwise[18] = {1, 2, 3, 6, 9, 8, 7, 4, 5, 1, 2, 3, 6, 9, 8, 7, 4, 5};
constexpr int kNextCcwApproach[10] = {0, 2, 3, 6, 1, 5, 9, 4, 7, 8};
constexpr int kNextCwApproach[10] = {0, 4, 1, 2, 7, 5, 3, 8, 9, 6};

PointInfo TimesTen(const PointInfo& point) {
    return {MulChk(point.x, 10), MulChk(point.y, 10), MulChk(point.z, 10)};
}

} // namespace

TNode::TNode(SIM_NetworkTerrain& terrain, int node, DrawnKind drawnKind)
    : kind(drawnKind), mNodeId(node), mTCNode(terrain.GetNet().NetNode(node)), mTerrain(terrain) {
    mNodePoint = TimesTen(mTCNode->mCNodePoint);
    mNodeElevation = mNodePoint.z = std::max(mNodePoint.z, kNoElevation);
    const int radius = terrain.influenceCircle;
    boundingRect.L = SubChk(mNodePoint.x, radius);
    boundingRect.r = AddChk(mNodePoint.x, radius);
    boundingRect.t = AddChk(mNodePoint.y, radius);
    boundingRect.b = SubChk(mNodePoint.y, radius);

    for (int d = 1; d <= 9; ++d) {
        TCApproach* approach = mTCNode->GetApproach(d);
        if (!approach || !terrain.GetNet().NetNode(approach->mAppSourceNodeId)) continue;
        if (terrain.leftOut.contains(approach->mAppSourceNodeId)) continue;
        TCApproach* reverse = approach->ReverseApp();
        bool curved = approach->mApproachIsCurved;
        if (reverse && curved != (reverse->mApproachIsCurved != 0)) {
            // A street bends in both directions or in none.
            if (!curved)
                terrain.GetNet().Host().Log(
                    "Node Error",
                    "Approach " + std::to_string(d) + " of node " + std::to_string(node) +
                        " is not a curved link. Removed curve from the reverse approach.");
            approach->mApproachIsCurved = reverse->mApproachIsCurved = curved = false;
        }
        mNodeLinks[d] =
            curved ? std::make_unique<TCurvedLink>(*this, d) : std::make_unique<TLink>(*this, d);
        mNodeLinks[d]->Create();
    }
}

TNode::~TNode() = default;

void TNode::UpdateReferences() {
    mTCNode = mTerrain.GetNet().NetNode(mNodeId);
    for (int d = 1; d <= 9; ++d)
        if (TLink* link = GetLink(d)) link->mLinkApproach = mTCNode->GetApproach(d);
}

void TNode::UpdateNode() {
    UpdateReferences();
    for (const auto& link : mNodeLinks)
        if (link) link->clearDetectorInfo();
    SetLinkPedestrians();
}

void TNode::SetLinkPedestrians() {
    for (const auto& link : mNodeLinks)
        if (link) link->mLinkPedestrianNumber = 0;
    if (!mTCNode->IsIntersection()) return;
    for (const auto& approach : mTCNode->mApproachs) {
        if (!approach || approach->mAppSourceNodeId <= 0) continue;
        for (const int movement : {LN_LEFT_TURN_2, LN_LEFT_TURN, LN_RIGHT_TURN, LN_RIGHT_TURN_2}) {
            const TCLaneGroup* group = approach->GetLaneGroup(movement);
            TLink* crossed = group && group->mLaneGroupConflictPeds > 0
                                 ? GetLink(group->mDestinationApproachId)
                                 : nullptr;
            if (crossed) crossed->InreaseLinkPedestrianNumber(group->mLaneGroupConflictPeds);
        }
    }
}

// ---- neighbours and base lines ----

TLink* TNode::GetReverseLink(int d) const {
    const TNode* adjacent = mTerrain.DrawnNode(mTCNode->GetAdjacentNodeId(d));
    return adjacent ? adjacent->GetLink(mTCNode->GetReverseApproachId(d)) : nullptr;
}

int TNode::FindNeighborLinkId(int d, SIM_SideEnum side) const {
    int at = 0;
    while (at < 9 && kCounterClockwise[at] != d) ++at;
    if (at == 9) return d;
    if (side == SIM_RIGHT) {
        for (int i = at + 1; i <= at + 9 && i < 18; ++i)
            if (GetLink(kCounterClockwise[i])) return kCounterClockwise[i];
    } else {
        for (int i = at + 8; i > at; --i)
            if (GetLink(kCounterClockwise[i])) return kCounterClockwise[i];
    }
    return d;
}

int TNode::NextCcwApproachId(int d) const {
    if (!GetLink(d)) return 0;
    int next = kNextCcwApproach[d];
    while (!GetLink(next)) next = kNextCcwApproach[next];
    return next;
}

int TNode::NextCwApproachId(int d) const {
    if (!GetLink(d)) return 0;
    int next = kNextCwApproach[d];
    while (!GetLink(next)) next = kNextCwApproach[next];
    return next;
}

namespace {

LineInfo Swapped(const LineInfo& line) {
    return LineBetween(line.p2, line.p1);
}

} // namespace

LineInfo TNode::GetApproachDraftExitLine(int d) const {
    const TLink* link = GetLink(d);
    if (link && link->mLinkLanesNumberAtExit > 0) return link->GetLinkDraftExitLine();
    const TLink* reverse = GetReverseLink(d);
    if (reverse && reverse->mLinkLanesNumberAtExit > 0)
        return Swapped(reverse->GetLinkDraftEntryLine());
    const TNode* adjacent = mTerrain.DrawnNode(mTCNode->GetAdjacentNodeId(d));
    return LineBetween(adjacent ? adjacent->mNodePoint : mNodePoint, mNodePoint);
}

LineInfo TNode::GetReverceApproachDraftEntryBaseline(int d) const {
    const TLink* reverse = GetReverseLink(d);
    if (reverse && reverse->mLinkLanesNumberAtExit > 0)
        return Swapped(reverse->GetLinkDraftEntryLine());
    const TLink* link = GetLink(d);
    if (link && link->mLinkLanesNumberAtExit > 0) return link->GetLinkDraftExitLine();
    const TNode* adjacent = mTerrain.DrawnNode(mTCNode->GetAdjacentNodeId(d));
    return LineBetween(adjacent ? adjacent->mNodePoint : mNodePoint, mNodePoint);
}

LineInfo TNode::RightCurbLine(int d) const {
    LineInfo line = GetApproachDraftExitLine(d);
    OffsetLine(line, GetLink(d)->mLinkExitRightCurbeOffset);
    return line;
}

LineInfo TNode::DepartingCurbLine(int d) const {
    LineInfo line = GetReverceApproachDraftEntryBaseline(d);
    OffsetLine(line, -GetLink(d)->mLinkEntryRightCurbeOffset);
    return line;
}

void TNode::GetDiagramVectors(int d, LineInfo& diagram, int& lengthRight, LineInfo& right) const {
    const TLink& link = *mNodeLinks[d];
    diagram = link.GetDiagramVector(false);
    if (link.mRightStorageLanesNum == 0) diagram = LineBetween(diagram.p1, link.mOutlinePnts[2]);
    const int neighbour = FindNeighborLinkId(d, SIM_RIGHT);
    if (neighbour == d) {
        right = diagram;
    } else if (const TLink* reverse = GetReverseLink(neighbour)) {
        lengthRight = LineBetween(reverse->mOutlinePnts[2], reverse->mOutlinePnts[5]).length;
        right = reverse->GetDiagramVector(true);
    }
}

// ---- the steps of a build ----

bool TNode::NeedsPass(int d, bool force) const {
    const TNode* upstream = GetLink(d)->UpstreamNode();
    return force || bDirty || (upstream && upstream->bDirty);
}

bool TNode::IsTouched() const {
    for (int d = 1; d <= 9; ++d)
        if (GetLink(d) && NeedsPass(d, false)) return true;
    return bDirty;
}

void TNode::SetMedian2(bool force) {
    for (int d = 1; d <= 9; ++d)
        if (GetLink(d) && NeedsPass(d, force)) GetLink(d)->SetMedian2();
}

void TNode::SetMedian3() {
    for (const auto& link : mNodeLinks)
        if (link) link->SetMedian3();
}

bool TNode::StreetsHaveShifted() {
    bool shifted = false;
    for (int d = 1; d <= 9; ++d) {
        TLink* link = GetLink(d);
        if (!link || !NeedsPass(d, false)) continue;
        const auto place = [link] {
            return std::tuple(link->GetLinkDraftEntryLine(), link->GetLinkDraftExitLine(),
                              link->mLinkExitRightCurbeOffset, link->mLinkEntryRightCurbeOffset);
        };
        const auto before = place();
        link->SetMedian3();
        link->SetWidth();
        shifted |= place() != before;
    }
    return shifted;
}

void TNode::SetCrosswalk(bool force) {
    for (int d = 1; d <= 9; ++d)
        if (GetLink(d) && NeedsPass(d, force)) GetLink(d)->SetCrosswalk();
}

void TNode::MakeLanePaths(bool force) {
    for (int d = 1; d <= 9; ++d)
        if (GetLink(d) && NeedsPass(d, force)) GetLink(d)->MakeLinkLanePaths();
}

void TNode::CalcOutlinePts(bool force) {
    for (int d = 1; d <= 9; ++d)
        if (GetLink(d) && NeedsPass(d, force)) GetLink(d)->CalcOutlinePts();
}

IndexedArray<int32_t, 0, 9> TNode::DrawnHeights() const {
    IndexedArray<int32_t, 0, 9> heights{};
    heights[0] = mNodeElevation;
    for (int d = 1; d <= 9; ++d)
        if (const TLink* link = GetLink(d)) heights[d] = link->mLinkElevation;
    return heights;
}

void TNode::AddElevation() {
    bool raised = false, changed = false;
    TIntegerValuesSortedList& heights = mTerrain.mElevationsList;
    mNodeElevation = mNodePoint.z;
    for (int d = 1; d <= 9; ++d) {
        TLink* link = GetLink(d);
        if (!link) continue;
        link->mLinkElevation = link->zCoord;
        link->bOverpass = mTerrain.checkBoundingRect(
            link->boundingRect, mNodeId, mTCNode->GetAdjacentNodeId(d), link->mLinkElevation);
        if (link->bOverpass) {
            heights.AddIntegerValueToSortedList(link->mLinkElevation, changed);
            mNodeElevation = std::max(mNodeElevation, link->mLinkElevation);
            raised = true;
        } else {
            link->mLinkElevation = kNoElevation;
        }
    }
    bOverpass = raised || mTerrain.checkBoundingRect(boundingRect, mNodeId, 0, mNodeElevation);
    if (!bOverpass) mNodeElevation = kNoElevation;
    heights.AddIntegerValueToSortedList(mNodeElevation, changed);
}

// ---- scene ----

bool TNode::TakesPart(int d) const {
    const TLink* link = GetLink(d);
    return link && link->mLinkEntryRightCurbeOffset + link->mLinkExitRightCurbeOffset != 0;
}

Bez TNode::CornerCurve(int d, int neighbour) const {
    Bez curve{};
    curve[0] = GetLink(d)->mStopR;
    curve[3] = GetLink(neighbour)->mStopL;
    MakeJoiningBezier(curve, RightCurbLine(d), DepartingCurbLine(neighbour),
                      mTerrain.Sizes().CornerCurveHandle / 3);
    for (PointInfo& point : curve) point.z = mNodePoint.z;
    return curve;
}

void TNode::AddNodeToScene(SIM_Scene& scene, bool back, int z) {
    if (z == mNodeElevation) {
        std::vector<PointInfo> outline;
        for (const int d : {2, 3, 6, 9, 8, 7, 4, 1}) {
            if (!TakesPart(d)) continue;
            const TLink& link = *GetLink(d);
            int next = FindNeighborLinkId(d, SIM_RIGHT);
            while (next != d && !TakesPart(next)) next = FindNeighborLinkId(next, SIM_RIGHT);
            const TLink& neighbour = *GetLink(next);
            if (back && mTCNode->IsIntersectionOrBend()) {
                outline.push_back(link.mStopR);
                if (link.rightPt) {
                    outline.push_back(link.mRightJuncturePoint);
                    outline.push_back(neighbour.mStopL);
                } else if (next != d) {
                    std::array<PointInfo, 16> points{};
                    int count = 0;
                    AddBezierPoints(points, count, CornerCurve(d, next));
                    outline.insert(outline.end(), points.begin(), points.begin() + count);
                }
            } else if (!back) {
                const SceneRef curb = mTerrain.mLayers[miCurbLine];
                const int width = mTerrain.settings.sizes[miCurbLine];
                if (link.rightPt) {
                    if (link.mBuiltOutgoingRTIsland) continue;
                    scene.AddLine(curb, LayerColour, width, neighbour.mLeftJuncturePoint,
                                  link.mStopR);
                    scene.AddLine(curb, LayerColour, width, neighbour.mStopL,
                                  neighbour.mLeftJuncturePoint);
                } else if (next != d) {
                    scene.AddBezier(curb, LayerColour, width, CornerCurve(d, next));
                }
            }
        }
        if (!outline.empty()) {
            const SceneRef way = mTerrain.mLayers[miTraveledWay];
            AddPolygonAsTriangles(scene, outline, way);
            scene.AddPolyline(way, LayerColour, outline, static_cast<int>(outline.size()), 1, true);
        }
    }
    AddLinksToScene(scene, back, z);
    if (!back && kind == DrawnKind::Signalised && z == mNodeElevation + 250 * mTerrain.adjust &&
        mTerrain.settings.visible[miSignalHeads])
        static_cast<TSignalized*>(this)->DrawNodeSignalsArms(scene);
    if (!back) AddNodeNumberToScene(scene, z);
}

void TNode::AddLinksToScene(SIM_Scene& scene, bool back, int z) {
    for (const auto& link : mNodeLinks) {
        if (!link || link->mLinkApproach->GetApproachFlag(AF_HIDE_LINK)) continue;
        try {
            link->AddLinkToScene(scene, back, z);
            link->AddLinkDetailsToScene(scene, back, z);
            if (!back && z == mNodeElevation) link->DrawLinkSigns(scene);
        } catch (const ArithmeticError& problem) {
            mTerrain.ReportUndrawable(mNodeId, problem); // the other legs are drawn
        }
    }
}

void TNode::AddNodeNumberToScene(SIM_Scene& scene, int z) const {
    if (z != mNodeElevation || !mTerrain.settings.visible[miNodeNumbers]) return;
    const int height = mTerrain.settings.sizes[miNodeNumbers];
    const PointInfo at{mNodePoint.x, mNodePoint.y - height / 2, mNodePoint.z};
    scene.AddText(mTerrain.mLayers[miNodeNumbers], mTerrain.mStreetNameTextStyle, LayerColour, at,
                  0, std::to_string(mTCNode->mNodeId), height, 1, NoColour);
}
