#include "ReportOptionsPanel.h"
#include "StoredText.h"
#include "WindowHelpers.h"
#include <QBoxLayout>
#include <QLabel>
#include <QListWidget>

namespace {

// In the order of their enumerations.
const QStringList kRowGroups = {"Lane Inputs",
                                "Lane Outputs",
                                "Volume Inputs",
                                "Volume Outputs",
                                "Simulation Settings",
                                "Detector Settings",
                                "Level of Service Info",
                                "Timing Inputs",
                                "V/C Ratios, Delays",
                                "Actuated Inputs",
                                "Actuated Green Times",
                                "Stops, Fuel, Emissions",
                                "Queues",
                                "Skip Unused Items"};
const QStringList kMeasures = {"Control Delay / Vehicles",
                               "Queue Delay / Vehicle",
                               "Delays / Vehicles",
                               "Total Delays",
                               "Stops / Vehicle",
                               "Total Stops",
                               "Avg Speed",
                               "Fuel Consumption",
                               "Emissions",
                               "Unserved Vehicles",
                               "Dilemma Zone Vehicles"};
const QStringList kDetails = {"By Lane Group", "By Approach", "By Intersection", "By Arterial",
                              "Network/Zone Total"};

bool HasRows(TReportType type) {
    return type <= rptInt7;
}
bool HasMeasures(TReportType type) {
    return type >= rptNet1 && type <= rptFile2;
}
bool HasArterials(TReportType type) {
    return type == rptArt || HasMeasures(type);
}
int FirstDetail(TReportType type) { // files are compared by arterial and in total only
    return static_cast<int>(type >= rptFile1 ? MoeDetail::Arterial : MoeDetail::LaneGroup);
}

QListWidget* AddList(QBoxLayout& place, const char* caption, const QStringList& items,
                     int stretch = 0) {
    auto* list = new QListWidget;
    list->setSelectionMode(QAbstractItemView::MultiSelection);
    list->setToolTip("A click includes a line or leaves it out");
    list->addItems(items);
    auto* box = new QWidget;
    auto* rows = new QVBoxLayout(box);
    rows->setContentsMargins({});
    rows->addWidget(new QLabel(caption));
    rows->addWidget(list);
    place.addWidget(box, stretch);
    return list;
}

} // namespace

ReportOptionsPanel::ReportOptionsPanel() {
    auto* sides = new QHBoxLayout(this);
    sides->setContentsMargins({});
    IntRptLst = AddList(*sides, "Data To Include", kRowGroups);
    MOERptLst = AddList(*sides, "Measure(s) of Effectiveness", kMeasures);
    auto* right = new QVBoxLayout;
    sides->addLayout(right);
    DetailLst = AddList(*right, "Level(s) Of Detail", {}, 2);
    ArtList = AddList(*right, "Arterial(s) to Evaluate", {}, 3);
    ArtList->setSortingEnabled(true);
}

void ReportOptionsPanel::Show(const TReportInfo& info, TReportType type,
                              const std::vector<std::string>& arterials) {
    FCurPanelReportType = type;
    IntRptLst->parentWidget()->setVisible(HasRows(type));
    for (QListWidget* list : {MOERptLst, DetailLst})
        list->parentWidget()->setVisible(HasMeasures(type));
    ArtList->parentWidget()->setVisible(HasArterials(type));

    if (HasRows(type)) SetListBoxSelectionMask(*IntRptLst, info.FIntReportOptions[type].ToBits());
    if (HasMeasures(type)) {
        SetListBoxSelectionMask(*MOERptLst, info.FMOEReportOptions[type].ToBits());
        DetailLst->clear();
        DetailLst->addItems(kDetails.mid(FirstDetail(type)));
        SetListBoxSelectionMask(*DetailLst,
                                info.FMOEReportDetail[type].ToBits() >> FirstDetail(type));
    }
    if (!HasArterials(type)) return;
    ArtList->clear();
    for (const std::string& name : arterials) {
        const auto isIt = [&](const std::string& chosen) { return SameText(chosen, name); };
        (new QListWidgetItem(ShownText(name), ArtList))
            ->setSelected(std::ranges::any_of(info.FArterials[type], isIt));
    }
}

void ReportOptionsPanel::Take(TReportInfo& info) const {
    const TReportType type = FCurPanelReportType;
    if (HasRows(type))
        info.FIntReportOptions[type] =
            TReportOptions::FromBits(GetListBoxSelectionMask(*IntRptLst));
    if (HasMeasures(type)) {
        info.FMOEReportOptions[type] = EnumSet<Moe>::FromBits(GetListBoxSelectionMask(*MOERptLst));
        info.FMOEReportDetail[type] =
            EnumSet<MoeDetail>::FromBits(GetListBoxSelectionMask(*DetailLst) << FirstDetail(type));
    }
    if (!HasArterials(type)) return;
    std::vector<std::string>& names = info.FArterials[type];
    names.clear();
    for (int row = 0; row < ArtList->count() && names.size() < TReportInfo::kMostArterials; ++row)
        if (ArtList->item(row)->isSelected())
            names.push_back(StoredText(ArtList->item(row)->text()));
}
