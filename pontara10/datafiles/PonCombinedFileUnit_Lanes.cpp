// Combined data files: the lane groups. Each line is one item of a node, with a column for each
// movement.
#include "NumberTexts.h"
#include "PonApproachIds.h"
#include "PonApproachsUnit.h"
#include "PonCombinedFileUnit.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"

namespace {

constexpr int kMostDetectors = 5, kPhasesOfGroup = 4;
constexpr int kLegs[] = {1, 2, 3, 4, 6, 7, 8, 9};

// A movement's place on a line. Items that belong to the whole approach or node stand in the column
// of one movement.
struct LaneCell {
    TSLaneGroup& group;
    TSApproach& approach;
    TCNode& node;
    int movement;
    int number;       // of "Phase3": 3
    std::string text; // while it is read
    TTempDat* staged; // the same
    // The line that is read has something for the approach.
    bool legIsFilled = false;
    bool isOfStudy = false; // the warrant program has written it
    TCNetwork& net() const { return node.GetNodeNet(); }
};
using Cell = const LaneCell&;
using Text = std::optional<std::string>; // none: no cell; a line without cells is left out

// ---- what is written ----

Text Int(int value) {
    return std::to_string(value);
}
Text Tenths(int value) {
    return FixedToStr(value, 1);
}
Text Distance(Cell c, int value) {
    return FixedToStr(value, c.net().MetDec());
}
Text If(bool condition, Text text) {
    return condition ? std::move(text) : std::nullopt;
}

bool IsMain(Cell c) {
    return c.movement == c.approach.FindPrimeDirection();
}
bool HasPhases(Cell c) {
    return c.node.IsSignal() && c.approach.IsPhaseable(c.movement);
}
bool IsRightChannel(Cell c) {
    return c.approach.LaneGroupIsRightChannel(c.movement);
}

// 0 for the left bay, 1 for the right one, -1 for a movement that uses none.
int Bay(Cell c) {
    const SIM_StorageType type = c.approach.StorageType(c.movement);
    if (type == STORAGE_LEFT) return 0;
    return type == STORAGE_RIGHT ? 1 : -1;
}
bool HasBay(Cell c) {
    return Bay(c) >= 0 && c.approach.mStorageLength[Bay(c)] > 0;
}

// 2: the movement to the right takes its lanes, 1: the one to the left does, 3: both. The main
// movement says 0 as well, so that no approach is passed over.
Text SharedBy(Cell c) {
    int right = 0, left = 0;
    c.approach.GetShareDirections(c.movement, right, left);
    const auto shares = [&](int movement) {
        return movement > 0 && c.approach.GetLaneGroup(movement)->mIsSharedBySettings != 0;
    };
    const int flags = 2 * shares(right) + shares(left);
    return If(flags != 0 || IsMain(c), Int(flags));
}

Text PhaseOf(Cell c, SIM_ProtPermPhaseType type) {
    const int phase = c.group.PhaseId(type, c.number - 1);
    return If(HasPhases(c) && phase != 0, Int(phase));
}

const DetectorRecord* Detector(Cell c) {
    return HasPhases(c) && c.number <= c.group.mDetectsNumber
               ? &c.group.mLaneGroupDetects[c.number - 1]
               : nullptr;
}

Text BusinessDistrict(Cell c) {
    int first = 1;
    while (first < 9 && c.node.GetAdjacentNodeId(first) <= 0) ++first;
    return If(IsMain(c) && c.approach.mApproachId == first, Int(c.node.bCBD != 0));
}

// ---- what is read ----

int ReadDistance(Cell c) {
    return StrToFixed(c.text, c.net().MetDec());
}

template <eLGItem Item> void Number(Cell c) { // an empty cell is 0
    c.group.SetData(StrToIntLoose(c.text), Item);
}

// In a warrant study two turns to one side are one.
TSLaneGroup* SecondTurn(Cell c) {
    if (c.isOfStudy && c.movement == LN_LEFT_TURN) return c.approach.GetLG(LN_LEFT_TURN_2);
    if (c.isOfStudy && c.movement == LN_RIGHT_TURN) return c.approach.GetLG(LN_RIGHT_TURN_2);
    return nullptr;
}

// Beside others of its approach it is 0, too. An approach without any is none of the file's. Two
// turns keep their parts of a sum; the second one shares a lane when it loses its own.
template <eLGItem Item, auto Field> void NumberOfLeg(Cell c) {
    if (!c.legIsFilled) return;
    int number = StrToIntLoose(c.text);
    if (TSLaneGroup* second = SecondTurn(c)) {
        const int part = second->*Field, sum = c.group.*Field + part,
                  given = sum > 0 ? static_cast<int>(int64_t{number} * part / sum) : 0;
        second->SetData(given, Item);
        if (Item == IT_LANE_GROUP_LANES && part > 0 && given == 0) second->SetData(1, IT_SHARED);
        number -= given;
    }
    c.group.SetData(number, Item);
}
template <eLGItem Item> void GivenNumber(Cell c) {
    if (!c.text.empty()) Number<Item>(c);
}
template <eLGItem Item> void GivenDistance(Cell c) {
    if (!c.text.empty()) c.group.SetData(ReadDistance(c), Item);
}
template <eAprItem Item> void ApproachNumber(Cell c) {
    if (!c.text.empty()) c.approach.SetData(StrToIntLoose(c.text), Item);
}

// The user's value counts as entered also when it equals the computed one.
template <eLGItem Item, int Decimals = 0> void Entered(Cell c) {
    int value = 0;
    if (!ReadOverriddenStr(c.text, Decimals, value)) return c.group.SetData(kBackToComputed, Item);
    if (value < 0) ThrowRangeError("entered value");
    if (value < static_cast<int>(kOverridableValueMask)) c.group.SetData(value + 1, Item);
    c.group.SetData(value, Item);
}

// A movement that had no phases of its own keeps the detectors for the day when it gets some.
void ReadDetectorCount(Cell c) {
    if (!c.text.empty() || HasPhases(c)) Number<itNumDetects>(c);
}
// A detector's number stands in front of its value.
// Form 0 a number, 1 tenths, 2 a distance
template <eLGItem Item, int Form> void OfDetector(Cell c) {
    if (c.text.empty() && !Detector(c)) return;
    const int value = Form == 2 ? ReadDistance(c) : StrToFixed(c.text, Form);
    c.group.SetData(std::clamp(value, 0, 9999) + (c.number - 1) * 10000, Item);
}

void ReadShared(Cell c) {
    int right = 0, left = 0;
    c.approach.GetShareDirections(c.movement, right, left);
    const int flags = StrToIntLoose(c.text);
    for (const auto& [neighbour, flag] : {std::pair{right, 2}, {left, 1}}) {
        if (!(c.legIsFilled || c.staged->bLegsGiven) || neighbour == 0) continue;
        TSLaneGroup* turn = c.approach.GetLG(neighbour);
        const bool shares = (flags & flag) != 0;
        // Of a turn without a lane of its own nobody may have said in the study whose it takes.
        const bool isUnsaid = c.isOfStudy && !shares && turn->mLaneGroupLanesNumber == 0;
        if (!isUnsaid && turn != SecondTurn(c)) turn->SetData(shares, IT_SHARED);
    }
}

// Without a bay there is nothing to enter; its lanes and taper stay the program's.
template <eAprItem Left, eAprItem Right> void ReadBay(Cell c, int value) {
    if (Bay(c) >= 0) c.approach.SetData(value, Bay(c) == 0 ? Left : Right);
}
void ReadStorage(Cell c) {
    ReadBay<itStorageLength, itStorageLengthRt>(c, ReadDistance(c));
}
void ReadTaper(Cell c) {
    if (!c.text.empty()) ReadBay<itTaper, itTaperRt>(c, ReadDistance(c));
}
void ReadStorageLanes(Cell c) {
    c.approach.UpdateAppMembers();
    ReadBay<itStorageLanes, itStorageLanesRt>(c, c.text.empty() ? kBackToComputed
                                                                : StrToIntLoose(c.text));
}

void ReadParking(Cell c) {
    c.group.SetData(!c.text.empty(), itIsParking);
    GivenNumber<itNumParking>(c);
}

void ReadBusinessDistrict(Cell c) {
    const bool inside = StrToIntLoose(c.text) != 0;
    if (c.text.empty() || inside == (c.node.bCBD != 0)) return;
    c.node.SaveForUndo();
    c.node.bCBD = inside;
    c.node.AddToNodeCurrentChanges(dirLane);
}

int ReadPhase(const std::string& text) { // -1 for a movement that nothing stops
    const int phase = StrToIntLoose(text);
    if (phase < -1 || phase > kMaxPhaseId) ThrowRangeError("phase");
    return phase;
}
template <TTempDat::ByLaneGroup<SIM_PhaseIdsBlock> TTempDat::*Phases> void StagePhase(Cell c) {
    (c.staged->*Phases)[c.approach.mApproachId][c.movement][c.number - 1] = ReadPhase(c.text);
}
void StageProtectedPhase(Cell c) {
    c.staged->bGiven[c.approach.mApproachId][c.movement] = true;
    StagePhase<&TTempDat::phases>(c);
}
void StageExtendPhase(Cell c) {
    if (!c.text.empty()) StagePhase<&TTempDat::extendPhases>(c);
}
void StageSwitchPhase(Cell c) {
    if (!c.text.empty())
        c.staged->switchPhase[c.approach.mApproachId][c.movement] = std::max(ReadPhase(c.text), 0);
}

// ---- the lines, in the order of the file ----

struct LaneRecord {
    const char* name;
    Text (*write)(Cell);
    void (*read)(Cell); // null: the program finds it by itself
    int numbers = 1;    // "Phase" stands for Phase1 to Phase4
};
constexpr LaneRecord kRecords[] = {
    {"Up Node", [](Cell c) { return Int(c.approach.mAppSourceNodeId); }, nullptr},
    {"Dest Node", [](Cell c) { return Int(c.group.mDestinationNodeId); },
     [](Cell c) { c.staged->bLegsGiven = true; }},
    {"Lanes", [](Cell c) { return Int(c.group.mLaneGroupLanesNumber); },
     NumberOfLeg<IT_LANE_GROUP_LANES, &LaneGroupBlock::mLaneGroupLanesNumber>},
    {"Shared", SharedBy, ReadShared},
    {"Width", [](Cell c) { return Distance(c, c.group.mLaneWidth); }, GivenDistance<itLaneWidth>},
    {"Storage",
     [](Cell c) { return If(HasBay(c), Distance(c, c.approach.mStorageLength[Bay(c) == 1])); },
     ReadStorage},
    {"Taper", [](Cell c) { return If(HasBay(c), Distance(c, c.approach.mTaper[Bay(c) == 1])); },
     ReadTaper},
    {"StLanes",
     [](Cell c) {
         return If(HasBay(c), Int(OverridableValue(c.approach.mFStorageLanes[Bay(c) == 1])));
     },
     ReadStorageLanes},
    {"Grade", [](Cell c) { return If(IsMain(c), Int(c.approach.mGrade)); },
     ApproachNumber<itGrade>},
    {"Speed", [](Cell c) { return If(IsMain(c), Int(c.approach.mApproachSpeed)); },
     [](Cell c) {
         if (!c.text.empty()) c.approach.SetData(TCombinedSection::ReadSpeed(c.text), itSpeed);
     }},
    {"Phase", [](Cell c) { return PhaseOf(c, SIM_PROTECTED); }, StageProtectedPhase,
     kPhasesOfGroup},
    {"PermPhase", [](Cell c) { return PhaseOf(c, SIM_PERMITTED); },
     StagePhase<&TTempDat::permphases>, kPhasesOfGroup},
    {"LostTime", [](Cell c) { return If(c.node.IsSignal(), Tenths(c.group.GetLostTime10())); },
     nullptr},
    {"Lost Time Adjust",
     [](Cell c) { return If(c.node.IsSignal(), Tenths(c.group.mLostTimeAdjust)); },
     [](Cell c) {
         if (!c.text.empty()) c.group.SetData(StrToFixed(c.text, 1, -40, false, 40), itLostAdjust);
     }},
    {"SignControl",
     [](Cell c) { return If(!c.node.IsSignal() && IsMain(c), Int(c.approach.mApproachUnsigType)); },
     [](Cell c) {
         if (!c.node.IsSignal()) ApproachNumber<itUnsig>(c);
     }},
    {"IdealFlow", [](Cell c) { return Int(c.group.mIdealFlow); }, GivenNumber<itIdealFlow>},
    {"SatFlow", [](Cell c) -> Text { return OverridableFixedToStr(c.group.mSatFlowRateProt, 0); },
     Entered<itProtSat>},
    {"SatFlowPerm",
     [](Cell c) -> Text { return OverridableFixedToStr(c.group.mSatFlowRatePerm, 0); },
     Entered<itPermSat>},
    {"Allow RTOR", [](Cell c) { return Int(!c.group.mNoRTOR); }, GivenNumber<itRTOR>},
    {"SatFlowRTOR",
     [](Cell c) -> Text { return OverridableFixedToStr(c.group.mSatFlowRateRTOR, 0); },
     Entered<itRTORSat>},
    {"Volume", [](Cell c) { return Int(c.group.mLaneGroupVolume); },
     NumberOfLeg<itVolume, &LaneGroupBlock::mLaneGroupVolume>},
    {"Peds", [](Cell c) { return Int(c.group.mLaneGroupConflictPeds); }, Number<itPeds>},
    {"Bicycles", [](Cell c) { return Int(c.group.mLGConflictingBicycles); }, Number<itBikes>},
    {"PHF", [](Cell c) -> Text { return FixedToStr(c.group.mPeakHourFactor, 2); },
     [](Cell c) {
         if (!c.text.empty()) c.group.SetData(StrToFixed(c.text, 2), itPhf);
     }},
    {"Growth", [](Cell c) { return Int(c.group.growthFactor); }, GivenNumber<itGrowth>},
    {"HeavyVehicles", [](Cell c) { return Int(c.group.mHeavyVehicles); },
     GivenNumber<itHeavyVehicles>},
    {"BusStops", [](Cell c) { return Int(c.group.mBusStops); }, Number<itBusStops>},
    {"Parking", [](Cell c) { return If(c.group.mIsParking, Int(c.group.mParkingNumber)); },
     ReadParking},
    {"Midblock", [](Cell c) { return If(IsMain(c), Int(c.approach.PercMidBlock)); },
     ApproachNumber<itMidBlock>},
    {"Distance",
     [](Cell c) {
         return If(IsMain(c),
                   OverridableFixedToStr(c.approach.mInputApproachLinkDistance, c.net().MetDec()));
     },
     nullptr},
    {"TravelTime",
     [](Cell c) { return If(IsMain(c), OverridableFixedToStr(c.approach.FTravelTime, 1)); },
     nullptr},
    {"Right Channeled",
     [](Cell c) {
         return If(c.movement == c.approach.FindRightestDirection(),
                   Int(c.approach.mRightChannelType));
     },
     ApproachNumber<itChannel>},
    {"Right Radius",
     [](Cell c) { return If(IsRightChannel(c), Distance(c, c.approach.RightRadius)); },
     [](Cell c) {
         if (!c.text.empty()) c.approach.SetData(ReadDistance(c), itCurbRadius);
     }},
    {"Add Lanes",
     [](Cell c) { return If(IsRightChannel(c), Int(c.approach.mRightTurnAddedLanesNumber)); },
     ApproachNumber<itAddLane>},
    {"Alignment", [](Cell c) { return Int(c.group.mLaneGroupAlignment); },
     GivenNumber<itAlignment>},
    {"Enter Blocked", [](Cell c) { return Int(c.group.mEnterBlockedIntersection); },
     GivenNumber<itGridlock>},
    {"HeadwayFact", [](Cell c) -> Text { return OverridableFixedToStr(c.group.mFheadwayFact, 2); },
     Entered<itHeadwayFact, 2>},
    {"Turning Speed", [](Cell c) { return Int(c.group.mTurnSpeed); }, GivenNumber<itTurnSpeed>},
    {"FirstDetect",
     [](Cell c) {
         return c.approach.IsPhaseable(c.movement)
                    ? Distance(c, c.group.mLeadingDetectorPositionPlusSize)
                    : Text("");
     },
     GivenDistance<itDetectMax>},
    {"LastDetect",
     [](Cell c) {
         return c.approach.IsPhaseable(c.movement) ? Distance(c, c.group.mTrailingDetectorPosition)
                                                   : Text("");
     },
     GivenDistance<itDetectLast>},
    {"DetectPhase",
     [](Cell c) { return If(HasPhases(c), Int(c.group.mExtendPhaseIdsBlock[c.number - 1])); },
     StageExtendPhase, kPhasesOfGroup},
    {"ExtendPhase", [](Cell) { return Text(); }, StageExtendPhase}, // older files
    {"SwitchPhase", [](Cell c) { return If(HasPhases(c), Int(c.group.mLGSwitchPhase)); },
     StageSwitchPhase},
    {"numDetects", [](Cell c) { return If(HasPhases(c), Int(c.group.mDetectsNumber)); },
     ReadDetectorCount},
    {"DetectPos",
     [](Cell c) { return Detector(c) ? Distance(c, Detector(c)->mDetectorPosition) : Text(); },
     OfDetector<itDetectPosition, 2>, kMostDetectors},
    {"DetectSize",
     [](Cell c) { return Detector(c) ? Distance(c, Detector(c)->mDetectorSize) : Text(); },
     OfDetector<itDetectSize, 2>, kMostDetectors},
    {"DetectType", [](Cell c) { return Detector(c) ? Int(Detector(c)->mDetectorType) : Text(); },
     OfDetector<itDetectFlags, 0>, kMostDetectors},
    {"DetectExtend",
     [](Cell c) { return Detector(c) ? Tenths(Detector(c)->mDetectorExtendTicks) : Text(); },
     OfDetector<itExtend, 1>, kMostDetectors},
    {"DetectQueue", [](Cell c) { return Detector(c) ? Tenths(Detector(c)->queue) : Text(); },
     OfDetector<itQueue, 1>, kMostDetectors},
    {"DetectDelay", [](Cell c) { return Detector(c) ? Tenths(Detector(c)->Delay) : Text(); },
     OfDetector<itDelay, 1>, kMostDetectors},
    {"Exit Lanes", [](Cell c) { return If(IsMain(c), Int(c.approach.mRoundaboutMaxExitLaneId)); },
     ApproachNumber<itExitlanes>},
    {"CBD", BusinessDistrict, ReadBusinessDistrict},
    {"Traffic in shared lane",
     [](Cell c) {
         return If(c.approach.LaneGroupIsSharedWithMain(c.movement),
                   OverridableFixedToStr(c.group.FPercShared, 0));
     },
     [](Cell c) {
         int value = 0;
         c.group.SetData(ReadOverriddenStr(c.text, 0, value) ? value : kBackToComputed,
                         itPercShared);
     }},
    {"Lane Group Flow", [](Cell c) { return Int(c.group.mLGTotalVolume); }, nullptr},
};

struct NumberedRecord {
    const LaneRecord* record;
    int number;
    std::string name;
};
// The items of one detector follow each other; other numbers follow their item.
std::vector<NumberedRecord> NumberRecords() {
    std::vector<NumberedRecord> all;
    const auto add = [&all](const LaneRecord& record, int number) {
        all.push_back({&record, number,
                       record.numbers > 1 ? record.name + std::to_string(number) : record.name});
    };
    const auto* const end = std::end(kRecords);
    for (const LaneRecord* record = kRecords; record != end;) {
        const LaneRecord* next = record + 1;
        while (record->numbers == kMostDetectors && next != end && next->numbers == kMostDetectors)
            ++next;
        for (int number = 1; number <= record->numbers; ++number)
            for (const LaneRecord* item = record; item != next; ++item) add(*item, number);
        record = next;
    }
    return all;
}
const std::vector<NumberedRecord>& Records() {
    static const std::vector<NumberedRecord> records = NumberRecords();
    return records;
}
std::vector<std::string> Names() {
    std::vector<std::string> names;
    for (const NumberedRecord& record : Records()) names.push_back(record.name);
    return names;
}

bool IsProtectedPhase(const NumberedRecord& record) {
    return record.name.starts_with("Phase");
}

template <typename Action>
void ForCells(TCNode& node, int number, TTempDat* staged, Action action) {
    ForEachApproach(node, [&](TSApproach& approach) {
        if (approach.mAppSourceNodeId <= 0) return;
        ForEachLaneGroup(approach, [&](TSLaneGroup& group) {
            action(LaneCell{group, approach, node, group.mLaneGroupDirection, number, "", staged});
        });
    });
}

} // namespace

