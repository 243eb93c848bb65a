#include "SimRecordMultiFrm.h"
#include "Folders.h"
#include "Prompts.h"
#include "RangeEdit.h"
#include "SimUnits.h"
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

namespace quillon {

TRecordMult::TRecordMult(QWidget* owner)
    : SuiteDialog(owner, "Record Multiple Runs"), numRUns(new TRangeEdit),
      FirstRun(new TRangeEdit) {
    for (TRangeEdit* edit : {numRUns, FirstRun}) edit->SetRange(1, kMaxRuns);
    FirstRun->setToolTip("A run's number is added to the random number seed");
    auto* rows = new QFormLayout(this);
    rows->addRow("Number of Runs", numRUns);
    rows->addRow("Starting Number", FirstRun);
    rows->addRow(OkCancelButtons());
    rows->setSizeConstraint(QLayout::SetFixedSize);
}

std::optional<TRecordMult::Runs> TRecordMult::Show() {
    constexpr const char* kSection = "Runs60";
    numRUns->SetValue(Settings().ReadInteger(kSection, "number", 5));
    FirstRun->SetValue(Settings().ReadInteger(kSection, "first", 1));
    if (exec() != Accepted) return {};
    const Runs runs{numRUns->OutputValue(), FirstRun->OutputValue()};
    Settings().WriteInteger(kSection, "number", runs.number);
    Settings().WriteInteger(kSection, "first", runs.first);
    return runs;
}

TMultiRunFileList::TMultiRunFileList(QWidget* owner,
                                     const std::vector<std::filesystem::path>& names)
    : SuiteDialog(owner, "Existing Multiple Runs Files") {
    auto* MultiRunsFileListBox = new QListWidget;
    MultiRunsFileListBox->setSelectionMode(QAbstractItemView::NoSelection);
    for (const std::filesystem::path& name : names)
        MultiRunsFileListBox->addItem(QString::fromStdString(name.string()));
    QDialogButtonBox* buttons = OkCancelButtons("", "Cancel");
    QPushButton* keep = buttons->addButton("Keep Files", QDialogButtonBox::NoRole);
    keep->setDefault(true);
    connect(keep, &QPushButton::clicked, this, [this] { done(mrNo); });
    connect(buttons->addButton("Delete Files", QDialogButtonBox::DestructiveRole),
            &QPushButton::clicked, this, [this] { done(mrYes); });
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(new QLabel("These runs of the network were recorded earlier:"));
    rows->addWidget(MultiRunsFileListBox);
    rows->addWidget(new QLabel("A new run replaces the file that has its number."));
    rows->addWidget(
        new QLabel("Delete the others too, so that no report mixes old runs with new ones?"));
    rows->addWidget(buttons);
}

} // namespace quillon
