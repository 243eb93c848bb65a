#pragma once
#include "Event.h"
#include "SqlConnection.h"
#include <optional>
#include <QTableView>

struct SqlColumn {
    // a Check cell is a box that a click or the space bar toggles
    enum class Kind { Text, Whole, Real, Check };

    std::string field;
    QString title;
    double share = 0; // of the grid's width, against the other columns'. When all are 0, the
                      // columns fit their texts
    Qt::Alignment alignment = Qt::AlignLeft;
    Kind kind = Kind::Text;
    bool editable = false;
    bool hidden = false;
    int decimals = 2;                             // of Real
    double min = -1e15, max = 1e15;               // of a number that is typed
    int length = 32767;                           // of a text that is typed
    QString suffix{};                             // "%"
    bool summed = false;                          // in the footer
    std::function<QString(const SqlRow&)> text{}; // in place of the kind's own
};

struct SqlCellLook {
    QColor ink{}, fill{}; // invalid: the grid's own
    bool bold = false;
    bool locked = false; // although its column is editable
};

// A table over the rows of a query; texts are UTF-8. It holds a copy of the rows and never writes
// to the database itself: an edit goes to OnPost, then the rows are fetched anew. The current row
// and the selection follow their ids through that.
//
//     grid->SetColumns({{"Name", "Driveway", 3},
//                       {.field = "Percent", .title = "%", .kind = Real, .editable = true}});
//     grid->SetQuery([&] { return db.Query("SELECT * FROM Driveway WHERE DevID = ?1", id); },
//                    "RecID");
//     grid->OnPost = [&](const SqlRow& row, const SqlColumn&, const SqlValue& value) {
//         SetPercent(row.Int("RecID"), value);
//     };
class SqlGrid : public QTableView {
public:
    explicit SqlGrid(QWidget* parent = nullptr);

    void SetColumns(std::vector<SqlColumn> columns);
    // Fetches the rows at once. A filter is part of the query. Without an id field a row is known
    // by its position.
    void SetQuery(std::function<std::vector<SqlRow>()> query, std::string idField = "");
    void SetRows(std::vector<SqlRow> rows, std::string idField = ""); // that no query gives
    void Reload();
    void SetEmptyText(const QString& text);
    void SetSortable(bool on); // by a click on a title
    void ShowFooter(bool on);
    void PostEdit(); // of the cell that is being typed in; call it before reading the database

    const std::vector<SqlRow>& Rows() const; // in the order shown
    std::optional<SqlRow> Current() const;
    std::vector<SqlRow> Selected() const;
    bool Locate(const SqlValue& id); // makes its row the current one
    QString CellText(int row, int column) const;
    double Sum(int column) const;
    int HeightFor(int rows) const; // with title, footer and frame

    std::function<void(const SqlRow& before, const SqlColumn& column, const SqlValue& value)>
        OnPost;
    std::function<SqlCellLook(const SqlRow&, const SqlColumn&)> OnCellLook;
    // An editor of the caller's for a cell, or null for the usual one. Its user property is what
    // gets posted.
    std::function<QWidget*(QWidget* parent, const SqlRow&, const SqlColumn&)> OnCellEditor;
    // May change the text of a footer's cell, which is the sum or empty, and its look.
    std::function<void(const SqlColumn&, double sum, QString& text, SqlCellLook& look)>
        OnFooterCell;
    Event<> CurrentRowChanged; // to another id, by the user or by a reload
    Event<SqlRow, int> CellClicked, CellDoubleClicked;

    using QTableView::edit;

protected:
    bool edit(const QModelIndex& cell, EditTrigger trigger, QEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;

private:
    class Model;
    class Delegate;
    class Footer;
    SqlValue IdOf(const SqlRow& row, int position) const;
    int RowOf(const SqlValue& id) const;
    void Post(const QModelIndex& cell, const SqlValue& value);
    void Toggle(const QModelIndex& cell);
    void Paste(); // into the current cell, as if it were typed
    void AnnounceCurrentRow();
    void KeepInSight(const QModelIndex& cell);
    void MeasureColumns();
    void FitColumns();

    Model* table;
    Footer* footer;
    std::function<std::vector<SqlRow>()> fetch;
    std::string idField;
    QString emptyText;
    std::vector<int> textWidths; // of the columns
    int sortColumn = -1;
    Qt::SortOrder sortOrder = Qt::AscendingOrder;
    SqlValue announcedId;
    QPersistentModelIndex clickedCell;
    bool reloading = false, arranging = false;
};

// Rows for a grid that come from no query.
std::vector<SqlRow> MakeSqlRows(std::vector<std::string> columns,
                                std::vector<std::vector<SqlValue>> values);
