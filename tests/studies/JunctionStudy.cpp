// Draws random signals whose legs stand at any angle, edits them, and counts what went wrong with
// their movements, lanes and phases: junction_study [COUNT [SEED]]. Whoever changes how legs get
// their directions or phases compares the counts of before. Who meets whom is judged by the
// bearings of the streets alone, not by the directions that the program gives them.
#include "EditorNetwork.h"
#include "NodeCompliance.h"
#include "PonTimePlansUnit.h"
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <numbers>
#include <random>

namespace {

using Bearings = std::vector<int>; // of a junction's legs, degrees from north

double Clockwise(double from, double to) {
    const double turn = std::fmod(to - from, 360);
    return turn < 0 ? turn + 360 : turn;
}
double Between(int one, int other) {
    return std::abs(std::remainder(one - other, 360));
}

class Junction : public EditorNetwork {
public:
    explicit Junction(const Bearings& legs) {
        net.mDefaultControl = PRETIMED_CONTROLLER_TYPE;
        for (const int leg : legs) AddLeg(leg);
    }
    void AddLeg(int bearing) { Line(0, 0, End(bearing).x, End(bearing).y); }
    void MoveLeg(int from, int to) { net.MoveNetworkNode(net.NodeInPoint(End(from)), End(to)); }
    TCApproach& Leg(int bearing) {
        return *Node().GetApproach(Node().FindApproachIdFromNode(net.NodeInPoint(End(bearing))));
    }
    TCNode& Node() { return *net.NetNode(net.NodeInPoint({0, 0, 0})); }
    TSSignal& Signal() { return *AsSignal(&Node()); }

    void Load() {
        NetTrans trans(net);
        ForEachLaneGroup(Node(), [](TCLaneGroup& group) {
            if (group.mLaneGroupDirection == LN_U_TURN) return;
            group.SetData(1, IT_LANE_GROUP_LANES);
            group.SetData(group.mLaneGroupDirection == LN_THRU ? 310 : 70, itVolume);
        });
        trans.end();
    }
    void SetTurns(int movement, const char* type, int oneIn = 1) {
        const NodeEdit edit(Node(), dirTiming);
        for (int leg = 1; leg <= 9; ++leg)
            if (Signal().GetLG(leg, movement) && leg % oneIn == 0)
                Signal().SetLaneGroupTurnType(leg, movement, type);
    }

