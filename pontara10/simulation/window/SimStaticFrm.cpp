#include "SimStaticFrm.h"
#include "SimSchedule.h"
#include "StoredText.h"
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QListWidget>

namespace quillon {

TStaticWnd::TStaticWnd(QWidget* owner, const SimSchedule& schedule)
    : SuiteDialog(owner, "Select Static Information To Display"), MOEList(new QListWidget),
      IntervalCombo(new QComboBox) {
    for (const MapMeasure& measure : MapMeasures()) MOEList->addItem(measure.choice);
    MOEList->setMinimumSize(320, MOEList->sizeHintForRow(0) * MOEList->count() + 8);
    IntervalCombo->addItem("(All)", -1);
    for (int i = 0; i < schedule.mIntervalsNumber; ++i)
        if (const TInterval& interval = schedule.mScheduledIntervals[i]; interval.mIsRecordIntvl)
            IntervalCombo->addItem(QString::number(i) + "  " + ShownText(interval.mIntvlComment),
                                   i);
    auto* rows = new QFormLayout(this);
    rows->setRowWrapPolicy(QFormLayout::WrapAllRows);
    rows->addRow("&MOE to display:", MOEList);
    rows->addRow("&Interval (s)", IntervalCombo);
    rows->addRow(OkCancelButtons("&Show"));
    connect(MOEList, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
}

bool TStaticWnd::Show(StaticGraphic& graphic) {
    MOEList->setCurrentRow(graphic.display);
    IntervalCombo->setCurrentIndex(
        IntervalCombo->findData(graphic.display == mdNormal ? -1 : graphic.interval));
    if (exec() != Accepted) return false;
    graphic = {static_cast<eMapDisplay>(MOEList->currentRow()),
               IntervalCombo->currentIndex() < 0 ? -1 : IntervalCombo->currentData().toInt()};
    return true;
}

} // namespace quillon
