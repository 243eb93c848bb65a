// The time-space diagram between its rows.
#include "PonApproachIds.h"
#include "PonArtListUnit.h"
#include "PonNodeSUnit.h"
#include "TimeSpacePainter.h"

namespace {

constexpr int kBand = TimeSpaceRows::kBandHeight;

// The options of one direction, and where its three colours begin.
struct Direction {
    eTSSetOpt through, lefts, linkBands;
    int colours;
    eTSSetOpt Of(BandKind kind) const { return kind == BandKind::Arterial ? through : linkBands; }
};
constexpr Direction DirectionOf(bool upward) {
    return upward ? Direction{ShowUp, ShowLeftsUp, showLinksUp, 0}
                  : Direction{ShowDown, ShowLeftsDown, showLinksDown, 3};
}

} // namespace

void TimeSpacePainter::DrawLinks(size_t i) {
    const std::vector<TTSRowInfo>& all = rows.mTSRowInfoArray;
    const auto joins = [&](size_t upper) { // whether its link leads to the next row
        const TCNode* node = upper + 1 < all.size() ? rows.NodeOf(all[upper]) : nullptr;
        return node && all[upper].mDownLinkPixels > 0 &&
               node->GetAdjacentNodeId(all[upper].mDownApproachId) == all[upper + 1].mRowNodeId;
    };
    if (all[i].mUpLinkPixels > 0 && !(i > 0 && joins(i - 1))) DrawLinkTraffic(nullptr, &all[i]);
    if (all[i].mDownLinkPixels > 0) DrawLinkTraffic(&all[i], joins(i) ? &all[i + 1] : nullptr);
}

// One of the rows is null for a link that leaves the diagram.
void TimeSpacePainter::DrawLinkTraffic(const TTSRowInfo* upper, const TTSRowInfo* lower) {
    const int top = upper ? Top(*upper) + kBand : Top(*lower) - lower->mUpLinkPixels;
    const int bottom = lower ? Top(*lower) : top + upper->mDownLinkPixels;
    const TCNode* known = rows.NodeOf(upper ? *upper : *lower);
    const int nearId = upper ? upper->mDownApproachId : lower->mUpApproachId;
    TCApproach* near = known ? known->GetApproach(nearId) : nullptr;
    TCApproach* far = near ? near->ReverseApp() : nullptr;
    if (!far || !IsVisible(top, bottom - 1)) return;

    TCApproach &up = upper ? *near : *far, &down = upper ? *far : *near;
    const LinkEnd ends[] = {{up.Node(), up, top, bottom, true},
                            {down.Node(), down, bottom, top, false}};
    for (const LinkEnd& end : ends)
        if (!options.Has(ShowBand))
            DrawFlows(end);
        else if (upper && lower)
            DrawBands(end);
    if (options.Has(ShowBlock))
        for (const LinkEnd& end : ends) DrawQueueBlocking(end);
    if (up.Node().IsIntersectionOrBend() && down.Node().IsIntersectionOrBend())
        DrawLabels(ends[0], ends[1]);
}

LinkExtent TimeSpacePainter::ExtentOf(const LinkEnd& end) const {
    return {layout.diagram.left(), layout.diagram.width(), end.otherY, end.y,
            rows.PixelsPerSecond()};
}

// ---- lines ----

void TimeSpacePainter::DrawFlows(const LinkEnd& end) {
    const Direction direction = DirectionOf(end.upward);
    const bool throughs = options.Has(direction.through),
               lefts = options.Has(direction.lefts) && end.node.IsIntersection();
    const auto draw = [&](int movement, StopRows beside) {
        pathlist.CreatePaths(end.approach, movement, rows.TimeAt(layout.diagram.width()));
        pathlist.Render(canvas, ExtentOf(end), throughs && lefts ? beside : StopRows::Any,
                        FlowColour(direction.colours + (movement == LN_LEFT_TURN ? 1 : 0)));
    };
    const auto hasVolume = [&](int movement) {
        const TCLaneGroup* group = end.approach.GetLaneGroup(movement);
        return group && group->mLGTotalVolume > 0;
    };
    if (throughs && !end.node.IsIntersection()) return draw(LN_THRU, StopRows::Any);
    const int through = ThroughMovement(end.approach);
    for (const int movement : {through, through - 1, through + 1}) {
        if (!throughs || !hasVolume(movement) || (lefts && movement == LN_LEFT_TURN)) continue;
        draw(movement, StopRows::Odd);
        break;
    }
    if (lefts && hasVolume(LN_LEFT_TURN)) draw(LN_LEFT_TURN, StopRows::Even);
}

TGreenFlowPattern TimeSpacePainter::BandOf(const LinkEnd& end, BandKind kind) const {
    TArtList artlist(net);
    TGreenFlowPattern band;
    band.CalcBandwidth(artlist, end.node.mNodeId, end.approach.mApproachId,
                       ScenarioOf(net.TSPercent), kind == BandKind::Arterial, rows.subject.LocalArt,
                       rows.subject.LocalZne);
    return band;
}

