#include "MapItemRows.h"
#include "ColourSwatch.h"
#include "RangeEdit.h"
#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>

namespace {

struct Item {
    const char* label;
    int largestSize = 0; // in tenths of a foot; 0: it has no size
};
constexpr Item kItems[miCount] = {
    {"Background"},           {"Traveled Way"},         {"Lane Dividers"},
    {"Curb Line", 60},        {"Center Line", 60},      {"Stop &Bars", 60},
    {"&Street Names", 10000}, {"Node &Numbers", 10000}, {"Lane &Markings"},
    {"Intersection &Paths"},  {"&Detectors"},           {"Right Tn Islands"},
    {"Signal Poles", 10000},  {"Signal Heads", 10000},  {"Arrow Diagrams", 10000}};

int LargestSize(const Item& item, bool metric) {
    constexpr double kCentimetresPerTenthOfAFoot = 3.048;
    return metric ? Round(item.largestSize * kCentimetresPerTenthOfAFoot) : item.largestSize;
}

} // namespace

QLabel* MapItemRows::Heading(const char* text) {
    auto* label = new QLabel(text);
    QFont font = label->font();
    font.setBold(true);
    label->setFont(font);
    return label;
}

MapItemRows::MapItemRows(int items)
    : ShowBitmapCheckBox(new QCheckBox("Background Bitmap")), SizeLbl(Heading("Size (ft)")) {
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    grid->setHorizontalSpacing(16);
    grid->setVerticalSpacing(5);
    grid->setColumnStretch(0, 1);
    grid->addWidget(ShowBitmapCheckBox, 0, 0, 1, 4);
    grid->addWidget(Heading("Visible"), 1, 0);
    grid->addWidget(Heading("Screen"), 1, 1);
    grid->addWidget(Heading("Printer"), 1, 2);
    grid->addWidget(SizeLbl, 1, 3);
    for (int i = 0; i < items; ++i) {
        Row& row = rows.emplace_back();
        const int line = i + 2;
        if (i == miArrowDiagrams)
            grid->addWidget(new QLabel(kItems[i].label), line, 0);
        else
            grid->addWidget(row.visible = new QCheckBox(kItems[i].label), line, 0);
        grid->addWidget(row.swatches[0] = new ColourSwatch, line, 1);
        grid->addWidget(row.swatches[1] = new ColourSwatch, line, 2);
        if (kItems[i].largestSize == 0) continue;
        row.size = new TRangeEdit;
        row.size->setFixedWidth(72);
        grid->addWidget(row.size, line, 3);
    }
}

void MapItemRows::Show(const MapSettings& settings, bool metric) {
    for (int i = 0; i < std::ssize(rows); ++i) {
        const Row& row = rows[static_cast<std::size_t>(i)];
        if (row.visible) row.visible->setChecked(settings.visible[i]);
        row.swatches[0]->SetValue(settings.colours[0][i]);
        row.swatches[1]->SetValue(settings.colours[1][i]);
        if (!row.size) continue;
        row.size->SetDecimal(metric ? 2 : 1);
        row.size->SetRange(0, LargestSize(kItems[i], metric));
        row.size->SetValue(settings.sizes[i]);
    }
    ShowBitmapCheckBox->setChecked(settings.bitmapVisible);
    SizeLbl->setText(metric ? "Size (m)" : "Size (ft)");
}

void MapItemRows::Take(MapSettings& settings) const {
    for (int i = 0; i < std::ssize(rows); ++i) {
        const Row& row = rows[static_cast<std::size_t>(i)];
        if (row.visible) settings.visible[i] = row.visible->isChecked();
        settings.colours[0][i] = row.swatches[0]->Value();
        settings.colours[1][i] = row.swatches[1]->Value();
        if (row.size) settings.sizes[i] = row.size->OutputValue();
    }
    settings.bitmapVisible = ShowBitmapCheckBox->isChecked();
}
