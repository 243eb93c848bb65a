#include "PonReportUnit.h"
#include "PonTIAVolumes.h"

namespace {

constexpr DirectionEnum kMainMovements[] = {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN};
constexpr int kCardinalApproaches = 4; // EB, WB, NB, SB come first

constexpr TReportOptions kOfTraffic{irDetectors,      irTimingInputs, irVCDelay, irActuatedInputs,
                                    irActuatedGreens, irStops,        irQueues};
constexpr TReportOptions kOfLanes{irLaneInputs,    irLaneOutputs, irVolumeInputs,
                                  irVolumeOutputs, irSimulation,  irLOS};
constexpr TReportOptions kOfPhases{irLOS, irTimingInputs, irActuatedInputs, irActuatedGreens};

constexpr TReportSet kByRoundaboutLeg{rptHCM2010RoundaboutDetail, rptHCM6thRoundaboutDetail};
constexpr TReportSet kByLeg{rptHCM2010SignalizedPedestrians, rptHCM2010SignalizedBicycles,
                            rptHCM2010TWSCPedestrians,       rptHCM6thSignalizedPedestrians,
                            rptHCM6thSignalizedBicycles,     rptHCM6thTWSCPedestrians};
constexpr TReportSet kOfStopControl{rptHCM2010AWSCDetail, rptHCM2010TWSCDetail, rptHCM6thAWSCDetail,
                                    rptHCM6thTWSCDetail};

bool IsMain(int movement) {
    return movement >= LN_LEFT_TURN && movement <= LN_RIGHT_TURN;
}

bool IsInUse(const TCLaneGroup* group) {
    return group && (group->mLaneGroupLanesNumber > 0 || CarriesTraffic(*group));
}

// The one phase that serves a group; 0 where it has none or several.
int SinglePhaseOf(const TCLaneGroup& group) {
    const SIM_PhaseIdsBlock phases =
        group.ProtPhases()[0] != 0 ? group.ProtPhases() : group.PermPhases();
    return phases[0] > 0 && phases[1] == 0 ? phases[0] : 0;
}

class ColumnBuilder {
public:
    ColumnBuilder(TReportImage& image, const TCNode& node) : image(image), node(node) {}

    // A text file has a column for every left, through and right, so that all intersections line up
    // in a spreadsheet.
    void AddByOptions(TReportOptions options, bool textFile) {
        int legs = 0;
        ForEachLeg([&](const TSApproach& approach) { legs += IsLinked(approach); });
        for (int place = 1; place <= 9; ++place) {
            const int d = ApproachIdAtColumn(place);
            const bool linked = node.GetAdjacentNodeId(d) > 0;
            for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
                const TSLaneGroup* group = linked ? SLaneGroup(node, d, movement) : nullptr;
                const bool linesUp =
                    textFile && IsMain(movement) && (linked || place <= kCardinalApproaches);
                if (linesUp || (group && IsWanted(*group, options, legs)))
                    Add(d, movement, group && node.IsSignal() ? SinglePhaseOf(*group) : 0);
            }
        }
        if (options.HasAny(kOfPhases)) AddPhasesWithoutColumn();
    }

    void AddForDiamond() {
        ForEachLeg([&](const TSApproach& approach) {
            for (int movement = LN_LEFT_TURN_2; movement <= LN_RIGHT_TURN_2; ++movement)
                if (IsLinked(approach) && IsInUse(approach.GetLaneGroup(movement)))
                    Add(approach.mApproachId, movement);
        });
    }

    void AddByType(TReportType type) {
        if (type == rptPhase) ForEachPhase([&](int phase) { Add(phase, LN_NONE, phase); });
        ForEachLeg([&](const TSApproach& approach) {
            const int d = approach.mApproachId;
            if (type == rptLeft && IsLinked(approach)) AddPermittedLefts(approach);
            if ((type == rptNet1 || type == rptNet2) && IsLinked(approach) &&
                approach.ApproachExitVolume(true) > 0)
                Add(d, LN_THRU);
            if (kByLeg.Has(type)) Add(d, LN_THRU);
            for (const DirectionEnum movement : kMainMovements)
                if (kByRoundaboutLeg.Has(type)) Add(d, movement);
            for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
                if (const TCLaneGroup* group = approach.GetLaneGroup(movement);
                    kOfStopControl.Has(type) && group &&
                    (IsMain(movement) || group->mIsSharedBySettings || IsInUse(group)))
                    Add(d, movement);
        });
    }

private:
    static bool IsLinked(const TCApproach& approach) { return approach.mAppSourceNodeId > 0; }

    static bool IsWanted(const TSLaneGroup& group, TReportOptions options, int legs) {
        const int movement = group.mLaneGroupDirection;
        return (options.HasAny(kOfTraffic) && group.mLGTotalVolume > 0) ||
               (options.HasAny(kOfLanes) && ((legs < 5 && IsMain(movement)) || IsInUse(&group))) ||
               (options.HasAny(kOfPhases) && movement < LN_THRU && CarriesTraffic(group) &&
                group.IsPermMovement());
    }

    void AddPhasesWithoutColumn() {
        ForEachPhase([&](int phase) {
            if (std::ranges::count(image.columns, phase, &ReportColumn::mReportColumnParam) == 0)
                Add(kPhaseOnlyColumn, LN_NONE, phase);
        });
    }

    void AddPermittedLefts(const TSApproach& approach) {
        ForEachLaneGroup(approach, [&](const TSLaneGroup& group) {
            TSLaneGroup* lefts = nullptr;
            if (group.mLGTotalVolume > 0 && group.IsPermMovement() &&
                (group.mLaneGroupDirection < LN_THRU ||
                 group.AssignedLeftVolumeProportion(lefts) > 0))
                Add(approach.mApproachId, group.mLaneGroupDirection);
        });
    }

    template <typename Action> void ForEachLeg(Action action) const {
        ForEachApproachInColumnOrder(node, action);
    }
    template <typename Action> void ForEachPhase(Action action) const {
        for (int phase = 1; node.Plan() && phase <= kMaxPhaseId; ++phase)
            if (node.Plan()->GetCPhaseObject(phase)) action(phase);
    }
    void Add(int d, int movement, int phase = 0) {
        image.AddCol(node.mNodeId, d, static_cast<DirectionEnum>(movement), phase);
    }

    TReportImage& image;
    const TCNode& node;
};

} // namespace

void TReportWriter::DoSetupColumns(TReportType type, TReportOptions options, const TCNode& node) {
    FReportImage.columns.clear();
    ColumnBuilder builder(FReportImage, node);
    if (options == TReportOptions(irICUD)) {
        builder.AddForDiamond();
        ColumnBuilder(FReportImage,
                      *Net().NetNode(ICUOf(*Net().NetNode(node.mNodeId))->ICUDiamondI))
            .AddForDiamond();
    } else if (!options.Empty()) {
        builder.AddByOptions(options, FPrintContext->TextOnly());
    }
    builder.AddByType(type);
}
