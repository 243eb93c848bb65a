#include "Coordination.h"
#include "PlatoonRatio.h"
#include "PonNodeUnit.h"
#include "TwoWayStopRecord.h"
#include "UpstreamWalk.h"

namespace {

void ClearUpstreamSignal(HCM6thApproachInformationT& approach) {
    approach.doesUpstreamRefPhasePointToNode = false;
    approach.offsetCoordinatedUpstreamPhase = 0;
    approach.lengthOfUpstreamSignalSegment = 0;
    approach.speedOfUpstreamSignalSegment = 0;
    approach.cycleLengthOfUpstreamSignal = 0;
    approach.numberOfVehiclesInPlatoon = 0;
}

int NthApproach(const TCNode& node, int position) {
    for (const auto& leg : node.mApproachs)
        if (leg && position-- == 0) return leg->mApproachId;
    return 0;
}

} // namespace

Coordination::Coordination(HCM6thApproachInformationT& approach) {
    ClearUpstreamSignal(approach);
}

void Coordination::PopulateUpstreamParametersForCurrentApproach(
    HCM6thApproachInformationT& approach, const TCNode& inputNode, int approachCounter) {
    constexpr double kMphPerKmh = 0.621371;
    const int leg = NthApproach(inputNode, approachCounter);
    const TCNode* up = FindUpstreamNode(inputNode, leg);
    const TCNode* down = FindUpstreamNode(inputNode, inputNode.FindClassicThruApproachId(leg));
    const bool isFree = approach.signControl == UNSIGNAL_FREE;
    approach.isUpstreamSignalPresent = isFree && up && up->IsSignal();
    approach.isDownstreamSignalPresent = isFree && down && down->IsSignal();
    ClearUpstreamSignal(approach);
    if (!approach.isUpstreamSignalPresent || !ReferencePhaseLeadsToNode(inputNode.mNodeId, *up))
        return;

    approach.doesUpstreamRefPhasePointToNode = true;
    approach.offsetCoordinatedUpstreamPhase = up->Plan()->GetTimePlanOffset() / 10.0;
    approach.lengthOfUpstreamSignalSegment = GetUpstreamDistance(inputNode, leg);
    approach.speedOfUpstreamSignalSegment = inputNode.GetApproach(leg)->mApproachSpeed *
                                            (inputNode.GetNodeNet().mIsMetric ? kMphPerKmh : 1);
    approach.cycleLengthOfUpstreamSignal = up->Plan()->mTimePlanCycle / 10.0;
    approach.numberOfVehiclesInPlatoon = PlatoonSize(inputNode, *up);
}
