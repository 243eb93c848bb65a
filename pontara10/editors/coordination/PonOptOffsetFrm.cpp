#include "PonOptOffsetFrm.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "PonNetworkSUnit.h"
#include "RunControls.h"
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QRadioButton>
#include <QSlider>

namespace {

constexpr const char* kSection = "Optimize50";
constexpr int kOptimiseSplits = 1, kLeadLag = 4; // bits of "OPTIONS"

QGroupBox* EitherOr(const char* title, QRadioButton* first, QRadioButton* second,
                    bool secondChosen) {
    auto* group = new QGroupBox(title);
    auto* rows = new QVBoxLayout(group);
    rows->addWidget(first);
    rows->addWidget(second);
    (secondChosen ? second : first)->setChecked(true);
    return group;
}

} // namespace

TOptOffsetWnd::TOptOffsetWnd(QWidget* owner, TSNetwork& network)
    : SuiteDialog(owner, "Optimize Network Offsets"), useSplits(new QRadioButton("Use Existing")),
      optimiseSplits(new QRadioButton("Optimize")), rbNoWeight(new QRadioButton("No Weight")),
      rbWeight(new QRadioButton("Weight Ref Phase")), TrackBar1(new QSlider(Qt::Horizontal)),
      LdLgChk(new QCheckBox("Optimize &Lead/Lag Phasing")), scope(new ScopeBox), net(network) {
    const IniFile& settings = Settings();
    const int optOptions = settings.ReadInteger(kSection, "OPTIONS", 12);
    auto* page = new QGridLayout(this);
    page->addWidget(
        EitherOr("S&plits", useSplits, optimiseSplits, (optOptions & kOptimiseSplits) != 0), 0, 0);
    page->addWidget(
        EitherOr("Weighting", rbNoWeight, rbWeight, settings.ReadBool(kSection, "UseWeight")), 0,
        1);
    page->addWidget(BuildLevels(), 1, 0, 1, 2);
    page->addWidget(scope, 2, 0, 1, 2);
    page->setRowStretch(3, 1);
    page->addWidget(OkCancelButtons(), 4, 0, 1, 2);
    optimiseSplits->setToolTip("Optimize the splits first, at the present cycle lengths");
    rbWeight->setToolTip("Delay of the reference phases counts ten times");

    scope->Fill(net);
    LdLgChk->setChecked((optOptions & kLeadLag) != 0);
    TrackBar1->setValue(settings.ReadInteger(kSection, "OptLevel", 2));
    TrackBar1Change();
    connect(TrackBar1, &QSlider::valueChanged, this, [this] { TrackBar1Change(); });
}

QWidget* TOptOffsetWnd::BuildLevels() {
    auto* group = new QGroupBox("Offset Optimization");
    group->setMinimumWidth(400);
    auto* rows = new QVBoxLayout(group);
    TrackBar1->setRange(0, kOffsetLevels - 1);
    TrackBar1->setPageStep(1);
    TrackBar1->setTickPosition(QSlider::TicksBelow);
    auto* level = new QHBoxLayout;
    level->addWidget(new QLabel("Quicker"));
    level->addWidget(TrackBar1, 1);
    level->addWidget(new QLabel("Best Timing Plans"));
    rows->addLayout(level);
    for (QLabel*& pass : passes) rows->addWidget(pass = new QLabel);
    rows->addWidget(LdLgChk);
    return group;
}

void TOptOffsetWnd::TrackBar1Change() {
    const std::span<const OffsetPass> run = PassesOfLevel(TrackBar1->value());
    for (size_t i = 0; i < passes.size(); ++i)
        passes[i]->setText(i < run.size()
                               ? QString::fromStdString(run[i].Description(static_cast<int>(i) + 1))
                               : "");
}

OffsetOptions TOptOffsetWnd::StoreOptions() {
    const OffsetOptions options{scope->Store(net), LdLgChk->isChecked(),
                                optimiseSplits->isChecked(), rbWeight->isChecked(),
                                TrackBar1->value()};
    IniFile::Batch batch(Settings());
    Settings().WriteInteger(kSection, "OptLevel", options.level);
    Settings().WriteInteger(kSection, "OPTIONS",
                            (options.optimiseSplits ? kOptimiseSplits : 0) +
                                (options.leadLag ? kLeadLag : 0));
    Settings().WriteBool(kSection, "UseWeight", options.weightRefPhase);
    return options;
}

void TOptOffsetWnd::accept() {
    if (!scope->Stands(net)) return;
    const OffsetOptions options = StoreOptions();
    TipsWindow tips;
    try {
        RunProgress progress(this);
        OptimizeNetworkOffsets(net, options, progress, tips);
    } catch (std::exception& error) {
        RaisePreparedException(error, "TOptOffsetWnd.StartBtnClick");
    }
    SuiteDialog::accept();
    tips.SetFocus();
}

void TOptOffsetWnd::reject() {
    StoreOptions();
    SuiteDialog::reject();
}
