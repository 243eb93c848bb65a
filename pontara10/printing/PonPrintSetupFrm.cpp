#include "PonPrintSetupFrm.h"
#include "CommonExceptionsUnit.h"
#include "NumberTexts.h"
#include "PictureStore.h"
#include "Printer.h"
#include "Prompts.h"
#include "RangeEdit.h"
#include "StoredText.h"
#include <QCheckBox>
#include <QComboBox>
#include <QFontDialog>
#include <QFontInfo>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QToolButton>

namespace {

constexpr const char* kOfferedTexts[] = {
    "%title%",       "%view%",        "%filename%", "%short_filename%",        "%date%",
    "%description%", "%alternative%", "%analyst%",  "%data_time% %data_date%", "Timing Plan: %planid%"};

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
    QObject::connect(button, &QPushButton::clicked, [command = std::move(command)] { Guarded(command); });
    return button;
}

} // namespace

TPrintingSetup::TPrintingSetup(QWidget* owner) : SuiteDialog(owner) {
    setWindowTitle("Print Window");
    auto* page = new QGridLayout(this);
    page->setVerticalSpacing(10);
    page->addWidget(BuildTexts("Header", 0), 0, 0, 1, 2);
    page->addWidget(BuildTexts("Footer", 4), 1, 0, 1, 2);
    auto* font = new QHBoxLayout;
    font->addWidget(Button("Font", "The font of the header and the footer", [this] { FontButton(); }));
    font->addWidget(fontPanel = SunkenPanel(220), 1);
    page->addLayout(font, 2, 0, 1, 2);
    page->addWidget(colorPrinter = new QCheckBox("Color Printer"), 3, 0, 1, 2);
    page->addWidget(mapGroup = BuildMapScale(), 4, 0, 1, 2);
    page->addWidget(timeSpaceGroup = BuildTimeSpaceScale(), 5, 0, 1, 2);
    BuildButtons(*page);
    layout()->setSizeConstraint(QLayout::SetFixedSize);
}

QGroupBox* TPrintingSetup::BuildTexts(const char* caption, int first) {
    auto* group = new QGroupBox(caption);
    auto* places = new QGridLayout(group);
    for (int i = 0; i < 4; ++i) {
        auto* text = headers[static_cast<std::size_t>(first + i)] = new QComboBox;
        text->setEditable(true);
        text->setCompleter(nullptr); // a typed text stays as it is typed
        text->setInsertPolicy(QComboBox::NoInsert);
        for (const char* offered : kOfferedTexts) text->addItem(offered);
        text->setFixedWidth(250);
        text->setToolTip(QString(i < 2 ? "First" : "Second") + " line, " + (i % 2 ? "right" : "left") +
                         ". A name between % signs is replaced by its value.");
        places->addWidget(text, i / 2, i % 2);
    }
    return group;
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
    buttons->addWidget(Button("Print Set&up", "Printer, paper and orientation", [this] { PrintSetup1_Click(); }));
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

bool TPrintingSetup::ShowPrintingSetup(TPrintInfo& info, IniFile& network, bool metric, const ShownMapScale& map) {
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
        edited.mMapScale = SHeight->isChecked() ? msFitVert : SWidth->isChecked() ? msFitHorz : msFixed;
        info = edited;
    });
}

bool TPrintingSetup::ShowPrintingSetup(TPrintInfo& info, IniFile& network, bool metric, TimeSpacePrintOptions& options) {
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
        options = {colorPrinter->isChecked(), !expandShortBlocks->isChecked(), verticalScale->OutputValue()};
        info = edited;
    });
}

bool TPrintingSetup::Run(IniFile& network, const std::function<void()>& take) {
    for (std::size_t i = 0; i < headers.size(); ++i) headers[i]->setEditText(ShownText(edited.Header[i]));
    ShowFont();
    const int result = exec();
    if (result == QDialog::Rejected) return false;
    mIsPrintPreview = result == mrYes;
    for (std::size_t i = 0; i < headers.size(); ++i) edited.Header[i] = StoredText(headers[i]->currentText());
    take();
    edited.WriteToIni(network);
    return true;
}

// ---- buttons ----

void TPrintingSetup::ShowFont() {
    const QFont font = edited.Font();
    fontPanel->setText(font.family() + (font.bold() ? " Bold" : "") + (font.italic() ? " Italic" : "") + " " +
                       QString::number(font.pointSize()));
}

void TPrintingSetup::FontButton() {
    // The dialog lists what is installed: a stored font may be another one's stand-in there.
    const QFont stored = edited.Font();
    const QString installed = QFontInfo(stored).family();
    QFont font = stored;
    font.setFamilies({installed});
    bool chosen = false;
    font = QFontDialog::getFont(&chosen, font, this, "Font");
    if (!chosen) return;
    if (font.family() == installed) font.setFamilies({stored.family()});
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
    scalePanel->setText(ShownText(FixedToStr(shownScale->unitsPerInch(), isMetric ? 1 : 0)) +
                        (isMetric ? " m / in" : " ft / in"));
}
