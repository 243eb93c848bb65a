#include "DataViews.h"
#include "NumberInput.h"
#include "SmallControls.h"
#include <QBoxLayout>
#include <QLineEdit>
#include <QRadioButton>
#include <QRegularExpressionValidator>

namespace ostrel {

constexpr QColor kBandColour(227, 254, 224);

SiteInfoView::SiteInfoView(COstrelDoc& doc, QWidget* parent)
    : DocView(doc, parent), viewer(new BoundPage(doc, "siteinfo.htm")) {
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->addWidget(viewer);
}

CountsView::CountsView(COstrelDoc& doc, QWidget* parent, const QString& title, CountKind kind,
                       const char* reportName)
    : DocView(doc, parent), control(new CGridCtrl(this)),
      grid(*control, doc, kind, TimeGrid::Zero::RemovesTheRecord), band(new QHBoxLayout),
      report(reportName) {
    ApplyControlColors(*this, {}, Qt::white);
    auto* banner = new CTransparentStatic(this, title);
    ApplyControlColors(*banner, Qt::white, QColor(0x2b, 0x7a, 0x55));
    banner->setFont(PageFont("Arial", 16, true));
    banner->setMargin(3);
    auto* strip = new QWidget;
    ApplyControlColors(*strip, {}, kBandColour);
    strip->setLayout(band);
    band->setContentsMargins(6, 3, 6, 3);

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(7, 15, 7, 1);
    rows->setSpacing(0);
    rows->addWidget(banner);
    rows->addWidget(strip);
    rows->addWidget(control, 1);
}

void CountsView::AddNumber(const QString& label, IntProperty StudentInfo::*property) {
    numberProperty = property;
    number = new QLineEdit;
    number->setFixedWidth(50);
    // a spreadsheet's cell ends with a line break
    number->setValidator(
        new QRegularExpressionValidator(QRegularExpression("[0-9., ']{0,9}\\s*"), number));
    KeepNumberIn(*number, 0);
    band->addWidget(new QLabel(label));
    band->addWidget(number);
    band->addStretch();
    connect(number, &QLineEdit::editingFinished, this, [this] {
        Intersection* intersection = document.GetCurrentIntersection();
        const int32_t typed = number->text().toInt();
        if (!intersection || !number->isModified()) return;
        number->setModified(false);
        if (IntProperty& stored = intersection->studentInfo.*numberProperty; stored.Differs(typed))
            stored.Set(typed);
    });
}

void CountsView::OnUpdate(IDocView*, int hint) {
    const Intersection* intersection = document.GetCurrentIntersection();
    grid.Update(intersection);
    if (number && (hint == kNewIntersection || !number->isModified()))
        number->setText(intersection
                            ? QString::number((intersection->studentInfo.*numberProperty).value)
                            : QString());
    if (hint != kNewIntersection) return;
    scrollWhenShown = !isVisible();
    grid.ScrollToFirstValue();
}

void CountsView::showEvent(QShowEvent*) {
    if (std::exchange(scrollWhenShown, false)) grid.ScrollToFirstValue();
}

VehVolumesView::VehVolumesView(COstrelDoc& doc, QWidget* parent)
    : CountsView(doc, parent, "Vehicle Volumes", CountKind::Vehicles, "RawVolumes4") {
    auto *normal = new CColorCtrl<QRadioButton>(kBandColour),
         *weekend = new CColorCtrl<QRadioButton>(kBandColour);
    normal->setText("Normal");
    weekend->setText("Weekend");
    normal->setChecked(true);
    band->addWidget(normal);
    band->addWidget(weekend);
    band->addStretch();
    connect(weekend, &QRadioButton::toggled, this, [this](bool on) {
        control->EndEdit();
        report = on ? "WeekendVolumes4" : "RawVolumes4";
        grid.SetWeekend(on);
        OnUpdate(nullptr, kResultsReady);
    });
}

PedVolumesView::PedVolumesView(COstrelDoc& doc, QWidget* parent)
    : CountsView(doc, parent, "Pedestrian Volumes", CountKind::Pedestrians, "PedVolumes") {
    AddNumber("Student Pedestrians During Crossing Interval", &StudentInfo::studentPeds);
    auto* note = new QLabel("Warrant 4 reads the major street's approaches (2003: the minor "
                            "street's), warrant 7 the minor street's");
    note->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    note->setWordWrap(true); // it would keep the window as wide as it is long
    band->addWidget(note, 1);
}

GapsView::GapsView(COstrelDoc& doc, QWidget* parent)
    : CountsView(doc, parent, "Gaps", CountKind::Gaps, "Gaps") {
    AddNumber("Acceptable Gaps During Student Crossing Interval", &StudentInfo::intervalGaps);
}

} // namespace ostrel
