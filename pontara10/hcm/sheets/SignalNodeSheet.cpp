#include "SignalNodeSheet.h"
#include "HcmNodeRows.h"
#include "HcmSignalAnalysis.h"
#include "NodeCompliance.h"
#include "PonNodeSUnit.h"
#include "Prompts.h"
#include "TableRows.h"
#include "UsUnits.h"

namespace {

SheetRow Decimal(std::string label, std::string tip, int decimals, RowLimits limits,
                 MetricRow metric = {}) {
    return {.label = label,
            .tip = tip,
            .type = riDecimal,
            .decimals = decimals,
            .limits = limits,
            .metric = metric};
}

// A setting that the network keeps as a real number. It is read in the network's units and written
// in feet or mph.
SheetRow RealSetting(SheetRow row, std::function<float(const TCNetwork&)> get,
                     std::function<void(TCNetwork&, float)> set, double usUnitsPerMetric = 1) {
    const int decimals = row.decimals;
    return NetworkSetting(
        std::move(row), [=](const TSNetwork& net) { return Scaled(get(net), decimals); },
        [=](TSNetwork& net, int value) {
            set(net, static_cast<float>(value / std::pow(10.0, decimals) *
                                        (net.mIsMetric ? usUnitsPerMetric : 1)));
        });
}

// A setting of the node, stored as the difference from its usual value.
SheetRow NodeSetting(SheetRow row, float NodeBlock::*difference, double usual) {
    const auto shown = [=, decimals = row.decimals](Cell c) {
        return Scaled(c.node->*difference + usual, decimals);
    };
    row.show = shown;
    row.store = [=, unit = std::pow(10.0, row.decimals)](Cell c, const Entry& entry) {
        if (entry.value == shown(c)) return;
        const NodeEdit edit(*c.node, dirVol);
        c.node->*difference = static_cast<float>(entry.value / unit - usual);
    };
    return row;
}

SheetRows SaturationRows() {
    SheetRow rate = NetworkSetting(
        Decimal("Saturation Flow Rate (pc/h/ln)",
                "Base (ideal) saturation flow rate, vehicles per hour per lane", 0, {1000, 2500}),
        [](const TSNetwork& net) { return net.mBaseSaturationFlowRate; },
        [](TSNetwork& net, int flow) { net.mBaseSaturationFlowRate = Narrow<int16_t>(flow); });
    rate.where = [](Cell c) { return c.net.mUseBaseSatFlowRate == 1; };
    return {rate, NetworkSetting(
                      {.label = "Use Saturation Flow Rate",
                       .tip = "Uncheck to use individual ideal flow rates for analysis",
                       .type = riCheck},
                      [](const TSNetwork& net) { return net.mUseBaseSatFlowRate == 1; },
                      [](TSNetwork& net, int use) { net.mUseBaseSatFlowRate = use != 0; })};
}

SheetRows VehicleLengthRows() {
    return {NetworkSetting(
                Decimal("Stored Passenger Car Length (ft)",
                        "Stored passenger car lane length, ft/veh", 0, {1, 1000},
                        {"Stored Passenger Car Length (m)",
                         "Stored passenger car lane length, m/veh", 1}),
                [](const TSNetwork& net) { return net.mVehLength; },
                [](TSNetwork& net, int length) { net.mVehLength = Narrow<int16_t>(length); }),
            NetworkSetting(Decimal("Stored Heavy Vehicle Length (ft)",
                                   "Stored heavy vehicle lane length, ft/veh", 0, {1, 1000},
                                   {"Stored Heavy Vehicle Length (m)",
                                    "Stored heavy vehicle lane length, m/veh", 1}),
                           &TCNetwork::GetStoredHeavyVehicleLength,
                           &TCNetwork::UpdateStoredHeavyVehicleLength)};
}

SheetRow IterationRow(const HcmEdition& edition) {
    return NetworkSetting(
        Decimal("Number of Calc.Iterations",
                "Number of calculation iterations for " + std::string(edition.name), 0, {1, 100}),
        [&edition](const TSNetwork& net) { return net.GetIterationNumber(edition); },
        [&edition](TSNetwork& net, int count) { net.UpdateIterationNumber(edition, count); });
}

// The 6th edition's saturation flow has a fixed one.
SheetRows HeavyVehicleRows(const HcmEdition& edition) {
    if (edition.index == kHcm6th.index) return {};
    return {RealSetting(
        Decimal("Heavy Veh Equivalency Factor",
                std::string(edition.name) + " heavy vehicle equivalency factor", 2, {0, 1000}),
        &TCNetwork::GetHeavyVehEquivalencyFactor, &TCNetwork::UpdateHeavyVehEquivalencyFactor)};
}

SheetRows CalibrationRows(const HcmEdition& edition) {
    using Net = TCNetwork;
    const std::string of = std::string(edition.name) + " ";
    const auto ofEdition = [&](SheetRow row, float (Net::*get)(const HcmEdition&) const,
                               void (Net::*set)(const HcmEdition&, float)) {
        return RealSetting(
            std::move(row), [&edition, get](const Net& net) { return (net.*get)(edition); },
            [&edition, set](Net& net, float feet) { (net.*set)(edition, feet); },
            us_units::kFeetPerMetre);
    };
    // clang-format off
    return Joined({{
        ofEdition(Decimal("Deceleration Rate (ft/s/s)", of + "vehicle deceleration rate, ft/s/s", 2, {0, 10000},
                          {"Deceleration Rate (m/s/s)", of + "vehicle deceleration rate, m/s/s"}),
                  &Net::GetDecelerationRate, &Net::UpdateDecelerationRate),
        ofEdition(Decimal("Acceleration Rate (ft/s/s)", of + "vehicle acceleration rate, ft/s/s", 2, {0, 10000},
                          {"Acceleration Rate (m/s/s)", of + "vehicle acceleration rate, m/s/s"}),
                  &Net::GetAccelerationRate, &Net::UpdateAccelerationRate),
        ofEdition(Decimal("Distance Between Stored Cars (ft)", of + "distance between stored vehicles, ft", 2, {0, 10000},
                          {"Distance Between Stored Cars (m)", of + "distance between stored vehicles, m"}),
                  &Net::GetDistBetweenStoredVeh, &Net::UpdateDistBetweenStoredVeh),
        NetworkSetting(Decimal("Queue Length Percentile", of + "queue length percentile", 0, {0, 100}),
                       &Net::GetQueueLengthPercentile, &Net::UpdateQueueLengthPercentile),
        RealSetting(Decimal("Left-Turn Equivalency Factor", of + "left-turn equivalency factor", 2, {1, 1000}),
                    &Net::GetLeftTurnEquivalencyFactor, &Net::UpdateLeftTurnEquivalencyFactor),
        RealSetting(Decimal("Right-Turn Equivalency Factor", of + "right-turn equivalency factor", 2, {1, 1000}),
                    &Net::GetRightTurnEquivalencyFactor, &Net::UpdateRightTurnEquivalencyFactor)},
        HeavyVehicleRows(edition), {
        RealSetting(Decimal("Critical Gap for Perm. Left Turn (s)", of + "critical gap for permitted left turn, s", 1, {0, 1000}),
                    &Net::GetCriticalGap, &Net::UpdateCriticalGap),
        RealSetting(Decimal("Follow-up Time Perm Excl Left(s)", of + "follow-up time for permitted left turn, s", 1, {1, 1000}),
                    &Net::GetFollowUpTime, &Net::UpdateFollowUpTime),
        RealSetting(Decimal("Follow-up Time Perm Shrd Left(s)", of + "follow-up time for permitted left turn, s", 1, {1, 1000}),
                    &Net::GetFollowUpTime_Shared, &Net::UpdateFollowUpTime_Shared),
        RealSetting(Decimal("Stop Threshold Speed (mph)", of + "stop threshold speed, mph", 1, {0, 1000},
                            {"Stop Threshold Speed (kmph)", of + "stop threshold speed, kmph"}),
                    &Net::GetStopThresholdSpeed, &Net::UpdateStopThresholdSpeed, us_units::kMphPerKmh),
        RealSetting(Decimal("Critical Merge Gap (s)", of + "critical merge gap, s", 1, {0, 1000}),
                    &Net::GetCriticalMergeGap, &Net::UpdateCriticalMergeGap),
    }});
    // clang-format on
}

} // namespace