void TimeSpacePainter::DrawBands(const LinkEnd& end) {
    const Direction direction = DirectionOf(end.upward);
    for (const BandKind kind : {BandKind::Arterial, BandKind::Link}) {
        if (!options.Has(direction.Of(kind))) continue;
        pathlist.CreateBandwidthPaths(end.approach, BandOf(end, kind), kind);
        pathlist.Render(canvas, ExtentOf(end), StopRows::Any,
                        FlowColour(direction.colours + (kind == BandKind::Link ? 2 : 0)));
    }
}

// ---- blocking ----

namespace {

enum Blocking { kStarved = 1, kStorage, kSpilled };

const BlockingColours& ColoursOf(Blocking kind, const TFlowPattern& blocked) {
    if (kind == kStarved) return kStarvation;
    if (kind == kStorage) return kStorageBlocking;
    return blocked.mFlowIntervalsNumber > 1 ? kSpillback : kSpillbackUncoordinated;
}

} // namespace

void TimeSpacePainter::DrawQueueBlocking(const LinkEnd& end) {
    if (!end.node.IsSignal()) return;
    for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
        TSLaneGroup* group = SLaneGroup(end.node, end.approach.mApproachId, movement);
        if (!group || group->mLaneGroupLanesNumber <= 0) continue;
        const bool leftTurn = movement < LN_THRU;
        for (const Blocking kind : {kStarved, kSpilled, kStorage}) {
            TFlowPattern blocked;
            group->GetBlockingTime(kind, TrafficScenarioOf(net.TSPercent), blocked);
            const BlockingColours& colours = ColoursOf(kind, blocked);
            DrawBlockingPattern(blocked, end.upward ? end.y : end.y - kBand, leftTurn,
                                leftTurn ? colours.left : colours.through);
        }
        if (!leftTurn) return;
    }
}

void TimeSpacePainter::DrawBlockingPattern(const TFlowPattern& blocked, int top, bool leftTurn,
                                           const QColor& colour) {
    const int span = rows.TimeAt(layout.diagram.width());
    for (int t = 0, next = 0; t < span; t = next) {
        next = blocked.mFlowIntervalsNumber > 1
                   ? std::max(blocked.NextIntervalHigherStartTime(t), t + 1)
                   : span;
        if (blocked.GetFlowRateAtTime(t) <= 0) continue;
        const int left = layout.diagram.left() + rows.XOf(t), width = rows.XOf(next) - rows.XOf(t);
        if (leftTurn)
            for (const int y : {1, 5}) canvas.fillRect(left, top + y, width, 2, colour);
        else
            canvas.fillRect(left, top, width, kBand, colour);
    }
}

// ---- labels ----

void TimeSpacePainter::DrawLabels(const LinkEnd& upper, const LinkEnd& lower) {
    const QFont plain = canvas.font();
    QFont bold = plain;
    bold.setBold(true);
    canvas.setFont(bold);
    const int centre = layout.diagram.center().x();
    bool differentCycles = false;
    for (const LinkEnd& end : {upper, lower}) {
        const TCTimePlan* plan = end.node.Plan();
        if (!plan) continue;
        int entry = 0;
        const TCNode* next =
            net.NetNode(end.node.FindNextIntersection(end.approach.mApproachId, entry, false));
        const TCTimePlan* other = next ? next->Plan() : nullptr;
        const bool actuated = plan->TimePlanControlTypeIsActuated();
        const bool inStep =
            actuated ? other == plan : other && !other->TimePlanControlTypeIsActuated();
        if (!inStep) {
            if (actuated)
                DrawBoxedText(centre, end.upward ? end.y + ht / 2 : end.y - 3 * ht / 2, "Actuated",
                              true);
        } else if (!actuated && !other->IsIntCompatCycle(plan->mTimePlanCycle)) {
            differentCycles = true;
        } else if (options.Has(ShowBand)) {
            DrawBandLabels(end, other->mTimePlanCycle);
        }
    }
    if (differentCycles)
        DrawBoxedText(centre, (upper.y + lower.y - ht) / 2, "Different Cycle Lengths",
                      !options.Has(ShowBand));
    canvas.setFont(plain);
}

void TimeSpacePainter::DrawBandLabels(const LinkEnd& end, int nextCycle) {
    for (const BandKind kind : {BandKind::Link, BandKind::Arterial}) {
        if (!options.Has(DirectionOf(end.upward).Of(kind))) continue;
        const TGreenFlowPattern band = BandOf(end, kind);
        const QString width = (kind == BandKind::Link ? " Link Band " : " Arterial Band ") +
                              QString::number(band.FindFlowPatternTotalVolume() / 10) + " s";
        DrawBoxedText(layout.diagram.left() +
                          layout.diagram.width() * (kind == BandKind::Link ? 1 : 3) / 4,
                      end.upward ? end.y + 1 : end.y - ht - 1,
                      kApproachNames[end.approach.mApproachId] +
                          (2 * nextCycle < band.mFlowCycle ? " 1/4 Cycle Err" : width),
                      false);
    }
}

void TimeSpacePainter::DrawBoxedText(int centreX, int top, const QString& text, bool boxed) {
    const int width = canvas.fontMetrics().horizontalAdvance(text);
    const QRect place(centreX - width / 2, top, width, ht);
    if (boxed) canvas.fillRect(place.adjusted(-1, -1, 1, 1), Qt::white);
    Text(place, Qt::AlignHCenter, text);
}
