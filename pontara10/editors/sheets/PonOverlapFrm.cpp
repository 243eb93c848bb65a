#include "PonOverlapFrm.h"
#include "DrawnNetwork.h"
#include "PhaseLists.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "PonSignalUnit.h"
#include "PonVirtualControllerUnit.h"
#include "SignalRows.h"
#include "TimingRules.h"

SIM_VirtualControllerData* VirtualControllerDataOf(TSNetwork& net, const TCNode* node) {
    const bool virtualOne = node && node->GetControlType() == NTCIP_CONTROLLER_TYPE;
    const auto* drawn =
        virtualOne ? dynamic_cast<TSignalized*>(net.Drawn().Node(node->mNodeId)) : nullptr;
    auto* controller =
        drawn ? dynamic_cast<TVirtualController*>(drawn->mSignalController.get()) : nullptr;
    return controller ? &controller->mVirtualControllerData : nullptr;
}

namespace {

using Data = SIM_VirtualControllerData;
constexpr int kControllerPhases = 16, kLastTimingRow = 17;

Data& DataOf(Cell c) {
    return *VirtualControllerDataOf(c.net, c.node);
}

bool AtController(Cell c) {
    return VirtualControllerDataOf(c.net, c.node) != nullptr;
}

SheetRow ColumnNumberRow(const char* label, bool (*where)(Cell) = AtController) {
    return {.label = label, .tip = label, .where = where, .show = [](Cell c) { return c.col; }};
}

SheetRow PhaseListRow(SheetRow row, std::function<VirtualPhaseList&(Data&, int col)> phases) {
    row.type = riStringErr;
    row.limits = {0, static_cast<int>(3 * VirtualPhaseList().size())};
    row.show = [phases](Cell c) { return PhaseListToStr(phases(DataOf(c), c.col), " "); };
    row.store = [phases](Cell c, const Entry& entry) {
        if (ReadPhaseList(entry.text, phases(DataOf(c), c.col))) c.net.mNetworkIsChanged = true;
    };
    return row;
}

SheetRows PhaseRows() {
    SheetRow lagging = rows::LaggingPhase(), weight = rows::PhaseWeight();
    lagging.where = [](Cell c) {
        return c.phase && c.node->Plan()->SwappedPositionPhaseId(c.col) != 0;
    }; // even an idle one
    weight.tip = "Optimize Phase Weight (Delays).";
    weight.limits = {1, 20};
    return {ColumnNumberRow("Phase ID", AtPhase),
            rows::MinimumInitial(),
            rows::MinimumSplit(),
            rows::MaximumSplit(),
            rows::YellowTime(),
            rows::AllRedTime(),
            lagging,
            weight,
            rows::VehicleExtension(),
            rows::MinimumGap(),
            rows::TimeBeforeReduce(),
            rows::TimeToReduce(),
            rows::RecallMode(),
            rows::WalkTime(),
            rows::FlashDontWalk(),
            rows::DualEntry(),
            rows::FixedForceOff()};
}

SheetRows ControllerRows() {
    const SheetRow separator = {.type = riDisabled};
    const auto overlapInUse = [](Cell c) {
        return AtController(c) && DataOf(c).mVirtualControllerOverlaps[c.col].mOverlapType != 0;
    };
    const auto channelInUse = [](Cell c) {
        return AtController(c) && DataOf(c).mVirtualControllerChannels[c.col].mChannelType != 0;
    };
    return {
        PhaseListRow(
            {.label = "Phase Compatibility", .tip = "Phase Compatibility", .where = AtPhase},
            [](Data & data, int col) -> auto& { return data.mCompatiblePhases[col]; }),
        separator,
        ColumnNumberRow("Ring Position"),
        ControllerNumberRow(
            {.label = "Ring 1 Phase Sequence",
             .tip = "Ring 1 Phase Sequence",
             .limits = {0, kControllerPhases}},
            [](Data & data, int col) -> auto& { return data.mVirtualControllerRing1[col]; }),
        ControllerNumberRow(
            {.label = "Ring 2 Phase Sequence",
             .tip = "Ring 2 Phase Sequence",
             .limits = {0, kControllerPhases}},
            [](Data & data, int col) -> auto& { return data.mVirtualControllerRing2[col]; }),
        separator,
        ColumnNumberRow("Overlap ID"),
        ControllerNumberRow(
            {.label = "Overlap Type", .tip = "Overlap Type", .limits = {0, 99}},
            [](Data & data, int col) -> auto& {
                return data.mVirtualControllerOverlaps[col].mOverlapType;
            }),
        PhaseListRow(
            {.label = "Overlap Included Phases",
             .tip = "Overlap Included Phase(s)",
             .where = overlapInUse},
            [](Data & data, int col) -> auto& {
                return data.mVirtualControllerOverlaps[col].mOverlapIncludedPhases;
            }),
        PhaseListRow(
            {.label = "Overlap Modifier Phases",
             .tip = "Overlap Modifier Phase(s)",
             .where = overlapInUse},
            [](Data & data, int col) -> auto& {
                return data.mVirtualControllerOverlaps[col].mOverlapModifierPhases;
            }),
        separator,
        ColumnNumberRow("Channel ID"),
        ControllerNumberRow(
            {.label = "Channel Type", .tip = "Channel Source Type", .limits = {0, 99}},
            [](Data & data, int col) -> auto& {
                return data.mVirtualControllerChannels[col].mChannelType;
            }),
        ControllerNumberRow(
            {.label = "Channel Source",
             .tip = "Channel Source ID",
             .limits = {0, 99},
             .where = channelInUse},
            [](Data & data, int col) -> auto& {
                return data.mVirtualControllerChannels[col].mChannelSource;
            }),
    };
}

} // namespace

SheetRow ControllerNumberRow(SheetRow row, std::function<int32_t&(Data&, int col)> number) {
    row.type = riNumber;
    if (!row.where) row.where = AtController;
    row.show = [number](Cell c) { return number(DataOf(c), c.col); };
    row.store = [number](Cell c, const Entry& entry) {
        number(DataOf(c), c.col) = entry.value;
        c.net.mNetworkIsChanged = true;
    };
    return row;
}

std::vector<TColInfo> NumberedColumns(int count) {
    std::vector<TColInfo> columns;
    for (int col = 1; col <= count; ++col) columns.push_back({col, 0, std::to_string(col)});
    return columns;
}

TOverlapWnd::TOverlapWnd(IMainWindow& main) : TPropForm(main, "TOverlapWnd", "VIRTUAL CONTROLLER") {
    UseNodeColours();
    mPropSheet->SetPicHeight(0);
    Panel1->hide();
}

void TOverlapWnd::SetupColumns(eChildWindow) {
    SetColumns(NumberedColumns(kControllerPhases));
}

SheetCell TOverlapWnd::CellOf(int col) const {
    SheetCell cell{*mPropFormNetwork, Node(), col};
    if (AtController(cell)) cell.phase = AsSignal(cell.node)->SPlan()->GetPhaseObject(col);
    return cell;
}

SheetRows TOverlapWnd::Rows() const {
    return Joined({PhaseRows(), ControllerRows()});
}

bool TOverlapWnd::AllowsEdit(int row) {
    return row > kLastTimingRow || !RefusedAsLocked(Node());
}
