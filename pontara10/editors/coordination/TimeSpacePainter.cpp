#include "TimeSpacePainter.h"
#include "PonNodeSUnit.h"
#include "QPainterDevice.h"

using Green = TimeSpacePainter::Green;

TimeSpaceLayout::TimeSpaceLayout(QSize size, const TCNetwork& net) {
    const int height = size.height() - kHeaderHeight;
    names = {0, kHeaderHeight, kNameWidth, height};
    delays = {kNameWidth, kHeaderHeight,
              sTSSetOpts::FromBits(net.TSShowOptions).Has(ShowDelays) ? kDelayWidth : 0, height};
    const int left = kNameWidth + delays.width();
    diagram = {left, kHeaderHeight, std::max(size.width() - left, 0), height};
}

namespace {

constexpr int kLegendRow = 20, kLegendWidth = 198;

int LegendRows(const TCNetwork& net, int columns) {
    const int entries = sTSSetOpts::FromBits(net.TSShowOptions).Has(ShowBlock) ? 17 : 9;
    return (entries + columns - 1) / columns;
}

int LegendColumnsOn(int pageWidth) {
    return std::max(pageWidth / kLegendWidth, 1);
}

} // namespace

int TimeSpacePainter::LegendStripHeight(const TCNetwork& net, int pageWidth) {
    constexpr int kGap = 8;
    if (sTSSetOpts::FromBits(net.TSShowOptions).Has(legendOff)) return 0;
    return LegendRows(net, LegendColumnsOn(pageWidth)) * kLegendRow + 2 + kGap;
}

TimeSpacePainter::TimeSpacePainter(QPainter& painter, const TimeSpaceRows& shown, QSize size,
                                   int vertScroll, Medium output)
    : canvas(painter), rows(shown), net(shown.net),
      options(sTSSetOpts::FromBits(net.TSShowOptions)),
      layout(output == Medium::Screen
                 ? size
                 : size.shrunkBy({0, 0, 0, LegendStripHeight(net, size.width())}),
             net),
      scroll(vertScroll), medium(output), pathlist(net) {}

template <typename Part> void TimeSpacePainter::Within(const QRect& box, Part part) {
    visible = canvas.hasClipping() ? box & canvas.clipBoundingRect().toAlignedRect() : box;
    if (visible.isEmpty()) return;
    canvas.save();
    const auto restore = qScopeGuard([this] { canvas.restore(); });
    canvas.setClipRect(visible, Qt::IntersectClip);
    if (medium == Medium::Screen) canvas.fillRect(visible, Qt::white);
    part();
}

void TimeSpacePainter::Draw(std::optional<NamePick> picked) {
    QFont font;
    font.setFamilies({"arial", "Liberation Sans"});
    font.setPixelSize(12);
    canvas.setFont(font);
    canvas.setRenderHint(QPainter::Antialiasing);
    Within({0, 0, layout.diagram.right() + 1, TimeSpaceLayout::kHeaderHeight},
           [this] { DrawHeader(); });
    Within(layout.names, [&] { DrawNamePanel(picked); });
    Within(layout.delays, [this] { DrawDelayPanel(); });
    Within(layout.diagram, [this] { DrawDiagram(); });
    if (!options.Has(legendOff) && !rows.mTSRowInfoArray.empty()) DrawLegend();
}

void TimeSpacePainter::Text(const QRect& place, Qt::Alignment alignment, const QString& text,
                            const QColor& colour) {
    canvas.setPen(colour);
    canvas.drawText(place, static_cast<int>(alignment | Qt::AlignVCenter) | Qt::TextDontClip, text);
}

QColor TimeSpacePainter::FlowColour(int index) const {
    return QPainterDevice::ToColor(net.crTSFlow[index]);
}

void TimeSpacePainter::DrawDiagram() {
    if (rows.mTSRowInfoArray.empty()) return;
    for (size_t i = 0; i < rows.mTSRowInfoArray.size(); ++i) DrawLinks(i);
    for (const TTSRowInfo& row : rows.mTSRowInfoArray) DrawGreenBand(row);
}

// ---- a signal's band ----

