#include "SIM_Grid.h"
#include "NumberInput.h"
#include "Prompts.h"
#include "StoredText.h"

namespace ostrel {

QString ShownValue(const PropertyBase& property, int decimals) {
    const auto* real = dynamic_cast<const DoubleProperty*>(&property);
    return real ? ShownNumber(real->value, decimals) : ShownText(property.ToString());
}

SIM_Grid::SIM_Grid(CGridCtrl& control, COstrelDoc& doc) : grid(control), document(doc) {
    grid.InOneStep = [this](const std::function<void()>& changes) {
        if (!document.GetCurrentIntersection())
            return void(Prompts().Message({"No intersection selected!", mtWarning}));
        const BatchEdit edit(document);
        changes();
    };
    grid.OnEndEdit = [this](int row, int col) {
        return SetValue(*document.GetCurrentIntersection(), row, col);
    };
}

void SIM_Grid::ClearCells() {
    for (int row = grid.FixedRows(); row < grid.RowCount(); ++row)
        for (int col = grid.FixedCols(); col < grid.ColCount(); ++col)
            if (!grid.GetCells(col, row).empty()) grid.SetCells(col, row, "");
}

} // namespace ostrel
