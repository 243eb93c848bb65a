#pragma once
#include "SqlGrid.h"
#include "TIATrips.h"
#include <QFrame>
#include <QPushButton>

class QBoxLayout;
class QLabel;
class QTabBar;
class TIAMapPainter;
class TSNetwork;

// What the panes of the TIA window share.
class TIAWorkspace {
public:
    TIAWorkspace(TdmTIA& tables, TSNetwork& network) : dmTIA(tables), FNet(network) {}
    virtual ~TIAWorkspace() = default;

    virtual void DoDrawMap() = 0;
    // Moves the map until these nodes show in the part that the panes leave free.
    virtual void BringIntoView(const RouteList& nodes, const QRegion& panes) = 0;
    // Finds the routes of the current development, behind a progress window. Tells the user which
    // of his own could not stay.
    virtual void DoCalcRoutes() = 0;
    // Runs what the user asked for. Afterwards, also after an error, map and buttons show the state
    // of things.
    virtual void Command(const std::function<void()>& command) = 0;

    DevelopmentTrips Trips() { return {dmTIA, Network(), FCurDev.ID}; }
    void DoCalcDistribution();   // tells the user which shares he has to adjust
    void ShowRoute(int RouteID); // on the map; 0 for none. Tells the user when it has no path

    TdmTIA& dmTIA;
    TSNetwork& FNet;
    TDevelopment FCurDev; // its ID is 0 while there is none
    int FRtID = 0;

private:
    const TCNetwork& Network() const;
};

// A panel that floats over the map of the TIA window. It is moved by its title and sized by its
// corner.
class TIAFloatingPanel : public QFrame {
public:
    TIAFloatingPanel(QWidget* over, TIAWorkspace& workspace, const QString& title,
                     const QRect& place);

    void ShowWithin(); // as much of it as its parent has room for

protected:
    QPushButton* Button(const QString& caption, const QString& hint, std::function<void()> command);
    // left of the earlier ones
    QPushButton* TitleButton(const QString& caption, const QString& hint,
                             std::function<void()> command);
    void EnableControls(bool enabled); // it can be moved out of the way all the same
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

    TIAWorkspace& work;
    QLabel* titleLabel;
    QBoxLayout* body;
    std::vector<Subscription> subscriptions;
    bool isMovedByItsBody = false; // as well as by its title

private:
    QBoxLayout* strip;
    QWidget* grip;
    std::optional<QPoint> heldAt;
};

// One step of the study. At most one pane is open, and the current development stays while it is.
class TIAPane : public TIAFloatingPanel {
public:
    TIAPane(QWidget* over, TIAWorkspace& workspace, const QString& title, QSize size);

    void Open();
    bool Finish(); // as its OK does; false when the user would rather go on

    virtual void DrawOverMap(TIAMapPainter& painter); // unless overridden: the route FRtID
    // The map draws a ring round these nodes. A click inside a ring goes to `NodeClicked`.
    virtual RouteList HighlightedNodes() const { return {}; }
    virtual void NodeClicked(int /*node*/) {}

    QPushButton* btnOK;

protected:
    virtual void Load() = 0; // before it is shown
    // before it is hidden, when what was being typed has been posted
    virtual bool Store() { return true; }
    virtual SqlGrid* RouteGrid() { return nullptr; } // whose current row is the route on the map

    void FollowRouteGrid(); // makes it so
    SqlGrid* NewGrid(std::vector<SqlColumn> columns, const QString& emptyText = {});
    // Two tabs in the body, with the grid below them; its rows are those of the direction in front.
    QTabBar* AddDirectionTabs(const QString& inbound, const QString& outbound, SqlGrid* grid,
                              std::function<void(bool inbound)> fill);
};

SqlColumn IdColumn(const char* field, const QString& title, double share); // a centred number
bool Confirmed(const std::string& question);                               // "Yes" and "No"
int AskToSave(const std::string& question);    // mrYes, mrNo, or mrCancel to stay where one is
void KeepLegibleWhenDisabled(QWidget& values); // for what is only shown
void Tell(const std::string& message);
