#include "PonPropForm.h"
#include "Arithmetic.h"
#include "CommonExceptionsUnit.h"
#include "LanesAndSharing.h"
#include "PhaseLists.h"
#include "PonApproachIds.h"
#include "PonNetworkSUnit.h"
#include "PonNodeUnit.h"
#include "PonTIAVolumes.h"
#include "SheetGrid.h"
#include <QGridLayout>
#include <QListWidget>

TPropForm::TPropForm(IMainWindow& main, std::string className, const std::string& title)
    : TChildForm(main), Panel1(new ApproachToolBar(this)), mPropSheet(new TPropSheet(this)),
      mBody(new QGridLayout(this)), mPropFormNetwork(main.FLoadedNetwork),
      mClassName(std::move(className)), listBox1(new QListWidget(this)) {
    setAutoFillBackground(true);
    mBody->setContentsMargins(0, 0, 0, 0);
    mBody->setSpacing(0);
    mBody->addWidget(Panel1, 0, 0, 1, 2);
    mBody->addWidget(mPropSheet, 1, 1);
    mBody->setRowStretch(1, 1);
    mBody->setColumnStretch(1, 1);
    listBox1->hide();
    Panel1->OnGoto = [this](int d) { Guarded([&] { GotoD(d); }); };
    Panel1->OnClose = [this] {
        Guarded([&] { Main.DoOpenPropertyForm(cwMap, -1, 0, true, fvUseCurrent); });
    };

    TPropSheet& sheet = *mPropSheet;
    sheet.SetCells(0, 0, title);
    sheet.SetPicHeight(24);
    sheet.keepsMovements = true;
    sheet.SetDefaultColWidth(MulDiv(48, logicalDpiX(), 96));
    sheet.OnPostChange = [this](int c, int r, int value, const std::string& text) {
        KeepColumn(c);
        Post([&] { DataChanged(c, r, value, text); });
    };
    sheet.OnRevert = [this](int c, int r, int value, const std::string& text) {
        Post([&] { Revert(c, r, value, text); });
    };
    sheet.OnGetStrings = [this](int c, int r, std::vector<std::string>& choices) {
        const SheetRow* row = RowAt(r);
        if (!row || !row->offer || !IsBound()) return;
        const SheetCell cell = CellOf(c);
        if (row->Applies(cell)) choices = row->offer(cell);
    };
    sheet.OnIsInRange = [this](int c, int r, int value) { return IsInRange(c, r, value); };
    sheet.OnChangeBlock = [this](const std::function<void()>& change) { ChangeBlock(change); };
    sheet.OnDrawCell = [this](QPainter& canvas, int c, int, int item, const QRect& place,
                              bool selected) {
        DrawLanesAndSharingItem(canvas, c, item, place, selected);
    };
    sheet.OnCopyPic = [this](const QRect& place, QPainter& canvas, int picture) {
        PaintPic(canvas, place, picture);
    };
    sheet.OnSelectCell = [this](int c, int r, bool&) { CellSelected(c, r); };
    sheet.OnDisplayTip = [this](const std::string& tip) { DisplayTip(tip); };
    sheet.OnDblClick = [this] { Guarded([&] { ctlDblClick(); }); };
    sheet.OnMouseClick = [this](int c, int r, int button) {
        Guarded([&] { PropMouseClick(c, r, button); });
    };
    sheet.OnChoiceKey = [this](int c, int, int choice, char character) {
        return LanesAndSharingAfterKey(SharesOf(c), choice, character);
    };
    sheet.OnChoiceText = [this](int c, int, int choice) {
        return LanesAndSharingText(DecodeLanesAndSharing(SharesOf(c), choice));
    };
    connect(listBox1, &QListWidget::itemActivated, this,
            [this] { Guarded([&] { ListBoxDblClick(); }); });
    listBox1->installEventFilter(this);
}

// ---- binding ----

TCNode* TPropForm::Node() const {
    return mPropFormNetwork && mPropFormNodeId > 0 ? mPropFormNetwork->NetNode(mPropFormNodeId)
                                                   : nullptr;
}

