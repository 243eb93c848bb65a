#include "UnusualIntersections.h"
#include "PonApproachIds.h"
#include "PonNodeUnit.h"
#include <cmath>

using enum UnusualIntersection::Kind;
using Case = UnusualIntersection;

const std::vector<UnusualIntersection>& UnusualIntersections() {
    constexpr auto kFree = UNSIGNAL_FREE, kStop = UNSIGNAL_STOP, kYield = UNSIGNAL_YIELD;
    constexpr auto kNone = Case::kNone;
    constexpr std::nullopt_t kRefused = std::nullopt;
    constexpr NetworkBuilder::Movement no{};
    const auto lane = [](int volume) { return NetworkBuilder::Movement{1, volume}; };
    const auto lanes = [](int count, int volume) {
        return NetworkBuilder::Movement{count, volume};
    };
    const auto joins = [](int volume) { return NetworkBuilder::Movement{0, volume, true}; };

    // clang-format off
    static const std::vector<Case> cases = {
        // ---- two-way stops ----
        {"T", Stops, 4.02,
         {{"EB", kFree, no, lane(240), joins(40)}, {"WB", kFree, lane(160), lane(300)}, {"NB", kStop, lane(40), no, joins(120)}}},
        {"T with an island for right turns", Stops, 5.96,
         {{"EB", kFree, no, lane(240), joins(500), 1}, {"WB", kFree, lane(360), lane(300)}, {"NB", kStop, lane(40), no, joins(120)}}},
        {"one-way minor street", Stops, 9.86,
         {{"EB", kFree, no, lane(350)}, {"WB", kFree, no, lane(400)}, {"NB", kStop, joins(30), lane(200), joins(40)}, {"SB", kStop}}},
        {"one-way minor street beyond its capacity", Stops, 29.21,
         {{"EB", kFree, no, lane(350)}, {"WB", kFree, no, lane(400)}, {"NB", kStop, joins(30), lane(300), joins(40)}, {"SB", kStop}}},
        {"one-way major street", Stops, 6.26,
         {{"EB", kFree, joins(40), lane(500), joins(60)}, {"WB", kFree}, {"NB", kStop, no, lane(80), joins(50)}, {"SB", kStop, joins(40), lane(90)}}},
        {"free leg that only leads away", Stops, 3.59,
         {{"EB", kFree, no, lane(300), joins(40)}, {"WB", kFree, joins(50), lane(350)}, {"NB", kStop, joins(30), lane(60), joins(45)}, {"SB", kFree}}},
        {"traffic meets a one-way street and must turn", Stops, 6.66,
         {{"EB", kFree, lane(60), no, joins(70)}, {"WB", kFree, joins(30), lane(300), joins(40)}, {"NB", kStop, joins(50), lane(80)}, {"SB", kStop, no, lane(70), joins(40)}}},
        {"ramps of a diamond", Stops, 6.03,
         {{"EB", kFree, no, lane(260), joins(120)}, {"WB", kFree, lane(140), lane(310)}, {"SB", kStop, lane(90), no, joins(150)}, {"NB", kStop}}},
        {"ramps of a diamond, a lane for each turn", Stops, 4.75,
         {{"EB", kFree, no, lane(260), joins(120)}, {"WB", kFree, lane(140), lane(310)}, {"SB", kStop, lane(90), no, lane(150)}, {"NB", kStop}}},
        {"left turns in lanes of their own", Stops, 6.68,
         {{"EB", kFree, lane(40), lane(300), joins(30)}, {"WB", kFree, lane(50), lane(350), joins(20)},
          {"NB", kStop, lane(60), lane(50), joins(40)}, {"SB", kStop, lane(35), lane(70), joins(25)}}},
        {"diagonal streets", Stops, 6.68,
         {{"NE", kFree, lane(40), lane(300), joins(30)}, {"SW", kFree, lane(50), lane(350), joins(20)},
          {"NW", kStop, lane(60), lane(50), joins(40)}, {"SE", kStop, lane(35), lane(70), joins(25)}}},
        {"four-lane major street", Stops, 4.14,
         {{"EB", kFree, lane(35), lanes(2, 700), joins(50)}, {"WB", kFree, lane(45), lanes(2, 800), joins(60)},
          {"NB", kStop, joins(20), lane(15), joins(40)}, {"SB", kStop, joins(25), lane(10), joins(30)}}},
        {"nobody can cross", Stops, kNone,
         {{"EB", kFree, joins(20), lane(1800)}, {"WB", kFree, no, lane(300)}, {"NB", kStop, no, lane(5), joins(5)}, {"SB", kStop}}},
        {"priority road that turns a corner", Stops, kRefused,
         {{"EB", kFree, no, lane(200), joins(390)}, {"NB", kFree, lane(390), no, joins(90)}, {"WB", kStop, joins(60), lane(50)}}},
        {"priority road that turns a corner of a crossing", Stops, kRefused,
         {{"EB", kFree, joins(30), lane(100), joins(390)}, {"NB", kFree, joins(390), lane(90), joins(20)},
          {"WB", kStop, joins(60), lane(50), joins(20)}, {"SB", kStop, joins(10), lane(50), joins(20)}}},
        {"free stem", Stops, kRefused,
         {{"NB", kFree, lane(200), no, joins(150)}, {"EB", kStop, no, lane(90), joins(60)}, {"WB", kStop, joins(80), lane(70)}}},
        {"yield sign opposite a stop sign", Stops, kRefused,
         {{"EB", kFree, joins(20), lane(300)}, {"WB", kFree, joins(30), lane(350)}, {"NB", kStop, joins(30), lane(80)}, {"SB", kYield, joins(40), lane(150)}}},
        {"yield signs alone", Stops, kRefused,
         {{"EB", kYield, no, lane(200)}, {"WB", kYield, no, lane(200)}, {"NB", kYield, joins(30), no, lane(80)}}},
        {"three free legs", Stops, kRefused,
         {{"EB", kFree, no, lane(200)}, {"WB", kFree, no, lane(200)}, {"NB", kFree, no, lane(80)}, {"SB", kStop, no, lane(80)}}},
        {"stop signs at three of five legs", Stops, kRefused,
         {{"EB", kFree, no, lane(200)}, {"WB", kFree, no, lane(200)}, {"NB", kStop, no, lane(80)}, {"SB", kStop, no, lane(80)}, {"SW", kStop, no, lane(40)}}},
        {"traffic without a lane", Stops, kRefused,
         {{"EB", kFree, no, lane(200)}, {"WB", kFree, no, lane(200)}, {"NB", kStop, lanes(0, 30), no, lanes(0, 80)}}},
        // ---- all-way stops ----
        {"all-way stop", Stops, 17.3,
         {{"EB", kStop, joins(50), lane(200), joins(50)}, {"WB", kStop, joins(50), lane(200), joins(50)},
          {"NB", kStop, joins(50), lane(200), joins(50)}, {"SB", kStop, joins(50), lane(200), joins(50)}}},
        {"all-way stop at a T", Stops, 11.83,
         {{"EB", kStop, joins(50), lane(300)}, {"WB", kStop, no, lane(300), joins(100)}, {"SB", kStop, lane(100), no, joins(50)}}},
        {"all-way stop with a free leg that only leads away", Stops, 12.16,
         {{"NB", kStop, joins(40), lane(200), joins(60)}, {"EB", kStop, joins(30), lane(250), joins(40)}, {"WB", kStop, joins(50), lane(220)}, {"SB", kFree}}},
        {"all-way stop that nobody crosses", Stops, 9.95,
         {{"EB", kStop, no, lane(300), joins(60)}, {"WB", kStop, joins(80), lane(250)}, {"NB", kStop}}},
        {"all-way stop far beyond its capacity", Stops, 204.2,
         {{"EB", kStop, no, lanes(2, 840)}, {"WB", kStop, no, lanes(2, 840)}, {"NB", kStop, no, lanes(2, 840)}, {"SB", kStop, no, lanes(2, 840)}}},
        {"all-way stop of five legs", Stops, kRefused,
         {{"EB", kStop, no, lane(90)}, {"WB", kStop, no, lane(90)}, {"NB", kStop, no, lane(80)}, {"SB", kStop, no, lane(80)}, {"SW", kStop, no, lane(40)}}},
        {"all-way stop with four lanes", Stops, kRefused,
         {{"EB", kStop, no, lane(90)}, {"WB", kStop, lane(50), lanes(3, 300)}, {"NB", kStop, lane(80)}}},
        {"all-way stop with traffic without a lane", Stops, kRefused,
         {{"EB", kStop, no, lane(300)}, {"WB", kStop, no, lane(90)}, {"NB", kStop, lanes(0, 80)}}},
        // ---- roundabouts ----
        {"roundabout", Roundabout, {{12.21, 8.84}},
         {{"NB", kYield, joins(100), lane(200), joins(50)}, {"SB", kYield, joins(80), lane(150), joins(60)},
          {"EB", kYield, joins(60), lane(250), joins(90)}, {"WB", kYield, joins(110), lane(300), joins(70)}}},
        {"roundabout with a free lane for right turns", Roundabout, {{8.58, 6.21}},
         {{"NB", kYield, joins(100), lane(200), joins(50)}, {"SB", kYield, joins(80), lane(150), lane(580), 2},
          {"EB", kYield, joins(60), lane(250), joins(90)}, {"WB", kYield, joins(110), lane(300), joins(70)}}},
        {"roundabout of three legs", Roundabout, {{7.76, 5.92}},
         {{"NB", kYield, lane(120), no, joins(80)}, {"EB", kYield, no, lane(300), joins(90)}, {"WB", kYield, joins(140), lane(260)}}},
        {"roundabout with a leg that only leads away", Roundabout, {{10.92, 7.89}},
         {{"NB", kYield, joins(100), lane(200), joins(50)}, {"SB", kYield},
          {"EB", kYield, joins(60), lane(250), joins(90)}, {"WB", kYield, joins(110), lane(300), joins(70)}}},
        {"roundabout far beyond its capacity", Roundabout, {{1077.7, 832.7}},
         {{"NB", kYield, joins(300), lane(600), joins(150)}, {"SB", kYield, joins(240), lane(450), joins(180)},
          {"EB", kYield, joins(180), lane(750), joins(270)}, {"WB", kYield, joins(330), lane(900), joins(210)}}},
        {"roundabout with an entry of three lanes", Roundabout, kRefused,
         {{"NB", kYield, joins(100), lanes(3, 1420), joins(50)}, {"SB", kYield, joins(80), lane(150), joins(60)},
          {"EB", kYield, joins(60), lane(250), joins(90)}, {"WB", kYield, joins(110), lane(300), joins(70)}}},
        {"roundabout with traffic without a lane", Roundabout, kRefused,
         {{"NB", kYield, lanes(0, 100), lanes(0, 50)}, {"EB", kYield, no, lane(300), joins(90)}, {"WB", kYield, joins(140), lane(260)}}},
        // ---- signals ----
        {"two one-way streets", Signal, 19.08,
         {{"EB", kStop, no, lanes(2, 700)}, {"WB", kStop}, {"NB", kStop, no, lane(300)}, {"SB", kStop}}, {{2, 50}, {4, 50}}},
        {"two one-way streets far beyond their capacity", Signal, 163.23,
         {{"EB", kStop, no, lanes(2, 2200)}, {"WB", kStop}, {"NB", kStop, no, lane(300)}, {"SB", kStop}}, {{2, 50}, {4, 50}}},
        {"signal at the ramps of a diamond", Signal, 18.57,
         {{"EB", kStop, no, lanes(2, 700)}, {"WB", kStop, no, lane(300)}, {"SB", kStop, lane(150), no, lane(90)}, {"NB", kStop}},
         {{4, 50}, {6, 50}, {8, 50}}},
        {"signal at the ramps of a diamond, one lane for both turns", Signal, 18.93,
         {{"EB", kStop, no, lanes(2, 700)}, {"WB", kStop, no, lane(300)}, {"SB", kStop, lane(150), no, joins(90)}, {"NB", kStop}},
         {{4, 50}, {6, 50}, {8, 50}}},
        {"signal at a fifth leg that only leads away", Signal, kRefused,
         {{"EB", kStop, no, lanes(2, 700)}, {"WB", kStop}, {"NB", kStop, no, lane(300)}, {"SB", kStop}, {"SW", kStop}}, {{2, 50}, {4, 50}}},
        {"signal of five legs", Signal, kRefused,
         {{"EB", kStop, no, lane(300)}, {"WB", kStop, no, lane(300)}, {"NB", kStop, no, lane(300)}, {"SB", kStop, no, lane(300)}, {"SW", kStop, no, lane(100)}},
         {{2, 50}, {4, 50}, {6, 50}, {8, 50}}},
    };
    // clang-format on
    return cases;
}

