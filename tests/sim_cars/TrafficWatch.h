#pragma once
#include "PonSignalUnit.h"
#include "SimNetManagerUnit.h"
#include "SimVehicleUnit.h"
#include "SimVehTypesUnit.h"
#include <complex>
#include <map>
#include <set>
#include <sstream>

namespace quillon {

// Stands at the roadside and notes what must never happen. Call it after every slice.
class TrafficWatch {
public:
    explicit TrafficWatch(const SIM_NetworkTerrain& watched)
        : terrain(watched), motion(watched.context.motion) {}

    void operator()() {
        std::map<int, std::vector<Outline>> byNode; // where streets meet; bridges don't
        terrain.ForEachVehicle([&](const TVehicle& vehicle) {
            NoteRedLight(vehicle);
            if (!vehicle.IsOnLane()) return;
            NoteStanding(vehicle);
            const Outline outline(vehicle, *terrain.gVehicleTypes, motion);
            byNode[vehicle.mNodeId].push_back(outline);
            const TNodePathCurve* path = vehicle.CurNodePath();
            if (path && vehicle.Rear() < -path->mNodePathExitToLaneEntry)
                byNode[path->mPathNodeId].push_back(outline);
        });
        for (auto& [node, outlines] : byNode) NoteCollisions(outlines);
    }

    std::string Describe(const TVehicle& vehicle) const {
        std::ostringstream text;
        text << "#" << vehicle.mVehicleId << " node " << vehicle.mNodeId << " link "
             << vehicle.mLinkId << " from " << vehicle.mLastNodeId << " link "
             << vehicle.mLastLinkId << " lane " << vehicle.Lateral() << " at "
             << vehicle.mVehLinkDistance << " length " << vehicle.mVehLength << " speed "
             << vehicle.mVehSpeed << " turn " << int{vehicle.mRoute.mDirections[1]} << " path "
             << vehicle.mVehNodePathId << " flags " << std::hex << vehicle.mVehFlags.ToBits()
             << std::dec << " time " << terrain.NetworkTime();
        return text.str();
    }

    std::vector<std::string> collisions; // once for each pair
    std::vector<std::string> redLights;  // run by through traffic, later than any yellow explains
    int longestStand = 0;                // ticks
    std::string longestStanding;

private:
    using Identity = std::pair<int, int>; // ids are used again
    static Identity Of(const TVehicle& vehicle) {
        return {vehicle.mVehicleId, vehicle.mVehCreateTime};
    }

    // A vehicle between its axles, as the map shows it: what is beyond them swings out in a turn,
    // where a real truck would bend.
    struct Outline {
        Outline(const TVehicle& drawn, const TVehicleTypes& types, const MotionConstants& motion)
            : vehicle(&drawn) {
            const LineInfoF line = drawn.GetVehLine(100).line; // between its axles
            const double length = std::max(line.length, 1.0);
            centre = {(line.x1 + line.x2) / 2, (line.y1 + line.y2) / 2};
            ahead = {(line.x2 - line.x1) / length, (line.y2 - line.y1) / length};
            halfLength = length / 2;
            halfWidth = types.GetVehWidth(drawn.mVehicleType) / 2.0 - motion.STANDSTILL_GAP * 0.15;
        }
        double ReachAlong(std::complex<double> axis) const {
            return halfLength * std::abs(Dot(ahead, axis)) +
                   halfWidth * std::abs(Dot(ahead * std::complex(0.0, 1.0), axis));
        }
        const TVehicle* vehicle;
        std::complex<double> centre, ahead; // `ahead` is of length 1
        double halfLength, halfWidth;
    };

    static double Dot(std::complex<double> a, std::complex<double> b) {
        return a.real() * b.real() + a.imag() * b.imag();
    }

    // One who creeps into the next lane does so at an angle, and may graze the other.
    bool SharePlace(const TVehicle& a, const TVehicle& b) const {
        return a.mNodeId == b.mNodeId && a.mLinkId == b.mLinkId &&
               a.CurNodePath() == b.CurNodePath() && std::abs(a.Lateral() - b.Lateral()) < 0.375 &&
               std::max(a.Rear(), b.Rear()) + motion.STANDSTILL_GAP <
                   std::min(a.mVehLinkDistance, b.mVehLinkDistance);
    }

    // Two rectangles are apart if they are so along a side of one of them.
    static bool Overlap(const Outline& a, const Outline& b) {
        const std::complex quarterTurn(0.0, 1.0);
        return std::ranges::all_of(
            std::array{a.ahead, a.ahead * quarterTurn, b.ahead, b.ahead * quarterTurn},
            [&](std::complex<double> axis) {
                return std::abs(Dot(a.centre - b.centre, axis)) <
                       a.ReachAlong(axis) + b.ReachAlong(axis);
            });
    }

    void NoteCollisions(std::vector<Outline>& outlines) {
        const auto west = [](const Outline& outline) {
            return outline.centre.real() - outline.ReachAlong(1);
        };
        std::ranges::sort(outlines, {}, west);
        for (auto one = outlines.begin(); one != outlines.end(); ++one)
            for (auto other = one + 1;
                 other != outlines.end() && west(*other) < one->centre.real() + one->ReachAlong(1);
                 ++other)
                if (Overlap(*one, *other) || SharePlace(*one->vehicle, *other->vehicle))
                    NoteCollision(*one->vehicle, *other->vehicle);
    }

    void NoteCollision(const TVehicle& one, const TVehicle& other) {
        if (met.insert(std::minmax({Of(one), Of(other)})).second)
            collisions.push_back(Describe(one) + " in " + Describe(other));
    }

    void NoteRedLight(const TVehicle& vehicle) {
        constexpr int longAgo = 50; // ticks
        const TNode* node = terrain.Node(vehicle.mPrev.mNodeId);
        if (!node || node->kind != DrawnKind::Signalised || vehicle.mNodeId == node->mNodeId ||
            vehicle.mPrevRouteDirection != LN_THRU)
            return;
        const auto& signal = static_cast<const ::TSignalized&>(node->road);
        const SIM_TrafficSignalEnum shown =
            signal.mNodeTrafficSignals[vehicle.mPrev.mLinkId][LN_THRU];
        const int since = signal.mNodeSignalsDuration[vehicle.mPrev.mLinkId][LN_THRU];
        if ((shown == PROT_RED_TRAFFIC_SIGNAL || shown == PERM_RED_TRAFFIC_SIGNAL) &&
            since > longAgo)
            redLights.push_back(Describe(vehicle) + " red for " + std::to_string(since));
    }

    void NoteStanding(const TVehicle& vehicle) {
        const int now = terrain.NetworkTime();
        int& since = lastMoved.try_emplace(Of(vehicle), now).first->second;
        if (vehicle.mNodeId != vehicle.mPrev.mNodeId ||
            vehicle.mVehLinkDistance - vehicle.mPrev.mVehLinkDistance > 5)
            since = now;
        if (now - since <= longestStand) return;
        longestStand = now - since;
        longestStanding = Describe(vehicle);
    }

    const SIM_NetworkTerrain& terrain;
    const MotionConstants& motion;
    std::set<std::pair<Identity, Identity>> met;
    std::map<Identity, int> lastMoved;
};

} // namespace quillon
