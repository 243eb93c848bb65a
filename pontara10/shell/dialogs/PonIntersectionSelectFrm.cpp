#include "PonIntersectionSelectFrm.h"
#include "Folders.h"
#include "NodeList.h"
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

// the kind of list after those of nodes
constexpr int kArterials = static_cast<int>(kNodeListKinds.size());
constexpr const char* kAnyZone = "%any%";

} // namespace

TIntSel::TIntSel(QWidget* owner, const TCNetwork& net)
    : SuiteDialog(owner), kindBox(new QComboBox), zoneButton(new QRadioButton("&Zone(s)")),
      entireNetwork(new QRadioButton("Entire &Network")), zoneBox(new QComboBox),
      search(new QLineEdit), list(new QListWidget), network(net),
      searchLabel(new QLabel("Search")) {
    setWindowTitle("Select Intersection");
    resize(430, 480);
    for (const NodeListKind& kind : kNodeListKinds) kindBox->addItem(kind.caption);
    kindBox->addItem("Arterials");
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
    connect(search, &QLineEdit::textEdited, this, [this](const QString& text) {
        if (!text.isEmpty()) SelectBeginning(*list, text);
    });
    connect(list, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
}

void TIntSel::Show(IMainWindow& main, int currentNode, const std::string& currentZone,
                   const std::string& currentArterial) {
    Prepare(currentNode, currentZone, currentArterial);
    if (exec() == QDialog::Accepted) Apply(main);
}

void TIntSel::Prepare(int currentNode, const std::string& currentZone,
                      const std::string& currentArterial) {
    bSetup = true;
    iCur = currentNode;
    nmeCUr = currentArterial;
    zneCur = currentZone.empty() ? kAnyZone : currentZone;
    const int remembered = Settings().ReadInteger("ListInt60", "select", 0);
    kindBox->setCurrentIndex(!nmeCUr.empty() ? kArterials : std::clamp(remembered, 0, kArterials));
    zoneBox->clear();
    for (const std::string& zone : network.ListZones()) zoneBox->addItem(ShownText(zone));
    const bool limited = zneCur != kAnyZone;
    zoneBox->setCurrentIndex(limited ? zoneBox->findText(ShownText(zneCur), Qt::MatchFixedString)
                                     : -1);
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
        iCur = ChosenNode(*list);
    else
        nmeCUr = item ? StoredText(item->text()) : std::string();
}

void TIntSel::FillList() {
    const auto kind = static_cast<std::size_t>(kindBox->currentIndex());
    intlistCur = kind != kArterials;
    const bool byNumber = intlistCur && kNodeListKinds[kind].byNumber;
    search->setVisible(byNumber);
    searchLabel->setVisible(byNumber);
    if (intlistCur) return FillNodeList(*list, network, kNodeListKinds[kind], zneCur, iCur);

    list->clear();
    std::vector<std::string> arterials = network.ListArterials();
    std::sort(arterials.begin(), arterials.end());
    for (const std::string& arterial : arterials) {
        list->addItem(ShownText(arterial));
        if (SameText(arterial, nmeCUr)) list->setCurrentRow(list->count() - 1);
    }
}

void TIntSel::Apply(IMainWindow& main) {
    Settings().WriteInteger("ListInt60", "select", kindBox->currentIndex());
    ReadSelection();
    if (!intlistCur) {
        if (!nmeCUr.empty()) main.DoGotoArt(nmeCUr, zneCur);
        return;
    }
    main.DoOpenPropertyForm(main.DoGetCurFormType(), iCur, 0, true, fvUseCurrent);
    if (auto* map = dynamic_cast<IMapWindow*>(main.ChildForm(cwMap)); map && iCur > 0)
        map->ZoomToInt(iCur);
}
