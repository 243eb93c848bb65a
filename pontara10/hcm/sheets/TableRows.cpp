#include "TableRows.h"

SheetRow SheetRowOf(const RowFormat& format) {
    constexpr eRowType kTypes[] = {riOutput, riNumber, riOverDec, riCheck, riCombo}; // by Input
    return {.label = format.label,
            .tip = format.tip.empty() ? format.label : format.tip,
            .type = kTypes[static_cast<int>(format.input)],
            .decimals = format.decimals,
            .limits = {format.lowest, format.highest},
            .choices = format.choices};
}

CellValue CellValueOf(const RowFormat& format, const Figure& figure) {
    if (figure.kind == Figure::Kind::None) return Blank();
    if (figure.kind == Figure::Kind::Text) return ReadOnly(figure.text);
    return RedIf(figure.entered && format.input == Input::Overridable, figure.number);
}

SheetRow EmptyRow(const char* tip) {
    return {.tip = tip, .show = [](Cell) { return ""; }};
}

SheetRow Labelled(const char* label, SheetRow row) {
    row.label = label;
    return row;
}

SheetRow Tipped(const char* tip, SheetRow row) {
    row.tip = tip;
    return row;
}
