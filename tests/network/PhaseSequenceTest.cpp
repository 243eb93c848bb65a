#include "EditorNetwork.h"
#include "PathsMeet.h"
#include "PonErrorCheckUnit.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include "TurnTypes.h"
#include <gtest/gtest.h>
#include <map>
#include <numbers>
#include <optional>
#include <random>
#include <set>

namespace {

bool RunTogether(const TCTimePlan& plan, const SIM_PhaseIdsBlock& one,
                 const SIM_PhaseIdsBlock& other) {
    for (const int a : one.ids)
        for (const int b : other.ids)
            if (a > 0 && b > 0 && plan.mTimePlanBarriers[a] == plan.mTimePlanBarriers[b] &&
                (a == b || plan.mTimePlanRings[a] != plan.mTimePlanRings[b]))
                return true;
    return false;
}

constexpr int NB = 2, EB = 4, WB = 6, SB = 8;

struct Signals : EditorNetwork {
    Signals() { net.mDefaultControl = PRETIMED_CONTROLLER_TYPE; }

    // Streets that meet at the origin, at these bearings in degrees from north.
    void Junction(const std::vector<int>& bearings) {
        for (const int bearing : bearings) Line(0, 0, End(bearing).x, End(bearing).y);
        LoadAllMovements();
    }
    static PointInfo End(int bearing) {
        const double angle = bearing * std::numbers::pi / 180;
        return {static_cast<int>(1000 * std::sin(angle)), static_cast<int>(1000 * std::cos(angle)),
                0};
    }
    void MoveEnd(int bearing, int to) {
        net.MoveNetworkNode(net.NodeInPoint(End(bearing)), End(to));
    }

    // Those of each movement at the origin, by its streets, and their order.
    auto Phases() {
        std::map<std::pair<int, int>, std::array<int, 8>> found;
        const TSSignal& signal = At(0, 0);
        ForEachLaneGroup(signal, [&](const TSLaneGroup& group) {
            auto& ids =
                found[{group.LaneGroupApproach().mAppSourceNodeId, group.mDestinationNodeId}];
            std::ranges::copy(group.ProtPhases().ids, ids.begin());
            std::ranges::copy(group.PermPhases().ids, ids.begin() + 4);
        });
        return std::pair(found, signal.SPlan()->mTimePlaneBarRingPosPhases);
    }
    void LoadAllMovements() {
        for (const auto& [value, item] : {std::pair{1, IT_LANE_GROUP_LANES}, {120, itVolume}})
            net.SetAllLnGrps(value, item, "%any%", {});
    }

    TSSignal& At(int x, int y) { return *AsSignal(net.NetNode(net.NodeInPoint({x, y, 0}))); }
    void SetTurn(TSSignal& signal, int approach, int movement, const char* type) {
        NetTrans trans(net);
        signal.SetLaneGroupTurnType(approach, movement, type);
        trans.end();
    }
    void SetLeft(TSSignal& signal, int approach, const char* type) {
        SetTurn(signal, approach, LN_LEFT_TURN, type);
    }

    void OrderAsEarlierVersions() {
        NetTrans trans(net);
        TSTimePlan& plan = *At(0, 0).SPlan();
        constexpr bool sideBySide[3]{};
        plan.setPhaseSeq(sideBySide, true);
        plan.AddToTimePlanChanges(dirTiming);
        trans.end();
    }

    // Movements that run into each other, since both have green and none waits: "EBL and WBT".
    // Who turns back by permission finds his gap.
    std::string Collisions() const {
        std::string found;
        for (TCNode* node : net.Nodes()) {
            const TSSignal* signal = AsSignal(node);
            if (!signal) continue;
            const auto name = [](const TSLaneGroup& group) {
                return MovementName(group.mLaneGroupApproachId, group.mLaneGroupDirection);
            };
            constexpr SIM_ProtPermPhaseType kGreens[] = {SIM_PROTECTED, SIM_PERMITTED};
            ForEachLaneGroup(*signal, [&](const TSLaneGroup& one) {
                ForEachLaneGroup(*signal, [&](const TSLaneGroup& other) {
                    for (const auto green : kGreens)
                        for (const auto otherGreen : kGreens)
                            if (Collide(one, green, other, otherGreen) &&
                                RunTogether(*signal->SPlan(), one.mControlPhaseIds[green],
                                            other.mControlPhaseIds[otherGreen]))
                                found += name(one) + " and " + name(other) + "; ";
                });
            });
        }
        return found;
    }
};

struct Findings : TErrorCheckBase {
    void AddFinding(const std::string&, int id, int, const std::string&) override {
        ids.insert(id);
    }
    std::set<int> ids;
};

} // namespace

