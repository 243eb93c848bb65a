#include "TimeSpaceRows.h"
#include "ActivityLog.h"
#include "PonArtListUnit.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeSUnit.h"
#include "PonVehPathsUnit.h"
#include <set>

namespace {

bool ComesFromAbove(int approach) { // eastbound or southbound, more or less
    return approach == 4 || approach >= 7;
}

bool GetsARow(const TCNode* node) {
    return node && node->IsIntersectionOrBend();
}

int StraightOn(const TCNode& node, int approach) {
    return approach > 0 ? node.FindClassicThruApproachId(approach) : 0;
}

} // namespace

// ---- choosing the rows ----

void TimeSpaceRows::BuildRows(int unitsPerInch) {
    vertScale = std::max(unitsPerInch, 1);
    mTSRowInfoArray.clear();
    const TCNode* node = net.NetNode(subject.LocalI);
    if (!subject.LocalArt.empty())
        AddNamedArterial();
    else if (node && subject.LocalD == 0)
        AddThroughPairs(*node);
    else if (node && ComesFromAbove(subject.LocalD))
        AddChain(node->mNodeId, subject.LocalD);
    else if (node)
        AddChain(node->GetAdjacentNodeId(subject.LocalD),
                 node->GetReverseApproachId(subject.LocalD));
}

void TimeSpaceRows::AddNamedArterial() {
    for (int id = net.mMaxNodeId; id >= 1; --id) {
        const TCNode* node = net.NetNode(id);
        if (!node || !node->IsIntersection() || !net.NodeInZone(id, subject.LocalZne)) continue;
        for (const int d : {4, 7, 8, 9})
            if (node->GetAdjacentNodeId(d) > 0 &&
                StreetNameMatches(node->GetApproachName(d), subject.LocalArt))
                return AddChain(id, d);
    }
}

void TimeSpaceRows::AddChain(int start, int approach) {
    if (!net.NetNode(start) || approach == 0) return;
    TArtList artlist(net);
    artlist.BuildArterialList(start, approach, subject.LocalArt,
                              subject.LocalArt.empty() ? "%any%" : subject.LocalZne);
    // Of a ring, one round
    std::set<std::pair<int, int>> passed;
    const auto isNew = [&](int j) {
        return passed.emplace(artlist.node(j).nde, artlist.GetNodeArterialForwardAppId(j)).second;
    };
    int first = artlist.Start(), end = first;
    while (end < artlist.Count() && isNew(end)) ++end;
    while (first > 0 && isNew(first - 1)) --first;
    for (int j = first; j < end; ++j) {
        const TCNode* node = artlist.GetArterialNode(j);
        if (!GetsARow(node)) continue;
        const int in = artlist.GetNodeArterialForwardAppId(j),
                  out = artlist.GetNodeArterialBackwardAppId(j);
        const int straightOn = StraightOn(*node, in);
        // or begins: then it has a row for its way out
        const bool turns = out > 0 && out != straightOn;
        if (in > 0) AddDiagramRow(*node, {in, true}, {straightOn, !turns}, Group::Same);
        if (turns)
            AddDiagramRow(*node, {StraightOn(*node, out), false}, {out, true},
                          in > 0 ? Group::New : Group::Same);
    }
}

void TimeSpaceRows::AddThroughPairs(const TCNode& node) {
    for (int d = 1; d <= 9; ++d) {
        const int opposite = node.GetAdjacentNodeId(d) > 0 ? StraightOn(node, d) : -1;
        if (opposite != 0 && opposite < d) continue;
        const int up = ComesFromAbove(d) ? d : opposite, down = up == d ? opposite : d;
        const TCNode *above = net.NetNode(node.GetAdjacentNodeId(up)),
                     *below = net.NetNode(node.GetAdjacentNodeId(down));
        if (const int back = node.GetReverseApproachId(up); GetsARow(above))
            AddDiagramRow(*above, {StraightOn(*above, back), false}, {back, true}, Group::New);
        AddDiagramRow(node, {up, true}, {down, true}, GetsARow(above) ? Group::Same : Group::New);
        if (const int back = node.GetReverseApproachId(down); GetsARow(below))
            AddDiagramRow(*below, {back, true}, {StraightOn(*below, back), false}, Group::Same);
    }
}