std::string TPropForm::SetNodeApproachNetwork(int node, int approach, TSNetwork* network) {
    if (node == 0) return {};
    mPropSheet->DropInput(); // what the main window did not store belonged to the former node
    mPropFormNetwork = network;
    mPropFormNodeId = node;
    mPropFormApproachId = approach;
    SetAlign(approach > 0 ? alNone : alClient);
    Main.FChildFormIsFullScreen = approach <= 0;
    for (TPropForm* inner : mEmbedded) {
        inner->mPropSheet->DropInput();
        inner->setVisible(approach <= 0);
    }
    if (approach > 0) TimingsSetFocus(*this);
    std::fill_n(mToAddUTurns.begin() + 1, 9, false);
    UpdateData();
    UpdateToolBar();
    return {};
}

void TPropForm::FormPrepare(IMainWindow& main) {
    const int node = main.DoGetCurrentI(), approach = main.DoGetCurrentD();
    main.DoClearCoords();
    SetNodeApproachNetwork(node, approach, main.FLoadedNetwork);
    main.DoSetCurFormType(PropFormType());
    CellSelected(mPropSheet->Col(), mPropSheet->Row());
    mPropSheet->setFocus();
}

void TPropForm::UpdateUI() {
    if (mPropFormNodeId == 0) return;
    const NetworkChangeEnumsSet changes = mPropFormNetwork->mNetworkChangedFlags;
    const TCNode* node = Node();
    if (changes.HasAny({NET_CHANGED_DELETED_NODE, NET_CHANGED_NEW_OR_OLD}) || !node ||
        (mPropFormApproachId > 0 && node->GetAdjacentNodeId(mPropFormApproachId) == 0)) {
        mPropFormNodeId = 0;
        Main.DoOpenPropertyForm(cwMap, 0, 0, false, fvSidePanel);
        return;
    }
    UpdateData();
}

void TPropForm::SaveData() {
    mPropSheet->PostInput();
    for (TPropForm* inner : mEmbedded)
        if (!inner->isHidden()) inner->SaveData();
}

// ---- sheets within a sheet ----

void TPropForm::Embed(TPropForm* inner, Place place) {
    mEmbedded.push_back(inner);
    inner->mOwnerSheet = this;
    inner->SetAlign(alNone);
    inner->Panel1->hide();
    if (place == Place::Left)
        mBody->addWidget(inner, 1, 0, 2, 1);
    else
        mBody->addWidget(inner, 2, 1);
    inner->show();
    inner->mPropSheet->OnEnter = [this, inner] { TimingsSetFocus(*inner); };
    mPropSheet->OnEnter = [this] { TimingsSetFocus(*this); };
    mPropSheet->OnEnterGrid = [this] { SaveData(); };
    TimingsSetFocus(*this);
}

void TPropForm::FillEmbedded() {
    for (TPropForm* inner : mEmbedded) {
        if (inner->isHidden()) continue;
        inner->mPropFormNetwork = mPropFormNetwork;
        inner->SetLocalI(mPropFormNodeId);
        inner->UpdateData();
    }
}

// One of the grids takes the keys and shows its tips.
void TPropForm::TimingsSetFocus(const TPropForm& focused) {
    mPropSheet->SetHasFocus(&focused == this);
    for (TPropForm* inner : mEmbedded) inner->mPropSheet->SetHasFocus(&focused == inner);
}

void TPropForm::UseNodeColours() {
    constexpr Colour kLightYellow = 0xA8EBFF;
    mPropSheet->RowZeroCol = mPropSheet->EvenRowCol = kLightYellow;
}

// ---- columns ----

// A U-turn stands there once it is used or asked for; detectors need lanes.
bool TPropForm::ShowsMovement(eChildWindow propType, TCNode& node, int approach,
                              int movement) const {
    const TCApproach& leg = *node.GetApproach(approach);
    const TCLaneGroup* group = leg.GetLaneGroup(movement);
    if (!group) return false;
    if (propType == cwDetector)
        return group->mLaneGroupLanesNumber != 0 || movement == leg.FindPrimeDirection();
    const bool hidesUTurns = propType == cwLane || propType == cwVolume || propType == cwTiming ||
                             propType == cwSimulate;
    if (!hidesUTurns || movement != LN_U_TURN) return true;
    return CarriesTraffic(*group) || leg.IsLaned(movement) || mToAddUTurns[approach];
}

