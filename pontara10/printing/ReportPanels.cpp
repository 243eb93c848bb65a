#include "ReportPanels.h"
#include "CommonExceptionsUnit.h"
#include "NumberInput.h"
#include "PonColorSelFrm.h"
#include "PonGrapHelpUnit.h"
#include "PrintFonts.h"
#include "QPainterDevice.h"
#include "StoredText.h"
#include "TypingPlace.h"
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

namespace {

bool IsChecked(const QTreeWidgetItem& item) {
    return item.checkState(0) == Qt::Checked;
}

int NumberOf(const QTreeWidgetItem& item) {
    return item.data(0, Qt::UserRole).toInt();
}

QTreeWidgetItem* CheckItem(const QString& caption) {
    auto* item = new QTreeWidgetItem({caption});
    item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable); // the tree sets the marks itself
    item->setCheckState(0, Qt::Unchecked);
    return item;
}

QLabel* SamplePanel() {
    auto* panel = new QLabel;
    panel->setFrameShape(QFrame::StyledPanel);
    panel->setAutoFillBackground(true);
    panel->setIndent(6);
    return panel;
}

} // namespace

// ---- the tree ----

CheckTree::CheckTree(QWidget* parent) : QTreeWidget(parent) {
    setHeaderHidden(true);
    setUniformRowHeights(true);
}

void CheckTree::AddChoice(const QString& group, const QString& caption, int number) {
    if (choices.empty() || choices.back()->parent()->text(0) != group)
        addTopLevelItem(CheckItem(group));
    choices.push_back(CheckItem(caption));
    choices.back()->setData(0, Qt::UserRole, number);
    topLevelItem(topLevelItemCount() - 1)->addChild(choices.back());
}

void CheckTree::Offer(int number, bool offered) {
    for (QTreeWidgetItem* choice : choices)
        if (NumberOf(*choice) == number) choice->setHidden(!offered);
    Check(IsChecked);
}

std::vector<int> CheckTree::Chosen() const {
    std::vector<int> numbers;
    for (const QTreeWidgetItem* choice : choices)
        if (IsChecked(*choice)) numbers.push_back(NumberOf(*choice));
    return numbers;
}

void CheckTree::Check(const std::function<bool(const QTreeWidgetItem&)>& checked) {
    for (QTreeWidgetItem* choice : choices) choice->parent()->setCheckState(0, Qt::Unchecked);
    for (QTreeWidgetItem* choice : choices) {
        choice->setCheckState(0, checked(*choice) ? Qt::Checked : Qt::Unchecked);
        if (!IsChecked(*choice) || choice->isHidden()) continue;
        choice->parent()->setCheckState(0, Qt::Checked);
        choice->parent()->setExpanded(true);
    }
    onChange();
}

void CheckTree::SetChosen(const std::function<bool(int)>& chosen) {
    Check([&](const QTreeWidgetItem& choice) { return chosen(NumberOf(choice)); });
    const auto first = std::ranges::find_if(
        choices, [](const QTreeWidgetItem* choice) { return IsChecked(*choice); });
    if (first != choices.end()) setCurrentItem(*first);
}

void CheckTree::ChooseCaption(const QString& caption) {
    for (QTreeWidgetItem* choice : choices)
        for (const QTreeWidgetItem* named : {choice->parent(), choice})
            if (named->text(0).compare(caption, Qt::CaseInsensitive) == 0) {
                Pick(choice, Qt::NoModifier);
                setCurrentItem(choice);
                return;
            }
}

void CheckTree::Pick(QTreeWidgetItem* item, Qt::KeyboardModifiers keys) {
    if (!item) return;
    if (!item->parent()) { // a group of which nothing is chosen yet stands for its first choice
        const auto first = std::ranges::find_if(choices, [item](const QTreeWidgetItem* choice) {
            return choice->parent() == item && !choice->isHidden();
        });
        if (IsChecked(*item) || first == choices.end()) return;
        item = *first;
    }
    if (!keys.testFlag(Qt::ControlModifier))
        Check([item](const QTreeWidgetItem& choice) { return &choice == item; });
    else
        Check([item](const QTreeWidgetItem& choice) {
            return IsChecked(choice) != (&choice == item);
        });
}

void CheckTree::mousePressEvent(QMouseEvent* event) {
    // before a group opens and moves the rows; the arrow beside it only opens it
    const QPoint at = event->position().toPoint();
    QTreeWidgetItem* clicked = itemAt(at);
    if (clicked && !visualItemRect(clicked).contains(at)) clicked = nullptr;
    QTreeWidget::mousePressEvent(event);
    if (event->button() == Qt::LeftButton) Guarded([&] { Pick(clicked, event->modifiers()); });
}

