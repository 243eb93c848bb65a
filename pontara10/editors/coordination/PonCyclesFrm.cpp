#include "PonCyclesFrm.h"
#include "CommonExceptionsUnit.h"
#include "NumberTexts.h"
#include "PonMOESummaryFrm.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "PonStringGridUnit.h"
#include "StoredText.h"
#include <QBoxLayout>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QToolButton>

namespace {

constexpr double kHour = 3600;
constexpr int kColumnWidth = 76, kRowHeight = 22;

std::string Whole(double value) {
    return FloatToStrFixed(0, value);
}

double Delay(const TMOEReportInfo& moe) {
    return moe.Blockdelays + moe.delayPerc;
}

std::string PerVehicle(const TMOEReportInfo& moe, double total, int decimals,
                       const char* unit = "") {
    return moe.unVolume > 0 ? FloatToStrFixed(decimals, total / moe.unVolume) + unit : "";
}

using Moe = const TMOEReportInfo&;

std::string AverageSpeed(Moe moe, bool metric) {
    const double unitsPerMile = metric ? 10000 : 5280; // or per kilometre, in decimetres
    return Whole(moe.travelTime == 0 ? 0 : moe.dist / moe.travelTime * kHour / unitsPerMile);
}

struct Column {
    const char* header;
    std::string (*value)(Moe moe, bool metric);
    const char* metricHeader = header;
};
constexpr Column kColumns[] = {
    {"Perform\nIndex", [](Moe moe, bool) { return Whole(moe.MOEDelayScore() / kHour); }},
    {"Queue\nDelay (hr)", [](Moe moe, bool) { return Whole(moe.Blockdelays / kHour); },
     "Block\nDelay (hr)"},
    {"Total\nDelay (hr)", [](Moe moe, bool) { return Whole(Delay(moe) / kHour); }},
    {"Delay / \nVeh (s)", [](Moe moe, bool) { return PerVehicle(moe, Delay(moe), 0); }},
    {"Total\nStops", [](Moe moe, bool) { return Whole(moe.mMOEStops); }},
    {"Stops /\nVeh", [](Moe moe, bool) { return PerVehicle(moe, moe.mMOEStops, 2); }},
    {"\nFuel (gal)", [](Moe moe, bool) { return Whole(moe.fuel); }, "\nFuel (l)"},
    {"Unserved\nVehicles", [](Moe moe, bool) { return Whole(moe.unservedVehs); }},
    {"Dilemma\nVehicles", [](Moe moe, bool) { return Whole(moe.yellowCutoff); }},
    {"% Dilemma\nVehicles",
     [](Moe moe, bool) { return PerVehicle(moe, 100 * moe.yellowCutoff, 0, "%"); }},
    {"Average\nSpd (mph)", AverageSpeed, "Average\nSpd (km/hr)"},
};

const char* HeaderOf(const Column& column, const TCNetwork& net) {
    return net.mIsMetric ? column.metricHeader : column.header;
}

// Figures under headers of two lines.
class MeasuresGrid : public TStringGrid2 {
protected:
    void GetCellLook(int, int, TCellLook& look) override {
        look.alignment = Qt::AlignRight | Qt::AlignVCenter;
    }
    void PaintCell(QPainter& canvas, int col, int row, const QRect& place,
                   TGridDrawState state) override {
        if (row > 0) return TStringGrid2::PaintCell(canvas, col, row, place, state);
        canvas.drawText(place.adjusted(0, 0, -3, 0), Qt::AlignRight | Qt::AlignVCenter,
                        ShownText(GetCells(col, row)));
    }
    void MouseDown(QMouseEvent& event) override {
        TStringGrid2::MouseDown(event);
        // A fixed cell chooses nothing by itself, and the cycle lengths are what is to be chosen.
        const QPoint at = event.position().toPoint();
        const TGridCoord cell = MouseCoord(at.x(), at.y());
        if (event.button() == Qt::LeftButton && cell.X == 0 && cell.Y > 0) SetRow(cell.Y);
    }
};

} // namespace

TCycleSelectWnd::TCycleSelectWnd(QWidget* owner, TSNetwork& network, TdmOpt& dmOpt,
                                 const CycleCandidates& tried, std::string zone)
    : SuiteDialog(owner, "Select Cycle Lengths"), Grd(new MeasuresGrid), ZoneCmb(new QComboBox),
      Label1(new QLabel), net(network), candidates(tried), curZone(std::move(zone)),
      curCycs(findCycle2(net, candidates, curZone)) {
    BuildGrid();
    Label1->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    Label1->setMargin(8);
    Label1->setMinimumWidth(220);
    QDialogButtonBox* buttons = OkCancelButtons("OK", "Cancel");
    buttons->addButton(CommandButton("Analyze",
                                     "Look at the results by node and lane group, and save them",
                                     [this, &dmOpt] { TfrmMOESummary(this, dmOpt).exec(); }),
                       QDialogButtonBox::ActionRole);
    auto* bottom = new QHBoxLayout;
    bottom->addLayout(BuildZoneChoice());
    bottom->addWidget(Label1);
    bottom->addStretch();
    bottom->addWidget(buttons, 0, Qt::AlignBottom);
    auto* page = new QVBoxLayout(this);
    page->addWidget(Grd, 1);
    page->addLayout(bottom);
    resize(Grd->ColCount() * (kColumnWidth + 1) + 50, 500);
    SelectZone();
    Grd->setFocus();
}

