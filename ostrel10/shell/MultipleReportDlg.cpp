#include "MultipleReportDlg.h"
#include "Prompts.h"
#include "StoredText.h"
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

namespace ostrel {
namespace {

constexpr int kLongestText = 150;
using Entry = std::pair<const char*, const char*>; // its text, and the report's stem
constexpr Entry kOverviews[] = {
    {"Summary Matrix", "Matrix"},   {"Summary", "Summary"},
    {"Raw Volumes", "RawVolumes4"}, {"Weekend Volumes", "WeekendVolumes4"},
    {"Ped Volumes", "PedVolumes"},  {"Gaps", "Gaps"},
    {"Delays", "Delays"},           {"Site Information", "SiteInfo"}};

std::vector<Entry> Entries() {
    std::vector<Entry> entries(std::begin(kOverviews), std::end(kOverviews));
    for (const WarrantRow& row : WarrantRows()) {
        const std::unique_ptr<Report> report = MakeReport(row.stem);
        if (!report || !report->IsOffered()) continue;
        if (row.warrant == Warrant::Bicycle)
            entries.emplace_back("Bicycle Volumes", "BicycleVolumes");
        entries.emplace_back(row.label, row.stem);
    }
    return entries;
}

} // namespace

MultipleReportDlg::MultipleReportDlg(COstrelDoc& document, QWidget* owner)
    : SuiteDialog(owner, "Multiple Intersection Report"), document(document),
      intersectionList(new QListWidget), reportList(new QComboBox),
      header(new QLineEdit(ShownText(document.GetStudy()->reportHeader.value))),
      footer(new QLineEdit(ShownText(document.GetStudy()->reportFooter.value))),
      pageNumber(new QCheckBox("Print page number")) {
    intersectionList->setSelectionMode(QAbstractItemView::ExtendedSelection);
    pageNumber->setChecked(document.GetStudy()->printPageNumber.IsSet());
    FillLists();

    auto* options = new QGroupBox(" Report options");
    auto* form = new QFormLayout(options);
    form->addRow("Header", header);
    form->addRow("Footer", footer);
    auto* last = new QHBoxLayout;
    last->addWidget(pageNumber, 1);
    last->addWidget(CommandButton("Save", "Keep these options in the study, for all reports",
                                  [this] { OnSave(); }));
    form->addRow("", last);

    auto* rows = new QVBoxLayout(this);
    rows->addWidget(new QLabel("Select Intersections"));
    rows->addWidget(intersectionList, 1);
    rows->addWidget(new QLabel("Select Report"));
    rows->addWidget(reportList);
    rows->addWidget(options);
    rows->addWidget(OkCancelButtons("Run Report", "Cancel"));
    resize(440, 480);
}

void MultipleReportDlg::FillLists() {
    for (const Intersection& intersection : document.GetStudy()->intersections)
        intersectionList->addItem(
            ShownText(intersection.id.ToString() + ": " + intersection.GetName()));
    for (const auto& [text, stem] : Entries()) reportList->addItem(text, stem);
    reportList->setMaxVisibleItems(reportList->count());
}

bool MultipleReportDlg::TextsFit() {
    for (QLineEdit* box : {header, footer})
        if (box->text().size() > kLongestText) {
            Prompts().Message(
                {.text = StoredText(
                     QString("Please enter no more than %1 characters.").arg(kLongestText)),
                 .type = mtWarning});
            box->setFocus();
            return false;
        }
    return true;
}

void MultipleReportDlg::OnSave() {
    if (!TextsFit()) return;
    Study& study = *document.GetStudy();
    if (study.reportHeader.value == StoredText(header->text()) &&
        study.reportFooter.value == StoredText(footer->text()) &&
        study.printPageNumber.IsSet() == pageNumber->isChecked())
        return;
    const BatchEdit edit(document);
    study.reportHeader.Set(StoredText(header->text()));
    study.reportFooter.Set(StoredText(footer->text()));
    study.printPageNumber.Set(pageNumber->isChecked());
}

void MultipleReportDlg::accept() {
    if (!TextsFit()) return;
    OnSave(); // what stands in the boxes is what gets printed
    const auto& intersections = document.GetStudy()->intersections;
    for (int row = 0; row < intersectionList->count(); ++row)
        if (intersectionList->item(row)->isSelected())
            selectedIntersections.push_back(intersections.GetAt(row));
    if (selectedIntersections.empty() && intersections.GetCount() > 0)
        selectedIntersections.push_back(intersections.GetAt(0));
    selectedReport = MakeReport(reportList->currentData().toString().toStdString());
    SuiteDialog::accept();
}

} // namespace ostrel
