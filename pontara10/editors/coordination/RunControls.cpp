#include "RunControls.h"
#include "PhaseOrderTips.h"
#include "PonOptDM.h"
#include "Prompts.h"
#include "StoredText.h"
#include "TypingPlace.h"
#include <QComboBox>
#include <QGridLayout>
#include <QLineEdit>
#include <QRadioButton>

// ---- scope ----

ScopeBox::ScopeBox()
    : QGroupBox("&Scope"), grid(new QGridLayout(this)), ZoneRad(new QRadioButton("&Zone")),
      NetRad(new QRadioButton("Entire &Network")), ZoneList(new QComboBox) {
    LetTypeChoice(*ZoneList);
    ZoneList->setToolTip("A zone, or several separated by commas");
    grid->addWidget(ZoneRad, 1, 0);
    grid->addWidget(ZoneList, 1, 1);
    grid->addWidget(NetRad, 2, 0, 1, 2);
    grid->setColumnStretch(1, 1);
    connect(ZoneList, &QComboBox::activated, this, [this] { ZoneRad->setChecked(true); });
    connect(ZoneList->lineEdit(), &QLineEdit::textEdited, this,
            [this] { ZoneRad->setChecked(true); });
}

void ScopeBox::Fill(const TCNetwork& net) {
    QStringList zones;
    for (const std::string& zone : net.ListZones()) zones << ShownText(zone);
    zones.sort(Qt::CaseInsensitive);
    ZoneList->clear();
    ZoneList->addItems(zones);
    ZoneList->setEditText(ShownText(net.mNetworkCurZone.str()));
    (net.mNetworkCurZone.empty() ? NetRad : ZoneRad)->setChecked(true);
}

std::string ScopeBox::Zone() const {
    return ZoneRad->isChecked() ? StoredText(ZoneList->currentText()) : "%any%";
}

std::string ScopeBox::Store(TCNetwork& net) const {
    net.RememberZones(ZoneRad->isChecked() ? Zone() : "");
    return Zone();
}

bool ScopeBox::Stands(const TCNetwork& net) {
    const auto missing = net.MissingZone(Zone());
    if (!missing) return true;
    Prompts().Message({"There is no zone \"" + *missing + "\"."});
    ZoneList->setFocus();
    ZoneList->lineEdit()->selectAll();
    return false;
}

// ---- while it runs ----

RunProgress::RunProgress(QWidget* owner) : TProgressWindow(owner) {
    constexpr int kLongestTitle = 380;
    Labels[0]->setMinimumWidth(kLongestTitle);
    setWindowModality(Qt::ApplicationModal);
    show();
}

void TipsWindow::AddFinding(const std::string& type, int id, int node, const std::string& text) {
    if (!window) window.emplace(kPhaseOrderTipsTitle, false, "");
    window->AddLogI(type, id, node, text);
}

void TipsWindow::SetFocus() {
    if (window) window->SetFocus();
}

// ---- files ----

std::filesystem::path FileIn(const QLineEdit& edit) {
    return edit.text().trimmed().toStdString();
}

void ShowFile(QLineEdit& edit, const std::filesystem::path& file) {
    edit.setText(QString::fromStdString(file.string()));
}

bool ConfirmOutputFile(QLineEdit& edit, const std::string& kind) {
    if (AskDeleteExisting(FileIn(edit), kind)) return true;
    edit.selectAll();
    edit.setFocus();
    return false;
}

QComboBox* SummaryKindList(TdmOpt& dmOpt, QLineEdit& file) {
    auto* list = new QComboBox;
    list->addItems({"Detail", "Sum By Cycle", "Sum By Cycle / Node"});
    list->setToolTip("What a row of the file stands for");
    const auto choose = [&dmOpt, &file](int index) {
        dmOpt.FilePrefixID = static_cast<SummaryKind>(index);
        ShowFile(file, dmOpt.WithFilePrefix(FileIn(file)));
    };
    QObject::connect(list, &QComboBox::currentIndexChanged, list, choose);
    choose(0);
    return list;
}
