#include "TIAPane.h"
#include "PonNetworkSUnit.h"
#include "Prompts.h"
#include "ScreenPlace.h"
#include "TIAMapPainter.h"
#include <QApplication>
#include <QBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QSizeGrip>
#include <QTabBar>

namespace {

constexpr int kTitleHeight = 47, kMargin = 10;
const QColor kPaneColour(235, 236, 239);

} // namespace

SqlColumn IdColumn(const char* field, const QString& title, double share) {
    return {.field = field,
            .title = title,
            .share = share,
            .alignment = Qt::AlignHCenter,
            .kind = SqlColumn::Kind::Whole};
}

bool Confirmed(const std::string& question) {
    return Prompts().Message({question, mtConfirmation, mbYes | mbNo}) == mrYes;
}

int AskToSave(const std::string& question) {
    return Prompts().Message({question, mtConfirmation, mbYes | mbNo | mbCancel});
}

void KeepLegibleWhenDisabled(QWidget& values) {
    values.setStyleSheet(":disabled{color:#3f4d5a}");
}

void Tell(const std::string& message) {
    Prompts().Message({message});
}

const TCNetwork& TIAWorkspace::Network() const {
    return FNet;
}

void TIAWorkspace::DoCalcDistribution() {
    Trips().DoCalcDistribution();
    if (const std::string unfit = dmTIA.UnfitShares(FCurDev.ID); !unfit.empty()) Tell(unfit);
}

void TIAWorkspace::ShowRoute(int RouteID) {
    if (std::exchange(FRtID, RouteID) == RouteID) return;
    DoDrawMap();
    if (RouteID > 0 && dmTIA.RoutePath(RouteID).empty())
        Tell("Based on the network configuration and/or movements\nallowed, no possible route "
             "exists.");
}

// ---- a floating panel ----

TIAFloatingPanel::TIAFloatingPanel(QWidget* over, TIAWorkspace& workspace, const QString& title,
                                   const QRect& place)
    : QFrame(over, Qt::SubWindow), work(workspace), titleLabel(new QLabel(title)),
      body(new QVBoxLayout), strip(new QHBoxLayout), grip(new QSizeGrip(this)) {
    setObjectName("pane");
    setStyleSheet("#pane{background:" + kPaneColour.name() +
                  ";border:1px solid #9aa5ae}"
                  "#strip{background:white;border-bottom:1px solid #d3d8dd}");
    titleLabel->setStyleSheet("font-size:19px;font-weight:300;color:#151515");
    auto* top = new QFrame;
    top->setObjectName("strip");
    top->setFixedHeight(kTitleHeight);
    top->setLayout(strip);
    strip->setContentsMargins(kMargin, 0, kMargin, 0);
    strip->addWidget(titleLabel, 1);
    body->setContentsMargins(kMargin, kMargin, kMargin, kMargin + 2);
    body->setSpacing(8);

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(0);
    rows->addWidget(top);
    rows->addLayout(body, 1);
    setGeometry(place);
    hide();
}

QPushButton* TIAFloatingPanel::Button(const QString& caption, const QString& hint,
                                      std::function<void()> command) {
    auto* button = new QPushButton(caption);
    button->setToolTip(hint);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this,
            [this, command = std::move(command)] { work.Command(command); });
    return button;
}

QPushButton* TIAFloatingPanel::TitleButton(const QString& caption, const QString& hint,
                                           std::function<void()> command) {
    QPushButton* button = Button(caption, hint, std::move(command));
    strip->insertWidget(1, button);
    return button;
}

void TIAFloatingPanel::ShowWithin() {
    const QSize room = parentWidget()->size(), least = minimumSizeHint();
    if (least.height() > room.height()) { // with large text on a small screen
        auto* rows = static_cast<QBoxLayout*>(layout());
        rows->takeAt(rows->indexOf(body));
        QWidget* scrolling = Scrolling(body);
        scrolling->setMinimumWidth(std::min(least.width() + 2 * kMargin, room.width()));
        rows->addWidget(scrolling, 1);
    }
    resize(size().boundedTo(room - QSize(2, 2)).expandedTo(minimumSizeHint()));
    move(std::max(std::min(x(), room.width() - width()), 1),
         std::max(std::min(y(), room.height() - height()), 1));
    show();
    raise();
}

