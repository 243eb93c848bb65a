#include "LanesAndSharing.h"
#include "PonApproachIds.h"
#include "PonNetsetFrm.h"
#include "PonNetworkSUnit.h"
#include "PonNodeUnit.h"
#include "PonPropForm.h"
#include "PonPropInputs.h"
#include "Prompts.h"
#include <QApplication>
#include <QCursor>
#include <QListWidget>

namespace {

constexpr char kRealignText[] =
    "This feature is used to rename an approach direction.\n"
    "It is normally only used to make a diagonal approach into an ortho direction.\n"
    "This feature should not be used to \"rotate\" the alignment of an entire intersection!\n"
    "To reset an approach to its \"natural\" direction, set its direction to Free.";

} // namespace

// ---- the cell that the sheets share ----

void TPropForm::CellSelected(int col, int row) {
    if (!SharesCursor() || col < 1 || col >= mPropSheet->ColCount()) return;
    TGridCell cell = Main.DoGetCurrentCell();
    if (mPropSheet->GetColApproachId(col) != 0)
        cell = {mPropSheet->GetColApproachId(col), mPropSheet->GetColDirection(col)};
    cell.row = row;
    Main.DoSetCurrentCell(cell);
}

// The column of this movement, or of the approach's through movement, or any of the approach's.
int TPropForm::ColumnOf(int approach, int movement) const {
    int exact = 0, through = 0, any = 0;
    for (int col = 1; col < mPropSheet->ColCount(); ++col) {
        if (mPropSheet->GetColApproachId(col) != approach) continue;
        any = col;
        if (mPropSheet->GetColDirection(col) == LN_THRU) through = col;
        if (mPropSheet->GetColDirection(col) == movement && exact == 0) exact = col;
    }
    for (const int found : {exact, through, any})
        if (found != 0) return found;
    return std::min(1, mPropSheet->ColCount() - 1);
}

void TPropForm::SetActiveCellToCurrent() {
    if (!SharesCursor()) return;
    const TGridCell cell = Main.DoGetCurrentCell();
    const int col = ColumnOf(cell.approach, cell.laneGroup);
    const int row = std::clamp(cell.row, 1, std::max(mPropSheet->RowCount() - 1, 1));
    if (col >= 1 && (col != mPropSheet->Col() || row != mPropSheet->Row()))
        mPropSheet->FocusCellAt(col, row, true);
}

// A setting of the whole approach stands in only one of its columns, so all of them are searched. A
// cell with a value is preferred to an empty one.
void TPropForm::GoToSetting(int approach, int movement, const std::vector<std::string>& settings) {
    std::vector<int> columns{ColumnOf(approach, movement)};
    if (columns.front() < 1) return;
    for (int col = 1; col < mPropSheet->ColCount(); ++col)
        if (mPropSheet->GetColApproachId(col) == approach) columns.push_back(col);
    const auto find = [&](bool withValue) {
        for (const std::string& setting : settings)
            for (int row = 1; row < mPropSheet->RowCount(); ++row) {
                if (!mPropSheet->RowInfo(row).RowLabel.starts_with(setting)) continue;
                for (const int col : columns)
                    if (withValue ? !mPropSheet->GetCells(col, row).empty()
                                  : mPropSheet->CellState(col, row) != csDisabled)
                        return TGridCoord{col, row};
            }
        return TGridCoord{};
    };
    TGridCoord cell = find(true);
    if (cell.X == 0) cell = find(false);
    if (cell.X == 0) cell = {columns.front(), 1};
    mPropSheet->FocusCellAt(cell.X, cell.Y, true);
    mPropSheet->setFocus();
}

// ---- from approach to approach and to the neighbours ----

void TPropForm::UpdateToolBar() {
    const TCNode* node = Node();
    Panel1->ShowApproaches(
        [node](int approach) { return node && node->GetAdjacentNodeId(approach) != 0; },
        mPropFormApproachId);
}

void TPropForm::GotoD(int d) {
    if (d == 5) return Main.DoOpenPropertyForm(cwNodeEdit, mPropFormNodeId, 0, true, fvSidePanel);
    const TCNode* node = Node();
    if (!node || (d > 0 && node->GetAdjacentNodeId(d) == 0)) return;
    const TFormView view = d != 0 || Main.FChildFormIsFullScreen ? fvSidePanel : fvFullScreen;
    Main.DoOpenPropertyForm(Main.DoGetCurFormType(), mPropFormNodeId, d, true, view);
}

// The next leg that leads somewhere; a step is 45 degrees clockwise.
int TPropForm::ApproachAround(int step) const {
    const TCNode* node = Node();
    const int from = mPropSheet->ColCount() > 1
                         ? mPropSheet->GetColApproachId(std::max(mPropSheet->Col(), 1))
                         : 0;
    for (int i = 1; node && i <= 7; ++i) {
        const int approach = RotateApproach(from, i * step);
        if (node->GetAdjacentNodeId(approach) != 0) return approach;
    }
    return 0;
}

void TPropForm::OpenNeighbour(int approach, int direction) {
    const TCNode& node = *Node();
    int next = 0;
    if (node.IsIntersection()) {
        const TCLaneGroup* group = node.GetLG(approach, direction);
        next = group ? group->mDestinationNodeId : 0;
    } else {
        next = node.GetAdjacentNodeId(node.IsBend() ? node.FindClassicThruApproachId(approach)
                                                    : approach);
    }
    if (next > 0) Main.DoOpenPropertyForm(Main.DoGetCurFormType(), next, 0, true, fvFullScreen);
}

