#include "NodeCompliance.h"
#include "InUsUnits.h"
#include "LanesAndVolumes.h"
#include "PhaseSettings.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"
#include "SignalQuestions.h"
#include "TurnTypes.h"
#include <algorithm>
#include <set>

namespace {

// tenths of a second
constexpr int kLongestCycle = 5500, kShortestYellow = 30, kLongestYellow = 60, kLongestAllRed = 60;
constexpr int kFarthestDetector = 20; // feet

template <typename Range, typename Test> bool Any(const Range& range, Test test) {
    return std::ranges::any_of(range, test);
}

bool IsNemaPhase(int phase) {
    return phase >= 1 && phase <= kNemaPhases;
}

bool IsChannelised(const TCLaneGroup& group) {
    return IsCurrentLaneGroupRightTurningWithRTI(&group.LaneGroupApproach(),
                                                 group.mLaneGroupDirection);
}

bool IsInUse(const TCLaneGroup* group) {
    return group && (group->mLaneGroupLanesNumber > 0 || CarriesTraffic(*group));
}

int FirstPhase(const SIM_PhaseIdsBlock& block) {
    const auto found = std::ranges::find_if(block.ids, [](int phase) { return phase > 0; });
    return found == block.ids.end() ? 0 : *found;
}

bool HoldsOnly(const SIM_PhaseIdsBlock& block, std::initializer_list<int> allowed) {
    return std::ranges::all_of(
        block.ids, [&](int phase) { return phase == 0 || std::ranges::count(allowed, phase) > 0; });
}

// Where the phases 1 to 8 stand in a plan.
struct RingLayout {
    explicit RingLayout(const TCTimePlan& plan) {
        for (int barrier = 1; barrier <= 4; ++barrier)
            for (int ring = 1; ring <= 4; ++ring)
                for (const int phase : plan.mTimePlaneBarRingPosPhases[barrier][ring]) {
                    if (!IsNemaPhase(phase)) continue;
                    barriers.insert(barrier);
                    rings.insert(ring);
                    barrierOf[phase] = barrier;
                }
    }
    bool ShareBarrier(std::initializer_list<int> phases) const {
        std::set<int> used;
        for (const int phase : phases)
            if (barrierOf[phase] != 0) used.insert(barrierOf[phase]);
        return used.size() <= 1;
    }

    std::set<int> barriers, rings;
    IndexedArray<int, 1, kNemaPhases> barrierOf{};
};

// A right turn that the engine can't take as it is, and what it becomes.
struct RightTurnConversion {
    SIM_TurnTypeEnum type;
    bool onlyWithPedestrians; // or bicycles
    SignalWording question;
    void (*convert)(SIM_ControlPhaseIds& phases, int throughPhase);
};

constexpr const char* kProtQuestion = "Right turn type \"Prot\" conflicts with pedestrian "
                                      "volume.\r\nPress OK to change to \"Perm\".\r\n\r\n";
constexpr const char* kProtOverQuestion = "Right turn type \"pt+ov\" conflicts with pedestrian "
                                          "volume.\r\nPress OK to change to \"pm+ov\".\r\n\r\n";

constexpr RightTurnConversion kRightTurnConversions[] = {
    {R_PROT_TURN_TYPE,
     true,
     {kProtQuestion, kProtQuestion},
     [](SIM_ControlPhaseIds& phases, int) {
         phases[SIM_PERMITTED] = std::exchange(phases[SIM_PROTECTED], {});
     }},
    {R_OVER_TURN_TYPE,
     false,
     {"Right turn type \"Over\" not supported by HCM 2010 computational engine.\r\nPress OK to "
      "change to \"pm+ov\".\r\n\r\n",
      "Right turn type \"Over\" not supported by HCM 6th Edition computational engine.\r\n"
      "Press OK to change to \"pm+ov\".\r\n\r\n"},
     [](SIM_ControlPhaseIds& phases, int throughPhase) {
         phases[SIM_PERMITTED][0] = throughPhase;
     }},
    {R_PROT_OVER_TURN_TYPE,
     true,
     {kProtOverQuestion, kProtOverQuestion},
     [](SIM_ControlPhaseIds& phases, int throughPhase) {
         for (int entry = 3; entry >= 0; --entry)
             if (phases[SIM_PROTECTED][entry] == throughPhase)
                 PhaseIdsBlockDelete(phases[SIM_PROTECTED], entry);
         phases[SIM_PERMITTED][0] = throughPhase;
     }},
};

constexpr SignalWording kUTurnMessage{"HCM 2010 cannot analyze U-Turning movements.",
                                      "HCM 6th Edition cannot analyze u-turn movements."};

} // namespace

