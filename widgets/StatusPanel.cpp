#include "StatusPanel.h"
#include <QEvent>
#include <QHBoxLayout>

StatusPanel::StatusPanel(const RibbonScheme& scheme, QWidget* parent)
    : QFrame(parent), Status(new QLabel), pnlWarning(new QLabel), XCoord(new QLabel),
      YCoord(new QLabel) {
    setObjectName("BottomPanel");
    setFixedHeight(24);
    setStyleSheet(QString("#BottomPanel{background:%1;border-top:1px solid %2}")
                      .arg(scheme.page.name(), scheme.line.name()));
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(10, 1, 10, 0);
    row->setSpacing(8);
    row->addWidget(Status, 1);
    row->addWidget(pnlWarning);
    row->addWidget(XCoord);
    row->addWidget(YCoord);

    Status->setMinimumWidth(0);
    Status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    pnlWarning->setFixedWidth(250);
    pnlWarning->setAlignment(Qt::AlignCenter);
    pnlWarning->installEventFilter(this);
    QFont bold = font();
    bold.setBold(true);
    pnlWarning->setFont(bold);
    Show(*pnlWarning, "", Qt::red);
    for (QLabel* coordinate : {XCoord, YCoord}) {
        coordinate->setFixedWidth(76);
        coordinate->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        coordinate->setText("000,000");
    }
}

void StatusPanel::Show(QLabel& label, const QString& text, const QColor& colour) {
    QPalette palette = label.palette();
    palette.setColor(QPalette::WindowText, colour);
    label.setPalette(palette);
    label.setText(text);
}

bool StatusPanel::eventFilter(QObject* watched, QEvent* event) {
    if (watched == pnlWarning && event->type() == QEvent::MouseButtonDblClick)
        Q_EMIT WarningDoubleClicked();
    return QFrame::eventFilter(watched, event);
}
