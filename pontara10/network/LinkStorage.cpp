#include "LinkStorage.h"
#include "PonNodeSUnit.h"
#include <algorithm>

double LinkStorageRatio(const TCNode& signal, int approach) {
    const TCNetwork& net = signal.GetNodeNet();
    int entry = 0, distance = 0;
    const TCNode* next = net.NetNode(signal.FindNextIntersection(approach, entry, false));
    if (!next || !next->Plan() || !signal.Plan()) return 0;
    signal.GetTimeDistEx(approach, distance, false);
    const int room = std::max(distance - (net.mIsMetric ? 450 : 150), 1);
    double fullest = 0;
    for (const TSApproach* end : {SApproach(signal, approach), SApproach(*next, entry)})
        ForEachLaneGroup(*end, [&](const TSLaneGroup& group) {
            const int64_t queue = int64_t{net.mVehLength} * group.mLGTotalVolume *
                                  end->Node().Plan()->mTimePlanCycle / 36000;
            fullest = std::max(fullest,
                               double(queue) /
                                   (double(std::max<int>(group.mLaneGroupLanesNumber, 1)) * room));
        });
    return fullest;
}