TEST(PhaseSequence, LetsNothingCrossAtANewSignalOfAnyShape) {
    std::mt19937 random(1);
    for (int i = 0; i < 40; ++i) {
        std::vector<int> bearings;
        for (int legs = 3 + i % 3; legs > 0; --legs)
            bearings.push_back(static_cast<int>(random() % 360));
        Signals signals;
        signals.Junction(bearings);
        EXPECT_EQ(signals.Collisions(), "") << testing::PrintToString(bearings);
    }
}

// Where a street now comes from another side, movements turn that went straight on.
TEST(PhaseSequence, LetsNothingCrossAfterAStreetHasMoved) {
    std::mt19937 random(3);
    for (int i = 0; i < 40; ++i) {
        Signals signals;
        signals.Junction({0, 90, 180, 270});
        const double angle = random() % 360 * std::numbers::pi / 180;
        const PointInfo to{static_cast<int>(900 * std::sin(angle)),
                           static_cast<int>(900 * std::cos(angle)), 0};
        signals.net.MoveNetworkNode(signals.net.NodeInPoint({0, 1000, 0}), to);
        EXPECT_EQ(signals.Collisions(), "") << to.x << ", " << to.y;
    }
}

// A turn that went straight on in the meantime turns again.
TEST(PhaseSequence, ComesBackWithAStreetThatWasMovedAwayAndBack) {
    for (const char* type : {"", "Perm", "pm+pt", "Prot", "Split"})
        for (const int away : {30, 60, 240, 330}) {
            SCOPED_TRACE(testing::Message() << type << ' ' << away);
            Signals signals;
            signals.Junction({90, 180, 270});
            if (*type) signals.SetLeft(signals.At(0, 0), WB, type);
            const auto before = signals.Phases();
            signals.MoveEnd(90, away);
            EXPECT_EQ(signals.Collisions(), "");
            signals.MoveEnd(away, 90);
            EXPECT_EQ(signals.Phases(), before);
        }
}

// Traffic comes towards its left turns, but they have the only lanes.
TEST(PhaseSequence, ComesBackAlsoWhereNoStreetGoesStraightOn) {
    Signals signals;
    signals.Junction({0, 130, 230});
    NetTrans trans(signals.net);
    ForEachLaneGroup(signals.At(0, 0), [](TSLaneGroup& group) {
        if (group.mLaneGroupDirection != LN_LEFT_TURN) group.SetData(0, IT_LANE_GROUP_LANES);
    });
    trans.end();
    const auto before = signals.Phases();
    signals.MoveEnd(130, 180);
    EXPECT_NE(signals.Phases(), before);
    signals.MoveEnd(180, 130);
    EXPECT_EQ(signals.Phases(), before);
}

// Its main street turned off there and lost its phases, also where something else was typed before
// the slip was seen.
TEST(PhaseSequence, ComesBackWithASignalThatWasTypedBeyondTheNextOne) {
    struct Slip {
        int node, x, right;
    };
    enum Way { Typed, Pasted, Interrupted };
    for (const Slip slip : {Slip{1, 1082, 0}, {4, 235, 2350}})
        for (const char* type : {"pm+pt", "Prot"})
            for (const Way way : {Typed, Pasted, Interrupted}) {
                SCOPED_TRACE(testing::Message() << slip.node << ' ' << type << ' ' << way);
                Signals signals;
                TSNetwork& net = signals.net;
                ASSERT_EQ(net.OpenFile(SampleFile("Harbor Boulevard.pon")),
                          TSNetwork::OpenResult::Opened);
                TSSignal& signal = *AsSignal(net.NetNode(slip.node));
                for (const int leg : {NB, EB, WB, SB}) signals.SetLeft(signal, leg, type);
                const auto mainStreet = [&signal] {
                    return std::pair(signal.GetLG(EB, LN_THRU)->ProtPhases()[0],
                                     signal.GetLG(WB, LN_THRU)->ProtPhases()[0]);
                };
                const auto enter = [&](int x, int y) {
                    std::optional<NetTrans> block;
                    if (way == Pasted) block.emplace(net);
                    net.MoveNetworkNode(slip.node, {x, signal.mCNodePoint.y, 0});
                    net.MoveNetworkNode(slip.node, {x, y, 0});
                };
                enter(slip.x, 55);
                if (way == Interrupted) signal.SetNodeData(1, itCBD);
                enter(slip.right, 0);
                EXPECT_EQ(mainStreet(), std::pair(2, 6));
                if (way != Interrupted) EXPECT_EQ(signal.SPlan()->GetRefPhaseOld(), 206);
            }
}

