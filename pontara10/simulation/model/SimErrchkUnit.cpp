#include "SimErrchkUnit.h"
#include "CodingRules.h"
#include "PonNodeUnit.h"
#include "UpstreamLanes.h"
#include "Wrapping.h"

namespace quillon {

namespace {

constexpr const char *kFatal = "Fatal", *kError = "Error", *kWarning = "Warning";
constexpr int kMostLanes = 32;

// In feet; a metric network takes three decimetres for each.
constexpr int kShortLink = 100, kClearOfRadius = 80, kLaneChange = 60, kStoppedSpacing = 5,
              kLongDetectionZone = 50;

// One node. Lengths are the network's, times tenths of a second.
class NodeCheck {
public:
    NodeCheck(TErrorCheckBase& findings, const TCNode& checked)
        : log(findings), node(checked), net(checked.GetNodeNet()), id(checked.mNodeId),
          plan(checked.Plan()) {}

    void Run() {
        ForEachLeg(&NodeCheck::CheckLength);
        ForEachLeg(&NodeCheck::CheckAngle);
        if (!node.IsIntersection()) return ForEachLeg(&NodeCheck::CheckTravelLanes);
        CheckCircle();
        ForEachLeg(&NodeCheck::CheckLanes);
        ForEachLeg(&NodeCheck::CheckMovements);
        if (!plan || plan->NodeIds().front() != id) return;
        for (int phase = 1; phase <= kMaxPhaseId; ++phase) CheckPhase(phase);
        CheckReferencePhases();
    }

private:
    void ForEachLeg(void (NodeCheck::*check)(const TCApproach&)) {
        for (const auto& leg : node.mApproachs)
            if (leg && leg->mAppSourceNodeId > 0) (this->*check)(*leg);
    }
    int Length(int feet) const { return feet * net.MetricCoeff(); }
    void Report(const char* kind, int code, const TCApproach& leg, const std::string& text) {
        log.AddLogD(kind, code, leg.mApproachId, id, text);
    }
    void Report(const char* kind, int code, const TCLaneGroup& group, const std::string& text) {
        log.AddLogLG(kind, code, group.mLaneGroupDirection, group.mLaneGroupApproachId, id, text);
    }
    void Report(const char* kind, int code, int phase, const std::string& text) {
        int served = id;
        log.AddLogPh(kind, code, plan->PhaseStr(phase, served), phase, id, text);
    }

    // ---- geometry ----

    void CheckLength(const TCApproach& leg) {
        const int length = leg.InputApproachLinkDistance();
        if (length < Length(kShortLink))
            Report(kWarning, 130, leg,
                   net.mIsMetric ? "Short Links under 30 meters may have problems."
                                 : "Short Links under 100 ft may have problems.");
        if (node.IsIntersection() && leg.HasRightChannel() &&
            leg.RightRadius > length - Length(kClearOfRadius))
            Report(kError, 209, leg,
                   net.mIsMetric ? "Link distance less than Right Radius plus 24 m."
                                 : "Link distance less than Right Radius plus 80 ft.");
        if (LacksRoomBehindChannel(leg))
            Report(kError, 212, leg,
                   "Link distance is too short for lane changes with upstream channelized right.");
        if (length == 0 ||
            std::abs(double(length) - leg.FindLinkDistanceBetweenNodes()) / length >= 0.29)
            Report(kFatal, 405, leg, "Distance must be within 30% of coordinate distance.");
    }

    bool LacksRoomBehindChannel(const TCApproach& leg) const {
        const TCNode* upstream = net.NetNode(leg.mAppSourceNodeId);
        if (!upstream || !upstream->IsIntersection() || leg.mReverseApproachId == 0) return false;
        const TCApproach* turning = upstream->GetApproach(
            upstream->FindNeighborApproachId(leg.mReverseApproachId, SIM_LEFT));
        if (!turning || !turning->HasRightChannel()) return false;
        const int movement = turning->FindDirectionToApproach(leg.mReverseApproachId);
        const TCLaneGroup* group = turning->GetLaneGroup(movement);
        const bool shares = group && movement != turning->FindPrimeDirection() &&
                            turning->LaneGroupIsSharedWithMain(movement);
        const int turnLanes = group ? group->mLaneGroupLanesNumber + shares : 0;
        const int64_t changes = std::max(leg.ApproachLanesNumberWithoutStorage() - turnLanes,
                                         leg.mRightTurnAddedLanesNumber);
        const int64_t needed = Length(kLaneChange) * (changes <= 1 ? 1 : 3 * changes);
        return changes > 0 && int64_t{leg.InputApproachLinkDistance()} - turning->RightRadius -
                                      Length(kClearOfRadius) <
                                  needed;
    }

