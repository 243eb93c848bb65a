#include "ClockTimes.h"
#include "Dates.h"
#include "HcsFiles.h"
#include "PonNodeSUnit.h"
#include "PonTIAVolumes.h"
#include "UsUnits.h"

namespace {

using Slot = DataDirections::Slot;

constexpr int kContentsLength = 14009;

// The file lists eastbound, westbound, northbound, southbound.
int FileOrder(Slot slot) {
    return DataDirections::Position(slot, DataDirections::MajorStreet::EastWest);
}

// ---- who moves when ----

const TSLaneGroup& PhasedGroup(SIM_MovementType turn, const TSLaneGroup& group) {
    const TSApproach& approach = group.SLaneGroupSApproach();
    const bool goesWithMain = turn == SIM_RIGHT_MOVEMENT && CarriesTraffic(group) &&
                              !approach.LaneGroupIsSharedWithMain(group.mLaneGroupDirection);
    const TSLaneGroup* main = approach.GetLG(approach.FindPrimeDirection());
    return goesWithMain && main ? *main : group;
}

int ServingPhase(const TSLaneGroup& group, const TSigIntervals& intervals, int interval) {
    const auto has = [&](int phase) {
        return PhaseIdsBlockContains(phase, group.ProtPhases()) ||
               PhaseIdsBlockContains(phase, group.PermPhases());
    };
    for (int ring = 1; ring <= 4; ++ring)
        if (const int phase = intervals.GetSigIntervalPhase(interval, ring);
            phase > 0 && (has(phase) || has(-1)))
            return phase;
    return 0;
}

unsigned MovementBits(const TCTimePlan& plan, SIM_MovementType turn, int phase) {
    constexpr unsigned kPedestrians = 1 << 6;
    const TCPhase* object = plan.GetCPhaseObject(phase);
    const bool pedestrians = turn == SIM_THRU_MOVEMENT && object && object->mIsPedestrianPhase;
    return (plan.GetRecall(phase) >= MAX_RECALL ? 1u : 2u) << (2 * turn) |
           (pedestrians ? kPedestrians : 0);
}

// ---- the file ----

int ArrivalType(TSLaneGroup& group) {
    constexpr double kProgressionFactors[] = {0.22, 0.5, 0.9, 1.1, 1.45};
    group.CalcHCM_PF();
    return 1 + static_cast<int>(std::ranges::count_if(
                   kProgressionFactors, [&](double bound) { return group.HCM_PF < bound; }));
}

class SignalWriter {
public:
    explicit SignalWriter(TSSignal& node) : signal(node), dirs(node) {}

    CompoundFile Write();

private:
    void WriteTexts();
    void WriteApproach(Slot slot, const TSApproach& approach);
    void WriteLanes(Slot slot, const TSApproach& approach);
    void WriteMovement(int entry, TSLaneGroup& group);
    void WriteIntervals();
    std::string StreetName(Slot first, Slot second) const;

    void Whole(int array, int entry, int value) { file.Put<int32_t>(array + 4 * entry, value); }
    void Real(int array, int entry, double value) {
        file.Put<float>(array + 4 * entry, static_cast<float>(value));
    }

