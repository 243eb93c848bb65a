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
        refusals = 0;
        {
            const BatchEdit edit(document);
            changes();
        }
        const std::string more =
            refusals > 1 ? "\n(and " + std::to_string(refusals - 1) + " more)" : "";
        if (refusals > 0) Prompts().Message({refusal + more, mtWarning});
    };
    grid.OnEndEdit = [this](int row, int col) {
        return SetValue(*document.GetCurrentIntersection(), row, col);
    };
}

int SIM_Grid::Refuse(const std::string& why) {
    if (refusals++ == 0) refusal = why;
    return -1;
}

void SIM_Grid::ClearCells() {
    for (int row = grid.FixedRows(); row < grid.RowCount(); ++row)
        for (int col = grid.FixedCols(); col < grid.ColCount(); ++col)
            if (!grid.GetCells(col, row).empty()) grid.SetCells(col, row, "");
}

} // namespace ostrel