void TimeSpaceRows::AddDiagramRow(const TCNode& node, Side up, Side down, Group group) {
    constexpr int kTopMargin = 20, kBetweenGroups = 40, kLongest = 32000;
    if (mTSRowInfoArray.size() == kMostRows)
        return AddToActivityLog(
            "TimeSpace", "More than " + std::to_string(kMostRows) +
                             " intersections for Time Space diagram, the intersection is skipped");
    const int shortest =
        sTSSetOpts::FromBits(net.TSShowOptions).Has(tsSquashShort) ? 0 : Round(2.2 * TextPixels());
    const auto pixels = [&](Side side) {
        const TCApproach* link = side.withLink ? node.GetApproach(side.approach) : nullptr;
        return link ? std::max(MulDiv(std::min(link->InputApproachLinkDistance(), kLongest), ppi,
                                      vertScale),
                               shortest)
                    : 0;
    };
    TTSRowInfo row{node.mNodeId, up.approach, down.approach, 0, pixels(up), pixels(down)};
    if (mTSRowInfoArray.empty()) {
        row.mRowY = row.mUpLinkPixels + kTopMargin;
    } else {
        const TTSRowInfo& above = mTSRowInfoArray.back();
        row.mRowY = above.mRowY + kBandHeight + above.mDownLinkPixels +
                    (group == Group::New ? row.mUpLinkPixels + kBetweenGroups : 0);
    }
    mTSRowInfoArray.push_back(row);
}

// ---- delays ----

void TimeSpaceRows::RecalcDelays() {
    if (sTSSetOpts::FromBits(net.TSShowOptions).Has(ShowDelays))
        for (TTSRowInfo& row : mTSRowInfoArray) CalcRowDelays(row);
}

void TimeSpaceRows::CalcRowDelays(TTSRowInfo& row) const {
    row.mUpDelays = row.mDownDelays = {};
    TSSignal* signal = SignalOf(row);
    if (!signal) return;
    net.CalcNetMOEs(row.mRowNodeId);
    ForEachLaneGroup(*signal, [&](TSLaneGroup& group) {
        const int d = group.mLaneGroupApproachId;
        if (group.mLGTotalVolume <= 0 || (d != row.mUpApproachId && d != row.mDownApproachId))
            return;
        DelayInfo delays;
        group.CalcLGDelays(delays);
        (d == row.mUpApproachId ? row.mUpDelays : row.mDownDelays)[group.mLaneGroupDirection] =
            Round(delays.mTotalDelay);
    });
    std::string level;
    signal->GetIntLOS(row.mIntDelay, level);
}

// ---- questions ----

std::string TimeSpaceRows::Caption() const {
    const std::string title = "Time-Space Diagram";
    if (!subject.LocalArt.empty())
        return title + " - " + subject.LocalArt +
               (subject.LocalZne == "%any%" ? "" : "(Zone: " + subject.LocalZne + ")");
    const TCNode* node = net.NetNode(subject.LocalI);
    if (!node) return title;
    return title + " - " +
           (subject.LocalD > 0 ? node->GetApproachName(subject.LocalD) : node->GetIntName(false));
}

int TimeSpaceRows::TextPixels() const {
    constexpr int kPoints = 13;
    return MulDiv(kPoints, ppi, 72);
}

int TimeSpaceRows::DiagramHeight() const {
    constexpr int kBottomMargin = 16;
    if (mTSRowInfoArray.empty()) return 0;
    const TTSRowInfo& last = mTSRowInfoArray.back();
    return last.mRowY + kBandHeight + kBottomMargin +
           (last.mDownLinkPixels > 0 ? last.mDownLinkPixels : TextPixels());
}

std::optional<size_t> TimeSpaceRows::RowAt(int y) const {
    for (size_t i = mTSRowInfoArray.size(); i-- > 0;)
        if (y >= mTSRowInfoArray[i].mRowY && y < mTSRowInfoArray[i].mRowY + kBandHeight) return i;
    return std::nullopt;
}

TCNode* TimeSpaceRows::NodeOf(const TTSRowInfo& row) const {
    return net.NetNode(row.mRowNodeId);
}

TSSignal* TimeSpaceRows::SignalOf(const TTSRowInfo& row) const {
    TSSignal* signal = AsSignal(NodeOf(row));
    return signal && signal->SPlan() ? signal : nullptr;
}

namespace {
int SecondsPerInch(const TCNetwork& net) {
    return std::clamp<int>(net.mTimeSpaceHorzScale, 16, 192); // a file may hold anything
}
} // namespace

int TimeSpaceRows::TimeAt(int x) const {
    return MulDiv(x, 10 * SecondsPerInch(net), ppi);
}

