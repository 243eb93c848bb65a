// What the map writes beside nodes and links: the labels of one kind of information, and the volume
// diagrams under a point.
#include "DrawnNetwork.h"
#include "IntegerGeometry.h"
#include "MapFigures.h"
#include "NumberTexts.h"
#include "PonGrapHelpUnit.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "PonVolDiagramUnit.h"
#include "Wrapping.h"
#include <cmath>
#include <numbers>

bool TSNetwork::IsPointOnDiagram(const PointInfo& point, TVolDiagram*& diagram,
                                 DirectionEnum& movement) const {
    diagram = nullptr;
    movement = LN_NONE;
    const PointInfo drawn{MulChk(point.x, 10), MulChk(point.y, 10), 0};
    if (mMapDiagramType == ttNone) return false;
    // What is painted last lies on top.
    for (int id = mMaxNodeId; id >= 1; --id) {
        const TCNode* node = NetNode(id);
        for (int d = 9; node && d >= 1; --d) {
            const TSApproach* approach = SApproach(*node, d);
            auto* found =
                approach ? static_cast<TVolDiagram*>(approach->mApproachVolDiagram.get()) : nullptr;
            if (found && found->HitTest(drawn, movement)) {
                diagram = found;
                return true;
            }
        }
    }
    return false;
}

const TCUnsig* TSNetwork::UnsignalisedResults(TCNode& node) const {
    auto* unsignalised = node.IsUnsig() ? static_cast<TCUnsig*>(&node) : nullptr;
    return unsignalised && Editor().PerformUnsigCalc(*unsignalised) ? unsignalised : nullptr;
}

void TSNetwork::MakeDiagramScene(Colour text) {
    mDiagramScene = std::make_unique<SIM_Scene>();
    mInfoLabels.clear();
    Host().Status("Generating Info Image");
    const SceneRef layer = mDiagramScene->CreateAddLayer("Name", text);
    const SceneRef style = mDiagramScene->CreateAddStyle("Names", 0, "Arial Narrow", false, false);
    try {
        if (mMapNodeInfoType != giNone) MakeNodeInfoLabels(*mDiagramScene, layer, style);
    } catch (const ArithmeticError& problem) {
        ReportNotCalculated("The labels of the map", problem);
    }
    Host().Status({});
}

// ---- places of the labels ----

namespace {

constexpr Colour kWhite = 0xFFFFFF, kPaleBlue = 0xE5D5B1;
constexpr int kCentred = 33;

PointInfo Tenfold(const PointInfo& point) {
    return {MulChk(point.x, 10), MulChk(point.y, 10), 0};
}

} // namespace

void TSNetwork::AddInfoLabel(SIM_Scene& scene, SceneRef layer, SceneRef style, InfoLabel label,
                             const std::string& text, Colour background) {
    scene.AddText(layer, style, LayerColour, Tenfold(label.middle), label.angle, text,
                  label.height * 10, kCentred, background);
    label.width = static_cast<int>(text.size()) * label.height / 2; // in a narrow typeface
    mInfoLabels.push_back(label);
}

void TSNetwork::AddNodeInfoLabel(SIM_Scene& scene, SceneRef layer, SceneRef style,
                                 const TCNode& node, const std::string& text) {
    AddInfoLabel(scene, layer, style, {node.mNodeId, 0, node.mCNodePoint, 0, htNames}, text,
                 node.IsSignal() ? kWhite : kPaleBlue);
}

void TSNetwork::AddLinkInfoLabel(SIM_Scene& scene, SceneRef layer, SceneRef style,
                                 const TSApproach& approach, const std::string& text,
                                 bool alongLink) {
    if (text.empty()) return;
    int height = htNames;
    TSApproach::LinkPoint place = approach.GetPointOnLink(alongLink ? 40 : 50, 0);
    if (alongLink) {
        if (place.length < height * 12) height = std::max(place.length / 12, Round(height / 2.5));
        place = approach.GetPointOnLink(40, -(height / 2));
    }
    int angle = ModCycle(90 - place.angle, 360);
    if (angle > 100 && angle <= 280) angle = ModCycle(angle + 180, 360); // never upside down
    AddInfoLabel(scene, layer, style,
                 {approach.Node().mNodeId, approach.mApproachId, place.point, angle, height}, text,
                 kWhite);
}

const TSNetwork::InfoLabel* TSNetwork::LabelAt(const PointInfo& point) const {
    const auto covers = [&point](const InfoLabel& label) {
        const double turn = label.angle * std::numbers::pi / 180, x = point.x - label.middle.x,
                     y = point.y - label.middle.y;
        return std::abs(x * std::cos(turn) + y * std::sin(turn)) * 2 <= label.width &&
               std::abs(y * std::cos(turn) - x * std::sin(turn)) * 2 <= label.height;
    };
    const auto top = std::ranges::find_if(mInfoLabels.rbegin(), mInfoLabels.rend(), covers);
    return top == mInfoLabels.rend() ? nullptr : &*top;
}

