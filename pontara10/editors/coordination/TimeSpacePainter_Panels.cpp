// What stands above and to the left of the time-space diagram.
#include "IconStrip.h"
#include "NumberTexts.h"
#include "PonNodeSUnit.h"
#include "StoredText.h"
#include "TimeSpacePainter.h"

namespace {

constexpr int kHeader = TimeSpaceLayout::kHeaderHeight, W = TimeSpaceLayout::kNameWidth;
constexpr int kMainStreetLeft = 4, kCrossStreetLeft = 14, kIconLeft = W - 48, kIcon = 16,
              kStreetX = W - 16;
constexpr int kDelayColumn = 30, kDelayText = 26;
constexpr QColor kAqua(0xD4, 0xF3, 0xF3);

int Middle(int bandTop) {
    return bandTop + TimeSpaceRows::kBandHeight / 2;
}

int SecondsBetweenLabels(int scale) {
    if (scale <= 32) return 10;
    return scale <= 48 ? 20 : 50;
}

} // namespace

void TimeSpacePainter::DrawHeader() {
    if (medium == Medium::Screen) canvas.fillRect(visible, kAqua);
    const auto line = [](int left, int number, int width) {
        return QRect(left, 2 + number * ht, width, ht);
    };
    Text(line(kMainStreetLeft, 0, W), Qt::AlignLeft, "Main Street");
    Text(line(kCrossStreetLeft, 1, W), Qt::AlignLeft, "Cross Street");
    Text(line(kCrossStreetLeft, 2, W), Qt::AlignLeft, "Offset");
    Text(line(0, 2, W - 5), Qt::AlignRight, "Approach");
    if (int left = layout.delays.left(); options.Has(ShowDelays)) {
        Text(line(left, 0, layout.delays.width()), Qt::AlignHCenter, "Delays (s.)");
        for (const char* name : {"Lt", "Th", "Rt", "Int"})
            Text(line(std::exchange(left, left + kDelayColumn), 2, kDelayText), Qt::AlignRight,
                 name);
    }
    Text(line(layout.diagram.left() + 6, 0, layout.diagram.width()), Qt::AlignLeft,
         "Time-Space Diagram      Seconds");
    DrawTimeAxis();
    for (const int right : {W, layout.diagram.left()})
        canvas.fillRect(right - 1, 0, 1, kHeader, Qt::black);
    canvas.fillRect(0, kHeader - 1, layout.diagram.right() + 1, 1, Qt::black);
}

void TimeSpacePainter::DrawTimeAxis() {
    const int labelled = SecondsBetweenLabels(net.mTimeSpaceHorzScale);
    const int seconds = rows.TimeAt(layout.diagram.width()) / 10, bottom = kHeader - 1;
    for (int s = 0; s < seconds; s += 2) {
        const int x = layout.diagram.left() + rows.XOf(10 * s), tick = s % 10 == 0 ? 5 : 3;
        canvas.fillRect(x, bottom - tick, 1, tick, Qt::black);
        if (s > 0 && s % labelled == 0 && s < seconds - labelled / 3)
            Text({x, bottom - 5 - ht, 1, ht}, Qt::AlignHCenter, QString::number(s));
    }
}