void CheckTree::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Space)
        Guarded([&] { Pick(currentItem(), event->modifiers()); });
    else
        QTreeWidget::keyPressEvent(event);
}

// ---- header and footer ----

PageTextsBox::PageTextsBox(const QString& caption, const QStringList& offered)
    : QGroupBox(caption) {
    auto* places = new QGridLayout(this);
    for (int i = 0; i < 4; ++i) {
        auto* text = boxes[i] = new QComboBox;
        text->setEditable(true);
        text->setCompleter(nullptr); // a typed text stays as it is typed
        text->setInsertPolicy(QComboBox::NoInsert);
        text->addItems(offered);
        text->setMinimumWidth(210);
        text->setToolTip(QString(i < 2 ? "First" : "Second") + " line, " +
                         (i % 2 ? "right" : "left") +
                         ". A name between % signs is replaced by its value.");
        places->addWidget(text, i / 2, i % 2);
    }
}

void PageTextsBox::Show(std::span<const std::string> texts) {
    for (std::size_t i = 0; i < boxes.size(); ++i) {
        boxes[i]->setEditText(ShownText(texts[i]));
        boxes[i]->lineEdit()->setCursorPosition(0);
    }
}

void PageTextsBox::Take(std::span<std::string> texts) const {
    for (std::size_t i = 0; i < boxes.size(); ++i) texts[i] = StoredText(boxes[i]->currentText());
}

ReportHeaderPanel::ReportHeaderPanel(const QStringList& offered)
    : above(new PageTextsBox("Header", offered)), below(new PageTextsBox("Footer", offered)),
      firstPage(new QLineEdit) {
    KeepNumberIn(*firstPage, 0);
    firstPage->setMaxLength(6);
    firstPage->setFixedWidth(70);
    firstPage->setToolTip("The number that the first page carries");
    auto* number = new QHBoxLayout;
    number->addWidget(new QLabel("First Page #:"));
    number->addWidget(firstPage);
    number->addStretch();

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addWidget(above);
    rows->addWidget(below);
    rows->addLayout(number);
    rows->addStretch();
}

void ReportHeaderPanel::Show(const ReportLook& look) {
    above->Show(std::span(look.header).first(4));
    below->Show(std::span(look.header).last(4));
    firstPage->setText(QString::number(look.page1));
}

void ReportHeaderPanel::Take(ReportLook& look) const {
    above->Take(std::span(look.header).first(4));
    below->Take(std::span(look.header).last(4));
    look.page1 = StrToIntLoose(StoredText(firstPage->text()));
}

// ---- graphics ----

ReportGraphicsPanel::ReportGraphicsPanel(Pictures inReports)
    : shadeRows(new QCheckBox("Shade Rows")), horizontalLines(new QCheckBox("Horizontal Lines")),
      pictures(new QComboBox) {
    pictures->addItems({"Color ", "B/W ", "None"}); // as eReportDisplay
    pictures->setToolTip("Lane arrows and split diagrams");
    auto* places = new QGridLayout(this);
    places->setContentsMargins({});
    places->addWidget(shadeRows, 0, 0, 1, 2);
    places->addWidget(horizontalLines, 1, 0, 1, 2);
    const auto addRow = [&](const char* caption, const char* tip, std::function<void()> command) {
        auto* button = new QPushButton(caption);
        button->setToolTip(tip);
        connect(button, &QPushButton::clicked, this, [command] { Guarded(command); });
        QLabel* sample = SamplePanel();
        const int row = places->rowCount();
        places->addWidget(button, row, 0);
        places->addWidget(sample, row, 1);
        return sample;
    };
    swatches[0] =
        addRow("Section Color", "The colour behind headings", [this] { ColourButton(0); });
    swatches[1] =
        addRow("Back Color", "The colour behind every second row", [this] { ColourButton(1); });
    fontPanels[kBodyFont] =
        addRow("Font", "The font of the rows", [this] { FontButton(kBodyFont); });
    fontPanels[kTitleFont] =
        addRow("Title", "The font of the titles", [this] { FontButton(kTitleFont); });
    const int last = places->rowCount();
    if (inReports == Pictures::Offered) places->addWidget(new QLabel("Pictures:"), last, 0);
    places->addWidget(pictures, last, 1);
    pictures->setVisible(inReports == Pictures::Offered);
    places->setColumnMinimumWidth(1, 200);
    places->setColumnStretch(2, 1);
    places->setRowStretch(last + 1, 1);
}

