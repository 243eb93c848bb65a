#include "SqlGrid.h"
#include "CommonExceptionsUnit.h"
#include "FloatEdit.h"
#include "NumberInput.h"
#include "TypingPlace.h"
#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMetaProperty>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollArea>
#include <QScrollBar>
#include <QStyledItemDelegate>

namespace {

using Kind = SqlColumn::Kind;

constexpr int kCellMargin = 6, kMeasuredRows = 200;
const QColor kSelection(0xcd, 0xe8, 0xda), kLines(0xe0, 0xe4, 0xe8), kTitleFill(0xf1, 0xf4, 0xf6),
    kOddRow(247, 248, 249);

QString NumberText(const SqlColumn& column, double value) {
    return ShownNumber(value, column.kind == Kind::Real ? column.decimals : 0) + column.suffix;
}

QString TextOf(const SqlRow& row, const SqlColumn& column) {
    if (column.text) return column.text(row);
    if (column.kind == Kind::Check || row.IsNull(column.field)) return {};
    if (column.kind != Kind::Text) return NumberText(column, row.Real(column.field));
    return QString::fromStdString(row.Text(column.field)) + column.suffix;
}

// The footer lies in the padding below the rows.
QString GridStyle(int footerHeight) {
    return QString("QTableView{border:1px solid "
                   "%1;padding-bottom:%2px;gridline-color:%3;alternate-background-color:%4}"
                   "QHeaderView::section{background:%5;border:0;border-right:1px solid "
                   "%3;border-bottom:1px solid %1;padding:4px}")
        .arg(kLines.darker(115).name(), QString::number(footerHeight), kLines.name(),
             kOddRow.name(), kTitleFill.name());
}

bool SortsBefore(const SqlValue& a, const SqlValue& b) {
    const auto *left = std::get_if<std::string>(&a), *right = std::get_if<std::string>(&b);
    if (left && right)
        return QString::fromStdString(*left).compare(QString::fromStdString(*right),
                                                     Qt::CaseInsensitive) < 0;
    return left || right ? right != nullptr : SqlRow::ToReal(a) < SqlRow::ToReal(b);
}

} // namespace

class SqlGrid::Model : public QAbstractTableModel {
public:
    explicit Model(SqlGrid* grid) : QAbstractTableModel(grid), grid(*grid) {}
    using QAbstractTableModel::beginResetModel, QAbstractTableModel::endResetModel;

    int rowCount(const QModelIndex& = {}) const override { return static_cast<int>(rows.size()); }
    int columnCount(const QModelIndex& = {}) const override {
        return static_cast<int>(columns.size());
    }

    SqlCellLook LookOf(const QModelIndex& cell) const {
        return grid.OnCellLook ? grid.OnCellLook(rows[cell.row()], columns[cell.column()])
                               : SqlCellLook();
    }
    bool Editable(const QModelIndex& cell) const {
        return cell.isValid() && columns[cell.column()].editable && !LookOf(cell).locked;
    }

    Qt::ItemFlags flags(const QModelIndex& cell) const override {
        const bool typed = Editable(cell) && columns[cell.column()].kind != Kind::Check;
        return QAbstractTableModel::flags(cell) | (typed ? Qt::ItemIsEditable : Qt::NoItemFlags);
    }

