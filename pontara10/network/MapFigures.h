#pragma once
#include "PonModelTypes.h"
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

constexpr bool IsEditionLabel(int info) {
    return info == giHCM2010IntDelay || info == giHCM2010LOSNode || info == giHCM6thIntDelay ||
           info == giHCM6thLOSNode;
}
constexpr bool IsEditionDiagram(int type) {
    return type >= ttHCM2010Delay && type <= ttHCM6thVC;
}
