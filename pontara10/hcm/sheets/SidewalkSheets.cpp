#include "SidewalkSheets.h"
#include "HcmNodeRows.h"
#include "PonSignalUnit.h"
#include "SidewalkInputs.h"
#include "TableRows.h"

namespace {

template <class Column, class Calculator> auto LegOf(Calculator& calculator) {
    return [&calculator](Cell c) -> std::optional<Column> {
        const TSignalized* signal = DrawnSignal(c.net, c.node->mNodeId);
        if (!signal || !signal->GetLink(c.approachId)) return std::nullopt;
        return Column{calculator, *signal, c.approachId};
    };
}

bool AtSignal(Cell c) {
    return c.node->IsSignal();
}

// How the node's pedestrians walk: read into a calculator, and written back from it.
template <class E>
SheetRow WalkingRow(SheetRow row, CellValue (*get)(const PedCalcBase&),
                    std::function<void(PedCalcBase&, int)> set) {
    row.where = AtSignal;
    row.show = [get](Cell c) {
        PedCalc<E> calculator;
        return calculator.ReadPedParameters(DrawnSignal(c.net, c.node->mNodeId)) ? get(calculator)
                                                                                 : Blank();
    };
    const auto store = [set](Cell c, const Entry& entry) {
        PedCalc<E> calculator;
        if (!calculator.ReadPedParameters(DrawnSignal(c.net, c.node->mNodeId))) return;
        set(calculator, entry.value);
        calculator.WritePedParameters(c.node);
    };
    row.store = row.type == riOverDec ? RowStore::TakingReverts(store) : RowStore(store);
    return row;
}

void EnterWalkingSpeed(PedCalcBase& calculator, int speed) {
    if (speed > 0)
        SetOverriddenValue(calculator.mPedSpeed, speed);
    else
        calculator.SetDefaultAdjustedPedSpeed();
}

SheetRow Percentage(const char* label) {
    return {.label = label, .tip = label, .type = riNumber, .limits = {0, 100}};
}

} // namespace

// ---- the node ----

template <class E> SheetRows PedNodeSheet<E>::Rows() const {
    const SheetRow speed = {
        .label = "Average Ped Walk Speed (fps)",
        .tip = "Average Ped Walking Speed (fps)",
        .type = riOverDec,
        .decimals = 1,
        .limits = {0, 100},
        .metric = {
            "Average Ped Walking Speed (m/s)", "Average Ped Walking Speed (m/s)", 2, {0, 300}}};
    SheetRows walking = {
        WalkingRow<E>(
            Percentage("Percentage of Elderly Peds (%)"),
            [](const PedCalcBase& peds) -> CellValue { return peds.mElderlyPedPercent; },
            [](PedCalcBase& peds, int percent) {
                peds.mElderlyPedPercent = Narrow<uint16_t>(percent);
            }),
        WalkingRow<E>(
            Percentage("Percentage of Upgrade Slope (%)"),
            [](const PedCalcBase& peds) -> CellValue { return peds.mUpgradeSlopePercent; },
            [](PedCalcBase& peds, int percent) {
                peds.mUpgradeSlopePercent = Narrow<uint16_t>(percent);
            }),
        WalkingRow<E>(
            speed, [](const PedCalcBase& peds) -> CellValue { return peds.mPedSpeed; },
            EnterWalkingSpeed)};
    for (SheetRow& row : walking) row = rows::OfLastNode(*this, row);
    const Refuse refuse = ToActivityLog("Timing");
    return Joined({{rows::NodeNumber(*this), rows::SignalControlType(*this, refuse, ""),
                    rows::SignalCycleLength(*this, refuse), rows::AnalysisPeriod()},
                   walking});
}

template <class E> SheetRows BicycleNodeSheet<E>::Rows() const {
    const auto shown = [](Cell c) {
        const int stored = c.node->mNodeBicyclesSaturationFlowRate;
        return EnteredOr(stored, stored, BicycleCalc<E>::kUsualSaturationFlow);
    };
    const auto store = [](Cell c, const Entry& entry) {
        SidewalkInputWriter(*c.node).Store(*c.node, &NodeBlock::mNodeBicyclesSaturationFlowRate,
                                           std::max(entry.value, 0));
    };
    return {rows::NodeNumber(*this), rows::ControlType(*this),
            rows::SignalCycleLength(*this, ToActivityLog("Timing")), rows::AnalysisPeriod(),
            rows::OfLastNode(*this, {.label = "Bicycle Saturation Flow Rate (b/h)",
                                     .tip = "Bicycle Saturation Flow Rate (bicycles/hour)",
                                     .type = riOverride,
                                     .limits = {0, 30000},
                                     .show = shown,
                                     .store = RowStore::TakingReverts(store)})};
}

// ---- the legs ----

template <class E>
SidewalkSheet<E>::SidewalkSheet(IMainWindow& main, eChildWindow own, const char* className,
                                const std::string& title, NodeSheet* nodeSheet)
    : HcmSheet<E>(main, ClassIn<E>(className), title), kind(own) {
    this->mPropSheet->OnCopyPic = nullptr;
    this->mPropSheet->SetDefaultColWidth(this->fontMetrics().horizontalAdvance("No signal") + 24);
    this->Embed(nodeSheet, TPropForm::Place::Left);
    this->AddModeTabs(SignalModes(E::is6th), own);
}

template <class E> std::string PedSheet<E>::Analyse(TCNode& node) {
    calculator.Calculate(DrawnSignal(*this->mPropFormNetwork, node.mNodeId));
    return {};
}

template <class E> SheetRows PedSheet<E>::Rows() const {
    return SheetRowsOf(CrosswalkRows(E::fields, this->mPropFormNetwork->mIsMetric),
                       LegOf<CrosswalkColumn>(calculator));
}

template <class E> std::string BicycleSheet<E>::Analyse(TCNode& node) {
    const TSignalized* signal = DrawnSignal(*this->mPropFormNetwork, node.mNodeId);
    calculator = {};
    calculator.ReadBikeParameters(signal);
    calculator.Calculate(signal);
    return {};
}

template <class E> SheetRows BicycleSheet<E>::Rows() const {
    return SheetRowsOf(BicycleRows<E>(this->mPropFormNetwork->mIsMetric),
                       LegOf<BicycleColumn<E>>(calculator));
}

template class SidewalkSheet<Hcm2010>;
template class SidewalkSheet<Hcm6th>;
template class PedNodeSheet<Hcm2010>;
template class PedNodeSheet<Hcm6th>;
template class PedSheet<Hcm2010>;
template class PedSheet<Hcm6th>;
template class BicycleNodeSheet<Hcm2010>;
template class BicycleNodeSheet<Hcm6th>;
template class BicycleSheet<Hcm2010>;
template class BicycleSheet<Hcm6th>;