TLaneFile::TLaneFile(TSNetwork& edited, TTempDatTable& table)
    : TCombinedSection(edited, ttLane, Names()), staging(table) {}

bool TLaneFile::VInScope(int node) const {
    const TCNode* found = network.NetNode(node);
    return found && found->IsIntersection();
}

void TLaneFile::VAddFields(int node) {
    if (node == 0) {
        for (int id = 1; id <= network.mMaxNodeId; ++id)
            if (IsSelected(id)) VAddFields(id);
        return;
    }
    if (!groupBy.Has(grpByRec)) Use(faRecordName);
    if (!groupBy.Has(grpByInt)) Use(faIntID);
    Use(faPedMovement);
    Use(faHoldMovement);
    for (const int approach : {2, 4, 6, 8})
        for (const int movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN})
            Use(MovementField(approach, movement));
    ForCells(*network.NetNode(node), 0, nullptr, [this](Cell c) {
        if (c.movement != LN_U_TURN || c.group.mLaneGroupLanesNumber > 0 || CarriesTraffic(c.group))
            Use(MovementField(c.approach.mApproachId, c.movement));
    });
}

void TLaneFile::VAddRecord(int id, int number) {
    const NumberedRecord& record = Records()[static_cast<std::size_t>(number - 1)];
    TCNode& node = *network.NetNode(id);
    bool filled = false;
    SetFieldFA(faRecordName, record.name);
    SetFieldIntFA(faIntID, id);
    ForCells(node, record.number, nullptr, [&](Cell c) {
        if (const Text text = record.record->write(c)) {
            SetFieldFA(MovementField(c.approach.mApproachId, c.movement), *text);
            filled = true;
        }
    });
    if (const TCTimePlan* plan = node.Plan(); plan && IsProtectedPhase(record))
        for (const int list : {0, 1})
            if (const int phase = plan->mTimePlanPedHoldPhases[list][record.number - 1];
                phase != 0) {
                SetFieldIntFA(list == 0 ? faPedMovement : faHoldMovement, phase);
                filled = true;
            }
    if (!filled) return;
    WriteLine();
    ++recsDone;
}

