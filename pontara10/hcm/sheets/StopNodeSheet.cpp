#include "StopNodeSheet.h"
#include "AllWayTables.h"
#include "GeneralNumber.h"
#include "HcmNodeRows.h"
#include "PonNodeUnit.h"
#include "TableRows.h"
#include <QGridLayout>

namespace {

SheetRow Output(const char* label, std::function<CellValue(Cell)> show, const char* tip = nullptr) {
    return {.label = label, .tip = tip ? tip : label, .where = AtNode, .show = std::move(show)};
}

SheetRow WalkingSpeed(std::function<CellValue(Cell)> show) {
    SheetRow row = Output("Ped Walking Speed (ft/s)", std::move(show));
    row.metric = {"Ped Walking Speed (m/s)", "Ped Walking Speed (m/s)"};
    return row;
}

SheetRow UpstreamSignalRow() {
    return {.label = "Include Upstream Signal?",
            .tip = "Is upstream signal to be included in analysis",
            .type = riCombo,
            .choices = {"No", "Yes"},
            .where = AtNode,
            .show = [](Cell c) { return c.node->mHCMUseUpstreamSignal != 0; },
            .store =
                [](Cell c, const Entry& entry) {
                    const NodeEdit edit(*c.node, dirVol);
                    c.node->mHCMUseUpstreamSignal = entry.value != 0;
                }};
}

SheetRows PedestrianRows(const HcmEdition& edition) {
    const auto inTenths = [&edition](SheetRow row,
                                     void (TCNode::*set)(const HcmEdition&, bool, double)) {
        row.type = riDecimal;
        row.decimals = 1;
        row.limits = {1, 100};
        row.store = [&edition, set](Cell c, const Entry& entry) {
            (c.node->*set)(edition, true, entry.value / 10.0);
        };
        return row;
    };
    return {inTenths(WalkingSpeed([&edition](Cell c) {
                         return Scaled(c.node->TWSCPedWalkSpeed(edition), 1);
                     }),
                     &TCNode::SetTWSCPedWalkSpeed),
            inTenths(Output("Ped Clearance Time (s)",
                            [&edition](Cell c) {
                                return Scaled(c.node->TWSCPedClearanceTime(edition), 1);
                            }),
                     &TCNode::SetTWSCPedClearanceTime)};
}

} // namespace

// ---- the node ----

template <class E>
StopNodeSheet<E>::StopNodeSheet(IMainWindow& main, StopRole theRole)
    : NodeSheet(main, ClassIn<E>("AWSCNodeForm"),
                TitleIn<E>(theRole == StopRole::TwoWayPeds ? "PEDESTRIANS" : "INTERSECTION")),
      role(theRole) {}

template <class E> void StopNodeSheet<E>::Calculate() {
    NodeSheet::Calculate();
    if (!mOwnerSheet)
        analysis =
            Node() && Node()->IsUnsig() ? StopAnalysis<E>::RunAllWay(*Node()) : StopAnalysis<E>();
}

template <class E> SheetRows StopNodeSheet<E>::ResultRows() const {
    std::optional<double> delay;
    if (analysis.allWay)
        delay = analysis.allWay->IntersectionInformation.controlDelay_intersection;
    else if (analysis.twoWay)
        delay = analysis.twoWay->IntersectionInformation.controlDelay_intersection;
    const auto delayText = [delay](Cell) -> CellValue {
        if (!delay) return Blank();
        return *delay < 0 ? "-" : FloatToStrFixed(1, *delay); // some traffic has no capacity
    };
    const std::string level =
        analysis.allWay
            ? Figure(analysis.allWay->IntersectionInformation.levelOfService_intersection).text
            : "";
    return {Output("HCM Intersection Delay (s)", delayText, "HCM Intersection Delay"),
            Output("HCM Intersection LOS", [level](Cell) { return level; }),
            Output("Analysis Period (Hr)",
                   [](Cell c) { return General(c.net.mAnalysisPeriodMins / 60.0); })};
}

template <class E> SheetRows StopNodeSheet<E>::Rows() const {
    SheetRow control = rows::SignalControlType(
        *this, ToActivityLog(E::shortName),
        E::is6th ? "HCM 6th Edition methodology does not support this node type."
                 : "HCM 2010 Auto do not support this node type");
    control.tip = "Type of signal control for a signalized intersection.";
    const SheetRows common = Joined(
        {{rows::NodeNumber(*this), rows::Zone(*this)},
         rows::Coordinates(),
         {rows::Description(), control, EmptyRow(""), Output("HCM Control Type", [this](Cell) {
              return role == StopRole::AllWay ? "AWSC" : "TWSC";
          })}});
    if (role == StopRole::TwoWayPeds) return Joined({common, PedestrianRows(E::fields)});
    if (role == StopRole::AllWay) return Joined({common, ResultRows()});
    return Joined(
        {common,
         ResultRows(),
         {WalkingSpeed([](Cell c) { return General(c.net.mPedSpeed); }), UpstreamSignalRow()}});
}

// ---- its owners ----

template <class E>
StopSheet<E>::StopSheet(IMainWindow& main, const char* className, const std::string& title,
                        StopRole theRole)
    : HcmSheet<E>(main, ClassIn<E>(className), title), role(theRole),
      nodeSheet(new StopNodeSheet<E>(main, theRole)) {
    this->Embed(nodeSheet, TPropForm::Place::Left);
}

template <class E> void StopSheet<E>::EmbedLanes(TPropForm* lanes) {
    this->Embed(lanes, TPropForm::Place::Below);
    QSizePolicy half = lanes->sizePolicy(); // of the widget, not its row: hidden it takes no room
    half.setVerticalStretch(1);
    lanes->setSizePolicy(half);
}

template <class E> std::string StopSheet<E>::Analyse(TCNode& node) {
    const bool allWay = role == StopRole::AllWay;
    nodeSheet->analysis =
        allWay ? StopAnalysis<E>::RunAllWay(node) : StopAnalysis<E>::RunTwoWay(node);
    if (allWay && Analysis().inputs == 0) AddToActivityLog(E::logType, kNoAllWayMovements<E>);
    return Analysis().refusal;
}

template <class E> void StopSheet<E>::FormKeyDown(uint16_t& key, Shift shift) {
    // it ends a cell's edit
    if (key == Key::Enter && shift == Qt::NoModifier) TPropForm::FormKeyDown(key, shift);
}

template class StopNodeSheet<Hcm2010>;
template class StopNodeSheet<Hcm6th>;
template class StopSheet<Hcm2010>;
template class StopSheet<Hcm6th>;

// ---- lanes ----

LaneSheet::LaneSheet(IMainWindow& main, eChildWindow own, std::string className,
                     const std::string& title)
    : TPropForm(main, std::move(className), title), kind(own) {
    mPropSheet->SetPicHeight(0);
    mPropSheet->SetRowHeights(0, mPropSheet->DefaultRowHeight() + 4);
}

void LaneSheet::SetupColumns(eChildWindow) {
    std::vector<TColInfo> columns;
    for (int lane = 0; lane < std::ssize(laneNames); ++lane)
        columns.push_back(
            {.mColApproachId = lane + 1, .mColLabel = laneNames[lane], .mColParameter = lane});
    if (columns.empty()) columns.emplace_back();
    SetColumns(columns);
}

void LaneSheet::Filled() {
    setMaximumHeight(mPropSheet->ExternalHeight());
}