void TIAFloatingPanel::EnableControls(bool enabled) {
    for (QWidget* control : findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        if (control != grip && control != strip->parentWidget()) control->setEnabled(enabled);
    for (QWidget* button : strip->parentWidget()->findChildren<QPushButton*>())
        button->setEnabled(enabled);
}

void TIAFloatingPanel::mousePressEvent(QMouseEvent* event) {
    const bool takesHold = event->button() == Qt::LeftButton &&
                           (isMovedByItsBody || event->position().y() < kTitleHeight);
    heldAt = takesHold ? std::optional(event->position().toPoint()) : std::nullopt;
    raise();
}

// Enough of the title stays in sight to take hold of it again.
void TIAFloatingPanel::mouseMoveEvent(QMouseEvent* event) {
    if (!heldAt) return;
    const QPoint to = mapToParent(event->position().toPoint() - *heldAt);
    const QSize room = parentWidget()->size();
    move(std::max(std::min(to.x(), room.width() - 2 * kTitleHeight), -width() / 3),
         std::max(std::min(to.y(), room.height() - kTitleHeight), 0));
}

void TIAFloatingPanel::resizeEvent(QResizeEvent*) {
    constexpr int kGrip = 12;
    grip->setGeometry(width() - kGrip - 1, height() - kGrip - 1, kGrip, kGrip);
}

// ---- a pane ----

TIAPane::TIAPane(QWidget* over, TIAWorkspace& workspace, const QString& title, QSize size)
    : TIAFloatingPanel(over, workspace, title, {QPoint(1, 1), size}),
      btnOK(TitleButton("OK", "Close", [this] { Finish(); })) {}

void TIAPane::Open() {
    Load();
    ShowWithin();
    setFocus();
    FollowRouteGrid();
}

bool TIAPane::Finish() {
    for (QAbstractItemView* view : findChildren<QAbstractItemView*>())
        if (auto* grid = dynamic_cast<SqlGrid*>(view)) grid->PostEdit();
    if (QWidget* typing = QApplication::focusWidget(); isAncestorOf(typing)) typing->clearFocus();
    if (!Store()) return false;
    hide();
    work.ShowRoute(0);
    return true;
}

void TIAPane::DrawOverMap(TIAMapPainter& painter) {
    painter.DrawRoute(work.dmTIA.RoutePath(work.FRtID));
}

void TIAPane::FollowRouteGrid() {
    if (isHidden()) return;
    const std::optional<SqlRow> row = RouteGrid() ? RouteGrid()->Current() : std::nullopt;
    work.ShowRoute(row ? IntOf(*row, "RouteID") : 0);
}

SqlGrid* TIAPane::NewGrid(std::vector<SqlColumn> columns, const QString& emptyText) {
    auto* grid = new SqlGrid(this);
    grid->SetColumns(std::move(columns));
    grid->SetEmptyText(emptyText);
    return grid;
}

QTabBar* TIAPane::AddDirectionTabs(const QString& inbound, const QString& outbound, SqlGrid* grid,
                                   std::function<void(bool)> fill) {
    auto* tabs = new QTabBar;
    tabs->addTab(inbound);
    tabs->addTab(outbound);
    tabs->setExpanding(false);
    tabs->setDrawBase(false);
    connect(tabs, &QTabBar::currentChanged, this, [this, grid, fill = std::move(fill)](int tab) {
        work.Command([&] {
            grid->PostEdit();
            fill(tab == 0);
        });
    });
    subscriptions.push_back(grid->CurrentRowChanged.Subscribe([this] { FollowRouteGrid(); }));
    auto* stack = new QVBoxLayout;
    stack->setSpacing(0);
    stack->addWidget(tabs);
    stack->addWidget(grid, 1);
    body->addLayout(stack, 3);
    return tabs;
}
