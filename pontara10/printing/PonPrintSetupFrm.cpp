#include "PonPrintSetupFrm.h"
#include "CommonExceptionsUnit.h"
#include "NumberTexts.h"
#include "PictureStore.h"
#include "Printer.h"
#include "PrintFonts.h"
#include "Prompts.h"
#include "RangeEdit.h"
#include "ReportPanels.h"
#include "StoredText.h"
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QToolButton>

namespace {

const QStringList kOfferedTexts = {"%title%",
                                   "%view%",
                                   "%filename%",
                                   "%short_filename%",
                                   "%date%",
                                   "%description%",
                                   "%alternative%",
                                   "%analyst%",
                                   "%data_time% %data_date%",
                                   "Timing Plan: %planid%"};

QLabel* SunkenPanel(int width) {
    auto* panel = new QLabel;
    panel->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    panel->setMargin(3);
    panel->setMinimumWidth(width);
    return panel;
}

QPushButton* Button(const char* caption, const QString& hint, std::function<void()> command) {
    auto* button = new QPushButton(caption);
    button->setAutoDefault(false);
    button->setToolTip(hint);
    QObject::connect(button, &QPushButton::clicked,
                     [command = std::move(command)] { Guarded(command); });
    return button;
}

} // namespace

TPrintingSetup::TPrintingSetup(QWidget* owner) : SuiteDialog(owner) {
    setWindowTitle("Print Window");
    auto* page = new QGridLayout(this);
    page->addWidget(above = new PageTextsBox("Header", kOfferedTexts), 0, 0, 1, 2);
    page->addWidget(below = new PageTextsBox("Footer", kOfferedTexts), 1, 0, 1, 2);
    auto* font = new QHBoxLayout;
    font->addWidget(
        Button("Font", "The font of the header and the footer", [this] { FontButton(); }));
    font->addWidget(fontPanel = SunkenPanel(220), 1);
    page->addLayout(font, 2, 0, 1, 2);
    page->addWidget(colorPrinter = new QCheckBox("Color Printer"), 3, 0, 1, 2);
    page->addWidget(mapGroup = BuildMapScale(), 4, 0, 1, 2);
    page->addWidget(timeSpaceGroup = BuildTimeSpaceScale(), 5, 0, 1, 2);
    BuildButtons(*page);
    layout()->setSizeConstraint(QLayout::SetFixedSize);
}

QGroupBox* TPrintingSetup::BuildMapScale() {
    auto* group = new QGroupBox("Scale");
    auto* row = new QHBoxLayout(group);
    auto* zoom = new QToolButton;
    zoom->setIcon(Picture("zoom-scale"));
    zoom->setToolTip("Zoom Scale [Shift]+[S]");
    connect(zoom, &QToolButton::clicked, this, [this] { Guarded([this] { ZoomScaleClick(); }); });
    row->addWidget(SFixed = new QRadioButton("Fixed"));
    row->addWidget(scalePanel = SunkenPanel(90));
    row->addWidget(zoom);
    row->addSpacing(18);
    row->addWidget(SWidth = new QRadioButton("Fit Width"));
    row->addSpacing(18);
    row->addWidget(SHeight = new QRadioButton("Fit Height"));
    row->addStretch();
    return group;
}

QGroupBox* TPrintingSetup::BuildTimeSpaceScale() {
    auto* group = new QGroupBox("Vertical Scale");
    auto* rows = new QGridLayout(group);
    rows->addWidget(fitOn = new QRadioButton("Fit on"), 0, 0);
    rows->addWidget(pages = new TRangeEdit, 0, 1);
    rows->addWidget(new QLabel("Page(s)"), 0, 2);
    rows->addWidget(verticalFixed = new QRadioButton("Fixed"), 1, 0);
    rows->addWidget(verticalScale = new TRangeEdit, 1, 1);
    rows->addWidget(verticalUnit = new QLabel, 1, 2);
    rows->addWidget(expandShortBlocks = new QCheckBox("Expand Short Blocks"), 2, 0, 1, 3);
    rows->setColumnStretch(2, 1);
    pages->SetRange(1, 10);
    verticalScale->SetRange(50, 10000);
    for (TRangeEdit* edit : {pages, verticalScale}) edit->setFixedWidth(72);
    return group;
}

