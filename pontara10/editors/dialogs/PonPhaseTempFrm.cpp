#include "PonPhaseTempFrm.h"
#include "PonApproachIds.h"
#include "PonNetworkSUnit.h"
#include <QDialogButtonBox>
#include <QVBoxLayout>

TPhaseTempWnd::TPhaseTempWnd(QWidget* owner, TSNetwork& network)
    : SheetDialog(owner, "Phase Template Editor", network),
      phases(network.mTemplateMovementPhaseIds) {
    auto* page = new QVBoxLayout(this);
    page->addWidget(prop);
    page->addWidget(OkCancelButtons());
    FillSheet();
}

std::vector<TColInfo> TPhaseTempWnd::Columns() const {
    std::vector<TColInfo> columns;
    for (int place = 1; place <= 4; ++place) // EB, WB, NB, SB
        for (const int movement : {LN_LEFT_TURN, LN_THRU}) {
            const int approach = ApproachIdAtColumn(place);
            columns.push_back({approach, movement, MovementName(approach, movement),
                               MovementIdByTurnType(approach, movement)});
        }
    return columns;
}

SheetRows TPhaseTempWnd::Rows() const {
    const auto arterial = [this](int set, const char* label, const char* tip) -> SheetRow {
        const auto phase = [this, set](Cell c) -> int32_t& {
            return phases[set][c.approachId][c.movement == LN_THRU];
        };
        return {.label = label,
                .tip = tip,
                .type = riNumber,
                .limits = {0, 16},
                .show = phase,
                .store = [phase](Cell c, const Entry& entry) { phase(c) = entry.value; }};
    };
    return {arterial(0, "North South Arterial", "Default Phase Number on NS Arterial"),
            arterial(1, "East West Arterial", "Default Phase Number on EW Arterial")};
}

void TPhaseTempWnd::Show() {
    constexpr std::pair<int, int> kDiagonalFollows[] = {
        {1, 2}, {3, 6}, {7, 4}, {9, 8}}; // NE as NB, NW as WB, SE as EB, SW as SB
    constexpr int kThrough = 1;
    if (exec() != Accepted || phases == net.mTemplateMovementPhaseIds) return;
    for (auto& set : phases)
        for (const auto& [diagonal, main] : kDiagonalFollows)
            set[diagonal][kThrough] = set[main][kThrough];
    NetTrans trans(net);
    net.mTemplateMovementPhaseIds = phases;
    net.AddToNetworkCurChanges(NET_CHANGED_NET_SETTINGS);
    trans.end();
}