int UTurnsLeftOut(const TCNode& signal) {
    int volume = 0;
    for (const auto& approach : signal.mApproachs)
        if (approach) volume += GetTIAFutureVolume(approach->GetLaneGroup(LN_U_TURN));
    return volume;
}

// Each test answers whether its rule is broken, and may rely on those before it.
struct NodeCompliance::Rules {
    explicit Rules(NodeCompliance& a_check)
        : check(a_check), node(*a_check.node), plan(*node.Plan()), slots(a_check.slots),
          caller(a_check.caller), approved(caller.Edition().approved), layout(plan) {
        ForEachApproach(node, [this](TCApproach& approach) { approaches.push_back(&approach); });
        ForEachLaneGroup(node, [this](TCLaneGroup& group) {
            if (group.mLaneGroupDirection != LN_U_TURN) groups.push_back(&group);
        });
    }

    std::string FirstMessage();

    // ---- legs and lanes ----

    int LanedApproaches() const {
        return static_cast<int>(std::ranges::count_if(
            approaches, [](const TCApproach* leg) { return TurningLanes(*leg) > 0; }));
    }
    bool TooManyApproaches() { return approaches.size() > 4 || LanedApproaches() == 0; }

    bool PermProtLeftInSharedLane() {
        std::vector<std::string> phases;
        for (const TCLaneGroup* group : groups)
            if (group->mLaneGroupDirection == LN_LEFT_TURN && CarriesTraffic(*group) &&
                group->mLaneGroupLanesNumber == 0 && FirstPhase(group->ProtPhases()) > 0 &&
                FirstPhase(group->PermPhases()) > 0)
                phases.push_back(std::to_string(FirstPhase(group->ProtPhases())));
        if (phases.empty()) return false;
        std::ranges::sort(phases);
        for (const std::string& phase : phases) messageEnd += phase + ",";
        messageEnd.back() = '.';
        return true;
    }

    bool SpeedOutOfRange() {
        const bool metric = node.GetNodeNet().mIsMetric;
        const int lowest = metric ? 40 : 25, highest = metric ? 89 : 55; // as signs show them
        return Any(approaches, [&](const TCApproach* leg) { // but of those that only lead away
            return TurningLanes(*leg) > 0 &&
                   (leg->mApproachSpeed < lowest || leg->mApproachSpeed > highest);
        });
    }

    bool UTurnsNotAccepted() {
        const int leftOut = UTurnsLeftOut(node);
        if (leftOut == 0 || node.*approved.ignoreUTurns) return false;
        if (!caller.MayAsk()) return true;
        int all = 0;
        ForEachLaneGroup(node,
                         [&](const TCLaneGroup& group) { all += GetTIAFutureVolume(&group); });
        if (!UserAgrees(kUTurnMessage.For(caller.method) +
                        ("\r\nPress OK to leave out " + std::to_string(leftOut) + " of " +
                         std::to_string(all) + " vehicles per hour, Cancel to review.")))
            return true;
        node.*approved.ignoreUTurns = true;
        node.GetNodeNet().mNetworkIsChanged = true;
        return false;
    }