    QVariant data(const QModelIndex& cell, int role) const override {
        if (!cell.isValid()) return {}; // asked for the current one of no rows
        const SqlColumn& column = columns[cell.column()];
        if (role == Qt::DisplayRole || role == Qt::EditRole)
            return TextOf(rows[cell.row()], column);
        if (role == Qt::TextAlignmentRole)
            return QVariant::fromValue(column.alignment | Qt::AlignVCenter);
        if (role != Qt::ToolTipRole) return {};
        const QString text = TextOf(rows[cell.row()], column);
        const bool cut = grid.fontMetrics().horizontalAdvance(text) + kCellMargin >
                         grid.columnWidth(cell.column());
        return cut ? "<p>" + text.toHtmlEscaped() + "</p>" : QVariant();
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override {
        if (orientation != Qt::Horizontal || section < 0 || section >= columnCount()) return {};
        if (role == Qt::TextAlignmentRole) {
            const Qt::Alignment side = columns[section].kind == Kind::Check
                                           ? Qt::AlignHCenter
                                           : columns[section].alignment;
            return QVariant::fromValue(side | Qt::AlignVCenter);
        }
        return role == Qt::DisplayRole || role == Qt::ToolTipRole ? columns[section].title
                                                                  : QVariant();
    }

    std::vector<SqlColumn> columns;
    std::vector<SqlRow> rows;

private:
    SqlGrid& grid;
};

class SqlGrid::Delegate : public QStyledItemDelegate {
public:
    explicit Delegate(SqlGrid* grid) : QStyledItemDelegate(grid), grid(*grid) {}

    void paint(QPainter* painter, const QStyleOptionViewItem& given,
               const QModelIndex& cell) const override {
        const SqlCellLook look = grid.table->LookOf(cell);
        const bool selected = given.state & QStyle::State_Selected;
        QStyleOptionViewItem option = given;
        option.state &=
            ~(QStyle::State_Selected | QStyle::State_HasFocus | QStyle::State_MouseOver);
        option.font.setBold(look.bold);
        if (look.ink.isValid()) option.palette.setColor(QPalette::Text, look.ink);
        if (selected || look.fill.isValid())
            painter->fillRect(option.rect, selected ? kSelection : look.fill);
        QStyledItemDelegate::paint(painter, option, cell);
        if (ColumnOf(cell).kind == Kind::Check) PaintBox(*painter, option, cell);
        if (!(given.state & QStyle::State_HasFocus) || !grid.table->Editable(cell)) return;
        painter->setPen(option.palette.color(QPalette::Highlight));
        painter->drawRect(option.rect.adjusted(0, 0, -1, -1));
    }

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&,
                          const QModelIndex& cell) const override {
        const SqlColumn& column = ColumnOf(cell);
        if (QWidget* own =
                grid.OnCellEditor ? grid.OnCellEditor(parent, RowOf(cell), column) : nullptr)
            return own;
        if (column.kind != Kind::Text)
            return new TFloatEdit(column.kind == Kind::Real ? column.decimals : 0, column.min,
                                  column.max, parent);
        auto* edit = new QLineEdit(parent);
        KeepOneValueIn(*edit);
        edit->setMaxLength(column.length);
        return edit;
    }

    void setEditorData(QWidget* editor, const QModelIndex& cell) const override {
        auto* number = dynamic_cast<TFloatEdit*>(editor);
        number ? number->SetValue(RowOf(cell).Real(ColumnOf(cell).field))
               : QStyledItemDelegate::setEditorData(editor, cell);
        editor->setProperty(kFirstValue, Typed(*editor));
    }

    // What was only looked at is not posted: its shown decimals would replace the stored ones.
    void setModelData(QWidget* editor, QAbstractItemModel*,
                      const QModelIndex& cell) const override {
        auto* number = dynamic_cast<TFloatEdit*>(editor);
        if (number && !number->Check()) return;
        if (number) number->SetValue(number->GetValue()); // what is stored is what is shown
        const QVariant typed = Typed(*editor);
        if (typed == editor->property(kFirstValue)) return;
        editor->setProperty(kFirstValue, typed);
        switch (ColumnOf(cell).kind) {
        case Kind::Text: return grid.Post(cell, typed.toString().toStdString());
        case Kind::Real: return grid.Post(cell, typed.toDouble());
        default: return grid.Post(cell, static_cast<int64_t>(typed.toLongLong()));
        }
    }

private:
    static constexpr const char* kFirstValue = "firstValue";