// To drive on along it is a slight turn then, and still waits for nobody.
TEST(PhaseSequence, StaysWhereAStreetBends) {
    for (const std::vector<int>& bearings : {std::vector{0, 90, 180, 270}, {90, 180, 270}})
        for (const char* type : {"Perm", "pm+pt", "Prot", "Split"})
            for (const int bearing : bearings)
                for (const int bend : {-40, 40}) {
                    SCOPED_TRACE(testing::Message() << bearings.size() << " legs, " << type << ", "
                                                    << bearing << " bent by " << bend);
                    Signals signals;
                    signals.Junction(bearings);
                    for (const int leg : {2, 4, 6, 8})
                        if (signals.At(0, 0).GetLG(leg, LN_LEFT_TURN))
                            signals.SetLeft(signals.At(0, 0), leg, type);
                    const auto before = signals.Phases();
                    signals.MoveEnd(bearing, bearing + bend);
                    EXPECT_EQ(signals.Phases(), before);
                }
}

TEST(PhaseSequence, DependsOnWhereAStreetEndsAndNotOnItsWayThere) {
    for (const int end : {20, 160, 330}) {
        Signals atOnce, inSteps;
        for (Signals* signals : {&atOnce, &inSteps}) {
            signals->Junction({90, 180, 270});
            for (const int leg : {EB, WB}) signals->SetLeft(signals->At(0, 0), leg, "Perm");
        }
        atOnce.MoveEnd(90, end);
        const int further = (end - 90) / 3;
        inSteps.MoveEnd(90, 90 + further);
        inSteps.MoveEnd(90 + further, 90 + 2 * further);
        inSteps.MoveEnd(90 + 2 * further, end);
        EXPECT_EQ(inSteps.Phases(), atOnce.Phases()) << end;
    }
}

TEST(PhaseSequence, IsThatOfACrossingOnceTheSideStreetOfATGoesOn) {
    const auto turnTypes = [](Signals& signals) {
        std::map<std::string, std::string> types;
        const TSSignal& signal = signals.At(0, 0);
        ForEachLaneGroup(signal, [&](const TSLaneGroup& group) {
            const int leg = group.mLaneGroupApproachId, turn = group.mLaneGroupDirection;
            types[MovementName(leg, turn)] =
                TCSignal::TurnTypeName(signal.GetLaneGroupTurnType(leg, turn));
        });
        return types;
    };
    for (const int bearing : {0, 20, 90, 135, 250}) {
        SCOPED_TRACE(bearing);
        Signals grown, drawn;
        drawn.Junction({bearing + 90, bearing + 180, bearing + 270, bearing});
        grown.Junction({bearing + 90, bearing + 180, bearing + 270});
        grown.Junction({bearing});
        EXPECT_EQ(turnTypes(grown), turnTypes(drawn));
        EXPECT_EQ(grown.Collisions(), "");
    }
}

// Whichever number a town gives to its green, and also where the street has a single lane: under
// locked timings it had no green at all.
TEST(PhaseSequence, LeavesTheSideStreetOfATItsPhaseWhenItGoesOn) {
    for (const auto& [stem, opposite] : {std::pair{180, 0}, {0, 180}})
        for (const auto& [phase, alsoPermitted] : {std::pair{4, 0}, {8, 0}, {4, 4}, {8, 8}})
            for (const int rightLanes : {0, 1})
                for (const bool locked : {false, true}) {
                    SCOPED_TRACE(testing::Message()
                                 << stem << ", phase " << phase << ", " << alsoPermitted
                                 << ", lanes " << 1 + rightLanes << ", locked " << locked);
                    Signals signals;
                    signals.Junction({90, 270, stem});
                    TSSignal& signal = signals.At(0, 0);
                    signal.SwitchMainStreetOrientation(1);
                    const int leg = stem == 180 ? NB : SB;
                    const auto phases = [&](int movement) {
                        const TCLaneGroup& group = *signal.GetLG(leg, movement);
                        return std::max(group.ProtPhases()[0], group.PermPhases()[0]);
                    };
                    NetTrans trans(signals.net);
                    for (const eLGItem item : {IT_LANE_GROUP_LANES, itVolume})
                        signal.GetLG(leg, LN_U_TURN)->SetData(0, item);
                    signal.GetLG(leg, LN_RIGHT_TURN)->SetData(rightLanes, IT_LANE_GROUP_LANES);
                    signal.GetLG(leg, LN_RIGHT_TURN)->SetPhases({}, {phase}, false);
                    signal.GetLG(leg, LN_LEFT_TURN)->SetPhases({phase}, {alsoPermitted}, false);
                    trans.end();
                    signal.SPlan()->GetPhaseObject(phase)->SetPhaseData(17, itAllRedTime);
                    signal.SPlan()->SetTimePlanData(locked, itFixed);
                    signals.Line(0, 0, Signals::End(opposite).x, Signals::End(opposite).y);
                    EXPECT_EQ(phases(LN_LEFT_TURN), phase);
                    signals.LoadAllMovements();
                    for (const int movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN})
                        EXPECT_EQ(phases(movement), phase) << movement;
                    EXPECT_TRUE(signal.GetLG(leg, LN_LEFT_TURN)->PhaseBlockIsEmpty(SIM_PROTECTED));
                    EXPECT_EQ(signal.SPlan()->GetPhaseObject(phase)->mPhaseAllRedtime, 17);
                    EXPECT_EQ(signals.Collisions(), "");
                }
}

