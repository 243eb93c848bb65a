#include "PonOptCyclesFrm.h"
#include "ActivityLog.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "NumberInput.h"
#include "PonCyclesFrm.h"
#include "PonErrorLogFrm.h"
#include "PonNetworkSUnit.h"
#include "PonOptDM.h"
#include "Prompts.h"
#include "RangeEdit.h"
#include "RunControls.h"
#include "StoredText.h"
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QRadioButton>

namespace {

constexpr const char* kSection = "CycleOpt60";
constexpr int kUncoordinatedFactors[] = {0, 30, 50, 70};
enum PhaseChoice { kNoWeight = 1, kRefPhases, kEachPhase };

TRangeEdit* Seconds(int least, int most) {
    auto* edit = new TRangeEdit;
    edit->SetRange(least, most);
    edit->setFixedWidth(48);
    edit->setToolTip(QString("%1 to %2 seconds").arg(least).arg(most));
    return edit;
}

QComboBox* List(const QStringList& items, const char* hint) {
    auto* list = new QComboBox;
    list->addItems(items);
    list->setToolTip(hint);
    return list;
}

QWidget* ActivityLogWindow() { // null until it has had something to say
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto found = std::ranges::find_if(
        windows, [](QWidget* window) { return qobject_cast<TErrLogWnd*>(window) != nullptr; });
    return found == windows.end() ? nullptr : *found;
}

} // namespace

int RefPhaseWeightTenths(const QString& text) {
    return StrToFixed(TypedNumber(text, 1).value_or(""), 1, 1, false, 50);
}

// ---- the window ----

TOptCycleWnd::TOptCycleWnd(QWidget* owner, TSNetwork& network, TdmOpt& results)
    : SuiteDialog(owner, "Optimize Cycle Lengths"), scope(new ScopeBox), net(network),
      dmOpt(results) {
    auto* page = new QVBoxLayout(this);
    page->addWidget(BuildCycles());
    page->addWidget(BuildWeighting());
    page->addWidget(BuildTimingFile());
    page->addWidget(scope);
    page->addStretch();
    QDialogButtonBox* buttons = OkCancelButtons("&Manual");
    okButton->setToolTip("Choose Cycle Length based on MOEs");
    QPushButton* automatic = CommandButton("&Automatic", "Let Pontara Choose Cycle Length",
                                           [this] { ManualBtnClick(Choice::Automatic); });
    buttons->addButton(automatic, QDialogButtonBox::ActionRole);
    page->addWidget(buttons);

    scope->Fill(net);
    ReadSettings();
    cbWriteTiming->setChecked(true);
}

QWidget* TOptCycleWnd::BuildCycles() {
    auto* range = new QHBoxLayout;
    const auto add = [&](const char* name, TRangeEdit* edit) {
        range->addWidget(new QLabel(name));
        range->addWidget(edit);
        return edit;
    };
    MinCycle = add("Min", Seconds(40, 360));
    MaxCycle = add("Max", Seconds(40, 360));
    IncrCycle = add("Increment", Seconds(1, 100));
    range->addStretch();

    auto* panel = new QWidget;
    auto* form = new QFormLayout(panel);
    form->setContentsMargins(0, 0, 0, 0);
    form->addRow("Cycle Length:", range);
    form->addRow("Allow &Uncoordinated:",
                 UnCoordBox = List({"Never (0)", "Rarely (30)", "Sometimes (50)", "Often (70)"},
                                   "Intersections with CF less than value will be uncoordinated."));
    form->addRow("Offset Optimization:",
                 OffsetOpts = List(
                     {"Quick", "Medium", "Extensive"},
                     "Choose Quick to test lots of Cycles, choose Extensive for best offsets."));
    form->addRow("", Sequence = new QCheckBox("Optimize Phase Sequence"));
    form->addRow("", HalfChk = new QCheckBox("Allow &Half Cycle Length"));
    form->addRow("", PreserveChk = new QCheckBox("&Preserve Files For Each Cycle Length"));
    return panel;
}

