#include "SitePointsPane.h"
#include "PonNetworkSUnit.h"
#include "PonNodeUnit.h"
#include "Prompts.h"
#include "TIAMapPainter.h"
#include "TIAStatements.h"
#include <QAbstractItemDelegate>
#include <QBoxLayout>
#include <QShortcut>

namespace {

struct SiteTexts {
    const char *list, *idField, *descField; // the grid's statement and its columns
    const char *idTitle, *empty, *takenByOther, *noneSelected, *deleteSeveral, *noneDefined;
};
constexpr SiteTexts kOrigins{qryOriginList,
                             "OriginID",
                             "OriginDesc",
                             "Origin #",
                             "<No Origins Defined>",
                             "The node you selected is currently defined as a driveway for the "
                             "current development and cannot be selected as an origin "
                             "at this time.",
                             "Please select at least one origin to delete.",
                             "Deleting multiple FOrigins.  Are you sure?",
                             "No origins have been defined for this TIA.  Please define at least "
                             "one origin prior to proceeding."};
constexpr SiteTexts kDriveways{qryDrivewayList,
                               "DrivewayID",
                               "DrivewayDesc",
                               "Driveway #",
                               "<No Driveways Defined>",
                               "The node you selected is currently defined as an origin for the "
                               "current development and cannot be selected as a driveway "
                               "at this time.",
                               "Please select at least one driveway to delete.",
                               "Deleting multiple FDriveways.  Are you sure?",
                               "No driveways have been defined for this TIA.  Please define at "
                               "least one driveway prior to proceeding."};

const SiteTexts& Texts(SiteKind kind) {
    return kind == SiteKind::Origin ? kOrigins : kDriveways;
}

SiteKind Other(SiteKind kind) {
    return kind == SiteKind::Origin ? SiteKind::Driveway : SiteKind::Origin;
}

const SitePoint* At(const std::vector<SitePoint>& points, int node) {
    const auto found = std::ranges::find(points, node, &SitePoint::NodeID);
    return found == points.end() ? nullptr : &*found;
}

std::string DeleteQuestion(SiteKind kind, const SitePoint& point) {
    return "Deleting " + std::string(SiteKindName(kind)) + " " + std::to_string(point.ID) +
           " (Node: " + std::to_string(point.NodeID) + ").  Are you sure?";
}

// Enter goes on to the next description, also where it ends the typing of one.
void MoveOnWithEnter(SqlGrid* grid) {
    const auto moveOn = [grid] {
        constexpr int kDescription = 1;
        const int next = std::min(grid->currentIndex().row() + 1, grid->model()->rowCount() - 1);
        grid->setCurrentIndex(grid->model()->index(next, kDescription));
    };
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Enter})
        new QShortcut(key, grid, moveOn, Qt::WidgetShortcut);
    QObject::connect(grid->itemDelegate(), &QAbstractItemDelegate::closeEditor, grid,
                     [moveOn](QWidget*, QAbstractItemDelegate::EndEditHint how) {
                         if (how == QAbstractItemDelegate::SubmitModelCache) moveOn();
                     });
}

} // namespace

SitePointsPane::SitePointsPane(QWidget* over, TIAWorkspace& workspace)
    : TIAPane(over, workspace, "Origins and Driveways", {400, 320}),
      rdoOrigins(new QRadioButton("Origins")), rdoDriveways(new QRadioButton("Driveways")) {
    TitleButton("Delete", "Delete an Origin / Driveway", [this] { spdOriginDeleteClick(); });
    auto* kinds = new QHBoxLayout;
    for (QRadioButton* kind : {rdoOrigins, rdoDriveways}) {
        kind->setToolTip("Click the highlighted nodes on the map to pick them");
        kinds->addWidget(kind);
        connect(kind, &QRadioButton::clicked, this,
                [this] { work.Command([this] { ShowKind(); }); });
    }
    kinds->addStretch();
    body->addLayout(kinds);
    dbgOrigins = AddGrid(SiteKind::Origin);
    dbgDriveways = AddGrid(SiteKind::Driveway);
    new QShortcut(
        Qt::Key_Delete, dbgOrigins, [this] { work.Command([this] { DeleteKeyPressed(); }); },
        Qt::WidgetShortcut);
}