// Where the side street's left turn had that of left turns, it would go on alone in there.
TEST(PhaseSequence, GivesAStreetThatGoesOnOnePhaseForAllItsMovements) {
    Signals signals;
    signals.Junction({90, 180, 270});
    TSSignal& signal = signals.At(0, 0);
    signal.SwitchMainStreetOrientation(1);
    NetTrans trans(signals.net);
    for (const int turn : {LN_U_TURN, LN_RIGHT_TURN})
        for (const eLGItem item : {IT_LANE_GROUP_LANES, itVolume})
            signal.GetLG(NB, turn)->SetData(0, item);
    signal.GetLG(NB, LN_LEFT_TURN)->SetPhases({3}, {}, false);
    trans.end();
    signals.Junction({0});
    EXPECT_EQ(signal.GetLG(NB, LN_LEFT_TURN)->PermPhases(),
              signal.GetLG(NB, LN_THRU)->ProtPhases());
}

// Its right turn waited in the phase of a left turn meanwhile.
TEST(PhaseSequence, GivesAMainStreetThatIsDrawnAgainItsFormerPhases) {
    Signals signals;
    const auto load = [&] { // right turns share their lanes
        ForEachLaneGroup(signals.At(0, 0), [](TSLaneGroup& group) {
            const int movement = group.mLaneGroupDirection;
            group.SetData(movement == LN_LEFT_TURN || movement == LN_THRU, IT_LANE_GROUP_LANES);
            group.SetData(movement == LN_U_TURN ? 0 : 50, itVolume);
        });
    };
    const auto through = [&] {
        return std::pair(signals.At(0, 0).GetLG(EB, LN_THRU)->ProtPhases()[0],
                         signals.At(0, 0).GetLG(WB, LN_THRU)->ProtPhases()[0]);
    };
    for (const int bearing : {0, 90, 180, 270})
        signals.Line(0, 0, Signals::End(bearing).x, Signals::End(bearing).y);
    load();
    signals.At(0, 0).SwitchMainStreetOrientation(0);
    for (const int leg : {EB, WB}) signals.SetLeft(signals.At(0, 0), leg, "Prot");
    const auto before = through();
    signals.net.DeleteLink(signals.At(0, 0).mNodeId, WB);
    signals.Line(0, 0, 1000, 0);
    load();
    EXPECT_EQ(through(), before);
}

// That of a new street, or of the other direction of a one-way street
TEST(PhaseSequence, KeepsTheOffsetWhenAnotherReferencePhaseComes) {
    for (const auto& [leg, bearing] : {std::pair{NB, 180}, {SB, 0}})
        for (const bool isNew : {true, false}) {
            Signals signals;
            signals.Junction({90, 270, 180 - bearing});
            if (!isNew) signals.Junction({bearing});
            TSSignal& signal = signals.At(0, 0);
            if (!isNew)
                ForEachLaneGroup(*SApproach(signal, leg), [](TSLaneGroup& group) {
                    for (const eLGItem item : {IT_LANE_GROUP_LANES, itVolume})
                        group.SetData(0, item);
                });
            TSTimePlan& plan = *signal.SPlan();
            plan.SetTimePlanData(206, itRefPhase);
            plan.SetTimePlanData(350, itOffset);
            ASSERT_NE(!plan.GetPhaseObject(2), !plan.GetPhaseObject(6));
            isNew ? signals.Junction({bearing}) : signals.LoadAllMovements();
            ASSERT_TRUE(plan.GetPhaseObject(2) && plan.GetPhaseObject(6));
            EXPECT_EQ(plan.GetTimePlanOffset(), 350) << bearing << isNew;
        }
}

// A right turn of the main street ran with the side street's left turn.
TEST(PhaseSequence, LeavesTheSideStreetItsPhaseWhereARightTurnHasItToo) {
    for (const char* type : {"pm+ov", "pt+ov"}) {
        Signals signals;
        signals.Junction({90, 180, 270});
        const int phase = signals.At(0, 0).GetLG(NB, LN_LEFT_TURN)->ProtPhases()[0];
        signals.SetTurn(signals.At(0, 0), EB, LN_RIGHT_TURN, type);
        signals.Junction({0});
        EXPECT_EQ(signals.At(0, 0).GetLG(NB, LN_THRU)->ProtPhases()[0], phase) << type;
    }
}

