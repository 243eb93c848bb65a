#include "PonReportUnit.h"
#include "AllWaySupport.h"
#include "ArterialDirections.h"
#include "CommonExceptionsUnit.h"
#include "HcmSections.h"
#include "PonFileContextUnit.h"
#include "PonGrapHelpUnit.h"
#include "PonNetworkSUnit.h"
#include "Printer.h"
#include "Prompts.h"
#include "TwoWayTables.h"
#include "WaitCursor.h"
#include "WindowPrintout.h"

namespace {

struct NodeKind {
    const char* name;
    bool (*includes)(const TCNode&);
};

bool IsAllWayStop(const TCNode& node) {
    return node.IsUnsig() && AllWaySupport::IsCurrentIntersectionAllWayStop(node);
}
bool IsRoundabout(const TCNode& node) {
    return node.IsUnsig() && node.mUnsigNodeType == CIRCLE_CONTROLLER_TYPE;
}
bool IsTwoWayStop(const TCNode& node) {
    return node.IsUnsig() && !IsRoundabout(node) && !IsAllWayStop(node);
}
bool HasFreeApproach(const TCNode& node) {
    return !FreeApproaches(node).empty();
}

constexpr NodeKind kIntersection{"intersection", [](const TCNode&) { return true; }};
constexpr NodeKind kSignal{"signal", [](const TCNode& node) { return node.IsSignal(); }};
constexpr NodeKind kUnsignalized{"intersection without a signal",
                                 [](const TCNode& node) { return node.IsUnsig(); }};
constexpr NodeKind kRoundabout{"roundabout", IsRoundabout};
constexpr NodeKind kAllWayStop{"all-way stop", IsAllWayStop};
constexpr NodeKind kTwoWayStop{"two-way stop", IsTwoWayStop};
constexpr NodeKind kFreeStreet{"approach without a sign or signal", HasFreeApproach};

struct SectionRow {
    TReportType type;
    void (*write)(TReportWriter&, TCNode&);
    const NodeKind& prints = kIntersection; // nothing for others
};

template <TReportType report> void Table(TReportWriter& writer, TCNode& node) {
    writer.DoIntReport(report, node);
}
template <TReportType report> void Bars(TReportWriter& writer, TCNode& node) {
    writer.DoActuatedReport(node, report);
}
template <void (TReportWriter::*section)(TCNode&)>
void Section(TReportWriter& writer, TCNode& node) {
    (writer.*section)(node);
}

// In the order in which they are printed for each intersection.
constexpr SectionRow kSections[] = {
    {rptInt1, Table<rptInt1>},
    {rptInt2, Table<rptInt2>},
    {rptInt3, Table<rptInt3>},
    {rptInt4, Table<rptInt4>, kSignal},
    {rptInt5, Table<rptInt5>, kSignal},
    {rptInt6, Table<rptInt6>, kSignal},
    {rptInt7, Table<rptInt7>},
    {rptICU, Section<&TReportWriter::DoICUReport>},
    {rptHCMSig, Section<&TReportWriter::DoCreateReportHCM2000Signalized>, kSignal},
    {rptHCMUnsig, Section<&TReportWriter::DoCreateReportHCM2000Unsignalized>, kUnsignalized},
    {rptHCM2010SignalizedDetail, DoCreateReportSignalizedDetail<Hcm2010>, kSignal},
    {rptHCM2010SignalizedSummary, DoCreateReportSignalizedSummary<Hcm2010>, kSignal},
    {rptHCM2010RoundaboutDetail, DoCreateReportRoundabout<Hcm2010>, kRoundabout},
    {rptHCM2010SignalizedPedestrians, DoCreateReportPed<Hcm2010>, kSignal},
    {rptHCM2010SignalizedBicycles, DoCreateReportBicycle<Hcm2010>, kSignal},
    {rptHCM2010AWSCDetail, DoCreateReportAWSC<Hcm2010>, kAllWayStop},
    {rptHCM2010TWSCDetail, DoCreateReportTWSC<Hcm2010>, kTwoWayStop},
    {rptHCM2010TWSCPedestrians, DoCreateReportTWSCPed<Hcm2010>, kFreeStreet},
    {rptPhase, Section<&TReportWriter::DoTimingReport>, kSignal},
    {rptACSplit, Bars<rptACSplit>, kSignal},
    {rptACStart, Bars<rptACStart>, kSignal},
    {rptACDetail, Bars<rptACDetail>, kSignal},
    {rptLeft, Section<&TReportWriter::DoPermittedLeftWorksheet>, kSignal},
    {rptHCM6thSignalizedSummary, DoCreateReportSignalizedSummary<Hcm6th>, kSignal},
    {rptHCM6thSignalizedDetail, DoCreateReportSignalizedDetail<Hcm6th>, kSignal},
    {rptHCM6thRoundaboutDetail, DoCreateReportRoundabout<Hcm6th>, kRoundabout},
    {rptHCM6thSignalizedPedestrians, DoCreateReportPed<Hcm6th>, kSignal},
    {rptHCM6thSignalizedBicycles, DoCreateReportBicycle<Hcm6th>, kSignal},
    {rptHCM6thAWSCDetail, DoCreateReportAWSC<Hcm6th>, kAllWayStop},
    {rptHCM6thTWSCDetail, DoCreateReportTWSC<Hcm6th>, kTwoWayStop},
    {rptHCM6thTWSCPedestrians, DoCreateReportTWSCPed<Hcm6th>, kFreeStreet},
};

constexpr TReportType kNetworkSections[] = {rptArt,   rptNet1,        rptNet2,
                                            rptFile1, rptTimeTracker, rptFile2};

bool IsLinkedToSignal(const TCNode& signal) {
    bool linked = false;
    ForEachApproach(signal, [&](const TCApproach& approach) {
        int entry = 0;
        const int far = signal.FindNextIntersection(approach.mApproachId, entry, false);
        linked |= far > 0 && far != signal.mNodeId && signal.GetNodeNet().NetNode(far)->IsSignal();
    });
    return linked;
}
constexpr NodeKind kLinkedSignal{"link between two signals", [](const TCNode& node) {
                                     return node.IsSignal() && IsLinkedToSignal(node);
                                 }};

std::string ReasonForNoArterial(const TReportInfo& selection, TSNetwork& net) {
    const std::vector<std::string>& names = selection.FArterials[rptArt];
    if (names.empty()) return "No arterial is marked in its options.";
    const auto isThere = [&](const std::string& name) {
        return !DirectionsOfArterial(net, name, selection.FCurZone, selection.FReportNodeId)
                    .empty();
    };
    return std::ranges::any_of(names, isThere) ? "" : "Its arterials have no signal here.";
}

// Of measures by arterial alone
std::string ReasonForNoStreet(const std::vector<std::string>& names, const std::string& zone,
                              const TSNetwork& net) {
    if (names.empty()) return "No arterial is marked in its options.";
    for (const TCNode* node : net.Nodes())
        for (const auto& approach : node->mApproachs)
            for (const std::string& name : names)
                if (approach && node->IsIntersection() && net.NodeInZone(node->mNodeId, zone) &&
                    StreetNameMatches(approach->mApproachName, name))
                    return {};
    return "Its arterials have no intersection here.";
}

} // namespace

