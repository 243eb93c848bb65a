#pragma once
#include "MapLabels.h"
#include <algorithm>
#include <string>

class TCLaneGroup;
class TCNetwork;
class TCNode;
class TSNetwork;

// What the analyses of the Highway Capacity Manual give the map to write: everything of the 2010
// and the 6th edition, and the HCM 2000 results of unsignalised intersections. Which of them, the
// network says (`mMapNodeInfoType`, `mMapDiagramType`). Texts are those of the last Prepare, and
// empty where there is nothing to say.
class IMapFigures {
public:
    virtual ~IMapFigures() = default;

    virtual void PrepareLabels(TSNetwork& network) = 0;
    virtual std::string Label(const TCNode& node) const = 0;

    virtual void PrepareDiagrams(TSNetwork& network) = 0;
    virtual bool HasResults(const TCNode& node) const = 0;
    virtual std::string RowText(const TCLaneGroup& group) const = 0;
    virtual unsigned Age(const TCNode& node) const = 0; // changes when its rows do
};

// The figures of the 2010 and the 6th edition among the map's labels and diagrams.
struct EditionFigure {
    uint8_t choice; // eGridInfo or eTextType
    bool is6th;
    enum { Delay, Level, Ratio } value;
};
constexpr EditionFigure kEditionLabels[] = {{giHCM2010IntDelay, false, EditionFigure::Delay},
                                            {giHCM2010LOSNode, false, EditionFigure::Level},
                                            {giHCM6thIntDelay, true, EditionFigure::Delay},
                                            {giHCM6thLOSNode, true, EditionFigure::Level}};
constexpr EditionFigure kEditionDiagrams[] = {
    {ttHCM2010Delay, false, EditionFigure::Delay}, {ttHCM2010LOS, false, EditionFigure::Level},
    {ttHCM2010VC, false, EditionFigure::Ratio},    {ttHCM6thDelay, true, EditionFigure::Delay},
    {ttHCM6thLOS, true, EditionFigure::Level},     {ttHCM6thVC, true, EditionFigure::Ratio}};

constexpr bool IsEditionLabel(int info) {
    return std::ranges::count(kEditionLabels, info, &EditionFigure::choice) > 0;
}
constexpr bool IsEditionDiagram(int type) {
    return std::ranges::count(kEditionDiagrams, type, &EditionFigure::choice) > 0;
}
