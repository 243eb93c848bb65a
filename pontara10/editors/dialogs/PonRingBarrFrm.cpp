#include "PonRingBarrFrm.h"
#include "NumberTexts.h"
#include "PonStringGridUnit.h"
#include "PonTimePlanUnit.h"
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

namespace {

constexpr int kPositions = 4, kColumns = 4 * kPositions;

int BarrierOf(int col) {
    return (col - 1) / kPositions + 1;
}

int PositionOf(int col) {
    return (col - 1) % kPositions + 1;
}

// Every second barrier is tinted, so that the four stand apart.
class RingGrid : public TStringGrid2 {
protected:
    void GetCellLook(int col, int row, TCellLook& look) override {
        if (col > 0 && row > 0 && BarrierOf(col) % 2 == 0) look.back = QColor(0xE4, 0xEF, 0xF5);
    }
};

} // namespace

TRingBarrWnd::TRingBarrWnd(QWidget* owner, std::function<void()> showHelp)
    : SuiteDialog(owner, "Ring and Barrier Designer"), mRingBarierStringGrid(new RingGrid),
      Auto(new QRadioButton("&Automatically Update")), Manual(new QRadioButton("Set &Manually")),
      NonStandard(new QRadioButton("&Non Standard Phasing")),
      S1256(new QCheckBox("&1-2-5-6 Sequential")), s3478(new QCheckBox("&3-4-7-8 Sequential")),
      SetStandard(CommandButton("&Standard", "The usual two rings of eight phases",
                                [this] { SetStandardClick(); })),
      mDiamonButton(CommandButton("&Diamond 4", "Four-phase timing of a diamond interchange",
                                  [this] { mDiamonButtonClick(); })),
      HelpInfo(CommandButton("&Read Me", "Open the user guide", std::move(showHelp))) {
    BuildGrid();
    auto* GroupBox1 = new QGroupBox("Sequential Phasing");
    GroupBox1->setToolTip("Used with Standard Phasing");
    auto* choices = new QGridLayout(GroupBox1);
    choices->addWidget(Auto, 0, 0);
    choices->addWidget(Manual, 1, 0);
    choices->addWidget(S1256, 1, 1);
    choices->addWidget(s3478, 1, 2);
    choices->addWidget(NonStandard, 2, 0);
    choices->setColumnStretch(3, 1);

    auto* buttons = new QHBoxLayout;
    for (QPushButton* button : {SetStandard, mDiamonButton, HelpInfo}) buttons->addWidget(button);
    buttons->addWidget(OkCancelButtons(), 1);
    auto* page = new QVBoxLayout(this);
    page->addWidget(new QLabel("Rings and Barriers"));
    page->addWidget(mRingBarierStringGrid);
    page->addWidget(GroupBox1);
    page->addStretch();
    page->addLayout(buttons);

    for (QRadioButton* radio : {Auto, Manual})
        connect(radio, &QRadioButton::clicked, this, [this] { SetStandardClick(); });
    for (QCheckBox* box : {S1256, s3478})
        connect(box, &QCheckBox::clicked, this, [this] { S1256Click(); });
}

void TRingBarrWnd::BuildGrid() {
    TStringGrid2& grid = *mRingBarierStringGrid;
    grid.SetColCount(kColumns + 1);
    grid.SetRowCount(5);
    grid.SetOptions(
        {goFixedVertLine, goFixedHorzLine, goVertLine, goHorzLine, goEditing, goDrawFocusSelected});
    grid.SetDefaultColWidth(fontMetrics().horizontalAdvance("Barr 4") + 10);
    grid.SetDefaultRowHeight(fontMetrics().height() + 6);
    grid.SetColWidths(0, fontMetrics().horizontalAdvance("Ring D") + 24);
    for (int ring = 1; ring <= 4; ++ring)
        grid.SetCells(0, ring, std::string("Ring ") + "ABCD"[ring - 1]);
    for (int col = 1; col <= kColumns; ++col)
        grid.SetCells(col, 0, "Barr " + std::to_string(BarrierOf(col)));
    const int line = grid.GridLineWidth(), frame = 2 * grid.frameWidth();
    grid.setFixedSize(grid.GetColWidths(0) + line + kColumns * (grid.DefaultColWidth() + line) +
                          frame,
                      grid.RowCount() * (grid.DefaultRowHeight() + line) + frame);
    grid.OnSetEditText = [this](int, int, const std::string&) { ReadGrid(); };
}

SequentialBarriers TRingBarrWnd::Sequential() const {
    return {S1256->isChecked(), s3478->isChecked()};
}

void TRingBarrWnd::ShowSequence() {
    for (int col = 1; col <= kColumns; ++col)
        for (int ring = 1; ring <= 4; ++ring) {
            const int phase = mPhaseSeq[BarrierOf(col)][ring][PositionOf(col)];
            mRingBarierStringGrid->SetCells(col, ring, phase > 0 ? std::to_string(phase) : "");
        }
}

void TRingBarrWnd::ReadGrid() {
    BarRingPosPhases typed{};
    for (int col = 1; col <= kColumns; ++col)
        for (int ring = 1; ring <= 4; ++ring) {
            const std::string& text = mRingBarierStringGrid->GetCells(col, ring);
            const int phase = text.size() <= 4 ? StrToIntLoose(text) : 0;
            typed[BarrierOf(col)][ring][PositionOf(col)] = static_cast<int16_t>(phase);
        }
    mPhaseSeq = ReadSequence(typed);
    if (!IsStandardLayout(mPhaseSeq, Sequential())) NonStandard->setChecked(true);
}

void TRingBarrWnd::SetStandardClick() {
    mPhaseSeq = MadeStandard(mPhaseSeq, Sequential());
    ShowSequence();
    if (NonStandard->isChecked()) Auto->setChecked(true);
}

void TRingBarrWnd::S1256Click() {
    SetStandardClick();
    Manual->setChecked(true);
}

void TRingBarrWnd::mDiamonButtonClick() {
    mPhaseSeq = DiamondRingBarrierLayout();
    NonStandard->setChecked(true);
    ShowSequence();
}

void TRingBarrWnd::Show(TCTimePlan& plan) {
    mPhaseSeq = plan.mTimePlaneBarRingPosPhases;
    ShowSequence();
    const sSequencePlan before = sSequencePlan::FromBits(plan.SequencePlan);
    QRadioButton* chosen = before.Has(spNonStandard) ? NonStandard : Manual;
    if (before.Has(spAuto)) chosen = Auto;
    chosen->setChecked(true);
    S1256->setChecked(before.Has(sp1256));
    s3478->setChecked(before.Has(sp3478));
    mRingBarierStringGrid->setFocus();
    if (exec() != Accepted) return;

    mRingBarierStringGrid->PostEditorText();
    ReadGrid();
    sSequencePlan sequence;
    if (Auto->isChecked()) sequence += spAuto;
    if (NonStandard->isChecked()) sequence += spNonStandard;
    if (S1256->isChecked()) sequence += sp1256;
    if (s3478->isChecked()) sequence += sp3478;
    SetRingLayout(plan, mPhaseSeq, sequence);
}
