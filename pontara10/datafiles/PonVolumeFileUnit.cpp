#include "PonVolumeFileUnit.h"
#include "ClockTimes.h"
#include "Dates.h"
#include "NetworkFileFormats.h"
#include "PonApproachIds.h"
#include "PonNetworkUnit.h"
#include "PonNodeUnit.h"

namespace {

template <typename Action> void ForEachGroupOfLegs(const TCNode& node, Action action) {
    for (int approach = 1; approach <= 9; ++approach)
        for (int movement = LN_U_TURN;
             node.GetAdjacentNodeId(approach) > 0 && movement <= LN_RIGHT_TURN_2; ++movement)
            if (const TCLaneGroup* group = node.GetLG(approach, movement))
                action(*group, MovementField(approach, movement));
}

eDayWeek DayOfWeek(int day) {
    return static_cast<eDayWeek>((day % 7 + 6) % 7); // day 1 was a Sunday
}
bool IsWithin(int value, int first, int last) {
    return value >= first && value <= last;
}

} // namespace

TVolumeFile::TVolumeFile(TCNetwork& network, TVolumeStyle writtenStyle)
    : TSmartTextFile(network, ttVolume), volStyle(writtenStyle) {}

bool TVolumeFile::VInScope(int node) const {
    const TCNode* found = net.NetNode(node);
    return found && found->IsIntersection();
}

// ---- writing ----

void TVolumeFile::VGetSectionStyle() {
    groupBy = grpByDuration;
    if (!filter.comment.empty()) groupBy += grpByComment;
    const auto names = kVolumeStyles[volStyle].names;
    if (names != VolumeStyle::Nothing) groupBy += grpByDate;
    if (names == VolumeStyle::Intersection) groupBy += grpByInt;
}

void TVolumeFile::VAddFields(int node) {
    if (!groupBy.Has(grpByInt)) Use(faIntID);
    if (!groupBy.Has(grpByDate)) Use(faDATE);
    if (!groupBy.Has(grpByTime)) Use(faTime);
    for (const int approach : {2, 4, 6, 8})
        for (const int movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN})
            Use(MovementField(approach, movement));
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        if (node == 0 ? IsSelected(id) : id == node && VInScope(id))
            UseMovementsOf(*net.NetNode(id));
}

void TVolumeFile::UseMovementsOf(const TCNode& node) {
    ForEachGroupOfLegs(node, [this](const TCLaneGroup& group, SIM_FieldEnum column) {
        if (group.mLaneGroupDirection != LN_U_TURN || group.mLaneGroupVolume > 0 ||
            group.mLaneGroupLanesNumber > 0)
            Use(column);
    });
}

void TVolumeFile::VAddRecord(int node, int /*record*/) {
    if (!VInScope(node)) return;
    SetFieldIntFA(faIntID, node);
    SetFieldFA(faTime, MinutesToHHMMStr(net.dataTime));
    SetFieldFA(faDATE, DateToFileText(Round(std::floor(net.dataDate))));
    SetFieldFA(faComment, filter.comment);
    ForEachGroupOfLegs(*net.NetNode(node), [this](const TCLaneGroup& group, SIM_FieldEnum column) {
        if (group.mLaneGroupVolume > 0) SetFieldIntFA(column, group.mLaneGroupVolume);
    });
    WriteLine();
    ++recsDone;
}

