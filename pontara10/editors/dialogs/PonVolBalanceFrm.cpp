#include "PonVolBalanceFrm.h"
#include "ActivityLog.h"
#include "Arithmetic.h"
#include "PonApproachIds.h"
#include "PonApproachsUnit.h"
#include "PonNetworkSUnit.h"
#include "PonTIAVolumes.h"
#include "Prompts.h"
#include <QApplication>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

enum Column { cTotal = 1, cSink, cApproach, cFirstDestination };
constexpr int kMidblock = kPedApproach;              // as a source
constexpr int kUsualWeight = 100, kMostWeight = 300; // hundredths
constexpr int kLowerHalfOfPicture = -2;
constexpr RowLimits kVolumeLimits{0, 20000};

TSApproach& LinkOf(Cell c) {
    return static_cast<TSApproach&>(*c.approach);
}

int VolumeOf(const TCLaneGroup* group) {
    return group->GetVolSpec(VOL_ADJ_GROWTH);
}

template <typename Figure> int Sum(const std::vector<TCLaneGroup*>& groups, Figure figure) {
    int sum = 0;
    for (const TCLaneGroup* group : groups) sum += figure(group);
    return sum;
}

bool AtSinkOrDestination(Cell c) {
    return c.col == cSink || c.group;
}

int Weight(Cell c, int source) {
    return c.group ? c.group->wtFact[source] : c.approach->sinkWtFact[source];
}

void SetWeight(Cell c, int source, int weight) {
    if (c.group)
        static_cast<TSLaneGroup*>(c.group)->SetWeightFactor(weight, source);
    else
        LinkOf(c).SetWeightFactor(weight, source);
}

// From one source into the sink, one destination, or all destinations.
int Flow(Cell c, int source, const std::vector<TCLaneGroup*>& destinations) {
    if (c.col == cApproach)
        return Sum(destinations,
                   [source](const TCLaneGroup* group) { return group->fromVol[source]; });
    return c.group ? c.group->fromVol[source] : c.approach->SinkFromVol[source];
}

// A volume is reached through its weight.
void SetFlow(Cell c, int source, int volume) {
    const int weight = Weight(c, source);
    const int wanted = weight == 0 && volume > 0
                           ? kUsualWeight
                           : MulDiv(volume, weight, std::max(Flow(c, source, {}), 1));
    SetWeight(c, source, std::clamp(wanted, 0, kMostWeight));
}

void SetMidblockVolume(Cell c, int volume) {
    const int leaving = std::max(c.approach->ApproachExitVolume(false), 1);
    if (volume > leaving) return;
    c.approach->SetData(MulDiv(volume, 100, leaving), itMidBlock);
}

struct Source {
    int approach; // upstream, or kMidblock
    int total;
    std::function<void(Cell, int volume)> setTotal;
};

// Completes the two rows of a source.
SheetRows VolumeAndWeight(SheetRow volume, SheetRow weight, const Source& source,
                          const std::vector<TCLaneGroup*>& destinations) {
    volume.type = riNumber;
    volume.limits = kVolumeLimits;
    volume.show = [=](Cell c) {
        const int flow = c.col == cTotal ? source.total : Flow(c, source.approach, destinations);
        return c.col == cApproach ? ReadOnly(flow) : flow;
    };
    volume.store = [source](Cell c, const Entry& entry) {
        c.col == cTotal ? source.setTotal(c, entry.value)
                        : SetFlow(c, source.approach, entry.value);
    };
    weight.type = riDecimal;
    weight.decimals = 2;
    weight.limits = {0, kMostWeight};
    weight.picture = kLowerHalfOfPicture;
    weight.where = AtSinkOrDestination;
    weight.show = [source](Cell c) { return Weight(c, source.approach); };
    weight.store = [source](Cell c, const Entry& entry) {
        SetWeight(c, source.approach, entry.value);
    };
    return {volume, weight};
}

SheetRows UpstreamRows(TCLaneGroup* from, const std::vector<TCLaneGroup*>& destinations) {
    const std::string name = MovementName(from->mLaneGroupApproachId, from->mLaneGroupDirection);
    return VolumeAndWeight(
        {.label = "From " + name + " Volume",
         .tip = "Traffic from upstream " + name + " for each destination.",
         .picture = TurnMovementId(from->mLaneGroupApproachId, from->mDestinationApproachId)},
        {.label = "From " + name + " Weight",
         .tip = "Weight Factor from " + name + " to each destination."},
        {from->mLaneGroupApproachId, VolumeOf(from),
         [from](Cell, int volume) { from->SetData(volume, itAdjVol); }},
        destinations);
}

} // namespace

TVolumeBalance::TVolumeBalance(QWidget* owner, TSNetwork& network, TSApproach& link)
    : SheetDialog(owner, "Link Origin-Destination Volumes", network), Locali(link.Node().mNodeId),
      LocalD(link.mApproachId) {
    auto* Panel1 = new QHBoxLayout;
    Panel1->addWidget(new QLabel("Volume Weights"));
    Panel1->addWidget(
        SheetButton("&Default", "Set all weights to 1.00", [this] { DefaultClick(); }));
    Panel1->addWidget(OkCancelButtons("&Close", ""), 1);
    auto* page = new QVBoxLayout(this);
    page->addWidget(prop);
    page->addLayout(Panel1);
    prop->installEventFilter(this);
    for (QWidget* control : prop->findChildren<QWidget*>()) control->installEventFilter(this);
    FillSheet();
}