void LayUnusualIntersections(TCNetwork& net) {
    constexpr int kApart = 4000, kReach = 900, kPerRow = 8;
    NetworkBuilder build(net);
    const std::vector<Case>& cases = UnusualIntersections();
    int end = static_cast<int>(cases.size());
    for (std::size_t i = 0; i < cases.size(); ++i) {
        const int id = static_cast<int>(i) + 1, x = static_cast<int>(i) % kPerRow * kApart,
                  y = static_cast<int>(i) / kPerRow * kApart;
        switch (cases[i].kind) {
        case Stops: build.Stop(id, x, y); break;
        case Roundabout: build.Roundabout(id, x, y, 1, 40, 56); break;
        case Signal: build.Signal(id, x, y); break;
        }
        for (const Case::Leg& leg : cases[i].legs) {
            // Traffic to the north comes from the south.
            const std::string_view name = leg.name;
            const auto from = [&](char toward, char away) {
                if (std::ranges::count(name, toward) > 0) return -kReach;
                return std::ranges::count(name, away) > 0 ? kReach : 0;
            };
            const bool diagonal = !name.ends_with('B');
            build.External(++end, x + from('E', 'W') * (diagonal ? 7 : 10) / 10,
                           y + from('N', 'S') * (diagonal ? 7 : 10) / 10);
            build.Street(leg.name, 30, {end, id});
        }
    }
    build.Connect();
    for (std::size_t i = 0; i < cases.size(); ++i) {
        const int id = static_cast<int>(i) + 1;
        for (const Case::Leg& leg : cases[i].legs) {
            build.Leg(id, leg.name, leg.left, leg.through, leg.right);
            build.Control(id, leg.name, leg.sign);
            build.Approach(id, leg.name).mRightChannelType = static_cast<uint8_t>(leg.island);
        }
        if (cases[i].kind != Signal) continue;
        build.Timing(id, PRETIMED_CONTROLLER_TYPE, 0, cases[i].phases);
        for (const Case::Leg& leg : cases[i].legs) // nobody comes towards a stem's left turn
            if (leg.left.lanes > 0 && leg.through.lanes == 0) {
                TCLaneGroup& left = *build.Approach(id, leg.name).GetLaneGroup(LN_LEFT_TURN);
                left.SetPhases(left.PermPhases(), {}, false);
            }
    }
}