template <class E> void SignalNodeSheet<E>::EmbedInView(int headerHeight) {
    inView = true;
    mPropSheet->SetRowHeights(0, headerHeight);
    Panel1->hide();
    show();
}

template <class E> void SignalNodeSheet<E>::resizeEvent(QResizeEvent* event) {
    NodeSheet::resizeEvent(event);
    Filled(); // a scroll bar may have come or gone
}

template <class E> void SignalNodeSheet<E>::Filled() {
    if (inView) TakeWidthOfGrid();
}

template <class E> void SignalNodeSheet<E>::Calculate() {
    NodeSheet::Calculate();
    std::string refusal;
    if (!mOwnerSheet && !inView)
        HcmSignalAnalysis<E>::PerformComputation(
            Nodes().empty() ? nullptr : AsSignal(Nodes().back()), false, refusal);
    analysed = refusal.empty();
}

template <class E> SheetRows SignalNodeSheet<E>::ControlRows() const {
    const Refuse refuse = E::is6th
                              ? Refuse([this](const std::string& why) { refusals.push_back(why); })
                              : ToActivityLog(E::shortName);
    SheetRow control = rows::SignalControlType(
        *this, refuse,
        E::is6th ? "HCM 6th Edition methodology does not support this node type"
                 : "HCM 2010 Auto do not support this node type");
    control.tip = "Type of signal control for a signalized intersection.";
    return {rows::NodeNumber(*this), rows::Description(), control,
            Labelled("Cycle Length (s)", rows::SignalCycleLength(*this, refuse)),
            Labelled("Lock Timings", rows::LockTimings(*this))};
}

