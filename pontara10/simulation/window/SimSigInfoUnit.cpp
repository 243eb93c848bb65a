#include "SimSigInfoUnit.h"
#include "NumberTexts.h"
#include "SimNetManagerUnit.h"
#include "SimNetworkUnit.h"
#include "SimSignalUnit.h"
#include "StoredText.h"
#include <QPainter>

namespace quillon {

namespace {

// Pixels from the box's corner
constexpr int kLine = 14, kTableTop = 16, kCallsTop = 60;
struct Column {
    const char* heading;
    int left, width;
};
constexpr Column kColumns[] = {{"Ph", 4, 16},    {"Dir", 21, 37}, {"Time", 61, 32},
                               {"Mn", 96, 26},   {"Mx", 123, 26}, {"Rcl", 148, 31},
                               {"Gap", 188, 31}, {"Ped", 226, 28}};
constexpr std::size_t kTimeColumn = 2, kMaxColumn = 4, kPedColumn = 7;

constexpr QColor kGreen(0, 178, 89), kYellow(254, 172, 13), kRed(178, 20, 0);

QColor LampColour(int indication) {
    constexpr QColor kLamps[] = {kGreen, kYellow, kRed, kRed};
    return indication >= 0 && indication < std::ssize(kLamps) ? kLamps[indication] : QColor();
}

bool ShowsForceOffs(const TActStat& stat) {
    return stat.bCoordinated && !stat.bTrans;
}

void DrawLeft(QPainter& canvas, const QRect& place, const std::string& text) {
    canvas.drawText(
        place, Qt::AlignVCenter,
        canvas.fontMetrics().elidedText(ShownText(text), Qt::ElideRight, place.width()));
}

void DrawCell(QPainter& canvas, const QRect& place, const std::string& text,
              const QColor& lamp = {}) {
    canvas.save();
    if (lamp.isValid()) {
        canvas.fillRect(place.adjusted(0, 0, 1, -1), lamp);
        canvas.setPen(lamp == kRed ? Qt::white : Qt::black);
    }
    canvas.drawText(place, Qt::AlignRight | Qt::AlignVCenter, ShownText(text));
    canvas.restore();
}

void DrawChannels(QPainter& canvas, const TActStat& stat) {
    for (int channel = 1; channel <= 16; ++channel)
        DrawCell(canvas, {16 * (channel - 1), 30, 14, 15}, std::to_string(channel),
                 LampColour(stat.ciState[channel]));
}

void DrawPhases(QPainter& canvas, const TActStat& stat, int rings) {
    const auto place = [](std::size_t column, int ring) {
        return QRect(kColumns[column].left, kTableTop + (ring > 0 ? kLine * ring + 1 : 0),
                     kColumns[column].width, kLine);
    };
    for (std::size_t column = 0; column < std::size(kColumns); ++column)
        DrawCell(canvas, place(column, 0),
                 column == kMaxColumn && ShowsForceOffs(stat) ? "FO" : kColumns[column].heading);
    canvas.drawLine(QPoint(1, place(0, 0).bottom()), place(kPedColumn, 0).bottomRight());
    for (int ring = 1; ring <= rings; ++ring) {
        if (stat.activePhases[ring] == 0) continue;
        std::array<QColor, std::size(kColumns)> lamps;
        lamps[kTimeColumn] = LampColour(stat.ind[ring]);
        if (stat.pedItvl[ring] != pedDontWalk)
            lamps[kPedColumn] = stat.pedItvl[ring] == pedWalk ? kGreen : kRed;
        const TSigInfo::RingTexts texts = TSigInfo::RingRow(stat, ring);
        for (std::size_t column = 0; column < texts.size(); ++column)
            DrawCell(canvas, place(column, ring), texts[column], lamps[column]);
    }
}

void DrawCalls(QPainter& canvas, const TActStat& stat, bool fourRows) {
    const int top = kCallsTop + (fourRows ? 2 * kLine : 0);
    for (int line = 0; line < (fourRows ? 4 : 1); ++line)
        DrawLeft(canvas, {6, top + line * kLine, 111, kLine},
                 "Calls:" + TSigInfo::CallsText(stat.calls, 8 * line + 1));
    DrawLeft(canvas, {118, top, 135, kLine}, "Ped Calls:" + TSigInfo::CallsText(stat.pedCalls, 1));
}

} // namespace

std::string TSigInfo::CycleText(const TActStat& stat) {
    if (!stat.bCoordinated) return stat.bTrans ? "CL: T" : "";
    return "CL:" + TenthsToStr(stat.cycle) + (stat.bTrans ? " T" : "") +
           " Clk:" + FixedToStr(stat.clk10, 1);
}

std::string TSigInfo::CallsText(uint32_t calls, int firstPhase) {
    constexpr std::string_view kPhaseSigns = "0123456789ABCDEFGHIJKLMNOPQRSTUVW";
    static_assert(kPhaseSigns.size() == kMaxPhaseId + 1);
    std::string text;
    for (int phase = firstPhase; phase < firstPhase + 8; ++phase)
        text += calls & PhaseBit(phase) ? kPhaseSigns[phase] : '_';
    return text;
}

TSigInfo::RingTexts TSigInfo::RingRow(const TActStat& stat, int ring) {
    struct Recall {
        const char* name;
        bool gapsOut;
    };
    constexpr Recall kRecalls[] = {{"", true},     {"Min", true},  {"Ped", true},
                                   {"Max", false}, {"Crd", false}, {"CMin", true}};
    const Recall recall =
        stat.recalls[ring] < std::size(kRecalls) ? kRecalls[stat.recalls[ring]] : Recall{"", false};
    const int gap = stat.gap10s[ring];
    const std::string gapLeft = gap < 0 ? "X" : FixedToStr(gap, 1);
    return {std::to_string(stat.activePhases[ring]),
            stat.dirs[ring],
            FixedToStr(stat.nElapsedTime10[ring], 1),
            TenthsToStr(stat.minGreens[ring]),
            TenthsToStr(ShowsForceOffs(stat) ? stat.forceOffs[ring] : stat.maxGreens[ring]),
            recall.name,
            recall.gapsOut ? gapLeft : "",
            stat.pedItvl[ring] == pedDontWalk ? "" : FixedToStr(stat.pedTime10[ring], 1)};
}

bool TSigInfo::UsesFourRows() const {
    const TCNode* node = terrain.GetNet().NetNode(nodeID);
    const TCTimePlan* plan = node ? node->Plan() : nullptr;
    for (int phase = 1; plan && phase <= kMaxPhaseId; ++phase)
        if (plan->GetCPhaseObject(phase) && (phase > 8 || plan->mTimePlanRings[phase] > 2))
            return true;
    return false;
}

void TSigInfo::DrawBox(QPainter& canv, const QRect& rect) const {
    const auto* signal = dynamic_cast<const TSignalized*>(terrain.Node(nodeID));
    if (!signal || !signal->mSignalController) return;
    TActStat stat;
    signal->GetSigStat(stat);
    const bool real = signal->mSignalController->UsesTestBox() ||
                      signal->mSignalController->mVirtualHeads,
               fourRows = UsesFourRows();
    const std::string cycle = real ? "" : CycleText(stat);

    canv.translate(rect.topLeft());
    DrawLeft(canv, {6, 1, cycle.empty() ? rect.width() - 6 : 147, kLine},
             "Int:" + std::to_string(nodeID) + "  " + signal->Stored().GetIntName(false));
    DrawLeft(canv, {158, 1, rect.width() - 158, kLine}, cycle);
    if (stat.bActuated) DrawCalls(canv, stat, fourRows);
    if (real)
        DrawChannels(canv, stat);
    else
        DrawPhases(canv, stat, fourRows ? 4 : 2);
}

} // namespace quillon
