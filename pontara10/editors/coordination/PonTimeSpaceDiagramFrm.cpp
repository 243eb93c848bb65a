#include "PonTimeSpaceDiagramFrm.h"
#include "CommonExceptionsUnit.h"
#include "PonMainWindow.h"
#include "PonNetworkSUnit.h"
#include "PonScaleFrm.h"
#include "StoredText.h"
#include "TimeSpacePrintout.h"
#include "TimeSpaceView.h"
#include <QBoxLayout>
#include <QComboBox>
#include <QFrame>
#include <QPushButton>

TTimeSpaceWnd::TTimeSpaceWnd(IMainWindow& main)
    : TChildForm(main), net(*main.FLoadedNetwork), rows(net, logicalDpiY()),
      TimeSpaceBox(new TimeSpaceView(main, rows)) {
    setAutoFillBackground(true);
    setFocusProxy(TimeSpaceBox);
    auto* edge = new QFrame;
    edge->setFrameShape(QFrame::VLine);
    edge->setFixedWidth(1);
    auto* columns = new QHBoxLayout(this);
    columns->setContentsMargins(0, 0, 0, 0);
    columns->setSpacing(0);
    columns->addWidget(BuildTools());
    columns->addWidget(edge);
    columns->addWidget(TimeSpaceBox, 1);
    TimeSpaceBox->OnPicked = [this](int node, int approach) {
        Main.DoGotoArt("", ""); // or the street that was chosen by name would stay
        Main.DoOpenPropertyForm(cwTimeSpace, node, approach, true, fvFullScreen);
        SetNodeApproachNetwork(node, approach, &net);
    };
}

TTimeSpaceWnd::~TTimeSpaceWnd() {
    delete TimeSpaceBox; // before the rows that it shows
}

// ---- the tools ----

QPushButton* TTimeSpaceWnd::AddButton(QBoxLayout& column, const QString& caption,
                                      const QString& hint, std::function<void()> command) {
    auto* button = new QPushButton(caption);
    button->setToolTip(hint);
    button->setFocusPolicy(Qt::NoFocus); // the keys are the diagram's
    connect(button, &QPushButton::clicked, this,
            [command = std::move(command)] { Guarded(command); });
    column.addWidget(button);
    return button;
}

QComboBox* TTimeSpaceWnd::AddCombo(QBoxLayout& column, const QStringList& items,
                                   const QString& hint, std::function<void(int)> chosen) {
    auto* combo = new QComboBox;
    combo->addItems(items);
    combo->setToolTip(hint);
    combo->setFocusPolicy(Qt::NoFocus);
    connect(combo, &QComboBox::activated, this,
            [chosen = std::move(chosen)](int index) { Guarded([&] { chosen(index); }); });
    column.addWidget(combo);
    return combo;
}

QWidget* TTimeSpaceWnd::BuildTools() {
    constexpr int kBetweenGroups = 8;
    auto* tools = new QWidget;
    auto& column = *new QVBoxLayout(tools);
    column.setContentsMargins(6, 6, 6, 6);
    column.setSpacing(4);
    const auto scroller = [&](const char* arrow, const char* hint, int inches) {
        QPushButton* button = AddButton(column, arrow, hint,
                                        [=, this] { TimeSpaceBox->ScrollBy(inches * rows.ppi); });
        button->setAutoRepeat(true);
    };
    scroller("\u25B2", "Scroll Up (Up Arrow)", -1);
    scroller("\u25BC", "Scroll Down (Down Arrow)", 1);
    column.addSpacing(kBetweenGroups);
    StyleCombo = AddCombo(column, {"Flows", "Bands"}, "Select Flow Lines or Bandwidth",
                          [this](int index) { index == 0 ? ShowFlows() : ShowBands(); });
    PercentCombo = AddCombo(
        column, {"Max", "90th", "70th", "50th", "30th", "10th"}, "Traffic Percentile to Display",
        [this](int index) { ShowPercentile(static_cast<eTSPercent>(tsMax - index)); });
    AddButton(column, "Options", "Colors, lines and scales of the diagram",
              [this] { TTSScaleFrm(this).Show(net); });
    column.addSpacing(kBetweenGroups);
    const auto toggle = [&](const char* caption, const char* hint, eTSSetOpt option) {
        QPushButton* button = AddButton(column, caption, hint, [=, this] { Toggle(option); });
        button->setCheckable(true);
        return button;
    };
    DelayBut = toggle("&Delays", "Show Delays (D)", ShowDelays);
    SuperBut = toggle("&Super", "Show Flows as super satd. when V/C  > 1  (S)", ShowSuper);
    BlockBtn =
        toggle("&Queue", "Show rectangles to indicate queue interaction problems", ShowBlock);
    LegendBtn =
        toggle("&Legend", "Show rectangles to indicate queue interaction problems", legendOff);
    column.addStretch();
    return tools;
}

