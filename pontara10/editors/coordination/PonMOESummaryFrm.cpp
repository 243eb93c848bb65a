#include "PonMOESummaryFrm.h"
#include "CommonExceptionsUnit.h"
#include "PonOptDM.h"
#include "Prompts.h"
#include "RunControls.h"
#include "StoredText.h"
#include <QBoxLayout>
#include <QComboBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QTreeWidget>

namespace {

using enum TdmOpt::UnitCaption;
struct Field {
    const char *column, *caption;
    TdmOpt::UnitCaption unit = None; // takes the caption's place
};
constexpr Field kLevels[] = {{"Cycle", "Cycle"},
                             {"Node", "Node"},
                             {"ApproachName", "Approach"},
                             {"LaneGroupName", "Lane Group"}};
constexpr Field kSums[] = {{"RecPI", "Index"},
                           {"QueueDelay", "Queue Delay (hr)"},
                           {"TotalDelay", "Total Delay (hr)"},
                           {"TotalStops", "Total Stops"},
                           {"Fuel", "", Fuel},
                           {"UnservedVehicles", "Unserved Vehicles"},
                           {"DilemmaVehicles", "Dilemma Vehicles"},
                           {"PctDilemmaVehicles", "Pct Dilemma Vehicles"},
                           {"CO", "", CO},
                           {"NOX", "", NOX},
                           {"VOC", "", VOC},
                           {"LGTotalVolume", "LG Tot Vol"}};
// a node has one zone: it needs no level
constexpr int kLevelCount = std::size(kLevels), kZoneColumn = kLevelCount;

// The groups of one level, within those that the parameters name on the levels above. The columns
// are those of the view.
std::string GroupsQuery(int level) {
    std::string query = "SELECT ", filter;
    for (const Field& field : kLevels) query += std::string(field.column) + ", ";
    query += "ZoneName";
    for (const Field& field : kSums) query += std::string(", ROUND(TOTAL(") + field.column + "))";
    for (int above = 0; above < level; ++above)
        filter += std::string(above == 0 ? " WHERE " : " AND ") + kLevels[above].column +
                  " = :" + kLevels[above].column;
    return query + " FROM MOESummary" + filter + " GROUP BY " + kLevels[level].column +
           " ORDER BY " + kLevels[level].column;
}

} // namespace

TfrmMOESummary::TfrmMOESummary(QWidget* owner, TdmOpt& results)
    : SuiteDialog(owner, Qt::Window), leMOEFile(new QLineEdit),
      cbxOption(SummaryKindList(results, *leMOEFile)), pivot(new QTreeWidget), dmOpt(results) {
    setWindowTitle("MOE Summary");
    setMinimumSize(640, 480);
    resize(1280, 720);
    setWindowState(Qt::WindowMaximized);
    auto* top = new QHBoxLayout;
    top->addWidget(new QLabel("MOE File"));
    top->addWidget(leMOEFile, 1);
    top->addWidget(cbxOption);
    top->addWidget(CommandButton("Browse", "Choose the file", [this] {
        ShowFile(*leMOEFile, dmOpt.GetMOEFile(FileIn(*leMOEFile)));
    }));
    top->addWidget(
        CommandButton("Save", "Write the summary to the file", [this] { btnSaveClick(); }));
    auto* page = new QVBoxLayout(this);
    page->addLayout(top);
    page->addWidget(pivot, 1);
    dmOpt.RebuildMOE();
    BuildPivot();
    pivot->setFocus();
}

void TfrmMOESummary::BuildPivot() {
    QStringList captions;
    for (const Field& field : kLevels) captions << field.caption;
    captions << "Zone";
    for (const Field& field : kSums)
        captions << ShownText(field.unit == None
                                  ? field.caption
                                  : TdmOpt::GetUnitCaption(dmOpt.UseMetric(), field.unit));
    pivot->setHeaderLabels(captions);
    pivot->setSelectionMode(QAbstractItemView::ExtendedSelection);
    pivot->setAlternatingRowColors(true);
    pivot->setUniformRowHeights(true);
    pivot->setIndentation(14);
    pivot->header()->setSectionsMovable(false);
    pivot->header()->setStretchLastSection(false);
    connect(pivot, &QTreeWidget::itemExpanded, this,
            [this](QTreeWidgetItem* group) { Guarded([&] { Unfold(*group); }); });
    Unfold(*pivot->invisibleRootItem());
    for (int cycle = 0; cycle < pivot->topLevelItemCount(); ++cycle)
        pivot->topLevelItem(cycle)->setExpanded(true);
    for (int column = 0; column < captions.size(); ++column) {
        if (column > kZoneColumn)
            pivot->headerItem()->setTextAlignment(column, Qt::AlignRight | Qt::AlignVCenter);
        pivot->resizeColumnToContents(column);
        pivot->setColumnWidth(column, std::max(pivot->columnWidth(column), 60));
    }
}

void TfrmMOESummary::Unfold(QTreeWidgetItem& group) {
    if (group.childCount() > 0) return;
    std::vector<const QTreeWidgetItem*> above; // from the cycle down
    for (const QTreeWidgetItem* item = &group; item && item != pivot->invisibleRootItem();
         item = item->parent())
        above.insert(above.begin(), item);
    const int level = static_cast<int>(above.size());
    SqlStatement groups = dmOpt.Database().Prepare(GroupsQuery(level));
    for (int i = 0; i < level; ++i)
        groups.BindName(std::string(":") + kLevels[i].column,
                        StoredText(above[static_cast<size_t>(i)]->text(i)));

    QFont font = pivot->font();
    font.setBold(level == 0);
    for (const SqlRow& row : groups.Rows()) {
        auto* item = new QTreeWidgetItem(&group);
        if (level + 1 < kLevelCount) item->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
        item->setText(level, ShownText(row.Text(level)));
        if (level > 0) item->setText(kZoneColumn, ShownText(row.Text(kZoneColumn)));
        for (int column = 0; column < row.Count(); ++column) {
            item->setFont(column, font);
            if (column <= kZoneColumn) continue;
            item->setText(column, QString::number(row.Int(column)));
            item->setTextAlignment(column, Qt::AlignRight | Qt::AlignVCenter);
        }
    }
}

void TfrmMOESummary::btnSaveClick() {
    dmOpt.SetTimeStamp();
    if (ConfirmOutputFile(*leMOEFile, dmOpt.GetFilePrefix()) &&
        dmOpt.WriteSummary(FileIn(*leMOEFile)))
        Prompts().Message({"Write Complete"});
}