std::unique_ptr<TTextFile> TVolumeFile::VOldFile() const {
    return std::make_unique<CountFile>();
}
bool TVolumeFile::VTableIsInScope(const TTextFile& old) {
    return static_cast<const CountFile&>(old).HoldsStoredHours();
}
void TVolumeFile::VCopyRecord(const TTextFile& old) {
    old.CopyFieldsTo(*this);
    // The record above, which names the day for others as well, may be replaced, or a new one come
    // between.
    const auto& count = static_cast<const CountFile&>(old);
    const int date = FindField("DATE");
    const bool lacksDay = grpInScope && date > 0 && flds[date].curData.empty();
    if (lacksDay && count.whyLeftOut.empty() && count.day >= 0)
        SetFieldData(date, DateToFileText(count.day));
    // The table may have had one column for both the day and the time.
    const std::string both = GetFieldFA(faDATE);
    const std::size_t day = WithoutClock(both).size();
    if (!HasField(faTime) || old.FindField("TIME") > 0 || day == both.size()) return;
    if (!ReadDateText(both.substr(0, day)) || !ReadTimeSpan(both.substr(day + 1)))
        return; // "Total:"
    SetFieldFA(faDATE, both.substr(0, day));
    SetFieldFA(faTime, both.substr(day + 1));
}
int TVolumeFile::VRecordNode(const TTextFile& old) const {
    return static_cast<const CountFile&>(old).node;
}
bool TVolumeFile::VIsRenewed(const TTextFile& old) const {
    const auto& count = static_cast<const CountFile&>(old);
    return IsSelected(count.node) && count.whyLeftOut.empty() && count.IsStoredHour() &&
           count.day == filter.date1 && count.time == filter.time1;
}

std::optional<int> TVolumeFile::CountReplacedIn(const std::filesystem::path& file) const {
    const BusyHost busy(net.Host(), "");
    std::set<int> nodes;
    CountFile old;
    if (!old.OpenRenewed(file)) return 0; // a new one, or none that can be written
    bool hasCounts = false, isWritten = false;
    std::string above;
    while (!old.Eof()) {
        const int kind = old.ReadLine();
        // Below a foot such as "Total,,,,116" its own hours are known by their titles alone.
        isWritten = isWritten || (kind == lkHeader && old.HoldsStoredHours()) ||
                    (above == vGetDescription() && old.GetCurLine() == "60 Minute Counts");
        above = old.GetCurLine();
        hasCounts = hasCounts || kind == lkRecord;
        if (kind == lkRecord && VIsRenewed(old) && HasOtherVolumes(old)) nodes.insert(old.node);
    }
    if (hasCounts && !isWritten) return std::nullopt;
    return static_cast<int>(nodes.size());
}

// Pedestrians and bicycles have columns as well, which a write leaves empty.
bool TVolumeFile::HasOtherVolumes(const CountFile& count) const {
    std::map<int, int> written; // by column
    ForEachGroupOfLegs(*net.NetNode(count.node),
                       [&](const TCLaneGroup& group, SIM_FieldEnum column) {
                           written[column] = group.mLaneGroupVolume;
                       });
    for (int k = 1; k <= count.FieldCount(); ++k) {
        const TTextField& cell = count.Field(k);
        const int column = MasterFieldNamed(cell.name);
        const int counted = ReadCountWithMark(cell.curData).vehicles;
        if (cell.known && column > faIntID && counted > 0 && counted != written[column])
            return true;
    }
    return false;
}

// ---- reading ----