void TCycleSelectWnd::BuildGrid() {
    Grd->SetOptions({goFixedVertLine, goFixedHorzLine, goVertLine, goHorzLine, goRowSelect,
                     goColSizing, goColMoving, goThumbTracking});
    Grd->SetColCount(static_cast<int>(std::size(kColumns)) + 1);
    Grd->SetDefaultColWidth(kColumnWidth);
    Grd->SetDefaultRowHeight(kRowHeight);
    Grd->SetRowHeights(0, 2 * kRowHeight);
    Grd->SetCells(0, 0, "Cycle\nLength");
    for (int col = 0; const Column& column : kColumns)
        Grd->SetCells(++col, 0, HeaderOf(column, net));
    Grd->OnClick = [this] { Guarded([this] { UpdateSelection(); }); };
}

QLayout* TCycleSelectWnd::BuildZoneChoice() {
    const TCicleOptimizationMOEInfo& first = *candidates.front().moe;
    ZoneCmb->addItem("(all)", -1);
    for (int z = 0; z < first.mCicleOptimizeZonesNumber; ++z) {
        const std::string& name = first.GetZoneMOEInfo(z)->mMOEZoneName;
        if (TCNetwork::ZoneInList(name, curZone)) ZoneCmb->addItem(ShownText(name), z);
        if (SameText(name, curZone)) ZoneCmb->setCurrentIndex(ZoneCmb->count() - 1);
    }
    ZoneCmb->setMinimumWidth(110);
    connect(ZoneCmb, &QComboBox::currentIndexChanged, this,
            [this] { Guarded([this] { SelectZone(); }); });

    auto* label = new QLabel("&Zone:");
    label->setBuddy(ZoneCmb);
    auto* row = new QHBoxLayout;
    row->addWidget(label);
    row->addWidget(ZoneCmb);
    for (const int step : {-1, 1}) {
        auto* button = new QToolButton;
        button->setArrowType(step < 0 ? Qt::UpArrow : Qt::DownArrow);
        button->setToolTip(step < 0 ? "Previous zone" : "Next zone");
        connect(button, &QToolButton::clicked, this, [this, step] {
            ZoneCmb->setCurrentIndex((ZoneCmb->currentIndex() + ZoneCmb->count() + step) %
                                     ZoneCmb->count());
        });
        row->addWidget(button);
    }
    auto* column = new QVBoxLayout;
    column->addLayout(row);
    column->addStretch();
    return column;
}

const TZoneMOEInfo& TCycleSelectWnd::MeasuresOf(int candidate) const {
    const TCicleOptimizationMOEInfo& moe = *candidates.at(static_cast<size_t>(candidate)).moe;
    return selZone < 0 ? moe.mBaseZoneInfo : *moe.GetZoneMOEInfo(selZone);
}

void TCycleSelectWnd::FillMOERow(int row, const TZoneMOEInfo& moe, const std::string& cycle) {
    Grd->SetCells(0, row, cycle);
    for (int col = 1; col < Grd->ColCount(); ++col) // the user may have moved them
        for (const Column& column : kColumns)
            if (Grd->GetCells(col, 0) == HeaderOf(column, net))
                Grd->SetCells(col, row, column.value(moe, net.mIsMetric));
}

void TCycleSelectWnd::SelectZone() {
    {
        const QScopedValueRollback busy(filling, true);
        selZone = ZoneCmb->currentData().toInt();
        mixedCycs = curCycs;
        const bool mixed = selZone < 0 && std::ranges::adjacent_find(
                                              curCycs, std::not_equal_to()) != curCycs.end();
        Grd->SetRowCount(NumCycs() + (mixed ? 2 : 1));
        for (int k = 0; k < NumCycs(); ++k)
            FillMOERow(k + 1, MeasuresOf(k), TenthsToStr(MeasuresOf(k).mMOECycleLength));
        if (mixed) FillMOERow(NumCycs() + 1, CombinedMeasures(candidates, mixedCycs), "Mixed");
        int chosen = mixed ? NumCycs() : 0;
        if (!mixed && !curCycs.empty()) chosen = curCycs[static_cast<size_t>(std::max(selZone, 0))];
        Grd->SetRow(1 + chosen);
    }
    UpdateSelection();
}

void TCycleSelectWnd::UpdateSelection() {
    if (filling) return;
    const int chosen = Grd->Row() - 1;
    const bool mixed = chosen == NumCycs();
    if (mixed)
        curCycs = mixedCycs;
    else if (selZone < 0)
        std::ranges::fill(curCycs, chosen);
    else
        curCycs[static_cast<size_t>(selZone)] = chosen;
    const TZoneMOEInfo moe = mixed ? CombinedMeasures(candidates, curCycs) : MeasuresOf(chosen);
    Label1->setText(
        QString("Cycle Length: %1\nNumber of intersections: %2\nUncoordinated: %3\nHalf Cycled: "
                "%4\nLocked Other: %5")
            .arg(moe.mMOECycleLength > 0 ? ShownText(TenthsToStr(moe.mMOECycleLength)) : "multiple")
            .arg(moe.numCycle + moe.numUnCoord + moe.numHalf + moe.numOther + moe.numOtherLocked)
            .arg(moe.numUnCoord)
            .arg(moe.numHalf)
            .arg(moe.numOtherLocked) +
        (moe.lacksDelay ? "\nNo delay at: " + SignalsWithoutDelay() : ""));
}

// Some of their traffic has no lane or no green.
QString TCycleSelectWnd::SignalsWithoutDelay() const {
    const std::string zone = selZone < 0 ? curZone : MeasuresOf(0).mMOEZoneName;
    QStringList nodes;
    for (TCNode* node : net.Nodes())
        if (const TSSignal* signal = AsSignal(node);
            signal && net.NodeInZone(node->mNodeId, zone) && signal->SPlan()->findMaxVC() >= 9999)
            nodes.push_back("#" + QString::number(node->mNodeId));
    return nodes.join(", ");
}

void TCycleSelectWnd::accept() {
    UpdatePlans(net, curCycs, candidates, curZone);
    SuiteDialog::accept();
}
