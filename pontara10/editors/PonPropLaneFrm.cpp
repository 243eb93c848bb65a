#include "PonPropLaneFrm.h"
#include "Arithmetic.h"
#include "CommonExceptionsUnit.h"
#include "PonApproachIds.h"
#include "PonNetworkSUnit.h"
#include "PonNodeUnit.h"
#include "PonTIAVolumes.h"

namespace {

enum LaneRow {
    rFutureVolume = 3,
    rStreetName,
    rLinkDistance,
    rLinkSpeed,
    rArterial,
    rTravelTime,
    rIdealFlow,
    rLaneWidth,
    rGrade,
    rAreaType,
    rStorageLength,
    rStorageLanes,
    rChannel,
    rCurbRadius,
    rAddLanes,
    rLaneUtilization,
    rRightFactor,
    rLeftFactorProt,
    rSatFlowProt,
    rLeftFactorPerm,
    rRightPedBike,
    rLeftPed,
    rSatFlowPerm,
    rTurnOnRed,
    rSatFlowRTOR,
    rLinkHidden,
    rNameHidden,
    kRowCount
};

// Type, limits of the stored integer, its decimals, no choices, tip, label.
const TRowInfo kRows[] = {
    {riOutput, 0, 20000, 0, {}, {}, "Combined volume projected for future year", "Future Volume (vph)"},
    {riLongString, 0, 20000, 0, {}, {}, "Street Name", "Street Name"},
    {}, // rows that depend on the units follow below
    {},
    {riButton, 0, 100, 0, {}, {}, "Propogate Name and Speed along arterial.", "Set Arterial Name and Speed"},
    {riOverDec, 0, 6000, 1, {}, {}, "Travel Time on link.", "Travel Time (s)"},
    {riOverDec, 1000, 2500, 0, {}, {}, "Ideal Saturated Flow,  unadjusted (1000 to 2500 vphpl)", "Ideal Satd. Flow (vphpl)"},
    {},
    {riNumber, -15, 15, 0, {}, {}, "Grade is slope percentage (-15% to 15%).", "Grade (%)"},
    {riCheck, 0, 2, 0, {}, {}, "Area Type, Check on for Central Business District", "Area Type CBD"},
    {},
    {riOverride, 0, 4, 0, {}, {}, "Number of lanes in Storage Bay", "Storage Lanes (#)"},
    {riCombo,
     0,
     5,
     0,
     {"None", "Yield", "Free", "Stop", "Signal"},
     {},
     "Type of right turn channelization.",
     "Right Turn Channelized"},
    {},
    {riNumber, 0, 7, 0, {}, {}, "Add lanes downstream for channelized right", "Add Lanes (#)"},
    {riOverDec,
     20,
     100,
     2,
     {},
     {},
     "Lane Utilization Factor for multi-lane approaches (0.20 to 1.00)",
     "Lane Utilization Factor"},
    {riOverDec, 0, 1000, 3, {}, {}, "Right Turn Factor for all movements", "Right Turn Factor"},
    {riOverDec, 0, 1000, 3, {}, {}, "Left Turn Factor for protected movements", "Left Turn Factor (prot)"},
    {riOverDec, 0, 10000, 0, {}, {}, "Saturated Flow Rate for protected movements (vph)", "Saturated Flow Rate (prot)"},
    {riOverDec, 0, 1000, 3, {}, {}, "Left Turn Factor for permitted movements", "Left Turn Factor (perm)"},
    {riOutput,
     0,
     1000,
     3,
     {},
     {},
     "Right turn factor for pedestrians and bicycles (permitted movements only)",
     "Right Ped Bike Factor"},
    {riOutput, 0, 1000, 3, {}, {}, "Left turn factor for pedestrians (permitted movements only)", "Left Ped Factor"},
    {riOverDec, 0, 10000, 0, {}, {}, "Saturated Flow Rate for permitted movements (vph)", "Saturated Flow Rate (perm)"},
    {riCheck, 0, 2, 0, {}, {}, "Right Turn on Red Allowed", "Right Turn on Red?"},
    {riOverDec, 0, 10000, 0, {}, {}, "Saturated Flow Rate for Right Turn on Red (vph)", "Saturated Flow Rate (RTOR)"},
    {riCheck, 0, 2, 0, {}, {}, "Link Is Hidden, is not shown on scene", "Link Is Hidden"},
    {riCheck, 0, 2, 0, {}, {}, "Hide street name in node title", "Hide Name in Node Title"},
};
static_assert(std::size(kRows) == kRowCount - rFutureVolume);

// Feet and mph, or tenths of a metre and km/h.
struct UnitRow {
    int row;
    TRowInfo us, metric;
};
const UnitRow kUnitRows[] = {
    {rLinkDistance,
     {riOverDec, 0, 12000, 0, {}, {}, "Link Distance, center point to center point.", "Link Distance (ft)"},
     {riOverDec, 0, 36000, 1, {}, {}, "Link Distance, center point to center point.", "Link Distance (m)"}},
    {rLinkSpeed,
     {riDecimal, 10, 75, 0, {}, {}, "Free flow travel speed for link.", "Link Speed (mph)"},
     {riDecimal, 20, 120, 0, {}, {}, "Free flow travel speed for link.", "Links Speed (km/h)"}},
    {rLaneWidth,
     {riNumber, 8, 16, 0, {}, {}, "Average lane width (8 ft to 16 ft)", "Lane Width (ft)"},
     {riDecimal, 24, 48, 1, {}, {}, "Average lane width (2.4 m to 4.8 m)", "Lane Width (m)"}},
    {rStorageLength,
     {riNumber, 0, 1000, 0, {}, {}, "Storage length for turning bay, in feet", "Storage Length (ft)"},
     {riDecimal, 0, 3000, 1, {}, {}, "Storage length for turning bay, in meters", "Storage Length (m)"}},
    {rCurbRadius,
     {riDecimal, 14, 250, 0, {}, {}, "Curb Radius for channelized right turns at intersection.", "Curb Radius (ft)"},
     {riDecimal, 45, 750, 1, {}, {}, "Curb Radius for channelized right turns at intersection.", "Curb Radius (m)"}},
};

struct ApproachRow {
    int row;
    eAprItem item;
};
constexpr ApproachRow kApproachRows[] = {
    {rLinkDistance, itDistance}, {rLinkSpeed, itSpeed},       {rTravelTime, itTravelTime}, {rGrade, itGrade},
    {rChannel, itChannel},       {rCurbRadius, itCurbRadius}, {rAddLanes, itAddLane},      {rNameHidden, itHideNameInTitle},
};
struct LaneGroupRow {
    int row;
    eLGItem item;
};
constexpr LaneGroupRow kLaneGroupRows[] = {
    {rIdealFlow, itIdealFlow},   {rLaneWidth, itLaneWidth}, {rLaneUtilization, itLaneUtil}, {rRightFactor, itProtRT},
    {rLeftFactorProt, itProtLT}, {rSatFlowProt, itProtSat}, {rLeftFactorPerm, itPermLT},    {rSatFlowPerm, itPermSat},
    {rTurnOnRed, itRTOR},        {rSatFlowRTOR, itRTORSat},
};

} // namespace

