#include "FutureScenariosPanel.h"
#include "GeneralNumber.h"
#include "PonNetworkSUnit.h"
#include "Prompts.h"
#include <QGridLayout>
#include <QTimer>

namespace {

constexpr int kMostYears = 1000; // so a calendar year is none of them

bool ConfirmExistingScenario() {
    return Prompts().Message({"This year and growth rate have already been entered. Press OK to "
                              "use previously entered rate, or "
                              "press Cancel to enter a different value.",
                              mtConfirmation, mbOK | mbCancel}) == mrOk;
}

// Once the focus has arrived where it is going.
void FocusLater(QWidget& edit) {
    QTimer::singleShot(0, &edit, [&edit] {
        if (edit.isVisible()) edit.setFocus();
    });
}

} // namespace

FutureScenariosPanel::FutureScenariosPanel(TIAWorkspace& workspace)
    : chkInclude(new QCheckBox("Use future scenarios")), lblCurSel(new QLabel), work(workspace),
      pnlScenarioBase(new QWidget) {
    auto* table = new QGridLayout(pnlScenarioBase);
    table->setContentsMargins(0, 0, 0, 0);
    table->setVerticalSpacing(3);
    auto* selection = new QHBoxLayout;
    selection->setSpacing(8);
    selection->addWidget(new QLabel("Current Selection"));
    selection->addWidget(lblCurSel, 1);
    lblCurSel->setStyleSheet("font-weight:bold");
    table->addLayout(selection, 0, 0, 1, 3);
    table->addWidget(new QLabel("Year(s) ahead"), 1, 1, Qt::AlignHCenter);
    table->addWidget(new QLabel("Growth Rate %"), 1, 2, Qt::AlignHCenter);
    for (int line = 2; Row & row : rows) {
        row = {new QRadioButton, new TFloatEdit(0, 0, 9999), new TFloatEdit(2, 0, 100), {}};
        row.rdoScen->setAutoExclusive(false); // they show what is stored
        row.rdoScen->setToolTip("Use this scenario for the future volumes");
        connect(row.rdoScen, &QRadioButton::clicked, this, [this, &row] {
            work.Command([&] {
                // the rows may have been sorted since it was pressed
                const auto focused = std::ranges::find_if(
                    rows, [](const Row& other) { return other.rdoScen->hasFocus(); });
                const FutureScenario& chosen = (focused == rows.end() ? row : *focused).stored;
                work.dmTIA.SelectFutureScenario(chosen.Year, chosen.GrowthRate);
                DoLoadScenarios();
            });
        });
        table->addWidget(row.rdoScen, line, 0);
        for (int column = 1; const auto& [edit, other] :
                             {std::pair(row.edtY, row.edtG), std::pair(row.edtG, row.edtY)}) {
            edit->setAlignment(Qt::AlignCenter);
            table->addWidget(edit, line, column++);
            subscriptions.push_back(edit->OnExit.Subscribe(
                [this, &row, edit, other] { EditLeft(row, *edit, *other); }));
            connect(edit, &QLineEdit::returnPressed, this, [this] { focusNextChild(); });
        }
        ++line;
    }
    connect(chkInclude, &QCheckBox::clicked, this, [this](bool checked) {
        work.FNet.bScenarioInclude = checked;
        work.Command([=, this] {
            if (!checked) work.dmTIA.SelectNoFutureScenario();
            DoShowScenarios();
        });
    });

    QSizePolicy keepsRoom = pnlScenarioBase->sizePolicy();
    keepsRoom.setRetainSizeWhenHidden(true);
    pnlScenarioBase->setSizePolicy(keepsRoom);
    auto* stack = new QVBoxLayout(this);
    stack->setContentsMargins(0, 0, 0, 0);
    stack->addWidget(chkInclude);
    stack->addWidget(pnlScenarioBase);
}