void TPropForm::SetupColumns(eChildWindow propType) {
    TCNode& node = *Node();
    std::vector<TColInfo> columns;
    for (int place = 1; place <= 9; ++place) {
        const int approach = ApproachIdAtColumn(place);
        if (node.GetAdjacentNodeId(approach) == 0 ||
            (mPropFormApproachId > 0 && approach != mPropFormApproachId))
            continue;
        if (node.IsIntersection()) {
            for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
                if (ShowsMovement(propType, node, approach, movement))
                    columns.push_back(
                        {approach, movement, MovementName(approach, movement),
                         TurnMovementId(approach,
                                        node.GetLG(approach, movement)->mDestinationApproachId)});
        } else if (propType == cwLane || propType == cwSimulate) {
            columns.push_back({approach, LN_THRU, MovementName(approach, LN_THRU),
                               TurnMovementId(approach, OppositeApproach(approach))});
        }
    }
    if (propType == cwTiming && node.IsSignal() && mPropFormApproachId <= 0) {
        columns.push_back({kPedColumnId, 0, "PED", 5});
        columns.push_back({kHoldColumnId, 0, "HOLD", 15});
    }
    SetColumns(columns);
}

void TPropForm::SetColumns(const std::vector<TColInfo>& columns) {
    ::SetColumns(*mPropSheet, columns);
}

SheetCell TPropForm::CellOf(int col) const {
    SheetCell cell{*mPropFormNetwork,
                   Node(),
                   col,
                   mPropSheet->GetColApproachId(col),
                   mPropSheet->GetColDirection(col),
                   mPropSheet->GetColParameter(col)};
    if (cell.node) cell.approach = cell.node->GetApproach(cell.approachId);
    if (cell.approach) cell.group = cell.approach->GetLaneGroup(cell.movement);
    return cell;
}

ShareDirections TPropForm::SharesOf(int col) const {
    const SheetCell cell = CellOf(col);
    return ShareDirectionsOf(cell.approach, cell.movement);
}

// ---- filling ----

const SheetRow* TPropForm::RowAt(int row) const {
    return row >= 1 && row <= std::ssize(mRows) ? &mRows[row - 1] : nullptr;
}

void TPropForm::SetupRows() {
    const int formerRow = mPropSheet->Row();
    const std::string selected = RowAt(formerRow) ? RowAt(formerRow)->label : std::string();
    mRows = Rows();
    const std::string& refusal = mOwnerSheet ? mOwnerSheet->mRefusal : mRefusal;
    for (SheetRow& row : mRows)
        if (!refusal.empty() && row.type == riOutput) row.show = {};
    SetRows(*mPropSheet, mRows, mPropFormNetwork->mIsMetric);
    if (TRowInfo lanes = mPropSheet->RowInfo(1); lanes.RowType == riComboEx) {
        for (int col = 0; col < mPropSheet->ColCount(); ++col)
            lanes.ComboEXChoices.push_back(col > 0 ? CountLanesAndSharing(SharesOf(col)) : 1);
        mPropSheet->SetRowInfo(std::move(lanes), 1);
    }

    // Among other rows the cursor stays on its setting.
    if (selected.empty() || (RowAt(formerRow) && RowAt(formerRow)->label == selected) ||
        mPropSheet->Col() < 1)
        return;
    const auto same = std::ranges::find(mRows, selected, &SheetRow::label);
    if (same != mRows.end()) mPropSheet->SetRow(static_cast<int>(same - mRows.begin()) + 1);
}

void TPropForm::resizeEvent(QResizeEvent* event) {
    TChildForm::resizeEvent(event);
    if (mOwnerSheet) FitToPanel(); // a scroll bar may have come or gone
}

bool TPropForm::IsInRange(int col, int row, int value) const {
    const SheetRow* setting = RowAt(row);
    if (!setting || !setting->floor || !IsBound()) return true;
    const SheetCell cell = CellOf(col);
    return !setting->Applies(cell) || value >= setting->floor(cell).value_or(value);
}

void TPropForm::TakeWidthOfGrid() {
    const int wanted = mPropSheet->ExternalWidth(height());
    if (minimumWidth() == wanted && maximumWidth() == wanted) return;
    setFixedWidth(wanted);
    mBody->invalidate(); // a window that is just being shown tells its layout one size only
}