TPropLaneWnd::TPropLaneWnd(IMainWindow& main) : TPropForm(main) {
    setWindowTitle("Lane Window");
    const TSheetSetUp setUp(*mPropSheet);
    mPropSheet->SetRowCount(kRowCount);
    mPropSheet->SetCells(0, 0, "LANE SETTINGS");
    SetCommonRows();
    SetRows(kRows, rFutureVolume);
    SetUnitRows(mPropFormNetwork && mPropFormNetwork->mIsMetric);
}

void TPropLaneWnd::SetUnitRows(bool metric) {
    bMetric = metric;
    for (const UnitRow& unit : kUnitRows) SetRows({metric ? &unit.metric : &unit.us, 1}, unit.row);
}

// ---- filling ----

void TPropLaneWnd::UpdateData() {
    SaveData();
    try {
        TCNode* node = Node();
        if (!node) return;
        const TSheetSetUp setUp(*mPropSheet);
        if (bMetric != (mPropFormNetwork->mIsMetric != 0)) SetUnitRows(!bMetric);
        SetupColumns(cwLane, *node);
        TPropForm::UpdateData();
        for (int col = 1; col < mPropSheet->ColCount(); ++col) {
            const TCApproach& approach = *node->GetApproach(mPropSheet->GetColApproachId(col));
            const int movement = mPropSheet->GetColDirection(col);
            const TCLaneGroup* group = approach.GetLaneGroup(movement);
            const bool main = movement == approach.FindPrimeDirection() || !node->IsIntersection();
            FillStreet(col, *node, approach, main);
            FillMovement(col, approach, group, movement);
            FillTurns(col, *node, approach, group, movement);
        }
        SetActiveCellToCurrent();
    } catch (std::exception& error) { RaisePreparedException(error, "TPropLaneWnd.UpdateData"); }
}