int TVolumeFile::ReadFiles(const std::filesystem::path& fileOrMask, TVolumeStyle style,
                           const FileDone& done) {
    const bool isByDate = kVolumeStyles[style].names == VolumeStyle::Date,
               isByNode = kVolumeStyles[style].names == VolumeStyle::Intersection;
    int records = 0;
    std::map<std::filesystem::path, LeftOutLines> lines;
    for (const auto& path : VolumeFiles(fileOrMask, style)) {
        const int day = isByDate ? DateFromFileName(path) : -1;
        const int node = isByNode ? NumberFromFileName(path) : 0;
        if ((isByDate && !MayHoldCountsOf(day)) || (isByNode && !IsSelected(node))) continue;
        CountFile file(node, day);
        file.onlyNode = filter.curI;
        recsDone = 0;
        trouble = file.OpenRead(path) ? "" : file.Trouble();
        if (trouble.empty() && filter.curI > 0)
            trouble = CountFile(node, day).SeveralPlacesText(path);
        if (trouble.empty()) recsDone = ReadFile(file, lines[path]);
        if (!trouble.empty()) LogData(trouble);
        records += recsDone;
        if (done) done(path, recsDone);
    }
    const auto collect = [this](int node, CountedTimes& times) {
        times.ForEach(
            [&](const CountedTimes::Interval& each) {
                IntCounts[node].Add(each);
                lastDay = std::max(lastDay, each.day);
                begin = std::min(begin, each.time);
                end = std::max(end, each.time + each.duration);
            },
            filter.date1 >= 0);
    };
    for (auto& [node, times] : counted) collect(node, times);
    for (auto& [node, times] : running) {
        if (IntCounts.contains(node)) continue;
        collect(node, times);
        records += times.RecordCount();
    }
    LeftOutLines::Texts texts;
    for (const auto& [path, found] : lines)
        for (const auto& [rank, text] : found.Sorted())
            texts.emplace(rank, style == vsCSV ? text : path.filename().string() + ", " + text);
    for (const auto& [rank, text] : texts) {
        leftOut.push_back(text);
        // The log opens its window, which a form that is half empty isn't worth.
        if (std::get<0>(rank) != LeftOutLines::OfEmptyRows) LogData("Left out, " + text);
    }
    return records;
}

int TVolumeFile::ReadFile(CountFile& file, LeftOutLines& lines) {
    const BusyHost busy(net.Host(), "");
    int records = 0;
    trouble = file.NoTableText();
    while (!file.Eof()) {
        const int kind = file.ReadLine();
        if (kind == lkHeader) trouble.clear();
        if (kind == lkRecord) records += TakeRecord(file, lines);
        if (kind == lkHeader) file.LeaveOutUnknownColumns(lines);
    }
    return records;
}

bool TVolumeFile::TakeRecord(const CountFile& file, LeftOutLines& lines) {
    if (!file.whyLeftOut.empty()) {
        lines.Add(file.LineNumber(), file.whyLeftOut);
        return false;
    }
    if (!IsSelected(file.node)) {
        if (!VInScope(file.node))
            lines.Add(file.LineNumber(),
                      "the network has no intersection " + std::to_string(file.node));
        return false;
    }
    // A count after midnight, in a window that began before it, is one of the day before, whose
    // minutes go on.
    int day = file.day, time = file.time;
    if (time >= 0 && time < filter.time1 && time + kMinutesPerDay < filter.time2) {
        time += kMinutesPerDay;
        if (day > 0) --day;
    }
    if (time < 0 && filter.time1 >= 0) LogOnce("Time not specified");
    if (day < 0 && filter.date1 >= 0) LogOnce("Date not specified");
    if (day >= 0 && !DayPassesFilter(day)) return false;
    const bool isAskedFor = time < 0 || TimePassesFilter(time);
    if (isAskedFor) {
        counted[file.node].Add(file, lines, day, time);
        return true;
    }
    counted[file.node].AddBeside(file, day, time);
    if (takesRunningCounts && time < filter.time1 && time + file.duration > filter.time1)
        running[file.node].Add(file, lines, day, time);
    return false;
}

bool TVolumeFile::DayPassesFilter(int day) const {
    return day >= 0 && (filter.date1 < 0 || IsWithin(day, filter.date1, filter.date2)) &&
           (filter.dow.Empty() || filter.dow.Has(DayOfWeek(day)));
}

bool TVolumeFile::MayHoldCountsOf(int day) const {
    return DayPassesFilter(day) || (filter.time2 > kMinutesPerDay && DayPassesFilter(day - 1));
}

// The filter's end does not count any more, unless it is its begin as well: one moment.
bool TVolumeFile::TimePassesFilter(int minutes) const {
    return filter.time1 < 0 ||
           IsWithin(minutes, filter.time1, std::max(filter.time1, filter.time2 - 1));
}
