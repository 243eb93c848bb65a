#include "MapFigures.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"
#include "PonVolDiagramUnit.h"
#include <cmath>

namespace {

const std::string kError = "Err";

} // namespace

std::string TVolDiagram::RowText(int movement) const {
    const bool isSignal = mVolDiagramApproach.Node().IsSignal();
    if (Type() == ttSpeed) return SpeedText(movement);
    TSLaneGroup& group = *mVolDiagramApproach.GetLG(movement);
    switch (Type()) {
    case ttVolumes: return IntToAnsiStr(group.GetVolSpec({VOL_ADJ_GROWTH}));
    case ttSplit:
    case ttGreen:
    case ttYellow: return isSignal ? GreenText(group) : "";
    case ttVC: return isSignal ? RatioText(group) : AnalysedText(group);
    case ttDelay: return isSignal ? DelayText(group) : AnalysedText(group);
    case ttPhase: return PhaseText(group);
    case ttFlow: return IntToAnsiStr(GetTIAAdjustedFlow(group));
    case ttLOS: {
        if (!isSignal) return {};
        DelayInfo delay;
        group.CalcLGDelays(delay);
        return delay.mTotalDelay < 0 || delay.mTotalDelay >= 1000
                   ? kError
                   : std::string(1, DelayToLOS(delay.mTotalDelay));
    }
    default: return AnalysedText(group);
    }
}

std::string TVolDiagram::AnalysedText(const TSLaneGroup& group) const {
    const IMapFigures* figures = Net().Figures();
    return figures ? figures->RowText(group) : "";
}

std::string TVolDiagram::GreenText(const TSLaneGroup& group) const {
    TGreenFlowPattern green;
    group.MakeGreenArrayMD(green);
    if (Type() == ttSplit) return TenthsToStr(green.FindFlowPatternTotalVolume());
    return TenthsToStr(Type() == ttGreen ? green.FindBeginPulse() : green.FindEndPulse());
}

std::string TVolDiagram::SpeedText(int row) const {
    const TSApproach& approach = mVolDiagramApproach;
    const bool metric = Net().mIsMetric;
    if (row == LN_LEFT_TURN)
        return FixedToStr(approach.InputApproachLinkDistance(), metric ? 1 : 0) +
               (metric ? " m" : "'");
    if (row == LN_THRU) return FixedToStr(approach.mApproachSpeed, 0);
    return TenthsToStr(OverridableValue(approach.FTravelTime)) + " s";
}

std::string TVolDiagram::PhaseText(const TSLaneGroup& group) const {
    if (!group.Signal()) {
        const int control = mVolDiagramApproach.mApproachUnsigType;
        if (!mVolDiagramApproach.Node().IsUnsig()) return {};
        if (control == UNSIGNAL_STOP) return "Stop";
        return control == UNSIGNAL_YIELD ? "Yield" : "";
    }
    std::string text;
    for (const auto type : {SIM_PROTECTED, SIM_PERMITTED})
        for (int i = 0; i < 4; ++i) {
            const int phase = group.PhaseId(type, i);
            if (phase < 0)
                text += " Free";
            else if (phase > 0)
                text += type == SIM_PROTECTED ? "," + IntToAnsiStr(phase)
                                              : ",(" + IntToAnsiStr(phase) + ")";
        }
    return text.empty() ? text : text.substr(1);
}

std::string TVolDiagram::RatioText(TSLaneGroup& group) const {
    DelayInfo delay;
    group.CalcLGDelays(delay);
    group.CalcVCRatioAct(delay);
    if (delay.x < 0) return kError;
    bool left = false, right = false;
    const int turnLane = group.CheckForDefactoLane(left, right);
    if (left) return FixedToStr(turnLane, 2) + "dl";
    if (right) return FixedToStr(turnLane, 2) + "dr";
    return FixedToStr(Round(delay.x * 100), 2);
}

std::string TVolDiagram::DelayText(TSLaneGroup& group) const {
    DelayInfo delay;
    group.CalcLGDelays(delay);
    return delay.mTotalDelay < 0 || delay.mTotalDelay >= 1000
               ? kError
               : IntToAnsiStr(Round(delay.mTotalDelay));
}