    // ---- the plan ----

    bool SharedPlan() { return plan.mTimePlanNodeNumber > 1; }
    bool PedOrHoldPhases() {
        return Any(plan.mTimePlanPedHoldPhases,
                   [](const SIM_PhaseIdsBlock& phases) { return FirstPhase(phases) > 0; });
    }
    bool TooManyBarriers() { return layout.barriers.size() > 2; }
    bool TooManyRings() { return layout.rings.size() > 2; }
    bool StreetAcrossBarriers() {
        return !layout.ShareBarrier({1, 2, 5, 6}) || !layout.ShareBarrier({3, 4, 7, 8});
    }
    bool CycleTooLong() { return plan.mTimePlanCycle > kLongestCycle; }

    bool AnyPhaseOutside(int16_t PhaseBlock::*time, int shortest, int longest) const {
        for (int id = 1; id <= kMaxPhaseId; ++id)
            if (const TCPhase* phase = plan.GetCPhaseObject(id);
                phase && (phase->*time < shortest || phase->*time > longest))
                return true;
        return false;
    }
    bool YellowOutOfRange() {
        return AnyPhaseOutside(&PhaseBlock::mPhaseYellowTime, kShortestYellow, kLongestYellow);
    }
    bool AllRedOutOfRange() {
        return AnyPhaseOutside(&PhaseBlock::mPhaseAllRedtime, 0, kLongestAllRed);
    }

    // ---- the phases of movements ----

    bool PhasesConflict() {
        return Any(groups, [this](const TCLaneGroup* group) {
            return Any(std::array{SIM_PROTECTED, SIM_PERMITTED}, [&](SIM_ProtPermPhaseType use) {
                return node.PhaseBlockConflicts(group->mControlPhaseIds[use].ids.items, use,
                                                group->mLaneGroupApproachId,
                                                group->mLaneGroupDirection);
            });
        });
    }

    bool PhaseAboveEight() {
        const auto above = [](int phase) { return phase > kNemaPhases; };
        return Any(groups, [&](const TCLaneGroup* group) {
            return Any(group->ProtPhases().ids, above) || Any(group->PermPhases().ids, above);
        });
    }

    bool CustomTurnType() {
        return Any(groups, [](const TCLaneGroup* group) {
            const int type = TurnTypeOf(*group);
            return (type == CUSTOM_TURN_TYPE || type == R_PROHIB_TURN_TYPE ||
                    type == R_CUSTOM_TURN_TYPE) &&
                   !IsChannelised(*group);
        });
    }

    bool NoLocalApproaches() {
        messageEnd =
            slots.IdentifyApproachesAndLaneGroupsAtCurrentIntersection(node, caller.method);
        return !messageEnd.empty();
    }

    bool NotStrictNema() {
        return Any(kLocalApproaches, [this](int k) {
            const int own = ThruMovement(k), ownLeft = LeftMovement(k);
            const int opposing = ThruMovement(GetCorrespondingOppositeLocalApproachIndex(k));
            const int crossing = NemaPhase(own + 2), otherCrossing = NemaPhase(own + 6);
            const TCLaneGroup *left = slots.ColumnLeftLaneGroups[k],
                              *thru = slots.ColumnThruLaneGroups[k],
                              *right = slots.ColumnRightLaneGroups[k];
            return (left && !HoldsOnly(left->ProtPhases(), {own, ownLeft, opposing})) ||
                   (left && !HoldsOnly(left->PermPhases(), {own, ownLeft, opposing})) ||
                   (thru && !HoldsOnly(thru->ProtPhases(), {own})) ||
                   (right && !HoldsOnly(right->ProtPhases(), {own, ownLeft, crossing, crossing - 1,
                                                              otherCrossing, otherCrossing - 1}));
        });
    }

    bool NotQuadPhasing() { return LanedApproaches() != slots.CountLocalApproaches(); }

