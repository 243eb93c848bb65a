#include "ClockTimes.h"
#include "Dates.h"
#include "HcsFiles.h"
#include "InUsUnits.h"
#include "PonApproachIds.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"

namespace {

using Slot = DataDirections::Slot;

constexpr double kQuarterHour = 0.25;

// The lanes that a movement uses, counted from 0 at the left.
struct LaneSpan {
    int first, end;
};

// Hands out the lanes of an approach from left to right.
class LaneCounter {
public:
    explicit LaneCounter(int most) : limit(most) {}

    LaneSpan Next(const TCLaneGroup& group, int ownLanes, bool shares) {
        const int first = std::exchange(used, used + ownLanes);
        const bool mainIsLeft =
            group.LaneGroupApproach().FindPrimeDirection() < group.mLaneGroupDirection;
        const int start = shares && mainIsLeft ? std::max(first - 1, 0) : first;
        return {start, std::min(start + ownLanes + (shares ? 1 : 0), limit)};
    }

private:
    int limit, used = 0;
};

// The intersection's name, the analyst and the given texts, as counted texts of at most `room`
// bytes. The first two give way.
void PutTexts(CompoundFile& file, int& offset, int room, const TCNode& node,
              const std::vector<std::string>& others) {
    std::size_t left = static_cast<std::size_t>(room) - 2;
    for (const std::string& text : others) left -= text.size() + 1;
    std::string name = node.GetIntNameEx(false), analyst = node.GetNodeNet().analyst;
    name = name.substr(0, left - std::min(analyst.size(), left / 2));
    file.PutCountedText(offset, name);
    file.PutCountedText(offset, analyst.substr(0, left - name.size()));
    for (const std::string& text : others) file.PutCountedText(offset, text);
}

std::string DataDate(const TCNode& node) {
    return FormatDateTime("mm/dd/yyyy", node.GetNodeNet().dataDate);
}

std::string DataTime(const TCNode& node) {
    return MinutesToTimeStr(node.GetNodeNet().dataTime);
}

// ---- all-way stops ----

struct AllWayLane {
    bool used = false;
    std::array<int, 3> flows{}; // by turn
    double peakHourSum = 0, heavyVehicleSum = 0;
};

std::array<AllWayLane, 3> AllWayLanes(const DataDirections& dirs, Slot slot) {
    std::array<AllWayLane, 3> lanes; // the file has a third one, HCS uses two
    LaneCounter counter(2);
    dirs.ForEachTurn(slot, [&](SIM_MovementType turn, const TSLaneGroup& group) {
        const LaneSpan span = counter.Next(
            group, group.mLaneGroupLanesNumber,
            group.LaneGroupApproach().LaneGroupIsSharedWithMain(group.mLaneGroupDirection));
        for (int index = span.first; index < span.end; ++index) {
            AllWayLane& lane = lanes[static_cast<std::size_t>(index)];
            const int flow = Round(GetTIAGrownVolume(group)) / (span.end - span.first);
            lane.used = true;
            lane.flows[turn] = flow;
            lane.peakHourSum += flow * (group.GetPeakHourFactor() / 100.0);
            lane.heavyVehicleSum += flow * (group.mHeavyVehicles / 100.0);
        }
    });
    return lanes;
}

void PutAllWayLane(CompoundFile& file, int record, const AllWayLane& lane) {
    int flow = 0;
    for (const SIM_MovementType turn : DataDirections::kTurns) {
        file.Put<int32_t>(record + 4 * turn, lane.flows[turn]);
        flow += lane.flows[turn];
    }
    file.Put<double>(record + 12, flow > 0 ? lane.peakHourSum / flow : 1);
    file.Put<double>(record + 28, flow > 0 ? lane.heavyVehicleSum / flow : 0);
}

CompoundFile WriteAllWayFile(const TCNode& node, const DataDirections& dirs) {
    constexpr int kUsualLength = 523, kBehindTexts = 484, kLaneRecord = 36;
    CompoundFile file(kUsualLength);
    int fixed = 0;
    file.PutCountedText(fixed, "AWSC.exe");
    PutTexts(file, fixed, file.Room() - fixed - kBehindTexts, node,
             {DataDate(node), DataTime(node)});
    file.SetContentsLength(fixed + kBehindTexts);
    int flag = fixed, record = fixed + 32;
    for (const Slot slot : DataDirections::kSlots) {
        const std::array<AllWayLane, 3> lanes = AllWayLanes(dirs, slot);
        for (const AllWayLane& lane : {lanes[0], lanes[1]})
            file.Put<int32_t>(std::exchange(flag, flag + 4), lane.used);
        for (const AllWayLane& lane : lanes)
            PutAllWayLane(file, std::exchange(record, record + kLaneRecord), lane);
    }
    file.Put<double>(fixed + 470, kQuarterHour);
    return file;
}

// ---- two-way stops ----

class TwoWayWriter {
public:
    TwoWayWriter(const TCNode& intersection, const DataDirections& legs)
        : node(intersection), dirs(legs) {}