    TSSignal& signal;
    DataDirections dirs;
    CompoundFile file{kContentsLength};
};

CompoundFile SignalWriter::Write() {
    WriteTexts();
    Whole(905, 0, signal.bCBD != 0);
    signal.CalcHCMDelay();
    dirs.ForEachLeg([&](Slot slot, const TSApproach& approach) {
        WriteApproach(slot, approach);
        WriteLanes(slot, approach);
    });
    WriteIntervals();
    return file;
}

std::string SignalWriter::StreetName(Slot first, Slot second) const {
    for (const Slot slot : {first, second})
        if (const TSApproach* approach = dirs.Approach(slot);
            approach && !approach->mApproachName.empty())
            return approach->mApproachName;
    return {};
}

void SignalWriter::WriteTexts() {
    constexpr int kLong = 51, kShort = 31;
    const TCNetwork& net = signal.GetNodeNet();
    int start = 0;
    file.PutCountedText(start, "HCS Signals 3.03");
    file.PutCountedText(start, "HCS Signals Version 3.1a");
    file.PutHCSField(68, net.analyst, kLong);
    file.PutHCSField(119, net.FileDesc, kLong);
    file.PutHCSField(170, net.altern, kLong);
    file.PutHCSField(701, StreetName(Slot::Eastbound, Slot::Westbound), kShort);
    file.PutHCSField(732, StreetName(Slot::Northbound, Slot::Southbound), kShort);
    file.PutHCSField(763, net.analyst, kShort);
    file.PutHCSField(
        794, FormatDateTime("mm/dd/yyyy", net.dataDateDisp < 0 ? Now() : net.dataDateDisp), kShort);
    file.PutHCSField(825, MinutesToTimeStr(net.dataTime), kShort);
    file.PutHCSField(12029, signal.GetIntNameEx(false), kShort);
    file.PutHCSField(12060, net.altern, kShort);
    file.PutHCSField(12091, net.FileDesc, kShort);
}

void SignalWriter::WriteApproach(Slot slot, const TSApproach& approach) {
    const int leg = FileOrder(slot);
    int turnsOnRed = 0;
    Whole(605, leg, approach.mGrade);
    dirs.ForEachTurn(slot, [&](SIM_MovementType turn, TSLaneGroup& group) {
        WriteMovement(3 * leg + turn, group);
        turnsOnRed += Round(group.mHCM_RTORReduct);
        if (group.mLGTotalVolume > 0) Real(857, leg, group.inpFlow.FindHCMI());
        if (turn == SIM_RIGHT_MOVEMENT) Whole(1149, leg, group.mLaneGroupConflictPeds);

        const int flow = GetTIAAdjustedFlow(group);
        if (turn != SIM_THRU_MOVEMENT && flow > 0 && group.mLaneGroupLanesNumber > 0 &&
            approach.LaneGroupIsSharedWithMain(group.mLaneGroupDirection))
            Whole(turn == SIM_LEFT_MOVEMENT ? 11685 : 11733, leg,
                  std::min(Round(100.0 * (flow - group.mLGTotalVolume) / flow), 100));
    });
    Whole(1893, 3 * leg, turnsOnRed);
}

void SignalWriter::WriteLanes(Slot slot, const TSApproach& approach) {
    struct Lanes {
        int own = 0;
        bool shared = false;
    };
    std::array<Lanes, 3> lanes;
    dirs.ForEachTurn(slot, [&](SIM_MovementType turn, const TSLaneGroup& group) {
        lanes[turn] = {group.mLaneGroupLanesNumber,
                       turn != SIM_THRU_MOVEMENT &&
                           approach.LaneGroupIsSharedWithMain(group.mLaneGroupDirection)};
    });
    // A lane for left and right turns alone belongs to neither in HCS.
    auto& [left, through, right] = lanes;
    if (through.own == 0 && right.shared && left.own > 0)
        left = {left.own - 1, true};
    else if (through.own == 0 && left.shared && right.own > 0)
        right = {right.own - 1, true};
    for (const SIM_MovementType turn : DataDirections::kTurns) {
        Whole(461, 3 * FileOrder(slot) + turn, lanes[turn].own);
        Whole(509, 3 * FileOrder(slot) + turn, lanes[turn].shared);
    }
}

void SignalWriter::WriteMovement(int entry, TSLaneGroup& group) {
    constexpr int kStartUpLostTime = 20; // tenths of a second
    Real(557, entry,
         group.mLaneWidth * (group.LaneGroupNet().mIsMetric ? us_units::kFeetPerDecimetre : 1));
    Whole(653, entry, group.mIsParking != 0);
    Whole(909, entry, Round(GetTIAGrownVolume(group)));
    Real(1005, entry, group.mPeakHourFactor / 100.0);
    Whole(1101, entry, group.mHeavyVehicles);
    Whole(1197, entry, group.mBusStops);
    Whole(1245, entry, group.mParkingNumber);
    Whole(1293, entry, ArrivalType(group));
    Real(1933, entry, kStartUpLostTime / 10.0);
    Whole(2929, entry, group.mIdealFlow);
    Real(8281, entry, 0);

    const int id =
        group.PhaseId(group.PhaseId(SIM_PROTECTED, 0) > 0 ? SIM_PROTECTED : SIM_PERMITTED, 0);
    const TCPhase* phase =
        id >= 1 && id <= kMaxPhaseId ? signal.Plan()->GetCPhaseObject(id) : nullptr;
    if (!phase) return;
    Real(7605, entry, phase->mVehicleExtension10 / 10.0);
    Real(7849, entry,
         (phase->PhaseYelPlusRedTime() - group.GetLostTime10() + kStartUpLostTime) / 10.0);
}

void SignalWriter::WriteIntervals() {
    TSigIntervals intervals;
    const std::vector<IntervalMask> masks = BuildIntervalMasks(signal, intervals);
    int eastWest = 0, northSouth = 0; // placed so far
    for (int interval = 0; interval < std::ssize(masks); ++interval) {
        const IntervalMask mask = masks[static_cast<std::size_t>(interval)];
        if (mask.ServesEastWest() && mask.ServesNorthSouth()) continue;
        const bool servesNeither = !mask.ServesEastWest() && !mask.ServesNorthSouth();
        const bool toNorthSouth =
            servesNeither ? northSouth == 0 || eastWest > 2 : mask.ServesNorthSouth();
        int& placed = toNorthSouth ? northSouth : eastWest;
        if (placed == kMostIntervalsOfStreet) continue;
        const int entry = placed++ + (toNorthSouth ? kMostIntervalsOfStreet : 0);
        int clearance = 0;
        Whole(1853, entry, static_cast<int32_t>(mask.bits));
        Real(9825, entry, intervals.GetNextSigIntervalGreenTime(interval, clearance) / 10.0);
        Real(9857, entry, intervals.GetNextSigIntervalYellowTime(interval) / 10.0);
        Real(9889, entry, intervals.GetNextSigIntervalAllRedTime(interval) / 10.0);
    }
}

} // namespace

std::vector<IntervalMask> BuildIntervalMasks(const TSSignal& signal, TSigIntervals& intervals) {
    signal.SPlan()->CalcAvgActGreens();
    signal.CalcSigIntervals(intervals, true);
    intervals.SquashSigIntervals();
    const DataDirections dirs(signal);
    std::vector<IntervalMask> masks;
    for (int interval = 0; interval < intervals.mSigIntervalsNumber; ++interval) {
        IntervalMask& mask = masks.emplace_back();
        for (const Slot slot : DataDirections::kSlots)
            dirs.ForEachTurn(slot, [&](SIM_MovementType turn, const TSLaneGroup& group) {
                if (const int phase = ServingPhase(PhasedGroup(turn, group), intervals, interval))
                    mask.bits |= MovementBits(*signal.Plan(), turn, phase) << (8 * FileOrder(slot));
            });
    }
    return masks;
}

CompoundFile WriteSignalizedFile(TSSignal& signal) {
    return SignalWriter(signal).Write();
}
