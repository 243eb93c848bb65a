#include "PonPropForm.h"
#include "Arithmetic.h"
#include "CommonExceptionsUnit.h"
#include "LanePictures.h"
#include "LanePictureStrip.h"
#include "PhaseLists.h"
#include "PonApproachIds.h"
#include "PonNetworkSUnit.h"
#include "PonNodeUnit.h"
#include "QPainterDevice.h"
#include <QGridLayout>
#include <QListWidget>

namespace {

constexpr int kMostLanes = 8;

int WaysOfSharing(const ShareDirections& shares) {
    return (shares.right ? 2 : 1) * (shares.left ? 2 : 1);
}

} // namespace

int CountLanesAndSharing(const ShareDirections& shares) {
    return kMostLanes * WaysOfSharing(shares) + 1;
}

int EncodeLanesAndSharing(const ShareDirections& shares, const LanesAndSharing& choice) {
    if (choice.lanes <= 0) return 0;
    int way = shares.left && choice.left ? 1 : 0;
    if (shares.right) way = way * 2 + (choice.right ? 1 : 0);
    return (choice.lanes - 1) * WaysOfSharing(shares) + 1 + way;
}

LanesAndSharing DecodeLanesAndSharing(const ShareDirections& shares, int index) {
    LanesAndSharing choice;
    if (index <= 0) return choice;
    int rest = index - 1;
    const auto flag = [&](bool present) {
        if (!present) return false;
        const bool set = rest % 2 != 0;
        rest /= 2;
        return set;
    };
    choice.right = flag(shares.right);
    choice.left = flag(shares.left);
    choice.lanes = rest + 1;
    return choice;
}

TPropForm::TPropForm(IMainWindow& main)
    : TChildForm(main), Panel1(new ApproachToolBar(this)), mPropSheet(new TPropSheet(this)), mBody(new QGridLayout(this)),
      mPropFormNetwork(main.FLoadedNetwork), listBox1(new QListWidget(this)) {
    setAutoFillBackground(true);
    mBody->setContentsMargins(0, 0, 0, 0);
    mBody->setSpacing(0);
    mBody->addWidget(Panel1, 0, 0, 1, 2);
    mBody->addWidget(mPropSheet, 1, 1);
    mBody->setRowStretch(1, 1);
    mBody->setColumnStretch(1, 1);
    listBox1->hide();
    Panel1->OnGoto = [this](int d) { Guarded([&] { GotoD(d); }); };
    Panel1->OnClose = [this] { Guarded([&] { Main.DoOpenPropertyForm(cwMap, -1, 0, true, fvUseCurrent); }); };

    TPropSheet& sheet = *mPropSheet;
    sheet.SetPicHeight(24);
    sheet.SetDefaultColWidth(MulDiv(48, logicalDpiX(), 96));
    sheet.OnPostChange = [this](int c, int r, int value, const std::string& text) {
        Post([&] { DataChanged(c, r, value, text); });
    };
    sheet.OnRevert = [this](int c, int r, int value, const std::string& text) { Post([&] { Revert(c, r, value, text); }); };
    sheet.OnPasteBlock = [this](const std::function<void()>& paste) { PasteBlock(paste); };
    sheet.OnDrawCell = [this](QPainter& canvas, int c, int, int item, const QRect& place, bool selected) {
        DrawLanesAndSharingItem(canvas, c, item, place, selected);
    };
    sheet.OnCopyPic = [this](const QRect& place, QPainter& canvas, int picture) { PaintPic(canvas, place, picture); };
    sheet.OnSelectCell = [this](int c, int r, bool&) { CellSelected(c, r); };
    sheet.OnDisplayTip = [this](const std::string& tip) { DisplayTip(tip); };
    sheet.OnDblClick = [this] { Guarded([&] { ctlDblClick(); }); };
    sheet.OnMouseClick = [this](int c, int r, int button) { Guarded([&] { PropMouseClick(c, r, button); }); };
    sheet.OnKeyPress = [this](char character) {
        FormKeyPress(character);
        return character == 0;
    };
    connect(listBox1, &QListWidget::itemActivated, this, [this] { Guarded([&] { ListBoxDblClick(); }); });
    listBox1->installEventFilter(this);
}

// ---- binding ----

TCNode* TPropForm::Node() const {
    return mPropFormNetwork && mPropFormNodeId > 0 ? mPropFormNetwork->NetNode(mPropFormNodeId) : nullptr;
}

std::string TPropForm::SetNodeApproachNetwork(int node, int approach, TSNetwork* network) {
    if (node == 0) return {};
    mPropSheet->CancelInput(); // what the main window did not store belonged to the former node
    mPropFormNetwork = network;
    mPropFormNodeId = node;
    mPropFormApproachId = approach;
    SetAlign(approach > 0 ? alNone : alClient);
    Main.FChildFormIsFullScreen = approach <= 0;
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
}

// ---- columns ----