void TTimeSpaceWnd::ShowSettings() {
    StyleCombo->setCurrentIndex(Options().Has(ShowBand) ? 1 : 0);
    PercentCombo->setCurrentIndex(tsMax - net.TSPercent);
    DelayBut->setChecked(Options().Has(ShowDelays));
    SuperBut->setChecked(Options().Has(ShowSuper));
    BlockBtn->setChecked(Options().Has(ShowBlock));
    LegendBtn->setChecked(!Options().Has(legendOff));
}

// ---- what is shown ----

void TTimeSpaceWnd::FormPrepare(IMainWindow& main) {
    TimeSpaceSubject& subject = rows.subject;
    subject.LocalI = main.DoGetCurrentI();
    subject.LocalD = main.DoGetCurrentD();
    main.DoGetCurrentArt(subject.LocalArt, subject.LocalZne);
    if (subject.LocalI > 0) subject.LocalZne = "%any%";
    RebuildDiagram();
    main.FChildFormIsFullScreen = true;
    main.DoSetCurFormType(cwTimeSpace);
    main.DoClearCoords();
    main.DoClearStatus();
    setFocus();
}

std::string TTimeSpaceWnd::SetNodeApproachNetwork(int node, int approach, TSNetwork*) {
    if (node == 0) return "";
    rows.subject = {.LocalI = node, .LocalD = approach};
    RebuildDiagram();
    return "";
}

void TTimeSpaceWnd::UpdateUI() {
    const bool linksChanged =
        std::ranges::any_of(rows.mTSRowInfoArray, [this](const TTSRowInfo& row) {
            return !rows.NodeOf(row) || rows.NodeOf(row)->mNodeChangedFlags.Has(dirSetLGs);
        });
    const bool gone = linksChanged || net.mNetworkChangedFlags.HasAny(
                                          {NET_CHANGED_DELETED_NODE, NET_CHANGED_NEW_OR_OLD});
    if (gone) rows.subject = {};
    RebuildDiagram(); // platoons carry a change at any signal into the street
    if (gone) Main.DoOpenPropertyForm(cwMap, -1, 0, true, fvSidePanel);
}

void TTimeSpaceWnd::RebuildDiagram() {
    rows.BuildRows(net.mTimeSpaceVertScale);
    rows.RecalcDelays();
    setWindowTitle(ShownText(rows.Caption()));
    TimeSpaceBox->ScrollBy(0);
    TimeSpaceBox->update();
    ShowSettings();
}

void TTimeSpaceWnd::PrintTimeSpaceWindow() {
    try {
        PrintTimeSpaceDiagram(Main, *this, rows);
    } catch (std::exception& error) {
        RaisePreparedException(error, "TTimeSpaceWnd.PrintTimeSpaceWindow");
    }
}

// ---- how it is shown ----

sTSSetOpts TTimeSpaceWnd::Options() const {
    return sTSSetOpts::FromBits(net.TSShowOptions);
}

void TTimeSpaceWnd::SetShowOptions(sTSSetOpts options) {
    net.TSShowOptions = options.ToBits();
    RebuildDiagram();
}

void TTimeSpaceWnd::SetPercentile(eTSPercent percent) {
    net.TSPercent = percent;
    RebuildDiagram();
}

void TTimeSpaceWnd::Toggle(eTSSetOpt option) {
    SetShowOptions(Options().Has(option) ? Options().Without(option) : Options() + option);
}

void TTimeSpaceWnd::ShowBands() {
    SetShowOptions(Options() + ShowBand);
}

// Maximum greens have no traffic that belongs to them: they are shown with bands.
void TTimeSpaceWnd::ShowFlows() {
    if (net.TSPercent == tsMax) SetPercentile(ts50);
    SetShowOptions(Options().Without(ShowBand));
}

void TTimeSpaceWnd::ShowPercentile(eTSPercent percent) {
    if (percent == tsMax) ShowBands();
    SetPercentile(percent);
}

// ---- keys ----

void TTimeSpaceWnd::FormKeyDown(uint16_t& key, Shift shift) {
    if ((key == Key::Up || key == Key::Down) &&
        (shift == Qt::NoModifier || shift == Qt::ControlModifier)) {
        const int step = shift == Qt::ControlModifier ? TimeSpaceBox->PageScrollStep() : rows.ppi;
        TimeSpaceBox->ScrollBy(key == Key::Up ? -step : step);
        key = Key::None;
    } else if (shift == Qt::NoModifier && CommandKey(key)) {
        key = Key::None;
    }
}

bool TTimeSpaceWnd::CommandKey(uint16_t key) {
    const int digit = key >= Key::NumPad0 ? key - Key::NumPad0 : key - '0';
    if (digit >= 1 && digit <= 9 && digit % 2 == 1) {
        SetPercentile(static_cast<eTSPercent>(digit / 2));
        return true;
    }
    switch (key) {
    case 'B': ShowBands(); return true;
    case 'D': Toggle(ShowDelays); return true;
    case 'F': ShowFlows(); return true;
    case 'M': ShowPercentile(tsMax); return true;
    case 'S': Toggle(ShowSuper); return true;
    default: return false;
    }
}
