// How the phases of a signal run in calm and in busy cycles: figures, and bars against a scale of
// time.
#include "CommonNameTables.h"
#include "PonGrapHelpUnit.h"
#include "PonReportUnit.h"
#include "PrintFonts.h"
#include "ReportPictures.h"

namespace {

using Band = TPrintContext::Band;

constexpr Colour kGreen = 0x008000, kYellow = 0x00FFFF, kRed = 0x0000FF, kQueue = 0x000080,
                 kGapOut = 0xFFFF00, kCycle = 0xFF0000;
constexpr int kLongestQueue = 800, kLongestGap = 500, kDetailScale = 500; // tenths of a second
constexpr int kFontSize = -180;

struct Layout {
    const char* title;
    std::vector<int> tabs;     // tenths of an inch
    int scaleLeft, scaleWidth; // hundredths of an inch
    const char* heading;
};
const IndexedArray<Layout, rptACSplit, rptACDetail> kLayouts{
    {Layout{"Actuated Signal, Actual Green Times",
            {6, 10, 14, 15, 24},
            240,
            460,
            "Phase\t%ile\t\006Green\tTermination"},
     {"Actuated Signal, Actual Green Times and Starts",
      {6, 10, 14, 18, 19, 28},
      280,
      420,
      "Phase\t%ile\t\006Green\006Start\tTermination"},
     {"Actuated Signal, Phase Details",
      {6, 10, 16, 22, 28, 29, 38},
      380,
      320,
      "Phase\t%ile\t\006Queue\006Gap-Out\006Green\tTermination"}}};

// A split as it is drawn. A phase that does not run has no clearance either.
struct Split {
    Split(const TCPhase& phase, int length)
        : clearance(length > 0 ? phase.PhaseYelPlusRedTime() : 0),
          allRed(length > 0 ? phase.mPhaseAllRedtime : 0), green(length - clearance) {}
    int clearance, allRed, green;
};

class ActuatedChart {
public:
    ActuatedChart(TPrintContext& pc, TSTimePlan& plan, TReportType report)
        : pc(pc), plan(plan), report(report), layout(kLayouts[report]),
          scale(std::max(ScaleMaximum(), 1)) {}

    void Print() {
        PrintHeading();
        ForEachPhase([this](const TSPhase& phase) {
            pc.NewPageForLines(kScenarios + 1);
            if (report != rptACDetail)
                PrintGreen("\tMax\t", phase, phase.maxSplit, phase.mPhaseOffset, "Max");
            for (int scenario = kScenarios; scenario >= 1; --scenario)
                PrintScenario(phase, scenario);
            LeaveSpace();
        });
        RunsFree(plan) ? PrintCycles() : Line("Cycle Length: " + TenthsToStr(plan.mTimePlanCycle));
    }

private:
    template <typename Action> void ForEachPhase(Action action) const {
        for (int number = 1; number <= kMaxPhaseId; ++number)
            if (const TSPhase* phase = plan.GetPhaseObject(number)) action(*phase);
    }

    int ScaleMaximum() const {
        int longest = report == rptACDetail ? kDetailScale : plan.mTimePlanCycle;
        for (int scenario = 1; scenario <= kScenarios; ++scenario)
            if (report == rptACDetail)
                ForEachPhase([&](const TSPhase& phase) {
                    longest = std::max(longest, phase.GetActSplit(scenario));
                });
            else if (RunsFree(plan))
                longest = std::max(longest, plan.actCycles[scenario]);
        return report == rptACDetail ? std::min<int>(longest, plan.mTimePlanCycle) : longest;
    }

    void PrintHeading() {
        pc.SetTabs(layout.tabs);
        pc.SetCharFormat("Arial", kFontSize, fsBold);
        pc.mPageCurY += pc.mPrintContextTextHeight / 2;
        pc.DrawScale(layout.scaleLeft, layout.scaleWidth, scale);
        pc.SetCharFormat("Arial", kFontSize, fsBold);
        Line(layout.heading);
        pc.DrawLine(pc.mPageCurY, 0, MulDiv(layout.scaleLeft, pc.mOutputPixelsPerLogInch.x, 100), 1,
                    0);
        pc.SetCharFormat("Arial", kFontSize, 0);
    }

    // The phase is named on its last lines, below its picture.
    void PrintScenario(const TSPhase& phase, int scenario) {
        int node = 0;
        const std::string movement = plan.PhaseStr(phase.mPhaseId, node);
        std::string text;
        if (scenario == SIM_30_TH_PERCENTILE) {
            PrintPhaseIcon(phase.mPhaseId);
            text = IntToAnsiStr(phase.mPhaseId) + " " + movement;
        }
        if (scenario == SIM_10_TH_PERCENTILE && plan.mTimePlanNodeNumber > 1)
            text = "Node " + IntToAnsiStr(node);
        text += "\t" + IntToAnsiStr(PercentileOf(scenario)) + "th\t";

        const TActInfo& run = phase.actinfo[scenario];
        if (report == rptACDetail)
            PrintDetail(text, phase, run);
        else
            PrintGreen(text, phase, run.GetSplit(), run.mActInfoPhaseOffset,
                       kTerminationNames.at(run.tcTermCode));
    }