// The warrant program names all eight legs with one turn to each side, and nothing for pedestrians.
bool TLaneFile::IsOfStudy() const {
    const auto has = [this](int leg, int movement) {
        return HasField(MovementField(leg, movement));
    };
    return !HasField(faPedMovement) && std::ranges::all_of(kLegs, [&has](int leg) {
        return has(leg, LN_THRU) && !has(leg, LN_LEFT_TURN_2) && !has(leg, LN_RIGHT_TURN_2);
    });
}

void TLaneFile::VProcessReadRecord(int id, const std::string& /*text*/) {
    TCNode* node = network.NetNode(id);
    const int number = CurrentRecord();
    if (number == 0 || !node || !node->IsIntersection()) return;
    const NumberedRecord& record = Records()[static_cast<std::size_t>(number - 1)];
    ++recsDone;
    TTempDat& staged = staging.Of(id);
    const auto isFilled = [this](int approach, const char* besides = "") {
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
            if (GetFieldFA(MovementField(approach, movement)).find_first_not_of(besides) !=
                std::string::npos)
                return true;
        return false;
    };
    for (const int leg : kLegs)
        if (isFilled(leg, "0.") && node->GetAdjacentNodeId(leg) <= 0)
            LogOnce("Left out, intersection " + std::to_string(id) + ": the network has no " +
                    MovementName(leg, 0));
    if (record.name == "Shared") staged.bSharedGiven = staging.bSharedGiven = true;
    const bool isOfStudy = IsOfStudy();
    if (record.record->read)
        ForCells(*node, record.number, &staged, [&](const LaneCell& place) {
            const SIM_FieldEnum field = MovementField(place.approach.mApproachId, place.movement);
            if (!HasField(field)) return; // what the file doesn't hold stays
            LaneCell cell = place;
            cell.text = GetFieldFA(field);
            cell.legIsFilled = isFilled(place.approach.mApproachId);
            cell.isOfStudy = isOfStudy;
            TakeValue([&] { record.record->read(cell); });
        });
    if (!IsProtectedPhase(record)) return;
    staged.bDoPhases = true;
    staged.bPedGiven = HasField(faPedMovement);
    staged.bHoldGiven = HasField(faHoldMovement);
    TakeValue([&] { staged.mPedPhases[record.number - 1] = ReadPhase(GetFieldFA(faPedMovement)); });
    TakeValue(
        [&] { staged.mHoldPhases[record.number - 1] = ReadPhase(GetFieldFA(faHoldMovement)); });
}

