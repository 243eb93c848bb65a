#include "PonDetectTempFrm.h"
#include "DetectorRows.h"
#include "DetectorTemplates.h"
#include "PonDetectTemplUnit.h"
#include "PonLoadDefaultsFrm.h"
#include "PonNetworkSUnit.h"
#include "SignalRows.h"
#include <cstring>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

TCDetectTemplate& TemplateOf(Cell c) {
    return *c.net.detectTemplates.at(static_cast<std::size_t>(c.col - 1));
}

const DetectorRecord* DetectorOf(Cell c, int detector) {
    return detector <= TemplateOf(c).mDetectsNumber ? &TemplateOf(c).Detects[detector] : nullptr;
}

void StoreDetector(Cell c, int detector, int16_t DetectorRecord::*field, eLGItem, int value) {
    TemplateOf(c).Detects[detector].*field = static_cast<int16_t>(value);
}

// To tell whether the user changed anything.
std::string Fingerprint(const TCNetwork& net) {
    std::string bytes;
    for (const auto& layout : net.detectTemplates)
        bytes.append(reinterpret_cast<const char*>(layout->Block().data()), layout->Block().size());
    return bytes;
}

} // namespace

TDetectTempWnd::TDetectTempWnd(QWidget* owner, TSNetwork& network)
    : SheetDialog(owner, "Detector Template Editor", network) {
    prop->SetPicHeight(0);
    auto* buttons = new QVBoxLayout;
    buttons->addWidget(
        SheetButton("New", "Insert an empty template before this one", [this] { NewClick(); }));
    buttons->addWidget(
        SheetButton("Copy", "Insert a copy of this template behind it", [this] { CopyClick(); }));
    buttons->addWidget(SheetButton("Delete", "Delete this template", [this] { DeleteClick(); }));
    buttons->addWidget(SheetButton("Defaults", "Load the templates from a file",
                                   [this] { TLoadDefaultsDlg(this).Show(net); }));
    buttons->addSpacing(16);
    auto* Label1 = new QLabel("Update Lane Detectors to Template");
    Label1->setWordWrap(true);
    buttons->addWidget(Label1);
    buttons->addWidget(SheetButton("This Template",
                                   "Lanes that use this template take its detectors",
                                   [this] { UpdateOneClick(); }));
    buttons->addWidget(SheetButton("All Templates",
                                   "All lanes that use a template take its detectors",
                                   [this] { UpdateDetectorsFromTemplate(net, ""); }));
    buttons->addStretch();
    buttons->addWidget(OkCancelButtons("&Close", ""));
    auto* page = new QHBoxLayout(this);
    page->addWidget(prop, 1);
    page->addLayout(buttons);
    FillSheet();
}

void TDetectTempWnd::Show() {
    const std::string before = Fingerprint(net);
    net.Autosave();
    NetTrans trans(net);
    prop->setFocus();
    exec();
    if (Fingerprint(net) != before) net.AddToNetworkCurChanges(NET_CHANGED_DET_TEMP);
    trans.end();
}

std::vector<TColInfo> TDetectTempWnd::Columns() const {
    std::vector<TColInfo> columns;
    for (int col = 1; col <= std::ssize(net.detectTemplates); ++col)
        columns.push_back({col, 0, std::to_string(col)});
    return columns;
}

SheetRows TDetectTempWnd::Rows() const {
    SheetRow number = rows::NumberOfDetectors(), leading = rows::LeadingDetector();
    number.show = [](Cell c) { return TemplateOf(c).mDetectsNumber; };
    number.store = [](Cell c, const Entry& entry) { TemplateOf(c).SetnumDetects(entry.value); };
    leading.type = riOutput;
    leading.where = nullptr;
    leading.show = [](Cell c) { return TemplateOf(c).GetDetectMax(); };
    SheetRows all = {
        {.label = "Detector Template Name",
         .tip = "Detector Template Name, up to 15 characters.",
         .type = riString,
         .limits = {0, kTemplateNameLength},
         .show = [](Cell c) { return TemplateOf(c).GetName(); },
         .store = [](Cell c,
                     const Entry& entry) { RenameDetectorTemplate(c.net, c.col - 1, entry.text); }},
        number,
        leading,
        {.label = "Trailing Detector (ft)",
         .tip = "Distance of final detector to stop bar (ft)",
         .metric = {.label = "Trailing Detector (m)",
                    .tip = "Trailing of final detector to stop bar (m)",
                    .decimals = 1},
         .show = [](Cell c) { return TemplateOf(c).GetDetectLast(); }},
        rows::AddUpdateTemplate()};
    for (int detector = 1; detector <= kMostDetectors; ++detector) {
        SheetRows fields = DetectorRows(detector, {DetectorOf, StoreDetector});
        fields[kDetectorExtendRow].tip =
            "Detector " + std::to_string(detector) +
            " Extend Time, call for this detector extended by this time.";
        all = Joined({all, fields});
    }
    return all;
}

int TDetectTempWnd::Current() const {
    return net.detectTemplates.empty() ? -1 : std::max(prop->Col(), 1) - 1;
}

void TDetectTempWnd::NewClick() {
    InsertDetectorTemplate(net, std::max(Current(), 0));
    prop->SetRow(1); // it wants a name
}

void TDetectTempWnd::CopyClick() {
    const int original = Current();
    if (original < 0 || !CopyDetectorTemplate(net, original)) return;
    FillSheet();
    prop->SetCol(original + 2);
}

void TDetectTempWnd::DeleteClick() {
    if (Current() >= 0) DeleteDetectorTemplate(net, Current());
}

void TDetectTempWnd::UpdateOneClick() {
    if (Current() >= 0)
        UpdateDetectorsFromTemplate(net, TemplateOf(CellOf(Current() + 1)).GetName());
}