std::string ReasonForNoPages(TReportType type, const TReportInfo& selection, TSNetwork& net) {
    if (type == rptArt) return ReasonForNoArterial(selection, net);
    if ((type == rptNet1 || type == rptNet2) &&
        selection.FMOEReportDetail[type] == MoeDetail::Arterial)
        return ReasonForNoStreet(selection.FArterials[type], selection.FCurZone, net);
    const auto section = std::ranges::find(kSections, type, &SectionRow::type);
    if (section == std::end(kSections) && type != rptCoordinatability) return {};
    const NodeKind& needed = type == rptCoordinatability ? kLinkedSignal : section->prints;
    const bool found = std::ranges::any_of(net.Nodes(), [&](const TCNode* node) {
        return node->IsIntersection() &&
               net.IsIntInScope(node->mNodeId, selection.FCurZone, selection.FReportNodeId) &&
               needed.includes(*node);
    });
    return found ? "" : std::string("There is no ") + needed.name + ".";
}

TReportWriter::TReportWriter(TReportInfo& a_reportInfo, TSNetwork& a_net, IReportHost& a_host)
    : FReportWriterNet(a_net), FReportInfo(a_reportInfo), FReportImage(a_net), host(a_host),
      compared(LoadComparisonFiles(a_reportInfo, a_net, a_host)) {}