    void CheckAngle(const TCApproach& leg) {
        const int right = node.FindNeighborApproachId(leg.mApproachId, SIM_RIGHT);
        if (right == 0 || right == leg.mApproachId) return;
        if (ModCycle(leg.LineAngle() - node.GetApproach(right)->LineAngle(), 360) < 25)
            log.AddLogI(kWarning, 131, id,
                        std::string("Angle between ") + kApproachNames[leg.mApproachId] + " and " +
                            kApproachNames[right] + " approaches less than 25 degrees.");
    }

    void CheckCircle() {
        if (node.IsSignal() || node.mUnsigNodeType != CIRCLE_CONTROLLER_TYPE) return;
        if (node.mCircleInsideRadius >= node.mCircleOutsideRadius)
            log.AddLogI(kError, 211, id, "Circle Inside Radius must be less than Outside Radius.");
        if (node.mCircleLanesNumber > 3)
            log.AddLogI(kWarning, 210, id, "Circle Maximum Lanes is 3.");
    }

    // ---- lanes ----

    // The finding stands with the movement upstream that has nowhere to go.
    void CheckReceivingLanes(const TCApproach& leg, int lanes) {
        const UpstreamLanes feed = GetUpstreamLanesEx(node, leg.mApproachId);
        if (!feed.group || lanes - feed.added >= feed.lanes) return;
        const auto report = [&](const char* kind, int code, const std::string& received) {
            log.AddLogLG(kind, code, feed.group->mLaneGroupDirection,
                         feed.group->mLaneGroupApproachId, feed.group->mLaneGroupNodeId,
                         std::to_string(feed.lanes) + received +
                             TErrorCheckBase::LogApproachInfo(id, leg.mApproachId));
        };
        if (lanes < 1)
            report(kFatal, 401, " input lanes, but no receiving lanes on ");
        else if (!net.NetNode(leg.mAppSourceNodeId)->IsBend())
            report(kError, 200,
                   " input lanes, but only " + std::to_string(lanes - feed.added) +
                       " receiving lanes on ");
    }

    void CheckLaneCount(const TCApproach& leg, int lanes) {
        if (lanes > kMostLanes)
            Report(kFatal, 402, leg,
                   "More than " + std::to_string(kMostLanes) + " lanes specified.");
    }

    void CheckLanes(const TCApproach& leg) {
        const int all = leg.ApproachLanesNumber(),
                  through = leg.ApproachLanesNumberWithoutStorage();
        CheckReceivingLanes(leg, through);
        CheckLaneCount(leg, all);
        if (all > 0 && through < 1)
            Report(kFatal, 406, leg, "No lanes WITHOUT storage are specified.");
        for (const auto& [side, movement] :
             {std::pair{SIM_LEFT, LN_LEFT_TURN}, std::pair{SIM_RIGHT, LN_RIGHT_TURN}})
            if (BayExceedsLink(leg, side))
                log.AddLogLG(kError, 207, movement, leg.mApproachId, id,
                             "Storage length exceeds link length.");
        if (const int bay = leg.mStorageLength[SIM_RIGHT];
            leg.HasRightChannel() && bay > 0 && leg.RightRadius >= bay)
            log.AddLogLG(kError, 208, LN_RIGHT_TURN, leg.mApproachId, id,
                         "Storage length less than right radius.");
    }

    void CheckTravelLanes(const TCApproach& leg) {
        const int lanes = node.GetLinkMainLanesNumber(leg.mApproachId, false);
        CheckReceivingLanes(leg, lanes);
        if (lanes == 0 && node.GetLinkMainLanesNumber(leg.mApproachId, true) > 0)
            Report(kFatal, 408, leg, "0 travel lanes on bend, but receiving lanes downstream.");
        CheckLaneCount(leg, lanes);
    }

    // ---- movements ----

    void CheckMovements(const TCApproach& leg) {
        const bool actuated = plan && plan->mTimePlanControlType != PRETIMED_CONTROLLER_TYPE;
        for (const auto& group : leg.lngrps) {
            if (!group) continue;
            if (actuated && group->mLaneGroupLanesNumber > 0) {
                const int extended = group->mExtendPhaseIdsBlock[0];
                const TCPhase* phase = extended > 0 ? plan->GetCPhaseObject(extended) : nullptr;
                if (!phase || plan->GetRecall(extended) == MAX_RECALL ||
                    plan->GetRecall(extended) == COORD_RECALL)
                    continue;
                CheckDetectors(*group, *phase);
                if (ReducesGapOverLongZone(*group, *phase, Length(kLongDetectionZone)))
                    return Report(
                        kWarning, 129, *group,
                        "Volume Density operation not recommended with long detection zone.");
            }
            if (HasVolumeWithoutCapacity(*group))
                Report(kFatal, 407, *group, "Volume with no capacity.");
        }
    }

