#include "PonErrorLogFrm.h"
#include "StoredText.h"
#include <QHBoxLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QPushButton>
#include <QStyledItemDelegate>
#include <QTextDocument>

namespace {

constexpr int kMostLines = 301;

// A line is as high as its text in the width of its column; a tree's own are one text line high.
class WrappedLines : public QStyledItemDelegate {
public:
    explicit WrappedLines(QTreeWidget& tree) : QStyledItemDelegate(&tree), list(tree) {
        connect(tree.header(), &QHeaderView::sectionResized, &tree, &QTreeWidget::doItemsLayout);
    }
    QSize sizeHint(const QStyleOptionViewItem& given, const QModelIndex& cell) const override {
        QStyleOptionViewItem option = given;
        option.rect.setSize({list.columnWidth(cell.column()), 1});
        return QStyledItemDelegate::sizeHint(option, cell);
    }

private:
    const QTreeWidget& list;
};

} // namespace

TErrLogWnd::TErrLogWnd(QWidget* owner) : QWidget(owner, Qt::Tool), ListBox1(new QTreeWidget) {
    setWindowTitle("Activity Log");
    setAttribute(Qt::WA_ShowWithoutActivating); // a notice must not take the keys from what the
                                                // user is doing
    resize(485, 226);
    if (owner) move(owner->frameGeometry().center() - rect().center());

    ListBox1->setColumnCount(2);
    ListBox1->setHeaderHidden(true);
    ListBox1->setRootIsDecorated(false);
    ListBox1->setWordWrap(true); // a reason can be read to its end
    ListBox1->setItemDelegate(new WrappedLines(*ListBox1));
    ListBox1->setFrameShape(QFrame::NoFrame);
    ListBox1->setColumnWidth(0, fontMetrics().horizontalAdvance(QString(11, 'A')));

    auto* buttons = new QHBoxLayout;
    buttons->setContentsMargins(8, 8, 8, 8);
    buttons->setSpacing(8);
    const auto add = [&](const char* caption, const char* hint, auto action) {
        auto* button = new QPushButton(caption);
        button->setToolTip(hint);
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, action);
        buttons->addWidget(button);
    };
    add("Save &As...", "Save the network under another name", [this] { Q_EMIT SaveAsRequested(); });
    add("&Resume", "Close this window and go on (Esc)", [this] { hide(); });
    add("&Quit", "Close the program", [this] { Q_EMIT QuitRequested(); });
    add("&Clear", "Empty the list", [this] { Clear(); });
    buttons->addStretch();

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(0);
    rows->addLayout(buttons);
    rows->addWidget(ListBox1, 1);
}

void TErrLogWnd::AddErr(const std::string& category, const std::string& text) {
    if (Count() >= kMostLines) delete ListBox1->takeTopLevelItem(0);
    // A text of several lines stays one line of the list; the whole of it stands in the tooltip.
    auto* line = new QTreeWidgetItem(ListBox1, {ShownText(category), ShownText(text).simplified()});
    line->setToolTip(1, Qt::convertFromPlainText(ShownText(text)));
    line->setData(1, Qt::UserRole, ShownText(text));
    ListBox1->setCurrentItem(line);
    ListBox1->scrollToItem(line);
}

QString TErrLogWnd::Line(int index) const {
    const QTreeWidgetItem* line = ListBox1->topLevelItem(index);
    return line->text(0) + "\t" + line->data(1, Qt::UserRole).toString();
}

void TErrLogWnd::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape)
        hide();
    else
        QWidget::keyPressEvent(event);
}