    bool ApproachesOutOfOrder() {
        using enum ApproachSlots::Turning;
        return Any(kLocalApproaches, [this](int k) {
            return slots.ColumnApproaches[k] && !slots.FollowsInOrder(k, Clockwise) &&
                   !slots.FollowsInOrder(k, CounterClockwise);
        });
    }

    bool FreeRightWithoutIsland() {
        return Any(slots.ColumnRightLaneGroups, [](const TCLaneGroup* right) {
            return right && TurnTypeOf(*right) == R_FREE_TURN_TYPE && !IsChannelised(*right);
        });
    }

    // ---- right turns ----

    using NewPhases = std::vector<std::pair<TCLaneGroup*, SIM_ControlPhaseIds>>;

    bool RightTurnTypeRefused() {
        std::string question;
        NewPhases converted;
        for (const RightTurnConversion& conversion : kRightTurnConversions) {
            NewPhases ofThisType;
            bool needed = false;
            for (TCLaneGroup* group : groups) {
                if (group->mLaneGroupDirection < LN_THRU || TurnTypeOf(*group) != conversion.type)
                    continue;
                const TCLaneGroup* through = group->LaneGroupApproach().GetLaneGroup(LN_THRU);
                if (!conversion.onlyWithPedestrians ||
                    group->mLaneGroupConflictPeds + group->mLGConflictingBicycles > 0) {
                    // whose phase the overlaps get
                    if (conversion.type != R_PROT_TURN_TYPE && !IsInUse(through)) return true;
                    needed = true;
                }
                if (!through && conversion.type == R_PROT_OVER_TURN_TYPE) continue;
                ofThisType.emplace_back(group, group->mControlPhaseIds);
                conversion.convert(ofThisType.back().second,
                                   through ? through->ProtPhases()[0] : 0);
            }
            if (!needed) continue;
            question += conversion.question.For(caller.method);
            converted.insert(converted.end(), ofThisType.begin(), ofThisType.end());
        }
        if (converted.empty()) return false;
        // Stored at each refresh of a sheet, the conversion would stand in the way of every undo.
        if (!caller.MayAsk() || node.*approved.overlapModification) {
            for (const auto& [group, phases] : converted)
                check.phasesToPutBack.emplace_back(group,
                                                   std::exchange(group->mControlPhaseIds, phases));
            return false;
        }
        if (!UserAgrees(question)) return true;
        ConvertForGood(converted);
        return false;
    }

    void ConvertForGood(const NewPhases& converted) {
        node.*approved.overlapModification = true; // in no step: undone, it would be asked at once
        const NodeEdit edit(node, {dirPhase});
        for (const auto& [group, phases] : converted)
            group->SetPhases(phases[SIM_PROTECTED], phases[SIM_PERMITTED],
                             group->mIsFlashingYellowArrow);
    }

    // ---- two turns to one side, which are analysed as one ----

    bool JoinedTurnsHaveOtherGreens() {
        return Any(kLocalApproaches, [this](int k) {
            const TCLaneGroup* outer = slots.JoinedTurn(k);
            if (!outer || MovementJoinedBy(outer->mLaneGroupDirection, k) == ThruMovement(k))
                return false;
            // Without a lane it travels in that of the inner one, and in its green.
            if (outer->mLaneGroupLanesNumber == 0 || !CarriesTraffic(*outer)) return false;
            const bool isLeft = outer->mLaneGroupDirection < LN_THRU;
            const TCLaneGroup* inner =
                outer->LaneGroupApproach().GetLaneGroup(isLeft ? LN_LEFT_TURN : LN_RIGHT_TURN);
            return PhasesOf(*inner) != PhasesOf(*outer);
        });
    }
    static std::set<int> PhasesOf(const TCLaneGroup& group) {
        std::set<int> phases;
        for (const SIM_PhaseIdsBlock* block : {&group.ProtPhases(), &group.PermPhases()})
            for (const int phase : block->ids)
                if (phase != 0) phases.insert(phase);
        return phases;
    }

