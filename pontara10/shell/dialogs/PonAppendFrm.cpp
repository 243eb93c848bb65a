#include "PonAppendFrm.h"
#include "PonOptDM.h"
#include "Prompts.h"
#include "RunControls.h"
#include "StoredText.h"
#include "WaitCursor.h"
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLineEdit>
#include <QRadioButton>

namespace {

void WriteAndTell(const std::function<bool()>& write) {
    bool written = false;
    {
        const WaitCursor wait;
        written = write();
    }
    if (written) Prompts().Message({"Write complete."});
}

} // namespace

TfrmAppend::TfrmAppend(QWidget* owner, TCalcNetwork& network, TdmOpt& results, int node,
                       const std::string& zone)
    : SuiteDialog(owner, "Append To Files"), scope(new ScopeBox),
      oneIntersection(new QRadioButton("Intersection")), intersections(new QComboBox),
      moeFile(new QLineEdit), timingFile(new QLineEdit), plan(new QLineEdit("Timing")),
      mNet(network), dmOpt(results) {
    FillScope(node, zone);
    plan->setMaxLength(16); // as where it is read
    summaryKind = SummaryKindList(dmOpt, *moeFile);
    ShowFile(*timingFile, dmOpt.GetFilename({}, "Timing"));
    auto* page = new QVBoxLayout(this);
    page->addWidget(scope);
    page->addWidget(FileGroup(
        "MOE File", moeFile, "", summaryKind,
        [this] { ShowFile(*moeFile, dmOpt.GetMOEFile(FileIn(*moeFile))); },
        [this] { WriteMeasures(); }));
    page->addWidget(FileGroup(
        "Timing File", timingFile, "Timing Plan", plan,
        [this] { ShowFile(*timingFile, dmOpt.GetTimingFile(FileIn(*timingFile))); },
        [this] { WriteTimings(); }));
    page->addStretch();
    page->addWidget(OkCancelButtons("", "&Close"));
}

void TfrmAppend::FillScope(int node, const std::string& zone) {
    scope->grid->addWidget(oneIntersection, 0, 0);
    scope->grid->addWidget(intersections, 0, 1);
    scope->Fill(mNet);
    for (const NodeNameItem& item :
         mNet.NodeNamesList(false, {SIG_STAT_TYPE, UNSIG_STAT_TYPE}, "%any%"))
        intersections->addItem(ShownText(item.text), item.nodeId);
    const int current = intersections->findData(node);
    const bool hasZone = !zone.empty() && zone != "%any%";
    intersections->setCurrentIndex(std::max(current, 0));
    if (hasZone) scope->ZoneList->setEditText(ShownText(zone));
    oneIntersection->setEnabled(intersections->count() > 0);
    QRadioButton* wider = hasZone ? scope->ZoneRad : scope->NetRad;
    (current >= 0 ? oneIntersection : wider)->setChecked(true);
    connect(intersections, &QComboBox::activated, this,
            [this] { oneIntersection->setChecked(true); });
    connect(scope->ZoneList, &QComboBox::activated, this, [this] { scope->Store(mNet); });
}

QWidget* TfrmAppend::FileGroup(const char* title, QLineEdit* file, const char* label,
                               QWidget* choice, std::function<void()> browse,
                               std::function<void()> write) {
    auto* group = new QGroupBox(title);
    auto* grid = new QGridLayout(group);
    file->setMinimumWidth(340);
    grid->setColumnMinimumWidth(0, fontMetrics().horizontalAdvance("Timing Plan") + 2);
    grid->addWidget(new QLabel("File Name"), 0, 0);
    grid->addWidget(file, 0, 1);
    grid->addWidget(CommandButton("&Browse", "Choose the file", std::move(browse)), 0, 2);
    grid->addWidget(new QLabel(label), 1, 0);
    grid->addWidget(choice, 1, 1);
    grid->addWidget(CommandButton("&Write", "Add to the file", std::move(write)), 1, 2);
    return group;
}

RunScope TfrmAppend::Scope() {
    return {oneIntersection->isChecked() ? intersections->currentData().toInt() : 0, scope->Zone()};
}

void TfrmAppend::WriteMeasures() {
    if (scope->Stands(mNet) && ConfirmOutputFile(*moeFile, dmOpt.GetFilePrefix()))
        WriteAndTell([this] { return AppendMeasures(mNet, dmOpt, Scope(), FileIn(*moeFile)); });
}

void TfrmAppend::WriteTimings() {
    const std::string name = StoredText(plan->text().trimmed());
    if (name.empty()) { // it would stand for every plan of the file, and replace them all
        Prompts().Message({"Timing plan name required."});
        return plan->setFocus();
    }
    if (!scope->Stands(mNet)) return;
    WriteAndTell([&] { return AppendTimings(mNet, dmOpt, Scope(), name, FileIn(*timingFile)); });
}