// One approach beside the map takes just the room that its grid needs.
void TPropForm::FitToPanel() {
    if (mOwnerSheet) { // at the owner's left it is as wide as its grid
        if (mOwnerSheet->mBody->itemAtPosition(1, 0) &&
            mOwnerSheet->mBody->itemAtPosition(1, 0)->widget() == this)
            TakeWidthOfGrid();
        return;
    }
    if (Align() != alNone || !Main.ChildFormPanel || isWindow()) return;
    const int above = Panel1->isVisibleTo(this) ? Panel1->height() : 0;
    const int height =
        std::min(mPropSheet->ExternalHeight() + above, Main.ChildFormPanel->height());
    setGeometry(0, 0, mPropSheet->ExternalWidth(height - above), height);
}

void TPropForm::UpdateData() {
    ++mFills;
    if (!IsBound()) return;
    try {
        Calculate();
        {
            const TSheetSetUp setUp(*mPropSheet);
            TGridCell chosen = Main.DoGetCurrentCell();
            const int formerRow = mPropSheet->Row();
            SetupColumns(PropFormType());
            SetupRows();
            // Where the new columns push the cursor aside, the user's choice stays what it was.
            // When the chosen setting has moved to another row, the choice follows it.
            if (SharesCursor()) {
                if (chosen.row == formerRow) chosen.row = mPropSheet->Row();
                Main.DoSetCurrentCell(chosen);
            }
            FillCells(*mPropSheet, mRows, [this](int col) { return CellOf(col); });
            FitToPanel();
            SetActiveCellToCurrent();
        }
        try {
            Filled();
        } catch (const ArithmeticError& problem) {
            ReportNotCalculated("Node #" + std::to_string(mPropFormNodeId), problem);
        }
        FillEmbedded();
    } catch (std::exception& error) { RaisePreparedException(error, mClassName + ".UpdateData"); }
}

// ---- edits ----

// A U-turn that is emptied keeps its column until the sheet is opened anew: else the other
// movements would move under the cursor, and the next number land at the wrong one.
void TPropForm::KeepColumn(int col) {
    if (mPropSheet->GetColDirection(col) == LN_U_TURN)
        mToAddUTurns.at(mPropSheet->GetColApproachId(col)) = true;
}

// An edit is followed by one refill: the network's own refresh, or this one when it had none.
void TPropForm::Post(const std::function<void()>& edit) {
    const int fills = mFills;
    Guarded(edit);
    if (mFills == fills && !mChangesBlock) Guarded([&] { UpdateData(); });
}

void TPropForm::ChangeBlock(const std::function<void()>& change) {
    if (!IsBound()) return;
    const int fills = mFills;
    mChangesBlock = true;
    Guarded([&] {
        NetTrans whole(*mPropFormNetwork);
        change();
        whole.end();
    });
    mChangesBlock = false;
    if (mFills == fills) Guarded([&] { UpdateData(); });
}

// What a row does is copied first: the refill that follows an edit replaces the rows.
void TPropForm::DataChanged(int col, int row, int value, const std::string& text) {
    if (!IsBound() || !RowAt(row) || !AllowsEdit(row)) return;
    const SheetRow setting = *RowAt(row);
    const SheetCell cell = CellOf(col);
    if (setting.Applies(cell)) setting.store(cell, {value, text});
}

void TPropForm::Revert(int col, int row, int, const std::string&) {
    if (!IsBound() || !RowAt(row)) return;
    const SheetRow setting = *RowAt(row);
    const SheetCell cell = CellOf(col);
    if (!setting.Applies(cell)) return;
    if (const std::optional<int> floor = setting.floor ? setting.floor(cell) : std::nullopt)
        DataChanged(col, row, *floor, {});
    else if (setting.revert && AllowsEdit(row))
        setting.revert(cell);
    else if (!setting.revert && setting.store.TakesReverts())
        DataChanged(col, row, kBackToComputed, {});
}

// ---- pictures and tips ----

void TPropForm::PaintPic(QPainter& canvas, const QRect& place, int picture) {
    Main.DoCopyPic(place, canvas, picture, true, QPainter::CompositionMode_SourceOver);
}

void TPropForm::DrawLanesAndSharingItem(QPainter& canvas, int col, int item, const QRect& place,
                                        bool selected) const {
    DrawLanesAndSharing(canvas, place, mPropSheet->GetColDirection(col),
                        DecodeLanesAndSharing(SharesOf(col), item), selected);
}

void TPropForm::DisplayTip(const std::string& tip) {
    const std::string& error = (mOwnerSheet ? *mOwnerSheet : *this).mPropFormError;
    error.empty() ? Main.DoSetStatus(tip, 0) : Main.DoSetStatus(error, clRed);
}