    static QVariant Typed(QWidget& editor) {
        auto* number = dynamic_cast<TFloatEdit*>(&editor);
        return number ? number->GetValue() : editor.metaObject()->userProperty().read(&editor);
    }
    const SqlColumn& ColumnOf(const QModelIndex& cell) const {
        return grid.table->columns[cell.column()];
    }
    const SqlRow& RowOf(const QModelIndex& cell) const { return grid.table->rows[cell.row()]; }

    void PaintBox(QPainter& painter, const QStyleOptionViewItem& option,
                  const QModelIndex& cell) const {
        QStyleOptionButton box;
        const int size = grid.style()->pixelMetric(QStyle::PM_IndicatorWidth);
        box.rect = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, {size, size}, option.rect);
        box.palette = option.palette;
        box.state = (option.state & QStyle::State_Enabled) |
                    (RowOf(cell).Int(ColumnOf(cell).field) ? QStyle::State_On : QStyle::State_Off);
        grid.style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &box, &painter);
    }

    SqlGrid& grid;
};

class SqlGrid::Footer : public QWidget {
public:
    explicit Footer(SqlGrid* grid) : QWidget(grid), grid(*grid) { hide(); }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(rect(), kTitleFill);
        painter.fillRect(0, 0, width(), 1, kLines.darker(115));
        for (int i = 0; i < grid.table->columnCount(); ++i) {
            const SqlColumn& column = grid.table->columns[i];
            if (column.hidden) continue;
            const double sum = column.summed ? grid.Sum(i) : 0;
            QString text = column.summed ? NumberText(column, sum) : QString();
            SqlCellLook look{palette().color(QPalette::Text), {}, true};
            if (grid.OnFooterCell) grid.OnFooterCell(column, sum, text, look);
            const QRect cell(grid.columnViewportPosition(i), 1, grid.columnWidth(i), height() - 1);
            if (look.fill.isValid()) painter.fillRect(cell, look.fill);
            QFont lettering = font();
            lettering.setBold(look.bold);
            painter.setFont(lettering);
            painter.setPen(look.ink);
            painter.drawText(
                cell.adjusted(3, 0, -4, 0),
                static_cast<int>(column.alignment) | Qt::AlignVCenter | Qt::TextDontClip, text);
        }
    }

private:
    SqlGrid& grid;
};

SqlGrid::SqlGrid(QWidget* parent)
    : QTableView(parent), table(new Model(this)), footer(new Footer(this)) {
    setModel(table);
    setItemDelegate(new Delegate(this));
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setEditTriggers(DoubleClicked | SelectedClicked | EditKeyPressed | AnyKeyPressed);
    setTabKeyNavigation(false);
    setWordWrap(false);
    setAlternatingRowColors(true);
    setHorizontalScrollMode(ScrollPerPixel);
    setStyleSheet(GridStyle(0));
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 8);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setSectionsClickable(false);
    horizontalHeader()->setSectionResizeMode(QHeaderView::Fixed);

    connect(horizontalHeader(), &QHeaderView::sortIndicatorChanged, this,
            [this](int column, Qt::SortOrder order) {
                sortColumn = column;
                sortOrder = order;
                Guarded([this] { Reload(); });
            });
    connect(this, &QTableView::clicked, this, [this](QModelIndex cell) {
        const SqlRow row = table->rows[cell.row()];
        Toggle(cell);
        Guarded([&] { CellClicked.Fire(row, cell.column()); });
    });
    connect(this, &QTableView::doubleClicked, this, [this](QModelIndex cell) {
        Guarded([&] { CellDoubleClicked.Fire(table->rows[cell.row()], cell.column()); });
    });
}

// ---- rows and columns ----

void SqlGrid::SetColumns(std::vector<SqlColumn> columns) {
    table->beginResetModel();
    table->columns = std::move(columns);
    table->rows.clear();
    table->endResetModel();
    for (int i = 0; i < table->columnCount(); ++i) setColumnHidden(i, table->columns[i].hidden);
    Reload();
}