SqlGrid* SitePointsPane::AddGrid(SiteKind kind) {
    const SiteTexts& texts = Texts(kind);
    SqlGrid* grid = NewGrid({IdColumn(texts.idField, texts.idTitle, 20),
                             {.field = texts.descField,
                              .title = "Description",
                              .share = 80,
                              .editable = true,
                              .length = 100}},
                            texts.empty);
    grid->setSelectionMode(QAbstractItemView::ExtendedSelection);
    grid->SetQuery([this, &texts] { return work.dmTIA.Rows(texts.list, work.FCurDev.ID); },
                   "RecID");
    grid->OnPost = [this, kind](const SqlRow& row, const SqlColumn&, const SqlValue& text) {
        work.dmTIA.DescribeSitePoint(kind, IntOf(row, "RecID"), SqlRow::ToText(text));
    };
    MoveOnWithEnter(grid);
    body->addWidget(grid, 1);
    return grid;
}

void SitePointsPane::Load() {
    DoSnapshotOriginsDriveways();
    rdoOrigins->setChecked(true);
    ShowKind();
}

void SitePointsPane::DoSnapshotOriginsDriveways() {
    rowsAtOpening = RowIds();
}

void SitePointsPane::ShowKind() {
    for (SqlGrid* grid : {dbgOrigins, dbgDriveways}) {
        grid->PostEdit();
        grid->hide();
    }
    Grid().Reload();
    Grid().clearSelection();
    Grid().show();
}

// A point that was deleted and picked again has lost its routes: it counts as another one.
std::vector<int> SitePointsPane::RowIds() const {
    std::vector<int> ids;
    for (const SiteKind kind : kSiteKinds) {
        for (const SitePoint& point : Points(kind)) ids.push_back(point.RecID);
        ids.push_back(0);
    }
    return ids;
}

bool SitePointsPane::Store() {
    if (RowIds() != rowsAtOpening) {
        work.DoCalcRoutes();
        work.DoCalcDistribution();
    }
    for (const SiteKind kind : kSiteKinds)
        if (Points(kind).empty()) Tell(Texts(kind).noneDefined);
    return true;
}

RouteList SitePointsPane::HighlightedNodes() const {
    const std::vector<SitePoint> others = Points(Other(Kind()));
    RouteList nodes;
    for (int id = 1; id <= work.FNet.mMaxNodeId; ++id)
        if (IsExternal(work.FNet.NetNode(id)) && !At(others, id)) nodes.push_back(id);
    return nodes;
}

void SitePointsPane::DrawOverMap(TIAMapPainter& painter) {
    for (const SitePoint& point : Points(Kind())) painter.DrawSitePoint(Kind(), point);
}

void SitePointsPane::NodeClicked(int node) {
    if (At(Points(Other(Kind())), node)) return Tell(Texts(Kind()).takenByOther);
    if (!IsExternal(work.FNet.NetNode(node)))
        return Tell("Please select one of the highlighted nodes.");
    const std::vector<SitePoint> points = Points(Kind());
    if (const SitePoint* picked = At(points, node))
        return DeleteIfConfirmed({*picked}, DeleteQuestion(Kind(), *picked));
    work.Trips().AddSitePoint(Kind(), node);
    ShowKind();
}

// ---- deleting ----

std::vector<SitePoint> SitePointsPane::SelectedPoints() const {
    std::vector<SitePoint> points;
    for (const SqlRow& row : Grid().Selected())
        points.push_back(
            work.dmTIA.SitePointOf(Kind(), work.FCurDev.ID, IntOf(row, Texts(Kind()).idField)));
    return points;
}

void SitePointsPane::DeleteIfConfirmed(const std::vector<SitePoint>& points,
                                       const std::string& question) {
    if (Confirmed(question))
        for (const SitePoint& point : points)
            work.dmTIA.DeleteSitePoint(Kind(), work.FCurDev.ID, point.ID);
    ShowKind();
}

void SitePointsPane::spdOriginDeleteClick() {
    const std::vector<SitePoint> points = SelectedPoints();
    if (points.empty())
        Prompts().Message({Texts(Kind()).noneSelected, mtError});
    else
        DeleteIfConfirmed(points, points.size() == 1 ? DeleteQuestion(Kind(), points.front())
                                                     : Texts(Kind()).deleteSeveral);
}

void SitePointsPane::DeleteKeyPressed() {
    const std::vector<SitePoint> points = SelectedPoints();
    if (points.size() != 1) return spdOriginDeleteClick();
    DeleteIfConfirmed(points, "Deleting Origin " + std::to_string(points.front().NodeID) +
                                  ". Are you sure?");
}