QWidget* TOptCycleWnd::BuildWeighting() {
    auto* group = new QGroupBox("Weighting");
    auto* grid = new QGridLayout(group);
    grid->addWidget(optNoWeight = new QRadioButton("No Weighting"), 0, 0);
    grid->addWidget(optRefPhase = new QRadioButton("Optimize using RefPhs Weighting of "), 1, 0);
    grid->addWidget(edtRefPhase = new QLineEdit, 1, 1);
    grid->addWidget(optPhaseWeight = new QRadioButton("Optimize using Phs Weighting"), 2, 0);
    grid->setColumnStretch(2, 1);
    edtRefPhase->setFixedWidth(48);
    edtRefPhase->installEventFilter(this);
    edtRefPhase->setToolTip("Enter referential phase weight value between 0.1 and 2.0");

    for (QRadioButton* other : {optNoWeight, optPhaseWeight})
        connect(other, &QRadioButton::clicked, edtRefPhase, &QLineEdit::clear);
    connect(optRefPhase, &QRadioButton::clicked, this, [this] { edtRefPhase->setText("1.0"); });
    connect(edtRefPhase, &QLineEdit::textEdited, this, [this] { optRefPhase->setChecked(true); });
    KeepNumberIn(*edtRefPhase, 1, 0.1, 5);
    connect(edtRefPhase, &QLineEdit::editingFinished, this, [this] {
        if (optRefPhase->isChecked())
            edtRefPhase->setText(
                ShownText(FixedToStr(RefPhaseWeightTenths(edtRefPhase->text()), 1)));
    });
    return group;
}

bool TOptCycleWnd::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::MouseButtonPress && watched == edtRefPhase &&
        !optRefPhase->isChecked())
        optRefPhase->click();
    return SuiteDialog::eventFilter(watched, event);
}

QWidget* TOptCycleWnd::BuildTimingFile() {
    auto* file = new QHBoxLayout;
    file->addWidget(leTimingFile = new QLineEdit, 1);
    btnBrowse = CommandButton("&Browse ...", "Choose the timing file", [this] {
        ShowFile(*leTimingFile, dmOpt.GetTimingFile(FileIn(*leTimingFile)));
    });
    file->addWidget(btnBrowse);
    leTimingFile->setMinimumWidth(260);
    ShowFile(*leTimingFile, dmOpt.GetFilename({}, "Timing"));

    auto* group = new QGroupBox;
    auto* form = new QFormLayout(group);
    form->addRow(cbWriteTiming = new QCheckBox("Write Timing File"));
    form->addRow("File Name", file);
    form->addRow("Timing Plan", lePlan = new QLineEdit);
    lePlan->setToolTip("Each cycle length is stored under this name, followed by its seconds");
    connect(cbWriteTiming, &QCheckBox::toggled, this, [this] { cbWriteTimingClick(); });
    return group;
}

void TOptCycleWnd::cbWriteTimingClick() {
    const bool on = cbWriteTiming->isChecked();
    for (QWidget* control : std::initializer_list<QWidget*>{leTimingFile, lePlan, btnBrowse})
        control->setEnabled(on);
    lePlan->setText(on ? "OptCycle" : "");
}

// ---- settings ----

void TOptCycleWnd::ReadSettings() {
    const IniFile& settings = Settings();
    const auto choose = [&](QComboBox* list, const char* key, int usual) {
        list->setCurrentIndex(
            std::clamp(settings.ReadInteger(kSection, key, usual), 0, list->count() - 1));
    };
    MaxCycle->SetValue(settings.ReadInteger(kSection, "MaxCyc", 150));
    MinCycle->SetValue(settings.ReadInteger(kSection, "MinCyc", 50));
    IncrCycle->SetValue(settings.ReadInteger(kSection, "Incr", 10));
    choose(UnCoordBox, "Uncoord", 2);
    choose(OffsetOpts, "offsets", 1);
    HalfChk->setChecked(settings.ReadBool(kSection, "Half", true));
    PreserveChk->setChecked(settings.ReadBool(kSection, "Preserve", false));
    Sequence->setChecked(settings.ReadBool(kSection, "Sequence", true));
    QRadioButton* weighting = optNoWeight;
    if (settings.ReadInteger(kSection, "optPhaseWeight") == kEachPhase) weighting = optPhaseWeight;
    if (settings.ReadInteger(kSection, "optRefPhase") == kRefPhases) weighting = optRefPhase;
    if (settings.ReadInteger(kSection, "optNoWeight") == kNoWeight) weighting = optNoWeight;
    weighting->setChecked(true);
    edtRefPhase->setText(ShownText(settings.ReadString(kSection, "edtRefPhase")));
}

