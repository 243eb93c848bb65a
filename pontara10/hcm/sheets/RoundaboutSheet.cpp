#include "RoundaboutSheet.h"
#include "DrawnNetwork.h"
#include "HcmNodeRows.h"
#include "PonCircleUnit.h"
#include "PonNodeSUnit.h"
#include "RoundaboutTable.h"
#include "TableRows.h"

template <class E> SheetRows RoundaboutNodeSheet<E>::Rows() const {
    SheetRows ofNode = Joined({rows::CapacityUtilization(), rows::Circle()});
    for (SheetRow& row : ofNode) row = rows::OfLastNode(*this, row);
    const SheetRows results = {{.label = "Max v/c Ratio:",
                                .tip = "Maximum volume to capacity ratio",
                                .decimals = 2,
                                .show = [this](Cell) { return Scaled(totals.ratio, 2); }},
                               {.label = "Intersection Delay (s):",
                                .tip = "Average delay per vehicle for intersection (s)",
                                .decimals = 1,
                                .show = [this](Cell) { return Scaled(totals.delay, 1); }},
                               {.label = "Intersection LOS:",
                                .tip = "Level of service for intersection",
                                .show = [this](Cell) { return totals.level; }}};
    return Joined({{rows::NodeNumber(*this), rows::Zone(*this)},
                   rows::Coordinates(),
                   {rows::Description()},
                   results,
                   ofNode});
}

template <class E>
RoundaboutSheet<E>::RoundaboutSheet(IMainWindow& main)
    : HcmSheet<E>(main, ClassIn<E>("RoundaboutForm"), TitleIn<E>("ROUNDABOUT")),
      nodeSheet(new RoundaboutNodeSheet<E>(main)) {
    this->mPropSheet->OnCopyPic = nullptr;
    this->Embed(nodeSheet, TPropForm::Place::Left);
}

template <class E> std::string RoundaboutSheet<E>::Analyse(TCNode& node) {
    calculator.emplace(this->mPropFormNetwork->Drawn().Terrain());
    const std::string refusal = calculator->Analyse(node.mNodeId);
    nodeSheet->totals = {calculator->mMaxVolumeToCapacityRatio, calculator->mRoundaboutDelay,
                         calculator->mRoundaboutLOS};
    return refusal;
}

template <class E> void RoundaboutSheet<E>::SetupColumns(eChildWindow) {
    std::vector<TColInfo> columns;
    for (const TColInfo& leg : LegColumns(*this->Node()))
        for (const int lane : {RB_LEFT_LANE, RB_RIGHT_LANE, RB_BYPASS_LANE})
            columns.push_back({.mColApproachId = leg.mColApproachId,
                               .mColLabel = lane == RB_RIGHT_LANE ? leg.mColLabel : "",
                               .mColParameter = lane});
    this->SetColumns(columns);
}

template <class E> SheetRows RoundaboutSheet<E>::Rows() const {
    const auto columnOf = [this](Cell c) -> std::optional<RoundaboutColumn<E>> {
        if (!calculator->mRoundaboutCircle || !c.approach) return std::nullopt;
        return RoundaboutColumn<E>{*calculator, *c.approach,
                                   static_cast<HCM2010_SIM_RoundaboutLaneType>(c.parameter)};
    };
    return Joined({SheetRowsOf(RoundaboutLegRows<E>(), columnOf),
                   SheetRowsOf(RoundaboutLaneRows<E>(Medium::Sheet), columnOf)});
}

template class RoundaboutNodeSheet<Hcm2010>;
template class RoundaboutNodeSheet<Hcm6th>;
template class RoundaboutSheet<Hcm2010>;
template class RoundaboutSheet<Hcm6th>;