// Who follows the main street around its corner turns right, and has its green.
TEST(PhaseSequence, GivesAFourthStreetNoPhaseThatABentOneHas) {
    for (const auto& [corner, fourth] : {std::pair{231, 43}, {245, 22}, {311, 139}}) {
        Signals signals;
        signals.Junction({0, 90, 270});
        for (const int leg : {2, 4, 6, 8})
            if (signals.At(0, 0).GetLG(leg, LN_LEFT_TURN))
                signals.SetLeft(signals.At(0, 0), leg, "pm+pt");
        signals.MoveEnd(90, corner);
        signals.Junction({fourth});
        EXPECT_EQ(signals.Collisions(), "") << corner;
    }
}

// Beside the street that was bent; a left turn that only waits for gaps needs no green of its own.
TEST(PhaseSequence, GivesANewStreetOnePhaseWhicheverCellIsFilledFirst) {
    for (const int first : {LN_LEFT_TURN, LN_THRU}) {
        Signals signals;
        signals.Junction({30, 120, 300});
        for (int leg = 1; leg <= 9; ++leg)
            if (signals.At(0, 0).GetLG(leg, LN_LEFT_TURN))
                signals.SetLeft(signals.At(0, 0), leg, "Prot");
        signals.MoveEnd(120, 336);
        signals.Line(0, 0, Signals::End(180).x, Signals::End(180).y);
        const TSSignal& signal = signals.At(0, 0);
        for (const int movement : {first, LN_LEFT_TURN + LN_THRU - first})
            signal.GetLG(NB, movement)->SetData(1, IT_LANE_GROUP_LANES);
        EXPECT_EQ(signal.GetLG(NB, LN_LEFT_TURN)->PermPhases()[0],
                  signal.GetLG(NB, LN_THRU)->ProtPhases()[0]);
        EXPECT_EQ(signals.Collisions(), "");
    }
}

// To follow it was a turn that had to wait for others.
TEST(PhaseSequence, GivesAStreetThatWasStraightenedItsOwnGreen) {
    for (int bearing = 0; bearing < 360; bearing += 45) {
        const auto end = [bearing](int degrees) {
            const double angle = (bearing + degrees) * std::numbers::pi / 180;
            return PointInfo{static_cast<int>(1000 * std::sin(angle)),
                             static_cast<int>(1000 * std::cos(angle)), 0};
        };
        Signals signals;
        signals.Junction({bearing, bearing + 90, bearing + 215, bearing + 270});
        signals.net.MoveNetworkNode(signals.net.NodeInPoint(end(215)), end(180));
        ForEachLaneGroup(signals.At(0, 0), [&](const TSLaneGroup& group) {
            if (group.mLaneGroupDirection == LN_THRU)
                EXPECT_GT(group.ProtPhases()[0], 0) << bearing;
        });
    }
}

TEST(PhaseSequence, GivesEachTurnPhasesInWhichNothingCrosses) {
    constexpr const char *kLeft[] = {"Perm", "Prot", "pm+pt", "Split"},
                         *kRight[] = {"Perm", "Prot", "pm+ov", "pt+ov", "Over"};
    std::mt19937 random(7);
    for (int i = 0; i < 40; ++i) {
        std::vector<int> bearings{0, 120, 240}; // further legs lie beside these
        for (int legs = i % 3; legs > 0; --legs)
            bearings.push_back(static_cast<int>(random() % 360));
        Signals signals;
        signals.Junction(bearings);
        TSSignal& signal = signals.At(0, 0);
        for (int leg = 1; leg <= 9; ++leg)
            if (signal.GetLG(leg, LN_LEFT_TURN)) signals.SetLeft(signal, leg, kLeft[random() % 4]);
        for (int leg = 1; leg <= 9; ++leg)
            if (signal.GetLG(leg, LN_RIGHT_TURN))
                signals.SetTurn(signal, leg, LN_RIGHT_TURN, kRight[random() % 5]);
        EXPECT_EQ(signals.Collisions(), "") << testing::PrintToString(bearings);
    }
}

TEST(PhaseSequence, KeepsAnApproachOfOnePhaseApartFromAProtectedLeft) {
    for (const char* opposite : {"Prot", "pm+pt", "Split"}) {
        Signals signals;
        signals.Junction({0, 90, 180, 270});
        signals.SetLeft(signals.At(0, 0), EB, "Split");
        signals.SetLeft(signals.At(0, 0), WB, opposite);
        EXPECT_EQ(signals.Collisions(), "") << opposite;
    }
}