template <class E> SheetRows SignalNodeSheet<E>::ResultRows() const {
    const auto result = [this](const char* label, const char* tip,
                               CellValue (*figure)(const SignalValues&)) {
        return rows::OfLastNode(
            *this,
            {.label = label,
             .tip = tip,
             .decimals = 1,
             .where = [this](Cell c) { return analysed && c.node->IsSignal(); },
             .show = [figure](Cell c) { return figure(SignalResults<E>::Of(*AsSignal(c.node))); }});
    };
    SheetRows rows = {
        result(
            "HCM Equilibrium Cycle(s)", "HCM Equilibrium Cycle Length (s)",
            [](const SignalValues& node) -> CellValue { return Scaled(node.CycleLength[1], 1); }),
        result("HCM Control Delay(s)", "HCM Intersection Control Delay (s)",
               [](const SignalValues& node) -> CellValue { return Scaled(node.NodeDelay(), 1); }),
        result("HCM Intersection LOS", "HCM Intersection LOS",
               [](const SignalValues& node) -> CellValue {
                   return node.LOSByDelay(node.NodeDelay());
               })};
    if (analysed && !Nodes().empty() && UTurnsLeftOut(*Nodes().back()) > 0)
        rows.push_back(rows::OfLastNode(
            *this, {.label = "U-Turns Left Out (vph)",
                    .tip = "Vehicles per hour that turn back and are not in the HCM results",
                    .show = [](Cell c) { return UTurnsLeftOut(*c.node); }}));
    return rows;
}

template <class E> SheetRows SignalNodeSheet<E>::Rows() const {
    const SheetRow sneakers =
        NodeSetting(Decimal("Sneakers Per Cycle (veh)",
                            "Number of left turn sneaking vehicles per cycle", 1, {0, 100}),
                    &NodeBlock::mSneakersPerCycleDiff, 2.0);
    const SheetRow pushing = NodeSetting(
        Decimal("Probability Peds. Pushing Button",
                "Probability that pedestrians are pushing the button in a cycle to cross the road",
                2, {0, 100}),
        &NodeBlock::mPortionPedsPushingButtonDiff, 0.51);
    return Joined({ControlRows(),
                   ResultRows(),
                   {Labelled("Analysis Time Period (h)", rows::AnalysisPeriod())},
                   SaturationRows(),
                   {rows::OfLastNode(*this, sneakers), IterationRow(E::fields)},
                   VehicleLengthRows(),
                   {rows::OfLastNode(*this, pushing)},
                   CalibrationRows(E::fields)});
}

template <class E>
void SignalNodeSheet<E>::DataChanged(int col, int row, int value, const std::string& text) {
    NodeSheet::DataChanged(col, row, value, text);
    for (const std::string& reason : std::exchange(refusals, {})) Prompts().Message({reason});
}

template class SignalNodeSheet<Hcm2010>;
template class SignalNodeSheet<Hcm6th>;