namespace {

// The indications of a row's through movements and of the left turns beside them: 2 green, 1
// clearance, 0 red.
class RowGreens {
public:
    RowGreens(const TSSignal& signal, const TTSRowInfo& row) {
        const int s = ScenarioOf(signal.GetNodeNet().TSPercent);
        const auto fill = [&](int d, TGreenFlowPattern& through, TGreenFlowPattern& left) {
            const TSApproach* approach = SApproach(signal, d);
            if (!approach) return;
            const int movement = SignalledMovement(*approach);
            if (const TSLaneGroup* group = SLaneGroup(signal, d, movement))
                group->MakeGreenArrayTS(through, s, false);
            if (const TSLaneGroup* group = SLaneGroup(signal, d, movement - 1))
                group->MakeGreenArrayTS(left, s, true);
        };
        fill(row.mUpApproachId, profiles[kDown], profiles[kDownLeft]);
        fill(row.mDownApproachId, profiles[kUp], profiles[kUpLeft]);
    }

    int NextBandChange(int t) const {
        int next = t + 10000;
        for (const TGreenFlowPattern& profile : profiles)
            if (profile.mFlowIntervalsNumber > 1)
                next = std::min(next, profile.NextIntervalHigherStartTime(t));
        return std::max(next, t + 1);
    }

    TimeSpacePainter::BandState BandStateAt(int t) const {
        return {GreenAt(t), std::ranges::any_of(profiles, [t](const auto& profile) {
                    return profile.GetFlowRateAtTime(t) == 1;
                })};
    }

private:
    enum : size_t { kDown, kDownLeft, kUp, kUpLeft };

    Green GreenAt(int t) const {
        const auto moves = [&](size_t i) { return profiles[i].GetFlowRateAtTime(t) > 0; };
        if (moves(kDown) && moves(kUp)) return Green::BothThrough;
        if (moves(kDown)) return Green::Downward;
        if (moves(kUp)) return Green::Upward;
        return moves(kDownLeft) || moves(kUpLeft) ? Green::LeftsOnly : Green::None;
    }
    std::array<TGreenFlowPattern, 4> profiles;
};

} // namespace

void TimeSpacePainter::DrawGreenBand(const TTSRowInfo& row) {
    constexpr int kHeight = TimeSpaceRows::kBandHeight;
    const int top = Top(row), left = layout.diagram.left(), width = layout.diagram.width();
    if (!IsVisible(top, top + kHeight)) return;
    const TSSignal* signal = rows.SignalOf(row);
    if (!signal) return canvas.fillRect(left, top, width, kHeight, QColor(0, 128, 128));

    const RowGreens greens(*signal, row);
    for (int t = 0, span = rows.TimeAt(width); t < span;) {
        const int next = std::min(greens.NextBandChange(t), span + 1), from = rows.XOf(t),
                  to = rows.XOf(next);
        FillBand({left + from, top, to - from, kHeight}, greens.BandStateAt(t));
        if (next < span) canvas.fillRect(left + to - 1, top, 1, kHeight, Qt::black);
        t = next;
    }
}

// Red stripes run the way of the through traffic that may go; where only left turns may, they
// cross.
void TimeSpacePainter::FillBand(const QRect& place, BandState state) {
    constexpr int kPeriod = 8, kStripe = 3;
    if (state.green == Green::None) return canvas.fillRect(place, Qt::red);
    const bool colourless = medium == Medium::Paper && !options.Has(tsPrintColor);
    const Qt::GlobalColor green = colourless ? Qt::white : Qt::green;
    canvas.fillRect(place, state.clearing ? Qt::yellow : green);
    if (state.green == Green::BothThrough || place.isEmpty()) return;

    canvas.save();
    canvas.setClipRect(place, Qt::IntersectClip);
    canvas.setPen(Qt::NoPen);
    canvas.setBrush(Qt::red);
    const int height = place.height();
    const auto stripe = [&](int x, int leftY, int rightY) {
        const QPoint corners[] = {
            {x, leftY}, {x + kStripe, leftY}, {x + kStripe + height, rightY}, {x + height, rightY}};
        canvas.drawConvexPolygon(corners, 4);
    };
    for (int x = (place.left() - height - kStripe) / kPeriod * kPeriod; x <= place.right();
         x += kPeriod) {
        if (state.green != Green::Upward) stripe(x, place.top(), place.top() + height);
        if (state.green != Green::Downward) stripe(x, place.top() + height, place.top());
    }
    canvas.restore();
}

// ---- the legend ----

