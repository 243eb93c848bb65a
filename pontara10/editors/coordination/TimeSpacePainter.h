#pragma once
#include "PonVehPathsUnit.h"
#include "TimeSpaceRows.h"
#include <QPainter>

class TGreenFlowPattern;

// Where the parts of a diagram lie, on the screen as on a page. The header lies above all three.
struct TimeSpaceLayout {
    static constexpr int kHeaderHeight = 47, kNameWidth = 180, kDelayWidth = 120;
    TimeSpaceLayout(QSize size, const TCNetwork& net);

    QRect names, delays, diagram; // delays: without width while they are not shown
};

// What is picked in the name panel: a row's node, or one of its links.
struct NamePick {
    enum Part { Node, UpLink, DownLink };
    size_t row;
    Part part;
};

// Draws a time-space diagram with its header and panels, in pixels of the screen, as the network's
// options say. It leaves out what lies outside the canvas's clip. One for each painting. Its code
// is divided by topic:
//   TimeSpacePainter.cpp         the signals' bands, the legend
//   TimeSpacePainter_Links.cpp   vehicles, green bands, blocking and labels between the rows
//   TimeSpacePainter_Panels.cpp  header, names, delays
class TimeSpacePainter {
public:
    enum class Medium { Screen, Paper };
    TimeSpacePainter(QPainter& painter, const TimeSpaceRows& shown, QSize size, int vertScroll,
                     Medium medium);

    void Draw(std::optional<NamePick> picked = {});

    // On paper the legend has a strip of its own below the diagram; nobody can scroll there.
    static int LegendStripHeight(const TCNetwork& net, int pageWidth);

    // What the street's movements see, of those that go down and up the diagram.
    enum class Green : uint8_t { None, BothThrough, Downward, Upward, LeftsOnly };
    struct BandState {
        Green green;
        bool clearing;
        bool operator==(const BandState&) const = default;
    };

private:
    // A link's end, and the approach on which traffic arrives there.
    struct LinkEnd {
        TCNode& node;
        TCApproach& approach;
        int y, otherY;
        bool upward; // its traffic
    };
    static constexpr int ht = 14; // a line of text

    template <typename Part> void Within(const QRect& box, Part part);
    int Top(const TTSRowInfo& row) const { return layout.diagram.top() + row.mRowY - scroll; }
    bool IsVisible(int top, int bottom) const {
        return bottom >= visible.top() && top <= visible.bottom();
    }
    void Text(const QRect& place, Qt::Alignment alignment, const QString& text,
              const QColor& colour = Qt::black);
    QColor FlowColour(int index) const;

    void DrawDiagram();
    void DrawGreenBand(const TTSRowInfo& row);
    void FillBand(const QRect& place, BandState state);
    void DrawLegend();
    void DrawLegend(const QRect& box, int columns);

    void DrawLinks(size_t row);
    void DrawLinkTraffic(const TTSRowInfo* upper, const TTSRowInfo* lower);
    void DrawFlows(const LinkEnd& end);
    void DrawBands(const LinkEnd& end);
    TGreenFlowPattern BandOf(const LinkEnd& end, BandKind kind) const;
    void DrawQueueBlocking(const LinkEnd& end);
    void DrawBlockingPattern(const TFlowPattern& blocked, int top, bool leftTurn,
                             const QColor& colour);
    void DrawLabels(const LinkEnd& upper, const LinkEnd& lower);
    void DrawBandLabels(const LinkEnd& end, int nextCycle);
    void DrawBoxedText(int centreX, int top, const QString& text, bool boxed);
    LinkExtent ExtentOf(const LinkEnd& end) const;

    void DrawHeader();
    void DrawTimeAxis();
    void DrawNamePanel(std::optional<NamePick> picked);
    void DrawRowNames(const TTSRowInfo& row, const TCNode& node);
    void DrawDelayPanel();

    QPainter& canvas;
    const TimeSpaceRows& rows;
    TCNetwork& net;
    const sTSSetOpts options;
    const TimeSpaceLayout layout;
    const int scroll;
    const Medium medium;
    QRect visible;
    TPathList pathlist;
};

// The colours of blocking, for through lanes and for left-turn lanes.
struct BlockingColours {
    QColor through, left;
};
constexpr BlockingColours kStarvation{{255, 255, 0}, {224, 224, 0}},
    kSpillback{{255, 0, 0}, {192, 0, 0}}, kSpillbackUncoordinated{{255, 192, 192}, {255, 192, 192}},
    kStorageBlocking{{160, 192, 24}, {160, 160, 16}};
