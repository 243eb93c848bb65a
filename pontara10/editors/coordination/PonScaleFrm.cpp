#include "PonScaleFrm.h"
#include "ColourSwatch.h"
#include "PonNetworkUnit.h"
#include "RangeEdit.h"
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>

namespace {

constexpr std::pair<const char*, eTSSetOpt> kLines[] = { // in the order of their colours
    {"NB and WB Thrus, Art. Bands", ShowUp}, {"NB and WB Left Turns", ShowLeftsUp},
    {"NB and WB Link Bands", showLinksUp},   {"SB and EB Thrus, Art. Bands", ShowDown},
    {"SB and EB Left Turns", ShowLeftsDown}, {"SB and EB Link Bands", showLinksDown}};

} // namespace

TTSScaleFrm::TTSScaleFrm(QWidget* owner)
    : SuiteDialog(owner, "Time-Space Diagram Options"), ColorPrnt(new QCheckBox("&Print in Color")),
      expandShortBlocks(new QCheckBox("Expand Short Blocks")), HorzText(new TRangeEdit),
      VertText(new TRangeEdit), distanceLabel(new QLabel) {
    auto* colours = new QGroupBox("Traffic &Flow Lines Colors");
    auto* lines = new QGridLayout(colours);
    for (size_t i = 0; i < Shapes.size(); ++i) {
        lines->addWidget(Shapes[i] = new ColourSwatch(go25x48), static_cast<int>(i), 0);
        lines->addWidget(Shows[i] = new QCheckBox(kLines[i].first), static_cast<int>(i), 1);
    }
    lines->addWidget(ColorPrnt, static_cast<int>(Shapes.size()), 1);
    lines->setColumnStretch(1, 1);

    auto* scale = new QGroupBox("Scale");
    auto* scales = new QGridLayout(scale);
    auto* timeLabel = new QLabel("&Time: (s per inch)");
    timeLabel->setBuddy(HorzText);
    scales->addWidget(timeLabel, 0, 0);
    scales->addWidget(HorzText, 0, 1);
    scales->addWidget(new QLabel("16, 24, 32, 48, or 96 recommended"), 0, 2);
    scales->addWidget(distanceLabel, 1, 0);
    scales->addWidget(VertText, 1, 1);
    scales->addWidget(expandShortBlocks, 1, 2);
    scales->setColumnStretch(2, 1);
    for (TRangeEdit* edit : {HorzText, VertText}) edit->setFixedWidth(64);
    expandShortBlocks->setToolTip("Draw short links long enough for their labels");

    auto* page = new QVBoxLayout(this);
    page->addWidget(colours);
    page->addWidget(scale);
    page->addStretch();
    page->addWidget(OkCancelButtons());
    HorzText->SetRange(16, 192);
}

bool TTSScaleFrm::Show(TCNetwork& net) {
    Fill(net);
    if (exec() != Accepted) return false;
    Store(net);
    return true;
}

void TTSScaleFrm::Fill(const TCNetwork& net) {
    const auto options = sTSSetOpts::FromBits(net.TSShowOptions);
    for (size_t i = 0; i < Shapes.size(); ++i) {
        Shapes[i]->SetValue(net.crTSFlow[static_cast<int>(i)]);
        Shows[i]->setChecked(options.Has(kLines[i].second));
    }
    ColorPrnt->setChecked(options.Has(tsPrintColor));
    expandShortBlocks->setChecked(!options.Has(tsSquashShort));
    HorzText->SetValue(net.mTimeSpaceHorzScale);
    distanceLabel->setText(net.mIsMetric ? "Distance: (m. per inch)" : "Distance: (ft. per inch)");
    VertText->SetDecimal(net.MetDec());
    VertText->SetRange(net.mIsMetric ? 600 : 200, net.mIsMetric ? 10000 : 3000);
    VertText->SetValue(net.mTimeSpaceVertScale);
}

void TTSScaleFrm::Store(TCNetwork& net) const {
    auto options = sTSSetOpts::FromBits(net.TSShowOptions);
    const auto set = [&](eTSSetOpt option, bool on) {
        options = on ? options + option : options.Without(option);
    };

    NetTrans trans(net);
    for (size_t i = 0; i < Shapes.size(); ++i) {
        net.crTSFlow[static_cast<int>(i)] = Shapes[i]->Value();
        set(kLines[i].second, Shows[i]->isChecked());
    }
    set(tsPrintColor, ColorPrnt->isChecked());
    set(tsSquashShort, !expandShortBlocks->isChecked());
    net.TSShowOptions = options.ToBits();
    net.mTimeSpaceHorzScale = static_cast<int16_t>(HorzText->OutputValue());
    net.mTimeSpaceVertScale = static_cast<int16_t>(VertText->OutputValue());
    net.SaveCommonSettings();
    net.AddToNetworkCurChanges(NET_CHANGED_TS_SCALE);
    trans.end();
}
