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
constexpr std::pair<const char*, const char*> kEntries[] = {{"Summary Matrix", "Matrix"},
                                                            {"Summary", "Summary"},
                                                            {"Raw Volumes", "RawVolumes4"},
                                                            {"Weekend Volumes", "WeekendVolumes4"},
                                                            {"Ped Volumes", "PedVolumes"},
                                                            {"Gaps", "Gaps"},
                                                            {"Delays", "Delays"},
                                                            {"Site Information", "SiteInfo"},
                                                            {"Warrant 1", "Warrant1"},
                                                            {"Warrant 2", "Warrant2"},
                                                            {"Warrant 3", "Warrant3"},
                                                            {"Warrant 4", "Warrant4"},
                                                            {"Warrant 5", "Warrant5"},
                                                            {"Warrant 6", "Warrant6"},
                                                            {"Warrant 7", "Warrant7"},
                                                            {"Warrant 8", "Warrant8"},
                                                            {"Warrant 9", "Warrant9"},
                                                            {"Bicycle Volumes", "BicycleVolumes"},
                                                            {"Bicycle Warrant", "BicycleWarrant"},
                                                            {"AWSC Warrant", "AWSCWarrant"}};

bool IsOffered(std::string_view stem) {
    return MakeReport(stem == "BicycleVolumes" ? "BicycleWarrant" : stem)->IsOffered();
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
    for (const auto& [text, stem] : kEntries)
        if (IsOffered(stem)) reportList->addItem(text, stem);
    reportList->setMaxVisibleItems(std::size(kEntries));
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
    const BatchEdit edit(document);
    Study& study = *document.GetStudy();
    study.reportHeader.Set(StoredText(header->text()));
    study.reportFooter.Set(StoredText(footer->text()));
    study.printPageNumber.Set(pageNumber->isChecked());
}

void MultipleReportDlg::accept() {
    if (!TextsFit()) return;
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
