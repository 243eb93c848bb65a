#pragma once
#include "NetworkBuilder.h"
#include <random>

namespace quillon {

// Six intersections of any kind, askew and at uneven distances, with bends, bays, islands, dropped
// lanes and volumes that don't balance: what users draw.
class RandomTown {
public:
    RandomTown(NetworkBuilder& networkBuilder, TCNetwork& network, unsigned seed)
        : builder(networkBuilder), net(network), unit(network.MetricCoeff()), dice(seed) {
        LayStreets();
        for (int node = 1; node <= kRows * kColumns; ++node) Equip(*net.NetNode(node));
    }

private:
    static constexpr int kRows = 2, kColumns = 3;

    int Between(int least, int most) {
        return least + static_cast<int>(dice() % static_cast<unsigned>(most - least + 1));
    }
    bool OneIn(int chances) { return Between(1, chances) == 1; }

    int NodeNear(eObjType type, int from, int east, int north) {
        const PointInfo at = net.NetNode(from)->mCNodePoint;
        builder.Node(type, nextId, at.x + (east + Between(-25, 25)) * unit,
                     at.y + (north + Between(-25, 25)) * unit);
        return nextId++;
    }

    void LayStreets() {
        const int block[] = {0, Between(260, 500), Between(600, 1200)}, up = Between(400, 900);
        for (int row = 0; row < kRows; ++row)
            for (int column = 0, x = 0; column < kColumns; ++column) {
                x += block[column];
                const int id = 1 + row * kColumns + column, east = x * unit,
                          north = (row * up + Between(-40, 40)) * unit;
                if (const int lanes = Between(1, 2); OneIn(5))
                    builder.Roundabout(id, east, north, lanes, 40 * unit, (42 + 15 * lanes) * unit);
                else
                    builder.Node(OneIn(2) ? OT_SIGNAL : OT_UNSIG, id, east, north);
            }
        const auto street = [&](std::vector<int> nodes) {
            builder.Street("Street", Between(25, 45) * (unit > 1 ? 3 : 2) / 2, nodes);
        };
        for (const int first : {1, 4})
            street({NodeNear(OT_NODE, first, -700, 0), first, first + 1,
                    NodeNear(OT_BEND, first + 1, block[2] / 2, 0), first + 2,
                    NodeNear(OT_NODE, first + 2, 700, 0)});
        for (int south = 1; south <= kColumns; ++south) {
            street({south, south + kColumns});
            if (!OneIn(4)) street({NodeNear(OT_NODE, south, 0, -600), south});
            if (!OneIn(4)) street({NodeNear(OT_NODE, south + kColumns, 0, 600), south + kColumns});
        }
        if (OneIn(2)) street({NodeNear(OT_NODE, 3, 500, -500), 3});
        builder.Connect();
    }

    void Equip(TCNode& node) {
        const bool circle = node.GetControlType() == CIRCLE_CONTROLLER_TYPE, allWay = OneIn(2);
        for (const auto& leg : node.mApproachs) {
            if (!leg) continue;
            LayLanes(*leg, circle ? static_cast<TCUnsig&>(node).mCircleLanesNumber : 0);
            const bool main = leg->mApproachId == 4 || leg->mApproachId == 6;
            if (!node.IsUnsig() || circle) continue;
            if (main && !allWay)
                leg->mApproachUnsigType = UNSIGNAL_FREE;
            else
                leg->mApproachUnsigType = OneIn(4) ? UNSIGNAL_YIELD : UNSIGNAL_STOP;
        }
        if (node.IsSignal())
            builder.Timing(node.mNodeId,
                           OneIn(2) ? PRETIMED_CONTROLLER_TYPE : ACT_COORDINATED_CONTROLLER_TYPE,
                           Between(0, 60), {{2, 35}, {4, 35}, {6, 35}, {8, 35}});
    }

    void LayLanes(TCApproach& leg, int circleLanes) {
        const int prime = leg.FindPrimeDirection(), mostThrough = circleLanes ? circleLanes : 2;
        for (const auto& group : leg.lngrps) {
            if (!group || group->mLaneGroupDirection == LN_U_TURN) continue;
            const int turn = group->mLaneGroupDirection;
            const bool ownLane =
                !circleLanes && (turn == LN_LEFT_TURN || turn == LN_RIGHT_TURN) && OneIn(2);
            group->mLaneGroupLanesNumber =
                int16_t(turn == prime ? Between(1, mostThrough) : ownLane);
            group->mIsSharedBySettings = group->mLaneGroupLanesNumber == 0;
            group->mLaneGroupVolume = int16_t(turn == LN_THRU ? Between(60, 220) : Between(10, 60));
            group->mHeavyVehicles = Between(0, 12);
            group->mEnterBlockedIntersection = OneIn(3) ? Between(1, 3) : 0;
            if (turn != LN_THRU && OneIn(4))
                group->mLaneGroupConflictPeds = int16_t(Between(10, 120));
            if (turn != prime && ownLane && !OneIn(3))
                leg.mStorageLength[turn > LN_THRU] = int16_t(Between(40, 160) * unit);
            if (turn != LN_RIGHT_TURN || turn == prime || circleLanes || !OneIn(4)) continue;
            leg.mRightChannelType = uint8_t(Between(1, leg.Node().IsSignal() ? 4 : 3));
            leg.RightRadius = Between(45, 70) * unit;
        }
    }

    NetworkBuilder& builder;
    TCNetwork& net;
    const int unit;
    std::mt19937 dice;
    int nextId = 100;
};

} // namespace quillon