int TimeSpaceRows::XOf(int time) const {
    return MulDiv(time, ppi, 10 * SecondsPerInch(net));
}

double TimeSpaceRows::PixelsPerSecond() const {
    return static_cast<double>(ppi) / SecondsPerInch(net);
}

int ThroughMovement(const TCApproach& approach) {
    const int onward = approach.Node().FindClassicThruApproachId(approach.mApproachId);
    const int movement = onward > 0 ? approach.FindDirectionToApproach(onward) : 0;
    return movement > 0 ? movement : LN_THRU;
}

int SignalledMovement(const TSApproach& approach) {
    const int through = ThroughMovement(approach);
    for (const int step : {0, -1, 1, -2, 2, -3})
        if (const int movement = through + step;
            movement >= LN_U_TURN && movement <= LN_RIGHT_TURN_2)
            if (const TSLaneGroup* group = approach.GetLG(movement);
                group && (group->mLGPhaseIds[0] != 0 || group->IsFree()))
                return movement;
    return through;
}

// ---- phases under the mouse ----

namespace {

// Those of the row's main movements and of the left turns beside them: first of its up approach,
// then of its down approach.
std::vector<int> PhasesOfRow(const TSSignal& signal, const TTSRowInfo& row) {
    std::vector<int> phases;
    for (const int d : {row.mUpApproachId, row.mDownApproachId}) {
        const TSApproach* approach = SApproach(signal, d);
        const int main = approach ? SignalledMovement(*approach) : 0;
        for (const int movement : {main, main - 1})
            if (const TSLaneGroup* group = SLaneGroup(signal, d, movement))
                for (int slot = 0; slot < kMaxLGPhases && group->mLGPhaseIds[slot] != 0; ++slot)
                    if (group->mLGPhaseIds[slot] > 0) phases.push_back(group->mLGPhaseIds[slot]);
    }
    return phases;
}

int Distance(int time, int to, int cycle) { // the shorter way round
    const int ahead = ModCycle(time - to, cycle);
    return std::min(ahead, cycle - ahead);
}

} // namespace

int FindSplitPhase(const TSSignal& signal, const TTSRowInfo& row, int time) {
    constexpr int kNear = 20;
    const TSTimePlan& plan = *signal.SPlan();
    IndexedArray<int, 0, 4> ending{}, starting{}; // by ring
    for (int id = 1; id <= kMaxPhaseId; ++id)
        if (const TSPhase* phase = plan.GetPhaseObject(id); phase && plan.mTimePlanRings[id] > 0) {
            if (Distance(time, phase->GetExtendedSplitFinishTime(), plan.mTimePlanCycle) <= kNear)
                ending[plan.mTimePlanRings[id]] = id;
            if (Distance(time, phase->mPhaseOffset, plan.mTimePlanCycle) <= kNear)
                starting[plan.mTimePlanRings[id]] = id;
        }
    int chosen = 0;
    for (const int id : PhasesOfRow(signal, row))
        if (const int ring = plan.mTimePlanRings[id]; id == ending[ring] || id == starting[ring])
            chosen = ring;
    if (chosen == 0 || ending[chosen] != 0) return ending[chosen];
    const auto other = std::ranges::find_if(ending, [](int id) { return id != 0; });
    return other == ending.end() ? 0 : *other;
}

int FindSwapPhase(const TSSignal& signal, const TTSRowInfo& row, int time) {
    const TSTimePlan& plan = *signal.SPlan();
    const eTSPercent percent = signal.GetNodeNet().TSPercent;
    const std::vector<int> served = PhasesOfRow(signal, row);
    int nearest = 0, least = plan.mTimePlanCycle;
    for (const int id : std::set(served.begin(), served.end())) {
        const TSPhase* phase = plan.GetPhaseObject(id);
        if (!phase || plan.SwappedPositionPhaseId(id) <= 0) continue;
        const TActInfo& ran = phase->actinfo[ScenarioOf(percent)];
        const int start = percent == tsMax ? phase->mPhaseOffset : ran.mActInfoPhaseOffset;
        const int split = percent == tsMax ? phase->maxSplit : ran.nActualSplit10;
        const int distance = Distance(time, start + split / 2, plan.mTimePlanCycle);
        if (ModCycle(time - start, plan.mTimePlanCycle) > split || distance >= least) continue;
        nearest = id;
        least = distance;
    }
    return nearest;
}