// ---- texts ----

namespace {

std::string CycleText(const TCTimePlan& plan) {
    const char* mark = plan.mFirstNodeIsMaster ? "*" : "";
    if (plan.TimePlanControlTypeIsActuated()) mark = "A";
    return TenthsToStr(plan.mTimePlanCycle) + mark;
}

std::string AnalysedText(const TCNode& node) {
    const IMapFigures* figures = static_cast<TSNetwork&>(node.GetNodeNet()).Figures();
    return figures ? figures->Label(node) : "";
}

std::string DelayText(TCNode& node, bool letter) {
    if (node.IsUnsig()) return AnalysedText(node);
    TSSignal* signal = AsSignal(&node);
    if (!signal) return {};
    const double delay = signal->KeptDelay();
    return letter ? std::string(1, DelayToLOS(delay)) : FloatToStrErr(1, delay);
}

std::string ScoreText(TCNode& node) {
    if (node.IsUnsig()) return AnalysedText(node);
    const TSSignal* signal = AsSignal(&node);
    return signal && !signal->SPlan()->TimePlanControlTypeIsActuated()
               ? IntToAnsiStr(signal->CalcSignalNodeDelay())
               : "";
}

} // namespace

std::string TSNetwork::NodeInfoText(TCNode& node) {
    const TCTimePlan* plan = node.Plan();
    const std::string unsignalised = node.IsUnsig() ? "U" : "";
    switch (mMapNodeInfoType) {
    case giNodeNumber: return IntToAnsiStr(node.mNodeId);
    case giCycles: return plan ? CycleText(*plan) : unsignalised;
    case giNatCycles: return plan ? TenthsToStr(plan->mNaturalCycle) : unsignalised;
    case giAverageDelay: return DelayText(node, false);
    case giLOS: return DelayText(node, true);
    case giZones: return node.NodeZoneName();
    case giScore: return ScoreText(node);
    case giLocks:
        if (!plan) return {};
        return plan->mTimePlanIsLocked ? "Lk" : "Un";
    case giICU:
        if (!node.IsIntersection()) return {};
        CalcIntersectionICU(node);
        return FloatToStrErr(1, ICUOf(node)->ICUTotal * 100) + "%";
    default: return AnalysedText(node);
    }
}

// ---- labels ----

void TSNetwork::MakeNodeInfoLabels(SIM_Scene& scene, SceneRef layer, SceneRef style) {
    const eGridInfo kind = static_cast<eGridInfo>(mMapNodeInfoType);
    const auto forNodes = [this](auto&& label) {
        for (int id = 1; id <= mMaxNodeId; ++id) {
            try {
                if (TCNode* node = NetNode(id)) label(*node);
            } catch (const ArithmeticError& problem) {
                Drawn().AsLastDrawn().ReportUndrawable(id, problem);
            }
        }
    };
    switch (kind) {
    case giVolBal:
        return forNodes([&](const TCNode& node) {
            if (!node.IsIntersection()) return;
            ForEachApproach(node, [&](const TSApproach& approach) {
                int entry = 0;
                if (node.FindNextIntersection(approach.mApproachId, entry, true) == 0) return;
                const int gained =
                    MulDiv(approach.ApproachExitVolume(false), 100 - approach.PercMidBlock, 100) -
                    approach.ApproachEntryVolume(false);
                AddLinkInfoLabel(scene, layer, style, approach,
                                 (gained > 0 ? "+" : "") + IntToAnsiStr(gained), true);
            });
        });
    case giLinkLength:
    case giLinkSpeed:
        return forNodes([&](const TCNode& node) {
            if (!node.IsSignal()) return;
            ForEachApproach(node, [&](const TSApproach& approach) {
                const int value = kind == giLinkSpeed
                                      ? approach.mApproachSpeed
                                      : OverridableValue(approach.mInputApproachLinkDistance);
                const bool decimetres = mIsMetric && kind == giLinkLength;
                AddLinkInfoLabel(scene, layer, style, approach,
                                 decimetres ? TenthsToStr(value) : IntToAnsiStr(value), false);
            });
        });
    case giCFCurrent:
    case giCFNatural: return AddCoordFactorLabels(scene, layer, style, kind == giCFNatural);
    case giNatCycles: CalcNatCycs(0); break;
    case giAverageDelay:
    case giLOS:
    case giScore: CalcNetMOEs(0); break;
    default: break;
    }
    if (Figures()) Figures()->PrepareLabels(*this);
    forNodes([&](TCNode& node) {
        if (const std::string text = NodeInfoText(node); !text.empty())
            AddNodeInfoLabel(scene, layer, style, node, text);
    });
}