void SqlGrid::SetQuery(std::function<std::vector<SqlRow>()> query, std::string id) {
    PostEdit();
    fetch = std::move(query);
    if (std::exchange(idField, std::move(id)) != idField) {
        table->beginResetModel();
        table->rows.clear();
        table->endResetModel();
    }
    Reload();
}

void SqlGrid::SetRows(std::vector<SqlRow> rows, std::string id) {
    SetQuery([rows = std::move(rows)] { return rows; }, std::move(id));
}

SqlValue SqlGrid::IdOf(const SqlRow& row, int position) const {
    return idField.empty() ? SqlValue(int64_t{position}) : row[idField];
}

int SqlGrid::RowOf(const SqlValue& id) const {
    for (int row = 0; row < table->rowCount(); ++row)
        if (IdOf(table->rows[row], row) == id) return row;
    return -1;
}

void SqlGrid::Reload() {
    std::vector<SqlRow> rows = fetch ? fetch() : std::vector<SqlRow>();
    if (sortColumn >= 0 && sortColumn < table->columnCount())
        std::ranges::stable_sort(rows, [this, &field = table->columns[sortColumn].field](
                                           const SqlRow& a, const SqlRow& b) {
            return sortOrder == Qt::AscendingOrder ? SortsBefore(a[field], b[field])
                                                   : SortsBefore(b[field], a[field]);
        });
    // A click that ends the typing in a sorted column is meant for the row under the pointer, so
    // the rows stay in their places until the next sorting.
    if (QApplication::mouseButtons() && !idField.empty())
        std::ranges::stable_sort(rows, {}, [this](const SqlRow& row) {
            return static_cast<unsigned>(RowOf(row[idField])); // new ones come last
        });
    const bool sameRows =
        std::ranges::equal(rows, table->rows, [this](const SqlRow& a, const SqlRow& b) {
            return IdOf(a, 0) == IdOf(b, 0);
        });
    if (sameRows) { // an open editor and the selection stay as they are
        table->rows = std::move(rows);
    } else {
        const QScopedValueRollback quiet(reloading, true);
        const QModelIndex before = currentIndex();
        const SqlValue currentId =
            before.isValid() ? IdOf(table->rows[before.row()], before.row()) : SqlValue();
        std::vector<SqlValue> selectedIds;
        for (const QModelIndex& row : selectionModel()->selectedRows())
            selectedIds.push_back(IdOf(table->rows[row.row()], row.row()));
        table->beginResetModel();
        table->rows = std::move(rows);
        table->endResetModel();
        const int found = RowOf(currentId);
        const int row =
            found >= 0 ? found : std::min(std::max(before.row(), 0), table->rowCount() - 1);
        if (row >= 0)
            setCurrentIndex(table->index(
                row, std::max(before.column(), horizontalHeader()->logicalIndexAt(0))));
        for (const SqlValue& id : selectedIds)
            if (found >= 0)
                selectionModel()->select(table->index(RowOf(id), 0),
                                         QItemSelectionModel::Select | QItemSelectionModel::Rows);
    }
    MeasureColumns();
    viewport()->update();
    footer->update();
    AnnounceCurrentRow();
}

const std::vector<SqlRow>& SqlGrid::Rows() const {
    return table->rows;
}

std::optional<SqlRow> SqlGrid::Current() const {
    return currentIndex().isValid() ? std::optional(table->rows[currentIndex().row()])
                                    : std::nullopt;
}

std::vector<SqlRow> SqlGrid::Selected() const {
    std::vector<SqlRow> rows;
    for (int row = 0; row < table->rowCount(); ++row)
        if (selectionModel()->rowIntersectsSelection(row)) rows.push_back(table->rows[row]);
    return rows;
}

bool SqlGrid::Locate(const SqlValue& id) {
    const int row = RowOf(id);
    if (row >= 0)
        selectionModel()->setCurrentIndex(table->index(row, std::max(currentIndex().column(), 0)),
                                          QItemSelectionModel::ClearAndSelect |
                                              QItemSelectionModel::Rows);
    return row >= 0;
}

