#include "IoMapPage.h"
#include "Prompts.h"
#include "SafeFileWriter.h"
#include "StoredText.h"
#include <QComboBox>
#include <QFontDatabase>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QScrollBar>

namespace vantor {
namespace {

constexpr int kNameWidth = 11; // characters

QString Padded(const std::string& name) {
    return QString::fromStdString(name).leftJustified(kNameWidth);
}

QListWidget* FixedPitchList(int characters) {
    auto* list = new QListWidget;
    QFont font = QFontDatabase::systemFont(QFontDatabase::FixedFont);
    font.setPointSizeF(list->font().pointSizeF());
    list->setFont(font);
    list->setUniformItemSizes(true);
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list->setMinimumWidth(list->fontMetrics().horizontalAdvance(QString(characters + 2, '0')) +
                          list->verticalScrollBar()->sizeHint().width());
    list->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Expanding);
    return list;
}

IoMapPage::Lists MakeLists(Side side) {
    const IoMapPage::Lists lists{side, FixedPitchList(2 * kNameWidth + 3),
                                 FixedPitchList(kNameWidth), new QPushButton("<-- Assign"),
                                 new QPushButton("Remove -->")};
    for (int function = 1; function <= FunctionCount(side); ++function)
        lists.functions->addItem(Padded(FunctionName(side, function)));
    lists.assign->setToolTip(
        "Give the selected pin the selected function, and go on to the next of both");
    lists.remove->setToolTip("Leave the selected pin without a function");
    return lists;
}

int SelectedRow(const QListWidget& list) {
    return list.selectedItems().isEmpty() ? -1 : list.row(list.selectedItems().front());
}

} // namespace

IoMapPage::IoMapPage()
    : mapType(new QComboBox), mapNumber(new QComboBox), note(new QLabel),
      description(new QLineEdit), inputs(MakeLists(Side::Inputs)),
      outputs(MakeLists(Side::Outputs)) {
    auto* sides = new QHBoxLayout;
    sides->addLayout(ListColumns(inputs, "Input Pins", "Input Functions"));
    sides->addSpacing(fontMetrics().height());
    sides->addLayout(ListColumns(outputs, "Output Pins", "Output Functions"));
    auto* rows = new QVBoxLayout(this);
    rows->addLayout(ChoiceRows());
    rows->addLayout(sides, 1);

    QWidget* former = description;
    for (const Lists& lists : {inputs, outputs})
        for (QWidget* next : std::initializer_list<QWidget*>{lists.pins, lists.functions,
                                                             lists.assign, lists.remove})
            setTabOrder(std::exchange(former, next), next);
}

QLayout* IoMapPage::ChoiceRows() {
    for (const char* name : kTypeNames) mapType->addItem(name);
    for (int number = 0; number < kMapsOfAType; ++number)
        mapNumber->addItem(number ? QString::number(number) : "Default");
    description->setMaxLength(IoMap::kLongestDescription);
    for (QComboBox* choice : {mapType, mapNumber})
        connect(choice, &QComboBox::currentIndexChanged, this, &IoMapPage::ShowMap);
    connect(description, &QLineEdit::textEdited, this, [this](const QString& text) {
        SetDescription(CurrentMap(), StoredText(text));
        modified = true;
    });

    auto* grid = new QGridLayout;
    for (int row = 0; const char* caption : {"Map Type", "Map Number", "Description"})
        grid->addWidget(new QLabel(caption), row++, 0);
    grid->addWidget(mapType, 0, 1);
    grid->addWidget(mapNumber, 1, 1);
    grid->addWidget(note, 1, 2);
    grid->addWidget(description, 2, 1, 1, 2);
    grid->setColumnMinimumWidth(2, fontMetrics().averageCharWidth() * IoMap::kLongestDescription);
    grid->setColumnStretch(3, 1);
    return grid;
}

QLayout* IoMapPage::ListColumns(const Lists& lists, const QString& pinsCaption,
                                const QString& functionsCaption) {
    connect(lists.assign, &QPushButton::clicked, this, [this, &lists] { Assign(lists); });
    connect(lists.remove, &QPushButton::clicked, this, [this, &lists] { Remove(lists); });
    auto* buttons = new QVBoxLayout;
    buttons->addStretch();
    buttons->addWidget(lists.assign);
    buttons->addWidget(lists.remove);
    buttons->addStretch();

    auto* grid = new QGridLayout;
    grid->addWidget(new QLabel(pinsCaption), 0, 0);
    grid->addWidget(new QLabel(functionsCaption), 0, 2);
    grid->addWidget(lists.pins, 1, 0);
    grid->addLayout(buttons, 1, 1);
    grid->addWidget(lists.functions, 1, 2);
    grid->setColumnStretch(0, 2);
    grid->setColumnStretch(2, 1);
    return grid;
}

void IoMapPage::Load() {
    stamp = FileStamp(kIoMapFileName);
    if (!ReadIoMapFile(maps))
        Prompts().Message({"Unable to open map file.", mtWarning, mbOK, "Warning"});
    WriteDefaultMaps(maps);
    modified = false;
    ShowMap();
}

void IoMapPage::Save() {
    if (stamp.IsReplaced(kIoMapFileName) &&
        (!modified || Prompts().Message({FileStamp::Question(kIoMapFileName), mtConfirmation,
                                         mbYes | mbNo}) != mrYes))
        return;
    FillDerivedBits(maps);
    if (!ReplaceFile(kIoMapFileName, {reinterpret_cast<const char*>(&maps), sizeof maps}).empty()) {
        Prompts().Message({"Unable to save map file.", mtWarning, mbOK, "Warning"});
        return;
    }
    stamp = FileStamp(kIoMapFileName);
    modified = false;
}

IoMap& IoMapPage::CurrentMap() {
    return maps[mapType->currentIndex()][mapNumber->currentIndex()];
}

void IoMapPage::ShowMap() {
    const bool editable = mapNumber->currentIndex() > 0;
    note->setText(editable ? " " : "default map can not be edited");
    description->setEnabled(editable);
    description->setText(ShownText(Description(CurrentMap())));
    for (const Lists& lists : {inputs, outputs}) {
        lists.assign->setEnabled(editable);
        lists.remove->setEnabled(editable);
        lists.functions->setCurrentRow(-1);
        lists.pins->clear();
        FillPins(lists);
    }
}

// Lines that are there stay, and with them the selection and the place that the list is scrolled
// to.
void IoMapPage::FillPins(const Lists& lists) {
    const MapEntries& entries = Entries(CurrentMap(), lists.side);
    for (int row = 0; const Pin& pin : Pins(mapType->currentIndex(), lists.side)) {
        if (row == lists.pins->count()) lists.pins->addItem(QString());
        lists.pins->item(row)->setText(Padded(pin.name) + " = " +
                                       Padded(FunctionName(lists.side, entries[row].function)));
        ++row;
    }
}

void IoMapPage::Assign(const Lists& lists) {
    const int function = SelectedRow(*lists.functions) + 1;
    if (function == 0 || !SetFunction(lists, function)) return;
    lists.pins->setCurrentRow(SelectedRow(*lists.pins) + 1); // none after the last
    lists.functions->setCurrentRow(function % lists.functions->count());
}

void IoMapPage::Remove(const Lists& lists) {
    SetFunction(lists, 0);
}

bool IoMapPage::SetFunction(const Lists& lists, int function) {
    const int pin = SelectedRow(*lists.pins);
    if (pin < 0) return false;
    Entries(CurrentMap(), lists.side)[pin].function = uint16_t(function);
    modified = true;
    FillPins(lists);
    return true;
}

} // namespace vantor
