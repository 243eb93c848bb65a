#include "PonIntersectionSelectFrm.h"
#include "Folders.h"
#include "PonMainWindow.h"
#include "StoredText.h"
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>

namespace {

struct ListKind {
    const char* caption;
    SIM_StatTypeEnumSet nodes; // empty for the arterials
    bool byNumber;
};
const ListKind kKinds[] = {
    {"Intersections, by name", {UNSIG_STAT_TYPE, SIG_STAT_TYPE, MULTI_STAT_TYPE}, false},
    {"Intersections, by number", {UNSIG_STAT_TYPE, SIG_STAT_TYPE, NODE_NUM_STAT_TYPE}, true},
    {"All Nodes, by number", {EXT_STAT_TYPE, BEND_STAT_TYPE, UNSIG_STAT_TYPE, SIG_STAT_TYPE, NODE_NUM_STAT_TYPE}, true},
    {"Arterials", {}, false},
};
constexpr int kArterials = 3;
constexpr const char* kAnyZone = "%any%";

} // namespace

TIntSel::TIntSel(QWidget* owner, const TCNetwork& net)
    : SuiteDialog(owner), kindBox(new QComboBox), zoneButton(new QRadioButton("&Zone(s)")),
      entireNetwork(new QRadioButton("Entire &Network")), zoneBox(new QComboBox), search(new QLineEdit), list(new QListWidget),
      network(net), searchLabel(new QLabel("Search")) {
    setWindowTitle("Select Intersection");
    resize(430, 480);
    for (const ListKind& kind : kKinds) kindBox->addItem(kind.caption);
    searchLabel->setBuddy(search);

    auto* scope = new QGroupBox("Scope");
    auto* scopeRows = new QGridLayout(scope);
    scopeRows->addWidget(zoneButton, 0, 0);
    scopeRows->addWidget(zoneBox, 0, 1);
    scopeRows->addWidget(entireNetwork, 1, 0, 1, 2);
    scopeRows->setColumnStretch(1, 1);

    auto* buttons = OkCancelButtons("OK", "Cancel");
    auto* rows = new QGridLayout(this);
    rows->setVerticalSpacing(8);
    rows->addWidget(kindBox, 0, 0, 1, 2);
    rows->addWidget(searchLabel, 1, 0);
    rows->addWidget(search, 1, 1);
    rows->addWidget(list, 2, 0, 1, 2);
    rows->addWidget(scope, 3, 0, 1, 2);
    rows->addWidget(buttons, 4, 0, 1, 2);

    const auto changed = [this] {
        if (bSetup) return;
        ReadSelection();
        FillList();
    };
    connect(kindBox, &QComboBox::currentIndexChanged, this, changed);
    connect(zoneButton, &QRadioButton::toggled, this, changed);
    connect(zoneBox, &QComboBox::currentIndexChanged, this, [this, changed] {
        if (!bSetup) zoneButton->setChecked(true);
        changed();
    });
    connect(search, &QLineEdit::textEdited, this, &TIntSel::SelectBeginning);
    connect(list, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
}

void TIntSel::Show(IMainWindow& main, int currentNode, const std::string& currentZone, const std::string& currentArterial) {
    Prepare(currentNode, currentZone, currentArterial);
    if (exec() == QDialog::Accepted) Apply(main);
}

void TIntSel::Prepare(int currentNode, const std::string& currentZone, const std::string& currentArterial) {
    bSetup = true;
    iCur = currentNode;
    nmeCUr = currentArterial;
    zneCur = currentZone.empty() ? kAnyZone : currentZone;
    const int remembered = Settings().ReadInteger("ListInt60", "select", 0);
    kindBox->setCurrentIndex(!nmeCUr.empty() ? kArterials : std::clamp(remembered, 0, kArterials));
    zoneBox->clear();
    for (const std::string& zone : network.ListZones()) zoneBox->addItem(ShownText(zone));
    const bool limited = zneCur != kAnyZone;
    zoneBox->setCurrentIndex(limited ? zoneBox->findText(ShownText(zneCur), Qt::MatchFixedString) : -1);
    (limited ? zoneButton : entireNetwork)->setChecked(true);
    bSetup = false;
    FillList();
    search->clear();
    search->isHidden() ? list->setFocus() : search->setFocus();
}

void TIntSel::ReadSelection() {
    zneCur = zoneButton->isChecked() ? StoredText(zoneBox->currentText()) : kAnyZone;
    const QListWidgetItem* item = list->currentItem();
    if (intlistCur)
        iCur = item ? item->data(Qt::UserRole).toInt() : 0;
    else
        nmeCUr = item ? StoredText(item->text()) : std::string();
}

void TIntSel::FillList() {
    const ListKind& kind = kKinds[kindBox->currentIndex()];
    intlistCur = !kind.nodes.Empty();
    search->setVisible(kind.byNumber);
    searchLabel->setVisible(kind.byNumber);
    list->clear();

    if (!intlistCur) {
        std::vector<std::string> arterials = network.ListArterials();
        std::sort(arterials.begin(), arterials.end());
        for (const std::string& arterial : arterials) {
            list->addItem(ShownText(arterial));
            if (SameText(arterial, nmeCUr)) list->setCurrentRow(list->count() - 1);
        }
        return;
    }
    std::vector<NodeNameItem> items = network.NodeNamesList(false, kind.nodes, zneCur);
    if (!kind.byNumber)
        std::stable_sort(items.begin(), items.end(),
                         [](const NodeNameItem& a, const NodeNameItem& b) { return LowerCase(a.text) < LowerCase(b.text); });
    list->addItem("(none)");
    list->item(0)->setData(Qt::UserRole, 0);
    list->setCurrentRow(0);
    for (const NodeNameItem& node : items) {
        auto* item = new QListWidgetItem(ShownText(node.text), list);
        item->setData(Qt::UserRole, node.nodeId);
        if (node.nodeId == iCur) list->setCurrentItem(item);
    }
}

void TIntSel::SelectBeginning(const QString& text) {
    const auto found = list->findItems(text, Qt::MatchStartsWith | Qt::MatchCaseSensitive);
    if (!text.isEmpty() && !found.isEmpty()) list->setCurrentItem(found.front());
}

void TIntSel::Apply(IMainWindow& main) {
    Settings().WriteInteger("ListInt60", "select", kindBox->currentIndex());
    ReadSelection();
    if (!intlistCur) {
        if (!nmeCUr.empty()) main.DoGotoArt(nmeCUr, zneCur);
        return;
    }
    main.DoOpenPropertyForm(main.DoGetCurFormType(), iCur, 0, true, fvUseCurrent);
    if (auto* map = dynamic_cast<IMapWindow*>(main.ChildForm(cwMap)); map && iCur > 0) map->ZoomToInt(iCur);
}