void TVolumeBalance::Show() {
    if (DontAskMessageDlg("In most cases Volume Balancing is not needed.\n"
                          "Volume Balancing is normally only used on short links and inside "
                          "freeway interchanges.",
                          mtInformation, mbOK | mbCancel, "VolBalance") != mrOk)
        return;
    prop->setFocus();
    exec();
}

TSApproach& TVolumeBalance::Link() const {
    return *SApproach(*net.NetNode(Locali), LocalD);
}

bool TVolumeBalance::IsShown(const TCLaneGroup& movement) const {
    return movement.mLaneGroupDirection != LN_U_TURN || CarriesTraffic(movement) ||
           movement.LaneGroupApproach().IsLaned(LN_U_TURN) || mToAddUTurns;
}

std::vector<TCLaneGroup*> TVolumeBalance::Destinations() const {
    std::vector<TCLaneGroup*> groups;
    ForEachLaneGroup(Link(), [&](TSLaneGroup& group) {
        if (IsShown(group)) groups.push_back(&group);
    });
    return groups;
}

std::vector<TCLaneGroup*> TVolumeBalance::Sources() const {
    std::vector<TCLaneGroup*> groups;
    int leaving = 0;
    const TCNode* upstream = net.NetNode(Link().Node().FindNextIntersection(LocalD, leaving, true));
    for (int steps = 8; upstream && steps >= 1; --steps) {
        const TCApproach* from = upstream->GetApproach(RotateApproach(leaving, steps));
        TCLaneGroup* group = from && from->mAppSourceNodeId > 0
                                 ? from->GetLaneGroup(from->FindDirectionToApproach(leaving))
                                 : nullptr;
        if (group && IsShown(*group)) groups.push_back(group);
    }
    return groups;
}

std::vector<TColInfo> TVolumeBalance::Columns() const {
    std::vector<TColInfo> columns = {
        {0, 0, "Total", -1},
        {kMidblock, 0, "Sink", LocalD + 140},
        {LocalD, 0, std::string(kApproachNames[LocalD]) + "-Tot", LocalD + 110}};
    for (const TCLaneGroup* group : Destinations())
        columns.push_back({LocalD, group->mLaneGroupDirection,
                           MovementName(LocalD, group->mLaneGroupDirection),
                           TurnMovementId(LocalD, group->mDestinationApproachId)});
    return columns;
}

SheetCell TVolumeBalance::CellOf(int col) const {
    SheetCell cell = SheetDialog::CellOf(col);
    cell.approach = &Link();
    cell.group = col >= cFirstDestination ? Link().GetLaneGroup(cell.movement) : nullptr;
    return cell;
}

SheetRows TVolumeBalance::Rows() const {
    Link().CalcODVolFlows(true);
    const std::vector<TCLaneGroup*> destinations = Destinations(), sources = Sources();
    const int leaving = Sum(destinations, VolumeOf), upstream = Sum(sources, VolumeOf);
    const int midblock = std::max(leaving - upstream, MulDiv(leaving, Link().PercMidBlock, 100)),
              inflow = midblock + upstream;

    const SheetRow total = {.label = "Link Total",
                            .tip = "Total traffic on link for each destination.",
                            .type = riNumber,
                            .limits = kVolumeLimits,
                            .show =
                                [=](Cell c) {
                                    if (c.group) return CellValue(VolumeOf(c.group));
                                    if (c.col == cTotal) return ReadOnly(inflow);
                                    return ReadOnly(c.col == cSink ? inflow - leaving : leaving);
                                },
                            .store = itAdjVol};
    const SheetRows fromMidblock =
        VolumeAndWeight({.label = "From Midblock Volume",
                         .tip = "Traffic entering midblock, for each destination.",
                         .picture = LocalD + 130},
                        {.label = "From Midblock Weight",
                         .tip = "From Midblock weight factors to each destination."},
                        {kMidblock, midblock, SetMidblockVolume}, destinations);
    const SheetRow fromUpstream = {
        .label = "Total From Upstream",
        .tip = "Total Traffic from upstream intersection, for each destination.",
        .picture = LocalD + 120,
        .show = [=](Cell c) {
            if (c.col == cTotal) return upstream;
            return Sum(sources, [&](const TCLaneGroup* from) {
                return Flow(c, from->mLaneGroupApproachId, destinations);
            });
        }};
    SheetRows all =
        Joined({{total}, fromMidblock, {fromUpstream, {.picture = kLowerHalfOfPicture}}});
    for (TCLaneGroup* from : sources) all = Joined({all, UpstreamRows(from, destinations)});
    return all;
}

void TVolumeBalance::DefaultClick() {
    NetTrans trans(net);
    for (int source = 1; source <= 9; ++source) {
        Link().SetWeightFactor(kUsualWeight, source);
        ForEachLaneGroup(
            Link(), [source](TSLaneGroup& group) { group.SetWeightFactor(kUsualWeight, source); });
    }
    trans.end();
}

bool TVolumeBalance::eventFilter(QObject* watched, QEvent* event) {
    const QWidget* focused = QApplication::focusWidget();
    if (event->type() != QEvent::KeyPress || watched != focused)
        return SheetDialog::eventFilter(watched, event);
    const auto& key = static_cast<const QKeyEvent&>(*event);
    if (key.key() == Qt::Key_A) {
        AddToActivityLog("focus", focused->metaObject()->className());
        AddToActivityLog("focus", "w:" + std::to_string(focused->width()));
    }
    if (key.key() != Qt::Key_U || ShiftOf(key) != Qt::ControlModifier) return false;
    prop->PostInput();
    mToAddUTurns = !mToAddUTurns;
    FillSheet();
    return true;
}
