#include "PonVolDiagramUnit.h"
#include "MapFigures.h"
#include "PonCalcNetworkUnit.h"
#include "PonNodestUnit.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"
#include <algorithm>
#include <cmath>

void TVolDiagram::Assign(const IVolDiagram& source) {
    const auto& other = static_cast<const TVolDiagram&>(source);
    mVolDiagramLineInfo = other.mVolDiagramLineInfo;
    mVolDiagramOffsetDr = other.mVolDiagramOffsetDr;
    mVolDiagramScaleDr = other.mVolDiagramScaleDr;
    mVolDiagramSetBackDr = other.mVolDiagramSetBackDr;
    mDirVolDiagramHeight = other.mDirVolDiagramHeight;
    mMapDiagramLength = other.mMapDiagramLength;
    mMapDiagramHeight = other.mMapDiagramHeight;
    rowHeight = other.rowHeight;
}

// ---- layout ----

bool TVolDiagram::IsShown() const {
    const eTextType type = Type();
    if (IsEditionDiagram(type))
        return Net().Figures() && Net().Figures()->HasResults(mVolDiagramApproach.Node());
    if (type == ttNone) return false;
    return type == ttSpeed || type == ttLanes || mVolDiagramApproach.Node().IsIntersection();
}

// Movements that share the main movement's phases share its row.
bool TVolDiagram::HasOwnPhases(int movement) const {
    const TSApproach& approach = mVolDiagramApproach;
    const TSLaneGroup& group = *approach.GetLG(movement);
    const int main = approach.FindPrimeDirection();
    const bool isProtected = group.PhaseId(SIM_PROTECTED, 0) != 0,
               isPermitted = group.PhaseId(SIM_PERMITTED, 0) != 0;
    if (!approach.IsPhaseable(movement) || (!isProtected && !isPermitted)) return false;
    const TSLaneGroup* through = approach.GetLG(main);
    if (movement == main || !through) return true;
    if (isProtected)
        return !group.HasSamePhaseIds(SIM_PERMITTED, *through, SIM_PERMITTED) ||
               !group.HasSamePhaseIds(SIM_PROTECTED, *through, SIM_PROTECTED);
    return !group.HasSamePhaseIds(SIM_PERMITTED, *through, SIM_PROTECTED) &&
           !group.HasSamePhaseIds(SIM_PERMITTED, *through, SIM_PERMITTED);
}

bool TVolDiagram::HasRow(int movement) const {
    const TSApproach& approach = mVolDiagramApproach;
    const TCNode& node = approach.Node();
    if (Type() == ttSpeed) // its rows are the link's, whatever turns there are
        return movement >= LN_LEFT_TURN && movement <= LN_RIGHT_TURN &&
               node.GetLinkMainLanesNumber(approach.mApproachId, false) > 0;
    const TSLaneGroup* group = approach.GetLG(movement);
    if (!group) return false;
    switch (Type()) {
    case ttVolumes: return group->GetVolSpec({VOL_ADJ_GROWTH}) != 0 || approach.IsLaned(movement);
    case ttSplit:
    case ttGreen:
    case ttYellow:
    case ttPhase:
        if (node.IsSignal()) return HasOwnPhases(movement);
        return !node.IsUnsig() || movement == approach.FindPrimeDirection();
    case ttVC:
    case ttDelay:
    case ttLOS:
        return node.IsIntersection() &&
               (node.IsSignal() ? group->mLGTotalVolume != 0 : CarriesTraffic(*group));
    default: return approach.IsLaned(movement);
    }
}

// Arrows alone say nothing, as where a roundabout has no delays of single movements.
bool TVolDiagram::SaysAnything() const {
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
        if (mDirVolDiagramHeight[movement] != kNoRow && !RowText(movement).empty()) return true;
    return false;
}

int TVolDiagram::LongestText() const {
    std::size_t longest = 2;
    switch (Type()) {
    case ttSplit:
    case ttGreen:
    case ttYellow: return 5;          // "000.0"
    case ttPhase: longest = 5; break; // "4.(7)"
    case ttVC:
    case ttDelay: return 5;           // "00.00"
    case ttSpeed: longest = 5; break; // "9999'"
    default: break;
    }
    for (int movement = 1; movement <= 6; ++movement)
        if (mDirVolDiagramHeight[movement] != kNoRow)
            longest = std::max(longest, RowText(movement).size());
    return static_cast<int>(longest);
}

void TVolDiagram::LayOut(int sizeOfRows) {
    const eTextType type = Type();
    if (type == ttNone) return;
    rowHeight = sizeOfRows;
    mDirVolDiagramHeight.fill(kNoRow);
    int height = 0;
    if (type == ttLanes) {
        for (const DrawnLane& lane : Lanes()) {
            int& top = mDirVolDiagramHeight[lane.group];
            if (top == kNoRow) top = height;
            height += lane.left + lane.right;
        }
        mMapDiagramLength = 2 * ArrowLength();
    } else {
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
            if (HasRow(movement)) {
                mDirVolDiagramHeight[movement] = height;
                height += rowHeight;
            }
        mMapDiagramLength = ArrowLength() + TextWidth(static_cast<std::size_t>(LongestText()));
        if (!SaysAnything()) mDirVolDiagramHeight.fill(kNoRow);
    }
    mMapDiagramHeight = std::max(height, rowHeight);
}

int TVolDiagram::RowEnd(int movement) const {
    for (int next = movement + 1; next <= LN_RIGHT_TURN_2; ++next)
        if (mDirVolDiagramHeight[next] != kNoRow) return mDirVolDiagramHeight[next];
    return mMapDiagramHeight;
}