void TimeSpacePainter::DrawNamePanel(std::optional<NamePick> picked) {
    const auto street = [this](int from, int to, Qt::GlobalColor colour) {
        canvas.fillRect(kStreetX - 1, from, 3, to - from, colour);
    };
    const auto crossing = [this](int c, Qt::GlobalColor colour) {
        canvas.fillRect(kStreetX - 8, c - 1, 17, 3, colour);
    };
    const auto reach = [](int approach, int pixels) {
        if (approach == 0) return 0;
        return pixels == 0 ? 8 : pixels + 4;
    };
    for (const TTSRowInfo& row : rows.mTSRowInfoArray) {
        const int c = Middle(Top(row));
        street(c - reach(row.mUpApproachId, row.mUpLinkPixels),
               c + reach(row.mDownApproachId, row.mDownLinkPixels), Qt::black);
        const TCNode* node = rows.NodeOf(row);
        if (!node || !IsVisible(c - 3 * ht, c + 3 * ht)) continue;
        DrawRowNames(row, *node);
        crossing(c, Qt::black);
    }
    if (picked && picked->row < rows.mTSRowInfoArray.size()) {
        const TTSRowInfo& row = rows.mTSRowInfoArray[picked->row];
        const int c = Middle(Top(row));
        switch (picked->part) {
        case NamePick::Node: crossing(c, Qt::red); break;
        case NamePick::UpLink: street(c - row.mUpLinkPixels, c, Qt::red); break;
        case NamePick::DownLink: street(c, c + row.mDownLinkPixels, Qt::red); break;
        }
    }
    canvas.fillRect(W - 1, kHeader, 1, layout.names.height(), Qt::black);
}

void TimeSpacePainter::DrawRowNames(const TTSRowInfo& row, const TCNode& node) {
    const int c = Middle(Top(row)),
              d = row.mDownApproachId > 0 ? row.mDownApproachId : row.mUpApproachId;
    const auto name = [&](int left, int top, const std::string& text) {
        const int width = kIconLeft - left;
        Text({left, top, width, ht}, Qt::AlignLeft,
             canvas.fontMetrics().elidedText(ShownText(text), Qt::ElideRight, width));
    };
    name(kMainStreetLeft, c - 1 - ht,
         std::to_string(node.mNodeId) + ": " + node.GetApproachName(d));
    if (const int cross = node.GetApproach(d) ? node.GetApproach(d)->CrossLink() : 0; cross > 0)
        name(kCrossStreetLeft, c + 1, "@ " + node.GetApproachName(cross));
    if (node.Plan())
        name(kCrossStreetLeft, c + 1 + ht, TenthsToStr(node.Plan()->GetTimePlanOffset()));

    for (const auto& [approach, top] :
         {std::pair{row.mUpApproachId, c - kIcon}, {row.mDownApproachId, c}}) {
        if (approach == 0) continue;
        canvas.save();
        canvas.setRenderHint(QPainter::SmoothPixmapTransform);
        canvas.translate(kIconLeft, top);
        canvas.scale(double{kIcon} / kStripIconSize, double{kIcon} / kStripIconSize);
        DrawStripIcon(canvas, {0, 0, kStripIconSize, kStripIconSize}, approach, false,
                      QPainter::CompositionMode_SourceOver);
        canvas.restore();
    }
}

void TimeSpacePainter::DrawDelayPanel() {
    constexpr double kNoDelay = 9999;
    const auto write = [this](int column, int top, double delay, bool valid) {
        Text({layout.delays.left() + column * kDelayColumn, top, kDelayText, ht}, Qt::AlignRight,
             valid ? QString::number(Round(delay)) : "Err", valid ? Qt::black : Qt::red);
    };
    for (const TTSRowInfo& row : rows.mTSRowInfoArray) {
        const TSSignal* signal = rows.SignalOf(row);
        const int c = Middle(Top(row));
        if (!signal || !IsVisible(c - 2 * ht, c + 2 * ht)) continue;
        const auto approach = [&](int d, const auto& delays, int top) {
            for (int movement = LN_LEFT_TURN; movement <= LN_RIGHT_TURN; ++movement)
                if (const TCLaneGroup* group = signal->GetLG(d, movement);
                    group && group->mLGTotalVolume > 0)
                    write(movement - LN_LEFT_TURN, top, delays[movement], delays[movement] >= 0);
        };
        approach(row.mUpApproachId, row.mUpDelays, c - 1 - ht);
        approach(row.mDownApproachId, row.mDownDelays, c + 1);
        write(3, c - 1 - ht, row.mIntDelay, row.mIntDelay >= 0 && row.mIntDelay != kNoDelay);
    }
    canvas.fillRect(layout.delays.right(), kHeader, 1, layout.delays.height(), Qt::black);
}