// What holds for the whole street stands in its main movement's column.
void TPropLaneWnd::FillStreet(int col, const TCNode& node, const TCApproach& approach, bool main) {
    TPropSheet& sheet = *mPropSheet;
    sheet.SetCellString(col, rStreetName, approach.mApproachName, csNormal);
    if (!main) {
        for (const int row : {rLinkDistance, rLinkSpeed, rArterial, rTravelTime, rGrade, rAreaType, rLinkHidden, rNameHidden})
            sheet.SetCellLong(col, row, 0, csDisabled);
        return;
    }
    sheet.SetCellOverridable(col, rLinkDistance, approach.mInputApproachLinkDistance);
    sheet.SetCellLong(col, rLinkSpeed, approach.mApproachSpeed, csNormal);
    sheet.SetCellString(col, rArterial, kApproachNames[approach.mApproachId], csNormal);
    sheet.SetCellOverridable(col, rTravelTime, approach.FTravelTime);
    sheet.SetCellLong(col, rGrade, approach.mGrade, csNormal);
    const eCellStat atIntersection = LaneGroupOf(col) ? csNormal : csDisabled;
    sheet.SetCellLong(col, rAreaType, node.bCBD, atIntersection);
    sheet.SetCellLong(col, rLinkHidden, approach.GetApproachFlag(AF_HIDE_LINK), atIntersection);
    sheet.SetCellLong(col, rNameHidden, approach.GetApproachFlag(AF_HIDE_NAME_IN_REPORT), atIntersection);
}

void TPropLaneWnd::FillMovement(int col, const TCApproach& approach, const TCLaneGroup* group, int movement) {
    TPropSheet& sheet = *mPropSheet;
    if (!group) {
        for (const int row : {rFutureVolume, rIdealFlow, rLaneWidth, rStorageLength, rStorageLanes, rLaneUtilization})
            sheet.SetCellLong(col, row, 0, csDisabled);
    } else {
        sheet.SetCellLong(col, rFutureVolume, GetTIAFutureVolume(group), csNormal);
        sheet.SetCellLong(col, rIdealFlow, group->mIdealFlow, csNormal);
        sheet.SetCellLong(col, rLaneWidth, group->mLaneWidth, csNormal);
        sheet.SetCellOverridable(col, rLaneUtilization, group->mLaneUtilFactorOv);
        const SIM_StorageType bay = approach.StorageType(movement);
        const bool hasBay = bay == STORAGE_LEFT || bay == STORAGE_RIGHT;
        const int side = bay == STORAGE_RIGHT ? SIM_RIGHT : SIM_LEFT;
        const int length = hasBay ? approach.mStorageLength[side] : 0;
        sheet.SetCellLong(col, rStorageLength, length, hasBay ? csNormal : csDisabled);
        if (length > 0)
            sheet.SetCellOverridable(col, rStorageLanes, approach.mFStorageLanes[side]);
        else
            sheet.SetCellLong(col, rStorageLanes, 0, csDisabled);
    }
    if (!group || group->mLaneGroupLanesNumber == 0) {
        for (int row = rRightFactor; row <= rSatFlowPerm; ++row) sheet.SetCellLong(col, row, 0, csDisabled);
        sheet.SetCellLong(col, rSatFlowRTOR, 0, csDisabled);
        return;
    }
    sheet.SetCellOverridable(col, rRightFactor, group->mFfRT1000);
    sheet.SetCellOverridable(col, rLeftFactorProt, group->mFfLT1000[SIM_PROTECTED]);
    sheet.SetCellOverridable(col, rSatFlowProt, group->mSatFlowRateProt);
    sheet.SetCellOverridable(col, rLeftFactorPerm, group->mFfLT1000[SIM_PERMITTED]);
    sheet.SetCellOverridable(col, rSatFlowPerm, group->mSatFlowRatePerm);
    sheet.SetCellOverridable(col, rSatFlowRTOR, group->mSatFlowRateRTOR);
    sheet.SetCellLong(col, rRightPedBike, Round(group->FRPB * 1000), csNormal);
    sheet.SetCellLong(col, rLeftPed, Round(group->FLPB * 1000), csNormal);
}

