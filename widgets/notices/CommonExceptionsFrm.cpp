#include "CommonExceptionsFrm.h"
#include "StoredText.h"
#include "SuiteApplication.h"
#include <QClipboard>
#include <QFontDatabase>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QStyle>

namespace {
constexpr int kWidth = 510, kFoldedHeight = 153, kUnfoldedHeight = 323;
constexpr int kFirstStep = 3;
constexpr double kStepGrowth = 1.7;
} // namespace

TfrmExceptionForm::TfrmExceptionForm(const TPontaraException& exception, TExceptionLevel level,
                                     QWidget* parent)
    : SuiteDialog(parent), details(new QPlainTextEdit), ok(new QPushButton(" Ok  ")),
      exit(new QPushButton("Exit " + ShownText(ThisProgram().name))),
      copy(new QPushButton("Copy Error")), more(new QPushButton("Show Details  ")) {
    setWindowTitle("Unexpected Error");
    setMinimumSize(kWidth, kFoldedHeight);
    setMaximumHeight(kUnfoldedHeight);
    resize(kWidth, kFoldedHeight);

    const bool grave = level == elTerminate;
    auto* icon = new QLabel;
    icon->setPixmap(style()->standardIcon(QStyle::SP_MessageBoxCritical).pixmap(32, 32));
    auto* first = new QLabel(grave ? "An unexpected error has occurred. Please save your "
                                   : "An unexpected error has occurred.");
    auto* second =
        new QLabel(grave ? "work and restart " + ShownText(ThisProgram().name) + ". " : QString());
    auto* texts = new QVBoxLayout;
    texts->setSpacing(2);
    texts->addWidget(first);
    texts->addWidget(second);
    second->setVisible(grave);
    auto* message = new QHBoxLayout;
    message->setSpacing(14);
    message->addWidget(icon);
    message->addLayout(texts, 1);

    const QStringList lines = {
        "Date & Time: " +
            ShownText(FormatDateTime("MM/DD/YYYY HH:NN:SS", exception.dtExceptionDateTime)),
        "", "Exception : " + ShownText(exception.sExceptionMessage), "",
        "Call: " + ShownText(exception.sObjectMethod)};
    details->setPlainText(lines.join('\n'));
    details->setReadOnly(true);
    details->hide();

    more->setIcon(style()->standardIcon(QStyle::SP_ArrowDown));
    more->setLayoutDirection(Qt::RightToLeft);
    copy->setToolTip("Copy Error to Clipboard");
    copy->hide();
    exit->setVisible(grave);
    ok->setDefault(true);
    auto* buttons = new QHBoxLayout;
    buttons->setSpacing(8);
    buttons->addWidget(more);
    buttons->addWidget(copy);
    buttons->addStretch();
    buttons->addWidget(ok);
    buttons->addWidget(exit);
    for (QPushButton* button : {ok, exit, copy, more}) button->setMinimumWidth(92);

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(16, 16, 16, 12);
    rows->setSpacing(12);
    rows->addLayout(message);
    rows->addWidget(details, 1);
    rows->addStretch();
    rows->addLayout(buttons);

    timer.setInterval(30);
    connect(&timer, &QTimer::timeout, this, &TfrmExceptionForm::Tick);
    connect(more, &QPushButton::clicked, this, &TfrmExceptionForm::ToggleDetails);
    connect(copy, &QPushButton::clicked, this, &TfrmExceptionForm::CopyError);
    connect(ok, &QPushButton::clicked, this, &QDialog::accept);
    connect(exit, &QPushButton::clicked, this, [this] {
        accept();
        Q_EMIT ExitRequested();
    });
}

void TfrmExceptionForm::ToggleDetails() {
    if (timer.isActive()) return;
    iFormIncrementAmount = kFirstStep;
    if (bWindowExpanded) copy->hide();
    timer.start();
}

void TfrmExceptionForm::Tick() {
    const int target = bWindowExpanded ? kFoldedHeight : kUnfoldedHeight;
    const int step = bWindowExpanded ? -iFormIncrementAmount : iFormIncrementAmount;
    const int next =
        bWindowExpanded ? std::max(height() + step, target) : std::min(height() + step, target);
    // The box appears as soon as it has room and goes before it would push the buttons out.
    details->setVisible(next - kFoldedHeight > details->minimumSizeHint().height());
    resize(width(), next);
    iFormIncrementAmount = static_cast<int>(iFormIncrementAmount * kStepGrowth);
    if (next != target) return;
    timer.stop();
    bWindowExpanded = !bWindowExpanded;
    copy->setVisible(bWindowExpanded);
    more->setIcon(
        style()->standardIcon(bWindowExpanded ? QStyle::SP_ArrowUp : QStyle::SP_ArrowDown));
}

void TfrmExceptionForm::CopyError() const {
    QGuiApplication::clipboard()->setText(details->toPlainText());
}