void TVolDiagram::SetVolDiagramPosition(const LineInfo& line, bool is_switched) {
    const auto terrain = map.lock();
    LayOut(terrain ? (*terrain)->settings.sizes[miArrowDiagrams] : rowHeight);
    mVolDiagramLineInfo = line;
    mVolDiagramOffsetDr = GetVolDiagramOffsetDr(is_switched);
    mVolDiagramScaleDr = -1000;
    mVolDiagramSetBackDr = 0;
}

void TVolDiagram::FindSpaceAndScale() {
    const auto terrain = map.lock();
    TSApproach& approach = mVolDiagramApproach;
    const int d = approach.mApproachId;
    const TNode* drawn = terrain ? (*terrain)->DrawnNode(approach.Node().mNodeId) : nullptr;
    const TLink* link = drawn ? drawn->GetLink(d) : nullptr;
    if (!link) return;
    LayOut((*terrain)->settings.sizes[miArrowDiagrams]);

    LineInfo diagram, right;
    int freeOnRight = 0;
    drawn->GetDiagramVectors(d, diagram, freeOnRight, right);
    mVolDiagramLineInfo = LineBetween(link->mOutlinePnts[5], link->mOutlinePnts[2]);
    const int length = mVolDiagramLineInfo.length;

    const TCNode& node = approach.Node();
    int setBack = 0;
    LineInfo farEdge = mVolDiagramLineInfo;
    OffsetLine(farEdge, -mMapDiagramHeight);
    PointInfo meeting;
    if (right.length > 0 && LineIntersection(farEdge, right, meeting) &&
        PointToStation(right, meeting).station > 0)
        setBack = PointToStation(farEdge, meeting).station;
    if (node.IsUnsig() && approach.mApproachUnsigType != UNSIGNAL_FREE)
        setBack = 2 * (*terrain)->Sizes().TurnCurveSize;
    setBack = std::clamp(setBack, 0, length / 2);
    const int neighbour = node.FindNeighborApproachId(d, true);
    const TCNode* beside =
        neighbour != d ? node.GetNodeNet().NetNode(node.GetAdjacentNodeId(neighbour)) : nullptr;
    if (beside && beside->IsIntersection() && freeOnRight < 2 * mMapDiagramLength)
        setBack = Round(setBack + 2.5 * rowHeight);

    mVolDiagramOffsetDr = 0;
    mVolDiagramSetBackDr = setBack;
    mVolDiagramScaleDr = 1000;
    approach.bvolDiagMoved = false;
    const TCNode* source = node.GetNodeNet().NetNode(approach.mAppSourceNodeId);
    if (!source || !source->IsIntersectionOrBend()) return;
    const int room = source->IsIntersection() ? length * 8 / 10 : length;
    if (room < mMapDiagramLength)
        mVolDiagramScaleDr = std::max(MulDiv(std::max(room, 50), 1000, mMapDiagramLength), 700);
}

// ---- places ----

PointInfo TVolDiagram::At(const LineInfo& line, int offset, int u, int v) const {
    return StationToPoint(line, {MulDiv(u, mVolDiagramScaleDr, 1000) + mVolDiagramSetBackDr,
                                 offset - MulDiv(v, mVolDiagramScaleDr, 1000)});
}

std::array<PointInfo, 4> TVolDiagram::GetVolDiagramPolygon(const LineInfo& line, int offset) const {
    return {At(line, offset, 0, 0), At(line, offset, mMapDiagramLength, 0),
            At(line, offset, mMapDiagramLength, mMapDiagramHeight),
            At(line, offset, 0, mMapDiagramHeight)};
}

bool TVolDiagram::HitTest(const PointInfo& point, DirectionEnum& movement) const {
    movement = LN_NONE;
    if (!IsShown() || mVolDiagramLineInfo.length == 0) return false;
    const StationInfo at = PointToStation(mVolDiagramLineInfo, point);
    const int u = MulDiv(at.station - mVolDiagramSetBackDr, 1000, mVolDiagramScaleDr);
    const int v = MulDiv(mVolDiagramOffsetDr - at.offset, 1000, mVolDiagramScaleDr);
    if (u < 0 || u > mMapDiagramLength || v < 0 || v > mMapDiagramHeight) return false;
    for (int row = LN_U_TURN; row <= LN_RIGHT_TURN_2; ++row)
        if (mDirVolDiagramHeight[row] != kNoRow && v >= mDirVolDiagramHeight[row])
            movement = static_cast<DirectionEnum>(row);
    return movement != LN_NONE;
}

void TVolDiagram::ShowHotSpot(DirectionEnum movement, WorldInfo world) const {
    for (int32_t* side : {&world.mWorldLeft, &world.mWorldTop, &world.mWorldRight,
                          &world.mWorldBottom, &world.mWorldToOutputDiv})
        *side = MulChk(*side, 10); // from the network's units to the drawing's
    const int edge = rowHeight / 12, left = -edge, right = mMapDiagramLength + edge;
    const int top = std::max(mDirVolDiagramHeight[movement], 0) - edge,
              bottom = RowEnd(movement) + edge;
    const std::array<PointInfo, 4> corners{At(left, top), At(left, bottom), At(right, bottom),
                                           At(right, top)};
    PaintDevice& device = *world.mWorldOutputHandle;
    const PaintPen formerPen = device.Pen();
    const Colour formerBrush = device.Brush();
    device.SetPen(
        {.colour = 0xFFFFFF, .width = 0, .style = PenStyle::Clear, .operation = RasterOp::Invert});
    device.SetBrush(0xFFFFFF);
    DrawWorldPolygon(world, corners);
    device.SetPen(formerPen);
    device.SetBrush(formerBrush);
}