// A U-turn stands there once it is used or asked for; detectors need lanes.
bool TPropForm::ShowsMovement(eChildWindow propType, TCNode& node, int approach, int movement) const {
    const TCApproach& leg = *node.GetApproach(approach);
    const TCLaneGroup* group = leg.GetLaneGroup(movement);
    if (!group) return false;
    if (propType == cwDetector) return group->mLaneGroupLanesNumber != 0 || movement == leg.FindPrimeDirection();
    const bool hidesUTurns = propType == cwLane || propType == cwVolume || propType == cwTiming || propType == cwSimulate;
    if (!hidesUTurns || movement != LN_U_TURN) return true;
    return group->mLaneGroupVolume != 0 || leg.IsLaned(movement) || mToAddUTurns[approach];
}

void TPropForm::SetupColumns(eChildWindow propType, TCNode& node) {
    std::vector<TColInfo> columns;
    const Colour nodeColour = propType == cwTiming ? node.reprColor : 0xFFFFFF;
    for (int place = 1; place <= 9; ++place) {
        const int approach = ApproachIdAtColumn(place);
        if (node.GetAdjacentNodeId(approach) == 0 || (mPropFormApproachId > 0 && approach != mPropFormApproachId)) continue;
        if (node.IsIntersection()) {
            for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
                if (ShowsMovement(propType, node, approach, movement))
                    columns.push_back({approach, movement, MovementName(approach, movement),
                                       TurnMovementId(approach, node.GetLG(approach, movement)->mDestinationApproachId),
                                       nodeColour});
        } else if (propType == cwLane || propType == cwSimulate) {
            columns.push_back({approach, LN_THRU, MovementName(approach, LN_THRU),
                               TurnMovementId(approach, OppositeApproach(approach)), nodeColour});
        }
    }
    if (propType == cwTiming && node.IsSignal() && mPropFormApproachId <= 0) {
        columns.push_back({kPedColumnId, 0, "PED", 5, nodeColour});
        columns.push_back({kHoldColumnId, 0, "HOLD", 15, nodeColour});
    }
    for (std::size_t i = 0; i < columns.size(); ++i) mPropSheet->SetColInfo(columns[i], static_cast<int>(i) + 1);
    mPropSheet->SetColCount(static_cast<int>(columns.size()) + 1);
    mPropSheet->UpdateApproachCellSizes();
}

TCLaneGroup* TPropForm::LaneGroupOf(int col) const {
    const TCNode* node = Node();
    return node ? node->GetLG(mPropSheet->GetColApproachId(col), mPropSheet->GetColDirection(col)) : nullptr;
}

ShareDirections TPropForm::SharesOf(int col) const {
    const TCNode* node = Node();
    const TCApproach* leg = node ? node->GetApproach(mPropSheet->GetColApproachId(col)) : nullptr;
    ShareDirections shares;
    if (leg && leg->mAppSourceNodeId > 0) leg->GetShareDirections(mPropSheet->GetColDirection(col), shares.right, shares.left);
    return shares;
}

// ---- rows that all sheets of movements share ----

void TPropForm::SetRows(std::span<const TRowInfo> rows, int first) {
    for (const TRowInfo& row : rows) mPropSheet->SetRowInfo(row, first++);
    // The labels are read all day: none is cut, whatever the font.
    int width = MulDiv(165, logicalDpiX(), 96);
    constexpr int kMargin = 8;
    for (int row = 1; row < mPropSheet->RowCount(); ++row)
        width =
            std::max(width, fontMetrics().horizontalAdvance(QString::fromStdString(mPropSheet->RowInfo(row).RowLabel)) + kMargin);
    mPropSheet->SetColWidths(0, width);
}

void TPropForm::SetCommonRows() {
    const TRowInfo rows[] = {
        {.RowType = riComboEx, .RowTip = "Number of lanes and sharing (0 to 8, L, R)", .RowLabel = "Lanes and Sharing (#RL)"},
        {.RowType = riNumber,
         .lMax = 20000,
         .RowTip = "Movement Volume, in vehicles per hour",
         .RowLabel = "Traffic Volume (vph)"}};
    SetRows(rows, 1);
}

// One approach beside the map takes just the room that its grid needs.
void TPropForm::FitToPanel() {
    if (Align() != alNone || !Main.ChildFormPanel) return;
    const int above = Panel1->isVisibleTo(this) ? Panel1->height() : 0;
    const int height = std::min(mPropSheet->ExternalHeight() + above, Main.ChildFormPanel->height());
    setGeometry(0, 0, mPropSheet->ExternalWidth(height - above), height);
}