void FutureScenariosPanel::DoShowScenarios() {
    // one that is in use can be seen, and ended
    const bool used = work.FNet.bScenarioInclude || work.dmTIA.GetFutureScenario().Selected;
    chkInclude->setChecked(used);
    pnlScenarioBase->setVisible(used);
    DoLoadScenarios();
}

void FutureScenariosPanel::DoLoadScenarios() {
    const std::array<Row, 4> former = rows;
    std::vector<FutureScenario> scenarios = work.dmTIA.FutureScenarios();
    scenarios.resize(rows.size());
    for (std::size_t i = 0; Row & row : rows) {
        row.stored = scenarios[i++];
        const bool usable = row.stored.Year > 0 && row.stored.GrowthRate > 0;
        row.edtY->SetValue(row.stored.Year);
        row.edtG->SetValue(row.stored.GrowthRate);
        row.rdoScen->setEnabled(usable);
        row.rdoScen->setChecked(usable && row.stored.Selected);
    }
    DoShowCurrentScenario();

    // They are sorted; who types or clicks stays with his scenario.
    const auto rowOf = [this](int recId) {
        return std::ranges::find(rows, recId, [](const Row& row) { return row.stored.RecID; });
    };
    for (const Row& row : former) {
        const auto controls = row.Controls();
        const auto focused = std::ranges::find(controls, window()->focusWidget());
        if (focused == controls.end()) continue;
        auto now = rowOf(row.stored.RecID);
        if (now == rows.end()) now = rowOf(0); // it was deleted
        if (now == rows.end()) return;
        QWidget* control = now->Controls()[focused - controls.begin()];
        control->setFocus();
        if (auto* box = qobject_cast<QLineEdit*>(control)) // a question ends its selection
            QTimer::singleShot(0, box, [box] {
                if (!box->isModified()) box->selectAll();
            });
        return;
    }
}

void FutureScenariosPanel::DoShowCurrentScenario() {
    const FutureScenario selected = work.dmTIA.GetFutureScenario();
    const std::string text = std::to_string(selected.Year) +
                             (selected.Year < 2 ? " year at " : " years at ") +
                             General(selected.GrowthRate) + "%";
    lblCurSel->setText(selected.Selected ? QString::fromStdString(text) : "None");
}

void FutureScenariosPanel::EditLeft(Row& row, TFloatEdit& left, TFloatEdit& other) {
    if (row.edtY->GetValue() > kMostYears) {
        Tell("The years are counted from today: 10 stands for ten years ahead.");
        row.edtY->SetValue(row.stored.Year);
        return FocusLater(*row.edtY);
    }
    FutureScenario typed = row.stored;
    typed.Year = static_cast<int>(row.edtY->GetValue());
    typed.GrowthRate = row.edtG->GetValue();
    if (typed.Year == row.stored.Year && typed.GrowthRate == row.stored.GrowthRate) return;
    if (other.GetValue() <= 0 && left.GetValue() > 0) return FocusLater(other);
    if (left.GetValue() > 0)
        StoreScenario(row.stored = typed, left); // with the id that it gets
    else
        work.dmTIA.DelFutureScenarioByRecID(typed.RecID);
    DoLoadScenarios();
}

void FutureScenariosPanel::StoreScenario(FutureScenario& scenario, TFloatEdit& edit) {
    if (scenario.RecID > 0)
        work.dmTIA.UpdFutureScenario(scenario);
    else
        scenario.RecID = work.dmTIA.InsFutureScenario(scenario.GrowthRate, scenario.Year, false);
    if (work.dmTIA.GetNumberOfFutureScenarios(scenario.GrowthRate, scenario.Year) < 2) return;
    if (!ConfirmExistingScenario()) return edit.setFocus();
    work.dmTIA.DelFutureScenarioByRecID(scenario.RecID);
    if (scenario.Selected) work.dmTIA.SelectFutureScenario(scenario.Year, scenario.GrowthRate);
}
