#include "SheetRow.h"
#include "PonNodeUnit.h"
#include "PonPhasesUnit.h"

bool AtApproach(Cell c) {
    return c.approach != nullptr;
}

bool AtMainMovement(Cell c) {
    return c.approach &&
           (!c.node->IsIntersection() || c.movement == c.approach->FindPrimeDirection());
}

bool AtMovement(Cell c) {
    return c.group != nullptr;
}

bool AtLanes(Cell c) {
    return c.group && c.group->mLaneGroupLanesNumber > 0;
}

bool AtRightmostMovement(Cell c) {
    return c.group && c.movement == c.approach->FindRightestDirection();
}

bool AtPhase(Cell c) {
    return c.phase != nullptr;
}

CellValue Blank() {
    return {0, csDisabled};
}

CellValue ReadOnly(CellValue value) {
    value.state = csOutput;
    return value;
}

CellValue RedIf(bool condition, CellValue value) {
    if (condition) value.state = csOverride;
    return value;
}

RowStore RowStore::TakingReverts(Function store) {
    RowStore made;
    made.write = std::move(store);
    made.takesReverts = true;
    return made;
}

RowStore::RowStore(eAprItem item)
    : RowStore(TakingReverts([item](Cell c, const Entry& entry) {
          if (c.approach) c.approach->SetData(entry.value, item);
      })) {}

RowStore::RowStore(eLGItem item)
    : RowStore(TakingReverts([item](Cell c, const Entry& entry) {
          if (c.group) c.group->SetData(entry.value, item);
      })) {}

RowStore::RowStore(SIM_DataTypeEnum item)
    : write([item](Cell c, const Entry& entry) {
          if (c.node) c.node->SetNodeData(entry.value, item);
      }) {}

RowStore::RowStore(ePhItem item)
    : write([item](Cell c, const Entry& entry) {
          if (c.phase) c.phase->SetPhaseData(entry.value, item);
      }) {}

void RowStore::operator()(Cell c, const Entry& entry) const {
    if (write) write(c, entry);
}

TRowInfo SheetRow::Info(bool metricNetwork) const {
    TRowInfo info{.RowType = type,
                  .lMin = limits.min,
                  .lMax = limits.max,
                  .nDecimals = decimals,
                  .ComboValues = choices,
                  .RowTip = tip,
                  .RowLabel = label,
                  .bMinMaxRed = floor != nullptr,
                  .picNumb = picture,
                  .isCommand = isCommand};
    if (metricNetwork) {
        if (!metric.label.empty()) info.RowLabel = metric.label;
        if (!metric.tip.empty()) info.RowTip = metric.tip;
        if (metric.decimals >= 0) info.nDecimals = metric.decimals;
        if (metric.limits.min != metric.limits.max) {
            info.lMin = metric.limits.min;
            info.lMax = metric.limits.max;
        }
    }
    if (type == riNumber && info.nDecimals > 0) info.RowType = riDecimal;
    if (type == riCombo) info.lMax = static_cast<int>(choices.size());
    return info;
}

SheetRows Joined(std::initializer_list<SheetRows> parts) {
    SheetRows all;
    for (const SheetRows& part : parts) all.insert(all.end(), part.begin(), part.end());
    return all;
}
