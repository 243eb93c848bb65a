#include "Backstage.h"
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>

namespace {

constexpr int kColumnWidth = 190;

class Entry : public QAbstractButton {
public:
    Entry(const QString& caption, const RibbonScheme& scheme) : scheme(scheme) {
        setText(caption);
        setAccessibleName(caption);
        setFixedHeight(36);
        setFocusPolicy(Qt::TabFocus);
    }

protected:
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Space)
            QAbstractButton::keyPressEvent(event);
        else
            event->ignore(); // the page moves through its column
    }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        if (isChecked())
            painter.fillRect(rect(), scheme.accent.darker(130));
        else if (!text().isEmpty() && isEnabled() && (underMouse() || hasFocus()))
            painter.fillRect(rect(), scheme.accentHover);
        QColor ink = scheme.onAccent;
        if (!isEnabled()) ink.setAlphaF(0.45f);
        painter.setPen(ink);
        if (text().isEmpty()) { // the way back
            const QPointF c(32, height() / 2.0);
            painter.setPen(QPen(ink, 1.6, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
            if (underMouse() || hasFocus()) painter.setBrush(scheme.accentHover);
            painter.drawEllipse(c, 13, 13);
            painter.drawLine(c - QPointF(6, 0), c + QPointF(6, 0));
            painter.drawPolyline(
                QPolygonF{c + QPointF(-1, -5), c + QPointF(-6, 0), c + QPointF(-1, 5)});
        } else {
            painter.drawText(rect().adjusted(22, 0, -8, 0), Qt::AlignLeft | Qt::AlignVCenter,
                             text());
        }
    }

private:
    const RibbonScheme& scheme;
};

} // namespace

Backstage::Backstage(const RibbonScheme& colours, QWidget* window)
    : QWidget(window), scheme(colours), entries(new QVBoxLayout), pages(new QStackedWidget) {
    setFocusPolicy(Qt::StrongFocus);
    auto* column = new QWidget;
    column->setFixedWidth(kColumnWidth);
    column->setLayout(entries);
    entries->setContentsMargins(0, 14, 0, 14);
    entries->setSpacing(0);
    entries->addStretch(1);
    auto* sides = new QHBoxLayout(this);
    sides->setContentsMargins(0, 0, 0, 0);
    sides->setSpacing(0);
    sides->addWidget(column);
    sides->addWidget(pages, 1);

    QAbstractButton* back = AddEntry("");
    back->setFixedHeight(52);
    back->setToolTip("Back");
    back->setAccessibleName("Back");
    connect(back, &QAbstractButton::clicked, this, &QWidget::hide);
    window->installEventFilter(this);
    hide();
}

QAbstractButton* Backstage::AddEntry(const QString& caption) {
    auto* entry = new Entry(caption, scheme);
    entries->insertWidget(entries->count() - 1, entry);
    buttons.push_back(entry);
    return entry;
}

void Backstage::AddCommand(RibbonItem* item) {
    QAbstractButton* entry = AddEntry(item->Caption());
    const auto follow = [entry, item] {
        entry->setEnabled(item->isEnabled());
        entry->setToolTip(item->ToolTip());
    };
    connect(item, &QAction::changed, entry, follow);
    follow();
    connect(entry, &QAbstractButton::clicked, this, [this, item] {
        hide();
        item->trigger();
    });
}

void Backstage::AddPage(const QString& caption, QWidget* page) {
    const int index = pages->addWidget(page);
    QAbstractButton* entry = AddEntry(caption);
    entry->setCheckable(true);
    pageButtons.push_back(entry);
    connect(entry, &QAbstractButton::clicked, this, [this, index] { ShowPage(index); });
}

void Backstage::AddSeparator() {
    auto* line = new QFrame;
    line->setFixedHeight(1);
    line->setStyleSheet("background:rgba(255,255,255,70)");
    entries->insertSpacing(entries->count() - 1, 8);
    entries->insertWidget(entries->count() - 1, line);
    entries->insertSpacing(entries->count() - 1, 8);
}

void Backstage::ShowPage(int index) {
    pages->setCurrentIndex(index);
    for (std::size_t i = 0; i < pageButtons.size(); ++i)
        pageButtons[i]->setChecked(static_cast<int>(i) == index);
}

void Backstage::Open() {
    ShowPage(0);
    if (!HoldsFocus()) formerFocus = window()->focusWidget();
    setGeometry(parentWidget()->rect());
    show();
    raise();
    pageButtons.empty() ? setFocus() : pageButtons.front()->setFocus();
}

// The user goes on where they were; the cell that had the focus may have closed meanwhile.
void Backstage::hideEvent(QHideEvent* event) {
    QWidget* heir = formerFocus;
    while (heir && (!heir->isVisible() || heir->focusPolicy() == Qt::NoFocus))
        heir = heir->parentWidget();
    if (heir && HoldsFocus() && !event->spontaneous()) heir->setFocus();
    QWidget::hideEvent(event);
}

bool Backstage::HoldsFocus() const {
    const QWidget* focused = window()->focusWidget();
    return focused == this || isAncestorOf(focused);
}

void Backstage::SetScheme(const RibbonScheme& value) {
    scheme = value;
    update();
}

void Backstage::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    painter.fillRect(0, 0, kColumnWidth, height(), scheme.accent);
}

void Backstage::MoveFocus(int step) {
    const auto count = std::ssize(buttons);
    const auto focused = std::ranges::find(buttons, window()->focusWidget()) - buttons.begin();
    if (focused == count) return; // a page's list has come to its end
    for (auto next = focused + step; next >= 0 && next < count; next += step)
        if (buttons[next]->isEnabled()) return buttons[next]->setFocus();
}

void Backstage::keyPressEvent(QKeyEvent* event) {
    auto* entry = dynamic_cast<Entry*>(window()->focusWidget());
    switch (event->key()) {
    case Qt::Key_Escape: return hide();
    case Qt::Key_Up: return MoveFocus(-1);
    case Qt::Key_Down: return MoveFocus(1);
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Right:
        if (!entry || (event->key() == Qt::Key_Right && !entry->isCheckable())) return;
        entry->click();
        if (entry->isCheckable()) pages->currentWidget()->setFocus();
        return;
    default: QWidget::keyPressEvent(event);
    }
}

bool Backstage::eventFilter(QObject* watched, QEvent* event) {
    if (watched == parentWidget() && event->type() == QEvent::Resize && isVisible())
        setGeometry(parentWidget()->rect());
    return QWidget::eventFilter(watched, event);
}
