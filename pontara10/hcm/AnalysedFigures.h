#pragma once
#include "MapFigures.h"
#include "NodeFigures.h"
#include <array>

// The map's figures, kept from one painting to the next: only intersections whose inputs have
// changed are analysed again. One that fails is named in the network's log, once, and has no
// figures.
class AnalysedFigures : public IMapFigures {
public:
    void PrepareLabels(TSNetwork& network) override;
    std::string Label(const TCNode& node) const override;

    void PrepareDiagrams(TSNetwork& network) override;
    bool HasResults(const TCNode& node) const override;
    std::string RowText(const TCLaneGroup& group) const override;
    unsigned Age(const TCNode& node) const override;

    int AnalysesSoFar() const { return analyses; }

private:
    enum Method { None, Edition2000, Edition2010, Edition6th, Edition6thLabels, MethodCount };
    struct Choice {
        Method method = None;
        std::string Figures::*text = &Figures::delay;
    };
    struct Analysed {
        uint64_t inputs = 0;
        unsigned age = 0;
        NodeFigures figures;
    };

    static Choice ChoiceOf(const EditionFigure& figure, Method of6th);
    static Choice ChoiceOfLabel(int info);
    static Choice ChoiceOfDiagram(int type);
    void Update(TSNetwork& network, Method method);
    const Analysed& Find(Method method, const TCNode& node) const;

    Choice labels, diagrams;
    std::array<std::vector<Analysed>, MethodCount> nodes; // by id
    int analyses = 0;
};