void TPropForm::PropMouseClick(int col, int row, int button) {
    SaveData();
    if (!Node() || row != 0 || col < 1 || col >= mPropSheet->ColCount()) return;
    const int direction = mPropSheet->GetColDirection(col);
    if (direction == 0) return;
    listBoxDir = mPropSheet->GetColApproachId(col);
    if (button == 1) ShowRealignList();
    if (button == 0) OpenNeighbour(listBoxDir, direction);
}

// ---- renaming an approach's direction ----

void TPropForm::ShowRealignList() {
    const int forced = Node()->GetApproach(listBoxDir)->mForcedApproachId;
    listBox1->clear();
    listBox1->addItem("Free");
    for (int place = 1; place <= 8; ++place) {
        listBox1->addItem(kApproachNames[ApproachIdAtColumn(place)]);
        if (ApproachIdAtColumn(place) == forced) listBox1->setCurrentRow(place);
    }
    if (forced == 0) listBox1->setCurrentRow(0);
    int width = std::max(mPropSheet->GetColWidths(1),
                         listBox1->sizeHintForColumn(0) + 2 * listBox1->frameWidth());
    int height = 9 * listBox1->sizeHintForRow(0) + 3;
    QPoint at = mapFromGlobal(QCursor::pos());
    at.setY(std::min(at.y(), this->height() - height));
    if (at.y() < 0) {
        at.setY(0);
        height = this->height();
        width += 16;
    }
    listBox1->setGeometry(at.x(), at.y(), width, height);
    listBox1->show();
    listBox1->raise();
    listBox1->setFocus();
}

bool TPropForm::eventFilter(QObject* watched, QEvent* event) {
    if (watched == listBox1 && event->type() == QEvent::FocusOut) listBox1->hide();
    return TChildForm::eventFilter(watched, event);
}

void TPropForm::ListBoxDblClick() {
    const int place = listBox1->currentRow();
    const int forced = place <= 0 ? 0 : ApproachIdAtColumn(place);
    mPropSheet->setFocus();
    listBox1->hide();
    if (DontAskMessageDlg(kRealignText, mtWarning, mbOK | mbCancel, "Realign") != mrOk) return;
    TCApproach* leg = Node() ? Node()->GetApproach(listBoxDir) : nullptr;
    if (!leg) return;
    NetTrans trans(*mPropFormNetwork);
    leg->SetData(forced, itForceDir);
    trans.end();
}

void TPropForm::ctlDblClick() {
    SaveData();
    TNetSettings(this, *mPropFormNetwork).Show(Main.DoGetCurFormType());
    mPropSheet->Reselect();
}

// ---- keys, which the main window hands on before the grid sees them ----

bool TPropForm::GridHasFocus() const {
    const QWidget* focused = QApplication::focusWidget();
    return focused == mPropSheet || mPropSheet->isAncestorOf(focused);
}

void TPropForm::FocusNextGrid() {
    const bool toInner = GridHasFocus() && !mEmbedded.front()->isHidden();
    (toInner ? mEmbedded.front() : this)->mPropSheet->setFocus();
}

void TPropForm::FormKeyDown(uint16_t& key, Shift shift) {
    for (TPropForm* inner : mEmbedded)
        if (key == Key::Enter && inner->GridHasFocus()) return inner->FormKeyDown(key, shift);
    const bool ctrl = shift == Qt::ControlModifier;
    const bool phasing = PropFormType() == cwPhase;
    const auto consume = [&](auto action) {
        key = Key::None;
        action();
    };
    if ((key == Key::Enter && ctrl) || key == Key::F10) return consume([&] { SaveData(); });
    if (key == Key::F9 && !mEmbedded.empty()) return consume([&] { FocusNextGrid(); });
    // which hides the list
    if (key == Key::Escape && listBox1->hasFocus()) return consume([&] { mPropSheet->setFocus(); });
    // Enter ends the cell's edit, whichever of its controls has the focus.
    if (key == Key::Enter && !shift.testFlag(Qt::AltModifier)) {
        if (listBox1->hasFocus()) return consume([&] { ListBoxDblClick(); });
        if (GridHasFocus() && mPropSheet->RowInfo(mPropSheet->Row()).RowType != riMemo)
            return consume([&] { mPropSheet->KeyDown(Key::Enter, shift); });
    }
    if (key == 'U' && ctrl) {
        return consume([&] {
            if (mPropSheet->ColCount() < 2 || mPropSheet->Col() < 1 ||
                mPropSheet->GetColDirection(mPropSheet->Col()) == 0)
                return;
            SaveData(); // the columns move under what is being typed
            bool& shown = mToAddUTurns.at(mPropSheet->GetColApproachId(mPropSheet->Col()));
            shown = !shown;
            UpdateData();
        });
    }
    if (!ctrl || phasing) return;
    if (key >= Key::NumPad0 && key <= Key::NumPad9) {
        const int d = key - Key::NumPad0;
        return consume([&] { GotoD(d); });
    }
    if (key == Key::Comma || key == Key::Period) {
        const int approach = ApproachAround(key == Key::Comma ? 1 : -1);
        return consume([&] {
            if (approach > 0) GotoD(approach);
        });
    }
}

void TPropForm::FormKeyPress(char& character) {
    constexpr char kCtrlU = 21;
    if (character == kCtrlU) character = 0;
}
