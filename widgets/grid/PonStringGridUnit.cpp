#include "PonStringGridUnit.h"
#include "CellText.h"

namespace {

const std::string kNoText;
constexpr int kTextInset = 2; // pixels between a cell's edge and its text

} // namespace

// ---- the texts of a row ----

const std::string& TStringSparseList::Get(int index) const {
    const TStrItem* item = FList.Get(index);
    return item ? item->FString : kNoText;
}

TCellObject TStringSparseList::GetObject(int index) const {
    const TStrItem* item = FList.Get(index);
    return item ? item->FObject : nullptr;
}

void TStringSparseList::Put(int index, std::string text) {
    TStrItem* item = FList.Get(index);
    if (text.empty() && (!item || !item->FObject))
        FList.Put(index, nullptr);
    else if (item)
        item->FString = std::move(text);
    else
        FList.Put(index, std::make_unique<TStrItem>(TStrItem{nullptr, std::move(text)}));
    Changed();
}

void TStringSparseList::PutObject(int index, TCellObject object) {
    if (TStrItem* item = FList.Get(index))
        item->FObject = std::move(object);
    else if (object)
        FList.Put(index, std::make_unique<TStrItem>(TStrItem{std::move(object), {}}));
    Changed();
}

void TStringSparseList::Insert(int index, std::string text) {
    FList.Insert(index, std::make_unique<TStrItem>(TStrItem{nullptr, std::move(text)}));
    Changed();
}

void TStringSparseList::Delete(int index) {
    FList.Delete(index);
    Changed();
}

void TStringSparseList::Exchange(int a, int b) {
    FList.Exchange(a, b);
    Changed();
}

void TStringSparseList::Move(int from, int to) {
    FList.Move(from, to);
    Changed();
}

void TStringSparseList::Clear() {
    FList.Clear();
    Changed();
}

// ---- one line as a list ----

int TStringGridStrings2::Count() const {
    return FIsRow ? FGrid.ColCount() : FGrid.RowCount();
}

const std::string& TStringGridStrings2::Get(int position) const {
    const TGridCoord cell = CellAt(position);
    return FGrid.GetCells(cell.X, cell.Y);
}

void TStringGridStrings2::Put(int position, const std::string& text) {
    const TGridCoord cell = CellAt(position);
    FGrid.SetCells(cell.X, cell.Y, text);
}

int TStringGridStrings2::Add(const std::string& text) {
    for (int position = 0; position < Count(); ++position) {
        if (!Get(position).empty()) continue;
        Put(position, text);
        return position;
    }
    return -1;
}

void TStringGridStrings2::Assign(std::span<const std::string> source) {
    FGrid.BeginUpdate();
    for (int position = 0; position < std::min(Count(), static_cast<int>(source.size()));
         ++position)
        Put(position, source[position]);
    FGrid.EndUpdate();
}

void TStringGridStrings2::Clear() {
    FGrid.BeginUpdate();
    for (int position = Count() - 1; position >= 0; --position) {
        const TGridCoord cell = CellAt(position);
        if (FGrid.GetObjects(cell.X, cell.Y)) FGrid.SetObjects(cell.X, cell.Y, nullptr);
        if (!Get(position).empty()) Put(position, {});
    }
    FGrid.EndUpdate();
}

void TStringGridStrings2::Insert(int, const std::string&) {
    throw EInvalidGridOperation2("Cannot insert or delete rows from grid");
}
void TStringGridStrings2::Delete(int) {
    throw EInvalidGridOperation2("Cannot insert or delete rows from grid");
}

// ---- the grid ----

TStringSparseList& TStringGrid2::RowOf(int row) {
    constexpr int kManyRows = 256, kManyCols = 512; // from there on larger sections pay
    if (!FData)
        FData = std::make_unique<TSparseList<TStringSparseList>>(RowCount() > kManyRows ? SPALarge
                                                                                        : SPASmall);
    if (!FData->Get(row))
        FData->Put(
            row, std::make_unique<TStringSparseList>(ColCount() > kManyCols ? SPALarge : SPASmall));
    return *FData->Get(row);
}

const std::string& TStringGrid2::GetCells(int col, int row) const {
    const TStringSparseList* texts = FData ? FData->Get(row) : nullptr;
    return texts ? texts->Get(col) : kNoText;
}

void TStringGrid2::SetCells(int col, int row, const std::string& text) {
    RowOf(row).Put(col, text);
    Refresh(col, row);
}

TCellObject TStringGrid2::GetObjects(int col, int row) const {
    const TStringSparseList* texts = FData ? FData->Get(row) : nullptr;
    return texts ? texts->GetObject(col) : nullptr;
}

void TStringGrid2::SetObjects(int col, int row, TCellObject object) {
    RowOf(row).PutObject(col, std::move(object));
    Refresh(col, row);
}

void TStringGrid2::Refresh(int col, int row) {
    if (FUpdating > 0)
        FNeedsUpdating = true;
    else
        InvalidateCell(col, row);
    if (col == Col() && row == Row() && FEditUpdate == 0) RefreshCellEditor();
}

void TStringGrid2::EndUpdate() {
    if (--FUpdating > 0 || !FNeedsUpdating) return;
    FNeedsUpdating = false;
    InvalidateAll();
}

std::string TStringGrid2::GetEditorText(int col, int row) {
    std::string value = GetCells(col, row);
    if (OnGetEditText) OnGetEditText(col, row, value);
    return value;
}

void TStringGrid2::SetEditorText(int col, int row, const std::string& value) {
    struct Editing { // the editor is not loaded again with what it has just given
        int& depth;
        explicit Editing(int& count) : depth(count) { ++depth; }
        ~Editing() { --depth; }
    } editing(FEditUpdate);
    if (value != GetCells(col, row)) SetCells(col, row, value);
    TDrawGrid2::SetEditorText(col, row, value);
}

void TStringGrid2::PaintCell(QPainter& canvas, int col, int row, const QRect& place,
                             TGridDrawState state) {
    const std::string& text = GetCells(col, row);
    if (FDefaultDrawing && !text.empty())
        DrawCellText(canvas,
                     place.adjusted(kTextInset, FLook.alignment & Qt::AlignTop ? kTextInset : 0,
                                    -kTextInset, 0),
                     FLook.alignment, text);
    TDrawGrid2::PaintCell(canvas, col, row, place, state);
}

void TStringGrid2::ColumnMovedNotify(int from, int to) {
    if (FData)
        FData->ForAll([&](int, TStringSparseList& texts) { return texts.Move(from, to), 0; });
    InvalidateAll();
    TDrawGrid2::ColumnMovedNotify(from, to);
}

void TStringGrid2::RowMovedNotify(int from, int to) {
    if (FData) FData->Move(from, to);
    InvalidateAll();
    TDrawGrid2::RowMovedNotify(from, to);
}