    void PrintGreen(const std::string& text, const TSPhase& phase, int length, int start,
                    const char* termination) {
        const Split split(phase, length);
        const bool withStart = report == rptACStart;
        Line(text + Figure(split.green) + (withStart ? Figure(start) : "") + "\t" + termination);
        DrawPhaseBar(withStart ? start : 0, split, Band::Whole);
    }

    void PrintDetail(const std::string& text, const TSPhase& phase, const TActInfo& run) {
        const auto capped = [](int time, int most) {
            return Figure(std::min(time, most)) + (time > most ? "+" : "");
        };
        Split split(phase, run.GetSplit());
        const int gapTime = run.nGapTime10 + run.nUnusedTime10;
        Line(text + capped(run.mQueueClear10, kLongestQueue) + capped(gapTime, kLongestGap) +
             Figure(split.green) + "\t" + kTerminationNames.at(run.tcTermCode));

        const int queue = std::min({run.mQueueClear10, kLongestQueue, scale});
        split.green = std::min(split.green, scale - split.clearance);
        DrawPart(0, queue, kQueue, Band::Upper);
        DrawPart(queue, std::min({gapTime, kLongestGap, scale - queue}), kGapOut, Band::Upper);
        DrawPhaseBar(0, split, Band::Lower);
    }

    void PrintCycles() {
        const std::string beforeRest = report == rptACSplit ? "\t" : ColumnEnds(1);
        pc.NewPageForLines(kScenarios + 1);
        Line("\t%ile\t\006Cycle" + beforeRest + "Red-Rest");
        for (int scenario = kScenarios; scenario >= 1; --scenario) {
            const int cycle = plan.actCycles[scenario], rest = plan.DwellTime10[scenario];
            Line("\t" + IntToAnsiStr(PercentileOf(scenario)) + "\t" + Figure(cycle) + beforeRest +
                 Tenths(rest));
            const int drawnRest = std::min(rest, scale),
                      active = std::min(cycle, scale) - drawnRest;
            DrawPart(0, active, kCycle, Band::Whole);
            if (rest > 0) DrawPart(active, drawnRest, kRed, Band::Whole);
        }
        LeaveSpace();
    }

    void PrintPhaseIcon(int phase) {
        const ReportPicture icon = PhasePicture(plan, phase);
        const int line =
            std::exchange(pc.mPageCurY, pc.mPageCurY - pc.YScreenToOutput(icon.size.height() + 2));
        pc.PrintContextBitmap(0, icon, TPrintContext::AfterPicture::SameLine);
        pc.mPageCurY = line;
    }

    // ---- bars, beside the line that was printed last ----

    void DrawPhaseBar(int start, const Split& split, Band band) {
        int time = std::min(start, scale);
        if (split.green >= 0 || split.clearance == 0) {
            if (time + split.green > scale && !Wraps()) DrawOverflowTicks(time == scale, band);
            time = DrawPart(time, split.green, kGreen, band);
        }
        if (split.clearance > 0)
            time = DrawPart(time, split.clearance - split.allRed, kYellow, band);
        if (split.allRed > 0) DrawPart(time, split.allRed, kRed, band);
    }

    // Answers where the part ends on the scale.
    int DrawPart(int start, int length, Colour colour, Band band) {
        const int end = start + length;
        DrawRect(PlaceOf(start), PlaceOf(std::min(end, scale)), colour, band);
        if (end <= scale || !Wraps()) return std::min(end, scale);
        DrawRect(PlaceOf(0), PlaceOf(ModCycle(end, scale)), colour, band);
        return ModCycle(end, scale);
    }

    void DrawOverflowTicks(bool startsAtEnd, Band band) {
        const int right = PlaceOf(scale) + (startsAtEnd ? 16 : 0);
        for (const int from : {3, 11}) DrawRect(right + from, right + from + 5, kGreen, band);
    }

    void DrawRect(int left, int right, Colour colour, Band band) {
        pc.DrawRect(left, right, pc.mPrintContextTextHeight * 3 / 4, colour, band);
    }
    bool Wraps() const { return report == rptACStart; }
    int PlaceOf(int time) const {
        return layout.scaleLeft + MulDiv(time, layout.scaleWidth, scale);
    }
    static std::string Figure(int tenths) { return ColumnEnds(1) + Tenths(tenths); }
    void Line(const std::string& text) { pc.PrintLine(text, eRptAlign::tabbed); }
    void LeaveSpace() { pc.mPageCurY += pc.mPrintContextTextHeight / 3; }

    TPrintContext& pc;
    TSTimePlan& plan;
    const TReportType report;
    const Layout& layout;
    const int scale; // the time at its right end
};

} // namespace

void TReportWriter::DoActuatedReport(TCNode& node, TReportType report) {
    if (FPrintContext->TextOnly() || PrintsUnderAnotherNode(node)) return;
    BeginSection(node, kLayouts[report].title);
    FPrintContext->NewPageForLines(0);
    ActuatedChart(*FPrintContext, *AsSignal(&node)->SPlan(), report).Print();
}