QString SqlGrid::CellText(int row, int column) const {
    return TextOf(table->rows.at(row), table->columns.at(column));
}

double SqlGrid::Sum(int column) const {
    double sum = 0;
    for (const SqlRow& row : table->rows) sum += row.Real(table->columns.at(column).field);
    return sum;
}

void SqlGrid::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
    QTableView::currentChanged(current, previous);
    if (reloading) return;
    if (!QApplication::mouseButtons()) KeepInSight(current);
    Guarded([this] { AnnounceCurrentRow(); });
}

// Of a table taller than a small screen keys reach cells beyond the part that its dialog shows.
void SqlGrid::KeepInSight(const QModelIndex& cell) {
    for (QWidget* around = parentWidget(); around; around = around->parentWidget())
        if (auto* area = qobject_cast<QScrollArea*>(around)) {
            const QRect place = visualRect(cell);
            const QPoint middle = viewport()->mapTo(area->widget(), place.center());
            area->ensureVisible(middle.x(), middle.y(), place.width() / 2, place.height());
        }
}

void SqlGrid::AnnounceCurrentRow() {
    const int row = currentIndex().row();
    const SqlValue id = row >= 0 ? IdOf(table->rows[row], row) : SqlValue();
    if (std::exchange(announcedId, id) != id) CurrentRowChanged.Fire();
}

// ---- edits ----

void SqlGrid::Post(const QModelIndex& cell, const SqlValue& value) {
    const SqlRow row = table->rows[cell.row()]; // copies: the handler may reload
    const SqlColumn column = table->columns[cell.column()];
    if (OnPost) Guarded([&] { OnPost(row, column, value); });
    Guarded([this] { Reload(); });
}

void SqlGrid::Toggle(const QModelIndex& cell) {
    if (!table->Editable(cell)) return;
    const SqlColumn& column = table->columns[cell.column()];
    if (column.kind == Kind::Check)
        Post(cell, int64_t{table->rows[cell.row()].Int(column.field) == 0});
}

// A click into the selected row opens its cell at once. Left alone, the table waits whether another
// follows, and takes what is typed meanwhile for the start of a row's name.
bool SqlGrid::edit(const QModelIndex& cell, EditTrigger trigger, QEvent* event) {
    if (trigger != SelectedClicked) return QTableView::edit(cell, trigger, event);
    clickedCell = cell;
    return false;
}

void SqlGrid::mouseReleaseEvent(QMouseEvent* event) {
    QTableView::mouseReleaseEvent(event); // ends every edit that begins in it
    if (const QModelIndex cell = std::exchange(clickedCell, {}); cell.isValid())
        edit(cell, EditKeyPressed, nullptr);
}

void SqlGrid::PostEdit() {
    QWidget* editor = state() == EditingState ? indexWidget(currentIndex()) : nullptr;
    if (!editor) return;
    commitData(editor);
    if (state() == EditingState) closeEditor(editor, QAbstractItemDelegate::NoHint);
}

void SqlGrid::Paste() {
    // a picture would empty the cell
    const bool isText = !QApplication::clipboard()->text().isEmpty();
    if (!isText || !table->Editable(currentIndex())) return;
    edit(currentIndex());
    auto* box = qobject_cast<QLineEdit*>(indexWidget(currentIndex()));
    if (!box) return;
    box->selectAll();
    box->paste();
    PostEdit();
}

void SqlGrid::keyPressEvent(QKeyEvent* event) {
    if (event->matches(QKeySequence::Paste)) return Paste();
    const bool onBox =
        currentIndex().isValid() && table->columns[currentIndex().column()].kind == Kind::Check;
    onBox && event->key() == Qt::Key_Space ? Toggle(currentIndex())
                                           : QTableView::keyPressEvent(event);
}

// ---- look ----

void SqlGrid::SetEmptyText(const QString& text) {
    emptyText = text;
    viewport()->update();
}

