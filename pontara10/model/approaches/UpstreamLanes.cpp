#include "UpstreamLanes.h"
#include "PonNodeUnit.h"
#include "PonTIAVolumes.h"

namespace {

// The lanes of a movement that feed the link which it enters.
int FeedingLanes(const TCApproach& approach, int movement) {
    const TCLaneGroup& group = *approach.GetLaneGroup(movement);
    int lanes = group.mLaneGroupLanesNumber;
    if (movement != approach.FindPrimeDirection() && approach.LaneGroupIsSharedWithMain(movement))
        ++lanes;
    if (lanes == 0 && CarriesTraffic(group)) lanes = 1;
    const bool forTurns = movement == LN_THRU && lanes == 1 && approach.ThroughLanesAreForTurns();
    return forTurns ? 0 : lanes;
}

} // namespace

UpstreamLanes ScanUpstreamLanes(const TCNode& node, int slot) {
    int exit = node.GetReverseApproachId(slot);
    const TCNode* far =
        node.GetNodeNet().FindBendFirstIntersection(node.GetAdjacentNodeId(slot), exit);
    UpstreamLanes feed;
    if (!far || !far->IsIntersection()) return feed;
    for (const auto& approach : far->mApproachs) {
        const int movement = approach && approach->mAppSourceNodeId > 0
                                 ? approach->FindDirectionToApproach(exit)
                                 : 0;
        if (movement == 0) continue;
        int lanes = FeedingLanes(*approach, movement);
        if (approach->LaneGroupIsRightChannel(movement)) {
            feed.added = std::min(approach->mRightTurnAddedLanesNumber, lanes);
            feed.channel = approach->GetLaneGroup(movement);
            lanes -= feed.added;
        }
        if (lanes <= feed.lanes) continue;
        feed.lanes = lanes;
        feed.group = approach->GetLaneGroup(movement);
    }
    return feed;
}

UpstreamLanes GetUpstreamLanesEx(const TCNode& node, int slot) {
    const UpstreamLanes feed = ScanUpstreamLanes(node, slot);
    return feed.added > feed.lanes ? UpstreamLanes{feed.added, 0, feed.channel, feed.channel}
                                   : feed;
}