void TPropForm::UpdateData() {
    ++mFills;
    FitToPanel();
    const TCNode* node = Node();
    if (!node) return;
    const TSheetSetUp setUp(*mPropSheet);
    TRowInfo lanes = mPropSheet->RowInfo(1);
    lanes.ComboEXChoices.assign(mPropSheet->ColCount(), 1);
    for (int col = 1; col < mPropSheet->ColCount(); ++col)
        if (mPropSheet->GetColApproachId(col) <= 9) lanes.ComboEXChoices[col] = CountLanesAndSharing(SharesOf(col));
    mPropSheet->SetRowInfo(lanes, 1);

    for (int col = 1; col < mPropSheet->ColCount(); ++col) {
        const int approach = mPropSheet->GetColApproachId(col);
        if (const TCLaneGroup* group = LaneGroupOf(col)) {
            const ShareDirections shares = SharesOf(col);
            const auto shared = [&](int movement) {
                const TCLaneGroup* beside = node->GetLG(approach, movement);
                return beside && beside->mIsSharedBySettings != 0;
            };
            const LanesAndSharing choice{group->mLaneGroupLanesNumber, shared(shares.right), shared(shares.left)};
            mPropSheet->SetCellLong(col, 1, EncodeLanesAndSharing(shares, choice), csNormal);
            mPropSheet->SetCellLong(col, 2, group->mLaneGroupVolume, csNormal);
        } else {
            const bool street = node->GetApproach(approach) != nullptr;
            mPropSheet->SetCellLong(col, 1, street ? node->GetLinkMainLanesNumber(approach, false) : 0,
                                    street ? csNormal : csDisabled);
            mPropSheet->SetCellLong(col, 2, 0, csDisabled);
        }
    }
}

// ---- edits ----

// An edit is followed by one refill: the network's own refresh, or this one when it had none.
void TPropForm::Post(const std::function<void()>& edit) {
    const int fills = mFills;
    Guarded(edit);
    if (mFills == fills && !mPasting) Guarded([&] { UpdateData(); });
}

void TPropForm::PasteBlock(const std::function<void()>& paste) {
    if (!Node()) return;
    const int fills = mFills;
    mPasting = true;
    Guarded([&] {
        NetTrans whole(*mPropFormNetwork);
        paste();
        whole.end();
    });
    mPasting = false;
    if (mFills == fills) Guarded([&] { UpdateData(); });
}

void TPropForm::Revert(int col, int row, int, const std::string& text) {
    DataChanged(col, row, kBackToComputed, text);
}

void TPropForm::DataChanged(int col, int row, int value, const std::string&) {
    if (!Node()) return;
    if (row == 1) {
        if (value != kBackToComputed) SetLanes(col, value);
    } else if (row == 2) {
        if (TCLaneGroup* group = LaneGroupOf(col); group && value != kBackToComputed) group->SetData(value, itVolume);
    }
}

void TPropForm::SetLanes(int col, int index) {
    TCNode& node = *Node();
    TCApproach* leg = node.GetApproach(mPropSheet->GetColApproachId(col));
    if (!leg) return;
    TCLaneGroup* group = LaneGroupOf(col);
    if (!group) return leg->SetData(index + 1, IT_TRAVEL_LANES); // 0 takes the lanes of the intersection at the link's end
    const ShareDirections shares = SharesOf(col);
    const LanesAndSharing choice = DecodeLanesAndSharing(shares, index);
    NetTrans trans(*mPropFormNetwork);
    node.SaveForUndo();
    // The analyses ask again about turns from shared lanes.
    node.mHCM2010TurningMovementVolumeAdjustmentsApprovedByUser = 0;
    node.mHCM2010PermittedProtectedFromSharedLaneConvertedToProtected = 0;
    node.mHCM6thTurningMovementVolumeAdjustmentsApprovedByUser = 0;
    node.mHCM6thPermittedProtectedFromSharedLaneConvertedToProtected = 0;
    group->SetData(choice.lanes, IT_LANE_GROUP_LANES);
    if (TCLaneGroup* left = leg->GetLaneGroup(shares.left)) left->SetData(choice.left, IT_SHARED);
    if (TCLaneGroup* right = leg->GetLaneGroup(shares.right)) right->SetData(choice.right, IT_SHARED);
    trans.end();
}

// ---- pictures and tips ----

// The pictures are dark on white; their white lets the header's colour through.
void TPropForm::PaintPic(QPainter& canvas, const QRect& place, int picture) {
    Main.DoCopyPic(place, canvas, picture, true, QPainter::CompositionMode_Multiply);
}

void TPropForm::DrawLanesAndSharingItem(QPainter& canvas, int col, int item, const QRect& place, bool selected) const {
    const PictureView arrows = LanePictureStrip();
    const LanesAndSharing choice = DecodeLanesAndSharing(SharesOf(col), item);
    canvas.save();
    canvas.setClipRect(place, Qt::IntersectClip);
    const auto* row =
        reinterpret_cast<const std::byte*>(arrows.pixels) + (selected ? kLaneSymbolHeight : 0) * arrows.bytesPerLine;
    canvas.fillRect(place, QColor(*reinterpret_cast<const uint32_t*>(row))); // the arrows' own paper
    QPainterDevice device(canvas);
    DrawLanePictureCell(device, place.right() - 1, place.top() + (place.height() - kLaneSymbolHeight) / 2, arrows, selected,
                        static_cast<DirectionEnum>(mPropSheet->GetColDirection(col)), choice.lanes, choice.right, choice.left);
    canvas.restore();
}

void TPropForm::DisplayTip(const std::string& tip) {
    if (!mPropFormError) Main.DoSetStatus(tip, 0);
}