void TPrintingSetup::BuildButtons(QGridLayout& page) {
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(
        Button("Print Set&up", "Printer, paper and orientation", [this] { PrintSetup1_Click(); }));
    buttons->addStretch();
    auto* preview = Button("Preview", "See the page before it is printed", [this] { done(mrYes); });
    buttons->addWidget(preview);
    preview->hide(); // windows are printed without one
    auto* print = Button("&Print", "Print with these settings", [this] { done(mrOk); });
    print->setDefault(true);
    buttons->addWidget(print);
    buttons->addWidget(Button("&Cancel", "Close without printing", [this] { reject(); }));
    page.addLayout(buttons, 6, 0, 1, 2);
}

// ---- life ----

bool TPrintingSetup::ShowPrintingSetup(TPrintInfo& info, IniFile& network, bool metric,
                                       const ShownMapScale& map) {
    edited = info;
    edited.ReadFromIni(network);
    isMetric = metric;
    shownScale = &map;
    colorPrinter->hide();
    timeSpaceGroup->hide();
    QRadioButton* const choices[] = {SFixed, SWidth, SHeight}; // as eMapScale
    choices[edited.mMapScale]->setChecked(true);
    ShowScale();
    return Run(network, [&] {
        edited.mMapScale = SWidth->isChecked() ? msFitHorz : msFixed;
        if (SHeight->isChecked()) edited.mMapScale = msFitVert;
        info = edited;
    });
}

bool TPrintingSetup::ShowPrintingSetup(TPrintInfo& info, IniFile& network, bool metric,
                                       TimeSpacePrintOptions& options) {
    edited = info;
    edited.ReadFromIni(network);
    mapGroup->hide();
    (edited.mTimeSpaceMapScale == msFitVert ? fitOn : verticalFixed)->setChecked(true);
    expandShortBlocks->setChecked(!options.tsSquashShort);
    colorPrinter->setChecked(options.tsPrintColor);
    pages->SetValue(edited.mPagesFitOn);
    verticalUnit->setText(metric ? "m / in" : "ft / in");
    verticalScale->SetDecimal(metric ? 1 : 0);
    verticalScale->SetValue(options.mTimeSpaceVertScale);
    return Run(network, [&] {
        edited.mTimeSpaceMapScale = fitOn->isChecked() ? msFitVert : msFixed;
        edited.mPagesFitOn = pages->OutputValue();
        options = {colorPrinter->isChecked(), !expandShortBlocks->isChecked(),
                   verticalScale->OutputValue()};
        info = edited;
    });
}

bool TPrintingSetup::Run(IniFile& network, const std::function<void()>& take) {
    above->Show(std::span(edited.Header).first(4));
    below->Show(std::span(edited.Header).last(4));
    ShowFont();
    const int result = exec();
    if (result == QDialog::Rejected) return false;
    mIsPrintPreview = result == mrYes;
    above->Take(std::span(edited.Header).first(4));
    below->Take(std::span(edited.Header).last(4));
    take();
    edited.WriteToIni(network);
    return true;
}

// ---- buttons ----

void TPrintingSetup::ShowFont() {
    fontPanel->setText(FontCaption(edited.Font()));
}

void TPrintingSetup::FontButton() {
    QFont font = edited.Font();
    if (!ChooseFont(this, font)) return;
    edited.SetFont(font);
    ShowFont();
}

void TPrintingSetup::PrintSetup1_Click() {
    try {
        ShowPrinterSetup(this);
    } catch (std::exception& e) { RaisePreparedException(e, "TPrintingSetup.PrintSetup1_Click"); }
}

void TPrintingSetup::ZoomScaleClick() {
    shownScale->change();
    ShowScale();
}

void TPrintingSetup::ShowScale() {
    scalePanel->setText(ShownText(FixedToStr(shownScale->unitsPerInch(),
                                             (isMetric ? 1 : 0) + shownScale->moreDecimals)) +
                        (isMetric ? " m / in" : " ft / in"));
}