// "Split" puts the two approaches one after the other, any other choice side by side again.
TEST(PhaseSequence, LetsALeftTurnRunWithTheOneWayStreetThatEndsOpposite) {
    for (const char* former : {"Split", "Perm", "Prot"}) {
        Signals signals;
        signals.Junction({90, 180, 270});
        TSSignal& signal = signals.At(0, 0);
        for (const eLGItem item : {IT_LANE_GROUP_LANES, itVolume})
            signal.GetLG(WB, LN_THRU)->SetData(0, item);
        for (const char* type : {"Split", former, "pm+pt"}) signals.SetLeft(signal, WB, type);
        EXPECT_EQ(signal.GetLaneGroupTurnType(WB, LN_LEFT_TURN), PERM_PROT_TURN_TYPE) << former;
        EXPECT_EQ(signals.Collisions(), "") << former;
    }
}

TEST(PhaseSequence, GivesNoPhaseOfItsOwnToWhoTurnsBack) {
    Signals signals;
    signals.Junction({0, 90, 180, 270});
    TSSignal& signal = signals.At(0, 0);
    signal.GetLG(WB, LN_U_TURN)->SetData(17, itVolume);
    signals.SetLeft(signal, WB, "Prot");
    const int cycle = signal.SPlan()->mTimePlanCycle;
    signals.SetTurn(signal, NB, LN_RIGHT_TURN, "pt+ov");
    EXPECT_EQ(signal.GetLaneGroupTurnType(NB, LN_RIGHT_TURN), R_PROT_OVER_TURN_TYPE);
    EXPECT_EQ(signal.SPlan()->mTimePlanCycle, cycle);

    // He waits for the right turn, unless he has an arrow as well.
    TCLaneGroup& back = *signal.GetLG(WB, LN_U_TURN);
    const SIM_PhaseIdsBlock arrow = signal.GetLG(WB, LN_LEFT_TURN)->ProtPhases();
    for (const SIM_ProtPermPhaseType green : {SIM_PERMITTED, SIM_PROTECTED}) {
        const bool isProtected = green == SIM_PROTECTED;
        back.SetPhases(isProtected ? arrow : SIM_PhaseIdsBlock{},
                       isProtected ? SIM_PhaseIdsBlock{} : arrow, false);
        EXPECT_EQ(signal.PhaseBlockConflicts(arrow.ids.items, green, WB, LN_U_TURN), isProtected);
    }
}

// At the end of a ramp, say, where nobody drives straight on
TEST(PhaseSequence, GivesALoneTurnTheSamePhasesWhateverItHadBefore) {
    for (const int movement : {LN_LEFT_TURN, LN_RIGHT_TURN}) {
        Signals signals;
        signals.Junction({90, 180, 270});
        TSSignal& signal = signals.At(0, 0);
        const TCLaneGroup& turn = *signal.GetLG(NB, movement);
        for (const eLGItem item : {IT_LANE_GROUP_LANES, itVolume})
            signal.GetLG(NB, LN_LEFT_TURN + LN_RIGHT_TURN - movement)->SetData(0, item);
        const auto phases = [&](const char* type) {
            signals.SetTurn(signal, NB, movement, type);
            return std::pair(turn.ProtPhases(), turn.PermPhases());
        };
        for (const char* type : {"Perm", "Prot"}) {
            const auto first = phases(type);
            for (const char* former : {"Prot", movement == LN_LEFT_TURN ? "D.P+P" : "Free"}) {
                phases(former);
                EXPECT_EQ(phases(type), first) << type << " after " << former;
            }
        }
    }
}

TEST(PhaseSequence, KeepsApproachesApartWhenAnotherSignalJoinsTheController) {
    Signals signals;
    signals.Line(-1000, 0, 2000, 0);
    for (const int x : {0, 1000}) signals.Line(x, -1000, x, 1000);
    signals.LoadAllMovements();
    for (const int x : {0, 1000})
        for (const int approach : {EB, WB}) signals.SetLeft(signals.At(x, 0), approach, "Split");
    signals.At(0, 0).SPlan()->Adopt(signals.At(1000, 0).mNodeId);
    ASSERT_EQ(signals.At(0, 0).SPlan(), signals.At(1000, 0).SPlan());
    EXPECT_EQ(signals.Collisions(), "");
}

