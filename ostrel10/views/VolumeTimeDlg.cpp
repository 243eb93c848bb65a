#include "VolumeTimeDlg.h"
#include "DateEdit.h"
#include "Prompts.h"
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>

namespace ostrel {

VolumeTimeDlg::VolumeTimeDlg(QWidget* owner) : SuiteDialog(owner, "Select Volume Export Time") {
    auto* range = new QGroupBox("Time Range");
    auto* places = new QGridLayout(range);
    places->addWidget(new QLabel("Begin:"), 0, 0);
    places->addWidget(new QLabel("End:"), 0, 1);
    places->addWidget(Picker(chosenBegin), 1, 0);
    places->addWidget(Picker(chosenEnd), 1, 1);
    auto* note = new QLabel("Ostrel will calculate vehicle volume averages for this time period.");
    note->setWordWrap(true);
    note->setAlignment(Qt::AlignCenter);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(range);
    rows->addWidget(note);
    rows->addWidget(OkCancelButtons("OK", "Cancel"));
}

// A time is rounded up; one that becomes midnight so is the end of the day, although it reads
// 00:00.
TimeEdit* VolumeTimeDlg::Picker(Time& chosen) {
    auto* picker = new TimeEdit;
    picker->setDisplayFormat("HH:mm");
    connect(picker, &QDateTimeEdit::timeChanged, this, [&chosen](QTime time) {
        chosen =
            (time.msecsSinceStartOfDay() / 1000 + kQuarterHour - 1) / kQuarterHour * kQuarterHour;
    });
    connect(picker, &QDateTimeEdit::editingFinished, this, [picker, &chosen] {
        const QSignalBlocker quiet(picker);
        picker->setTime(QTime(0, 0).addSecs(static_cast<int>(chosen)));
    });
    return picker;
}

void VolumeTimeDlg::accept() {
    if (chosenBegin < chosenEnd) return SuiteDialog::accept();
    Prompts().Message({"End time must be later than begin time.", mtWarning});
}

} // namespace ostrel
