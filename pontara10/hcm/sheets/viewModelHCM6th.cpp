#include "viewModelHCM6th.h"
#include "PonApproachIds.h"
#include "PonNodeSUnit.h"
#include "SignalSettingsSheet.h"
#include <QScopedValueRollback>

TviewModelHCM6th::TviewModelHCM6th(IMainWindow& main) : TviewModelBaseGrid("HCM6th"), Main(main) {
    fGridController.OnRefreshDataSet = [this](bool aFirstRun) { SetupHCM6thDataset(aFirstRun); };
}

void TviewModelHCM6th::SetNode(TSSignal& node) {
    fNetwork = static_cast<TSNetwork*>(&node.GetNodeNet());
    fNodeID = node.mNodeId;
    fRefusal.clear(); // whoever comes anew is asked anew
    Analyse();
}

void TviewModelHCM6th::Analyse() {
    fNetwork->CalcNatCycs(fNodeID);
    fNetwork->CalcNetMOEs(fNodeID);
    fRefusal = AnalyseForSheet(
        fRefusal, [this](bool asksUser) { return fHCM6thModel.SetNode(fNode(), asksUser); });
}

std::vector<TGridRow> TviewModelHCM6th::DoBuildGridRows() const {
    std::vector<TGridRow> rows;
    for (const TColInfo& leg : LegColumns(*fNode())) {
        const int approach = leg.mColApproachId;
        ForEachLaneGroup(*fNode()->GetApproach(approach), [&](const TCLaneGroup& group) {
            const DirectionEnum movement = group.mLaneGroupDirection;
            const bool visible = (fApproachID <= 0 || fApproachID == approach) &&
                                 (movement != LN_U_TURN || DoGetApproachUTurnShown(group) ||
                                  fAskedUTurns.contains(approach));
            rows.push_back({static_cast<int>(rows.size()), approach, movement,
                            MovementName(approach, movement),
                            TurnMovementId(approach, group.mDestinationApproachId), visible});
        });
    }
    return rows;
}

void TviewModelHCM6th::CreateHCM6thDataset() {
    builtMetric = fNetwork->mIsMetric;
    DoBuildGridColumns();
    fGridController.fRowList = DoBuildGridRows();
    DoBuildGridCells();
    DoRecreateTable();
    DoApplyFilterToGridDataset();
}

bool TviewModelHCM6th::DatasetFits() const {
    const auto fits = [](const TGridRow& needed, const TGridRow& built) {
        return needed.fLabel == built.fLabel && needed.fPicIndex == built.fPicIndex &&
               needed.fVisible == built.fVisible;
    };
    return builtMetric == bool(fNetwork->mIsMetric) &&
           std::ranges::equal(DoBuildGridRows(), fGridController.fRowList, fits);
}

void TviewModelHCM6th::SetupHCM6thDataset(bool aFirstRun) {
    if (!fNode()) return;
    const QScopedValueRollback quiet(fGridController.fDisableDataEvents, true);
    if (!aFirstRun) Analyse();
    if (!DatasetFits()) CreateHCM6thDataset();
    DoFillTable();
    if (fRefusal.empty()) return UpdateShowCaptions(Main, *fNode(), SIM_HCM6th::Of(*fNode()));
    Main.DoClearCoords(); // the former plan's "v/c > 1"
    Main.DoSetStatus(fRefusal, clRed);
}
