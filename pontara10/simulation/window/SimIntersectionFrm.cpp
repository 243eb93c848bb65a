#include "SimIntersectionFrm.h"
#include "Folders.h"
#include "NodeList.h"
#include <QButtonGroup>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QListWidget>
#include <QRadioButton>

namespace quillon {

TfrmSimIntSel::TfrmSimIntSel(QWidget* owner, const TCNetwork& network)
    : SuiteDialog(owner, "Zoom to Intersection"), RadioGroup1(new QButtonGroup(this)),
      edtSearch(new QLineEdit), List1(new QListWidget), net(network), searchRow(new QWidget) {
    auto* select = new QGroupBox("Select");
    auto* kinds = new QVBoxLayout(select);
    for (const NodeListKind& kind : kNodeListKinds) {
        auto* choice = new QRadioButton(kind.caption);
        RadioGroup1->addButton(choice, kinds->count());
        kinds->addWidget(choice);
    }
    auto* search = new QFormLayout(searchRow);
    search->setContentsMargins({});
    search->addRow("Search", edtSearch);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(select);
    rows->addWidget(searchRow);
    rows->addWidget(List1, 1);
    rows->addWidget(OkCancelButtons());
    resize(430, 480);

    connect(RadioGroup1, &QButtonGroup::idClicked, this, &TfrmSimIntSel::FillList);
    connect(edtSearch, &QLineEdit::textEdited, this,
            [this](const QString& text) { SelectBeginning(*List1, text); });
    connect(List1, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
}

int TfrmSimIntSel::Show() {
    constexpr const char *kSection = "ListInt60", *kKey = "bynum2";
    RadioGroup1
        ->button(
            std::clamp<int>(Settings().ReadInteger(kSection, kKey), 0, kNodeListKinds.size() - 1))
        ->setChecked(true);
    FillList();
    if (exec() != Accepted) return 0;
    Settings().WriteInteger(kSection, kKey, RadioGroup1->checkedId());
    return ChosenNode(*List1);
}

void TfrmSimIntSel::FillList() {
    const NodeListKind& kind =
        kNodeListKinds.at(static_cast<std::size_t>(RadioGroup1->checkedId()));
    edtSearch->clear();
    searchRow->setVisible(kind.byNumber);
    FillNodeList(*List1, net, kind, "%any%", ChosenNode(*List1));
    kind.byNumber ? edtSearch->setFocus() : List1->setFocus();
}

} // namespace quillon