namespace {

struct LineEntry {
    const char *ofFlows, *ofBands;
    int flowColour, bandColour;
    bool rising;
};
constexpr LineEntry kLineEntries[] = {
    {"NB or WB Thru Veh Paths", "NB or WB Arterial Bandwidth", 0, 0, true},
    {"NB or WB Left Veh Paths", "NB or WB Link Bandwidth", 1, 2, true},
    {"SB or EB Thru Veh Paths", "SB or EB Arterial Bandwidth", 3, 3, false},
    {"SB or EB Left Veh Paths", "SB or EB Link Bandwidth", 4, 5, false}};
constexpr std::pair<const char*, Green> kGreenEntries[] = {
    {"Thru Green", Green::BothThrough},
    {"NB or WB Left-Thru Green", Green::Upward},
    {"SB or EB Left-Thru Green", Green::Downward},
    {"Dual Left Green", Green::LeftsOnly}};
struct BlockingEntry {
    const char *through, *left;
    BlockingColours colours;
};
constexpr BlockingEntry kBlockingEntries[] = {
    {"Starvation Thru", "Starvation Left", kStarvation},
    {"Spillback Uncoord Thru", "Spillback Uncoord Left", kSpillbackUncoordinated},
    {"Spillback Coord Thru", "Spillback Coord Left", kSpillback},
    {"Storage Blocking Thru", "Storage Blocking Left", kStorageBlocking}};

void DrawLineSample(QPainter& canvas, QPoint corner, bool ofBands, bool rising) {
    const auto line = [&](std::initializer_list<QPoint> risingPoints) {
        QPolygonF points;
        for (const QPoint& point : risingPoints)
            points << corner + QPointF(point.x(), (rising ? point.y() : 17 - point.y()) + 0.5);
        canvas.drawPolyline(points);
    };
    if (ofBands) {
        line({{4, 15}, {8, 2}});
        line({{14, 15}, {18, 2}});
    } else {
        line({{4, 15}, {8, 2}, {18, 2}});
        line({{6, 15}, {10, 5}, {18, 5}});
    }
}

} // namespace

void TimeSpacePainter::DrawLegend() {
    const int columns = medium == Medium::Screen ? 1 : LegendColumnsOn(layout.diagram.right() + 1);
    QRect box(0, 0, columns * kLegendWidth, LegendRows(net, columns) * kLegendRow + 2);
    if (medium == Medium::Screen) {
        box.moveBottomRight(layout.diagram.bottomRight());
        Within(layout.diagram & box, [&] { DrawLegend(box, columns); });
    } else {
        const int strip = LegendStripHeight(net, layout.diagram.right() + 1);
        box.moveBottomRight(layout.diagram.bottomRight() + QPoint(0, strip));
        Within(box, [&] { DrawLegend(box, columns); });
    }
}

void TimeSpacePainter::DrawLegend(const QRect& box, int columns) {
    constexpr int kSample = 18, kTextLeft = 23;
    const bool ofBands = options.Has(ShowBand), withBlocking = options.Has(ShowBlock);
    canvas.setPen(Qt::black);
    canvas.setBrush(Qt::white);
    canvas.drawRect(QRectF(box).adjusted(0.5, 0.5, -0.5, -0.5));

    const int perColumn = LegendRows(net, columns);
    int written = 0;
    const auto entry = [&](const char* text) { // answers the place of its sample
        const QPoint at = box.topLeft() + QPoint(written / perColumn * kLegendWidth,
                                                 2 + written % perColumn * kLegendRow);
        ++written;
        Text({at.x() + kTextLeft + 1, at.y(), kLegendWidth - kTextLeft, kSample}, Qt::AlignLeft,
             text);
        return QRect(at.x() + 2, at.y(), kSample, kSample);
    };
    entry("LEGEND");
    for (const LineEntry& line : kLineEntries) {
        const QRect sample = entry(ofBands ? line.ofBands : line.ofFlows);
        canvas.setPen(FlowColour(ofBands ? line.bandColour : line.flowColour));
        DrawLineSample(canvas, sample.topLeft(), ofBands, line.rising);
    }
    for (const auto& [text, green] : kGreenEntries) FillBand(entry(text), {green, false});
    for (const BlockingEntry& blocking : kBlockingEntries) {
        if (!withBlocking) break;
        canvas.fillRect(entry(blocking.through), blocking.colours.through);
        const QRect sample = entry(blocking.left);
        for (const int y : {6, 10})
            canvas.fillRect(sample.left() + 1, sample.top() + y, 16, 2, blocking.colours.left);
    }
}