    // In the through lanes it would count as if nobody came towards it.
    bool LeftInThruLaneMustWait() {
        return Any(kLocalApproaches, [this](int k) {
            const TCLaneGroup* left = slots.JoinedTurn(k);
            return left && left->mLaneGroupDirection == LN_LEFT_TURN && CarriesTraffic(*left) &&
                   node.PhaseBlockConflicts(slots.ColumnThruLaneGroups[k]->ProtPhases().ids.items,
                                            SIM_PROTECTED, left->mLaneGroupApproachId,
                                            LN_LEFT_TURN);
        });
    }

    // ---- detectors ----

    template <typename Test> bool AnyDetectedGroup(Test test) const {
        const SIM_ControlTypeEnum control = node.GetControlType();
        if (control != ACTUATED_CONTROLLER_TYPE && control != SEMI_CONTROLLER_TYPE &&
            control != ACT_COORDINATED_CONTROLLER_TYPE)
            return false;
        return Any(groups, [&](const TCLaneGroup* group) {
            return group->mLaneGroupLanesNumber > 0 &&
                   group->LaneGroupApproach().IsPhaseable(group->mLaneGroupDirection) &&
                   !IsChannelised(*group) && test(*group);
        });
    }
    bool DetectorMissing() {
        return AnyDetectedGroup([](const TCLaneGroup& group) { return group.mDetectsNumber <= 0; });
    }
    bool DetectorTooFarBack() {
        return AnyDetectedGroup([this](const TCLaneGroup& group) {
            return Round(LengthInFeet(node.GetNodeNet(),
                                      group.mLaneGroupDetects[0].mDetectorPosition)) >
                   kFarthestDetector;
        });
    }

    // ---- the questions that the model asks beforehand ----

    // Each occasion asks anew, until one is accepted.
    bool AllRefused(std::ptrdiff_t occasions, uint8_t NodeBlock::*answer,
                    const std::string& question) {
        if (!caller.MayAsk() || occasions == 0) return false;
        for (; occasions > 0 && !(node.*answer); --occasions) node.*answer = UserAgrees(question);
        return !(node.*answer);
    }

    bool RedistributionRefused() {
        const auto occasions = std::ranges::count_if(approaches, [](const TCApproach* leg) {
            return HasSharedAndExclusiveLanes<Hcm6th>(leg->GetLaneGroup(LN_LEFT_TURN),
                                                      leg->GetLaneGroup(LN_THRU),
                                                      leg->GetLaneGroup(LN_RIGHT_TURN));
        });
        return AllRefused(occasions, approved.volumeAdjustments, kRedistributeQuestion);
    }

    bool ShorterWalkRefused() {
        const auto occasions = std::ranges::count_if(kLocalApproaches, [this](int k) {
            const TCPhase* phase = plan.GetCPhaseObject(ThruMovement(k));
            return phase && PedGreen10(*phase) > MaxGreen10(*phase);
        });
        return AllRefused(
            occasions, approved.reducedPedGreen,
            "Pedestrian interval has to be less than phase max green.\r\n"
            "Press OK to reduce pedestrian interval to phase max green, Cancel to review.");
    }

    NodeCompliance& check;
    TSSignal& node;
    const TCTimePlan& plan;
    ApproachSlots& slots;
    const SignalCaller caller;
    const ApprovalFields& approved;
    const RingLayout layout;
    std::vector<TCApproach*> approaches;
    std::vector<TCLaneGroup*> groups; // but for U-turns
    std::string messageEnd;           // what a broken rule adds to its fixed text
};