void ReportGraphicsPanel::Show(const ReportLook& look) {
    edited = look;
    shadeRows->setChecked(look.graphOptions.Has(goShading));
    horizontalLines->setChecked(look.graphOptions.Has(goHLines));
    pictures->setCurrentIndex(look.Display);
    ShowSamples();
}

void ReportGraphicsPanel::Take(ReportLook& look) const {
    look.graphOptions = {};
    if (shadeRows->isChecked()) look.graphOptions += goShading;
    if (horizontalLines->isChecked()) look.graphOptions += goHLines;
    look.Display = static_cast<eReportDisplay>(pictures->currentIndex());
    look.shadeColors = edited.shadeColors;
    look.FontNames = edited.FontNames;
    look.FontSizes = edited.FontSizes;
    look.FontStyle = edited.FontStyle;
}

void ReportGraphicsPanel::ShowSamples() {
    for (std::size_t i = 0; i < swatches.size(); ++i) {
        QPalette colours = swatches[i]->palette();
        colours.setColor(QPalette::Window, QPainterDevice::ToColor(edited.shadeColors[i]));
        swatches[i]->setPalette(colours);
        fontPanels[i]->setText(
            FontCaption(StoredFont(edited.FontNames[i], edited.FontSizes[i], edited.FontStyle[i])));
    }
}

void ReportGraphicsPanel::FontButton(ReportFont which) {
    QFont font =
        StoredFont(edited.FontNames[which], edited.FontSizes[which], edited.FontStyle[which]);
    if (!ChooseFont(this, font)) return;
    edited.FontNames[which] = StoredText(font.family());
    edited.FontSizes[which] = font.pointSize();
    edited.FontStyle[which] = StyleBitsOf(font);
    ShowSamples();
}

void ReportGraphicsPanel::ColourButton(std::size_t shade) {
    TColorSel FColorSelect(this);
    const QLabel& swatch = *swatches[shade];
    if (FColorSelect.Show2(edited.shadeColors[shade], go13x24,
                           swatch.mapToGlobal(swatch.rect().topRight())))
        ShowSamples();
}

// ---- scope ----

ReportScopeBox::ReportScopeBox()
    : QGroupBox("&Scope"), IntRad(new QRadioButton("Single &Intersection")),
      ZoneRad(new QRadioButton("&Zone")), NetRad(new QRadioButton("Entire &Network")),
      IntList(new QComboBox), ZoneList(new QComboBox) {
    LetTypeChoice(*ZoneList);
    IntList->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    IntList->setMinimumContentsLength(24);
    ZoneList->setToolTip("A zone, or several with commas between them");
    auto* places = new QGridLayout(this);
    places->addWidget(IntRad, 0, 0);
    places->addWidget(IntList, 0, 1);
    places->addWidget(ZoneRad, 1, 0);
    places->addWidget(ZoneList, 1, 1);
    places->addWidget(NetRad, 2, 0);
    places->setColumnStretch(1, 1);
    connect(IntList, &QComboBox::activated, this, [this] { IntRad->setChecked(true); });
    connect(ZoneList, &QComboBox::activated, this, [this] { ZoneRad->setChecked(true); });
    connect(ZoneList->lineEdit(), &QLineEdit::textEdited, this,
            [this] { ZoneRad->setChecked(true); });
}

void ReportScopeBox::Show(const std::vector<Intersection>& intersections,
                          const std::vector<std::string>& zones, int node,
                          const std::string& zone) {
    IntList->clear();
    for (const auto& [name, number] : intersections) IntList->addItem(ShownText(name), number);
    const int listed = IntList->findData(node);
    IntList->setCurrentIndex(std::max(listed, 0));
    ZoneList->clear();
    for (const std::string& name : zones) ZoneList->addItem(ShownText(name));
    ZoneList->model()->sort(0);
    ZoneList->setEditText(ShownText(zone));
    QRadioButton* wider = zone.empty() ? NetRad : ZoneRad;
    (listed >= 0 ? IntRad : wider)->setChecked(true);
}

int ReportScopeBox::Node() const {
    return IntRad->isChecked() ? IntList->currentData().toInt() : 0;
}

std::string ReportScopeBox::Zone() const {
    return ZoneRad->isChecked() ? ZoneText() : "%any%";
}

std::string ReportScopeBox::ZoneText() const {
    return NetRad->isChecked() ? "" : StoredText(ZoneList->currentText());
}