TCNetwork& TReportWriter::Net() const {
    return FReportWriterNet;
}

bool TReportWriter::InScope(int node) const {
    return Net().IsIntInScope(node, FReportInfo.FCurZone, FReportInfo.FReportNodeId);
}

// ---- the run ----

void TReportWriter::DoRunReport(const std::filesystem::path& textFile, QPainter* canvas) {
    try {
        if (StartContext(textFile, canvas)) {
            const WaitCursor wait;
            FReportWriterNet.CalcNetMOEs(0);
            FReportWriterNet.CalcNatCycs(0);
            WriteSections();
            lastPage = FPrintContext->mCurOutputPage;
            FPrintContext->FinishReport();
        }
        FPrintContext.reset();
    } catch (std::exception& e) {
        FPrintContext.reset();
        const bool ofOutput = dynamic_cast<EPrinter*>(&e) || dynamic_cast<EInOutError*>(&e);
        if (!ofOutput) RaisePreparedException(e, "TReportWriter.DoReport");
        Prompts().Message({e.what(), mtError});
    }
}

bool TReportWriter::StartContext(const std::filesystem::path& textFile, QPainter* canvas) {
    if (textFile.empty()) {
        FPrintContext = std::make_unique<TPrintContext>();
    } else {
        FPrintContext = std::make_unique<TFileContext>(textFile);
        FReportInfo.Display = rptNoPic;
    }
    TPrintContext& context = *FPrintContext;
    if (FIsPreview && canvas)
        context.SetPreview(*canvas, FReportPreviewPage);
    else
        stepStarts.clear();
    context.SetLook(FReportInfo);
    SetNetworkHeaderVars();
    return context.StartReport();
}

void TReportWriter::SetNetworkHeaderVars() {
    FPrintContext->SetHeaderVars(HeaderVariablesOf(Net()), FReportInfo.page1,
                                 FReportInfo.graphOptions.Has(goHLines));
}

// The report is a list of steps. A preview begins with the last one that is known to start before
// its page.
void TReportWriter::WriteSections() {
    const TReportSet chosen = FReportInfo.FReportTypeSet;
    std::vector<std::function<void()>> steps;
    if (FReportInfo.FReportNodeId < 1 || FReportInfo.FReportApproachId < 1) {
        for (TCNode* node : Net().Nodes())
            if (node->IsIntersection() && InScope(node->mNodeId))
                steps.push_back([this, node] { WriteIntersection(*node); });
        if (chosen.Has(rptCoordinatability)) {
            steps.push_back([&] { FPrintContext->StartNewPage(); });
            for (TCNode* node : Net().Nodes())
                if (node->IsIntersection()) steps.push_back([this, node] { WriteLinksOf(*node); });
        }
    } else if (chosen.Has(rptCoordinatability)) {
        steps.push_back([&] {
            WriteCoordinatability(FReportInfo.FReportNodeId, FReportInfo.FReportApproachId);
        });
    } else if (TCNode* node = Net().NetNode(FReportInfo.FReportNodeId);
               node && node->IsIntersection()) {
        steps.push_back([this, node] {
            WriteIntersection(*node);
        }); // a sheet that shows one approach prints itself
    }
    for (const TReportType type : kNetworkSections)
        if (chosen.Has(type)) steps.push_back([this, type] { WriteNetworkSection(type); });

    ReportPosition& position = *FPrintContext;
    std::size_t step = 0;
    while (step + 1 < stepStarts.size() && stepStarts[step + 1].mCurOutputPage < FReportPreviewPage)
        ++step;
    if (step > 0) position = stepStarts[step];
    for (; step < steps.size() && !FPrintContext->IsPastPreviewPage(); ++step) {
        if (FIsPreview && step == stepStarts.size()) stepStarts.push_back(position);
        steps[step]();
    }
}

void TReportWriter::WriteIntersection(TCNode& node) {
    for (const SectionRow& section : kSections)
        if (FReportInfo.FReportTypeSet.Has(section.type) && section.prints.includes(node))
            section.write(*this, node);
}

// Each link once, from the side of its lower number.
void TReportWriter::WriteLinksOf(const TCNode& node) {
    ForEachApproach(node, [&](const TSApproach& approach) {
        int entry = 0;
        const int far = node.FindNextIntersection(approach.mApproachId, entry, false);
        if (far > node.mNodeId && Net().NetNode(far)->IsIntersection() &&
            (InScope(node.mNodeId) || InScope(far)))
            WriteCoordinatability(node.mNodeId, approach.mApproachId);
    });
}