// Earlier versions let the two approaches from the east run side by side. Their splits make up a
// cycle that the neighbours have as well.
TEST(PhaseSequence, StaysAsItIsStoredUntilLanesOrPhasesChange) {
    const TemporaryFolder folder;
    int storedCycle = 0;
    {
        Signals former;
        former.Junction({0, 70, 110, 270});
        for (const eLGItem item : {IT_LANE_GROUP_LANES, itVolume})
            former.At(0, 0).GetLG(EB, LN_U_TURN)->SetData(0, item);
        const TSTimePlan& plan = *former.At(0, 0).SPlan();
        const int decided = plan.mTimePlanCycle;
        former.OrderAsEarlierVersions();
        storedCycle = plan.mTimePlanCycle;
        ASSERT_LT(storedCycle, decided);
        ASSERT_TRUE(former.net.SaveFileEx(folder / "former.pon", false));
    }
    for (const bool locked : {false, true}) {
        Signals opened;
        ASSERT_EQ(opened.net.OpenFile(folder / "former.pon", true), TSNetwork::OpenResult::Opened);
        TSSignal& signal = opened.At(0, 0);
        const auto cycle = [&] { return opened.At(0, 0).SPlan()->mTimePlanCycle; };
        signal.SPlan()->SetTimePlanData(locked, itFixed);
        const BarRingPosPhases stored = signal.SPlan()->mTimePlaneBarRingPosPhases;
        opened.net.SetAllLnGrps(150, itVolume, "%any%", {});
        opened.net.MoveNetworkNode(signal.mNodeId, {60, -40, 0});
        opened.net.MoveNetworkNode(signal.mNodeId, {0, 0, 0});
        EXPECT_EQ(cycle(), storedCycle);
        EXPECT_EQ(opened.At(0, 0).SPlan()->mTimePlaneBarRingPosPhases, stored);

        Findings findings;
        TPontaraErrorCheck(findings).CheckPontaraForErrors(opened.net, 0, "%any%");
        EXPECT_TRUE(findings.ids.contains(254)); // two lane groups in conflict

        opened.At(0, 0).GetLG(EB, LN_THRU)->SetData(2, IT_LANE_GROUP_LANES);
        EXPECT_EQ(cycle() > storedCycle, !locked);
        opened.net.undoMang.PerformUndo();
        EXPECT_EQ(cycle(), storedCycle);
    }
}

// So improvements can be tried under today's timings.
TEST(PhaseSequence, ServesNewLanesAlsoWhereTimingsAreLocked) {
    const auto lanes = [](Signals& signals, int approach, int movement, int number) {
        signals.At(0, 0).GetLG(approach, movement)->SetData(number, IT_LANE_GROUP_LANES);
    };
    const auto unserved = [](const Signals& signals) {
        std::string found;
        for (TCNode* node : signals.net.Nodes())
            ForEachLaneGroup(*node, [&](const TSLaneGroup& group) {
                if (node->IsSignal() && group.PhaseBlockIsEmpty(SIM_PROTECTED) &&
                    group.PhaseBlockIsEmpty(SIM_PERMITTED) &&
                    group.LaneGroupApproach().IsPhaseable(group.mLaneGroupDirection))
                    found += MovementName(group.mLaneGroupApproachId, group.mLaneGroupDirection);
            });
        return found;
    };
    const TemporaryFolder folder;
    const auto merge = [&](Signals& signals, eMergeOption what) {
        Signals other;
        other.Junction({0, 90, 180, 270});
        other.net.SaveFile(folder / "other.pon", TCNetwork::SaveMode::Copy);
        signals.net.MergeFile(folder / "other.pon", {moByID, what});
    };
    const std::pair<const char*, std::function<void(Signals&)>> edits[] = {
        {"merged lanes", [&](Signals& s) { merge(s, moLane); }},
        {"merged volumes", [&](Signals& s) { merge(s, moVolume); }},
        {"first lane", [&](Signals& s) { lanes(s, NB, LN_RIGHT_TURN, 1); }},
        {"given back",
         [&](Signals& s) {
             lanes(s, EB, LN_RIGHT_TURN, 0);
             lanes(s, EB, LN_RIGHT_TURN, 1);
         }},
        {"left by a deleted street", [](Signals& s) { s.net.DeleteLink(s.At(0, 0).mNodeId, SB); }},
        {"first who turns back",
         [](Signals& s) { s.At(0, 0).GetLG(EB, LN_U_TURN)->SetData(1, itVolume); }}};
    for (const auto& [name, edit] : edits) {
        SCOPED_TRACE(name);
        Signals signals;
        signals.Junction({0, 90, 180, 270});
        lanes(signals, NB, LN_RIGHT_TURN, 0);
        lanes(signals, EB, LN_U_TURN, 0);
        signals.At(0, 0).GetLG(EB, LN_U_TURN)->SetData(0, itVolume);
        signals.At(0, 0).SPlan()->SetTimePlanData(true, itFixed);
        const int cycle = signals.At(0, 0).SPlan()->mTimePlanCycle;
        const BarRingPosPhases order = signals.At(0, 0).SPlan()->mTimePlaneBarRingPosPhases;
        edit(signals);
        EXPECT_EQ(unserved(signals) + signals.Collisions(), "");
        EXPECT_EQ(signals.At(0, 0).SPlan()->mTimePlanCycle, cycle);
        EXPECT_EQ(signals.At(0, 0).SPlan()->mTimePlaneBarRingPosPhases, order);

        // Earlier versions have left movements without phases, and files keep their figures.
        signals.At(0, 0).GetLG(WB, LN_LEFT_TURN)->mControlPhaseIds = {};
        signals.net.SaveFile(folder / "former.pon", TCNetwork::SaveMode::Copy);
        Signals opened;
        opened.net.OpenFile(folder / "former.pon", true);
        opened.At(0, 0).GetLG(WB, LN_THRU)->SetData(150, itVolume);
        EXPECT_EQ(unserved(opened), "WBL");
    }
}

