#include "PonErrorMemoFrm.h"
#include "StoredText.h"
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

namespace {
QPointer<QWidget>& Owner() {
    static QPointer<QWidget> owner;
    return owner;
}
} // namespace

TErrorMemoWnd::TErrorMemoWnd(QWidget* owner)
    : QWidget(owner, Qt::Tool), Memo1(new QPlainTextEdit), mTopLabel(new QLabel),
      Button1(new QPushButton("&Type")), Button2(new QPushButton("&Node")) {
    setWindowTitle("Quillon: Errors, Warnings, and Suggestions");
    setAttribute(Qt::WA_DeleteOnClose);
    resize(611, 346);
    if (owner) move(owner->frameGeometry().center() - rect().center());

    Memo1->setReadOnly(true);
    Memo1->setLineWrapMode(QPlainTextEdit::NoWrap);
    Memo1->setFrameShape(QFrame::NoFrame);
    Memo1->setTabStopDistance(fontMetrics().horizontalAdvance("Warning 000"));
    Button1->setToolTip("Sort by message type");
    Button2->setToolTip("Sort by node number");
    connect(Button1, &QPushButton::clicked, this, &TErrorMemoWnd::SortByType);
    connect(Button2, &QPushButton::clicked, this, &TErrorMemoWnd::SortByNode);

    auto* top = new QHBoxLayout;
    top->setContentsMargins(8, 8, 8, 8);
    top->setSpacing(8);
    top->addWidget(Button1);
    top->addWidget(Button2);
    top->addStretch();
    top->addWidget(mTopLabel);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(0);
    rows->addLayout(top);
    rows->addWidget(Memo1, 1);
}

void TErrorMemoWnd::Clear() {
    lines.Clear();
    Memo1->clear();
}

void TErrorMemoWnd::Add(const std::string& type, int node, const std::string& text) {
    if (!isVisible()) {
        show();
        activateWindow(); // Esc closes it
    }
    lines.Add(type, node, text);
    Memo1->appendPlainText(ShownText(lines.Text(lines.Count() - 1)));
}

void TErrorMemoWnd::ShowSorting(bool shown) {
    Button1->setVisible(shown);
    Button2->setVisible(shown);
}

void TErrorMemoWnd::SetTopLabel(const std::string& text) {
    mTopLabel->setText(ShownText(text));
}

void TErrorMemoWnd::SortByType() {
    lines.SortByType();
    Refresh();
}

void TErrorMemoWnd::SortByNode() {
    lines.SortByNode();
    Refresh();
}

QStringList TErrorMemoWnd::Lines() const {
    QStringList shown;
    for (int i = 0; i < lines.Count(); ++i) shown += ShownText(lines.Text(i));
    return shown;
}

void TErrorMemoWnd::Refresh() {
    Memo1->setPlainText(Lines().join('\n'));
}

void TErrorMemoWnd::closeEvent(QCloseEvent* event) {
    if (Current() == this) Current().clear(); // a finding that comes now needs a new window
    Q_EMIT Closed();
    QWidget::closeEvent(event);
}

void TErrorMemoWnd::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape)
        close();
    else
        QWidget::keyPressEvent(event);
}

QPointer<TErrorMemoWnd>& TErrorMemoWnd::Current() {
    static QPointer<TErrorMemoWnd> window;
    return window;
}

TErrorMemoWnd& TErrorMemoWnd::Open(QWidget* owner) {
    if (!Current()) Current() = new TErrorMemoWnd(owner ? owner : Owner().data());
    return *Current();
}

void TErrorMemoWnd::SetOwner(QWidget* mainWindow) {
    Owner() = mainWindow;
}

TWindowErrorCheck::TWindowErrorCheck(const std::string& title, bool sortingEnabled,
                                     const std::string& topLabel) {
    TErrorMemoWnd& window = TErrorMemoWnd::Open();
    window.setWindowTitle(ShownText(title));
    window.Clear();
    window.ShowSorting(sortingEnabled);
    window.SetTopLabel(topLabel);
}

void TWindowErrorCheck::SetFocus() {
    if (TErrorMemoWnd::Current()) TErrorMemoWnd::Current()->activateWindow();
}

void TWindowErrorCheck::AddFinding(const std::string& type, int, int node,
                                   const std::string& text) {
    TErrorMemoWnd::Open().Add(type, node, text);
}

void TWindowErrorCheck::ShowSorting(bool shown) {
    if (TErrorMemoWnd::Current()) TErrorMemoWnd::Current()->ShowSorting(shown);
}