void TReportWriter::WriteCoordinatability(int node, int approach) {
    constexpr int kTabs[] = {22, 29, 36, 43};
    const bool natural = FReportInfo.FReportTypeSet.Has(rptNat);
    FReportImage.clear();
    try {
        FReportWriterNet.UpdateApproachCoordFactor(
            node, approach,
            natural ? sHereOrThere{SIM_USE_THIS_NODE, SIM_USE_NEXT_NODE} : sHereOrThere(),
            &FReportImage);
    } catch (const ArithmeticError& error) {
        // a signal without a natural cycle costs only its own links
        return ReportNotCalculated("The coordinatability at node #" + std::to_string(node), error);
    }
    if (FReportImage.UsedRows() == 0) return; // not a link between two signals
    FPrintContext->SetTabs(kTabs);
    FPrintContext->SetTitle(natural ? "Coordinatability Analysis Using Natural Cycle Lengths:"
                                    : "Coordinatability Analysis Using Current Cycle Lengths:");
    FPrintContext->SetTitle2("");
    Render();
}

void TReportWriter::WriteNetworkSection(TReportType type) {
    if (type == rptArt) return DoArterialLOSReport();
    if (type == rptNet1 || type == rptNet2) return DoMOEReport(type);
    if (type == rptFile1 || type == rptFile2) return DoCreateReportAlternatives(type);
    FReportImage.clear();
    host.DoReportTimeTracker(FReportImage);
    FPrintContext->StartNewPage();
    SetNetworkHeaderVars(); // a comparison has left those of its files
    // the table has its own; that of the section before is not about it
    FPrintContext->SetTitle("");
    FPrintContext->SetTitle2("");
    FPrintContext->StdTabs();
    Render();
}

// ---- what sections share ----

void TReportWriter::BeginSection(const TCNode& node, const std::string& title) {
    FPrintContext->SetTitle2(node.GetIntNameEx(true));
    FPrintContext->SetTitle(title);
    FReportImage.clear();
    FFootNotes = {};
    ResetOverrideMark();
}

void TReportWriter::RenderSection(TCNode& node) {
    FPrintContext->StdTabs();
    FReportImage.SetReportImageNode(node, node.Plan(), FReportInfo.Display == rptColor);
    Render();
}

bool TReportWriter::PrintsUnderAnotherNode(const TCNode& signal) const {
    const int first = signal.Plan()->NodeIds().front();
    return first != signal.mNodeId && InScope(first);
}

void TReportWriter::DoNodeDescription(const TCNode& node) {
    constexpr int kLastRow = SIM_ReportRows::kRows - 12; // the legend follows
    std::string rest = node.description, line, lead = "Description: ";
    while (!rest.empty() && FReportImage.UsedRows() < kLastRow) {
        NextToken(rest, line, "\n\r");
        if (!line.empty()) FReportImage.AddLine(std::exchange(lead, "") + line);
    }
}

std::string TReportWriter::BuildOffsetText(const TCTimePlan& plan) {
    constexpr IndexedArray<const char*, refGreen, ref170> kPoints{
        {"Start of Green", "Start of Yellow", "Start of Red", "Start of 1st Green",
         "Start of FDW or yellow"}};
    const auto named = [&plan](int phase) {
        int node = 0;
        return IntToAnsiStr(phase) + ":" +
               (phase >= 1 && phase <= kMaxPhaseId ? plan.PhaseStr(phase, node) : "");
    };
    const int offset = plan.GetTimePlanOffset(), cycle = plan.mTimePlanCycle;
    const int phases = static_cast<const TSTimePlan&>(plan).GetRefPhaseOld(); // 206 for 2 and 6
    return "Offset: " + TenthsToStr(offset) + " (" +
           IntToAnsiStr(cycle > 0 ? MulDiv(offset, 100, cycle) : 0) + "%)" +
           ", Referenced to phase " +
           (phases <= kMaxPhaseId ? named(phases)
                                  : named(phases / 100) + " and " + named(phases % 100)) +
           ", " + kPoints[plan.RefPos] + (plan.mFirstNodeIsMaster ? ", Master Intersection" : "");
}