void TLaneFile::DoTempDat(TSNetwork& network, const TTempDatTable& staging) {
    for (int id = 1; id <= network.mMaxNodeId; ++id) {
        const TTempDat* staged = staging.Find(id);
        // Earlier versions passed over a node where nobody shares.
        if (staged && staged->bLegsGiven && !staged->bSharedGiven && staging.bSharedGiven)
            ForCells(*network.NetNode(id), 0, nullptr,
                     [](Cell c) { c.group.SetData(0, IT_SHARED); });
        TSSignal* node = AsSignal(network.NetNode(id));
        if (!staged || !staged->bDoPhases || !node || !node->Plan() ||
            node->Plan()->mTimePlanIsLocked)
            continue;
        node->SaveForUndo();
        ForCells(*node, 0, nullptr, [staged](Cell c) {
            const int approach = c.approach.mApproachId;
            if (!staged->bGiven[approach][c.movement]) return;
            c.group.SetPhases(staged->phases[approach][c.movement],
                              staged->permphases[approach][c.movement],
                              c.group.mIsFlashingYellowArrow != 0);
            const SIM_PhaseIdsBlock& extends = staged->extendPhases[approach][c.movement];
            if (extends[0] == TTempDat::kNotGiven) return c.group.SetExtendPhases();
            c.group.mExtendPhaseIdsBlock = extends;
            c.group.mLGSwitchPhase = staged->switchPhase[approach][c.movement];
        });
        if (staged->bPedGiven) node->Plan()->SetPedHoldPhases(0, staged->mPedPhases);
        if (staged->bHoldGiven) node->Plan()->SetPedHoldPhases(1, staged->mHoldPhases);
        node->AddToNodeCurrentChanges(dirTiming);
    }
}
