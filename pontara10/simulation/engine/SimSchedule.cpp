#include "SimSchedule.h"
#include "Dates.h"
#include "HistoryFile.h"
#include "IniFile.h"
#include "PonNetworkUnit.h"
#include "SafeFileWriter.h"
#include "SimHelpers.h"
#include "SimLog.h"
#include "StoredPaths.h"
#include "Wrapping.h"

namespace quillon {

namespace {

const std::string kSection = "Intervals7_"; // that of an interval has its number behind
constexpr int32_t kDay = 24 * kTicksPerHour, kMinute = 600;

// Intervals begin and end with a slice.
int32_t WholeSlices(int32_t time, int32_t least) {
    return std::clamp(time, least, kDay) / kTicksPerSlice * kTicksPerSlice;
}

TInterval ReadInterval(const IniFile& settings, int index) {
    const std::string section = kSection + std::to_string(index);
    const bool first = index == 0;
    TInterval interval;
    interval.mIntervalVolAdjusts =
        sVolAdjusts::FromBits(static_cast<uint16_t>(settings.ReadInteger(section, "Options", 2)));
    // later ones follow the first
    interval.mIntervalStartTime = settings.ReadInteger(section, "Start", 250200);
    interval.dataTime = settings.ReadInteger(section, "DataTime", -1);
    interval.mIntvlDuration = settings.ReadInteger(section, "Duration", first ? 1800 : 6000);
    interval.mIsRecordIntvl = settings.ReadBool(section, "Record", !first);
    interval.mIntvlComment =
        settings.ReadString(section, "Comment", interval.mIsRecordIntvl ? "Recording" : "Seeding");
    interval.mIntervalStartCondition = static_cast<eStartCond>(
        std::clamp<int>(settings.ReadInteger(section, "StartCond", first ? stQuick : stContinue),
                        stContinue, stClear));
    interval.randomSeed = settings.ReadInteger(section, "Seed", 1);
    interval.mIntervalPercentile = settings.ReadInteger(section, "Percentile", 50);
    interval.PlanID = settings.ReadString(section, "PlanID");
    return interval;
}

void WriteInterval(IniFile& settings, int index, const TInterval& interval) {
    const std::string section = kSection + std::to_string(index);
    settings.WriteInteger(section, "Options", interval.mIntervalVolAdjusts.ToBits());
    settings.WriteInteger(section, "Start", interval.mIntervalStartTime);
    settings.WriteInteger(section, "Duration", interval.mIntvlDuration);
    settings.WriteInteger(section, "Record", interval.mIsRecordIntvl);
    settings.WriteInteger(section, "Percentile", interval.mIntervalPercentile);
    settings.WriteString(section, "PlanID", interval.PlanID);
    settings.WriteInteger(section, "DataTime", interval.dataTime);
    settings.WriteInteger(section, "StartCond", interval.mIntervalStartCondition);
    settings.WriteInteger(section, "Seed", interval.randomSeed);
    settings.WriteString(section, "Comment", interval.mIntvlComment);
}

} // namespace

void SimSchedule::ReadIntervals(const TCNetwork& network, bool defaults) {
    const bool own =
        !defaults && network.CreateNetIniFileObject().ReadInteger(kSection, "InUse") != 0;
    const IniFile settings =
        own ? network.CreateNetIniFileObject() : TCNetwork::NetDefaultsIniFile();
    bVolData = settings.ReadBool(kSection, "VolData");
    bTimeData = settings.ReadBool(kSection, "TimeData");
    dataDate = settings.ReadInteger(kSection, "DataDate", static_cast<int32_t>(Now()));
    volStyle = VolumeStyleOf(settings.ReadInteger(kSection, "VolStyle"));
    dataFile = ReadVolumeDataPath(settings, kSection, volStyle);
    dataTimeFile = settings.ReadString(kSection, "TimingFile", "Timing.csv");
    defPlanID = settings.ReadString(kSection, "PlanID", "AMPEAK");

    const int number = settings.ReadInteger(kSection, "Number", 2);
    if (number > kMaxIntervals)
        AddToSimActivityLog(network, "Warning",
                            "Only the first " + std::to_string(kMaxIntervals) +
                                " intervals are simulated.");
    mIntervalsNumber = std::clamp(number, 0, kMaxIntervals);
    for (int index = 0; index < mIntervalsNumber; ++index)
        mScheduledIntervals[index] = ReadInterval(settings, index);
    NormalizeIntervals();
}

bool SimSchedule::WriteIntervals(const TCNetwork& network) {
    NormalizeIntervals();
    IniFile settings = network.CreateNetIniFileObject();
    IniFile::Batch batch(settings);
    settings.WriteInteger(kSection, "InUse", 1);
    settings.WriteInteger(kSection, "VolData", bVolData);
    settings.WriteInteger(kSection, "TimeData", bTimeData);
    settings.WriteInteger(kSection, "DataDate", dataDate);
    settings.WriteInteger(kSection, "VolStyle", volStyle);
    WriteVolumeDataPath(settings, kSection, volStyle, dataFile);
    settings.WriteString(kSection, "TimingFile", dataTimeFile);
    settings.WriteString(kSection, "PlanID", defPlanID);
    settings.WriteInteger(kSection, "Number", mIntervalsNumber);
    for (int index = 0; index < mIntervalsNumber; ++index)
        WriteInterval(settings, index, mScheduledIntervals[index]);
    if (batch.Finish()) return true;
    AddToSimActivityLog(network, "Warning",
                        "The intervals could not be saved. " + settings.Error());
    return false;
}

void SimSchedule::NormalizeIntervals() {
    if (mIntervalsNumber < 1) {
        mIntervalsNumber = 1;
        SetIntervalDefaults(mScheduledIntervals[0]);
    }
    mSeedIntervalsNumber = mIntervalsNumber;
    int32_t time = std::clamp(ScheduleStartTime(), -kMaxIntervals * kDay, kDay);
    for (int index = 0; index < mIntervalsNumber; ++index) {
        TInterval& interval = mScheduledIntervals[index];
        interval.mIntervalStartTime = time;
        interval.mIntvlDuration = WholeSlices(interval.mIntvlDuration, kTicksPerSlice);
        time += interval.mIntvlDuration;
        if (interval.mIsRecordIntvl) mSeedIntervalsNumber = std::min(mSeedIntervalsNumber, index);
        interval.mIsRecordIntvl = index >= mSeedIntervalsNumber;
    }
    const int32_t shift = FirstRecordTime() % kMinute;
    for (int index = 0; index < mIntervalsNumber; ++index)
        mScheduledIntervals[index].mIntervalStartTime -= shift;
}

int32_t SimSchedule::IntervalEndTime(int interval) const {
    return mScheduledIntervals[interval].mIntervalStartTime +
           mScheduledIntervals[interval].mIntvlDuration;
}

int32_t SimSchedule::ScheduledFinishTime() const {
    return mIntervalsNumber > 0 ? IntervalEndTime(mIntervalsNumber - 1) : ScheduleStartTime();
}

int32_t SimSchedule::LastSliceOfHistory() const {
    const int32_t finish = ScheduledFinishTime();
    const bool isWholeDay = finish - FirstRecordTime() == kMaxHistorySlices * kTicksPerSlice;
    return isWholeDay ? finish - kTicksPerSlice : finish;
}

int32_t SimSchedule::FirstRecordTime() const {
    return mSeedIntervalsNumber < mIntervalsNumber
               ? mScheduledIntervals[mSeedIntervalsNumber].mIntervalStartTime
               : ScheduledFinishTime();
}

int SimSchedule::IntervalAt(int32_t time) const {
    for (int index = mIntervalsNumber - 1; index > 0; --index)
        if (time >= mScheduledIntervals[index].mIntervalStartTime && time < IntervalEndTime(index))
            return index;
    return 0;
}

int32_t SimSchedule::DateOfCounts(const TInterval& interval) const {
    if (interval.dataTime >= 0) return dataDate;
    const auto day = [](const TInterval& of) {
        return (of.mIntervalStartTime - ModCycle(of.mIntervalStartTime, kDay)) / kDay;
    };
    const bool records = mSeedIntervalsNumber < mIntervalsNumber;
    return dataDate + day(interval) - day(mScheduledIntervals[records ? mSeedIntervalsNumber : 0]);
}

// Stored histories carry this sum: the groups of bytes are fixed.
DataSum SimSchedule::IntervalsCheckSum() const {
    DataSum sum = static_cast<uint32_t>(mIntervalsNumber + 4);
    for (int index = 0; index < mIntervalsNumber; ++index) {
        const TInterval& interval = mScheduledIntervals[index];
        const int32_t options = interval.mIntervalVolAdjusts.ToBits();
        const int32_t times[] = {interval.mIntervalStartTime, interval.mIntvlDuration,
                                 interval.mIsRecordIntvl, interval.mIntervalPercentile};
        sum += CheckSumBytes(&options, 4) + CheckSumBytes(times, 16) +
               CheckSumBytes(&interval.dataTime, 4) + CheckSumBytes(&interval.mIsRecordIntvl, 1);
    }
    return sum;
}

std::string SimSchedule::DataChoice(const TCNetwork& network) const {
    std::string choice;
    const auto add = [&choice](const std::string& text) { choice += text + '\n'; };
    if (bVolData) {
        add(DataFilePath(network, dataFile).filename().string());
        add(std::to_string(dataDate));
    }
    if (bTimeData) {
        add(DataFilePath(network, dataTimeFile).filename().string());
        for (int index = 0; index < mIntervalsNumber; ++index)
            add(PlanOf(mScheduledIntervals[index]));
    }
    return choice;
}

// The file or files whose dates count. Who copies a project may give its data files new ones; as
// long as they are like those that had been chosen, they count as these: the recordings came along.
static std::filesystem::path Dated(const TCNetwork& network, const std::string& stored) {
    const std::filesystem::path found = DataFilePath(network, stored),
                                chosen = PathAsWritten(stored).lexically_normal();
    if (found == chosen || !chosen.is_absolute()) return found;
    const bool isCopy = std::ranges::equal(FilesMatching(found), FilesMatching(chosen), {},
                                           ReadWholeFile, ReadWholeFile);
    return isCopy ? chosen : found;
}

DataSum SimSchedule::DataFilesCheckSum(const TCNetwork& network) const {
    DataSum sum =
        FileDateCheckSum(std::filesystem::path(network.NetworkFileName).replace_extension(".pz7"));
    if (bTimeData) sum += FileDateCheckSum(Dated(network, dataTimeFile));
    if (bVolData)
        sum += (kVolumeStyles[volStyle].pattern ? FilesDateCheckSum
                                                : FileDateCheckSum)(Dated(network, dataFile));
    return sum;
}

} // namespace quillon