std::string NodeCompliance::Rules::FirstMessage() {
    enum Methods {
        In2010 = 1 << int(SignalMethod::Hcm2010),
        In6th = 1 << int(SignalMethod::Hcm6th),
        InModel = 1 << int(SignalMethod::Hcm6thModel),
        InAll = In2010 | In6th | InModel
    };
    struct Rule {
        bool (Rules::*isBroken)();
        SignalWording message;
        int methods = InAll;
    };
    constexpr SignalWording kLeftBayNeeded{
        "HCM 2010 edition methodology does not support a perm + prot left-turn type from a "
        "shared lane. Left-turn bay is needed for phases ",
        "HCM 6th Edition methodology does not support a perm + prot left-turn type from a "
        "shared lane. Left-turn bay is needed for phases "};
    constexpr const char* kLongCycle =
        "Cycle length is greater than currently supported by computation.";
    static constexpr Rule kRules[] = {
        {&Rules::TooManyApproaches,
         {"HCM 2010 methodology does not support more than 4 approaches.",
          "HCM 6th Edition methodology does not support more than 4 approaches."}},
        {&Rules::PermProtLeftInSharedLane, kLeftBayNeeded, In2010 | InModel},
        {&Rules::SharedPlan,
         {"HCM 2010 methodology does not support clustered intersections.",
          "HCM 6th Edition methodology does not support clustered intersections."}},
        {&Rules::PhasesConflict,
         {"HCM 2010 analysis cannot be performed with phasing conflicts.",
          "HCM 6th Edition methodology cannot be performed with phasing conflicts.",
          "HCM 6th Edition analysis cannot be performed with phasing conflicts."}},
        {&Rules::PhaseAboveEight,
         {"HCM 2010 analysis does not support non-NEMA phasing.",
          "HCM 6th Edition methodology does not support non-NEMA phasing."}},
        {&Rules::PedOrHoldPhases,
         {"HCM 2010 methodology does not support exclusive ped or hold phases.",
          "HCM 6th Edition methodology does not support exclusive ped or hold phases."}},
        {&Rules::CustomTurnType,
         {"HCM 2010 analysis does not support custom phasing.",
          "HCM 6th Edition methodology does not support custom phasing.",
          "HCM 6th Edition analysis does not support custom phasing."}},
        {&Rules::TooManyBarriers,
         {"HCM 2010 analysis expects standard NEMA quad ring-barrier structure. Does not support "
          "multiple barriers.",
          "HCM 6th Edition methodology expects standard NEMA quad ring-barrier structure. Does not "
          "support multiple barriers.",
          "HCM 6th Edition analysis expects standard NEMA quad ring-barrier structure. Does not "
          "support multiple barriers."}},
        {&Rules::TooManyRings,
         {"HCM 2010 analysis expects standard NEMA quad ring-barrier structure. Can support "
          "maximum of 2 rings.",
          "HCM 6th Edition methodology expects standard NEMA quad ring-barrier structure. Can "
          "support maximum of 2 rings.",
          "HCM 6th Edition analysis expects standard NEMA quad ring-barrier structure. Can support "
          "maximum of 2 rings."}},
        {&Rules::StreetAcrossBarriers,
         {"HCM 2010 analysis does not support current Ring-Barrier structure.",
          "HCM 6th Edition methodology does not support current ring-barrier structure.",
          "HCM 6th Edition analysis does not support current Ring-Barrier structure."}},
        {&Rules::PermProtLeftInSharedLane, kLeftBayNeeded, In6th},
        {&Rules::NoLocalApproaches, {"", ""}},
        {&Rules::NotStrictNema,
         {"HCM 2010 analysis expects strict NEMA phasing.",
          "HCM 6th Edition methodology expects strict NEMA phasing.",
          "HCM 6th Edition analysis expects strict NEMA phasing."}},
        {&Rules::NotQuadPhasing,
         {"HCM 2010 methodology expects a standard NEMA quad phasing.",
          "HCM 6th Edition methodology expects a standard NEMA quad phasing."}},
        {&Rules::RightTurnTypeRefused,
         {"HCM 2010 does not allow existing right turn type.",
          "HCM 6th Edition does not allow existing right turn type."}},
        {&Rules::JoinedTurnsHaveOtherGreens,
         {"HCM 2010 analyzes two turns to one side as one. Give both the same turn type.",
          "HCM 6th Edition analyzes two turns to one side as one. Give both the same turn type."}},
        {&Rules::LeftInThruLaneMustWait,
         {"HCM 2010 does not support a left turn from the through lanes beside another one with a "
          "lane of its own. Give each a lane.",
          "HCM 6th Edition does not support a left turn from the through lanes beside another one "
          "with a lane of its own. Give each a lane."}},
        {&Rules::ApproachesOutOfOrder,
         {"HCM 2010 analysis does not support current phasing, requires strict NEMA phasing "
          "(2-4-6-8) arranged clockwise.",
          "HCM 6th Edition methodology does not support current phasing, requires strict NEMA "
          "phasing (2-4-6-8) arranged "
          "clockwise.",
          "HCM 6th Edition analysis does not support current phasing, requires strict NEMA phasing "
          "(2-4-6-8) arranged "
          "clockwise."}},
        {&Rules::DetectorMissing,
         {"HCM 2010 analysis cannot be performed without detectors for actuated controller type.",
          ""},
         In2010},
        {&Rules::DetectorTooFarBack,
         {"HCM 2010 analysis expects stop-line detection. Detectors cannot be further than 20 feet "
          "from the stop bar.",
          ""},
         In2010},
        {&Rules::SpeedOutOfRange,
         {"HCM 2010 analysis supports speed limit in the range of 25 and 55 mph",
          "HCM 6th Edition methodology supports speed limit in the range of 25 to 55 mph.",
          "HCM 6th Edition analysis supports speed limit in the range of 25 to 55 mph"}},
        {&Rules::YellowOutOfRange,
         {"HCM 2010 analysis supports yellow change in the range of 3 and 6 seconds",
          "HCM 6th Edition methodology supports yellow change in the range of 3 to 6 seconds.",
          "HCM 6th Edition analysis supports yellow change in the range of 3 to 6 seconds"}},
        {&Rules::AllRedOutOfRange,
         {"HCM 2010 analysis supports red clearance in the range of 0 and 6 seconds",
          "HCM 6th Edition methodology supports red clearance in the range of 0 to 6 seconds.",
          "HCM 6th Edition analysis supports red clearance in the range of 0 to 6 seconds"}},
        {&Rules::FreeRightWithoutIsland,
         {"HCM 2010 analysis does not support free right turn mode.",
          "HCM 6th Edition methodology does not support free right turn mode.",
          "HCM 6th Edition analysis does not support free right turn mode."}},
        {&Rules::CycleTooLong, {kLongCycle, kLongCycle}},
        {&Rules::UTurnsNotAccepted, kUTurnMessage},
        {&Rules::RedistributionRefused,
         {"",
          "HCM 6th Computation does not support turning movement with shared and exclusive lanes."},
         InModel},
        {&Rules::ShorterWalkRefused,
         {"",
          "HCM 6th Computation does not support pedestrian interval less than phase max green."},
         InModel},
    };
    for (const Rule& rule : kRules)
        if ((rule.methods >> int(caller.method) & 1) && (this->*rule.isBroken)())
            return rule.message.For(caller.method) + messageEnd;
    return {};
}

NodeCompliance::~NodeCompliance() {
    for (const auto& [group, phases] : phasesToPutBack) group->mControlPhaseIds = phases;
}

std::string NodeCompliance::Check() {
    constexpr SignalWording kNoNode{"HCM 2010 needs a valid intersection to be analyzed.",
                                    "HCM 6th Edition needs a valid intersection to be analyzed."};
    return node && node->Plan() ? Rules(*this).FirstMessage() : kNoNode.For(caller.method);
}
