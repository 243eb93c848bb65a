#include "AnalysedFigures.h"
#include "AnalysisInputs.h"
#include "CommonExceptionsUnit.h"
#include "Hcm6thComponent.h"
#include "InParallel.h"
#include "PonNetworkSUnit.h"
#include <deque>
#include <span>

namespace {

template <typename Analysis> NodeFigures FiguresOrNone(const TCNode& node, Analysis analyse) {
    try {
        return analyse();
    } catch (const std::exception& error) {
        const std::string reason = IsPreparedException(error.what())
                                       ? UnpackException(error.what()).Message
                                       : error.what();
        node.GetNodeNet().Host().Log("HCM", "Node " + std::to_string(node.mNodeId) +
                                                " could not be analysed: " + reason);
        return {};
    }
}

// By an edition that computes signals. Another component may not bear to run beside itself.
template <class E, typename Store>
void AnalyseSideBySide(TSNetwork& network, std::span<TCNode* const> nodes, SignalMethod method,
                       Store store) {
    constexpr std::size_t kAtOnce = 64; // with some 50 kB of parameters each
    const bool oneByOne = E::is6th && CoHCM6thInterface::IsReplaced();
    std::vector<SignalParameters<E>> parameters(std::min(nodes.size(), kAtOnce));
    while (!nodes.empty()) {
        const auto next = nodes.first(std::min(nodes.size(), kAtOnce));
        nodes = nodes.subspan(next.size());
        std::deque<EditionFigures<E>> analyses;
        for (TCNode* node : next)
            analyses.emplace_back(network, *node, method, parameters[analyses.size()]);
        const auto compute = [&](int i) { analyses[static_cast<std::size_t>(i)].Compute(); };
        const int count = static_cast<int>(next.size());
        if (oneByOne)
            for (int i = 0; i < count; ++i) compute(i);
        else
            InParallel(count, compute);
        for (TCNode* node : next) {
            store(*node, FiguresOrNone(*node, [&] { return analyses.front().Finish(); }));
            analyses.pop_front();
        }
    }
}

} // namespace

AnalysedFigures::Choice AnalysedFigures::ChoiceOf(const EditionFigure& figure, Method of6th) {
    constexpr std::string Figures::*kTexts[] = {&Figures::delay, &Figures::level, &Figures::ratio};
    return {figure.is6th ? of6th : Edition2010, kTexts[figure.value]};
}

AnalysedFigures::Choice AnalysedFigures::ChoiceOfLabel(int info) {
    for (const EditionFigure& figure : kEditionLabels)
        if (figure.choice == info) return ChoiceOf(figure, Edition6thLabels);
    switch (info) {
    case giAverageDelay:
    case giScore: return {Edition2000, &Figures::delay};
    case giLOS: return {Edition2000, &Figures::level};
    default: return {};
    }
}

AnalysedFigures::Choice AnalysedFigures::ChoiceOfDiagram(int type) {
    for (const EditionFigure& figure : kEditionDiagrams)
        if (figure.choice == type) return ChoiceOf(figure, Edition6th);
    switch (type) {
    case ttDelay: return {Edition2000, &Figures::delay};
    case ttVC: return {Edition2000, &Figures::ratio};
    default: return {};
    }
}

void AnalysedFigures::Update(TSNetwork& network, Method method) {
    if (method == None) return;
    std::vector<Analysed>& known = nodes[method];
    known.resize(static_cast<std::size_t>(network.mMaxNodeId) + 1);
    AnalysisInputs inputs(network);
    if (method != Edition2000) inputs.ReadAllNodes();
    std::vector<TCNode*> intersections, changed;
    for (int id = 1; id <= network.mMaxNodeId; ++id) {
        TCNode* node = network.NetNode(id);
        Analysed& entry = known[static_cast<std::size_t>(id)];
        if (!node || !(method == Edition2000 ? node->IsUnsig() : node->IsIntersection())) {
            entry = {};
            continue;
        }
        intersections.push_back(node);
        if (entry.inputs != inputs.Of(*node)) changed.push_back(node);
    }
    if (changed.empty()) return;

    const auto store = [&](const TCNode& node, NodeFigures figures) {
        Analysed& entry = known[static_cast<std::size_t>(node.mNodeId)];
        ++analyses;
        if (figures != entry.figures)
            entry = {.age = static_cast<unsigned>(analyses), .figures = std::move(figures)};
        inputs.Reread(node);
    };
    switch (method) {
    case Edition2010:
        AnalyseSideBySide<Hcm2010>(network, changed, SignalMethod::Hcm2010, store);
        break;
    case Edition6th:
        AnalyseSideBySide<Hcm6th>(network, changed, SignalMethod::Hcm6th, store);
        break;
    case Edition6thLabels:
        AnalyseSideBySide<Hcm6th>(network, changed, SignalMethod::Hcm6thModel, store);
        break;
    default:
        for (TCNode* node : changed)
            store(*node, FiguresOrNone(
                             *node, [&] { return Hcm2000Figures(static_cast<TCUnsig&>(*node)); }));
    }
    // What the analyses have stored is no change for the nodes around them.
    for (const TCNode* node : intersections)
        known[static_cast<std::size_t>(node->mNodeId)].inputs = inputs.Of(*node);
}

const AnalysedFigures::Analysed& AnalysedFigures::Find(Method method, const TCNode& node) const {
    static const Analysed kNothing;
    const std::size_t id = static_cast<std::size_t>(node.mNodeId);
    return id < nodes[method].size() ? nodes[method][id] : kNothing;
}

void AnalysedFigures::PrepareLabels(TSNetwork& network) {
    labels = ChoiceOfLabel(network.mMapNodeInfoType);
    Update(network, labels.method);
}

std::string AnalysedFigures::Label(const TCNode& node) const {
    return Find(labels.method, node).figures.ofNode.*labels.text;
}

void AnalysedFigures::PrepareDiagrams(TSNetwork& network) {
    diagrams = ChoiceOfDiagram(network.mMapDiagramType);
    Update(network, diagrams.method);
}

bool AnalysedFigures::HasResults(const TCNode& node) const {
    return !Find(diagrams.method, node).figures.rows.empty();
}

std::string AnalysedFigures::RowText(const TCLaneGroup& group) const {
    for (const NodeFigures::Row& row : Find(diagrams.method, group.GetNode()).figures.rows)
        if (row.approach == group.mLaneGroupApproachId && row.movement == group.mLaneGroupDirection)
            return row.figures.*diagrams.text;
    return {};
}

unsigned AnalysedFigures::Age(const TCNode& node) const {
    return Find(diagrams.method, node).age;
}