    bool GoesStraightOn(int from, int to) {
        const TCLaneGroup* through = Leg(from).GetLaneGroup(LN_THRU);
        return through && through->mDestinationApproachId == Leg(to).mApproachId;
    }
    bool HcmRefuses() {
        return !NodeCompliance(&Signal(), {SignalMethod::Hcm6th, UserIs::Absent}).Check().empty();
    }
    double Delay() { // seconds a vehicle
        net.CalcNetMOEs(0);
        double delay = 0;
        std::string level;
        Signal().GetIntLOS(delay, level);
        return delay;
    }
    bool LetsSomebodyCross() {
        std::vector<const TSLaneGroup*> groups;
        ForEachLaneGroup(Signal(), [&](const TSLaneGroup& group) { groups.push_back(&group); });
        for (const TSLaneGroup* one : groups)
            for (const TSLaneGroup* other : groups)
                if (Meet(*one, *other) && Unregulated(*one, *other)) return true;
        return false;
    }

private:
    static PointInfo End(int bearing) {
        const double angle = bearing * std::numbers::pi / 180;
        return {static_cast<int>(std::lround(1000 * std::sin(angle))),
                static_cast<int>(std::lround(1000 * std::cos(angle))), 0};
    }
    double Bearing(int slot) {
        const PointInfo end = net.NetNode(Node().GetAdjacentNodeId(slot))->mCNodePoint;
        return std::atan2(end.x, end.y) * 180 / std::numbers::pi;
    }
    // Everybody keeps to the right, so a leg's exit lies a little clockwise of its entry.
    bool Meet(const TCLaneGroup& one, const TCLaneGroup& other) {
        if (one.mLaneGroupApproachId == other.mLaneGroupApproachId) return false;
        if (one.mDestinationApproachId == other.mDestinationApproachId) return true;
        const double entry = Bearing(one.mLaneGroupApproachId) - 0.1,
                     way = Clockwise(entry, Bearing(one.mDestinationApproachId) + 0.1);
        return (Clockwise(entry, Bearing(other.mLaneGroupApproachId) - 0.1) < way) !=
               (Clockwise(entry, Bearing(other.mDestinationApproachId) + 0.1) < way);
    }
    // Whether a permitted turn gives way: to who comes towards it, or turns less to the right.
    bool Waits(const TCLaneGroup& turn, const TCLaneGroup& other) {
        const auto angle = [this](const TCLaneGroup& from, int to) {
            return Clockwise(Bearing(from.mLaneGroupApproachId), Bearing(to));
        };
        const double exit = angle(turn, turn.mDestinationApproachId),
                     entry = angle(turn, other.mLaneGroupApproachId);
        return (entry > 90 && entry < 270 && exit < entry) ||
               (turn.mDestinationApproachId == other.mDestinationApproachId &&
                exit > angle(other, other.mDestinationApproachId));
    }
    bool Unregulated(const TCLaneGroup& one, const TCLaneGroup& other) {
        const TCTimePlan& plan = *Signal().Plan();
        const auto haveGreen = [&](SIM_ProtPermPhaseType green, SIM_ProtPermPhaseType otherGreen) {
            for (const int a : one.mControlPhaseIds[green].ids)
                for (const int b : other.mControlPhaseIds[otherGreen].ids)
                    if (a > 0 && b > 0 && plan.mTimePlanBarriers[a] == plan.mTimePlanBarriers[b] &&
                        (a == b || plan.mTimePlanRings[a] != plan.mTimePlanRings[b]))
                        return true;
            return false;
        };
        const bool waits = Waits(one, other), otherWaits = Waits(other, one);
        return haveGreen(SIM_PROTECTED, SIM_PROTECTED) ||
               (!waits && haveGreen(SIM_PERMITTED, SIM_PROTECTED)) ||
               (!waits && !otherWaits && haveGreen(SIM_PERMITTED, SIM_PERMITTED));
    }
};

std::mt19937 dice;

int Number(int least, int most) {
    return std::uniform_int_distribution(least, most)(dice);
}
bool HasRoom(const Bearings& legs, int bearing, int least) {
    return std::ranges::none_of(legs, [&](int leg) { return Between(leg, bearing) < least; });
}
int FreeBearing(const Bearings& legs, int least) {
    int bearing = Number(0, 359);
    while (!HasRoom(legs, bearing, least)) bearing = Number(0, 359);
    return bearing;
}
Bearings BentStreet(int least, int most) {
    const int first = Number(0, 359), bend = Number(least, most);
    return {first, (first + 180 + (Number(0, 1) ? bend : 360 - bend)) % 360};
}
// Half of them have a street that runs through. At a bend of 16 to 35 degrees it depends on what
// was there before whether a street goes straight on, so there is none.
Bearings UsualLegs(std::size_t count) {
    while (true) {
        Bearings legs = Number(0, 1) ? BentStreet(0, 15) : Bearings{Number(0, 359)};
        while (legs.size() < count) legs.push_back(FreeBearing(legs, 35));
        const bool depends = std::ranges::any_of(legs, [&](int leg) {
            return std::ranges::any_of(legs, [leg](int other) {
                const double bend = 180 - Between(leg, other);
                return bend >= 16 && bend < 35;
            });
        });
        if (!depends) return legs;
    }
}

void AddStreetsAtBends(int count) {
    int atBend = 0, atJunction = 0, junctions = 0, withoutLanes = 0;
    for (int i = 0; i < count; ++i) {
        Bearings legs = BentStreet(18, 34);
        Junction junction(legs);
        for (const int leg : legs) junction.Leg(leg).SetData(2 + 1, IT_TRAVEL_LANES);
        const auto add = [&](int& turned) {
            legs.push_back(FreeBearing(legs, 25));
            junction.AddLeg(legs.back());
            turned += !junction.GoesStraightOn(legs[0], legs[1]);
        };
        add(atBend);
        withoutLanes += junction.Leg(legs[0]).ApproachLanesNumber() != 2 ||
                        junction.Leg(legs[1]).ApproachLanesNumber() != 2;
        if (!junction.GoesStraightOn(legs[0], legs[1])) continue;
        ++junctions;
        add(atJunction);
    }
    std::printf(
        "A street bends by 18 to 34 degrees, and another is added there: it turns at %d of %d "
        "bends, without its lanes at %d, and at %d of %d intersections\n",
        atBend, count, withoutLanes, atJunction, junctions);
}

// Whether a leg that is moved the shorter way comes past another one
bool PassesOthers(const Bearings& others, int from, int to) {
    const double way = std::remainder(to - from, 360);
    return std::ranges::any_of(others, [&](int other) {
        const double there = std::remainder(other - from, 360);
        return way * there > 0 && std::abs(there) < std::abs(way);
    });
}

void MoveLegs(int count, bool withTurnTypes) {
    int refused = 0, refusedPastOthers = 0, crossing = 0, slower = 0, refusedAgain = 0;
    for (int i = 0; i < count; ++i) {
        const Bearings legs = UsualLegs(3 + static_cast<std::size_t>(i % 2));
        Junction junction(legs);
        junction.Load();
        constexpr const char* kTypes[] = {"Perm", "Prot", "Split", "pm+pt"};
        if (withTurnTypes) junction.SetTurns(LN_LEFT_TURN, kTypes[Number(0, 3)], Number(1, 3));
        const bool wasRefused = junction.HcmRefuses();
        const double delay = junction.Delay();

        Bearings moved(legs.begin() + 1, legs.end());
        const int to = FreeBearing(moved, 35);
        const bool passes = PassesOthers(moved, legs[0], to);
        moved.push_back(to);
        junction.MoveLeg(legs[0], to);
        crossing += junction.LetsSomebodyCross();
        Junction drawn(moved);
        drawn.Load();
        if (!wasRefused && junction.HcmRefuses() && !drawn.HcmRefuses())
            ++(passes ? refusedPastOthers : refused);
        junction.MoveLeg(to, legs[0]);
        slower += junction.Delay() > 1.3 * delay;
        refusedAgain += !wasRefused && junction.HcmRefuses();
    }
    std::printf(
        "A leg is moved%s: of %d signals the HCM refuses %d, and %d where it came past "
        "another one; %d let somebody cross; moved back, %d have 1.3 times the delay, and %d "
        "are refused\n",
        withTurnTypes ? ", turn types are chosen" : "", count, refused, refusedPastOthers, crossing,
        slower, refusedAgain);
}

void ChooseTurnTypes(int count, int movement, const char* type) {
    int crossing = 0;
    for (int i = 0; i < count; ++i) {
        Bearings legs;
        while (legs.size() < 3 + static_cast<std::size_t>(i % 3))
            legs.push_back(FreeBearing(legs, 30));
        Junction junction(legs);
        junction.Load();
        if (movement == LN_RIGHT_TURN) junction.SetTurns(LN_LEFT_TURN, "Prot");
        junction.SetTurns(movement, type);
        crossing += junction.LetsSomebodyCross();
    }
    std::printf("All %s turns are \"%s\": %d of %d signals let somebody cross\n",
                movement == LN_LEFT_TURN ? "left" : "right", type, crossing, count);
}

void NameDataDirections(int count) {
    int apart = 0;
    for (int i = 0; i < count; ++i) {
        Bearings legs = BentStreet(0, 15);
        legs.push_back(FreeBearing(legs, 60));
        Junction junction(legs);
        std::vector<int> directions(6);
        junction.Node().MapDataDirs(directions);
        const auto direction = [&](int leg) {
            return std::ranges::find(directions, +junction.Leg(leg).mApproachId) -
                   directions.begin();
        };
        apart += (direction(legs[0]) ^ 1) != direction(legs[1]);
    }
    std::printf("Of %d T's %d have a main street without opposite data directions\n", count, apart);
}

} // namespace

int main(int argc, char** argv) {
    const int count = argc > 1 ? std::atoi(argv[1]) : 1000;
    dice.seed(argc > 2 ? static_cast<unsigned>(std::atoi(argv[2])) : 1);
    AddStreetsAtBends(count);
    for (const bool withTurnTypes : {false, true}) MoveLegs(count, withTurnTypes);
    for (const char* type : {"Perm", "Prot", "pm+pt", "Split"})
        ChooseTurnTypes(count, LN_LEFT_TURN, type);
    for (const char* type : {"Perm", "Prot", "pm+ov", "pt+ov", "Over"})
        ChooseTurnTypes(count, LN_RIGHT_TURN, type);
    NameDataDirections(count);
}