CycleOptions TOptCycleWnd::SaveSettings() {
    int phaseChoice = optRefPhase->isChecked() ? kRefPhases : kNoWeight;
    if (optPhaseWeight->isChecked()) phaseChoice = kEachPhase;
    const CycleOptions options{.zone = scope->Store(net),
                               .minCycle = MinCycle->OutputValue(),
                               .maxCycle = MaxCycle->OutputValue(),
                               .increment = IncrCycle->OutputValue(),
                               .allowUnCoordFactor =
                                   kUncoordinatedFactors[UnCoordBox->currentIndex()],
                               .halfCycles = HalfChk->isChecked(),
                               .offsetDetail = OffsetOpts->currentIndex(),
                               .phaseSequence = Sequence->isChecked(),
                               .preserveFiles = PreserveChk->isChecked(),
                               .writeTiming = cbWriteTiming->isChecked(),
                               .phaseChoice = phaseChoice,
                               .weight = RefPhaseWeightTenths(edtRefPhase->text())};
    IniFile& settings = Settings();
    IniFile::Batch batch(settings);
    settings.WriteInteger(kSection, "MaxCyc", options.maxCycle);
    settings.WriteInteger(kSection, "MinCyc", options.minCycle);
    settings.WriteInteger(kSection, "Incr", options.increment);
    settings.WriteInteger(kSection, "Uncoord", UnCoordBox->currentIndex());
    settings.WriteInteger(kSection, "offsets", options.offsetDetail);
    settings.WriteBool(kSection, "Half", options.halfCycles);
    settings.WriteBool(kSection, "Preserve", options.preserveFiles);
    settings.WriteBool(kSection, "Sequence", options.phaseSequence);
    for (const auto& [key, choice] : {std::pair{"optNoWeight", kNoWeight},
                                      {"optRefPhase", kRefPhases},
                                      {"optPhaseWeight", kEachPhase}})
        settings.WriteInteger(kSection, key, options.phaseChoice == choice ? choice : 0);
    settings.WriteString(kSection, "edtRefPhase", StoredText(edtRefPhase->text()));
    return options;
}

// ---- the run ----

bool TOptCycleWnd::TimingFileIsReady() {
    for (const auto& [edit, missing] : {std::pair{leTimingFile, "Timing file name required."},
                                        {lePlan, "Timing plan name required."}}) {
        if (!edit->text().trimmed().isEmpty()) continue;
        Prompts().Message({missing});
        edit->setFocus();
        return false;
    }
    return ConfirmOutputFile(*leTimingFile, "timing");
}

static bool ConfirmReplacing(const std::vector<std::filesystem::path>& files) {
    constexpr std::size_t kMostNames = 12;
    if (files.empty()) return true;
    std::string text = "Preserving a file for each cycle length replaces these networks. "
                       "Their present contents are kept as backups.\n";
    for (std::size_t i = 0; i < std::min(files.size(), kMostNames); ++i)
        text += "\n" + FromDisplay(files[i].string());
    if (files.size() > kMostNames)
        text += "\nand " + std::to_string(files.size() - kMostNames) + " more";
    return Prompts().Message({.text = text,
                              .type = mtWarning,
                              .buttons = mbOK | mbCancel,
                              .defaultResult = mrCancel}) == mrOk;
}

void TOptCycleWnd::ManualBtnClick(Choice choice) {
    if (!scope->Stands(net)) return;
    dmOpt.SetTimeStamp();
    if (cbWriteTiming->isChecked() && !TimingFileIsReady()) return;
    const CycleOptions options = SaveSettings();
    if (!ConfirmReplacing(FilesToReplace(net, options))) return;
    dmOpt.TimingFile = FileIn(*leTimingFile);
    dmOpt.Plan = StoredText(lePlan->text());
    TipsWindow tips;
    try {
        const CycleCandidates candidates = OptimizeCycles(options);
        if (candidates.empty()) return;
        if (choice == Choice::Automatic) {
            RunProgress progress(this);
            ChooseCyclesAutomatically(net, candidates, options.zone, progress, tips);
        } else if (TCycleSelectWnd(this, net, dmOpt, candidates, options.zone).exec() != Accepted) {
            return;
        }
    } catch (std::exception& error) {
        RaisePreparedException(error, "TOptCycleWnd.ManualBtnClick");
    }
    SuiteDialog::accept();
    if (QWidget* log = ActivityLogWindow()) log->raise();
    tips.SetFocus();
}

CycleCandidates TOptCycleWnd::OptimizeCycles(const CycleOptions& options) {
    if (options.halfCycles && options.increment % 2 == 1)
        DontAskMessageDlg("Cycle Length Optimizer will not evaluate odd numbered cycle "
                          "lengths\nwhen half cycles are allowed.",
                          mtInformation, mbOK, "OddHalf");
    RunProgress progress(this);
    AddToActivityLog("OptCycles", "Optimizing Cycle Length.");
    if (QWidget* log = ActivityLogWindow())
        log->move(std::max(progress.x() - log->frameGeometry().width(), 0), progress.y());
    CycleCandidates candidates = TryCycles(net, dmOpt, options, progress);
    progress.hide();
    if (dmOpt.TimingFileFailed())
        Prompts().Message(
            {"Could not write to " + FromDisplay(dmOpt.TimingFile.string()) + ".", mtError});
    return candidates;
}
