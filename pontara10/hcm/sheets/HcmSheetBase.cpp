#include "HcmSheetBase.h"
#include "AllWaySupport.h"
#include "PonNodeUnit.h"

static eChildWindow Sheet2010WithoutSignal(const TCNode& node) {
    if (node.mUnsigNodeType == CIRCLE_CONTROLLER_TYPE) return cwHCM2010RoundaboutPropertyForm;
    const bool allWay = AllWaySupport::IsCurrentIntersectionAllWayStop(node);
    return allWay ? cwHCM2010AWSCForm : cwHCM2010TWSCForm;
}

eChildWindow AutoSheetOf(const TCNode& node, bool of6th) {
    if (node.IsSignal()) return of6th ? cwDXHCM6thAuto : cwHCM2010AutoForm;
    if (!node.IsUnsig()) return cwMap;
    const eChildWindow kind = Sheet2010WithoutSignal(node);
    return of6th ? KindIn<Hcm6th>(kind) : kind;
}

Departure::Departure(IMainWindow& main, std::function<eChildWindow()> ownKind) {
    timer.setSingleShot(true);
    QObject::connect(&timer, &QTimer::timeout, [this, &main, ownKind] {
        Guarded([&] {
            if (main.DoGetCurFormType() == ownKind())
                main.DoOpenPropertyForm(successor, -1, 0, false, fvUseCurrent);
            // The successor may refuse the node as well.
            if (main.DoGetCurFormType() == ownKind() && successor != cwMap)
                main.DoOpenPropertyForm(cwMap, -1, 0, false, fvUseCurrent);
        });
    });
}

void Departure::For(eChildWindow kind) {
    successor = kind;
    timer.start(0);
}

std::vector<TColInfo> LegColumns(const TCNode& node) {
    std::vector<TColInfo> columns;
    for (int place = 1; place <= 9; ++place)
        if (const int approach = ApproachIdAtColumn(place); node.GetAdjacentNodeId(approach) > 0)
            columns.push_back({approach, LN_NONE, kApproachNames[approach]});
    return columns;
}