    void CheckDetectors(const TCLaneGroup& group, const TCPhase& phase) {
        if (LeadingDetectorTrails(group))
            Report(kError, 220, group, "Leading Detector is less than Trailing Detector.");
        if (LeadingDetectorExceedsLink(group))
            Report(kError, 221, group, "Leading Detector exceeds link distance.");
        if (group.mLeadingDetectorPositionPlusSize < Length(kStoppedSpacing))
            Report(kError, 222, group, "Leading Detector is too far forward.");

        const int trailing = group.mTrailingDetectorPosition,
                  speed = group.LaneGroupApproach().mApproachSpeed;
        if (trailing > 0 && speed > 0) {
            const double perSecond = net.mIsMetric ? speed / 3.6 * 10 : speed * 1.47;
            const int travel = Round(trailing / (perSecond * 0.9) * 10);
            const std::string advice = std::to_string(phase.mPhaseId) +
                                       " should exceed 111% of travel time from trailing detector.";
            if (phase.mVehicleExtension10 < travel)
                Report(kWarning, 127, group, "Vehicle extension phase " + advice);
            if (phase.mMinimumGap10 < travel)
                Report(kWarning, 128, group, "Minimum Gap of phase " + advice);
        }
        for (int detector = 0; detector < std::min(group.mDetectsNumber, 5); ++detector)
            if (group.mLaneGroupDetects[detector].mDetectorSize <= 0)
                Report(kError, 130, group, "Detector size is zero");
    }

    // ---- phases ----

    void CheckPhase(int number) {
        static constexpr PhaseFinding kFindings[] = {
            {PhaseFault::BelowMinimumSplit, kError, 240, "Split less than minimum split."},
            {PhaseFault::BelowMinimumInitial, kError, 241,
             "Split less than minimum initial + Y + AR."},
            {PhaseFault::HardlyAnyGreen, kError, 243, "Split less than Y + AR + 3."},
            {PhaseFault::ShortClearance, kError, 244, "Y + AR less than 3."},
            {PhaseFault::PedestriansExceedSplit, kError, 246,
             "Ped timing + Y + AR exceeds max split."},
            {PhaseFault::GapAboveExtension, kWarning, 126,
             "Minimum Gap is greater than Vehicle Extension."},
        };
        if (const TCPhase* phase = plan->GetCPhaseObject(number))
            for (const PhaseFinding& finding : kFindings)
                if (HasFault(*phase, finding.fault))
                    Report(finding.type, finding.code, number, finding.text);
    }

    void CheckReferencePhases() {
        if (plan->TimePlanControlTypeIsActuated()) return;
        if (!ReportReferencePhases(*plan, id, log))
            log.AddLogI(kError, 250, id, "Reference phase not assigned.");
    }

    TErrorCheckBase& log;
    const TCNode& node;
    const TCNetwork& net;
    const int id;
    const TCTimePlan* const plan; // of a signal
};

} // namespace

TQuillonErrorCheck::TQuillonErrorCheck(ISimHost& owner, const std::string& title, Sorting sorting,
                                       const std::string& topLabel)
    : host(owner) {
    host.BeginErrorList(title, topLabel);
    host.SetErrorSorting(sorting);
}

TQuillonErrorCheck::~TQuillonErrorCheck() {
    if (host.ErrorListIsEmpty()) host.CloseErrorList();
}

void TQuillonErrorCheck::AddFinding(const std::string& type, int id, int node,
                                    const std::string& text) {
    fatalFindings += type == kFatal;
    host.AddToErrorList(type, id, node, text);
}

bool TQuillonErrorCheck::CheckQuillonForErrors(const TCNetwork& network, int curI,
                                               const std::string& curZone) {
    const int before = fatalFindings;
    try {
        for (int id = 1; id <= network.mMaxNodeId; ++id)
            if (network.NetNode(id) && network.IsIntInScope(id, curZone, curI))
                CheckQuillonNodeForErrors(network, id);
    } catch (const std::exception& problem) { host.Log("ErrChk", problem.what()); }
    return fatalFindings == before;
}

bool TQuillonErrorCheck::CheckQuillonNodeForErrors(const TCNetwork& network, int node) {
    const int before = fatalFindings;
    if (const TCNode* checked = network.NetNode(node)) NodeCheck(*this, *checked).Run();
    return fatalFindings == before;
}

} // namespace quillon