void SqlGrid::SetSortable(bool on) {
    horizontalHeader()->setSortIndicator(-1, Qt::AscendingOrder);
    horizontalHeader()->setSectionsClickable(on);
    horizontalHeader()->setSortIndicatorShown(on);
}

void SqlGrid::ShowFooter(bool on) {
    footer->setVisible(on);
    setStyleSheet(GridStyle(on ? verticalHeader()->defaultSectionSize() : 0));
    updateGeometries();
}

int SqlGrid::HeightFor(int rows) const {
    const int title = horizontalHeader()->isHidden() ? 0 : horizontalHeader()->sizeHint().height();
    return title + (rows + !footer->isHidden()) * verticalHeader()->defaultSectionSize() + 2;
}

void SqlGrid::MeasureColumns() {
    textWidths.clear();
    const QFontMetrics metrics = fontMetrics();
    for (const SqlColumn& column : table->columns) {
        int width = metrics.size(0, column.title).width();
        for (int row = 0; column.share <= 0 && row < std::min(table->rowCount(), kMeasuredRows);
             ++row)
            width = std::max(width, metrics.horizontalAdvance(TextOf(table->rows[row], column)));
        textWidths.push_back(std::max(width + 2 * kCellMargin, 28));
    }
    FitColumns();
}

// No column is narrower than its title. Those without a share fit their texts; the room that is
// left goes by the shares.
void SqlGrid::FitColumns() {
    std::vector<int> flexible;
    double room = viewport()->width(), shares = 0;
    const auto& columns = table->columns;
    const bool byShares =
        std::ranges::any_of(columns, [](const SqlColumn& c) { return !c.hidden && c.share > 0; });
    const auto shareOf = [&](int i) { return byShares ? columns[i].share : textWidths[i]; };
    for (int i = 0; i < static_cast<int>(std::min(textWidths.size(), columns.size())); ++i)
        if (!columns[i].hidden) flexible.push_back(i), shares += shareOf(i);
    // the most cramped first
    std::ranges::sort(flexible, {}, [&](int i) { return shareOf(i) / textWidths[i]; });
    for (const int i : flexible) {
        const int width = std::max(
            textWidths[i], shares > 0 ? static_cast<int>(room * shareOf(i) / shares + 1e-6) : 0);
        setColumnWidth(i, width);
        room -= width;
        shares -= shareOf(i);
    }
}

void SqlGrid::updateGeometries() {
    if (arranging) return;
    const QScopedValueRollback once(arranging, true);
    FitColumns();
    QTableView::updateGeometries();
    footer->setGeometry(viewport()->x(), contentsRect().bottom() + 1, contentsRect().width(),
                        verticalHeader()->defaultSectionSize());

    // Where all fits without them, each scroll bar could call for the other for ever. The table
    // view sees to that itself, but it takes the footer's padding for a frame all round.
    int leastWidth = 0;
    for (std::size_t i = 0; i < std::min(textWidths.size(), table->columns.size()); ++i)
        if (!table->columns[i].hidden) leastWidth += textWidths[i];
    const QRect room = contentsRect().marginsRemoved(viewportMargins());
    if (leastWidth <= room.width() && verticalHeader()->length() <= room.height())
        for (QScrollBar* bar : {horizontalScrollBar(), verticalScrollBar()}) bar->setRange(0, 0);
}

void SqlGrid::scrollContentsBy(int dx, int dy) {
    QTableView::scrollContentsBy(dx, dy);
    footer->update();
}

void SqlGrid::paintEvent(QPaintEvent* event) {
    QTableView::paintEvent(event);
    if (!table->rows.empty()) return;
    QPainter painter(viewport());
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap, emptyText);
}

std::vector<SqlRow> MakeSqlRows(std::vector<std::string> columns,
                                std::vector<std::vector<SqlValue>> values) {
    const auto names = std::make_shared<const std::vector<std::string>>(std::move(columns));
    std::vector<SqlRow> rows;
    for (std::vector<SqlValue>& row : values) rows.emplace_back(names, std::move(row));
    return rows;
}
