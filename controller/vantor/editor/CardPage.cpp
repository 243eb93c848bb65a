#include "CardPage.h"
#include "Prompts.h"
#include "SafeFileWriter.h"
#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpressionValidator>

namespace vantor {
namespace {

constexpr int kChannels = 16;

// Column n is channel n's, at the same place in every such grid.
QGridLayout* ChannelGrid(QGroupBox* group, int firstChannel) {
    auto* grid = new QGridLayout(group);
    for (int column = 1; column <= kChannels; ++column) {
        grid->setColumnMinimumWidth(column, group->fontMetrics().horizontalAdvance("000"));
        grid->setColumnStretch(column, 1);
        if (column >= firstChannel)
            grid->addWidget(new QLabel(QString::number(column)), 0, column, Qt::AlignCenter);
    }
    return grid;
}

} // namespace

CardPage::CardPage() : intersection(new QLineEdit("0")), load(new QPushButton("Load...")) {
    intersection->setValidator( // a copied cell brings its line break
        new QRegularExpressionValidator(QRegularExpression("[0-9]{0,9}\\s*"), this));
    intersection->setMaximumWidth(fontMetrics().horizontalAdvance(QString(12, '0')));
    load->setToolTip("Show the card of this intersection");
    connect(load, &QPushButton::clicked, this, &CardPage::Load);

    auto* rows = new QVBoxLayout(this);
    auto* choice = new QHBoxLayout;
    rows->addLayout(choice);
    choice->addWidget(new QLabel("INTERSECTION NUMBER"));
    choice->addWidget(intersection);
    choice->addWidget(load);
    choice->addStretch();

    auto* grid = new QGridLayout;
    rows->addLayout(grid, 1);
    grid->addWidget(Compatibility(), 0, 0);
    grid->addWidget(MinimumYellow(), 1, 0);
    auto* options = new QVBoxLayout;
    grid->addLayout(options, 0, 1, 2, 1);
    options->addWidget(MinimumFlash());
    options->addLayout(Latches());
    options->addStretch();
    grid->setRowStretch(0, 1);
    grid->setColumnStretch(0, 1);
}

QWidget* CardPage::Compatibility() {
    auto* group = new QGroupBox("COMPATIBILITY");
    QGridLayout* grid = ChannelGrid(group, 2);
    for (int row = 1; row < kChannels; ++row) {
        grid->addWidget(new QLabel(QString::number(row)), row, row, Qt::AlignCenter);
        for (int column = row + 1; column <= kChannels; ++column)
            grid->addWidget(
                NextBox("", QString("Channels %1 and %2 may run together").arg(row).arg(column)),
                row, column, Qt::AlignCenter);
    }
    return group;
}

QWidget* CardPage::MinimumYellow() {
    auto* group = new QGroupBox("MINIMUM YELLOW");
    QGridLayout* grid = ChannelGrid(group, 1);
    for (int channel = 1; channel <= kChannels; ++channel)
        grid->addWidget(NextBox("", QString("Minimum yellow for channel %1").arg(channel)), 1,
                        channel, Qt::AlignCenter);
    return group;
}

QWidget* CardPage::MinimumFlash() {
    auto* group = new QGroupBox("MINIMUM FLASH");
    auto* row = new QHBoxLayout(group);
    for (const char* worth : {"1", "2", "4", "8"})
        row->addWidget(NextBox(worth, "The ticked values are added"));
    return group;
}

QLayout* CardPage::Latches() {
    auto* column = new QVBoxLayout;
    column->addWidget(
        NextBox("LATCH 24 VDC", "A fault of the 24 V supply holds until it is reset"));
    column->addWidget(NextBox(
        "LATCH CVM", "A fault of the controller's voltage monitor holds until it is reset"));
    return column;
}

QCheckBox* CardPage::NextBox(const QString& caption, const QString& tip) {
    QCheckBox* box = boxes.emplace_back(new QCheckBox(caption));
    box->setToolTip(tip);
    return box;
}

MmuCard CardPage::Compose() const {
    MmuCard composed{};
    for (int bit = 0; bit < std::ssize(boxes); ++bit)
        if (boxes[bit]->isChecked()) BitPlace::Plain(bit).SetIn(composed);
    return composed;
}

void CardPage::Load() {
    if (IsModified() && Prompts().Message({.text = "Discard MMU card changes?",
                                           .type = mtWarning,
                                           .buttons = mbYes | mbNo,
                                           .caption = "MMU Card Map",
                                           .defaultResult = mrNo}) != mrYes) {
        if (cardNode) intersection->setText(QString::number(*cardNode)); // where "Save" puts them
        return;
    }
    cardNode = intersection->text().toInt();
    stamp = FileStamp(CardFileName(*cardNode));
    card = ReadMmuCard(*cardNode);
    for (int bit = 0; bit < std::ssize(boxes); ++bit)
        boxes[bit]->setChecked(BitPlace::Plain(bit).IsSetIn(card));
}

void CardPage::Save() {
    const int node = intersection->text().toInt();
    const std::filesystem::path file = CardFileName(node);
    std::error_code ignored;
    if (node != cardNode && !IsModified() && exists(file, ignored)) return;
    if (node != cardNode && !MayReplace({file})) return;
    if (stamp.IsReplaced(file) &&
        (!IsModified() ||
         Prompts().Message({FileStamp::Question(file), mtConfirmation, mbYes | mbNo}) != mrYes))
        return;

    const MmuCard composed = Compose();
    if (!ReplaceFile(file, {reinterpret_cast<const char*>(composed.data()), composed.size()})
             .empty()) {
        Prompts().Message({"Unable to save card file.", mtWarning, mbOK, "Warning"});
        return;
    }
    card = composed;
    cardNode = node;
    stamp = FileStamp(file);
}

} // namespace vantor
