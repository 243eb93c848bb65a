// An intersection has the same figures whichever way it lies: the classic ones, those of the HCM
// 2000, 2010 and 6th edition, of stops, roundabouts and the ICU. INTERSECTIONS=300 tries that many
// in place of a few, INTERSECTIONS_FROM=7 begins with another seed.
#include "../laws/RandomJunctions.h"
#include "../laws/Setting.h"
#include "AnalysingHost.h"
#include "PonVolDiagramUnit.h"
#include "RecordingPaintDevice.h"
#include <gmock/gmock.h>
#include <map>

namespace {

class LoneIntersection {
public:
    explicit LoneIntersection(unsigned seed) {
        std::mt19937 random(seed);
        RandomJunctions drawn(net, random, 1);
        constexpr SIM_ControlTypeEnum kControls[] = {
            PRETIMED_CONTROLLER_TYPE, ACTUATED_CONTROLLER_TYPE, PRETIMED_CONTROLLER_TYPE,
            UNSIGNALLED_CONTROLLER_TYPE, CIRCLE_CONTROLLER_TYPE};
        for (const TCNode* node : net.Nodes())
            if (node->IsIntersection()) id = node->mNodeId;
        net.ChangeNodeControlType(id, kControls[seed % std::size(kControls)]);
        drawn.Equip();
        for (const HcmEdition* edition : kHcmEditions)
            for (const auto approval :
                 {edition->approved.ignoreUTurns, edition->approved.reducedPedGreen,
                  edition->approved.volumeAdjustments, edition->approved.overlapModification})
                Node().*approval = true;
    }

    TCNode& Node() { return *net.NetNode(id); }

    void TurnBy90Degrees() {
        NetTrans whole(net);
        for (TCNode* node : net.Nodes())
            node->mCNodePoint = {-node->mCNodePoint.y, node->mCNodePoint.x, 0};
        for (int pass = 0; pass < 2; ++pass) // the second one knows all slots
            for (TCNode* node : net.Nodes()) node->ExchangeApproachesByAzimuth();
        for (TCNode* node : net.Nodes())
            node->AddToNodeCurrentChanges({dirVol, dirLane, dirTiming});
        whole.end();
    }

    // How the program takes each movement, and the legs of a stop clockwise from the one that
    // stands for northbound. Crowded legs, or a T at 45 degrees, may be taken otherwise when
    // turned.
    std::pair<std::vector<int>, std::map<std::pair<int, int>, int>> Layout() {
        std::vector<int> directions(6), legs;
        if (Node().IsUnsig()) Node().MapDataDirs(directions);
        for (const int direction : {0, 2, 1, 3, 4, 5})
            legs.push_back(
                Node().GetAdjacentNodeId(directions[static_cast<std::size_t>(direction)]));
        std::map<std::pair<int, int>, int> movements;
        ForEachLaneGroup(Node(), [&](const TCLaneGroup& group) {
            movements[{group.LaneGroupApproach().mAppSourceNodeId, group.mDestinationNodeId}] =
                group.mLaneGroupDirection;
        });
        return {legs, movements};
    }

    std::map<std::string, std::string> Figures() {
        std::map<std::string, std::string> figures;
        net.CalcNetMOEs(0);
        for (int type = ttNone + 1; type <= ttHCM6thVC; ++type) {
            net.mMapDiagramType = static_cast<uint8_t>(type);
            net.Figures()->PrepareDiagrams(net);
            ForEachApproach(Node(), [&](TSApproach& approach) {
                TVolDiagram diagram(approach, {});
                diagram.SetVolDiagramPosition(LineBetween({0, 0, 0}, {9000, 0, 0}), false);
                for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
                    if (diagram.mDirVolDiagramHeight[movement] != TVolDiagram::kNoRow)
                        figures["diagram " + std::to_string(type) + ", from node " +
                                std::to_string(approach.mAppSourceNodeId) + ", movement " +
                                std::to_string(movement)] = diagram.RowText(movement);
            });
        }
        for (int kind = giNone + 1; kind <= giHCM6thIntDelay; ++kind) {
            net.mMapNodeInfoType = static_cast<uint8_t>(kind);
            net.Figures()->PrepareLabels(net);
            net.MakeDiagramScene(0);
            RecordingPaintDevice device;
            net.mDiagramScene->PaintScene({-200000, 200000, 200000, -200000, 1, 1, nullptr, 0},
                                          device, RasterOp::Copy, NoColour);
            std::multiset<std::string> texts;
            for (const auto& figure : device.figures)
                if (figure.kind == RecordingPaintDevice::Kind::Text) texts.insert(figure.text);
            for (const std::string& text : texts)
                figures["label " + std::to_string(kind)] += text + ' ';
        }
        return figures;
    }

private:
    AnalysingHost host;
    TSNetwork net{host};
    int id = 0;
};

template <typename Check> void ForIntersections(Check check) {
    const unsigned first = Setting("INTERSECTIONS_FROM", 1), count = Setting("INTERSECTIONS", 25);
    for (unsigned seed = first; seed < first + count && !testing::Test::HasFailure(); ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        LoneIntersection intersection(seed);
        check(intersection);
    }
}

} // namespace

TEST(LoneIntersections, KeepTheirFiguresWhenTurned) {
    ForIntersections([](LoneIntersection& intersection) {
        auto [legs, movements] = intersection.Layout();
        const auto figures = intersection.Figures();
        intersection.TurnBy90Degrees();
        std::rotate(legs.begin(), legs.begin() + 1, legs.begin() + 4);
        if (intersection.Layout() != std::pair(legs, movements)) return;
        EXPECT_THAT(intersection.Figures(), testing::ContainerEq(figures));
    });
}

TEST(LoneIntersections, AreAnalysedInTheirOwnCycle) {
    ForIntersections([](LoneIntersection& intersection) {
        TSSignal* signal = AsSignal(&intersection.Node());
        if (!signal || signal->GetControlType() != PRETIMED_CONTROLLER_TYPE) return;
        std::string refusal;
        HcmSignalAnalysis<Hcm2010>::PerformComputation(signal, false, refusal);
        if (refusal.empty())
            EXPECT_NEAR(SignalResults<Hcm2010>::Of(*signal).CycleLength[1],
                        signal->Plan()->mTimePlanCycle / 10.0, 0.1);
    });
}