TEST(PhaseSequence, ComesBackWithItsDelaysWhenASharedControllerIsUndone) {
    Signals signals;
    signals.Line(5000, -1000, 5000, 1000);
    signals.Line(4000, 0, 6000, 0);
    signals.Junction({0, 70, 110, 270});
    signals.OrderAsEarlierVersions();
    const auto delays = [&] {
        return std::pair(signals.At(0, 0).CalcSignalNodeDelay(),
                         signals.At(5000, 0).CalcSignalNodeDelay());
    };
    const auto before = delays();
    for (const int x : {0, 5000}) { // one signal leaves its controller, then the other
        signals.At(x, 0).SPlan()->Adopt(signals.At(5000 - x, 0).mNodeId);
        EXPECT_NE(delays(), before);
        signals.net.undoMang.PerformUndo();
        EXPECT_EQ(delays(), before);
    }
}

TEST(PhaseSequence, ANewSignalHasTheNetworksCycle) {
    Signals drawn;
    drawn.net.netCycle = 850;
    drawn.Line(-1000, 0, 1000, 0);
    drawn.Line(0, -1000, 0, 1000);
    EXPECT_EQ(drawn.At(0, 0).SPlan()->mTimePlanCycle, 850);
}

TEST(PhaseSequence, AnOverlapAndItsLeftTurnAreUndoneTogether) {
    Signals signals;
    signals.Junction({0, 90, 180, 270});
    TSSignal& signal = signals.At(0, 0);
    signal.SetLaneGroupTurnType(NB, LN_LEFT_TURN, "Prot");
    signal.SetLaneGroupTurnType(EB, LN_RIGHT_TURN, "pm+ov");
    const auto before = signals.Phases();
    signal.SetLaneGroupTurnType(NB, LN_LEFT_TURN, "Split");
    EXPECT_NE(signals.Phases(), before);
    signals.net.undoMang.PerformUndo();
    EXPECT_EQ(signals.Phases(), before);
}

// As whoever first sets up the signal does
TEST(PhaseSequence, GivesTheStreetThatWasChosenBeforeItsLanesThePhasesOfTheMainOne) {
    for (const int eastWest : {0, 1}) {
        Signals signals;
        for (const int bearing : {0, 90, 180, 270})
            signals.Line(0, 0, Signals::End(bearing).x, Signals::End(bearing).y);
        TSSignal& signal = signals.At(0, 0);
        signal.SwitchMainStreetOrientation(eastWest);
        signals.LoadAllMovements();
        const auto phases = [&signal](int leg, int opposite) {
            return std::set{signal.GetLG(leg, LN_THRU)->ProtPhases()[0],
                            signal.GetLG(opposite, LN_THRU)->ProtPhases()[0]};
        };
        EXPECT_EQ(phases(EB, WB), (eastWest ? std::set{2, 6} : std::set{4, 8}));
        EXPECT_EQ(phases(NB, SB), (eastWest ? std::set{4, 8} : std::set{2, 6}));
    }
}

// Phases 2 and 6 are those of the street from west to east, so 3 belongs to the stem.
TEST(PhaseSequence, ALeftTurnOfAStemGetsItsUsualPhaseAlsoAfterATrialWithoutSignal) {
    for (const auto trial : {UNSIGNALLED_CONTROLLER_TYPE, CIRCLE_CONTROLLER_TYPE}) {
        Signals signals;
        signals.Junction({90, 180, 270});
        signals.At(0, 0).SwitchMainStreetOrientation(1);
        const int id = signals.At(0, 0).mNodeId;
        signals.net.ChangeNodeControlType(id, trial);
        signals.net.ChangeNodeControlType(id, PRETIMED_CONTROLLER_TYPE);
        signals.SetLeft(signals.At(0, 0), NB, "pm+pt");
        EXPECT_EQ(signals.At(0, 0).GetLG(NB, LN_LEFT_TURN)->ProtPhases()[0], 3);
    }
}