void TPropLaneWnd::FillTurns(int col, const TCNode& node, const TCApproach& approach, const TCLaneGroup* group, int movement) {
    TPropSheet& sheet = *mPropSheet;
    const bool turnsOnRed = group && movement != LN_THRU && group->PossibleTurnOnRed();
    sheet.SetCellLong(col, rTurnOnRed, turnsOnRed && !group->mNoRTOR, turnsOnRed ? csNormal : csDisabled);

    const bool rightmost = group && movement == approach.FindRightestDirection();
    const bool circle = node.IsUnsig() && node.mUnsigNodeType == CIRCLE_CONTROLLER_TYPE;
    constexpr int kFree = 2; // a roundabout knows no stronger control than this
    const int channel = circle ? std::min<int>(approach.mRightChannelType, kFree) : approach.mRightChannelType;
    sheet.SetCellLong(col, rChannel, channel, rightmost ? csNormal : csDisabled);
    const eCellStat channelled = rightmost && approach.HasRightChannel() ? csNormal : csDisabled;
    sheet.SetCellLong(col, rCurbRadius, approach.RightRadius, channelled);
    sheet.SetCellLong(col, rAddLanes, approach.mRightTurnAddedLanesNumber, channelled);
}

// ---- edits ----

void TPropLaneWnd::DataChanged(int col, int row, int value, const std::string& text) {
    if (row < rFutureVolume) return TPropForm::DataChanged(col, row, value, text);
    TCNode* node = Node();
    TCApproach* approach = node ? node->GetApproach(mPropSheet->GetColApproachId(col)) : nullptr;
    if (!approach) return;
    const int movement = mPropSheet->GetColDirection(col);
    for (const ApproachRow& known : kApproachRows)
        if (known.row == row) return approach->SetData(value, known.item);
    for (const LaneGroupRow& known : kLaneGroupRows)
        if (TCLaneGroup* group = approach->GetLaneGroup(movement); group && known.row == row)
            return group->SetData(value, known.item);
    switch (row) {
    case rStreetName:
        if (value != kBackToComputed) SetStreetName(*approach, text);
        return;
    case rArterial:
        if (value != kBackToComputed) PropagateAlongArterial(*node, approach->mApproachId);
        return;
    case rAreaType: return node->SetNodeData(value, itCBD);
    case rStorageLength: return approach->SetData(value, movement == LN_RIGHT_TURN ? itStorageLengthRt : itStorageLength);
    case rStorageLanes: return approach->SetData(value, movement == LN_RIGHT_TURN ? itStorageLanesRt : itStorageLanes);
    case rLinkHidden: {
        NetTrans trans(*mPropFormNetwork);
        approach->SetData(value, itLinkIsHidden);
        if (TCApproach* back = approach->ReverseApp()) back->SetData(value, itLinkIsHidden);
        trans.end();
        return;
    }
    }
}

void TPropLaneWnd::SetStreetName(TCApproach& approach, const std::string& name) {
    NetTrans trans(*mPropFormNetwork);
    TCNode& here = approach.Node();
    here.SaveForUndo();
    TCNode* there = mPropFormNetwork->NetNode(approach.mAppSourceNodeId);
    if (there) there->SaveForUndo();
    approach.mApproachName = name;
    if (TCApproach* back = approach.ReverseApp()) back->mApproachName = name;
    here.AddToNodeCurrentChanges(dirLane);
    if (there) there->AddToNodeCurrentChanges(dirLane);
    trans.end();
}

namespace {

// One link further along the street; false where it ends.
bool GiveNameAndSpeed(TCNode*& node, int& approach, const std::string& name, int speed) {
    TCApproach* leg = node->GetApproach(approach);
    TCNode* next = leg ? node->GetNodeNet().NetNode(leg->mAppSourceNodeId) : nullptr;
    if (!next) return false;
    const int back = leg->mReverseApproachId;
    node->SaveForUndo();
    next->SaveForUndo();
    const auto give = [&](TCApproach& to) {
        to.SetData(speed, itSpeed);
        to.mApproachName = name;
    };
    give(*leg);
    TCApproach* opposite = next->GetApproach(back);
    if (opposite) give(*opposite);
    for (TCNode* changed : {node, next}) changed->AddToNodeCurrentChanges({dirLane, dirSetLGs});
    if (!opposite) return false;
    node = next;
    approach = next->FindClassicThruApproachId(back);
    return approach != 0;
}

} // namespace

void PropagateAlongArterial(TCNode& start, int approach) {
    constexpr int kMostLinks = 51; // a street may lead back to itself
    const TCApproach* from = start.GetApproach(approach);
    if (!from) return;
    const std::string name = from->mApproachName;
    const int speed = from->mApproachSpeed;
    NetTrans trans(start.GetNodeNet());
    for (int way : {start.FindClassicThruApproachId(approach), approach}) {
        TCNode* node = &start;
        for (int link = 0; link < kMostLinks && way != 0 && GiveNameAndSpeed(node, way, name, speed); ++link) {}
    }
    trans.end();
}