    CompoundFile WriteTwoWayFile();

private:
    static constexpr int kContentsLength = 1044, kRecord = 9, kTexts = 901;
    // of a major approach and the minor one on its right
    static int Block(int street) { return street == 0 ? 692 : 760; }

    void WriteTexts();
    void WriteApproach(Slot slot, const TSApproach& approach);
    void WriteVolume(int movement, const TCLaneGroup& group);
    bool IsFlare(const TCLaneGroup& right) const;
    void WriteMajorLanes(Slot slot, const TSApproach& approach);
    void WriteCrossing(Slot slot, int pedestrians);
    void WriteUpstreamSignal(int position, const TSApproach& approach);

    int Position(Slot slot) const {
        return DataDirections::Position(slot, northSouth ? DataDirections::MajorStreet::NorthSouth
                                                         : DataDirections::MajorStreet::EastWest);
    }
    void Whole(int offset, int value) { file.Put<int32_t>(kRecord + offset, value); }
    void Real(int offset, double value) { file.Put<double>(kRecord + offset, value); }

    const TCNode& node;
    const TCNetwork& net = node.GetNodeNet();
    const DataDirections& dirs;
    const bool northSouth = dirs.IsNorthSouthFree();
    CompoundFile file{kContentsLength};
};

CompoundFile TwoWayWriter::WriteTwoWayFile() {
    constexpr int kRandomArrivals = 3;
    WriteTexts();
    Whole(0, !northSouth);
    Whole(4, northSouth);
    Whole(28, 1);
    Real(392, kQuarterHour);
    // its peak-hour factor, unless it exists
    for (int movement = 1; movement <= 12; ++movement) Real(376 + 24 * movement, 1);
    dirs.ForEachLeg([&](Slot slot, const TSApproach& approach) { WriteApproach(slot, approach); });
    for (const int block : {Block(0), Block(1)})
        for (const int arrivalType : {40, 60}) Whole(block + arrivalType, kRandomArrivals);
    return file;
}

void TwoWayWriter::WriteTexts() {
    std::vector<std::string> texts{DataTime(node), "Eastbound",  "Westbound",
                                   "Northbound",   "Southbound", DataDate(node)};
    if (dirs.IsEastWestFree()) std::rotate(texts.begin() + 1, texts.begin() + 3, texts.begin() + 5);
    int start = 0, offset = kTexts;
    file.PutCountedText(start, "TWSC.exe");
    PutTexts(file, offset, kContentsLength - kTexts, node, texts);
}

void TwoWayWriter::WriteApproach(Slot slot, const TSApproach& approach) {
    constexpr int kLaneUse[] = {0, 18, 1, 19}; // the first entry, by position
    const int position = Position(slot);
    const bool isMajor = position < 2;
    LaneCounter counter(3);
    dirs.ForEachTurn(slot, [&](SIM_MovementType turn, const TSLaneGroup& group) {
        WriteVolume(DataDirections::MovementNumber(position, turn), group);
        Real(264 + 32 * position, approach.mGrade / 100.0);
        const bool flared = !isMajor && turn == SIM_RIGHT_MOVEMENT && IsFlare(group);
        if (flared) {
            Whole(position == 2 ? 20 : 12, 1);
            Whole(Block(position - 2) + 20, approach.mStorageLength[SIM_RIGHT] / net.mVehLength);
        }
        const LaneSpan span =
            counter.Next(group, flared ? 0 : group.mLaneGroupLanesNumber,
                         flared || approach.LaneGroupIsSharedWithMain(group.mLaneGroupDirection));
        for (int lane = span.first; lane < span.end; ++lane)
            Whole(120 + 4 * (kLaneUse[position] + 2 * turn + 6 * lane), 1);
        if (turn == SIM_RIGHT_MOVEMENT && group.mLaneGroupConflictPeds > 0)
            WriteCrossing(slot, group.mLaneGroupConflictPeds);
    });
    if (!isMajor) return;
    WriteMajorLanes(slot, approach);
    WriteUpstreamSignal(position, approach);
}

void TwoWayWriter::WriteVolume(int movement, const TCLaneGroup& group) {
    const double peakHourFactor = group.GetPeakHourFactor() / 100.0;
    Whole(68 + 4 * movement, 1);
    Real(376 + 24 * movement, peakHourFactor);
    Real(384 + 24 * movement, group.mHeavyVehicles / 100.0);
    Real(392 + 24 * movement, DivChk(GetTIAGrownVolume(group), peakHourFactor));
    Whole(840 + 4 * movement, Round(GetTIAGrownVolume(group)));
}

bool TwoWayWriter::IsFlare(const TCLaneGroup& right) const {
    constexpr int kVehiclesOfLane = 12;
    const TCApproach& approach = right.LaneGroupApproach();
    const int length = approach.mStorageLength[SIM_RIGHT];
    return right.mLaneGroupLanesNumber >= 1 &&
           OverridableValue(approach.mFStorageLanes[SIM_RIGHT]) == right.mLaneGroupLanesNumber &&
           length >= 1 && length < kVehiclesOfLane * net.mVehLength;
}

// What a left turn holds up where it waits in a through lane.
void TwoWayWriter::WriteMajorLanes(Slot slot, const TSApproach& approach) {
    constexpr int kSaturationFlow = 1700;
    const int block = Block(Position(slot));
    const TSLaneGroup *left = dirs.Group(slot, SIM_LEFT_MOVEMENT),
                      *through = dirs.Group(slot, SIM_THRU_MOVEMENT);
    const TSLaneGroup* right = dirs.Group(slot, SIM_RIGHT_MOVEMENT);
    const auto lanes = [](const TCLaneGroup* group) {
        return group ? group->mLaneGroupLanesNumber : 0;
    };
    const auto shares = [&](const TCLaneGroup* group) {
        return group && approach.LaneGroupIsSharedWithMain(group->mLaneGroupDirection);
    };
    if (through) {
        Whole(block, lanes(through));
        Whole(block + 8, kSaturationFlow);
    }
    if (through || lanes(right) >= 1) Whole(block + 4, kSaturationFlow);
    if (shares(left) && lanes(through) > 0)
        Whole(block + 16, Round(GetTIAGrownVolume(*through) / lanes(through)));
    const bool rightIsBehindLeft =
        lanes(through) == 0 ? lanes(left) > 0 : lanes(through) == 1 && shares(left);
    if (shares(right) && rightIsBehindLeft) Whole(block + 12, Round(GetTIAGrownVolume(*right)));
}

// The crosswalk that the right turn of this slot meets.
void TwoWayWriter::WriteCrossing(Slot slot, int pedestrians) {
    constexpr int kEastWestMajor[] = {2, 1, 3, 4}, kNorthSouthMajor[] = {3, 4, 1, 2};
    constexpr double kLaneWidth = 12, kMetresPerFoot = 0.3;
    const int crossing = northSouth ? kNorthSouthMajor[slot] : kEastWestMajor[slot];
    Whole(20 + 12 * crossing, 1);
    Real(240 + 32 * crossing, kLaneWidth);
    Real(256 + 32 * crossing, Round(net.mPedSpeed / (net.mIsMetric ? kMetresPerFoot : 1)));
    Whole(824 + 4 * crossing, pedestrians);
}

void TwoWayWriter::WriteUpstreamSignal(int position, const TSApproach& approach) {
    constexpr int kHighestFlow = 2500;
    const std::optional<NearSignal> near = NearSignal::Of(approach);
    if (!near) return;
    const int block = Block(position);
    Whole(position == 0 ? 16 : 8, 1);
    Whole(block + 24, near->signal->Plan()->mTimePlanCycle / 10);
    Whole(block + 28, Round(SpeedInMph(net, node.GetSpeedEx(approach.mApproachId, false))));
    Whole(block + 32, near->feet);

    struct Places {
        int volume, green, saturationFlow;
    };
    const auto writeSource = [&](const TSLaneGroup& group, Places at) {
        DelayInfo timing;
        group.CalcVCRatioAct(timing);
        Whole(block + at.volume, std::min(group.mLGTotalVolume, kHighestFlow));
        Whole(block + at.green, Round(timing.gr10 / 10));
        Whole(block + at.saturationFlow, std::min(group.GetSatFlowRateProt(), kHighestFlow));
    };
    const int straight = OppositeApproach(near->entry);
    if (const TSLaneGroup* main = near->GroupFrom(straight)) writeSource(*main, {56, 52, 64});
    if (const auto turning = near->TurningGroups(straight); !turning.empty())
        writeSource(*turning.front(), {36, 44, 48});
}

} // namespace

CompoundFile WriteUnsignalizedFile(const TCNode& node) {
    const DataDirections dirs(node);
    return dirs.IsNorthSouthFree() || dirs.IsEastWestFree()
               ? TwoWayWriter(node, dirs).WriteTwoWayFile()
               : WriteAllWayFile(node, dirs);
}
